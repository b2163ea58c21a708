// The player's keyboard. A key's number is its SDL keycode.
#pragma once

#include <array>
#include <cstdint>

#include "host/input/buttons.h"

namespace ivra {

class Keyboard : public Buttons {};

struct ModifierKey {
    uint32_t key;
    uint16_t bit;  // in SDL's modifier state
};
extern const std::array<ModifierKey, 8> modifier_keys;

uint16_t modifier_of(uint32_t key);  // 0 if the key is not a modifier

}  // namespace ivra
