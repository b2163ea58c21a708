/*
 * Looks for each game's missing chips and title picture in a detached thread. Work holds all that
 * the thread uses, and the thread shares its ownership, so Work outlives a LibrarySearch that is
 * destroyed during a search. Results collect in `found` under the lock until take_found() moves
 * them out. A start() during a search only sets a flag, which the thread checks at the end of its
 * round.
 */
#include "host/ui/library/search.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <thread>
#include <utility>

#include "base/folders.h"
#include "host/render/image.h"
#include "library/artwork.h"
#include "library/read_files.h"
#include "library/rom_sections.h"

namespace ivra {

namespace {

constexpr uint32_t largest_file = 16384, largest_shown = 1280;  // pixels per side

// Halves the picture until its longer side fits: 4000 x 3000 becomes 2000 x 1500, then 1000 x 750.
// Returns null if the file can't be read, and title_picture() then tries the next place.
std::shared_ptr<const MenuImage> read_picture(const std::string& file) {
    auto image = read_png(file, largest_file, "library");
    while (image && std::max(image->width, image->height) > largest_shown) image = half_size(*image);
    if (!image) return {};
    return std::make_shared<const MenuImage>(MenuImage{std::move(*image), Filter::Trilinear});
}

// Describes a missing chip, as in "ic1 (4 bytes, CRC 0012ABCD, board.zip)". Names the archive only if the
// chip does not belong in the game's own archive.
std::string chip_line(const ChipEntry& chip, std::string_view game) {
    const std::string set = chip.set.empty() || chip.set == game ? "" : ", " + chip.set + ".zip";
    return chip.name + " (" + size_and_crc(chip) + set + ")";
}

}  // namespace

struct LibrarySearch::Work {
    // The finder is built from the member `folders`, so `folders` must stay declared before it.
    Work(std::vector<JsonOwner> entries, const LibraryFolders& searched)
        : games(std::move(entries)), folders(searched), finder(folders.roms, folders.bios) {}

    void run() {
        do {
            look_for_folders();
            for (size_t i = 0; i < games.size() && !finder.stops(); ++i) look_for(i);
            finder.end_search();
            pictures.look_again();
        } while (goes_on());
    }

    void look_for_folders() {
        std::vector<std::string> missing;
        for (const std::string& folder : {folders.roms, folders.bios}) {
            // With an error code, is_directory() does not throw. A folder that can't be examined
            // counts as missing.
            std::error_code ignored;
            if (!folder.empty() && !std::filesystem::is_directory(folder, ignored)) missing.push_back(folder);
        }
        const std::lock_guard hold(lock);
        missing_folders = std::move(missing);
    }

    void look_for(size_t game) {
        const json_t* const entry = games[game].get();
        const std::string_view name = json_text(entry, "name");
        Found now = {game, {}, {}};
        for (const ChipEntry& chip : game_missing_chips(entry, finder))
            now.missing.push_back(chip_line(chip, name));
        now.picture = title_picture(name, json_text(entry, "parent"));
        // The slow work is done before the lock is taken, so the window's thread waits only for a
        // short move.
        const std::lock_guard hold(lock);
        found.push_back(std::move(now));
    }

    std::shared_ptr<const MenuImage> title_picture(std::string_view game, std::string_view parent) {
        // The order sets the priority: a logo from the player's folder, then a title from there,
        // then a title from Ivra's own data.
        for (const auto& [folder, kind] : {std::pair{folders.artwork, "logo"},
                                           {folders.artwork, "title"},
                                           {own_data("artwork"), "title"}}) {
            const std::string file = find_artwork(folder, game, kind, parent);
            if (file.empty()) continue;
            if (auto picture = pictures.get(file, [&] { return read_picture(file); })) return picture;
        }
        return {};
    }

    bool goes_on() {
        const std::lock_guard hold(lock);
        // Both flags change under one lock. So a start() either comes before this and causes
        // another round, or finds is_running false and creates a new thread. No request is lost in
        // between.
        return is_running = std::exchange(is_asked_again, false) && !finder.stops();
    }

    const std::vector<JsonOwner> games;
    const LibraryFolders folders;
    RomFinder finder;
    ReadFiles<std::shared_ptr<const MenuImage>> pictures;

    std::mutex lock;  // guards the members below
    std::vector<Found> found;
    std::vector<std::string> missing_folders;
    bool is_running = false, is_asked_again = false;
};

LibrarySearch::LibrarySearch(std::vector<JsonOwner> games, const LibraryFolders& folders)
    : work_(std::make_shared<Work>(std::move(games), folders)) {
    start();
}

LibrarySearch::~LibrarySearch() {
    work_->finder.stop();
}

void LibrarySearch::start() {
    {
        const std::lock_guard hold(work_->lock);
        // is_running is set before the thread exists, so a second start() can't create a second
        // thread.
        if (std::exchange(work_->is_running, true)) {
            work_->is_asked_again = true;
            return;
        }
    }
    // The thread gets its own copy of the pointer, not `this`, which may be gone before the search
    // ends.
    std::thread([work = work_] { work->run(); }).detach();
}

std::vector<LibrarySearch::Found> LibrarySearch::take_found() {
    const std::lock_guard hold(work_->lock);
    return std::exchange(work_->found, {});
}

std::vector<std::string> LibrarySearch::missing_folders() const {
    const std::lock_guard hold(work_->lock);
    return work_->missing_folders;
}

}  // namespace ivra
