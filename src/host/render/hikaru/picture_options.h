// How the Hikaru's picture is drawn, and what is told about it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "host/render/hikaru/debug_keys.h"
#include "host/render/program_lists.h"

namespace ivra::hikaru {

struct PictureOptions {
    ProgramLists programs = {};

    // For whoever works on the picture.
    bool trace = false;                               // what is drawn, on the standard output
    std::optional<uint32_t> trace_frame = {};         // only this frame
    bool fingerprints = false;                        // of display lists, so that two runs can be compared
    std::optional<uint32_t> fingerprint_meshes = {};  // of this frame, each of them
    bool small_fragment_lists = false;                // no display list's translucent fragments fit at first
    bool times = false;                               // how long the stages of a frame take, told at the end
    DebugKeys::IsHeld is_held = {};                   // or nothing: there are no such keys
};

// The lists of a game's programs, and what the environment asks for. The keys are there if it does.
PictureOptions picture_options(const std::string& game, const DebugKeys::IsHeld& is_held);

}  // namespace ivra::hikaru
