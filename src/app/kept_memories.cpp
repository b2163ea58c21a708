/*
 * Loads a board's kept memories from files and writes them back when they change. Each frame,
 * see() copies changed memories into `seen`. watch() moves contents that are due into `sent` and
 * posts them to the worker, which writes `sent` to the disk. The mutex orders the calling threads,
 * while waiting for the worker to be idle protects what it uses. `before` holds the old contents,
 * so that put_back() can undo the run.
 */
#include "app/kept_memories.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "base/files.h"

namespace ivra {

namespace {

using namespace std::chrono_literals;

constexpr auto between_looks = 1s;
constexpr auto quiet = 3s;          // time without changes before a file is written
constexpr auto longest_wait = 25s;  // if the game never stops changing the memory

// Renames an unusable file, for example to "nvram.bad". Returns false if that fails.
bool set_aside(const std::string& path) {
    std::error_code error;
    std::string aside = path + ".bad";
    // Takes the first free name, so that files set aside earlier survive: "nvram.bad", then
    // "nvram.bad-2", then "nvram.bad-3".
    for (int number = 2; std::filesystem::exists(aside, error); ++number)
        aside = path + ".bad-" + std::to_string(number);
    const bool is_file = std::filesystem::is_regular_file(path, error);
    if (is_file) std::filesystem::rename(path, aside, error);
    if (!is_file || error) {
        std::fprintf(stderr, "ERROR: '%s' cannot be used: this run leaves it alone\n", path.c_str());
        return false;
    }
    std::fprintf(stderr, "ERROR: '%s' cannot be used: moved to '%s'\n", path.c_str(), aside.c_str());
    return true;
}

// Creates the folder if necessary, and locks it. Prints an error line and returns false if the folder cannot
// be created, or if another Ivra has locked it.
bool lock_folder(const std::string& folder, std::optional<FolderLock>& lock) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    lock.emplace(folder, 0ms);
    if (*lock) return true;
    // An error from creating the folder matters only if the lock failed as well. It then picks the
    // message.
    const char* const reason = error ? "cannot be made" : "is in use by another Ivra";
    std::fprintf(stderr, "ERROR: '%s' %s: this run keeps nothing\n", folder.c_str(), reason);
    return false;
}

}  // namespace

// An empty folder needs no lock and leaves keeps() true. A run that fails to get the lock still
// loads the files, but doesn't write them.
KeptMemories::KeptMemories(Board& board, const std::string& folder,
                           const std::function<std::string(const std::string& memory)>& path_of)
    : board_(board), keeps_(folder.empty() || lock_folder(folder, lock_)) {
    for (const KeptMemory& memory : board.kept_memories()) {
        const std::string name(memory.name), path = path_of(name);
        if (!path.empty()) load(name, path);
    }
}

void KeptMemories::load(const std::string& memory, const std::string& path) {
    File file;
    file.memory = memory;
    file.path = path;
    std::error_code ignored;
    if (std::filesystem::exists(path, ignored)) {
        file.before = read_file(path);
        if (file.before && board_.restore_memory({memory, *file.before})) {
            std::printf("%s: '%s' loaded\n", memory.c_str(), path.c_str());
            // Marks the file as up to date, so that a memory that never changes is never written.
            file.seen = file.sent = *file.before;
            file.arrived = true;
        } else {
            file.before.reset();
            // If the bad file can't be moved, the memory is left out of `files_`, and nothing
            // overwrites that file. A run that keeps nothing doesn't move it either.
            if (keeps_ && !set_aside(path)) return;
        }
    }
    files_.push_back(std::move(file));
}

bool KeptMemories::was_loaded(std::string_view memory) const {
    return std::ranges::any_of(files_,
                               [&](const File& file) { return file.memory == memory && file.before; });
}

void KeptMemories::see(Time now) {
    for (const KeptMemory& memory : board_.kept_memories()) {
        const auto file = std::ranges::find(files_, memory.name, &File::memory);
        if (file == files_.end() || std::ranges::equal(memory.bytes, file->seen)) continue;
        file->seen.assign(memory.bytes.begin(), memory.bytes.end());
        file->last_change = now;
        // Later changes don't move this time, so a memory that changes in every frame still
        // reaches `longest_wait`.
        if (!file->first_change) file->first_change = now;
    }
}

void KeptMemories::write(File& file) {
    file.arrived = replace_file(file.path, file.sent);
    // Logs the first failure of a series. A successful write clears `failed`, and the next failure
    // is logged again.
    if (!file.arrived && !file.failed) log_not_written(file.path);
    file.failed = !file.arrived;
}

bool KeptMemories::is_written(const File& file) {
    // An empty `seen` means that there is nothing to write.
    return file.seen.empty() || (file.arrived && file.seen == file.sent);
}

bool KeptMemories::has_rested(const File& file, Time now) {
    // `failed` must be tested first: after a failed write `first_change` may be empty, and reading
    // it would be undefined. A single change at 10 s is due from 13 s on, and one that started a
    // constant stream at 10 s is due from 35 s on.
    return file.failed || now - file.last_change >= quiet || now - *file.first_change >= longest_wait;
}

void KeptMemories::watch(Time now, bool at_once) {
    const std::lock_guard hold(one_at_a_time_);
    if (!keeps_) return;
    // Runs in each frame, even if no write is due, so that `seen` is ready for keep_last_frame().
    see(now);
    // A busy worker puts off the look, so a slow disk doesn't hold up the game. With `at_once`,
    // the wait below is accepted.
    if (!at_once && (now < next_look_ || worker_.busy())) return;
    next_look_ = now + between_looks;
    worker_.wait_idle();
    std::vector<File*> due;
    for (File& file : files_) {
        if (!is_written(file)) {
            if (!at_once && !has_rested(file, now)) continue;
            file.sent = file.seen;
            due.push_back(&file);
        }
        // Also reached if the memory went back to the contents on the disk, so the next change
        // starts a new wait.
        file.first_change.reset();
    }
    if (due.empty()) return;
    // The pointers stay valid because `files_` doesn't grow after the constructor.
    worker_.post([due] {
        for (File* const file : due) write(*file);
    });
}

// The caller must hold `one_at_a_time_`. Writes in the calling thread, after the worker has ended
// its own writes.
bool KeptMemories::write_seen() {
    worker_.wait_idle();
    if (!keeps_) return false;
    bool all = true;
    for (File& file : files_) {
        if (is_written(file)) continue;
        file.sent = file.seen;
        write(file);
        all &= file.arrived;
    }
    return all;
}

bool KeptMemories::finish() {
    const std::lock_guard hold(one_at_a_time_);
    see(Time::clock::now());
    return write_seen();
}

void KeptMemories::keep_last_frame() {
    // Unlike finish(), this doesn't read the board, which may be in the middle of a frame.
    const std::lock_guard hold(one_at_a_time_);
    write_seen();
}

void KeptMemories::put_back() {
    const std::lock_guard hold(one_at_a_time_);
    worker_.wait_idle();
    if (!keeps_) return;
    for (File& file : files_) {
        std::error_code ignored;
        // Makes `seen` match the old contents, so that a later write_seen() doesn't write this
        // run's changes again.
        file.seen = file.before.value_or(Bytes());
        if (!file.before) {
            std::filesystem::remove(file.path, ignored);
        } else if (file.sent != *file.before) {
            file.sent = *file.before;
            write(file);
        }
    }
}

}  // namespace ivra
