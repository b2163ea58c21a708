#include "host/render/hikaru/debug_keys.h"

namespace ivra::hikaru {

namespace {

// Each press of the key raises the key's value by 1. After `last`, the value goes back to `first`. With the
// value `first`, the picture is complete. With any other value, take_away() removes a part of it.
struct Key {
    char key;
    int32_t first, last;
    void (*take_away)(PictureSwitches& from, int32_t value);
};

constexpr Key keys[] = {
    {'1', 0, 1, [](PictureSwitches& s, int32_t) { s.layers[0] = false; }},
    {'2', 0, 1, [](PictureSwitches& s, int32_t) { s.layers[1] = false; }},
    {'3', 0, 1, [](PictureSwitches& s, int32_t) { s.lists = false; }},
    {'t', 0, 1, [](PictureSwitches& s, int32_t) { s.scene.textures = false; }},
    {'u', 0, 1, [](PictureSwitches& s, int32_t) { s.mip_levels = false; }},
    {'y', -1, 7, [](PictureSwitches& s, int32_t type) { s.scene.only_type = type; }},
    {'l', 0, 1, [](PictureSwitches& s, int32_t) { s.scene.lighting = false; }},
    {'a', 0, 1, [](PictureSwitches& s, int32_t) { s.scene.ambient = false; }},
    {'d', 0, 1, [](PictureSwitches& s, int32_t) { s.scene.light_colour = false; }},
    {'g', 0, 1, [](PictureSwitches& s, int32_t) { s.scene.fog = false; }},
};

}  // namespace

PictureSwitches DebugKeys::read(const IsHeld& is_held) {
    static_assert(std::size(keys) == count);
    PictureSwitches switches;
    for (size_t i = 0; i < count; ++i) {
        const bool held = is_held(keys[i].key);
        if (held && !held_[i]) steps_[i] = (steps_[i] + 1) % (keys[i].last - keys[i].first + 1);
        held_[i] = held;
        if (steps_[i] != 0) keys[i].take_away(switches, keys[i].first + steps_[i]);
    }
    return switches;
}

std::string DebugKeys::values() const {
    std::string values;
    for (size_t i = 0; i < count; ++i) values += std::to_string(keys[i].first + steps_[i]) + '|';
    return values;
}

}  // namespace ivra::hikaru
