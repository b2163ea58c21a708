// What is written on a pad's buttons: "LB" on one kind, "L1" on another.
#pragma once

#include <cstdint>
#include <string>

#include "options/bindings.h"

namespace ivra {

// `kind`: as pad_kind() tells it; 0 where there is no pad.
std::string pad_button_label(int kind, uint8_t button);
// The same for any binding of a pad: "RT", "L stick ←", "D-pad ↑". Without the button that is held with it.
std::string pad_part_label(int kind, const Binding& binding);

}  // namespace ivra
