/*
 * Connects an SDL window to OpenGL: it chooses the window's attributes, makes the context, loads
 * OpenGL's functions and then presents frames. open_gl() only returns a description with two
 * functions. The attributes must be set before the window is made, and `make` needs the finished
 * window. The resulting GlGraphics owns the context and hands out drawings that share its card
 * data and its record of OpenGL's state.
 */
#include "host/gl/gl_graphics.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <utility>

#include "host/gl/gl_drawing.h"
#include "host/gl/state.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

namespace {

constexpr const char* api = "OpenGL";

// Returns an empty text if OpenGL gives none, so the result can always be printed or copied.
const char* text_of(GLenum name) {
    const GLubyte* const text = glGetString(name);
    return text ? reinterpret_cast<const char*>(text) : "";
}

// Owns the context but not the window. The context must be current and its functions loaded before
// this is made, because the members query the card.
class GlGraphics final : public HostGraphics {
public:
    GlGraphics(SDL_Window* window, SDL_GLContext context, GlVersion newest)
        : window_(window), context_(context), card_(newest), card_name_(text_of(GL_RENDERER)) {}
    // Drawings refer to `card_` and `state_` and need the context, so they must be gone by now.
    ~GlGraphics() override { SDL_GL_DestroyContext(context_); }

    const char* api_name() const override { return api; }
    const std::string& card_name() const override { return card_name_; }

    // A context can be current on only one thread. The old thread must call release_current()
    // before the new one calls this.
    void make_current() override { set_current(context_); }
    void release_current() override {
        set_current(nullptr);
        // SDL frees a thread's data automatically only if SDL itself started the thread.
        SDL_CleanupTLS();
    }

    std::unique_ptr<Drawing> make_drawing() override { return std::make_unique<GlDrawing>(card_, state_); }

    // Returns false only if on-time frames should wait and the driver refuses. The default wait
    // then replaces the request. The setting for late frames is not tried here.
    bool set_wait(const DisplayWait& wait) override {
        wait_ = wait;
        // Some drivers refuse every swap interval. This matters only if frames must wait for the display.
        if (wait_for_display(wait.on_time) || !wait.on_time) return true;
        wait_ = {};
        return false;
    }

    void present(bool late) override {
        // The interval applies to the swaps that follow, so it must be set before this frame's
        // swap.
        wait_for_display(late ? wait_.late : wait_.on_time);
        SDL_GL_SwapWindow(window_);
    }

    std::vector<uint8_t> read_window(uint32_t width, uint32_t height) override {
        std::vector<uint8_t> pixels(size_t{3} * width * height);
        // Framebuffer 0 is the window. Its back buffer is undefined after a swap, so the frame
        // must be read before present(). OpenGL delivers the bottom row first.
        state_.read_from(0);
        glReadBuffer(GL_BACK);
        glReadPixels(0, 0, static_cast<GLsizei>(width), static_cast<GLsizei>(height), GL_RGB,
                     GL_UNSIGNED_BYTE, pixels.data());
        return pixels;
    }

private:
    // Calls SDL only when the setting changes. If waiting is refused, `waits_now_` stays false:
    // the result is false, and the next request tries again. Turning the wait off always returns
    // true.
    bool wait_for_display(bool wait) {
        if (wait == waits_now_) return true;
        waits_now_ = SDL_GL_SetSwapInterval(wait ? 1 : 0) && wait;
        return wait == waits_now_;
    }

    void set_current(SDL_GLContext context) {
        if (!SDL_GL_MakeCurrent(window_, context))
            renderer_fatal("handing over the window's context: %s", SDL_GetError());
    }

    SDL_Window* const window_;
    const SDL_GLContext context_;
    const GlCard card_;
    const std::string card_name_;
    GlState state_;  // shared by all drawings
    DisplayWait wait_;
    // Matches the interval of 0 that make_graphics() sets.
    bool waits_now_ = false;
};

// Tries 4.3 first, unless `newest` rules it out, and then 4.1. The second attempt changes only the
// minor version, as SDL keeps the other attributes from set_window_attributes().
SDL_GLContext make_context(SDL_Window* window, GlVersion newest) {
    SDL_GLContext context = nullptr;
    if (newest == GlVersion::V4_3) context = SDL_GL_CreateContext(window);
    if (context) return context;
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 1);
    context = SDL_GL_CreateContext(window);
    if (!context) std::fprintf(stderr, "ERROR: could not create GL context: '%s'\n", SDL_GetError());
    return context;
}

bool load_functions() {
    // Makes GLEW load functions even if the driver does not announce their extensions in the old
    // way.
    glewExperimental = GL_TRUE;
    // On Wayland, glewInit() loads OpenGL's functions, but then reports an error because there is no GLX.
    const GLenum result = glewInit();
    if (result == GLEW_OK || result == GLEW_ERROR_NO_GLX_DISPLAY) return true;
    std::fprintf(stderr, "ERROR: could not initialize glew (%u)\n", result);
    return false;
}

void print_context() {
    std::printf("renderer: GL vendor    = %s\n", text_of(GL_VENDOR));
    std::printf("renderer: GL renderer  = %s\n", text_of(GL_RENDERER));
    std::printf("renderer: GL version   = %s\n", text_of(GL_VERSION));
    std::printf("renderer: GLSL version = %s\n", text_of(GL_SHADING_LANGUAGE_VERSION));
    // These are the values that the context really got, which can differ from the requested ones.
    int samples = 0, buffers = 0;
    SDL_GL_GetAttribute(SDL_GL_MULTISAMPLESAMPLES, &samples);
    SDL_GL_GetAttribute(SDL_GL_MULTISAMPLEBUFFERS, &buffers);
    std::printf("renderer: %d samples on %d ms buffers\n", samples, buffers);
}

// SDL uses these values when it makes the window and the context, so later changes do not affect
// an existing window.
void set_window_attributes() {
    static constexpr std::pair<SDL_GLAttr, int> attributes[] = {
        {SDL_GL_RED_SIZE, 8},
        {SDL_GL_GREEN_SIZE, 8},
        {SDL_GL_BLUE_SIZE, 8},
        {SDL_GL_ALPHA_SIZE, 8},
        {SDL_GL_BUFFER_SIZE, 0},
        {SDL_GL_DOUBLEBUFFER, 1},
        {SDL_GL_DEPTH_SIZE, 24},
        {SDL_GL_STENCIL_SIZE, 0},
        {SDL_GL_ACCUM_RED_SIZE, 0},
        {SDL_GL_ACCUM_GREEN_SIZE, 0},
        {SDL_GL_ACCUM_BLUE_SIZE, 0},
        {SDL_GL_ACCUM_ALPHA_SIZE, 0},
        {SDL_GL_STEREO, 0},
        {SDL_GL_MULTISAMPLEBUFFERS, 0},
        {SDL_GL_MULTISAMPLESAMPLES, 0},
        {SDL_GL_ACCELERATED_VISUAL, 1},
        {SDL_GL_CONTEXT_MAJOR_VERSION, 4},
        {SDL_GL_CONTEXT_MINOR_VERSION, 3},
        {SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE},
    };
    for (const auto& [attribute, value] : attributes) SDL_GL_SetAttribute(attribute, value);
}

// Returns null if any step fails. Creating the context also makes it current, which the steps
// after it rely on.
std::unique_ptr<HostGraphics> make_graphics(SDL_Window* window, GlVersion newest) {
    const SDL_GLContext context = make_context(window, newest);
    if (!context) return nullptr;
    SDL_GL_SetSwapInterval(0);
    if (!load_functions()) {
        // Nothing owns the context until GlGraphics is made, so it must be destroyed here.
        SDL_GL_DestroyContext(context);
        return nullptr;
    }
    print_context();
    // Discards errors left over from loading. Otherwise the first gl_check_error() would end the
    // program for them.
    while (glGetError()) {
    }
    return std::make_unique<GlGraphics>(window, context, newest);
}

}  // namespace

// `make` keeps its own copy of `newest`, so it can be called long after this function has
// returned.
GraphicsInterface open_gl(GlVersion newest) {
    return {.name = api,
            .window_flags = SDL_WINDOW_OPENGL,
            .set_window_attributes = set_window_attributes,
            .make = [newest](SDL_Window* window) { return make_graphics(window, newest); }};
}

}  // namespace ivra
