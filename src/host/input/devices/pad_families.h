// What is written on a pad's buttons: "LB" on one kind, "L1" on another.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "options/bindings.h"

namespace ivra {

// Pads that look alike, whatever is written on them.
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

// `kind`: from pad_kind(); 0: no pad.
std::string pad_button_label(int kind, uint8_t button);
// The label for any binding of a pad: "RT", "L stick ←", "D-pad ↑". If another button has to be held as well,
// the label leaves it out.
std::string pad_part_label(int kind, const Binding& binding);

}  // namespace ivra
