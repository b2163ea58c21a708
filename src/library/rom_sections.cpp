#include "library/rom_sections.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>

#include "base/log.h"
#include "library/chip_loader.h"
#include "library/game_entry.h"

namespace ivra {

namespace {

using Bytes = std::vector<uint8_t>;

bool is_optional(const json_t* section) {
    return json_is_true(json_object_get(section, "optional"));
}

bool are_of_size(const json_t* chips, json_int_t size) {
    for (const json_t* chip : JsonElements(chips))
        if (json_integer_value(json_object_get(chip, "size")) != size) return false;
    return true;
}

// Returns the mistake in a section's description, or an empty text if the description is valid. A section
// with a mistake cannot be loaded, whatever files the player has.
std::string section_fault(const json_t* section) {
    const std::string_view type = json_text(section, "type");
    const json_t* chips = json_object_get(section, "data");
    if (json_text(section, "name").empty()) return "no \"name\"";
    if (json_array_size(chips) == 0) return "\"data\" is not a list of chips";
    if (type == "alternative") {
        // Alternatives are copies of the same data, so their sizes are equal.
        const json_int_t size = json_integer_value(json_object_get(json_array_get(chips, 0), "size"));
        return are_of_size(chips, size) ? "" : "alternatives of different sizes";
    }
    if (type != "concatenate" && type != "interleave")
        return "\"type\" is not \"alternative\", \"concatenate\" or \"interleave\"";
    const auto width = json_int(json_object_get(section, "amnt"), 8);
    if (type == "interleave" && (!width || !std::has_single_bit(*width)))
        return "\"amnt\" is not 1, 2, 4 or 8";
    for (size_t i = 0; i < json_array_size(chips); ++i)
        if (!chip_entry(json_array_get(chips, i), {}))
            return "chip " + std::to_string(i + 1) + ": " + chip_fault(json_array_get(chips, i));
    return {};
}

// Prints an error line and returns false if an EPROM has the wrong size for the ROM board. The game would
// read wrong bytes from such an EPROM.
bool eproms_fit(const Game& game, const json_t* section) {
    if (!game.has_rom_board || json_text(section, "name") != "eprom" ||
        are_of_size(json_object_get(section, "data"), json_int_t{game.eprom_mb} << 20))
        return true;
    return refuse(place_of(game.name), "an EPROM is not %u MB", game.eprom_mb);
}

// Checks the game's entry in the list and returns the game's description. Prints an error line and returns
// nothing if a mistake in the entry keeps the game from loading.
std::optional<Game> check_entry(const GameList& list, std::string_view name) {
    const json_t* sections = json_object_get(list.find(name), "sections");
    auto game = game_description(list, name);
    if (!game) return {};
    for (size_t i = 0; i < json_array_size(sections); ++i) {
        const json_t* section = json_array_get(sections, i);
        const std::string fault = section_fault(section);
        if (!fault.empty()) refuse(place_of(name), "section %zu: %s", i + 1, fault.c_str());
        if (!eproms_fit(*game, section) || (!fault.empty() && !is_optional(section))) return {};
    }
    return game;
}

std::optional<Bytes> load_alternative(ChipLoader& loader, const json_t* chips) {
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

// The chips form pairs. Words are taken in turn from the two chips of a pair. If the number of chips is odd,
// the words of the last chip alternate with zeros.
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
    if (!section_fault(section).empty()) return {};
    const std::string_view type = json_text(section, "type");
    const json_t* chips = json_object_get(section, "data");
    if (log_is_verbose())
        std::printf("Loading section %s, %s\n", json_text(section, "name").data(), type.data());

    if (type == "alternative") return load_alternative(loader, chips);
    if (type == "concatenate") return load_all(loader, chips, concatenate);
    switch (json_integer_value(json_object_get(section, "amnt"))) {
        case 1: return load_all(loader, chips, interleave<uint8_t>);
        case 2: return load_all(loader, chips, interleave<uint16_t>);
        case 4: return load_all(loader, chips, interleave<uint32_t>);
        default: return load_all(loader, chips, interleave<uint64_t>);
    }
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

void tell_troubles(RomFinder& finder) {
    for (const std::string& trouble : finder.take_troubles())
        std::fprintf(stderr, "ERROR: %s\n", trouble.c_str());
}

// Prints the missing chips, the archives that could not be read, and where Ivra has searched.
void tell_missing_chips(const GameList& list, RomFinder& finder, const std::string& game) {
    const std::vector<ChipEntry> missing = game_missing_chips(list.find(game), finder);
    if (finder.stops()) return;  // the search was stopped, so these chips may exist after all
    tell_troubles(finder);
    for (const ChipEntry& chip : missing)
        std::fprintf(stderr, "ERROR: '%s': %s (%s) is missing; MAME keeps it in %s.zip\n", game.c_str(),
                     chip.name.c_str(), size_and_crc(chip).c_str(),
                     (chip.set.empty() ? game : chip.set).c_str());
    for (const std::string& line : finder.explain(game, missing))
        std::fprintf(stderr, "'%s': %s\n", game.c_str(), line.c_str());
}

}  // namespace

std::optional<Game> game_load_roms(const GameList& list, RomFinder& finder, std::string_view name) {
    auto game = check_entry(list, name);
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
    if (finder.stops()) return {};
    tell_troubles(finder);
    loader.read_ahead(chips);

    for (const json_t* section : sections) {
        const std::string_view section_name = json_text(section, "name");
        auto bytes = load_section(loader, section);
        if (finder.stops()) return {};
        if (bytes) {
            game->roms.emplace_back(section_name, std::move(*bytes));
        } else if (is_optional(section)) {
            std::printf("Section %s left out: not found\n", section_name.empty() ? "?" : section_name.data());
        } else {
            tell_missing_chips(list, finder, game->name);
            return {};
        }
    }
    return game;
}

std::vector<ChipEntry> game_missing_chips(const json_t* game, RomFinder& finder) {
    const json_t* cloneof = json_object_get(game, "cloneof");
    ChipLoader loader(finder, json_text(game, "name"),
                      json_text(json_is_string(cloneof) ? cloneof : json_object_get(game, "parent")));
    std::vector<ChipEntry> missing;
    for (const json_t* section : JsonElements(json_object_get(game, "sections"))) {
        if (is_optional(section)) continue;
        for (const json_t* chip : look_for_chips(loader, section).missing)
            missing.push_back(loader.entry(chip).value_or(ChipEntry{"?", 0, {}, {}, {}}));
    }
    return missing;
}

}  // namespace ivra
