// Shows a window's pictures through OpenGL.
#pragma once

#include "host/gl/card.h"
#include "host/render/host_graphics.h"

namespace ivra {

// Works on cards with at least OpenGL 4.1.
GraphicsInterface open_gl(GlVersion newest = GlVersion::V4_3);

}  // namespace ivra
