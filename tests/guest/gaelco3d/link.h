// The cable to the other cabinet. In every frame, each cabinet sends the place of its car.
#pragma once

#include <stdbool.h>
#include <stdint.h>

void tell_place(uint8_t place);      // 0 to 127
bool other_cabinet(uint8_t* place);  // false if there is no other cabinet
