#include "host/render/hikaru/debug_keys.h"

namespace ivra {

namespace {

struct Key {
    char key;
    int32_t steps;  // until everything is there again
    void (*take_away)(PictureSwitches& from, int32_t step);
};

constexpr Key keys[] = {
    {'1', 1, [](PictureSwitches& s, int32_t) { s.layers[0] = false; }},
    {'2', 1, [](PictureSwitches& s, int32_t) { s.layers[1] = false; }},
    {'3', 1, [](PictureSwitches& s, int32_t) { s.lists = false; }},
    {'t', 1, [](PictureSwitches& s, int32_t) { s.scene.textures = false; }},
    {'u', 1, [](PictureSwitches& s, int32_t) { s.mip_levels = false; }},
    {'y', 8, [](PictureSwitches& s, int32_t step) { s.scene.only_type = step - 1; }},
    {'l', 1, [](PictureSwitches& s, int32_t) { s.scene.lighting = false; }},
    {'a', 1, [](PictureSwitches& s, int32_t) { s.scene.ambient = false; }},
    {'d', 1, [](PictureSwitches& s, int32_t) { s.scene.light_colour = false; }},
    {'g', 1, [](PictureSwitches& s, int32_t) { s.scene.fog = false; }},
};

}  // namespace

PictureSwitches DebugKeys::read(const IsHeld& is_held) {
    static_assert(std::size(keys) == count);
    PictureSwitches switches;
    for (size_t i = 0; i < count; ++i) {
        const bool held = is_held(keys[i].key);
        if (held && !held_[i]) steps_[i] = (steps_[i] + 1) % (keys[i].steps + 1);
        held_[i] = held;
        if (steps_[i] != 0) keys[i].take_away(switches, steps_[i]);
    }
    return switches;
}

}  // namespace ivra
