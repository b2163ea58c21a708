// A picture on the graphics card whose size changes with the player's settings.
#pragma once

#include "host/render/board_picture.h"
#include "host/render/owned.h"

namespace ivra {

class ResizablePicture {
public:
    ResizablePicture(Drawing& drawing, TexelFormat format) : drawing_(drawing), format_(format) {}

    // Returns false and keeps the contents if the picture already has this size. Otherwise, the new contents
    // are undefined.
    bool set_size(uint32_t width, uint32_t height) {
        if (texture_ != HostTexture::None && width == width_ && height == height_) return false;
        texture_.reset();  // frees the old texture first: the card may have no room for two
        texture_ = Owned(drawing_, drawing_.make_picture(format_, width, height));
        width_ = width;
        height_ = height;
        return true;
    }
    void reset() { texture_.reset(); }

    operator HostTexture() const { return texture_; }
    PictureInfo info() const { return {texture_, width_, height_}; }

private:
    Drawing& drawing_;
    const TexelFormat format_;
    Owned<HostTexture> texture_;
    uint32_t width_ = 0, height_ = 0;
};

}  // namespace ivra
