// The system's own dialog, in which the player picks a folder or a game's archive. The program keeps running
// meanwhile, and can take the answer at any time.
#pragma once

#include <SDL3/SDL_video.h>

#include <memory>
#include <optional>
#include <string>

namespace ivra {

inline constexpr const char* no_folder_picker =
    "No folder picker on this system: set the folders in the [paths] section of ivra.ini.";

class FileDialog {
public:
    FileDialog();

    // Both functions do nothing while a dialog is open. A new dialog begins in `start` if that folder exists.
    // `setting`: the folder's key in the section "paths".
    void ask_for_folder(SDL_Window* window, const std::string& setting, const std::string& start);
    void ask_for_game(SDL_Window* window, const std::string& start);
    bool is_open() const;  // stays true until take_answer() returns the answer

    struct Answer {
        std::string path;     // empty: the player has chosen nothing
        std::string error;    // why there was no dialog
        std::string setting;  // the setting that the folder is for; empty: a game's archive was asked for
    };
    std::optional<Answer> take_answer();  // returns each answer only once
    // True if the system could not show its dialog when the player last wanted to pick a folder.
    bool has_no_folders() const { return has_no_folders_; }

private:
    // The system may answer on a thread of its own, and even after this object is destroyed.
    struct Slot;
    static void answer(void* slot, const char* const* paths, int filter);
    void* open_slot(const std::string& setting);

    const std::shared_ptr<Slot> slot_;
    bool has_no_folders_ = false;
};

}  // namespace ivra
