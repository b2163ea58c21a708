// Lists the parts of a state, in the order in which the file stores them.
#include <cstdio>
#include <limits>

#include "base/state_file.h"
#include "machine/game_state.h"
#include "machine/rollext/rollext.h"

namespace ivra {

using namespace rollext;

bool Rollext::list_state(StateFile& state) {
    // True if the chip has run for a whole number of frames. The frame count and the times of the sound
    // samples are computed from the chip's time.
    const auto ends_a_frame = [&] {
        const uint64_t time = chip_.time();
        if (time % frame_cycles == 0 && time / frame_cycles <= std::numeric_limits<uint32_t>::max())
            return true;
        std::fprintf(stderr,
                     "ERROR: load state: saved with another C82 clock or frame rate than %u Hz and %u C82 "
                     "cycles a frame\n",
                     C82::clock_hz, static_cast<unsigned>(frame_cycles));
        return false;
    };
    return state.part(chip_, ends_a_frame) && state.part(bus_) && state.part(cabinet_) && state.part(ram_) &&
           state.part(d3plus_);
}

bool Rollext::save_state(StateFile& file, const ScreenPictures*) {
    return file.of_game(game_.name) && list_state(file);
}

bool Rollext::load_state(StateFile& file, std::unique_ptr<ScreenPictures>*) {
    if (!restore_state_of(game_.name, file, [&] { return list_state(file); })) return false;
    bus_.state_loaded(chip_.time());
    return true;
}

}  // namespace ivra
