// Shows a picture that the board has computed pixel by pixel. The graphics card only scales it to the size
// that the player chose.
#pragma once

#include <memory>
#include <optional>

#include "host/render/board_picture.h"
#include "host/render/picture_scaler.h"
#include "host/render/resizable_picture.h"
#include "machine/pixel_scene.h"

namespace ivra {

class PixelPicture : public BoardPicture {
public:
    void take(std::shared_ptr<const BoardScene> scene) override;
    void prepare(Drawing& drawing, const Progress& progress) override;
    // Returns a black picture until the first scene arrives.
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override;
    void release(Drawing& drawing) override;

private:
    struct Card {
        explicit Card(Drawing& drawing)
            : scaler(drawing), pixels(drawing, TexelFormat::Rgba8), finished(drawing, TexelFormat::Rgba8) {}

        PictureScaler scaler;
        ResizablePicture pixels, finished;
    };

    void upload(Drawing& drawing);

    std::shared_ptr<const PixelScene> scene_;
    std::optional<Card> card_;
};

}  // namespace ivra
