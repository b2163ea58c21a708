#include "host/input/keyboard.h"

#include <algorithm>
#include <utility>

namespace ivra {

namespace {

bool has(const std::vector<uint32_t>& keys, uint32_t key) {
    return std::ranges::count(keys, key) != 0;
}

void add(std::vector<uint32_t>& keys, uint32_t key) {
    if (!has(keys, key)) keys.push_back(key);
}

}  // namespace

void Keyboard::key_event(uint32_t key, bool down) {
    if (has(ignored_, key)) {
        if (!down) std::erase(ignored_, key);
    } else if (down) {
        if (!has(held_, key)) {
            held_.push_back(key);
            pressed_.push_back(key);
        }
        std::erase(released_, key);
    } else if (has(pressed_, key)) {
        add(released_, key);
    } else {
        std::erase(held_, key);
    }
}

bool Keyboard::is_held(uint32_t key) const {
    return has(held_, key);
}

void Keyboard::end_frame() {
    for (const uint32_t key : released_) std::erase(held_, key);
    released_.clear();
    pressed_.clear();
}

void Keyboard::ignore_held() {
    end_frame();
    for (const uint32_t key : std::exchange(held_, {})) add(ignored_, key);
}

}  // namespace ivra
