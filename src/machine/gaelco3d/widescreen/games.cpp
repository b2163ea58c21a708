#include "machine/gaelco3d/widescreen/games.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/bytes.h"
#include "machine/chips/tms32031/float_format.h"
#include "machine/frame_inputs.h"

namespace ivra::gaelco3d {

namespace {

using enum WideValue;

const std::array<WideGame, 4> games = {{
    {.models = 0x028000,
     .free = {0x07918F, 0x080000},
     .free_word = 0xFFFFFFFF,
     .layout = ModelLayout::References,
     .strip_width = 2720,
     .tile_width = 170,
     .landscapes = {{211, 96308}, {212, 97342}, {213, 98376}},
     .constants = {{0x47B, 0xFF3851EB, HalfWidthAhead}, {0x47C, 0xFF400000, HeightForWidth}}},
    {.models = 0x02A000,
     .free = {0x200000, 0x400000},
     .free_word = 0,
     .layout = ModelLayout::References,
     .strip_width = 2720,
     .tile_width = 170,
     .landscapes = {{423, 528833}, {424, 530513}, {425, 532193}},
     .constants = {{0x49C, 0x05E20120, HalfWidth}}},
    {.models = 0x027FFF,
     .free = {0x1EE5B6, 0x200000},
     .free_word = 0xFFFFFFFF,
     .layout = ModelLayout::Packed,
     .strip_width = 512,
     .tile_width = 256,
     .landscapes = {{0, 2394}},
     .constants = {{0x473, 0xFFB03F4A, SidePlaneAhead}, {0x474, 0xFFEA6B02, SidePlaneAcross}}},
    {.models = 0x027FFF,
     .free = {0x2FA38D, 0x3FA38D},
     .free_word = 0x1401DC82,
     .layout = ModelLayout::Numbers,
     .strip_width = 512,
     .tile_width = 256,
     .landscapes = {{318, 59103}},
     .constants = {},
     .has_widths = true},
}};

bool is_in(const RomImages& roms, const WideGame& game) {
    return std::ranges::all_of(game.landscapes, [&](const WideGame::Landscape& landscape) {
        return roms.geometry_data[game.models + landscape.number] == landscape.place;
    });
}

// A widened picture needs longer 3D models of the landscapes. This class adds patches that write these models
// into the free part of the ROM, one after another.
class Placer {
public:
    Placer(const RomImages& roms, const WideGame& game, std::vector<WidePatch>& patches)
        : rom_(roms.geometry_data), game_(game), patches_(patches), place_(game.free.begin) {}

    void add(const WideGame::Landscape& landscape, const Model& longer) {
        if (longer.vertices.size() > Model::most_vertices) return;
        const std::vector<uint32_t> words = write_model(longer, game_.layout);
        const auto begin = place_, end = static_cast<uint32_t>(begin + words.size());
        if (end > game_.free.end) return;
        place_ = end;
        const auto there = rom_.subspan(begin, words.size());
        if (std::ranges::any_of(there, [this](uint32_t word) { return word != game_.free_word; })) return;
        for (size_t i = 0; i < words.size(); ++i) change(begin + static_cast<uint32_t>(i), words[i]);
        change(game_.models + landscape.number, begin - game_.models);
    }

private:
    void change(uint32_t place, uint32_t word) {
        patches_.push_back({WidePatch::Memory::GeometryData, place, rom_[place], Word, word});
    }

    const std::span<const uint32_t> rom_;
    const WideGame& game_;
    std::vector<WidePatch>& patches_;
    uint32_t place_;
};

// Patches the picture's width wherever the program loads it into D4. False if the program does not load the
// width as often as expected.
bool add_widths(std::span<const uint8_t> program, std::vector<WidePatch>& patches) {
    constexpr uint16_t load_d4 = 0x383C, right = 576, left = 0x10000 - 576;
    constexpr unsigned each = 5;
    unsigned rights = 0, lefts = 0;
    for (uint32_t i = 0; i + 4 <= program.size(); i += 2) {
        const auto width = load_be<uint16_t>(&program[i + 2]);
        if (load_be<uint16_t>(&program[i]) != load_d4 || (width != right && width != left)) continue;
        ++(width == right ? rights : lefts);
        patches.push_back({WidePatch::Memory::MainProgram, i + 2, width, WidthBothWays});
    }
    return rights == each && lefts == each;
}

}  // namespace

std::span<const WideGame> known_wide_games() {
    return games;
}

uint32_t WidePatch::value_for(uint32_t columns) const {
    if (columns == 0) return original;
    constexpr float eye = 400, half_height = 216;
    const float half_width = static_cast<float>(columns) * 576 / screen_width + 288;
    const auto pixels = static_cast<uint32_t>(std::ceil(half_width));
    switch (value) {
        case Word: return word;
        case HalfWidth: return (original & 0xFFFF0000) | pixels;
        case HalfWidthAhead: return ieee_to_tms(half_width / eye);
        case HeightForWidth: return ieee_to_tms(half_height / half_width);
        case SidePlaneAhead: return ieee_to_tms(-eye / std::hypot(eye, half_width));
        case SidePlaneAcross: return ieee_to_tms(-half_width / std::hypot(eye, half_width));
        case WidthBothWays: return (original & 0x8000 ? 0 - 2 * pixels : 2 * pixels) & 0xFFFF;
    }
    return original;
}

WidePatches find_wide_patches(const RomImages& roms, std::span<const WideGame> known) {
    const auto game =
        std::ranges::find_if(known, [&](const WideGame& candidate) { return is_in(roms, candidate); });
    if (game == known.end()) return {};

    WidePatches found;
    Placer placer(roms, *game, found.patches);
    for (const WideGame::Landscape& landscape : game->landscapes) {
        auto model = read_model(roms.geometry_data, game->models + landscape.place, game->layout);
        if (!model) return {};
        for (const Model::Polygon& polygon : model->polygons)
            found.textures.push_back(texture_of(polygon, game->layout));
        if (model->add_tiles(game->strip_width, game->tile_width)) placer.add(landscape, *model);
    }
    for (const auto& [place, original, value] : game->constants)
        found.patches.push_back({WidePatch::Memory::GeometryRam, place, original, value});
    if (game->has_widths && !add_widths(roms.program, found.patches)) return {};

    std::ranges::sort(found.textures);
    const auto repeated = std::ranges::unique(found.textures);
    found.textures.erase(repeated.begin(), repeated.end());
    return found;
}

}  // namespace ivra::gaelco3d
