// The labels of a pad's buttons. They differ between models: "LB" on one pad is "L1" on another.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "options/bindings.h"

namespace ivra {

// Groups of pads that look alike, apart from the labels on their buttons.
enum class PadFamily : uint8_t {
    Generic,
    Xbox360,
    XboxOne,
    PlayStation3,
    PlayStation4,
    PlayStation5,
    SwitchPro,
    TouchPads,
};
PadFamily pad_family(int kind);
std::string_view pad_family_name(PadFamily family);  // as the menu shows it

// `kind` is the result of pad_kind(), or 0 if there is no pad.
std::string pad_button_label(int kind, uint8_t button);
// Returns the label for a pad binding, such as "RT", "L stick ←" or "D-pad ↑". If the player must hold
// another button as well, the label leaves that button out.
std::string pad_part_label(int kind, const Binding& binding);

}  // namespace ivra
