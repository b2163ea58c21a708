// Boards that draw their picture themselves leave it to the graphics card where it is shown finer or wider.
#pragma once

#include <cstdint>

#include "machine/frame_inputs.h"

namespace ivra {

class HostDrawingChoice {
public:
    // The card must take textures with so many rows. `whose` they are is told, once, where it does not.
    HostDrawingChoice(const char* whose, uint32_t texture_rows)
        : whose_(whose), texture_rows_(texture_rows) {}

    void begin_frame(const PictureInputs& picture);

    bool card_draws() const { return card_draws_; }
    uint32_t widen() const { return widen_; }  // columns added on each side, of a picture of 640

private:
    const char* const whose_;
    const uint32_t texture_rows_;
    bool card_draws_ = false;
    uint32_t widen_ = 0;
    bool is_told_ = false;  // that the card cannot
};

}  // namespace ivra
