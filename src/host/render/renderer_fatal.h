// The end of the program where the graphics card, or what draws on it, is in trouble that no picture
// survives.
#pragma once

#include <exception>

namespace ivra {

// Ends what was being drawn. The main thread meets it where it waits for the picture, and ends the program
// once the cabinet's memories are safe.
struct RendererFailed : std::exception {
    const char* what() const noexcept override { return "the graphics card is in trouble"; }
};

// Prints "renderer: ..." on the standard error and throws.
[[noreturn, gnu::format(printf, 1, 2)]] void renderer_fatal(const char* format, ...);

}  // namespace ivra
