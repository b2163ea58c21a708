// Ends the program if the graphics card, or the code that draws on it, fails so badly that drawing cannot go
// on.
#pragma once

#include <exception>

namespace ivra {

// Thrown to stop drawing. The main thread catches it while waiting for the picture, saves the cabinet's
// memories, and ends the program.
struct RendererFailed : std::exception {
    const char* what() const noexcept override { return "the graphics card is in trouble"; }
};

// Prints "renderer: ..." on the standard error and throws.
[[noreturn, gnu::format(printf, 1, 2)]] void renderer_fatal(const char* format, ...);

}  // namespace ivra
