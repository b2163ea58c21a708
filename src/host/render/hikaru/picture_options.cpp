/*
 * Collects a game's program lists and the developers' switches from the environment into one
 * PictureOptions, whose is_held stays empty unless debug keys are asked for.
 */
#include "host/render/hikaru/picture_options.h"

#include <limits>

#include "base/environment.h"
#include "options/setting_values.h"

namespace ivra::hikaru {

namespace {

// Text that isn't a whole number from `least` to the largest int32_t gives nothing. As the callers
// pass 0 or 1, the cast to unsigned keeps the value.
std::optional<uint32_t> env_number(const char* variable, int32_t least) {
    const auto number = parse_whole_number(env_text(variable), least, std::numeric_limits<int32_t>::max());
    return number ? std::optional(static_cast<uint32_t>(*number)) : std::nullopt;
}

}  // namespace

PictureOptions picture_options(const std::string& game, const DebugKeys::IsHeld& is_held) {
    return {.programs = program_lists(game),
            .trace = env_flag("IVRA_DRAW_TRACE"),
            .trace_frame = env_number("IVRA_DRAW_TRACE_FRAME", 1),
            .fingerprints = env_flag("IVRA_LIST_FP"),
            .fingerprint_meshes = env_number("IVRA_LIST_DUMP", 0),
            .small_fragment_lists = env_number("IVRA_LISTS_TEST", 1).has_value(),
            .times = env_flag("IVRA_DRAW_TIMES"),
            .is_held = env_flag("IVRA_DEBUG_KEYS") ? is_held : nullptr};
}

}  // namespace ivra::hikaru
