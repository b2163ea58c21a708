// Lantern River: a small game that runs on the emulated Hikaru.
#include "board.h"
#include "cabinet.h"
#include "gpu.h"
#include "interrupts.h"
#include "numbers.h"
#include "river.h"
#include "scene.h"
#include "shapes.h"
#include "sound.h"

void run_slave(void) {
    draw_rivers();
}

void run_master(void) {
    start_cabinet();
    start_interrupts();
    start_sound();
    play_music(LivelyMusic);
    make_textures();
    make_shapes();
    static Thing things[40];
    for (int i = 0; i < 40; ++i) {
        const float way = 8 + (float)i * 7;
        things[i] = (Thing){i % 7 == 6     ? FloatingRock
                            : i % 13 == 12 ? FloatingGoldLantern
                            : i == 8       ? StandingGate
                                           : FloatingLantern,
                            way, river_middle(way) + (i == 8 ? 0 : 4 * sine(way * 0.06f)), 0};
    }
    Scene scene = {.flame = 1, .things = things, .count = 40};
    for (uint32_t frame = 0;; ++frame) {
        const Controls c = read_controls(frame & 32);
        scene.time = (float)frame / 60;
        scene.way = scene.time * 6;
        scene.aside += c.wheel * 0.1f;
        scene.lean = c.wheel;
        draw_scene(&scene);
        sleep_until(PictureEnds, count_of(PictureEnds) + 1);
    }
}
