// Finds and reads the chips of one game.
#pragma once

#include <jansson.h>

#include <cstdint>
#include <future>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "library/rom_finder.h"

namespace ivra {

// A chip's entry in the games list. Empty if it is not valid.
std::optional<ChipEntry> chip_entry(const json_t* chip, std::string_view cloneof);
std::string chip_fault(const json_t* chip);  // why the entry is not valid

class ChipLoader {
public:
    ChipLoader(RomFinder& finder, std::string_view game, std::string_view cloneof)
        : finder_(finder), game_(game), cloneof_(cloneof) {}
    ~ChipLoader();

    bool find(const json_t* chip) { return look_up(chip).file.has_value(); }
    const std::optional<ChipEntry>& entry(const json_t* chip) { return look_up(chip).entry; }

    // Reads all these chips, while other threads unpack and check them. find() must have found every chip.
    void read_ahead(const std::vector<const json_t*>& chips);

    // Returns the chip's bytes. Call this only once for each chip. Empty if the chip is missing or damaged.
    // Prints an error line if the chip is damaged or has the wrong CRC.
    std::optional<std::vector<uint8_t>> load(const json_t* chip);

private:
    struct Chip {
        std::optional<ChipEntry> entry;
        std::optional<GameFile> file;
        std::shared_future<void> reading;  // fills the members below
        std::optional<std::vector<uint8_t>> bytes;
        std::optional<uint32_t> wrong_crc;  // the CRC of a plain file, if it differs from the games list
    };

    Chip& look_up(const json_t* chip);
    static void start_reading(const std::vector<Chip*>& block);

    RomFinder& finder_;
    std::string game_;
    std::string cloneof_;
    std::map<const json_t*, Chip> chips_;
};

}  // namespace ivra
