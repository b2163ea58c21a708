#include "host/render/gaelco3d/picture.h"

#include <cstdlib>

#include "host/gl/window_fixture.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"

namespace ivra::gaelco3d {
namespace {

class Gaelco3dPicture : public GraphicsCardTest {
protected:
    // The test game's picture after some frames, shown twice as large. It is the card's when the board is
    // told so.
    std::vector<uint8_t> picture_of_game(const Game& game, uint32_t told_scale) {
        Gaelco3d board(game, {});
        Picture picture;
        picture.prepare(drawing(), {});
        PictureInfo drawn;
        for (int frame = 0; frame < 60; ++frame) {
            board.run_frame({.cabinet = {}, .picture = {.scale = told_scale}});
            picture.take(board.scene());
            if (frame >= 58) drawn = picture.draw(drawing(), {.scale = 2});
        }
        std::vector<uint8_t> pixels = drawing().read_picture(drawn.texture);
        picture.release(drawing());
        return pixels;
    }
};
INSTANTIATE_TEST_SUITE_P(Cards, Gaelco3dPicture, each_card, tested_card_name);

TEST_P(Gaelco3dPicture, LooksTheSameWhoeverDrawsIt) {
    const Game game = test_game("proving");
    ASSERT_FALSE(game.name.empty());
    const std::vector<uint8_t> boards = picture_of_game(game, 1), cards = picture_of_game(game, 2);
    ASSERT_EQ(boards.size(), cards.size());
    size_t difference = 0, far = 0;
    for (size_t i = 0; i < boards.size(); ++i) {
        const auto apart = static_cast<size_t>(std::abs(boards[i] - cards[i]));
        difference += apart;
        far += apart > 40;
    }
    const auto share = [&](size_t part) {
        return static_cast<double>(part) / static_cast<double>(boards.size());
    };
    EXPECT_LT(share(difference), 2.3);
    EXPECT_LT(share(far), 0.015);  // edges are finer, and shadows smooth
}

}  // namespace
}  // namespace ivra::gaelco3d
