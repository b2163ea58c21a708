// Decides whether a board draws its own picture. The graphics card draws it instead if the picture is shown
// wider or at a higher resolution.
#pragma once

#include <cstdint>

#include "machine/frame_inputs.h"

namespace ivra {

class HostDrawingChoice {
public:
    // `texture_rows` is the height of the board's textures. If the graphics card cannot hold textures of that
    // height, the board draws every picture itself. `whose` is the name for the log, such as "Rolling
    // Extreme's".
    HostDrawingChoice(const char* whose, uint32_t texture_rows)
        : whose_(whose), texture_rows_(texture_rows) {}

    void begin_frame(const PictureInputs& picture);

    bool card_draws() const { return card_draws_; }
    uint32_t widen() const { return widen_; }  // columns added on each side, at scale 1

private:
    const char* const whose_;
    const uint32_t texture_rows_;
    bool card_draws_ = false;
    uint32_t widen_ = 0;
    bool is_logged_ = false;  // whether the log line was printed
};

}  // namespace ivra
