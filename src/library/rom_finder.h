// Finds the chips of a game in the player's folders.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "library/archive/archive.h"
#include "library/read_files.h"

namespace ivra {

struct ChipEntry {
    std::string name;  // the file name
    uint64_t size = 0;
    std::optional<uint32_t> crc;
    std::string set;      // the set that contains this chip, if it is not the game's own set
    std::string cloneof;  // another set that may contain chips of this game
};
std::string size_and_crc(const ChipEntry& chip);  // "1048576 bytes, CRC 0012ABCD"

struct GameFile {
    std::string path;            // the file, or the archive that contains it
    Archive* archive = nullptr;  // null for a plain file; closed when the search ends
    size_t entry = 0;
};

// Searches for chips. A file that changes during the search is not read again until the next search.
class RomFinder {
public:
    // An empty folder is not searched. `opened_dir` is the folder of the archive that the player opened.
    RomFinder(std::string rom_dir, std::string bios_dir, std::string opened_dir = {});

    // Looks for the chip in the game's folder and archives, then in the chip's sets. If the chip is not
    // there, looks in the same folders for a file with a different name but the right size and CRC.
    std::optional<GameFile> find_game_file(std::string_view game, const ChipEntry& chip);

    // Returns lines that explain why the chips were not found. They name the searched folders, for example,
    // or a file with the right name but the wrong CRC.
    std::vector<std::string> explain(std::string_view game, const std::vector<ChipEntry>& missing);

    // Lines that say why existing archives could not be opened. Each line is returned only once.
    std::vector<std::string> take_troubles() { return archives_.take_troubles(); }

    // Ends the search, and closes its archives for good. Load all chips before you call this. The next search
    // only reads files that have changed.
    void end_search();

    // Cancels searching and loading. You can call this on any thread. Chips that exist may then seem to be
    // missing.
    void stop() { stops_ = true; }
    bool stops() const { return stops_; }

private:
    struct Place {
        std::string above;  // the folder that contains `path`
        std::string path;
        bool is_archive;
    };
    std::vector<Place> places(std::string_view game,
                              const ChipEntry& chip) const;  // in the order of the search
    std::vector<std::string> lookalikes(const Place& place, const ChipEntry& chip);

    std::optional<GameFile> find_in_archive(const std::string& path, const ChipEntry& chip);
    std::optional<GameFile> find_by_content(const std::string& folder, const ChipEntry& chip);

    std::string rom_dir_;
    std::string bios_dir_;
    std::string opened_dir_;
    std::string own_dir_;  // the folder of the games that come with Ivra
    ArchiveCache archives_;
    ReadFiles<std::optional<uint32_t>> crcs_;  // the CRCs of plain files
    std::atomic<bool> stops_ = false;
};

// Reads a file. Empty if the file does not have exactly this size.
std::optional<std::vector<uint8_t>> read_file_exact(const std::string& path, uint64_t size);

}  // namespace ivra
