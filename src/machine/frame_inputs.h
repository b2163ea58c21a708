// What a board needs for a frame: the cabinet's controls, and how its picture will be shown.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

// The size of the finished picture at scale 1. The board itself may draw a picture of a different size.
inline constexpr uint32_t screen_width = 640, screen_height = 480;

// A cabinet's controls during one frame.
struct CabinetInputs {
    static constexpr uint16_t analog_rest = 0x8000;
    static constexpr uint8_t system_test = 0x80;

    // The buttons on the main board itself.
    bool board_test = false;
    bool board_service = false;

    uint8_t system = 0;                  // system_test while the cabinet's own test button is held
    std::array<uint16_t, 2> switches{};  // one value per player, in JVS order: start is bit 15
    std::array<uint16_t, 8> analog = {analog_rest, analog_rest, analog_rest, analog_rest,
                                      analog_rest, analog_rest, analog_rest, analog_rest};
    std::array<bool, 2> coins{};  // inserted since the previous frame
};

// How the screen will show the frame's picture. Some boards can draw it wider or at a higher resolution.
struct PictureInputs {
    uint32_t scale = 1;               // multiplies screen_width and screen_height
    uint32_t widen = 0;               // columns added on each side, at scale 1
    uint32_t largest_texture = 4096;  // the graphics card's limit for a texture's width and height
    // True: both fields of an interlaced picture are shown. False: the older field is shown only where
    // nothing moved.
    bool both_fields = true;
};

struct FrameInputs {
    CabinetInputs cabinet;
    PictureInputs picture;
};

}  // namespace ivra
