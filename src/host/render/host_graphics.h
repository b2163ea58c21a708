// The graphics interface of a window: it makes the Drawing and shows what was drawn. host/gl/gl_graphics.h
// makes the one for OpenGL. Except where it says otherwise, every call comes from the drawing thread.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

class HostGraphics {
public:
    virtual ~HostGraphics() = default;

    virtual const char* api_name() const = 0;  // "OpenGL" or "Vulkan"

    // The main thread calls these too, before the drawing thread's first job and after its last.
    virtual void make_current() = 0;
    virtual void release_current() = 0;

    virtual std::unique_ptr<Drawing> make_drawing() = 0;
    virtual void present() = 0;             // shows the window's picture
    virtual bool set_vsync(bool wait) = 0;  // false when refused
    // The window's picture before it is shown: red, green, blue, bottom row first.
    virtual std::vector<uint8_t> read_window(uint32_t width, uint32_t height) = 0;
};

}  // namespace ivra
