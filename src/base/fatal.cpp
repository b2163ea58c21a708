/*
 * Formats the error text, prints it, passes it to the program's single hook and aborts.
 */
#include "base/fatal.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace ivra {

namespace {

FatalHook fatal_hook;

}  // namespace

FatalHook set_fatal_hook(FatalHook hook) {
    return std::exchange(fatal_hook, std::move(hook));
}

void fatal(const char* format, ...) {
    char text[1024];
    std::va_list arguments;
    va_start(arguments, format);
    // Cuts the text after 1023 characters, so the hook gets the shortened text too.
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    std::fprintf(stderr, "FATAL: %s\n", text);
    std::fflush(stderr);
    if (fatal_hook) fatal_hook(text);
    std::abort();
}

}  // namespace ivra
