// A window's pictures through OpenGL.
#pragma once

#include <SDL3/SDL_video.h>

#include <memory>

#include "host/gl/card.h"
#include "host/render/host_graphics.h"

namespace ivra {

// Before the window is made, which also needs SDL_WINDOW_OPENGL.
void set_gl_window_attributes();

// The context of a window, current on the calling thread. It goes before the window does. None, after one
// error line, when the card has not even OpenGL 4.1.
std::unique_ptr<HostGraphics> make_gl_graphics(SDL_Window* window, GlVersion newest = GlVersion::V4_3);

}  // namespace ivra
