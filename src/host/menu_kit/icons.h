// The menu's icons. They are drawn from lines, so they are sharp at any size.
#pragma once

#include <imgui.h>

#include <cstdint>

#include "host/menu_kit/theme.h"

namespace ivra {

enum class Icon : uint8_t {
    None,
    Pad,
    PadWithCross,
    Screen,
    Speaker,
    WideKeyboard,
    Keyboard,
    Crosshair,
    Folder,
    Information,
    Lamp,
    Vibration,
    Padlock,
    Muted,
    Rings,
    List,
    Swap,
    Reload,
    Close,
    StepForward,
    Undo,
    Ivra,
    Gear,
    Wheel,
    Cabinets
};

// Draws an icon in a square of `size` pixels.
void draw_icon(ImDrawList& list, Icon icon, const ImVec2& top_left, float size, Colour colour);

}  // namespace ivra
