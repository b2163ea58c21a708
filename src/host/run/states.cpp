/*
 * Gathers a state on the calling thread and writes it to disk on a worker, and reads one back
 * entirely on the calling thread.
 */
#include "host/run/states.h"

#include <cstdio>
#include <memory>

#include "base/state_file.h"

namespace ivra {

void StateSaver::save(Board& board, Display& display, const std::string& path) {
    const ScreenPictures pictures = display.pictures();
    const auto file = std::make_shared<StateFile>();
    const bool is_whole = board.save_state(*file, &pictures);
    // The job owns a copy of the path and shares the file, so it needs neither the board nor the
    // display while the game goes on.
    writer_.post([is_whole, file, path] {
        if (is_whole && file->save(path))
            std::printf("saved state '%s'\n", path.c_str());
        else
            std::fprintf(stderr, "ERROR: failed to save state '%s'\n", path.c_str());
    });
}

bool load_state(Board& board, Display& display, const std::string& path) {
    ScreenPictures pictures;
    auto file = StateFile::load(path);
    if (!file)
        std::fprintf(stderr, "ERROR: load state: '%s' is missing or is not a state of this build\n",
                     path.c_str());
    // The display gets its pictures only after the board has accepted the state.
    if (file && board.load_state(*file, &pictures)) {
        display.restore(pictures);
        return true;
    }
    std::fprintf(stderr, "ERROR: failed to load state '%s'\n", path.c_str());
    return false;
}

}  // namespace ivra
