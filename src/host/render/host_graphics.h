// The graphics interface of a window: it makes the Drawing and shows what was drawn. Each interface is
// described by a GraphicsInterface: OpenGL's is in host/gl/gl_graphics.h.
#pragma once

#include <SDL3/SDL_video.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

// Which frames wait for the display before they are shown.
struct DisplayWait {
    bool on_time = false, late = false;

    bool operator==(const DisplayWait&) const = default;
};

// Call all functions on the drawing thread, unless a comment says otherwise.
class HostGraphics {
public:
    virtual ~HostGraphics() = default;

    // Call these on any thread.
    virtual const char* api_name() const = 0;          // "OpenGL" or "Vulkan"
    virtual const std::string& card_name() const = 0;  // as the driver spells it

    // The drawing thread calls these. The main thread may do so only before the drawing thread's first job
    // and after its last.
    virtual void make_current() = 0;
    virtual void release_current() = 0;

    virtual std::unique_ptr<Drawing> make_drawing() = 0;
    // Before the first call, no frame waits for the display. Returns false if the driver refuses;
    // SDL_GetError() then says why.
    virtual bool set_wait(const DisplayWait& wait) = 0;
    // Shows the window's picture. Depending on set_wait(), and on whether the frame is late, this first waits
    // for the display.
    virtual void present(bool late) = 0;
    // Reads the window's picture before it is shown: red, green, blue, bottom row first.
    virtual std::vector<uint8_t> read_window(uint32_t width, uint32_t height) = 0;
};

struct GraphicsInterface {
    const char* name = "";  // the same as api_name()
    SDL_WindowFlags window_flags = 0;
    void (*set_window_attributes)() = [] {};  // called before SDL makes the window
    // Returns the window's HostGraphics, which is current on the calling thread. Destroy it before the
    // window. Prints an error line and returns null if this computer lacks something.
    std::function<std::unique_ptr<HostGraphics>(SDL_Window* window)> make;
};

}  // namespace ivra
