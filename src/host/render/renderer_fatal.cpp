/*
 * Writes the whole message to the standard error before it throws, so the reason appears even if
 * nobody catches the exception.
 */
#include "host/render/renderer_fatal.h"

#include <cstdarg>
#include <cstdio>

namespace ivra {

void renderer_fatal(const char* format, ...) {
    std::fputs("renderer: ", stderr);
    std::va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stderr, format, arguments);
    va_end(arguments);
    std::fputc('\n', stderr);
    throw RendererFailed();
}

}  // namespace ivra
