// Lets the player pick a folder or a game's archive in the system's own dialog. Ivra keeps running while the
// dialog is open.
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

    // These functions do nothing if a dialog is already open. The dialog opens in the folder `start`, if it
    // exists. `setting` is the key in the section "paths" under which the caller saves the chosen folder.
    void ask_for_folder(SDL_Window* window, const std::string& setting, const std::string& start);
    void ask_for_game(SDL_Window* window, const std::string& start);
    bool is_open() const;  // stays true until take_answer() returns the answer

    struct Answer {
        std::string path;     // empty if the player has chosen nothing
        std::string error;    // why the system could not show the dialog; otherwise empty
        std::string setting;  // as passed to ask_for_folder(); empty after ask_for_game()
    };
    std::optional<Answer> take_answer();  // returns each answer only once
    // True if the last dialog was for a folder, and the system could not show it.
    bool folder_dialog_failed() const { return folder_dialog_failed_; }

private:
    // SDL can call answer() on another thread, even after this object is destroyed. So the Slot stays alive
    // until answer() has been called.
    struct Slot;
    static void answer(void* slot, const char* const* paths, int filter);
    void* open_slot(const std::string& setting);

    const std::shared_ptr<Slot> slot_;
    bool folder_dialog_failed_ = false;
};

}  // namespace ivra
