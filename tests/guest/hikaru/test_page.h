// What the cabinet's test switch leads to. It uses nothing but the framebuffer, so that it also shows when
// the graphics chips draw nothing.
#pragma once

void show_test_page(void);  // until start or the switch is pressed
