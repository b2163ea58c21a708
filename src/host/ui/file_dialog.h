// The system's own dialog for a folder, or for a game's archive. The program goes on meanwhile, and asks for
// the answer whenever it likes.
#pragma once

#include <SDL3/SDL_video.h>

#include <memory>
#include <optional>
#include <string>

namespace ivra {

class FileDialog {
public:
    FileDialog();

    // Both do nothing while a dialog is open. They begin in the folder, if there is one.
    void ask_for_folder(SDL_Window* window, const std::string& start);
    void ask_for_game(SDL_Window* window, const std::string& start);
    bool is_open() const;

    struct Answer {
        std::string path;   // empty: the player has chosen nothing
        std::string error;  // why there was no dialog
    };
    std::optional<Answer> take_answer();  // once

private:
    // The system may answer on a thread of its own, and after this is gone.
    struct Slot;
    static void answer(void* slot, const char* const* paths, int filter);
    void* open_slot();

    const std::shared_ptr<Slot> slot_;
};

}  // namespace ivra
