// Prints the output of guest programs that are built for this computer.
#include <stdio.h>

#include "guest.h"

void put_char(char c) {
    putchar(c);
}
