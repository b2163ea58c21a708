/*
 * Turns chip entries from the games list into bytes. look_up() parses an entry and finds its file
 * on first use, and chips_ remembers the result under the address of the JSON object, so that
 * object must outlive the loader. read_ahead() groups chips by archive block and starts a task for
 * each group, while load() waits for the task or starts one itself. Files are read on the calling
 * thread; unpacking and CRC checks go into the tasks, which write straight into the Chip objects.
 */
#include "library/chip_loader.h"

#include <zlib.h>

#include <cstdio>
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
    // A chip may lack a CRC, but a CRC that is given must be readable.
    if (json_is_string(crc) && !entry.crc) return {};
    return entry;
}

// Repeats the checks of chip_entry() in the same order. If name and size are right, only the CRC
// can be at fault, so call this just for entries that were refused.
std::string chip_fault(const json_t* chip) {
    if (!json_is_string(json_object_get(chip, "name")))
        return json_fault(chip, "name", "the name of its file");
    if (json_integer_value(json_object_get(chip, "size")) <= 0)
        return json_fault(chip, "size", "a number of bytes, without quotes");
    return json_fault(chip, "crc", "8 hexadecimal digits, as in \"0012abcd\"");
}

ChipLoader::~ChipLoader() {
    // Tasks hold pointers into chips_, so the map must not go away before they are done.
    for (const auto& [json, chip] : chips_)
        if (chip.reading.valid()) chip.reading.wait();
}

ChipLoader::Chip& ChipLoader::look_up(const json_t* chip) {
    // A std::map does not move its elements, so the Chip pointers that tasks hold stay valid when
    // more chips are added. A chip that was not found is remembered too and not searched for
    // again.
    const auto [place, is_new] = chips_.try_emplace(chip);
    Chip& found = place->second;
    if (is_new) {
        found.entry = chip_entry(chip, cloneof_);
        if (found.entry) found.file = finder_.find_game_file(game_, *found.entry);
    }
    return found;
}

void ChipLoader::start_reading(const std::vector<Chip*>& block) {
    const GameFile& file = *block.front()->file;
    std::future<void> reading;
    if (file.archive) {
        std::vector<size_t> entries;
        for (const Chip* chip : block) entries.push_back(chip->file->entry);
        // fetch() runs here, before the task starts, since it reads the file. The task just
        // unpacks. Its results have the order of `entries`, which is the order of `block`.
        reading = std::async([block, unpack = file.archive->fetch(entries)] {
            auto contents = unpack();
            for (size_t i = 0; i < block.size(); ++i) block[i]->bytes = std::move(contents[i]);
        });
    } else {
        for (Chip* chip : block) chip->bytes = read_file_exact(file.path, chip->entry->size);
        reading = std::async([block] {
            for (Chip* chip : block) {
                if (!chip->bytes || !chip->entry->crc) continue;
                const uint32_t crc = crc32_z(0, chip->bytes->data(), chip->bytes->size());
                // Unlike a wrong entry in an archive, a plain file with a wrong CRC keeps its
                // bytes. load() prints the difference and still returns them.
                if (crc != *chip->entry->crc) chip->wrong_crc = crc;
            }
        });
    }
    const std::shared_future<void> shared = reading.share();
    // The chips of a block share one future, so waiting for one of them waits for the whole block.
    for (Chip* chip : block) chip->reading = shared;
}

void ChipLoader::read_ahead(const std::vector<const json_t*>& chips) {
    std::map<std::pair<std::string, uint32_t>, std::vector<Chip*>> blocks;
    for (const json_t* json : chips) {
        Chip& chip = look_up(json);
        const GameFile& file = *chip.file;
        // Two chips in the same block of a 7z get the same key and are unpacked together. In a
        // zip, the block numbers differ for each entry. Plain files use 0, so the path alone
        // separates them.
        blocks[{file.path, file.archive ? file.archive->entries()[file.entry].block : 0}].push_back(&chip);
    }
    for (const auto& [place, block] : blocks)
        if (!finder_.stops()) start_reading(block);
}

std::optional<std::vector<uint8_t>> ChipLoader::load(const json_t* json) {
    Chip& chip = look_up(json);
    if (!chip.file || finder_.stops()) return {};
    // Chips that read_ahead() did not cover are read now, as a block of one.
    if (!chip.reading.valid()) start_reading({&chip});
    chip.reading.wait();
    // If the search was stopped during the wait, this returns before an error line can be printed.
    if (finder_.stops()) return {};

    const GameFile& file = *chip.file;
    const std::string label =
        file.archive ? file.path + ": " + file.archive->entries()[file.entry].name : file.path;
    if (!chip.bytes) {
        std::fprintf(stderr, "ERROR: '%s': damaged%s\n", label.c_str(),
                     file.archive ? ", or not packed as a plain zip or 7z" : " or not readable");
        return {};
    }
    if (chip.wrong_crc)
        std::fprintf(stderr, "ERROR: '%s': CRC %08X, not MAME's %08X: another dump of the chip\n",
                     label.c_str(), *chip.wrong_crc, *chip.entry->crc);
    if (log_is_verbose())
        std::printf("Loading %u bytes from '%s'\n", static_cast<uint32_t>(chip.entry->size), label.c_str());
    // Hands over the bytes and leaves the chip without any, while `reading` stays valid. A second
    // call would therefore report the chip as damaged.
    return std::exchange(chip.bytes, {});
}

}  // namespace ivra
