// The end of the program where the graphics card, or what draws on it, is in trouble that no picture
// survives.
#pragma once

namespace ivra {

// Prints "renderer: ..." on the standard error and aborts.
[[noreturn, gnu::format(printf, 1, 2)]] void renderer_fatal(const char* format, ...);

}  // namespace ivra
