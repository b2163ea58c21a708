/*
 * Writes the flat text and pictures that lie over the 3D scene, with one public function for each
 * state of the game. These functions start with begin_writing() and then set a colour and an
 * opacity before they write. Both settings stay in force for whatever follows, so the order of the
 * calls matters. Texts centred on the screen use x = 320. Movement and fading follow from the
 * times passed in, and no state is kept for them here.
 */
#include "screens.h"

#include "numbers.h"
#include "writing.h"

static void warm(void) {
    colour(255, 214, 150);
}
static void pale(void) {
    colour(222, 222, 255);
}
static void bright(void) {
    colour(255, 255, 255);
}

// Returns the opacity of a text that is only visible between the times `from` and `to`. The text takes half a
// second to fade in, and half a second to fade out.
static float part_of_show(float time, float from, float to) {
    // The nearer end decides. For a text shown from 8 to 16, the opacity at 8.25 is 0.5, and
    // outside the span the negative value is clamped to 0.
    return clamp(smaller_float(time - from, to - time) * 2, 0, 1);
}

// --- The title, then the rules, then the records

static void write_rules(void) {
    static const char* const rules[] = {"STEER INTO THE LANTERNS", "MIND THE ROCKS", "PADDLE TO GO FASTER",
                                        "REACH THE NEXT GATE", "BEFORE YOUR CANDLE IS OUT"};
    pale();
    for (int i = 0; i < 5; ++i) write_text(320, 214 + (float)i * 34, 17, Centre, rules[i]);
}

static void write_records(void) {
    warm();
    write_text(320, 206, 18, Centre, "BEST OF THE RIVER");
    for (int i = 0; i < Records; ++i) {
        const float y = 244 + (float)i * 28;
        if (i == 0)
            warm();
        else
            pale();
        // Places count from 0 in the table but from 1 on the screen.
        write_number(196, y, 18, Left, (uint32_t)i + 1);
        write_text(240, y, 18, Left, record(i)->name);
        write_number(444, y, 18, Right, record(i)->score);
    }
}

void write_title(float time) {
    static const char title[2][8] = {"LANTERN", "RIVER"};
    begin_writing();
    colour(110, 46, 20);
    light_area(320, 110, 560);
    for (int line = 0; line < 2; ++line) {
        if (line)
            colour(255, 170, 92);
        else
            colour(255, 226, 170);
        // The two lines bob by up to 3, one radian apart, so they do not move as one block.
        write_text(320, 54 + (float)line * 70 + 3 * sine(time * 1.5f + (float)line), 48, Centre, title[line]);
    }
    if (time >= RulesBegin) {
        const bool records = time >= RecordsBegin;
        // At a time of 17, the records are on show and fade between 16 and 24. From TitleRound on,
        // the opacity stays 0, so the caller has to start the time again.
        const float begin = records ? RecordsBegin : RulesBegin, end = records ? TitleRound : RecordsBegin;
        const float shown = part_of_show(time, begin, end);
        colour(16, 10, 40);
        // The panel behind the text gets half the text's opacity, so the scene remains visible
        // through it.
        fade(shown * 0.5f);
        fill_area(96, 192, 448, 204);
        fade(shown);
        if (records)
            write_records();
        else
            write_rules();
        // Back to full opacity, or PRESS START would fade along with the page above.
        fade(1);
    }
    // Blinks: visible during the first 0.65 of every second.
    if (time - (float)(int)time < 0.65f) {
        bright();
        write_text(320, 414, 20, Centre, "PRESS START");
    }
}

// --- During the game

static void write_candle(float seconds) {
    // The foot stays in place and the top sinks. With half of FullCandle left, the candle is 46
    // high and its top is at y = 86.
    const float left = seconds / FullCandle, height = 92 * left, x = 588, foot = 132;
    colour(40, 30, 50);
    fill_area(x - 14, foot, 40, 6);
    if (left < 0.25f)
        colour(255, 120, 80);
    else
        colour(250, 236, 214);
    fill_area(x, foot - height, 12, height);
    colour(60, 40, 40);
    fill_area(x + 5, foot - height - 5, 2, 5);
    // A burnt-out candle keeps its holder and wick, but has no flame.
    if (seconds <= 0) return;
    colour(255, 150, 60);
    // The flicker depends on the seconds left, so the flame holds still whenever the candle does
    // not burn down.
    light_area(x + 6, foot - height - 12, 58 + 4 * sine(seconds * 21));
    colour(255, 230, 170);
    light_area(x + 6, foot - height - 11, 20);
}

// Shows hints for new players at the start of a game, one after another.
static void write_hints(float time) {
    enum { Lasts = 4 };
    static const char* const hints[] = {"FOLLOW THE LANTERNS", "PADDLE TO GO FASTER",
                                        "REACH THE GATE FOR A NEW CANDLE"};
    // At a time of 9.5, this is hint 2, which fades between 8 and 12. From 12 on, there are no
    // more hints.
    const int hint = (int)(time / Lasts);
    if (hint >= (int)(sizeof hints / sizeof *hints)) return;
    pale();
    fade(part_of_show(time, (float)(hint * Lasts), (float)(hint * Lasts + Lasts)));
    write_text(320, 106, 18, Centre, hints[hint]);
}

void write_play(const Game* game) {
    begin_writing();
    write_candle(game->candle);
    warm();
    write_text(28, 24, 14, Left, "SCORE");
    write_text(28, 72, 14, Left, "GATES");
    bright();
    write_number(28, 44, 20, Left, game->score);
    write_number(104, 72, 14, Left, (uint32_t)game->gates);
    if (worth_of(game) > 1) {
        static char worth[] = "*2";
        // There is room for one digit only, so worth_of() must not exceed 9.
        worth[1] = (char)('0' + worth_of(game));
        colour(255, 200, 110);
        write_text(320, 26, 26, Centre, worth);
    }
    // The message takes the place of the hints, and fades out during its last second.
    if (game->message_time > 0) {
        colour(255, 236, 190);
        fade(clamp(game->message_time, 0, 1));
        write_text(320, 100, 26, Centre, "A NEW CANDLE");
    } else {
        write_hints(game->scene.time);
    }
}

void write_end(const Game* game, float time) {
    begin_writing();
    warm();
    fade(clamp(time, 0, 1));
    write_text(320, 96, 30, Centre, "THE CANDLE IS OUT");
    pale();
    fade(clamp(time - 1, 0, 1));
    write_text(320, 176, 18, Centre, "YOUR SCORE");
    // The score appears halfway through the fade of its heading. It shares that opacity, so it
    // starts at half strength and is solid at 2 seconds.
    if (time < 1.5f) return;
    bright();
    write_number(320, 208, 40, Centre, game->score);
}

void write_name_entry(const NameEntry* entry, int place) {
    begin_writing();
    warm();
    write_text(320, 80, 26, Centre, "YOUR NAME, PLEASE");
    pale();
    write_text(262, 150, 18, Left, "PLACE");
    write_number(362, 150, 18, Left, (uint32_t)place + 1);
    for (int i = 0; i < NameLength; ++i) {
        // write_text() takes a string, so each letter gets its own terminating 0.
        const char letter[2] = {entry->made.name[i], 0};
        const float x = 240 + (float)i * 80;
        // No letter is lit once the name is complete, because the index is then NameLength.
        if (i == entry->letter) {
            colour(150, 80, 30);
            light_area(x, 238, 130);
            colour(255, 214, 130);
        } else {
            pale();
        }
        write_text(x, 212, 48, Centre, letter);
    }
    pale();
    write_text(320, 330, 16, Centre, "STEER TO A LETTER, THEN PADDLE");
}
