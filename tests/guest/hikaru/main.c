// Lantern River: a small game that runs on the emulated Hikaru.
#include "board.h"
#include "display.h"
#include "letters.h"
#include "numbers.h"

void run_slave(void) {
    for (;;) __asm__ volatile("sleep");
}

void run_master(void) {
    for (int y = 0; y < 480; ++y) {
        const float down = (float)y / 480;
        fill_layer(0, y, 640, 1,
                   pixel_of((int)mix(20, 250, down * down), (int)mix(16, 130, down * down),
                            (int)mix(60, 110, down)));
    }
    write_layer(64, 200, "LANTERN RIVER 0123456789 .,:;!?-+/()'%<>=", pixel_of(255, 230, 190),
                pixel_of(60, 40, 80));
    write_layer(64, 230, "ABCDEFGHIJKLMNOPQRSTUVWXYZx", pixel_of(255, 230, 190), pixel_of(60, 40, 80));
    show_layer(true);
    for (;;) wait_for_picture();
}
