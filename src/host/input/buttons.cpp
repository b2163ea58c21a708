/*
 * Sorts button events into held, pressed, released and ignored lists, which end_frame() tidies up
 * after each frame.
 */
#include "host/input/buttons.h"

#include <algorithm>
#include <utility>

namespace ivra {

namespace {

bool has(const std::vector<uint32_t>& buttons, uint32_t button) {
    return std::ranges::count(buttons, button) != 0;
}

void add(std::vector<uint32_t>& buttons, uint32_t button) {
    if (!has(buttons, button)) buttons.push_back(button);
}

}  // namespace

void Buttons::button_event(uint32_t button, bool down) {
    if (has(ignored_, button)) {
        if (!down) std::erase(ignored_, button);
    } else if (down && ignores_presses_ && !has(held_, button)) {
        ignored_.push_back(button);
    } else if (down) {
        if (!has(held_, button)) {
            held_.push_back(button);
            pressed_.push_back(button);
        }
        std::erase(released_, button);
    } else if (has(pressed_, button)) {
        add(released_, button);
    } else {
        std::erase(held_, button);
    }
}

bool Buttons::is_held(uint32_t button) const {
    return has(held_, button);
}

bool Buttons::is_down(uint32_t button) const {
    return has(ignored_, button) || (has(held_, button) && !has(released_, button));
}

void Buttons::end_frame() {
    for (const uint32_t button : released_) std::erase(held_, button);
    released_.clear();
    pressed_.clear();
}

void Buttons::ignore_held() {
    // Drops buttons that are already up. Otherwise they would be ignored without a release to end
    // it, and their next press would be lost.
    end_frame();
    for (const uint32_t button : std::exchange(held_, {})) add(ignored_, button);
}

}  // namespace ivra
