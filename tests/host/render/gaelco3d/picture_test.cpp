#include "host/render/gaelco3d/picture.h"

#include <cstdlib>

#include "host/gl/window_fixture.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"

namespace ivra::gaelco3d {
namespace {

using Scenes = std::vector<std::shared_ptr<const BoardScene>>;

// The test game's last two frames, one for each field. If `told_scale` is larger than 1, the board leaves the
// drawing to the graphics card.
Scenes scenes_of_game(uint32_t told_scale) {
    const Game game = test_game("proving");
    if (game.name.empty()) return {};
    Gaelco3d board(game, {});
    Scenes scenes;
    for (int frame = 0; frame < 60; ++frame) {
        board.run_frame({.cabinet = {}, .picture = {.scale = told_scale}});
        scenes.push_back(board.scene());
    }
    return {scenes.end() - 2, scenes.end()};
}

const Scenes& boards_own() {
    static const Scenes scenes = scenes_of_game(1);
    return scenes;
}
const Scenes& for_card() {
    static const Scenes scenes = scenes_of_game(2);
    return scenes;
}

class Gaelco3dPicture : public GraphicsCardTest {
protected:
    std::vector<uint8_t> picture_of(const Scenes& scenes) {
        Picture picture;
        picture.prepare(drawing(), {});
        for (const auto& scene : scenes) picture.take(scene);
        std::vector<uint8_t> pixels = drawing().read_picture(picture.draw(drawing(), {.scale = 2}).texture);
        picture.release(drawing());
        return pixels;
    }
};
INSTANTIATE_TEST_SUITE_P(Cards, Gaelco3dPicture, each_card, tested_card_name);

TEST_P(Gaelco3dPicture, LooksTheSameWhoeverDrawsIt) {
    ASSERT_FALSE(boards_own().empty());
    const std::vector<uint8_t> boards = picture_of(boards_own()), cards = picture_of(for_card());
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
    EXPECT_LT(share(far), 0.015);  // the graphics card draws finer edges and smoother shadows
}

// The player switches from the graphics card's picture to the board's own picture, and back again. The card
// must then start with an empty picture.
TEST_P(Gaelco3dPicture, BeginsAnewAfterTheBoardsOwn) {
    ASSERT_FALSE(boards_own().empty());
    const std::vector<uint8_t> first = picture_of({for_card()[0]});
    Picture picture;
    picture.prepare(drawing(), {});
    PictureInfo drawn;
    for (const auto& scene : {for_card()[1], boards_own()[1], for_card()[0]}) {
        picture.take(scene);
        drawn = picture.draw(drawing(), {.scale = 2});
    }
    EXPECT_EQ(drawing().read_picture(drawn.texture), first);
    picture.release(drawing());
}

}  // namespace
}  // namespace ivra::gaelco3d
