#include "base/fatal.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace ivra {

namespace {

FatalHook fatal_hook = nullptr;

}  // namespace

void set_fatal_hook(FatalHook hook) {
    fatal_hook = hook;
}

void fatal(const char* format, ...) {
    char text[1024];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    std::fprintf(stderr, "FATAL: %s\n", text);
    std::fflush(stderr);
    if (fatal_hook) fatal_hook(text);
    std::abort();
}

}  // namespace ivra
