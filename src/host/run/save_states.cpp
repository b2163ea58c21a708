/*
 * Copies the board's state into memory on the calling thread, and leaves the slow writing of the
 * file to writer_. One block, memory_, is reused for all states and moves between the two threads,
 * so save() and load() wait for the writer before they touch it.
 */
#include "host/run/save_states.h"

#include <cstdio>
#include <memory>
#include <utility>

#include "base/state_file.h"

namespace ivra {

void SaveStates::prepare() {
    writer_.post([this, size = board_.state_size()] { memory_ = StateFile::make_memory(size); });
}

std::future<bool> SaveStates::save(const std::string& path) {
    const std::unique_ptr<ScreenPictures> pictures = display_.pictures();
    writer_.wait_idle();
    const auto file = std::make_shared<StateFile>(std::move(memory_));
    // The board is read here and not in the posted job, so the game can run on while the file is
    // written.
    const bool is_whole = board_.save_state(*file, pictures.get());
    const auto done = std::make_shared<std::promise<bool>>();
    writer_.post([this, is_whole, file, path, done] {
        const bool is_saved = is_whole && file->save(path);
        if (is_saved)
            std::printf("saved state '%s'\n", path.c_str());
        else
            std::fprintf(stderr, "ERROR: failed to save state '%s'\n", path.c_str());
        // The block returns even if the save failed, ready for the next state.
        memory_ = std::move(*file).take_memory();
        done->set_value(is_saved);
    });
    return done->get_future();
}

bool SaveStates::load(const std::string& path) {
    writer_.wait_idle();
    std::unique_ptr<ScreenPictures> pictures;
    auto file = StateFile::load(path, std::move(memory_));
    if (!file)
        std::fprintf(stderr, "ERROR: load state: '%s' is missing or is not a state of this build\n",
                     path.c_str());
    const bool is_loaded = file && board_.load_state(*file, &pictures);
    // The block is also taken back if the board rejected the state.
    if (file) memory_ = std::move(*file).take_memory();
    if (is_loaded) {
        display_.restore(pictures.get());
        // Shows the loaded picture now, because a paused game has no next frame.
        display_.show(board_.scene(), board_.frame_count(), false);
    } else
        std::fprintf(stderr, "ERROR: failed to load state '%s'\n", path.c_str());
    return is_loaded;
}

}  // namespace ivra
