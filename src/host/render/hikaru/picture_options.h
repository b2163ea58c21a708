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
    bool trace = false;                        // prints what is drawn, on the standard output
    std::optional<uint32_t> trace_frame = {};  // traces only this frame
    bool fingerprints = false;                 // prints checksums of display lists, to compare two runs
    std::optional<uint32_t> fingerprint_meshes = {};  // also prints a checksum of each mesh in this frame
    // Each list begins with room for a single translucent fragment. Lists with more fragments must then be
    // drawn again, which is what this option tests.
    bool small_fragment_lists = false;
    bool times = false;              // prints at the end how long the stages of a frame take
    DebugKeys::IsHeld is_held = {};  // empty: no debug keys
};

// Returns the options for a game: its lists of shader programs, and the developers' options from environment
// variables. `is_held` checks whether a key is held. It is used only if IVRA_DEBUG_KEYS is set.
PictureOptions picture_options(const std::string& game, const DebugKeys::IsHeld& is_held);

}  // namespace ivra::hikaru
