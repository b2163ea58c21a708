/*
 * Tests how landscape models, constants of the geometry program and widths in the main program
 * change for a wider picture, and that they return to the original at width 0. Board sets up small
 * chip contents: a table of models whose entry 3 leads to a strip of four tiles, an area of free
 * words, and a WideGame that describes them. Tests either alter the data or the description before
 * find_wide_patches() looks at them, or let Widescreen make and undo its changes.
 */
#include "machine/gaelco3d/widescreen/widescreen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "base/bytes.h"
#include "machine/chips/tms32031/float_format.h"

namespace ivra::gaelco3d {
namespace {

constexpr uint32_t models = 0x100, landscape = 0x40, free_place = 0x1000, free_word = 0xABCD;
constexpr uint32_t ram = 0x809800, constant = 0xFF3851EB;

// The vertices of a strip of four tiles, from -200 to 200. Each tile is 100 wide and 10 high.
Model strip() {
    Model model{.flags = 0x70000, .vertices = {}, .polygons = {}};
    for (int x = -200; x <= 200; x += 100) {
        model.vertices.push_back({static_cast<float>(x), 0, 50});
        model.vertices.push_back({static_cast<float>(x), 10, 50});
    }
    return model;
}

// Is itself the bus of its geometry processor. Reads there give 0 and writes are dropped, as the
// RAM that the tests use belongs to the processor.
class Board : Tms32031Bus {
public:
    explicit Board(ModelLayout layout)
        : game{.models = models,
               .free = {free_place, free_place + 0x1000},
               .free_word = free_word,
               .layout = layout,
               .strip_width = 400,
               .tile_width = 100,
               .landscapes = {{3, landscape}},
               .constants = {{5, constant, WideValue::HalfWidthAhead}}} {
        Model model = strip();
        if (layout == ModelLayout::Packed) model.flags = 0;
        const size_t words = layout == ModelLayout::References ? 8 : layout == ModelLayout::Numbers ? 11 : 7;
        for (uint32_t tile = 0; tile < 4; ++tile) {
            // Vertices come in pairs, the lower one first. Tile 0 has the corners 0, 1, 3 and 2,
            // so corners 0 and 1 are on a tile's left edge, and corners 2 and 3 on its right edge.
            const uint32_t first = 2 * tile;
            const uint32_t header = layout == ModelLayout::References ? 4 : 3;
            model.polygons.push_back({header, {first, first + 1, first + 3, first + 2}, {}});
            // Each value tells its position and its tile: word 2 is 0x2009 in tile 0 and 0x2006 in
            // tile 3. This shows a test which word was taken as the texture.
            for (uint32_t word = 0; word < words; ++word)
                model.polygons.back().colours.push_back(0x1000 * word + 9 - tile);
        }
        std::ranges::fill(std::span(roms.geometry_data).subspan(free_place, 0x1000), free_word);
        roms.geometry_data[models + 3] = landscape;
        std::ranges::copy(write_model(model, layout), &roms.geometry_data[models + landscape]);
    }

    uint32_t read(uint32_t) override { return 0; }
    void write(uint32_t, uint32_t) override {}
    void end_list(uint32_t) override {}

    const Game no_chips;
    RomImages roms{no_chips};
    WideGame game;
    Tms32031 geometry{*this, {}};
};

TEST(Gaelco3dWidescreen, LandscapesGoOnAtBothEnds) {
    for (const ModelLayout layout : {ModelLayout::References, ModelLayout::Numbers, ModelLayout::Packed}) {
        SCOPED_TRACE(static_cast<int>(layout));
        Board board(layout);
        const auto chips = board.roms.geometry_data;
        Widescreen widescreen(board.roms, {&board.game, 1});
        // The texture is word 0, 2 or 1 of the colours, depending on the layout. The tiles' values
        // 9 to 6 come back in ascending order.
        const uint32_t texture = layout == ModelLayout::References ? 0
                                 : layout == ModelLayout::Numbers  ? 0x2000
                                                                   : 0x1000;
        EXPECT_EQ(widescreen.side_textures(),
                  (std::vector{texture + 6, texture + 7, texture + 8, texture + 9}));
        widescreen.widen(0, board.geometry);
        EXPECT_EQ(board.roms.geometry_data, chips);

        widescreen.widen(64, board.geometry);
        const uint32_t place = board.roms.geometry_data[models + 3];
        // The table holds places relative to its own start: 0x1000 - 0x100 = 0xF00.
        EXPECT_EQ(place, free_place - models);
        const auto longer = read_model(board.roms.geometry_data, models + place, layout);
        ASSERT_TRUE(longer);
        ASSERT_EQ(longer->polygons.size(), 6u);
        // Four new vertices are enough for two tiles, as each new tile shares an edge with the old
        // strip.
        ASSERT_EQ(longer->vertices.size(), 14u);
        const auto x_of = [&](const Model::Polygon& polygon, size_t corner) {
            return longer->vertices[polygon.corners[corner]].x;
        };
        // The new tile on the left is a copy of the last tile, and the new tile on the right is a copy of the
        // first tile.
        EXPECT_EQ(x_of(longer->polygons[4], 0), -300);
        EXPECT_EQ(x_of(longer->polygons[4], 2), -200);
        EXPECT_EQ(longer->polygons[4].colours, longer->polygons[3].colours);
        EXPECT_EQ(x_of(longer->polygons[5], 0), 200);
        EXPECT_EQ(x_of(longer->polygons[5], 2), 300);
        EXPECT_EQ(longer->polygons[5].colours, longer->polygons[0].colours);

        widescreen.widen(0, board.geometry);
        EXPECT_EQ(board.roms.geometry_data, chips);
    }
}

TEST(Gaelco3dWidescreen, OnlyWhatIsKnownIsChanged) {
    // Each call starts from a new Board, so no change affects the next case.
    const auto finds = [](const std::function<void(Board&)>& change) {
        Board board(ModelLayout::Numbers);
        change(board);
        return find_wide_patches(board.roms, {&board.game, 1});
    };
    EXPECT_GT(finds([](Board&) {}).patches.size(), 100u);
    auto& unknown = finds;
    EXPECT_TRUE(unknown([](Board& board) { ++board.roms.geometry_data[models + 3]; }).textures.empty());
    const auto at = [](uint32_t word) { return models + landscape + word; };
    // One wrong word in the landscape is enough to reject everything, including the constant,
    // which is still patched in the cases further down.
    const struct { uint32_t word, value; } faults[] = {{0, 171}, {1, 171}, {32, 8}, {33, 10}};
    for (const auto& [word, value] : faults) {
        const WidePatches found = unknown([&](Board& board) { board.roms.geometry_data[at(word)] = value; });
        EXPECT_TRUE(found.patches.empty() && found.textures.empty()) << word;
    }
    // In these cases the landscape cannot be made longer, so only the program's constant is changed.
    EXPECT_EQ(finds([](Board& board) { board.roms.geometry_data[free_place + 20] = 0; }).patches.size(), 1u);
    EXPECT_EQ(finds([](Board& board) { board.game.free.end = free_place + 20; }).patches.size(), 1u);
    EXPECT_EQ(finds([](Board& board) { board.game.strip_width = 350; }).patches.size(), 1u);
}

TEST(Gaelco3dWidescreen, ProgramsKnowTheWidth) {
    const auto value = [](WideValue kind, uint32_t original, uint32_t columns) {
        return WidePatch{WidePatch::Memory::MainProgram, 0, original, kind, 77}.value_for(columns);
    };
    using enum WideValue;
    for (const WideValue kind : {Word, HalfWidth, HalfWidthAhead, WidthBothWays})
        EXPECT_EQ(value(kind, 0x12340120, 0), 0x12340120u);
    EXPECT_EQ(value(Word, 1, 64), 77u);
    // Half the width grows from 288 to 345.6 and is rounded up to 346 = 0x15A, while the upper 16
    // bits stay. The whole width is twice that, 692. An original with bit 15 set gives -692, which
    // is 0xFD4C.
    EXPECT_EQ(value(HalfWidth, 0x12340120, 64), 0x1234015Au);
    EXPECT_EQ(value(WidthBothWays, 0x0240, 64), 692u);
    EXPECT_EQ(value(WidthBothWays, 0x8000, 64), 0xFD4Cu);
    EXPECT_FLOAT_EQ(tms_to_ieee(value(HalfWidthAhead, 0, 64)), 345.6F / 400);
    EXPECT_FLOAT_EQ(tms_to_ieee(value(HeightForWidth, 0, 64)), 216 / 345.6F);
    // The two parts form a vector of length 1: -400 and -345.6, each divided by 528.62, the root
    // of 400 * 400 + 345.6 * 345.6.
    EXPECT_NEAR(tms_to_ieee(value(SidePlaneAhead, 0, 64)), -0.7566869, 1e-6);
    EXPECT_NEAR(tms_to_ieee(value(SidePlaneAcross, 0, 64)), -0.6537775, 1e-6);
}

TEST(Gaelco3dWidescreen, ConstantsFollowTheProgramAndItsStates) {
    Board board(ModelLayout::Numbers);
    Widescreen widescreen(board.roms, {&board.game, 1});
    const auto there = [&] { return board.geometry.read(ram + 5); };
    board.geometry.write(ram + 5, 3);
    widescreen.widen(64, board.geometry);
    EXPECT_EQ(there(), 3u) << "the program has not written it yet";
    board.geometry.write(ram + 5, constant);
    widescreen.widen(64, board.geometry);
    const uint32_t at_64 = there();
    EXPECT_FLOAT_EQ(tms_to_ieee(at_64), 345.6F / 400);

    widescreen.widen(0, board.geometry);
    EXPECT_EQ(there(), constant);
    board.geometry.write(ram + 5, at_64);  // as in a state that was saved with the wider picture
    // The RAM now holds a wide value although the width was last set to 0, so the loaded state has
    // to be announced before widen(0) can put the constant back.
    widescreen.state_loaded(board.geometry);
    widescreen.widen(0, board.geometry);
    EXPECT_EQ(there(), constant);
}

TEST(Gaelco3dWidescreen, ItsWidthsAreFoundInTheMainProgram) {
    Board board(ModelLayout::Numbers);
    board.game.has_widths = true;
    const auto put = [&](size_t place, uint16_t width) {
        // The width follows directly after this word, so the first one is at 0x102.
        store_be<uint16_t>(&board.roms.program[place], 0x383C);
        store_be<uint16_t>(&board.roms.program[place + 2], width);
    };
    // Five widths of 576 and five of -576 are enough. With one of them missing nothing is patched,
    // not even the landscape.
    for (size_t i = 0; i < 5; ++i) put(0x100 + 20 * i, 576);
    for (size_t i = 0; i < 4; ++i) put(0x200 + 20 * i, 0x10000 - 576);
    EXPECT_TRUE(find_wide_patches(board.roms, {&board.game, 1}).patches.empty());
    put(0x300, 0x10000 - 576);
    Widescreen widescreen(board.roms, {&board.game, 1});
    widescreen.widen(64, board.geometry);
    EXPECT_EQ(load_be<uint16_t>(&board.roms.program[0x102]), 692);
    EXPECT_EQ(load_be<uint16_t>(&board.roms.program[0x302]), 0x10000 - 692);
    widescreen.widen(0, board.geometry);
    EXPECT_EQ(load_be<uint16_t>(&board.roms.program[0x302]), 0x10000 - 576);
}

}  // namespace
}  // namespace ivra::gaelco3d
