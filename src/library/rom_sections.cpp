#include "library/rom_sections.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/log.h"
#include "library/chip_loader.h"

namespace ivra {

namespace {

using Bytes = std::vector<uint8_t>;

// The first chip that loads. All must be of one size, or they would not be copies of each other.
std::optional<Bytes> load_alternative(ChipLoader& loader, const json_t* chips) {
    const json_int_t size = json_integer_value(json_object_get(json_array_get(chips, 0), "size"));
    for (const json_t* chip : JsonElements(chips))
        if (json_integer_value(json_object_get(chip, "size")) != size) return {};
    for (const json_t* chip : JsonElements(chips))
        if (auto bytes = loader.load(chip)) return bytes;
    return {};
}

size_t total_size(const std::vector<Bytes>& chips) {
    size_t size = 0;
    for (const Bytes& chip : chips) size += chip.size();
    return size;
}

Bytes concatenate(const std::vector<Bytes>& chips) {
    Bytes section;
    section.reserve(total_size(chips));
    for (const Bytes& chip : chips) section.insert(section.end(), chip.begin(), chip.end());
    return section;
}

// Words are taken in turn from the two chips of a pair; a chip without a partner leaves zeros between its
// words.
template <class Word>
Bytes interleave(const std::vector<Bytes>& chips) {
    Bytes section;
    section.reserve(total_size(chips) + chips.back().size());
    size_t start = 0;
    for (size_t k = 0; k < chips.size(); ++k) {
        const Bytes& chip = chips[k];
        section.resize(std::max(section.size(), start + 2 * chip.size()));
        uint8_t* lane = section.data() + start + k % 2 * sizeof(Word);
        for (size_t i = 0; i + sizeof(Word) <= chip.size(); i += sizeof(Word))
            std::memcpy(lane + 2 * i, &chip[i], sizeof(Word));
        if (k % 2) start += 2 * chip.size();
    }
    return section;
}

std::optional<Bytes> load_all(ChipLoader& loader, const json_t* chips,
                              Bytes (*assemble)(const std::vector<Bytes>&)) {
    std::vector<Bytes> all;
    for (const json_t* chip : JsonElements(chips)) {
        auto bytes = loader.load(chip);
        if (!bytes) return {};
        all.push_back(std::move(*bytes));
    }
    return assemble(all);
}

std::optional<Bytes> load_section(ChipLoader& loader, const json_t* section) {
    const std::string_view name = json_text(section, "name");
    const std::string_view type = json_text(section, "type");
    const json_t* chips = json_object_get(section, "data");
    if (name.empty() || type.empty() || json_array_size(chips) == 0) return {};
    if (log_tells_all()) std::printf("Loading section %s, %s\n", name.data(), type.data());

    if (type == "alternative") return load_alternative(loader, chips);
    if (type == "concatenate") return load_all(loader, chips, concatenate);
    if (type != "interleave") return {};
    switch (json_integer_value(json_object_get(section, "amnt"))) {
        case 1: return load_all(loader, chips, interleave<uint8_t>);
        case 2: return load_all(loader, chips, interleave<uint16_t>);
        case 4: return load_all(loader, chips, interleave<uint32_t>);
        case 8: return load_all(loader, chips, interleave<uint64_t>);
        default: return {};
    }
}

bool is_optional(const json_t* section) {
    return json_is_true(json_object_get(section, "optional"));
}

struct SectionFiles {
    std::vector<const json_t*> found;  // the chips that make the section
    std::vector<const json_t*> missing;
};

SectionFiles look_for_chips(ChipLoader& loader, const json_t* section) {
    SectionFiles files;
    const bool one_is_enough = json_text(section, "type") == "alternative";
    for (const json_t* chip : JsonElements(json_object_get(section, "data"))) {
        const bool is_there = loader.find(chip);
        if (one_is_enough && is_there) return {{chip}, {}};
        (is_there ? files.found : files.missing).push_back(chip);
    }
    if (one_is_enough && !files.missing.empty()) files.missing.resize(1);
    return files;
}

// An EPROM of another size than the ROM board's would show the game the wrong bytes.
bool eproms_fit(const Game& game, const json_t* section) {
    if (!game.has_rom_board || json_text(section, "name") != "eprom") return true;
    for (const json_t* chip : JsonElements(json_object_get(section, "data"))) {
        if (json_integer_value(json_object_get(chip, "size")) == json_int_t{game.eprom_mb} << 20) continue;
        std::fprintf(stderr, "ERROR: game '%s': an EPROM is not %u MB\n", game.name.c_str(), game.eprom_mb);
        return false;
    }
    return true;
}

void tell_troubles(RomFinder& finder) {
    for (const std::string& trouble : finder.take_troubles())
        std::fprintf(stderr, "ERROR: %s\n", trouble.c_str());
}

}  // namespace

std::optional<Game> game_load_roms(const GameList& list, RomFinder& finder, std::string_view name) {
    auto game = game_description(list, name);
    if (!game) return {};
    const JsonElements sections(json_object_get(list.find(name), "sections"));
    ChipLoader loader(finder, game->name, game->cloneof);

    std::vector<const json_t*> chips;
    for (const json_t* section : sections) {
        const SectionFiles files = look_for_chips(loader, section);
        if (files.missing.empty())
            chips.insert(chips.end(), files.found.begin(), files.found.end());
        else if (!is_optional(section))
            break;
    }
    tell_troubles(finder);
    loader.read_ahead(chips);

    for (const json_t* section : sections) {
        if (!eproms_fit(*game, section)) return {};
        const std::string_view section_name = json_text(section, "name");
        if (auto bytes = load_section(loader, section)) {
            game->roms.emplace_back(section_name, std::move(*bytes));
        } else if (is_optional(section)) {
            std::printf("Section %s left out: not found\n", section_name.empty() ? "?" : section_name.data());
        } else {
            return {};
        }
    }
    return game;
}

std::vector<ChipEntry> game_missing_chips(const GameList& list, RomFinder& finder, std::string_view name) {
    const json_t* game = list.find(name);
    const json_t* cloneof = json_object_get(game, "cloneof");
    ChipLoader loader(finder, name,
                      json_text(json_is_string(cloneof) ? cloneof : json_object_get(game, "parent")));
    std::vector<ChipEntry> missing;
    for (const json_t* section : JsonElements(json_object_get(game, "sections"))) {
        if (is_optional(section)) continue;
        for (const json_t* chip : look_for_chips(loader, section).missing)
            missing.push_back(loader.entry(chip).value_or(ChipEntry{"?", 0, {}, {}, {}}));
    }
    return missing;
}

bool game_files_complete(const GameList& list, RomFinder& finder, std::string_view name) {
    const std::string game(name);
    const std::vector<ChipEntry> missing = game_missing_chips(list, finder, name);
    tell_troubles(finder);
    for (const ChipEntry& chip : missing) {
        char crc[16] = "";
        if (chip.crc) std::snprintf(crc, sizeof crc, ", CRC %08X", *chip.crc);
        std::fprintf(stderr, "ERROR: '%s': %s (%llu bytes%s) is missing; MAME keeps it in %s.zip\n",
                     game.c_str(), chip.name.c_str(), static_cast<unsigned long long>(chip.size), crc,
                     (chip.set.empty() ? game : chip.set).c_str());
    }
    return missing.empty() && json_array_size(json_object_get(list.find(name), "sections")) > 0;
}

}  // namespace ivra
