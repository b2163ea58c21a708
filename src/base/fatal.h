// Ends the program when an emulated machine needs something that Ivra does not emulate.
#pragma once

#include <functional>

namespace ivra {

// Prints "FATAL: ..." on standard error, calls the hook and aborts.
[[noreturn, gnu::format(printf, 1, 2)]] void fatal(const char* format, ...);

// Sets what is done before the program ends, such as showing the text to the player. Returns the previous
// hook, which may be empty.
using FatalHook = std::function<void(const char* text)>;
FatalHook set_fatal_hook(FatalHook hook);

}  // namespace ivra
