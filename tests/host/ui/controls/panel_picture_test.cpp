#include "host/ui/controls/panels/panel_picture.h"

#include <vector>

#include "host/menu_kit/menu_test.h"
#include "library/game_list.h"

namespace ivra {
namespace {

struct Drawn {
    std::vector<ImVec2> places;
    size_t accents = 0;  // points in the colour of what is pressed or chosen
};

class PanelPictureTest : public MenuTest {
protected:
    static constexpr Box room = {{10, 10}, {610, 450}};

    Drawn draw(const Game& game, const PanelState& state) {
        Drawn drawn;
        frame([&](WidgetContext& widgets) {
            ImDrawList& list = window_list();
            const int first = list.VtxBuffer.Size;
            draw_panel_picture(widgets, room, game, state);
            for (int i = first; i < list.VtxBuffer.Size; ++i) {
                drawn.places.push_back(list.VtxBuffer[i].pos);
                const Colour colour = list.VtxBuffer[i].col;
                drawn.accents += is_visible(colour) && (colour ^ widgets.colours.accent) << 8 == 0;
            }
        });
        return drawn;
    }

    // Every game with a panel, in each of its cabinets.
    static std::vector<Game> games() {
        GameList list;
        EXPECT_TRUE(list.load(IVRA_SOURCE_DIR "/tests/host/ui/controls/panels/ivra-games.json") &&
                    list.add(IVRA_SOURCE_DIR "/data/ivra-games.json"));
        std::vector<Game> games;
        for (const GameList::Row& row : list.rows()) {
            const Game game = game_description(list, row.name).value();
            games.push_back(game);
            for (const GameCabinet& cabinet : game.cabinets) {
                games.push_back(game);
                EXPECT_TRUE(cabinet_choose(games.back(), cabinet.id));
            }
        }
        return games;
    }
};

bool is_same(const std::vector<ImVec2>& a, const std::vector<ImVec2>& b) {
    return std::ranges::equal(a, b,
                              [](const ImVec2& p, const ImVec2& q) { return p.x == q.x && p.y == q.y; });
}

TEST_F(PanelPictureTest, EveryControlLightsUpAndMoves) {
    for (const Game& game : games()) {
        ASSERT_TRUE(has_panel_picture(game)) << game.name;
        const Drawn rest = draw(game, {});
        EXPECT_EQ(rest.accents, 0u) << game.name;
        for (const auto& [x, y] : rest.places) {
            ASSERT_TRUE(x > room.min.x - 2 && x < room.max.x + 2) << game.name << ": " << x;
            ASSERT_TRUE(y > room.min.y - 2 && y < room.max.y + 2) << game.name << ": " << y;
        }
        for (size_t i = 0; i < game.controls.size(); ++i) {
            const GameControl& control = game.controls[i];
            if (control.role == ControlRole::Service) continue;  // every cabinet has that
            const std::string name = game.name + ", " + control.id;
            std::vector<ControlValue> values(game.controls.size());
            values[i].is_on = true;
            EXPECT_GT(draw(game, {.values = values}).accents, 0u) << name;
            EXPECT_GT(draw(game, {.highlight = control.id}).accents, 0u) << name;
            values[i] = {.axis = 0.5f, .position = 1};
            const Drawn moved = draw(game, {.values = values});
            EXPECT_EQ(is_same(moved.places, rest.places), control.kind == ControlKind::Switch) << name;
        }
        EXPECT_GT(draw(game, {.coin = true}).accents, 0u) << game.name;
        EXPECT_GT(draw(game, {.service = true}).accents, 0u) << game.name;
        EXPECT_GT(draw(game, {.highlight = "test"}).accents, 0u) << game.name;
    }
}

TEST_F(PanelPictureTest, OtherGamesHaveNone) {
    Game game = games().front();
    for (const char* name : {"", "SGNASCAR", "sgnascar2", "sgnasca"}) {
        game.name = name;
        EXPECT_FALSE(has_panel_picture(game)) << name;
        EXPECT_LT(draw(game, {}).places.size(), 300u) << name;  // the frame and its title
    }
    game.name = "sgnascaro";
    EXPECT_TRUE(has_panel_picture(game));
    game.controls.clear();  // as a list may have it: all parts are drawn at rest
    const std::vector<ControlValue> values(3, ControlValue{.is_on = true});
    EXPECT_EQ(draw(game, {.values = values}).accents, 0u);
}

TEST_F(PanelPictureTest, AnotherCabinetIsChosenWithKeys) {
    const std::vector<Game> all = games();
    const auto choose = [&](std::string_view cabinet, const MenuSteps& steps) {
        const auto game = std::ranges::find_if(
            all, [&](const Game& g) { return g.name == "rollext" && g.cabinet == cabinet; });
        std::optional<std::string> chosen;
        focus_ = {};
        const auto draw_it = [&](WidgetContext& widgets) {
            chosen = draw_panel_picture(widgets, room, *game, {});
        };
        frame(draw_it);
        frame(draw_it, {.down = 1});
        EXPECT_EQ(chosen, std::nullopt);
        frame(draw_it, steps);
        return chosen;
    };
    EXPECT_EQ(choose("standard", {.right = 1}), "sitdown");
    EXPECT_EQ(choose("standard", {.right = -1}), "sitdown");
    EXPECT_EQ(choose("sitdown", {.press = true}), "standard");
    EXPECT_EQ(choose("sitdown", {}), std::nullopt);
}

}  // namespace
}  // namespace ivra
