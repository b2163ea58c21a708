/*
 * Checks the pictures that SceneRenderer draws on each tested graphics card against a plain
 * picture worked out point by point. judged_scenes() makes random pieces and hands each one over
 * twice: as a packet to a D3plus chip, whose Scene the renderer draws later, and directly to a
 * PlainPicture. The palette and the table are likewise written to both sides. The test then
 * compares random points of the two pictures and allows a few to differ. The random generators
 * have fixed seeds, so adding, removing or reordering a random call changes all that follows it.
 */
#include "host/render/rollext/scene_renderer.h"

#include <cstdlib>
#include <random>

#include "host/gl/window_fixture.h"
#include "machine/rollext/d3plus.h"
#include "machine/rollext/plain_picture.h"

namespace ivra::rollext {
namespace {

// Neighbouring texels differ, so that the test notices if a texel's neighbour is drawn instead.
const ZeroedVector<uint8_t>& sheet() {
    // The sheet is filled once, at the first call. Later calls return the same texels, so the chip
    // and the plain pictures start from equal data.
    static const auto texels = [] {
        ZeroedVector<uint8_t> sheet(size_t{sheet_columns} * sheet_rows);
        // Keeps bits 24 to 31 of the product, which change a lot from one index to the next:
        // texels 0, 1 and 2 become 0, 158 and 60.
        for (size_t i = 0; i < sheet.size(); ++i) sheet[i] = static_cast<uint8_t>(i * 2654435761u >> 24);
        return sheet;
    }();
    return texels;
}

// Returns a piece like those in games: it is convex, and does not face away from the player.
TestPiece random_piece(std::mt19937& random) {
    // The end itself is not reached, and it must not be 0, because it is a divisor.
    const auto below = [&](uint32_t end) { return static_cast<uint32_t>(random() % end); };
    // Moves in 10000 equal steps and can reach both ends: below(10001) gives low for 0, the middle
    // for 5000 and high for 10000.
    const auto between = [&](float low, float high) {
        return low + static_cast<float>(below(10001)) / 10000 * (high - low);
    };
    TestPiece piece;
    const float x = between(-300, 250), y = between(-220, 150), width = between(20, 300),
                height = between(20, 200);
    const float lean = between(-40, 40);
    piece.corners = {
        {x, y}, {x + width, y + lean}, {x + width + lean, y + height}, {x - lean / 2, y + height}};
    // One piece in three loses its fourth corner and becomes a triangle.
    if (below(3) == 0) piece.corners.pop_back();
    piece.u = {between(-0.4F, 0.4F), between(-0.4F, 0.4F), between(-300, 300)};
    piece.v = {between(-0.4F, 0.4F), between(-0.4F, 0.4F), between(-300, 300)};
    // The other half of the pieces keep the q that TestPiece starts with, so both kinds occur in
    // each scene.
    if (below(2)) piece.q = {between(-0.0008F, 0.0008F), between(-0.0008F, 0.0008F), between(0.7F, 1.2F)};
    // Half of the pieces share three close depths, 100000, 100040 and 100080, so that equal and
    // nearly equal depths meet often. The others lie anywhere from 1 to 33554432, where ties would
    // be rare.
    piece.depth = below(2) ? 100000 + below(3) * 40 : 1 + below(1 << 25);
    piece.column = below(2048);
    piece.row = below(below(2) ? 2048 : 16384);
    piece.palette_row = below(128);
    // Zero is drawn on purpose in half of the cases, and can also come from below(16).
    piece.opacity = below(2) ? below(16) : 0;
    piece.is_depth_tested = below(4) != 0;
    return piece;
}

// One scene in both forms: as the chip delivered it, and as the plain picture to judge it by. The
// settings are those that both were made for.
struct Judged {
    PictureSettings settings;
    std::shared_ptr<const Scene> scene;
    PlainPicture plain;
};

// The palette and the table change in the middle of each scene.
std::vector<Judged> judged_scenes() {
    std::vector<Judged> scenes;
    std::mt19937 random(3);
    // One chip and one clock serve all settings in turn, so time has to go on from one scene to
    // the next and is never set back.
    D3plus chip(sheet());
    uint64_t time = 0;
    // All twelve doublewords of a packet arrive at the same time. The clock then moves on by
    // packet_cycles before the next packet is sent.
    const auto send = [&](const std::array<uint64_t, 12>& packet) {
        for (const uint64_t doubleword : packet) chip.push(doubleword, time);
        chip.advance(time += D3plus::packet_cycles);
    };
    for (const PictureSettings settings :
         {PictureSettings{.scale = 1, .widen = 107}, PictureSettings{.scale = 3},
          PictureSettings{.scale = 2, .widen = 50, .upscale_mode = UpscaleMode::Native},
          PictureSettings{.scale = 2}}) {
        const bool whole_pixels = settings.upscale_mode == UpscaleMode::Native;
        // The scene stays null until the chip has ended its frame.
        Judged judged = {settings, nullptr, PlainPicture(sheet(), whole_pixels)};
        chip.begin_frame({.scale = settings.scale, .widen = settings.widen, .largest_texture = 8192});
        // Asked only after begin_frame(), which tells the chip how far to widen the picture.
        const auto wide = static_cast<int32_t>(chip.wide_columns());
        for (const bool clipped : {false, true}) {
            // Each half of the scene has its own memories. The first twenty pieces were added with
            // the earlier object, which the second palette and table must not change.
            const auto memories = std::make_shared<PlainMemories>();
            for (uint32_t i = 0; i < palette_colours; ++i) {
                memories->palette[i] = static_cast<uint16_t>(random());
                chip.write_palette(2 * i, 2, memories->palette[i]);
            }
            for (uint32_t row = 0; row < table_rows; ++row) {
                for (uint32_t word = 0; word < 128; ++word) {
                    // Bits 4 to 11 are set in every fourth word, in the first 8 of every 24 rows.
                    // Row 24 has them, since 24 / 8 % 3 is 0, but row 8 does not. In such a row,
                    // word 4 stands for columns 64 to 79 and has its holes at 68 to 75.
                    const uint32_t holes = row / 8 % 3 == 0 && word % 4 == 0 ? 0x0FF0 : 0;
                    for (uint32_t bit = 0; bit < 16; ++bit)
                        memories->holes[row * 2048 + word * 16 + bit] = holes >> bit & 1;
                    chip.write_tables(row * 256 + word * 2, 2, holes);
                }
            }
            const TestClip clip = clipped ? TestClip{-200, 180, -150, 160} : TestClip{};
            send(clip.packet());
            for (int i = 0; i < 20; ++i) {
                const TestPiece piece = random_piece(random);
                send(piece.packet());
                // Without a clip of its own, the plain picture must still end where the widened
                // picture does: if wide is 50, at columns -306 and 305.
                judged.plain.add(piece, clipped ? clip : TestClip{-256 - wide, 255 + wide}, memories);
            }
        }
        chip.end_picture(time);
        chip.end_frame();
        // The chip's scene is fetched after the picture and the frame have ended. The cast gives
        // null if it is of another type than Scene.
        judged.scene = std::dynamic_pointer_cast<const Scene>(chip.scene());
        scenes.push_back(std::move(judged));
    }
    return scenes;
}

class RollextSceneRenderer : public GraphicsCardTest {};
INSTANTIATE_TEST_SUITE_P(Cards, RollextSceneRenderer, each_card, tested_card_name);

TEST_P(RollextSceneRenderer, ShowsWhatThePlainPictureDoes) {
    // Built at the first use and shared by the tests of all cards, as the scenes do not depend on
    // the card.
    static const std::vector<Judged> scenes = judged_scenes();
    SceneRenderer renderer(drawing());
    std::mt19937 random(4);
    for (const Judged& judged : scenes) {
        renderer.draw(*judged.scene, judged.settings);
        const PictureInfo picture = renderer.picture();
        const std::vector<uint8_t> pixels = drawing().read_picture(picture.texture);
        const double columns = picture_columns + 2 * wide_columns_of(judged.settings.widen);
        // With the limit of places / 500 below, up to 39 points of a scene may differ.
        constexpr int places = 20000;
        int different = 0;
        for (int i = 0; i < places; ++i) {
            const auto column = static_cast<uint32_t>(random() % picture.width);
            const auto row = static_cast<uint32_t>(random() % picture.height);  // counted from the bottom
            // A point exactly between two pixels of the board belongs to the pixel on the right or below.
            const double x = (column + 0.5) * columns / picture.width - columns / 2 - 0.5 + 1e-6;
            // If the picture has as many rows as the board, row 0 gives 0.5 - 191.5 = -191, and y
            // grows upwards from there. The tiny shift is subtracted here but added to x, because
            // a tie goes to the pixel below or on the right.
            const double y = (row + 0.5) * picture_rows / picture.height - 191.5 - 1e-6;
            const PlainColour colour = judged.plain.at(x, y);
            for (size_t part = 0; part < 3; ++part) {
                // A pixel has four bytes, of which the first three are compared. Each may be off
                // by 4 for rounding.
                if (std::abs(pixels[4 * (size_t{row} * picture.width + column) + part] - colour[part]) <= 4)
                    continue;
                ++different;
                // A point counts once, however many of its colour parts differ.
                break;
            }
        }
        // Cards may place the edges of polygons and texels a little differently.
        EXPECT_LT(different, places / 500)
            << "scale " << judged.settings.scale << ", widened by " << judged.settings.widen;
    }
}

}  // namespace
}  // namespace ivra::rollext
