// Ends the program with a clear message if the processor is too old. Without this check, the first
// instruction that the processor lacks would end the program without any message.
#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>

#include "platform/processor.h"

namespace ivra {

namespace {

constexpr int before_all_others = 101;

[[gnu::constructor(before_all_others)]] void check_processor() {
    if (processor_has_x86_64_v2()) return;
    static constexpr char reason[] =
        "This build of Ivra needs a processor with SSE4.2 and POPCNT (x86-64-v2), from 2009 or later.";
    std::fprintf(stderr, "Ivra: %s\n", reason);
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Ivra", reason, nullptr);
    std::_Exit(1);
}

}  // namespace

}  // namespace ivra
