/*
 * Checks that the board's own drawing and the graphics card's drawing of the same frame look
 * alike. The test game runs once for each way, and both scenes then pass through Picture at scale
 * 2 on each tested card. The bytes read back are compared with some tolerance.
 */
#include "host/render/rollext/picture.h"

#include <cstdlib>

#include "host/gl/window_fixture.h"
#include "machine/rollext/rollext.h"
#include "machine/rollext/test_game.h"

namespace ivra::rollext {
namespace {

// A frame of the test game. If `told_scale` is larger than 1, the board leaves the drawing to the graphics
// card.
std::shared_ptr<const BoardScene> scene_of_game(uint32_t told_scale) {
    const Game game = slope_game();
    if (game.name.empty()) return nullptr;
    Rollext board(game, {});
    for (int frame = 0; frame < 20; ++frame)
        board.run_frame({.cabinet = {}, .picture = {.scale = told_scale, .largest_texture = 8192}});
    return board.scene();
}

class RollextPicture : public GraphicsCardTest {
protected:
    // Each call uses a new Picture, so nothing of one scene can show up in the other.
    std::vector<uint8_t> picture_of(const std::shared_ptr<const BoardScene>& scene) {
        Picture picture;
        picture.prepare(drawing(), {});
        picture.take(scene);
        std::vector<uint8_t> pixels = drawing().read_picture(picture.draw(drawing(), {.scale = 2}).texture);
        picture.release(drawing());
        return pixels;
    }
};
INSTANTIATE_TEST_SUITE_P(Cards, RollextPicture, each_card, tested_card_name);

TEST_P(RollextPicture, LooksTheSameWhoeverDrawsIt) {
    // Being static, the scenes are made once and shared by the tests of all cards.
    static const auto own = scene_of_game(1), for_card = scene_of_game(2);
    ASSERT_TRUE(own);
    // Without this check, the test could compare two pictures that the board drew.
    ASSERT_TRUE(std::dynamic_pointer_cast<const Scene>(for_card));
    const std::vector<uint8_t> boards = picture_of(own), cards = picture_of(for_card);
    ASSERT_EQ(boards.size(), cards.size());
    size_t far = 0, lit = 0;
    for (size_t i = 0; i < boards.size(); ++i) {
        far += std::abs(boards[i] - cards[i]) > 40;
        lit += boards[i] > 40;
    }
    EXPECT_LT(far, boards.size() / 20);  // edges differ, because the card draws at a higher resolution
    // Two dark pictures would also match, so more than half of the bytes must be above 40.
    EXPECT_GT(lit, boards.size() / 2);
}

}  // namespace
}  // namespace ivra::rollext
