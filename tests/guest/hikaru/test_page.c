/*
 * Runs the chip tests once, then shows the controls live until the player leaves. Text and bars go
 * to the framebuffer layer, which is shown before the tests start, so each result appears as soon
 * as it is known. The results also go to backup RAM, where they outlast the page. The loop then
 * wakes once per picture and compares the controls with those of the previous pass, so that only
 * changes are drawn.
 */
#include "test_page.h"

#include "board.h"
#include "cabinet.h"
#include "chip_tests.h"
#include "display.h"
#include "interrupts.h"
#include "numbers.h"

// The results are saved in the backup RAM. The first word is the number of tested chips. The second word has
// a 1 bit for each chip that failed.
#define REPORT (BACKUP_RAM + 0x2000)

static const Pixel ground = 0x8000 | 3 | 3 << 5 | 8 << 10, pale = 0x8000 | 26 | 26 << 5 | 31 << 10,
                   warm = 0x8000 | 31 | 25 << 5 | 14 << 10, good = 0x8000 | 12 | 28 << 5 | 16 << 10,
                   bad = 0x8000 | 31 | 10 << 5 | 8 << 10;

// The count is 0 while the tests run and is written last, so a count above 0 means that the word
// with the failures is complete. If tests 0 and 2 fail, that word is 5. One word has room for 32
// tests.
static void test_chips(void) {
    uint32_t failed = 0;
    WORD(REPORT) = 0;
    for (int i = 0; i < chip_test_count; ++i) {
        const int y = 56 + i * 22;
        write_layer(56, y, chip_tests[i].name, pale, ground);
        const bool works = chip_tests[i].works();
        write_layer(480, y, works ? "GOOD" : "BAD", works ? good : bad, ground);
        if (!works) failed |= 1u << i;
    }
    WORD(REPORT + 4) = failed;
    WORD(REPORT) = (uint32_t)chip_test_count;
}

// Writes only what has changed.
static void show_controls(const Controls* now, const Controls* before) {
    const struct {
        const char* name;
        bool on, was_on;
    } switches[] = {{"START", now->start, before->start},
                    {"PADDLE", now->paddle, before->paddle},
                    {"SERVICE", now->service, before->service}};
    for (int i = 0; i < 3; ++i) {
        if (TESTED(switches[i].on ^ switches[i].was_on))
            write_layer(56 + i * 104, 424, switches[i].name, switches[i].on ? warm : pale, ground);
    }
    if (now->wheel == before->wheel) return;
    fill_layer(400, 424, 181, 20, ground);
    fill_layer(400, 432, 181, 4, pale);
    // A wheel at 0.5 puts the marker at 486 + 40 = 526.
    fill_layer(486 + (int)(now->wheel * 80), 424, 9, 20, warm);
}

void show_test_page(void) {
    fill_layer(0, 0, 640, 480, ground);
    show_layer(true);
    write_layer(56, 20, "LANTERN RIVER", warm, ground);
    write_layer(428, 20, "TEST PAGE", warm, ground);
    test_chips();
    write_layer(56, 450, "PRESS START TO GO BACK", pale, ground);
    Controls shown = {.start = true, .paddle = true, .service = true, .wheel = 2};
    // The test switch may still be down from opening the page. It must be seen released before a
    // press counts.
    for (bool held = true;;) {
        sleep_until(PictureEnds, count_of(PictureEnds) + 1);
        const Controls now = read_controls(true);
        if (now.start || (now.test && !TESTED(held))) break;
        held = now.test;
        show_controls(&now, &shown);
        shown = now;
    }
    show_layer(false);
}
