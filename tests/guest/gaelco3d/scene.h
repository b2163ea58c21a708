// The road, with this cabinet's car and the other cabinet's.
#pragma once

#include <stdbool.h>
#include <stdint.h>

void drive(int16_t steer, int16_t speed);  // steer from -128 to 127, speed in units per frame
uint8_t place_across_road(void);  // position on the road, from 0 at the left edge to 125 at the right edge
void draw_road(bool with_other, uint8_t other_place);
