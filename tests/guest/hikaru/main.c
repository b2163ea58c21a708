// Lantern River: a small game for the Hikaru, and an example of how the board is programmed.
//
//     build                  makes the board's ROM chips from these files
//     start.S, board.h       the start of both SH-4s, and their memory map
//     interrupts             from the graphics chips and the memory controller
//     gpu                    command lists that draw pictures
//     textures, texels       what the surfaces in the pictures look like
//     display                plain pixels, without the graphics chips
//     cabinet, mie/          the controls, and the Z80's program that fetches them
//     sound, sound/          music and effects, and the ARM7's program that plays them
//     river, landscape       what the slave draws
//     scene, shapes          what the master draws
//     solids, backdrop       what the shapes are made of
//     screens, writing       what is written over the picture
//     letters                the strokes of each letter
//     game, things           the rules, and what floats on the river
//     records, name_entry    the best scores, and the names beside them
//     test_page, chip_tests  a page that tests every chip
#include "board.h"
#include "cabinet.h"
#include "game.h"
#include "gpu.h"
#include "interrupts.h"
#include "numbers.h"
#include "river.h"
#include "screens.h"
#include "shapes.h"
#include "sound.h"
#include "test_page.h"

enum { Second = 60, EndLasts = 7 * Second };  // numbers of pictures

void run_slave(void) {
    draw_rivers();
}

static Game game;
static Controls controls;
static bool start_pressed, paddle_pressed;  // since the previous picture
static uint32_t pictures;

// Shows the finished picture, waits for the next frame, and reads the controls.
static void go_on(void) {
    show_list();
    // Waits for a new frame even if drawing took long. If two lists started in the same frame, the graphics
    // chips would draw them as one picture.
    sleep_until(PictureEnds, count_of(PictureEnds) + 1);
    pictures = count_of(PictureEnds);
    const Controls before = controls;
    controls = read_controls(pictures & 32);
    start_pressed = controls.start && !before.start;
    paddle_pressed = controls.paddle && !before.paddle;
}

// Repeats the title until the player presses START or the paddle button. Skips the first `from` seconds of
// the first round.
static void show_title(int from) {
    play_music(CalmMusic);
    begin_game(&game);
    for (int picture = from * Second; !start_pressed && !paddle_pressed; ++picture) {
        if (picture == TitleRound * Second) {
            picture = 0;
            begin_game(&game);
        }
        const Controls own = {.wheel = steer_by_itself(&game)};
        play_moment(&game, &own, false);
        game.candle = FullCandle;
        game.scene.look_up = 0.55f;
        draw_scene(&game.scene);
        write_title((float)picture / Second);
        go_on();
        if (controls.test) {
            play_music(Silence);
            show_test_page();
            controls = read_controls(true);
            play_music(CalmMusic);
        }
    }
    play_effect(ChooseEffect, 0);
}

static void play(void) {
    play_music(LivelyMusic);
    begin_game(&game);
    while (game.candle > 0) {
        play_moment(&game, &controls, true);
        game.scene.look_up = clamp(0.55f - game.scene.time, 0, 1);
        draw_scene(&game.scene);
        write_play(&game);
        go_on();
    }
}

// Shows the boat drifting on, while the caught lanterns rise into the sky.
static void drift_on(float seconds) {
    play_moment(&game, &controls, false);
    game.scene.look_up = clamp(seconds * 0.4f, 0, 1.2f);
    game.scene.rising = smaller(game.caught, 60);
    game.scene.risen = seconds;
    draw_scene(&game.scene);
}

// If the player presses START here and has no name to enter, the next game begins at once.
static void end_game(void) {
    play_music(CalmMusic);
    play_effect(EndEffect, 0);
    for (int picture = 0; picture < EndLasts && !(picture > Second && start_pressed); ++picture) {
        drift_on((float)picture / Second);
        write_end(&game, (float)picture / Second);
        go_on();
    }
}

// False if the score is not one of the best.
static bool enter_record(void) {
    const int place = place_for(game.score);
    if (place == Records) return false;
    NameEntry entry = begin_name(game.score);
    for (int picture = EndLasts; entry.letter < NameLength && picture < EndLasts + 30 * Second; ++picture) {
        drift_on((float)picture / Second);
        write_name_entry(&entry, place);
        go_on();
        if (choose_letter(&entry, controls.wheel, paddle_pressed || start_pressed))
            play_effect(ChooseEffect, 0);
    }
    start_pressed = paddle_pressed = false;
    keep_record(place, &entry.made);
    return true;
}

void run_master(void) {
    start_cabinet();
    start_interrupts();
    start_sound();
    load_records();
    make_textures();
    make_shapes();
    for (bool new_record = false;; new_record = enter_record()) {
        show_title(new_record ? RecordsBegin : 0);
        play();
        end_game();
    }
}
