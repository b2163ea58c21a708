// Output of a program that is built for this computer.
#include <stdio.h>

#include "guest.h"

void put_char(char c) {
    putchar(c);
}
