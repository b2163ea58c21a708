// The end of the program where an emulated machine needs what its model does not have.
#pragma once

#include <functional>

namespace ivra {

// Prints "FATAL: ..." on the standard error, calls the hook and aborts.
[[noreturn, gnu::format(printf, 1, 2)]] void fatal(const char* format, ...);

// Does what is left to do before the program ends, such as to show the text to the player. Gives the one that
// was set before, which may be none.
using FatalHook = std::function<void(const char* text)>;
FatalHook set_fatal_hook(FatalHook hook);

}  // namespace ivra
