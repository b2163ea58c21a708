// The page that the cabinet's test switch opens. It only uses the framebuffer, so that it is seen even if the
// graphics chips draw nothing.
#pragma once

void show_test_page(void);  // returns when START or the test switch is pressed
