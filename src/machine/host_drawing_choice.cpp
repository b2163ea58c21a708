/*
 * Settles for each frame whether the graphics card draws it and how much is added at the sides.
 */
#include "machine/host_drawing_choice.h"

#include <cstdio>
#include <utility>

namespace ivra {

void HostDrawingChoice::begin_frame(const PictureInputs& picture) {
    const bool card_can = texture_rows_ <= picture.largest_texture;
    // The exchange comes last, so frames at 1x don't use up the single log line.
    if (!card_can && picture.scale > 1 && !std::exchange(is_logged_, true))
        std::fprintf(stderr,
                     "renderer: the graphics card's textures are too small for %s (%u rows): its own picture "
                     "is shown, as at 1x\n",
                     whose_, texture_rows_);
    widen_ = card_can ? picture.widen : 0;
    card_draws_ = card_can && (picture.scale > 1 || picture.widen > 0);
}

}  // namespace ivra
