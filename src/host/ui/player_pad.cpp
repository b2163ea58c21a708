#include "host/ui/player_pad.h"

#include <algorithm>

#include "host/input/devices/list.h"
#include "host/input/devices/pad_families.h"
#include "host/ui/controls/keyboard_picture.h"

namespace ivra {

static std::string step_key(const MenuWorld& world, MenuStep step) {
    const BindingList& bindings = world.choices.menu().bindings[static_cast<size_t>(step)];
    const auto key = std::ranges::find(bindings, Binding::Kind::Key, &Binding::kind);
    return key == bindings.end() ? "" : cap_name(key->number);
}

const Pad* pad_in_hand(const MenuWorld& world) {
    const auto& pads = world.controls.devices().pads();
    const auto id = [](const auto& pad) { return pad->device().id; };
    const auto pad = std::ranges::find(pads, world.pad_in_hand, id);
    return pad == pads.end() ? nullptr : pad->get();
}

// Finds the pad whose button names are shown in hints. Tries these pads in turn:
//     the pad that the player used last, unless a key was pressed or the mouse was clicked since then
//     player 1's pad
//     player 2's pad
// Null if there is no pad.
static const Pad* named_pad(const MenuWorld& world) {
    if (const Pad* const pad = pad_in_hand(world)) return pad;
    for (const size_t player : {0, 1}) {
        const Pad* const pad = world.controls.devices().pad(player);
        if (pad && !pad->device().name.empty()) return pad;
    }
    return nullptr;
}

int player_pad_kind(const MenuWorld& world) {
    const Pad* const pad = named_pad(world);
    return pad ? pad_kind(*pad) : 0;
}

std::string hotkey_button_label(const MenuWorld& world, uint8_t chosen) {
    const Pad* const pad = named_pad(world);
    return pad_button_label(player_pad_kind(world), pad ? held_button(pad->device().id, chosen) : chosen);
}

std::string step_label(const MenuWorld& world, MenuStep step) {
    const BindingList& bindings = world.choices.menu().bindings[static_cast<size_t>(step)];
    const auto pad = std::ranges::find(bindings, Binding::Kind::Pad, &Binding::kind);
    return pad == bindings.end() ? "" : pad_part_label(player_pad_kind(world), *pad);
}

std::string step_keys(const MenuWorld& world, MenuStep step) {
    const std::string key = step_key(world, step), button = step_label(world, step);
    return key + (key.empty() || button.empty() ? "" : " or ") + button;
}

std::string step_hint(const MenuWorld& world, MenuStep step) {
    return pad_in_hand(world) ? step_label(world, step) : step_key(world, step);
}

std::string cancel_hint(const MenuWorld& world) {
    return pad_in_hand(world) ? hotkey_button_label(world, world.hotkeys.pad_button) : cap_name(SDLK_ESCAPE);
}

}  // namespace ivra
