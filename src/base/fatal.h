// Ends the program after an error from which it cannot go on. Usually, a game needs something that Ivra does
// not emulate.
#pragma once

#include <functional>

namespace ivra {

// Prints "FATAL: ..." on standard error, calls the hook and aborts.
[[noreturn, gnu::format(printf, 1, 2)]] void fatal(const char* format, ...);

// Called with the error's text before the program ends, for example to show the text to the player.
using FatalHook = std::function<void(const char* text)>;
FatalHook set_fatal_hook(FatalHook hook);  // returns the previous hook, which may be empty

}  // namespace ivra
