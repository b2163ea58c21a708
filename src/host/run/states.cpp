#include "host/run/states.h"

#include <cstdio>

#include "base/state_file.h"

namespace ivra {

bool save_state(Board& board, Display& display, const std::string& path) {
    const ScreenPictures pictures = display.pictures();
    StateFile file;
    if (board.save_state(file, &pictures) && file.save(path)) {
        std::printf("saved state '%s'\n", path.c_str());
        return true;
    }
    std::fprintf(stderr, "ERROR: failed to save state '%s'\n", path.c_str());
    return false;
}

bool load_state(Board& board, Display& display, const std::string& path) {
    ScreenPictures pictures;
    auto file = StateFile::load(path);
    if (file && board.load_state(*file, &pictures)) {
        display.restore(pictures);
        return true;
    }
    std::fprintf(stderr, "ERROR: failed to load state '%s'\n", path.c_str());
    return false;
}

}  // namespace ivra
