#include "library/chip_loader.h"

#include <zlib.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <span>
#include <thread>
#include <utility>

#include "base/log.h"
#include "library/json.h"

namespace ivra {

std::optional<ChipEntry> chip_entry(const json_t* chip, std::string_view cloneof) {
    const json_t* name = json_object_get(chip, "name");
    const json_int_t size = json_integer_value(json_object_get(chip, "size"));
    const json_t* crc = json_object_get(chip, "crc");
    if (!json_is_string(name) || size <= 0) return {};
    ChipEntry entry{std::string(json_text(name)), static_cast<uint64_t>(size), json_hex_member(crc, 4),
                    std::string(json_text(chip, "set")), std::string(cloneof)};
    if (json_is_string(crc) && !entry.crc) return {};
    return entry;
}

ChipLoader::Chip& ChipLoader::look_up(const json_t* chip) {
    const auto [place, is_new] = chips_.try_emplace(chip);
    Chip& found = place->second;
    if (is_new) {
        found.entry = chip_entry(chip, cloneof_);
        if (found.entry) found.file = finder_.find_game_file(game_, *found.entry);
    }
    return found;
}

void ChipLoader::read(Chip& chip, Archive* archive) {
    chip.is_read = true;
    if (archive) {
        chip.bytes = archive->read(chip.file->entry);
        return;
    }
    chip.bytes = read_file_exact(chip.file->path, chip.entry->size);
    if (chip.bytes && chip.entry->crc) chip.crc = crc32_z(0, chip.bytes->data(), chip.bytes->size());
}

void ChipLoader::read_ahead(const std::vector<const json_t*>& chips) {
    std::vector<Chip*> found;
    for (const json_t* chip : chips) found.push_back(&look_up(chip));

    // What unpacks together is one job.
    const auto block = [](const Chip* chip) {
        const GameFile& file = *chip->file;
        return std::pair(std::string_view(file.path),
                         file.archive ? file.archive->entries()[file.entry].block : 0);
    };
    std::ranges::sort(found, {}, block);
    std::vector<std::span<Chip*>> jobs;
    for (auto start = found.begin(); start != found.end();) {
        const auto end =
            std::find_if(start, found.end(), [&](Chip* chip) { return block(chip) != block(*start); });
        jobs.emplace_back(start, end);
        start = end;
    }

    const auto read_job = [](std::span<Chip*> job) {
        const GameFile& file = *job.front()->file;
        std::unique_ptr<Archive> archive;
        if (file.archive) {
            std::string ignored;
            archive = Archive::open(file.path, ignored);
            // Somebody changed the file: load() will tell.
            if (!archive || archive->entries() != file.archive->entries()) return;
        }
        for (Chip* chip : job) read(*chip, archive.get());
    };
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t job = next++; job < jobs.size(); job = next++) read_job(jobs[job]);
    };
    std::vector<std::jthread> others;
    for (size_t i = 1; i < std::min<size_t>(jobs.size(), std::thread::hardware_concurrency()); ++i)
        others.emplace_back(work);
    work();
}

std::optional<std::vector<uint8_t>> ChipLoader::load(const json_t* json) {
    Chip& chip = look_up(json);
    if (!chip.file) return {};
    const GameFile& file = *chip.file;
    if (!chip.is_read) read(chip, file.archive);

    const std::string label =
        file.archive ? file.path + ": " + file.archive->entries()[file.entry].name : file.path;
    if (!chip.bytes)
        std::fprintf(stderr, "ERROR: '%s': damaged or not readable\n", label.c_str());
    else if (chip.crc != chip.entry->crc && !file.archive)
        std::fprintf(stderr, "ERROR: '%s': CRC %08X, not MAME's %08X: another dump of the chip\n",
                     label.c_str(), *chip.crc, *chip.entry->crc);
    if (chip.bytes && log_tells_all())
        std::printf("Loading %u bytes from '%s'\n", static_cast<uint32_t>(chip.entry->size), label.c_str());
    return std::exchange(chip.bytes, {});
}

}  // namespace ivra
