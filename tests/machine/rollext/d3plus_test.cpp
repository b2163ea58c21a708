/*
 * Pushes packets of twelve doublewords into the 3D chip and checks the pictures, scenes, files and
 * states that come out. Packets wait in a FIFO, from which the chip takes one every 1024 cycles,
 * and `end_picture` puts a marker behind them that ends the picture. After `end_frame`, `scene`
 * gives the latest finished picture, either as pixels or as pieces for the graphics card. The chip
 * has no clock of its own: a test passes the time to it, and must advance it before a waiting
 * packet can show.
 */
#include "machine/rollext/d3plus.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "machine/rollext/plain_picture.h"
#include "machine/rollext/test_piece.h"

namespace ivra::rollext {
namespace {

// Fills the 32 MiB of texels with a fixed pattern that looks random. It is made once and shared,
// and each chip or plain picture gets it from here.
const ZeroedVector<uint8_t>& sheet() {
    static const auto texels = [] {
        ZeroedVector<uint8_t> sheet(size_t{2048} * 16384);
        for (size_t i = 0; i < sheet.size(); ++i) sheet[i] = static_cast<uint8_t>(i * 2654435761u >> 24);
        return sheet;
    }();
    return texels;
}

struct Chip : D3plus {
    explicit Chip(ZeroedVector<uint8_t> texels = {}, const std::string& prefix = {})
        : D3plus(std::move(texels), prefix) {}

    // The time in cycles, which `send` moves on. It belongs to the test and not to the chip, so a
    // state made from the D3plus part doesn't contain it.
    uint64_t time = 0;

    void push_packet(const std::array<uint64_t, 12>& packet) {
        for (const uint64_t doubleword : packet) push(doubleword, time);
    }
    void send(const std::array<uint64_t, 12>& packet) {
        push_packet(packet);
        // A packet is taken at most every 1024 cycles. With this step, the FIFO is empty again
        // before the next `send`, so these packets never wait or get lost.
        time += 1024;
        advance(time);
    }
    std::shared_ptr<const PixelScene> picture() {
        end_frame();
        // The result is null if the scene is meant for the graphics card. So `pixel`, which
        // doesn't check this, needs a frame that the chip itself has drawn.
        return std::dynamic_pointer_cast<const PixelScene>(scene());
    }
    uint32_t pixel(int32_t x, int32_t y) {
        // The origin is in the middle and y grows upwards, while the rows are stored from the top.
        // Pixel (0, 0) is at 192 * 512 + 256 = 98,560. Valid are x from -256 to 255 and y from
        // -191 to 192.
        return picture()->pixels[static_cast<size_t>((192 - y) * 512 + x + 256)];
    }
    void set_colour(uint32_t entry, uint16_t colour) { write_palette(2 * entry, 2, colour); }
};

// A square in a single colour.
TestPiece square(uint32_t palette_row, float side = 300) {
    TestPiece piece;
    // With the default side of 300, the square reaches past all edges of the 512 by 384 picture,
    // so any pixel shows its colour.
    piece.corners = {{-side, -side}, {side, -side}, {side, side}, {-side, side}};
    piece.palette_row = palette_row;
    piece.row = 4096;
    return piece;
}
void make_plain(Chip& chip, uint32_t palette_row, uint16_t colour) {
    // All 256 entries get the same colour, so it doesn't matter which texels a piece reads.
    for (uint32_t i = 0; i < 256; ++i) chip.set_colour(palette_row * 256 + i, colour);
}
// Pixels hold red in their lowest byte, but palette entries hold it in their highest five bits:
// 0x7C00 becomes 0xFF0000FF.
constexpr uint32_t black = 0xFF000000, red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000;

TEST(D3plus, CoversPixelsFromTheLeftAndFromBelow) {
    Chip chip;
    make_plain(chip, 1, 0x7C00);
    TestPiece piece = square(1);
    // A pixel belongs to this triangle if x >= 0, y >= 0 and x + y < 10. So (4, 5) is inside, but
    // (5, 5) lies on the sloping edge and stays black.
    piece.corners = {{0, 0}, {10, 0}, {0, 10}};
    chip.send(piece.packet());
    chip.end_picture(chip.time);
    const struct {
        int32_t x, y;
        uint32_t colour;
    } places[] = {{0, 0, red}, {9, 0, red},   {10, 0, black}, {-1, 0, black}, {0, -1, black},
                  {0, 9, red}, {1, 9, black}, {0, 10, black}, {4, 5, red},    {5, 5, black}};
    for (const auto& place : places)
        EXPECT_EQ(chip.pixel(place.x, place.y), place.colour) << place.x << ", " << place.y;
}

// --- Random pictures

class Random {
public:
    // The seed is fixed, so a picture that fails will fail again in the next run.
    explicit Random(uint32_t seed) : numbers_(seed) {}

    uint32_t below(uint32_t end) { return static_cast<uint32_t>(numbers_()) % end; }
    bool one_in(uint32_t count) { return below(count) == 0; }
    float between(float low, float high) {
        // The result can be `high` itself, because the largest numbers round up to 4294967296 as a
        // float.
        return low + static_cast<float>(numbers_()) / 4294967296.0F * (high - low);
    }

    TestPiece piece() {
        TestPiece piece;
        // Corners on whole numbers make edges pass exactly through pixels, where the rule for
        // edges decides. The others lie on eighths.
        const float grid = one_in(2) ? 1 : 0.125F;
        piece.corners.resize(3 + below(2));
        for (auto& corner : piece.corners)
            corner = {std::round(between(-330, 330) / grid) * grid,
                      std::round(between(-260, 260) / grid) * grid};
        if (one_in(12)) {
            constexpr float odd[] = {NAN, INFINITY, -INFINITY, 3e38F, -1e9F, 1e-40F};
            // Every piece has at least three corners, so this index is valid for triangles too.
            piece.corners[below(3)][below(2)] = odd[below(std::size(odd))];
        }
        piece.u = {between(-2, 2), between(-2, 2), between(-3000, 3000)};
        piece.v = {between(-2, 2), between(-2, 2), between(-30000, 30000)};
        if (one_in(20)) piece.u.x = piece.v.middle = 1e30F;
        if (one_in(2)) piece.q = {between(-0.002F, 0.002F), between(-0.002F, 0.002F), between(0.2F, 1)};
        // Many pieces lie at nearly the same depth.
        piece.depth = one_in(3) ? below(1 << 25) : 1000 + below(3) * 6 + below(2) * 1000;
        piece.column = below(2048);
        piece.row = below(one_in(2) ? 2048 : 16384);
        piece.palette_row = below(128);
        piece.opacity = one_in(2) ? below(16) : 0;
        piece.is_depth_tested = !one_in(3);
        return piece;
    }

    TestClip clip() {
        TestClip clip;
        // Each side is chosen on its own, so the left one can lie beyond the right one, and then
        // nothing may be drawn.
        if (one_in(2)) clip.left = static_cast<int32_t>(below(512)) - 256;
        if (one_in(2)) clip.right = static_cast<int32_t>(below(512)) - 256;
        if (one_in(2)) clip.low = -static_cast<int32_t>(below(200));
        if (one_in(2)) clip.high = static_cast<int32_t>(below(200));
        return clip;
    }

private:
    std::mt19937 numbers_;
};

TEST(D3plus, DrawsWhatAPlainPictureShows) {
    Random random(1);
    Chip chip(sheet());
    auto memories = std::make_shared<PlainMemories>();
    // The clip is kept outside the loop, because a clip packet stays in force for later pieces and
    // pictures until the next one comes.
    TestClip clip;
    for (int number = 0; number < 25; ++number) {
        PlainPicture plain(sheet());
        for (int i = 0; i < 40; ++i) {
            if (i % 10 == 0) {
                // The plain picture is asked for its pixels at the end, and its earlier pieces
                // still need the memories they were added with. So the changes go into a copy.
                memories = std::make_shared<PlainMemories>(*memories);
                for (int change = 0; change < 8000; ++change) {
                    const uint32_t entry = random.below(0x8000);
                    memories->palette[entry] = static_cast<uint16_t>(random.below(0x10000));
                    chip.set_colour(entry, memories->palette[entry]);
                }
                for (int change = 0; change < 2000; ++change) {
                    const uint32_t row = random.below(2048), word = random.below(128),
                                   holes = random.below(0x10000);
                    // Each bit of the word stands for one texel, the lowest bit for the first. Bit
                    // 2 of word 5 in row 3 is texel 3 * 2048 + 82, and its word is at byte 3 * 256
                    // + 10.
                    for (uint32_t bit = 0; bit < 16; ++bit)
                        memories->holes[row * 2048 + word * 16 + bit] = holes >> bit & 1;
                    chip.write_tables(row * 256 + word * 2, 2, holes);
                }
            }
            if (random.one_in(12)) chip.send((clip = random.one_in(2) ? TestClip{} : random.clip()).packet());
            const TestPiece piece = random.piece();
            chip.send(piece.packet());
            plain.add(piece, clip, memories);
        }
        chip.end_picture(chip.time);
        const auto picture = chip.picture();
        for (int i = 0; i < 4000; ++i) {
            const auto column = static_cast<int32_t>(random.below(512)),
                       row = static_cast<int32_t>(random.below(384));
            const PlainColour colour = plain.at(column - 256, 192 - row);
            ASSERT_EQ(picture->pixels[static_cast<size_t>(row * 512 + column)],
                      black | static_cast<uint32_t>(colour[2] << 16 | colour[1] << 8 | colour[0]))
                << "picture " << number << " at " << column << ", " << row;
        }
    }
}

// --- The FIFO

TEST(D3plus, TakesAPacketEvery1024Cycles) {
    Chip chip;
    chip.time = 5000;
    EXPECT_EQ(chip.advance(4999), D3plus::never);
    chip.push_packet(TestClip{}.packet());
    chip.push_packet(TestClip{}.packet());
    chip.push(0, 5000);
    // The first packet was taken at 5000, as soon as it was complete, so the second is due at 5000
    // + 1024.
    EXPECT_EQ(chip.advance(5000), 6024u);
    EXPECT_EQ(chip.advance(6023), 6024u);
    // One doubleword is left over. It can't be taken, so no time is known for the next packet, but
    // the chip isn't idle either.
    EXPECT_EQ(chip.advance(6024), D3plus::never);
    EXPECT_FALSE(chip.is_idle());  // a packet is not complete yet
    for (int i = 0; i < 11; ++i) chip.push(0, 6100);
    EXPECT_EQ(chip.advance(6100), 7048u);  // 6,024 + 1,024: the previous packet was taken at 6,024
    EXPECT_EQ(chip.advance(7048), D3plus::never);
    EXPECT_TRUE(chip.is_idle());
}

TEST(D3plus, APictureEndsWhenThePacketsBeforeItsMarkerAreTaken) {
    Chip chip;
    make_plain(chip, 1, 0x7C00);
    make_plain(chip, 2, 0x03E0);
    chip.push_packet(TestClip{}.packet());
    chip.push_packet(square(1).packet());
    chip.end_picture(0);
    chip.push_packet(square(2).packet());
    chip.end_picture(0);
    // The clip packet is taken at 0, the first square at 1024 and the second at 2048, and each
    // marker takes effect right after the packet before it. The last marker has no packets before
    // it, so its picture is black.
    EXPECT_EQ(chip.pixel(0, 0), black);
    chip.advance(1024);
    EXPECT_EQ(chip.pixel(0, 0), red);
    chip.advance(2048);
    EXPECT_EQ(chip.pixel(0, 0), green);
    chip.end_picture(2048);
    EXPECT_EQ(chip.pixel(0, 0), black);
}

TEST(D3plus, WhatDoesNotFitIsLostInWholePackets) {
    Chip chip;
    make_plain(chip, 1, 0x7C00);
    make_plain(chip, 2, 0x03E0);
    for (int i = 0; i < 87; ++i)
        chip.push_packet(square(1).packet());  // the first is taken at once, and the last is lost
    chip.end_picture(0);
    // One packet was taken at 0 and 85 wait, so the last is taken at 85 * 1024. Until then, the
    // marker must hold the picture back.
    for (int i = 1; i < 85; ++i) chip.advance(1024 * static_cast<uint64_t>(i));
    EXPECT_EQ(chip.pixel(0, 0), black);
    chip.advance(1024 * 85);
    EXPECT_EQ(chip.pixel(0, 0), red);
    EXPECT_TRUE(chip.is_idle());

    chip.time = 1024 * 100;
    // The lost packet must not shift the boundaries between packets: the next one has to be
    // understood from its first doubleword.
    chip.send(square(2).packet());
    chip.end_picture(chip.time);
    EXPECT_EQ(chip.pixel(0, 0), green);
}

// A marker arrives in the middle of a packet. The rest of the packet does not fit into the FIFO, so the
// packet is lost. The marker must not wait for this packet.
TEST(D3plus, NoMarkerWaitsForALostPacket) {
    Chip chip;
    make_plain(chip, 1, 0x7C00);
    // One packet is taken at once and 85 wait, which are 1020 doublewords. The four below still
    // fit, but the eight after the marker don't.
    for (int i = 0; i < 86; ++i) chip.push_packet(square(1).packet());
    for (int i = 0; i < 4; ++i) chip.push(0, 0);
    chip.end_picture(0);
    for (int i = 0; i < 8; ++i) chip.push(0, 0);
    chip.advance(1024 * 85);
    EXPECT_EQ(chip.pixel(0, 0), red);
}

// --- Programs that go wrong

TEST(D3plus, WithoutMarkersAPictureStopsToGrow) {
    Chip chip;
    make_plain(chip, 1, 0x7C00);
    make_plain(chip, 2, 0x03E0);
    for (size_t i = 0; i < Scene::most_pieces; ++i) chip.send(square(1, 1).packet());
    chip.send(square(2, 1).packet());
    const auto state = state_of(static_cast<D3plus&>(chip));
    Chip other;
    // The full picture must also pass through a state. The piece sent after the limit is left out,
    // so the square stays red.
    ASSERT_TRUE(restore_state(static_cast<D3plus&>(other), state));
    other.end_picture(chip.time);
    EXPECT_EQ(other.pixel(0, 0), red);
}

TEST(D3plus, WithTooManyMarkersThePictureEndsEarly) {
    Chip chip;
    make_plain(chip, 1, 0x7C00);
    chip.push_packet(square(1).packet());
    chip.push_packet(TestClip{}.packet());
    // The square was taken at 0, but the clip packet waits until 1024 and holds these 16 markers
    // back. The next marker ends the picture, although the time is still 0.
    for (int i = 0; i < 16; ++i) chip.end_picture(0);
    EXPECT_EQ(chip.pixel(0, 0), black);
    chip.end_picture(0);
    EXPECT_EQ(chip.pixel(0, 0), red);
}

// --- Palettes that change in the middle of a picture

TEST(D3plus, KeepsEightPalettesForAPicture) {
    Chip chip;
    chip.begin_frame({.scale = 2, .largest_texture = 8192});
    for (uint16_t colour = 1; colour <= 10; ++colour) {
        make_plain(chip, 0, colour);
        chip.send(square(0).packet());
    }
    chip.end_picture(chip.time);
    chip.end_frame();
    const auto scene = std::dynamic_pointer_cast<const Scene>(chip.scene());
    ASSERT_TRUE(scene);
    ASSERT_EQ(scene->palettes.size(), 8u);
    EXPECT_EQ(scene->tables.size(), 1u);
    // The first seven palettes are kept as they were. The eighth is overwritten by each later
    // change, so pieces 7, 8 and 9 all show colour 10.
    for (size_t i = 0; i < 10; ++i)
        EXPECT_EQ(scene->palettes[scene->pieces[i].palette].data()[0], i < 7 ? i + 1 : 10) << i;
}

// --- Frames

TEST(D3plus, TheCardDrawsWhatIsLargerOrWiderIfItCan) {
    const struct {
        PictureInputs inputs;
        uint32_t wide_columns;
        bool by_card;
    } cases[] = {{{.scale = 1, .largest_texture = 16384}, 0, false},
                 {{.scale = 3, .largest_texture = 8192}, 0, true},
                 {{.scale = 1, .widen = 106, .largest_texture = 8192}, 84, true},
                 {{.scale = 3, .widen = 106, .largest_texture = 8191}, 0, false}};
    Chip chip;
    make_plain(chip, 1, 0x001F);
    chip.send(square(1).packet());
    chip.end_picture(chip.time);
    // The picture was finished once, before the loop, and each frame shows it again in its own
    // way. Enlarging needs a texture size of at least 8192: with 8191, the chip draws the pixels
    // itself, without extra columns.
    for (const auto& example : cases) {
        chip.begin_frame(example.inputs);
        EXPECT_EQ(chip.wide_columns(), example.wide_columns);
        chip.end_frame();
        const auto scene = std::dynamic_pointer_cast<const Scene>(chip.scene());
        EXPECT_EQ(scene != nullptr, example.by_card);
        if (scene)
            EXPECT_EQ(scene->pieces.size(), 1u);
        else
            EXPECT_EQ(chip.pixel(0, 0), blue);
    }
}

TEST(D3plus, WritesPicturesNamedAfterTheirBeginning) {
    const std::string folder = testing::TempDir() + "d3plus-pictures";
    // Files from an earlier run could otherwise make the test pass.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    Chip chip({}, folder + "/rx");
    for (int frame = 0; frame < 3; ++frame) {
        chip.begin_frame({});
        chip.end_picture(0);
        chip.end_frame();
    }
    // The second picture begins when the first ends, still in frame 0, so both names have f000000.
    // The size is a header of 15 bytes and three bytes for each pixel.
    for (const char* name : {"rx-f000000-m000000.ppm", "rx-f000000-m000001.ppm", "rx-f000001-m000002.ppm"})
        EXPECT_EQ(std::filesystem::file_size(folder + "/" + name), 15 + 512 * 384 * 3u) << name;
    std::filesystem::remove_all(folder);
}

// --- States

TEST(D3plus, GoesOnFromAStateAsWithoutOne) {
    Random random(2);
    Chip chip(sheet()), other(sheet());
    for (uint32_t i = 0; i < 0x8000; ++i) chip.set_colour(i, static_cast<uint16_t>(random.below(0x8000)));
    for (int i = 0; i < 20; ++i) chip.send(random.piece().packet());
    chip.end_picture(chip.time);
    for (int i = 0; i < 20; ++i) chip.push_packet(random.piece().packet());  // many of them are still waiting
    chip.push(1, chip.time);
    chip.end_picture(chip.time);

    auto state = state_of(static_cast<D3plus&>(chip));
    constexpr size_t marker = 5, piece = 90, snapshots = (64 << 10) + (512 << 10);
    // The 21 pieces are the 20 of the finished picture and the one taken at once from the next 20.
    // Each of the two pictures has its own snapshot of the palettes and tables.
    EXPECT_EQ(state.size() - state_of(static_cast<D3plus&>(other)).size(),
              marker + 21 * piece + 2 * snapshots);
    ASSERT_TRUE(restore_state(static_cast<D3plus&>(other), state));
    EXPECT_EQ(other.picture()->pixels, chip.picture()->pixels);
    for (Chip* each : {&chip, &other}) {
        // These complete the packet that began with a single doubleword before the state was made.
        // Then 20 packets are waiting, for which 30 * 1024 cycles are enough.
        for (int i = 0; i < 11; ++i) each->push(0, chip.time);
        each->advance(chip.time + 30 * 1024);
    }
    EXPECT_EQ(other.picture()->pixels, chip.picture()->pixels);
    EXPECT_EQ(state_of(static_cast<D3plus&>(other)), state_of(static_cast<D3plus&>(chip)));

    // A damaged state is either refused, or loaded without making the chip crash.
    int taken = 0;
    for (int i = 0; i < 30; ++i) {
        auto damaged = state;
        // The two snapshots alone are more than a million bytes, and random changes would nearly
        // always hit them. So about half of the rounds damage just the first 9000 bytes.
        const size_t part = random.one_in(2) ? 9000 : damaged.size();
        for (int change = 0; change < 3; ++change)
            damaged[random.below(static_cast<uint32_t>(part))] = static_cast<uint8_t>(random.below(256));
        if (!restore_state(static_cast<D3plus&>(other), damaged)) continue;
        ++taken;
        other.advance(chip.time + 100 * 1024);
        other.end_picture(chip.time + 100 * 1024);
        EXPECT_TRUE(other.picture());
    }
    // If every damaged state were refused, the checks after loading would never have run.
    EXPECT_GT(taken, 0);
}

}  // namespace
}  // namespace ivra::rollext
