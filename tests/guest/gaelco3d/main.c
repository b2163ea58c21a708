// A road to drive on, and a page that shows whether everything on the board works.
#include <stdbool.h>
#include <stdint.h>

#include "board.h"
#include "controls.h"
#include "drawing.h"
#include "link.h"
#include "memory.h"
#include "scene.h"

// Counted by the interrupt and read by the main program, so it must be volatile; otherwise the
// loop in next_frame might never see it change.
static volatile uint16_t frames;

void __attribute__((interrupt_handler)) vblank(void) {
    VBLANK_SEEN = 0;
    ++frames;
}

// Waits for the next vertical blank, not for a full frame's time. Testing for a change instead of
// a greater value also works when the counter wraps to 0.
static void next_frame(void) {
    const uint16_t now = frames;
    while (frames == now) {
    }
}

// --- Colours

static uint16_t mix(uint16_t dark, uint16_t light, uint16_t shade) {
    uint16_t colour = 0;
    for (int16_t place = 0; place < 15; place += 5) {
        const uint16_t from = dark >> place & 31, to = light >> place & 31;
        // Blends each 5-bit part separately. Adding 128 rounds the result, and shades 0 and 255
        // give exactly `dark` and `light`: 31 * 255 + 128 = 8033, and 8033 >> 8 is 31. No sum
        // exceeds 8033, so 16 bits are enough.
        colour |= (uint16_t)((from * (uint16_t)(255 - shade) + to * shade + 128) >> 8) << place;
    }
    return colour;
}
static void set_colours(Colours bank, uint16_t dark, uint16_t light) {
    for (uint16_t shade = 0; shade < 256; ++shade) PALETTE[bank * 256 + shade] = mix(dark, light, shade);
}
#define RGB(red, green, blue) ((red) << 10 | (green) << 5 | (blue))

static void set_all_colours(void) {
    set_colours(LetterColours, RGB(0, 0, 0), RGB(31, 31, 31));
    set_colours(RoadColours, RGB(2, 2, 4), RGB(30, 30, 28));
    set_colours(GrassColours, RGB(2, 8, 1), RGB(16, 26, 9));
    set_colours(SkyColours, RGB(6, 12, 26), RGB(29, 25, 22));
    set_colours(TreeColours, RGB(0, 4, 2), RGB(10, 24, 9));
    set_colours(WoodColours, RGB(4, 2, 1), RGB(26, 18, 10));
    set_colours(RedColours, RGB(8, 0, 0), RGB(31, 9, 5));
    set_colours(BlueColours, RGB(0, 2, 9), RGB(8, 17, 31));
    set_colours(WhiteColours, RGB(8, 8, 9), RGB(31, 31, 30));
    set_colours(DarkColours, RGB(0, 0, 0), RGB(9, 10, 12));
    // Nearly black, for the shadow under the cars. This bank is number 0x7F, so its shades begin
    // at entry 0x7F00.
    set_colours(SeeThrough, RGB(0, 0, 0), RGB(2, 2, 3));
}

// --- Sound: a tone on each output in turn, then on all outputs, then silence

// The tones begin in frame `FirstTone`, since some boards are silent in their first frames.
enum { ToneFrames = 16, Tones = 6, FirstTone = 32 };

static void play(uint8_t outputs) {
    static uint8_t playing;
    // Writes to the latch only when the outputs change, so this can be called in every frame.
    // `playing` starts at 0, so asking for silence first writes nothing.
    if (outputs != playing) SOUND_LATCH = playing = outputs;
}
static uint8_t tone(uint16_t number) {
    // In this order: main left, main right, second left, second right, all outputs, no output.
    static const uint8_t tones[Tones] = {8, 1, 2, 4, 15, 0};
    return tones[number % Tones];
}

// --- The test page's report on the controls and the sound. Closing the page saves the report to the EEPROM.

enum {
    ReportSwitches,
    ReportLowest = 4,
    ReportHighest = 8,
    ReportKicks = 12,
    ReportSound = 18,
    ReportSeat,
    ReportWords
};
// The words from ReportSwitches, ReportLowest and ReportHighest come in groups of four, one for
// each switch word or control, and the kicks take six. In the EEPROM the report fills places 110
// to 129.
static uint16_t report[ReportWords];

static void begin_report(void) {
    // The lowest values start at 0xFF so that the first reading replaces them. Everything else
    // grows from 0.
    for (int16_t i = 0; i < ReportWords; ++i) report[i] = i >= ReportLowest && i < ReportHighest ? 0xFF : 0;
}
static void add_to_report(void) {
    for (int16_t i = 0; i < 4; ++i) {
        const uint8_t value = controls.analog[i];
        // Bits are only added, so a switch that was closed for a single frame stays in the report.
        report[ReportSwitches + i] |= controls.switches[i];
        if (value < report[ReportLowest + i]) report[ReportLowest + i] = value;
        if (value > report[ReportHighest + i]) report[ReportHighest + i] = value;
    }
    for (int16_t i = 0; i < 6; ++i) {
        const uint8_t value = controls.kicks[i / 3][i % 3];
        if (value > report[ReportKicks + i]) report[ReportKicks + i] = value;
    }
    // Records each status that was seen as one bit: status 3 sets bit 3.
    report[ReportSound] |= (uint16_t)(1 << SOUND_STATUS);
}
static void keep_report(void) {
    report[ReportSeat] = seat();
    for (uint16_t i = 0; i < ReportWords; ++i) write_word(ReportPlace + i, report[i]);
}

static void draw_test_page(uint16_t part) {
    // At this distance, 32000 by 16400 units cover about 853 by 437 pixels. The background must
    // come before the text, because both are drawn in front of all earlier pieces.
    flat_view(15000);
    piece(DarkColours | InFront, Plain, (Vector){-16000, 8200, 0}, (Vector){32000, 0, 0},
          (Vector){0, -16400, 0});
    flat_view(PictureDistance);
    int16_t y = 180;
    write_text(-250, y, "TEST");
    write_text(-250, y -= 40, "SWITCHES");
    for (int16_t i = 0; i < 4; ++i) write_number((int16_t)(-80 + 70 * i), y, controls.switches[i], 16);
    write_text(-250, y -= 24, controls.has_kick_chips ? "KICKS" : "CONTROLS");
    for (int16_t i = 0; i < (controls.has_kick_chips ? 6 : 4); ++i)
        write_number((int16_t)(-80 + 50 * i), y,
                     controls.has_kick_chips ? controls.kicks[i / 3][i % 3] : controls.analog[i], 10);
    write_text(-250, y -= 24, "SOUND");
    write_number(-80, y, SOUND_STATUS, 10);
    write_text(-250, y -= 24, "STARTS");
    write_number(-80, y, read_word(StartsPlace), 10);
    write_text(-250, y -= 24, "SEAT");
    write_number(-80, y, seat(), 10);
    write_text(-250, y -= 24, "OUTPUT");
    write_number(-80, y, part % 8 + 1, 10);
}

static void show_test_page(uint16_t frame) {
    const uint16_t part = frame / ToneFrames;
    // Turns on one output at a time, for 16 frames each. The two outputs that clock and start the
    // serial controls are left alone, since read_lines drives them; during their turns none of the
    // others is on.
    for (uint16_t output = 0; output < 8; ++output)
        if (output != ControlsClock && output != ControlsStart) OUTPUT(output) = part % 8 == output;
    play(tone(part));
    add_to_report();
    draw_test_page(part);
}

// --- The road

static void draw_signs(uint16_t starts, uint16_t own_seat, bool linked) {
    flat_view(PictureDistance);
    write_text(-270, 200, "PROVING GROUND");
    // write_text returns the x after its last letter, which is where the number begins.
    write_number(write_text(150, 200, "STARTS "), 200, starts, 10);
    if (own_seat != 0) write_number(write_text(-270, 180, "CABINET "), 180, own_seat, 10);
    if (linked) write_text(150, 180, "LINKED");
}

static void show_road(uint16_t starts, uint16_t own_seat) {
    uint8_t other_place;
    // other_cabinet stores a place even if it returns false, so `other_place` has a value in
    // either case.
    const bool linked = other_cabinet(&other_place);
    OUTPUT(0) = frames & 32 ? 1 : 0;
    OUTPUT(1) = linked;
    draw_road(linked, other_place);
    draw_signs(starts, own_seat, linked);
}

// True if the button has just been pressed.
static bool is_new(bool pressed, bool* before) {
    const bool was_pressed = *before;
    *before = pressed;
    return pressed && !was_pressed;
}

int main(void) {
    LATCH(GeometryLine) = 1;
    LATCH(GeometryRuns) = 1;
    set_all_colours();
    // Must come before seat() and the first read of the starts, because a new EEPROM gets its
    // settings here.
    prepare_memory();
    const uint16_t own_seat = seat();
    uint16_t starts = read_word(StartsPlace);
    bool testing = false, test = false, start = false;
    uint16_t page_frame = 0;

    for (uint16_t frame = 0;; ++frame) {
        read_controls();
        // Both opening and closing the page clear the report, so closing must save it first.
        if (is_new(controls.test, &test)) {
            if (testing) keep_report();
            testing = !testing;
            page_frame = 0;
            begin_report();
        }
        // is_new comes first so that it also follows the button while the test page is open.
        // Otherwise a button held while the page closes would count as a new press.
        if (is_new(controls.start, &start) && !testing) {
            // The second word is the first one inverted, such as 0x0005 and 0xFFFA. prepare_memory
            // takes any other pair as a sign of a new EEPROM and resets the settings, so the two
            // must change together.
            write_word(StartsPlace, ++starts);
            write_word(StartsPlace + 1, (uint16_t)~starts);
        }

        // 128 is the middle, so `steer` goes from -128 to 127. The speed below goes from 24 to 87,
        // so the car never stops.
        const int16_t steer = (int16_t)(controls.analog[0] - 128);
        drive(steer, 24 + controls.analog[1] / 4);
        WHEEL_MOTOR = (int16_t)(-steer / 2);
        // Call this once in each frame: it also counts down the frames until the other cabinet is
        // considered disconnected.
        tell_place(place_across_road());

        begin_list();
        if (testing) {
            show_test_page(page_frame++);
        } else {
            // The tones last from frame 32 to frame 127. At frame 70, (70 - 32) / 16 selects tone
            // 2. After that, the start button plays on all outputs.
            const bool plays_tones = frame >= FirstTone && frame < FirstTone + Tones * ToneFrames;
            play(plays_tones ? tone((frame - FirstTone) / ToneFrames) : controls.start ? 15 : 0);
            show_road(starts, own_seat);
        }
        // The list is finished but not yet sent. Waiting here makes end_list send it just after a
        // vertical blank, and the next begin_list then switches to the other half of the shared
        // RAM.
        next_frame();
        end_list();
    }
}
