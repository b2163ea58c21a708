// How the Hikaru's picture is drawn, and what is printed about it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "host/render/hikaru/debug_keys.h"
#include "host/render/program_lists.h"

namespace ivra::hikaru {

struct PictureOptions {
    ProgramLists programs = {};

    // For developers.
    bool trace = false;                               // what is drawn, on the standard output
    std::optional<uint32_t> trace_frame = {};         // only this frame
    bool fingerprints = false;                        // of display lists, so that two runs can be compared
    std::optional<uint32_t> fingerprint_meshes = {};  // of each mesh in this frame
    bool small_fragment_lists = false;  // every display list first lacks room for its translucent fragments
    bool times = false;                 // how long the stages of a frame take, printed at the end
    DebugKeys::IsHeld is_held = {};     // empty: no debug keys
};

// The lists of a game's programs, and what environment variables ask for. `is_held` is used only if they ask
// for the debug keys.
PictureOptions picture_options(const std::string& game, const DebugKeys::IsHeld& is_held);

}  // namespace ivra::hikaru
