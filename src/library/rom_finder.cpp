/*
 * Turns a chip's description into a plain file or an archive entry. places() lists the folders and
 * archives to try, in order; find_game_file() walks that list by name and then, for folders only,
 * by content. After a failure, explain() walks the same list again to report what stood in the
 * way. Opened archives and computed CRCs are kept in two caches until end_search() closes the
 * archives and marks the CRCs for a new check.
 */
#include "library/rom_finder.h"

#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <utility>

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "platform/c_pointer.h"

namespace ivra {

namespace fs = std::filesystem;

namespace {

constexpr const char* archive_suffixes[] = {".zip", ".7z"};

std::string join(const std::string& folder, std::string_view name) {
    return folder + "/" + std::string(name);
}

// Follows links. False for folders and devices.
bool has_size(const fs::path& path, uint64_t size) {
    std::error_code error;
    return fs::file_size(path, error) == size && !error;
}

std::vector<std::string> files_of_size(const std::string& folder, uint64_t size) {
    std::vector<std::string> paths;
    std::error_code error;
    // Paths are built with join(), so each is exactly `folder`, a slash and the file name;
    // find_in_folder() relies on this when it cuts off folder.size() + 1 characters. If the
    // listing fails, the paths found so far are returned.
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error))
        if (has_size(file->path(), size)) paths.push_back(join(folder, file->path().filename().string()));
    return paths;
}

bool is_closed(const fs::path& folder) {
    std::error_code error;
    // The iterator is made only for its error. Another error, such as that of a missing folder,
    // does not count as closed.
    fs::directory_iterator(folder, error);
    return error == std::errc::permission_denied;
}

// Finds a file or folder next to `path` whose name differs only in capital letters. Empty if there is none.
std::string named_alike(const fs::path& path) {
    const std::string wanted = lower_ascii(path.filename().string());
    std::error_code error;
    for (fs::directory_iterator file(path.parent_path(), error), end; !error && file != end;
         file.increment(error))
        if (lower_ascii(file->path().filename().string()) == wanted) return file->path().string();
    return {};
}

std::optional<GameFile> find_in_folder(const std::string& folder, const ChipEntry& chip) {
    // The exact name needs no listing of the folder, so it is tried first. Both ways compare the
    // name and the size, not the CRC.
    if (const std::string exact = join(folder, chip.name); has_size(exact, chip.size)) return GameFile{exact};
    for (const std::string& path : files_of_size(folder, chip.size))
        if (name_fold(std::string_view(path).substr(folder.size() + 1)) == name_fold(chip.name))
            return GameFile{path};
    return {};
}

}  // namespace

std::string size_and_crc(const ChipEntry& chip) {
    const std::string crc = chip.crc ? format_text(", CRC %08X", *chip.crc) : "";
    return std::to_string(chip.size) + " bytes" + crc;
}

std::optional<std::vector<uint8_t>> read_file_exact(const std::string& path, uint64_t size) {
    auto bytes = has_size(path, size) ? read_file(path) : std::nullopt;
    if (bytes && bytes->size() != size) bytes.reset();  // the file has just changed
    return bytes;
}

RomFinder::RomFinder(std::string rom_dir, std::string bios_dir, std::string opened_dir)
    : rom_dir_(std::move(rom_dir)),
      bios_dir_(std::move(bios_dir)),
      opened_dir_(std::move(opened_dir)),
      own_dir_(own_data("roms")) {}

std::vector<RomFinder::Place> RomFinder::places(std::string_view game, const ChipEntry& chip) const {
    std::vector<Place> places;
    const auto add_archives = [&](const std::string& above, std::string_view set) {
        for (const char* suffix : archive_suffixes)
            places.push_back({above, join(above, set) + suffix, true});
    };
    // For a game "abc", each folder gives abc, abc.zip and abc.7z, in this order. An empty folder
    // must be skipped, because join() would turn it into "/abc", a path at the root.
    for (const std::string& above : {opened_dir_, rom_dir_, own_dir_}) {
        if (above.empty()) continue;
        places.push_back({above, join(above, game), false});
        add_archives(above, game);
    }
    // For sets, the archives come before the folder. If `cloneof` repeats the set, it becomes an
    // empty text, which the loop skips, so the same places are not listed twice.
    for (const std::string& set : {chip.set, chip.cloneof == chip.set ? std::string() : chip.cloneof}) {
        for (const std::string& above : {bios_dir_, opened_dir_, rom_dir_}) {
            if (set.empty() || above.empty()) continue;
            add_archives(above, set);
            places.push_back({above, join(above, set), false});
        }
    }
    return places;
}

std::optional<GameFile> RomFinder::find_game_file(std::string_view game, const ChipEntry& chip) {
    const std::vector<Place> all = places(game, chip);
    for (const Place& place : all) {
        const auto file =
            place.is_archive ? find_in_archive(place.path, chip) : find_in_folder(place.path, chip);
        if (file) return file;
    }
    // Starts only after the names have failed in all places, so a renamed copy in an early folder
    // cannot win over a correctly named file in a later one. Archives are left out, as
    // find_entry() has already been given the CRC.
    for (const Place& place : all) {
        if (place.is_archive) continue;
        if (auto file = find_by_content(place.path, chip)) return file;
    }
    return {};
}

std::optional<GameFile> RomFinder::find_in_archive(const std::string& path, const ChipEntry& chip) {
    Archive* archive = archives_.get(path);
    const auto entry = archive ? archive->find_entry(chip.name, chip.size, chip.crc) : std::nullopt;
    if (!entry) return {};
    return GameFile{path, archive, *entry};
}

std::vector<std::string> RomFinder::lookalikes(const Place& place, const ChipEntry& chip) {
    std::vector<std::string> lines;
    const auto compare = [&](const std::string& label, std::string_view name, uint64_t size,
                             std::optional<uint32_t> crc) {
        if (name_fold(name) != name_fold(chip.name)) return;
        // A file gets one line at most: a wrong size hides the CRC, which is compared only if both
        // sides have one. Plain files pass no CRC, so only their size can be reported.
        if (size != chip.size)
            lines.push_back(format_text("'%s' has %llu bytes, not %llu", label.c_str(),
                                        static_cast<unsigned long long>(size),
                                        static_cast<unsigned long long>(chip.size)));
        else if (crc && chip.crc)
            lines.push_back(format_text("'%s' has the CRC %08X, not %08X", label.c_str(), *crc, *chip.crc));
    };
    if (const Archive* archive = place.is_archive ? archives_.get(place.path) : nullptr) {
        for (const ArchiveEntry& entry : archive->entries())
            compare(place.path + ": " + entry.name, entry.base_name(), entry.size, entry.crc);
    }
    std::error_code error;
    // If the place is an archive file, the iterator cannot open it as a folder and the loop does
    // not run.
    for (fs::directory_iterator file(place.path, error), end; !error && file != end; file.increment(error)) {
        std::error_code no_file;
        const uint64_t size = file->file_size(no_file);
        const std::string path = file->path().string(), name = file->path().filename().string();
        // file_size() fails for folders too, so is_broken_link() picks out the links.
        if (!no_file)
            compare(path, name, size, {});
        else if (name_fold(name) == name_fold(chip.name) && is_broken_link(path))
            lines.push_back("'" + path + "' is a link that leads nowhere");
    }
    return lines;
}

std::vector<std::string> RomFinder::explain(std::string_view game, const std::vector<ChipEntry>& missing) {
    if (missing.empty()) return {};
    std::vector<std::string> lines, searched, absent;
    const auto note = [](std::vector<std::string>& paths, const std::string& path) {
        // Chips share many places, so repeated paths and lines are dropped here.
        if (!std::ranges::count(paths, path)) paths.push_back(path);
    };
    const auto tell = [&](const std::string& path, const std::string& what) {
        note(lines, "'" + path + "' " + what);
    };
    const auto note_place = [&](const Place& place) {
        std::error_code ignored;
        // The order of these tests matters. exists() follows links, so a broken link would pass
        // for an absent path, and a folder that exists but cannot be listed would be noted as
        // searched.
        if (is_broken_link(place.above)) {
            tell(place.above, "is a link that leads nowhere");
        } else if (is_broken_link(place.path)) {
            tell(place.path, "is a link that leads nowhere");
        } else if (is_closed(place.above)) {
            tell(place.above, "cannot be read");
        } else if (is_closed(place.path)) {
            tell(place.path, "cannot be read");
        } else if (fs::exists(place.path, ignored)) {
            note(searched, place.path);
        } else if (!fs::exists(place.above, ignored)) {
            // Notes the parent instead of the path, so a missing folder of games gives one entry,
            // not one for each set and suffix in it.
            note(absent, place.above);
        } else if (!fs::is_directory(place.above, ignored)) {
            tell(place.above, "is no folder");
        } else if (place.above != own_dir_) {
            // Paths missing from own_dir_ do not get here, so a game that does not come with Ivra
            // is not reported as absent there.
            note(absent, place.path);
            if (const std::string other = named_alike(place.path); !other.empty())
                tell(other, "must be called '" + fs::path(place.path).filename().string() + "'");
        }
    };
    for (const ChipEntry& chip : missing) {
        for (const Place& place : places(game, chip)) {
            note_place(place);
            for (const std::string& line : lookalikes(place, chip)) note(lines, line);
        }
    }
    const auto list = [&](const char* what, const std::vector<std::string>& paths) {
        std::string line;
        for (const std::string& path : paths) line += (line.empty() ? "'" : ", '") + path + "'";
        if (!line.empty()) lines.push_back(what + line);
    };
    list("searched: ", searched);
    list("not there: ", absent);
    if (rom_dir_.empty()) lines.push_back("no folder of games is named, neither with -R nor as [paths] roms");
    return lines;
}

std::optional<GameFile> RomFinder::find_by_content(const std::string& folder, const ChipEntry& chip) {
    if (!chip.crc) return {};
    for (const std::string& path : files_of_size(folder, chip.size)) {
        // Tested before each file, so a stop takes effect once the current file has been read.
        if (stops_) return {};
        const auto read_crc = [&]() -> std::optional<uint32_t> {
            const auto bytes = read_file_exact(path, chip.size);
            if (!bytes) return {};
            return crc32_z(0, bytes->data(), bytes->size());
        };
        // read_crc runs only if the cached CRC may be out of date. Its result is empty if the file
        // cannot be read at this size, and that never equals chip.crc, which has a value here.
        if (crcs_.get(path, read_crc) == chip.crc) return GameFile{path};
    }
    return {};
}

void RomFinder::end_search() {
    archives_.close();
    crcs_.look_again();
}

}  // namespace ivra
