/*
 * Checks the pictures of game panels by reading back the vertices that draw_panel_picture() adds
 * to ImGui's draw list. The fixture draws a panel inside a menu frame and collects positions and
 * accent colours, so a test can compare a changed control with the panel at rest. A separate
 * helper sorts the same draw list into letters and other triangles, to find names that are
 * covered. games() supplies each game once as described and once for each of its cabinets. The
 * last test sends menu steps instead and looks at the cabinet that is returned.
 */
#include "host/ui/controls/panels/panel_picture.h"

#include <array>
#include <vector>

#include "host/menu_kit/menu_test.h"
#include "library/game_list.h"

namespace ivra {
namespace {

struct Drawn {
    // In the order of drawing, so two drawings can be compared vertex by vertex.
    std::vector<ImVec2> places;
    size_t accents = 0;  // vertices in the accent colour, which marks pressed and chosen controls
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
                // The shift drops the top byte, which is the alpha, so a half transparent accent
                // counts too: 0x803366CC ^ 0xFF3366CC is 0x7F000000, and shifted by 8 it is 0.
                // Colours that cannot be seen are left out first.
                drawn.accents += is_visible(colour) && (colour ^ widgets.colours.accent) << 8 == 0;
            }
        });
        return drawn;
    }

    // Every game with a panel, in each of its cabinets.
    static std::vector<Game> games() {
        GameList list;
        // EXPECT is used because ASSERT returns without a value, which does not compile in a
        // function that returns one.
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
            if (control.role == ControlRole::Service)
                continue;  // tested below, because every panel has a service button
            const std::string name = game.name + ", " + control.id;
            std::vector<ControlValue> values(game.controls.size());
            values[i].is_on = true;
            EXPECT_GT(draw(game, {.values = values}).accents, 0u) << name;
            EXPECT_GT(draw(game, {.highlight = control.id}).accents, 0u) << name;
            values[i] = {.axis = 0.5f, .position = 1};
            const Drawn moved = draw(game, {.values = values});
            // Checks both directions: a switch must ignore axis and position, and any other kind
            // must change at least one vertex.
            EXPECT_EQ(is_same(moved.places, rest.places), control.kind == ControlKind::Switch) << name;
        }
        EXPECT_GT(draw(game, {.coin = true}).accents, 0u) << game.name;
        EXPECT_GT(draw(game, {.service = true}).accents, 0u) << game.name;
        EXPECT_GT(draw(game, {.highlight = "test"}).accents, 0u) << game.name;
    }
}

// Finds letters in a picture that are hard to read because something is drawn over them.
class Letters {
public:
    Letters(const ImDrawList& list, int first_vertex, int first_index) : list_(list) {
        // Three indices make a triangle. Indices are used directly as places in VtxBuffer, which
        // holds as long as the list's draw commands have no vertex offset.
        for (int i = first_index; i < list.IdxBuffer.Size; i += 3) {
            const auto corner = [&](int n) { return static_cast<int>(list.IdxBuffer[i + n]); };
            if (corner(0) < first_vertex) continue;
            if (is_letter(corner(0))) {
                boxes_.push_back(box_of(corner(0)));
                i += 3;  // a letter has two triangles
            } else {
                triangles_.push_back({corner(0), corner(1), corner(2)});
            }
        }
    }

    // Returns the positions of letters that overlap another letter or are crossed by a line.
    std::vector<std::pair<float, float>> unreadable(const ThemeColours& colours) const {
        std::vector<std::pair<float, float>> found;
        for (size_t i = 0; i < boxes_.size(); ++i) {
            const auto touches = [&](const Box& other) {
                const Box& a = boxes_[i];
                const float width = std::min(a.max.x, other.max.x) - std::max(a.min.x, other.min.x);
                const float height = std::min(a.max.y, other.max.y) - std::max(a.min.y, other.min.y);
                // An overlap of up to 2.5 pixels is allowed, as neighbouring letters may touch.
                // Boxes at x 10 to 18 and 15 to 24 share 3 pixels, which is too much if their
                // heights share as much. The addresses tell a letter from itself, so `other` must
                // be a reference into boxes_.
                return &a != &other && width > 2.5f && height > 2.5f;
            };
            if (std::ranges::any_of(boxes_, touches) || is_struck(boxes_[i], colours))
                found.emplace_back(boxes_[i].min.x, boxes_[i].min.y);
        }
        return found;
    }

private:
    // Text is drawn as rectangles cut out of the font's texture, so the four corners have texture
    // coordinates in the order top left, top right, bottom right, bottom left. Plain filled shapes
    // use one point of the texture for all corners, so a.x < c.x fails.
    bool is_letter(int vertex) const {
        if (vertex + 3 >= list_.VtxBuffer.Size) return false;
        const ImVec2 &a = list_.VtxBuffer[vertex].uv, &c = list_.VtxBuffer[vertex + 2].uv;
        const ImVec2 &b = list_.VtxBuffer[vertex + 1].uv, &d = list_.VtxBuffer[vertex + 3].uv;
        return a.x < c.x && a.y < c.y && b.x == c.x && b.y == a.y && d.x == a.x && d.y == c.y;
    }
    Box box_of(int vertex) const {
        // Starts inside out, so the first corner sets all four sides. A turned letter gets the
        // upright box around it.
        Box box = {{1e9f, 1e9f}, {-1e9f, -1e9f}};
        for (int i = vertex; i < vertex + 4; ++i) {
            const auto& [x, y] = list_.VtxBuffer[i].pos;
            box = {{std::min(box.min.x, x), std::min(box.min.y, y)},
                   {std::max(box.max.x, x), std::max(box.max.y, y)}};
        }
        return box;
    }
    // Tries 25 points of the letter's box against each triangle in the colour of lines or text.
    // Filled areas in other colours may lie under a name. Whether the triangle was drawn before or
    // after the letter makes no difference.
    bool is_struck(const Box& box, const ThemeColours& colours) const {
        for (const auto& [a, b, c] : triangles_) {
            const Colour colour = list_.VtxBuffer[a].col;
            const auto is = [&](Colour line) { return (colour ^ line) << 8 == 0; };
            if (colour >> 24 < 0x60 || !(is(colours.stroke) || is(colours.text))) continue;
            const ImVec2 &p = list_.VtxBuffer[a].pos, &q = list_.VtxBuffer[b].pos,
                         &r = list_.VtxBuffer[c].pos;
            for (int step = 0; step < 25; ++step) {
                // The points lie at 20, 35, 50, 65 and 80 % of the width and height, so a line
                // along the edge does not count. Step 7 is column 2 and row 1: 50 % across and 35
                // % down.
                const ImVec2 at = {box.min.x + box.size().x * (0.2f + 0.15f * static_cast<float>(step % 5)),
                                   box.min.y + box.size().y * (0.2f + 0.15f * static_cast<float>(step / 5))};
                const auto side = [&](const ImVec2& from, const ImVec2& to) {
                    return (to.x - from.x) * (at.y - from.y) - (to.y - from.y) * (at.x - from.x);
                };
                // The signs tell on which side of each edge the point lies. For corners (0, 0),
                // (10, 0), (0, 10) and the point (2, 2) they are 20, 60 and 20, so it is inside.
                // All negative means the same for corners in the other order.
                const float x = side(p, q), y = side(q, r), z = side(r, p);
                if ((x > 0 && y > 0 && z > 0) || (x < 0 && y < 0 && z < 0)) return true;
            }
        }
        return false;
    }

    const ImDrawList& list_;
    std::vector<Box> boxes_;
    std::vector<std::array<int, 3>> triangles_;
};

TEST_F(PanelPictureTest, NothingLiesOnItsNamesWhateverIsMoved) {
    const struct {
        ImVec2 room;
        float scale;
    } windows[] = {{{620, 250}, 1}, {{450, 420}, 1.17f}};  // for windows of 640x480 and 1280x720
    for (const Game& game : games()) {
        if (game.name == "rollext") continue;  // some names are painted on parts that are small or move
        struct Case {
            std::string what;
            std::vector<ControlValue> values;
        };
        std::vector<Case> cases = {{"at rest", std::vector<ControlValue>(game.controls.size())}};
        const auto add = [&](const std::string& what, size_t i, const ControlValue& value) {
            // The argument copies cases[0].values before the vector grows, so the reference into
            // it is still valid then.
            cases.push_back({what, cases[0].values});
            cases.back().values[i] = value;
        };
        for (size_t i = 0; i < game.controls.size(); ++i) {
            const GameControl& control = game.controls[i];
            if (control.kind == ControlKind::Switch) add(control.id, i, {.is_on = true});
            if (control.kind == ControlKind::Analog)
                for (const float axis : {-1.0f, 1.0f})
                    add(control.id + (axis < 0 ? " -" : " +"), i, {.axis = axis});
            for (size_t position = 0; position < control.positions.size(); ++position)
                add(control.id + std::to_string(position), i,
                    {.is_on = position % 2 != 0, .position = position});
        }
        for (const float axis : {-1.0f, 1.0f}) {
            cases.push_back({axis < 0 ? "all -" : "all +", cases[0].values});
            for (ControlValue& value : cases.back().values) value = {.is_on = true, .axis = axis};
        }
        for (const auto& [room_size, scale] : windows) {
            for (const auto& [what, values] : cases) {
                frame([&](WidgetContext& made) {
                    std::vector<std::shared_ptr<const MenuImage>> images;
                    WidgetContext widgets(made.colours, scale, nullptr, images);
                    ImGui::PushFont(nullptr, std::round(15 * scale));
                    ImDrawList& list = window_list();
                    const int vertex = list.VtxBuffer.Size, index = list.IdxBuffer.Size;
                    draw_panel_picture(widgets, {{0, 0}, room_size}, game, {.values = values});
                    EXPECT_THAT(Letters(list, vertex, index).unreadable(made.colours), testing::IsEmpty())
                        << game.name << " " << game.cabinet << ", " << room_size.x << ": " << what;
                    ImGui::PopFont();
                });
            }
        }
    }
}

TEST_F(PanelPictureTest, OtherGamesHaveNone) {
    Game game = games().front();
    // The name must match exactly: another case, a longer and a shorter name are all refused.
    for (const char* name : {"", "SGNASCAR", "sgnascar2", "sgnasca"}) {
        game.name = name;
        EXPECT_FALSE(has_panel_picture(game)) << name;
        EXPECT_LT(draw(game, {}).places.size(), 300u) << name;  // only the frame and its title
    }
    game.name = "sgnascaro";
    EXPECT_TRUE(has_panel_picture(game));
    game.controls.clear();  // the panel of a game without controls is drawn at rest
    // Three values for no controls: the surplus must be ignored.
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
        // The first frame shows the panel, and this step down moves to its cabinets without
        // choosing one yet.
        frame(draw_it, {.down = 1});
        EXPECT_EQ(chosen, std::nullopt);
        frame(draw_it, steps);
        return chosen;
    };
    EXPECT_EQ(choose("standard", {.right = 1}), "sitdown");
    // With two cabinets, a step to the left wraps around to the same one as a step to the right.
    EXPECT_EQ(choose("standard", {.right = -1}), "sitdown");
    EXPECT_EQ(choose("sitdown", {.press = true}), "standard");
    EXPECT_EQ(choose("sitdown", {}), std::nullopt);
}

}  // namespace
}  // namespace ivra
