// Saves the memories that a cabinet keeps when it is switched off, each in its own file. A separate thread
// writes them while the game runs, so that little is lost if Ivra crashes or is killed.
//
//     KeptMemories kept(board, folder, [&](const std::string& memory) { return path_join(folder, memory); });
//     while (...) {
//         board.run_frame(inputs);
//         kept.watch(now, false);
//     }
//     if (!kept.finish()) ...
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "base/worker.h"
#include "machine/board.h"
#include "platform/disk.h"

namespace ivra {

class KeptMemories {
public:
    using Time = std::chrono::steady_clock::time_point;

    // Loads the files into the board. `folder` must not be shared with other games. If the same game runs
    // twice at the same time, only the first run writes files. If `path_of` returns an empty path, the memory
    // is not kept.
    KeptMemories(Board& board, const std::string& folder,
                 const std::function<std::string(const std::string& memory)>& path_of);

    bool keeps() const { return keeps_; }  // false if the folder can't be created or another run uses it
    bool was_loaded(std::string_view memory) const;

    // Call this after each frame. If `at_once` is true, writes all changed memories now. Otherwise, they are
    // written after a few seconds.
    void watch(Time now, bool at_once);

    // Writes all remaining changes. Returns false if some of them could not be written, or if keeps() is
    // false. The log says why.
    [[nodiscard]] bool finish();

    // --- For a program that must end in the middle of a run. Any thread can call these functions.
    void keep_last_frame();  // writes the memories as they were after the last complete frame
    void put_back();         // restores the files as they were before this run

private:
    using Bytes = std::vector<uint8_t>;
    struct File {
        std::string memory;
        std::string path;
        std::optional<Bytes> before;  // contents before this run; empty if there was no usable file
        Bytes sent;                   // the contents that were last sent to the disk
        // While the worker is busy, no other thread may use `arrived` and `failed`.
        bool arrived = false;  // `sent` is on the disk
        bool failed = false;   // the last attempt to write failed, so the next failure is not logged
        Bytes seen;            // the memory after the last frame
        Time last_change;
        std::optional<Time> first_change;  // the first change that has not been sent yet
    };

    void load(const std::string& memory, const std::string& path);
    void see(Time now);
    bool write_seen();  // false if not everything was written
    static bool is_written(const File& file);
    static bool has_rested(const File& file, Time now);
    static void write(File& file);

    Board& board_;
    std::optional<FolderLock> lock_;
    bool keeps_ = true;
    std::mutex one_at_a_time_;  // guards all members below
    std::vector<File> files_;
    Time next_look_;
    Worker worker_;
};

}  // namespace ivra
