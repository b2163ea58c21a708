#include "library/rom_finder.h"

#include <zlib.h>

#include <cstdio>
#include <filesystem>
#include <memory>
#include <utility>

#include "base/folders.h"

namespace ivra {

namespace fs = std::filesystem;

namespace {

constexpr const char* archive_suffixes[] = {".zip", ".7z"};

std::string join(const std::string& folder, std::string_view name) {
    return folder + "/" + std::string(name);
}

// Links count as what they point at; folders and devices have no size.
bool has_size(const fs::path& path, uint64_t size) {
    std::error_code error;
    return fs::file_size(path, error) == size && !error;
}

std::vector<std::string> files_of_size(const std::string& folder, uint64_t size) {
    std::vector<std::string> paths;
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error))
        if (has_size(file->path(), size)) paths.push_back(join(folder, file->path().filename().string()));
    return paths;
}

std::optional<GameFile> find_in_folder(const std::string& folder, const ChipEntry& chip) {
    if (const std::string exact = join(folder, chip.name); has_size(exact, chip.size)) return GameFile{exact};
    for (const std::string& path : files_of_size(folder, chip.size))
        if (name_fold(std::string_view(path).substr(folder.size() + 1)) == name_fold(chip.name))
            return GameFile{path};
    return {};
}

}  // namespace

std::optional<std::vector<uint8_t>> read_file_exact(const std::string& path, uint64_t size) {
    if (!has_size(path, size)) return {};
    const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(std::fopen(path.c_str(), "rb"),
                                                                  &std::fclose);
    if (!file) return {};
    std::vector<uint8_t> bytes(size);
    const bool whole = std::fread(bytes.data(), 1, size, file.get()) == size && std::fgetc(file.get()) == EOF;
    if (!whole) return {};
    return bytes;
}

bool game_folder_probe(const std::string& folder, std::string_view set) {
    if (folder.empty()) return false;
    const std::string stem = join(folder, set);
    std::error_code ignored;
    for (const char* suffix : archive_suffixes)
        if (fs::exists(stem + suffix, ignored)) return true;
    return fs::is_directory(stem, ignored);
}

RomFinder::RomFinder(std::string rom_dir, std::string bios_dir)
    : rom_dir_(std::move(rom_dir)), bios_dir_(std::move(bios_dir)), own_dir_(own_data("roms")) {}

std::optional<GameFile> RomFinder::find_game_file(std::string_view game, const ChipEntry& chip) {
    std::vector<std::string> folders;
    for (const std::string& above : {rom_dir_, own_dir_}) {
        if (above.empty()) continue;
        folders.push_back(join(above, game));
        if (auto file = find_in_folder(folders.back(), chip)) return file;
        if (auto file = find_in_archives(folders.back(), chip)) return file;
    }
    for (const std::string& set : {chip.set, chip.cloneof == chip.set ? std::string() : chip.cloneof}) {
        for (const std::string& above : {bios_dir_, rom_dir_}) {
            if (set.empty() || above.empty()) continue;
            folders.push_back(join(above, set));
            if (auto file = find_in_archives(folders.back(), chip)) return file;
            if (auto file = find_in_folder(folders.back(), chip)) return file;
        }
    }
    for (const std::string& folder : folders)
        if (auto file = find_by_content(folder, chip)) return file;
    return {};
}

std::optional<GameFile> RomFinder::find_in_archives(const std::string& stem, const ChipEntry& chip) {
    for (const char* suffix : archive_suffixes) {
        const std::string path = stem + suffix;
        Archive* archive = archives_.get(path);
        if (!archive) continue;
        if (const auto entry = archive->find_entry(chip.name, chip.size, chip.crc))
            return GameFile{path, archive, *entry};
    }
    return {};
}

std::optional<GameFile> RomFinder::find_by_content(const std::string& folder, const ChipEntry& chip) {
    if (!chip.crc) return {};
    for (const std::string& path : files_of_size(folder, chip.size)) {
        const auto [known, is_new] = crc_cache_.try_emplace(path);
        if (is_new)
            if (const auto bytes = read_file_exact(path, chip.size))
                known->second = crc32_z(0, bytes->data(), bytes->size());
        if (known->second == chip.crc) return GameFile{path};
    }
    return {};
}

}  // namespace ivra
