// Turns the scenes of one kind of board into finished pictures, with any graphics interface.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "host/render/drawing.h"
#include "machine/board.h"
#include "options/run_options.h"

namespace ivra {

// Every frame's drawing job has its own copy of these settings.
struct PictureSettings {
    uint32_t scale = 1;  // 1 for 640 by 480 pixels, 2 for 1280 by 960, and so on
    uint32_t widen = 0;  // columns added on each side, at scale 1
    uint32_t anisotropy = 1;
    UpscaleMode upscale_mode = UpscaleMode::Raw;  // for flat parts of the picture, such as text and gauges
    bool wide_edges = false;  // enlarges Gaelco 3D polygons by half a board pixel on each side

    uint32_t width() const { return scale * (screen_width + 2 * widen); }  // width of the finished picture
    uint32_t height() const { return scale * screen_height; }
};

// A finished picture on the graphics card. It is owned by the object that drew it.
struct PictureInfo {
    HostTexture texture = HostTexture::None;
    uint32_t width = 0, height = 0;
};

class BoardPicture {
public:
    virtual ~BoardPicture() = default;

    // Call this on the main thread for every scene, in order, while the drawing thread is idle.
    virtual void take(std::shared_ptr<const BoardScene> scene) = 0;
    // These two describe the newest scene, for developers.
    virtual std::string note() const { return {}; }   // text for the window's title
    virtual bool is_traced() const { return false; }  // if true, the game waits until the scene is drawn

    // Call all other functions on the drawing thread, always with the same Drawing.

    // prepare() calls this to report its progress. If it returns false, the player has closed the window, and
    // prepare() can stop early.
    using Progress = std::function<bool(uint32_t done, uint32_t total)>;
    // Builds the shader programs. Call this before the first frame.
    virtual void prepare(Drawing& drawing, const Progress& progress) = 0;
    // Draws all scenes that take() has received since the last call. Returns the newest finished picture.
    virtual PictureInfo draw(Drawing& drawing, const PictureSettings& settings) = 0;
    virtual void placed() {}                     // called when the picture has been scaled to the window
    virtual void shown() {}                      // called when the player sees the picture
    virtual void release(Drawing& drawing) = 0;  // call this before destroying the object

    // Returns the pictures that a saved state needs, or null if it needs no pictures.
    virtual std::unique_ptr<ScreenPictures> pictures(Drawing&) { return nullptr; }
    // Restores the pictures of a loaded state, in the size that the settings ask for. The pointer is null if
    // the state has no pictures.
    virtual void restore(Drawing&, const PictureSettings&, const ScreenPictures*) {}
};

}  // namespace ivra
