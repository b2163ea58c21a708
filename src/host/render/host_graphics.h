// Connects a window to OpenGL or Vulkan. open_gl() and open_vulkan() return a GraphicsInterface, which makes
// the window's HostGraphics.
#pragma once

#include <SDL3/SDL_video.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

// Whether a frame waits for the display (vertical sync). `late` is for frames that are finished too late, and
// `on_time` is for all other frames.
struct DisplayWait {
    bool on_time = false, late = false;

    bool operator==(const DisplayWait&) const = default;
};

// Call all functions on the drawing thread, unless a comment says otherwise.
class HostGraphics {
public:
    virtual ~HostGraphics() = default;

    // These can be called on any thread.
    virtual const char* api_name() const = 0;          // "OpenGL" or "Vulkan"
    virtual const std::string& card_name() const = 0;  // the graphics card's name from the driver

    // Call these on the drawing thread. The main thread can only call them before the drawing thread's first
    // job and after its last job.
    virtual void make_current() = 0;
    virtual void release_current() = 0;

    virtual std::unique_ptr<Drawing> make_drawing() = 0;
    // Sets vertical sync, which is off before the first call. Returns false if the driver refuses.
    // SDL_GetError() then returns the reason.
    virtual bool set_wait(const DisplayWait& wait) = 0;
    // Shows the frame in the window. `late` decides which of the two settings from set_wait() is used.
    virtual void present(bool late) = 0;
    // Reads the frame before present() shows it. Each pixel has three bytes: red, green and blue. The bottom
    // row comes first.
    virtual std::vector<uint8_t> read_window(uint32_t width, uint32_t height) = 0;
};

struct GraphicsInterface {
    const char* name = "";  // the same as api_name()
    SDL_WindowFlags window_flags = 0;
    void (*set_window_attributes)() = [] {};  // call this before SDL_CreateWindow()
    // Returns the window's HostGraphics. The calling thread can use it at once, but must call
    // release_current() before another thread uses it. Destroy it before the window. Prints an error line and
    // returns null if this computer does not support the interface.
    std::function<std::unique_ptr<HostGraphics>(SDL_Window* window)> make;
};

}  // namespace ivra
