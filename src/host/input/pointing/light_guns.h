// The light guns that Ivra knows by name, and the default bindings of their triggers and buttons.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "options/bindings.h"

namespace ivra {

enum class LightGunKind : uint8_t { Other, Aimtrak, GunCon2, GunCon3, Sinden, AeLightgun, XGunner };

inline constexpr uint32_t xgunner_vendor = 0x1209;  // the USB vendor ID; the product ID is the gun's number

// Pass the names of a PointerDevice to these functions.
LightGunKind light_gun_kind(std::string_view display_name, std::string_view model_name);
std::optional<uint16_t> xgunner_number(std::string_view model_name, std::string_view display_name);  // 1 to 4

// The default bindings of a gun's trigger and buttons, starting with the trigger. The menu's drawings of guns
// number the parts in the same way.
using LightGunBindings = std::array<std::optional<Binding>, 11>;
LightGunBindings light_gun_bindings(LightGunKind kind, std::string_view display_name,
                                    std::string_view model_name);

}  // namespace ivra
