#include "host/ui/player_pad.h"

#include <algorithm>

#include "host/input/devices/list.h"
#include "host/input/devices/pad_families.h"
#include "host/ui/controls/keyboard_picture.h"

namespace ivra {

int player_pad_kind(const MenuWorld& world) {
    for (const size_t player : {0, 1}) {
        const Pad* const pad = world.controls.devices().pad(player);
        if (pad && !pad->device().name.empty()) return pad_kind(*pad);
    }
    return 0;
}

std::string step_label(const MenuWorld& world, MenuStep step) {
    const BindingList& bindings = world.choices.menu().bindings[static_cast<size_t>(step)];
    const auto pad = std::ranges::find(bindings, Binding::Kind::Pad, &Binding::kind);
    return pad == bindings.end() ? "" : pad_part_label(player_pad_kind(world), *pad);
}

std::string step_keys(const MenuWorld& world, MenuStep step) {
    const BindingList& bindings = world.choices.menu().bindings[static_cast<size_t>(step)];
    const auto key = std::ranges::find(bindings, Binding::Kind::Key, &Binding::kind);
    const std::string button = step_label(world, step);
    if (key == bindings.end()) return button;
    return cap_name(key->number) + (button.empty() ? "" : " or " + button);
}

}  // namespace ivra
