#include "game.h"

#include "numbers.h"
#include "river.h"
#include "sound.h"

static const float moment = 1.0f / 60, lantern_distance = 6.5f;
enum { Sight = 165 };  // how far ahead things are planned
enum { Splash = 3 };   // hitting a rock costs this many seconds of candlelight

static uint32_t chance = 12345;
static float any_of(float low, float high) {
    return mix(low, high, (float)(next_random(&chance) & 0xFFFF) / 65536);
}

int worth_of(const Game* game) {
    return smaller(1 + game->chain / 5, 8);
}

// --- What lies ahead

static void add(Game* game, Kind kind, float way, float offset) {
    for (int i = 0; i < MostThings; ++i) {
        Thing* const thing = &game->things[i];
        if (thing->kind != Nothing) continue;
        *thing = (Thing){kind, way, river_middle(way) + offset, 0};
        return;
    }
}

// Adds lanterns in rows that curve across the river, rocks beside the rows, and a gate at the end of each
// stage.
static void plan(Game* game) {
    while (game->planned_to < game->scene.way + Sight) {
        // A row begins near the end of the previous row, so that the boat can reach it.
        const float from = clamp(game->row_ended + any_of(-4, 4), -5, 5), to = any_of(-5, 5),
                    bend = any_of(-2, 2);
        game->row_ended = to;
        const int lanterns = 5 + (int)any_of(0, 4);
        const bool gold = any_of(0, 1) < 0.4f;
        for (int i = 0; i < lanterns; ++i) {
            const float part = (float)i / (float)(lanterns - 1);
            const float offset = clamp(mix(from, to, part) + bend * sine(part * PI), -5.6f, 5.6f);
            const float way = game->planned_to + (float)i * lantern_distance;
            add(game, gold && i + 1 == lanterns ? FloatingGoldLantern : FloatingLantern, way, offset);
            // A rock leaves room for the boat on both sides.
            if (i % 3 == 1 && any_of(0, 1) < 0.15f + 0.1f * (float)game->gates)
                add(game, FloatingRock, way + 3, clamp(offset + (offset > 0 ? -4.2f : 4.2f), -3.9f, 3.9f));
        }
        game->planned_to += (float)lanterns * lantern_distance + 12;
        if (game->planned_to > game->next_gate) {
            add(game, StandingGate, game->planned_to, 0);
            game->planned_to += 14;
            game->next_gate = game->planned_to + 230 + 45 * (float)game->gates;
        }
    }
}

// --- What happens

static void say(bool heard, uint32_t effect, int strength) {
    if (TESTED(heard)) play_effect(effect, (uint32_t)strength);
}

static void meet(Game* game, Thing* thing, bool heard) {
    switch (thing->kind) {
        case FloatingLantern:
        case FloatingGoldLantern:
            game->score += (uint32_t)((thing->kind == FloatingGoldLantern ? 50 : 10) * worth_of(game));
            // A golden lantern's wax lengthens the boat's candle.
            if (thing->kind == FloatingGoldLantern)
                game->candle = smaller_float(game->candle + 2, FullCandle);
            say(heard, CatchEffect, game->chain++ % 12);
            ++game->caught;
            thing->gone = moment;
            break;
        case FloatingRock:
            game->speed *= 0.3f;
            game->candle = larger_float(game->candle - Splash, 0);
            game->rocking = 1;
            game->chain = 0;
            thing->gone = moment;  // the same rock can't bump the boat again
            say(heard, BumpEffect, 0);
            break;
        case StandingGate:
            ++game->gates;
            game->score += 200 + (uint32_t)(int)game->candle * 10;
            game->candle = FullCandle;
            game->message_time = 2;
            thing->gone = moment;
            say(heard, GateEffect, 0);
            break;
        case Nothing: break;
    }
}

// Removes the things that the boat has passed. A caught lantern flies ahead of the boat for three seconds
// before it is removed.
static void move_things(Game* game) {
    for (int i = 0; i < MostThings; ++i) {
        Thing* const thing = &game->things[i];
        if (thing->kind == Nothing) continue;
        if (thing->gone > 0) {
            thing->gone += moment;
            if (is_lantern(thing)) thing->way += (game->speed + 12) * moment;
        }
        if (thing->way < game->scene.way - 12 || (is_lantern(thing) && thing->gone > 3))
            thing->kind = Nothing;
    }
}

// True if the boat touches the rock. In that case, moves the boat to the rock's edge, so that it slides along
// the rock.
static bool slide_along(Game* game, const Thing* rock) {
    // Seen from above, the boat is an oval and the rock is round. When they touch, their centres are `length`
    // apart if the rock is straight ahead, and `width` apart if the rock is beside the boat.
    static const float length = 3.25f, width = 1.87f;
    Scene* const boat = &game->scene;
    const float ahead = rock->way - boat->way, aside = rock->aside - boat->aside;
    const float c = cosine(boat->heading), s = sine(boat->heading);
    const float along = (ahead * c + aside * s) / length;
    float across = (aside * c - ahead * s) / width;
    const float away = square_root(along * along + across * across);
    if (away >= 1) return false;
    // Makes the boat slide to one side even if the rock is straight ahead.
    if (absolute(across) < 0.2f) across = across < 0 ? -0.2f : 0.2f;
    const float steep_along = along / length, steep_across = across / width;
    const float push = (away - 1) * away / (steep_along * steep_along + steep_across * steep_across);
    boat->way += push * (steep_along * c - steep_across * s);
    boat->aside += push * (steep_along * s + steep_across * c);
    game->offset = boat->aside - river_middle(boat->way);
    return true;
}

static void meet_things(Game* game, bool heard) {
    for (int i = 0; i < MostThings; ++i) {
        Thing* const thing = &game->things[i];
        if (thing->kind == Nothing) continue;
        const bool lantern = is_lantern(thing);
        const float ahead = thing->way - game->scene.way, aside = absolute(thing->aside - game->scene.aside);
        const bool touched = thing->kind == FloatingRock
                                 ? slide_along(game, thing)
                                 : absolute(ahead) < 1.6f && (!lantern || aside < 1.25f);
        if (thing->gone > 0 || game->candle <= 0) continue;
        if (touched)
            meet(game, thing, heard);
        else if (TESTED(lantern) && ahead < -1.6f && ahead > -2.2f)
            game->chain = 0;
    }
}

// --- One step of the game

// Starts a stroke if the player holds the paddle button, or has pushed it again during the previous stroke. A
// stroke always runs to its end, even if the player releases the button.
static void row(Game* game, bool paddle, bool heard) {
    float* const stroke = &game->scene.stroke;
    const bool pushed = paddle && !game->paddle_held;
    game->paddle_held = paddle;
    if (*stroke <= 0) {
        if (game->candle <= 0 || !(paddle || game->stroke_asked)) return;
        game->stroke_asked = false;
        say(heard, PaddleEffect, 0);
    } else if (pushed) {
        game->stroke_asked = true;
    }
    *stroke += 2 * moment;
    if (*stroke >= 1) *stroke = 0;
}

static void move_boat(Game* game, const Controls* controls) {
    Scene* const scene = &game->scene;
    const bool rows = scene->stroke > 0;
    const float driven = 14.5f + 0.6f * (float)game->gates + (rows ? 6 : 0);
    game->speed += ((game->candle > 0 ? driven : 4) - game->speed) * 0.02f;
    const float before = scene->way;
    scene->way += game->speed * moment;

    // The boatman steers and paddles with the same oar, so the wheel has less effect during a stroke.
    const float wheel = clamp(controls->wheel, -1, 1) * (rows ? 0.7f : 1);
    scene->lean += ((game->candle > 0 ? wheel : 0) - scene->lean) * 0.12f;
    scene->heading = scene->lean * 0.7f;
    // In a bend, the stream carries the boat part of the way. The player has to steer the rest.
    const float drift = (river_middle(scene->way) - river_middle(before)) * 0.4f;
    game->offset = clamp(game->offset + scene->lean * 11 * moment - drift, -6, 6);
    scene->aside = river_middle(scene->way) + game->offset;

    game->rocking = larger_float(game->rocking - moment, 0);
    scene->rock = game->rocking * 0.3f * sine(game->rocking * 22);
}

static void burn_candle(Game* game, bool heard) {
    enum { Short = 6 };
    const int before = (int)game->candle;
    game->candle = larger_float(game->candle - moment, 0);
    if (game->candle < Short && before != (int)game->candle) say(heard, HurryEffect, 0);
}

void begin_game(Game* game) {
    *game = (Game){.speed = 8, .candle = FullCandle, .planned_to = 45, .next_gate = 200};
    game->scene = (Scene){.flame = 1, .things = game->things, .count = MostThings};
}

float steer_by_itself(const Game* game) {
    const Thing* const next = next_lantern(game->things, MostThings, game->scene.way + 1);
    return next ? clamp((next->aside - game->scene.aside) * 0.6f, -1, 1) : 0;
}

void play_moment(Game* game, const Controls* controls, bool heard) {
    Scene* const scene = &game->scene;
    scene->time += moment;
    game->message_time = larger_float(game->message_time - moment, 0);
    row(game, controls->paddle, heard);
    move_boat(game, controls);
    plan(game);
    move_things(game);
    if (game->candle > 0) burn_candle(game, heard);
    meet_things(game, heard);
    const float flicker = 0.9f + 0.1f * sine(scene->time * 13) * sine(scene->time * 7.7f);
    scene->flame = clamp(game->candle * 0.3f, 0, 1) * flicker;
}
