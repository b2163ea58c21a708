/*
 * Shows SDL's dialogs without waiting for them and hands the result back later. open_slot() marks
 * the shared Slot as busy and gives SDL a reference to it, answer() stores the result there, and
 * the owner polls with take_answer(). The Slot's lock guards this exchange between threads.
 */
#include "host/ui/file_dialog.h"

#include <SDL3/SDL_dialog.h>
#include <SDL3/SDL_error.h>

#include <filesystem>
#include <mutex>
#include <utility>

namespace ivra {

struct FileDialog::Slot {
    std::mutex lock;  // protects the members below
    bool is_open = false;
    std::string setting;
    std::optional<Answer> answer;
};

FileDialog::FileDialog() : slot_(std::make_shared<Slot>()) {}

// Begins a dialog. Give the returned pointer to SDL, which passes it on to answer(). Returns null if another
// dialog is still open.
void* FileDialog::open_slot(const std::string& setting) {
    const std::lock_guard hold(slot_->lock);
    // Testing and setting the flag in one step under the lock lets only one caller begin a dialog.
    if (std::exchange(slot_->is_open, true)) return nullptr;
    slot_->setting = setting;
    slot_->answer.reset();
    folder_dialog_failed_ = false;
    // SDL carries only a raw pointer, so the shared pointer itself is put on the heap. answer()
    // deletes it.
    return new std::shared_ptr<Slot>(slot_);
}

// The result points into `folder`, which must outlive its use. With the error code, a folder that
// cannot be examined gives null instead of an exception.
static const char* folder_or_none(const std::string& folder) {
    std::error_code ignored;
    return std::filesystem::is_directory(folder, ignored) ? folder.c_str() : nullptr;
}

void FileDialog::ask_for_folder(SDL_Window* window, const std::string& setting, const std::string& start) {
    if (void* const slot = open_slot(setting))
        SDL_ShowOpenFolderDialog(answer, slot, window, folder_or_none(start), false);
}

void FileDialog::ask_for_game(SDL_Window* window, const std::string& start) {
    // Static, because SDL may read the filters until the callback has run.
    static constexpr SDL_DialogFileFilter archives = {"MAME game archives (zip, 7z)", "zip;7z"};
    if (void* const slot = open_slot({}))
        SDL_ShowOpenFileDialog(answer, slot, window, &archives, 1, folder_or_none(start), false);
}

void FileDialog::answer(void* slot, const char* const* paths, int) {
    // Declared before the lock, so it is destroyed after it: the mutex is released before the Slot
    // can disappear.
    const std::unique_ptr<std::shared_ptr<Slot>> owner(static_cast<std::shared_ptr<Slot>*>(slot));
    Answer answer;
    // SDL passes null for an error and an empty list if the player cancels. The error text belongs
    // to the current thread, so it must be read here.
    if (!paths)
        answer.error = SDL_GetError();
    else if (paths[0])
        answer.path = paths[0];
    const std::lock_guard hold((*owner)->lock);
    answer.setting = (*owner)->setting;
    (*owner)->answer = std::move(answer);
    (*owner)->is_open = false;
}

bool FileDialog::is_open() const {
    const std::lock_guard hold(slot_->lock);
    return slot_->is_open || slot_->answer;
}

std::optional<FileDialog::Answer> FileDialog::take_answer() {
    std::optional<Answer> answer;
    const std::lock_guard hold(slot_->lock);
    answer.swap(slot_->answer);
    // Only ask_for_folder() sets a setting, so a failed game dialog does not count.
    if (answer) folder_dialog_failed_ = !answer->setting.empty() && !answer->error.empty();
    return answer;
}

}  // namespace ivra
