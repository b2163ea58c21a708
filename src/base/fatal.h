// The end of the program where an emulated machine needs what its model does not have.
#pragma once

namespace ivra {

// Prints "FATAL: ..." on the standard error, calls the hook and aborts.
[[noreturn, gnu::format(printf, 1, 2)]] void fatal(const char* format, ...);

// Shows the text to the player before the program ends; none until one is set.
using FatalHook = void (*)(const char* text);
void set_fatal_hook(FatalHook hook);

}  // namespace ivra
