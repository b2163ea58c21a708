#include "host/ui/bar_menus.h"

#include <imgui_internal.h>  // for ImGui's list of open menus

#include <cstdlib>
#include <set>

#include "base/temporary_folder.h"
#include "host/input/virtual_guns.h"
#include "host/run/test_board.h"
#include "host/sound/audio_output.h"
#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

// Together, these games use everything that the bar lists: two players, light guns, and cabinets with and
// without a woofer.
constexpr const char* games =
    R"({"name": "hunt", "title": "The Hunt for the Last Lantern on the Broad River", "mach": "hikaru",
        "sections": [{}], "woofer": true, "controls": [
        {"name": "Aim", "id": "aim", "analog": 0, "low": "left", "role": "gun_x"},
        {"name": "2P Aim", "id": "aim2", "analog": 2, "low": "left", "role": "gun_x", "player": 2}]},
       {"name": "sit", "title": "Sit", "mach": "hikaru", "sections": [{}], "woofer": true,
        "controls": [{"name": "Steer", "id": "steer", "analog": 0, "low": "left", "role": "steer"}]})";

class BarMenusTest : public MenusTest {
protected:
    void TearDown() override {
        menus_.reset();
        controls_.reset();
        SDL_ResetHint(SDL_HINT_AUDIO_DRIVER);
        unsetenv("force_gl_renderer");
    }
    // Opens a menu of the bar, and points at a place where it may have a submenu.
    void point(int menu, float x, float y) {
        menus_->menu().kit().close_popups();
        menus_->show_bar(menu);
        SDL_WarpMouseInWindow(display_->sdl_window(), x, y);
        for (int frame = 0; frame < 6; ++frame) {
            SDL_PumpEvents();
            menus_->draw_bar({});
        }
    }

    VirtualGuns guns_;
};

TEST_F(BarMenusTest, ListsLeaveTheirMenuInSightWhateverDevicesAreCalled) {
    setenv("force_gl_renderer", "AMD Radeon RX 6600 (radeonsi, navi23, LLVM 15.0.7, DRM 3.52, 6.1.0-13)", 1);
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "dummy", SDL_HINT_OVERRIDE);
    const VirtualDevice pad({.name = "Wireless Controller of a Maker with a Long Name and a Longer Model"});
    const VirtualDevice wheel(
        {.name = "Logitech G923 Racing Wheel for PlayStation 4 and PC", .type = SDL_JOYSTICK_TYPE_WHEEL});
    find_pointers_ = guns_.finder();
    const std::string gun = "path:A Light Gun of a Maker with a Long Name and a Longer Model [0B9A:016A]";
    choices_.change({{"players.hunt", "gun1", gun},
                     {"players.hunt", "hide_cursor", "off"},
                     {"sound", "device", "Built-in Audio Digital Stereo (HDMI)"},
                     {"network", "board", "ring"},
                     {"network", "next", "the-other-cabinet.in-the-living-room.example.org:13404"}});
    for (const char* game : {"hunt", "sit"}) {
        choices_.change({{"display", "api", "opengl"}});
        start(games, game);
        game_.cabinet_woofer = game_.name == "hunt";
        const auto sound = AudioOutput::open({});
        ASSERT_TRUE(sound);
        menus_->world().sound = sound.get();
        menus_->world().known_graphics_cards = {"AMD Radeon RX 6600 (RADV NAVI23)",
                                                "llvmpipe (LLVM 15.0.6, 256 bits)"};
        choices_.change({{"display", "api", "vulkan"}});  // the menu lists graphics cards only for Vulkan
        settle();

        // The number of each menu, and the smallest number of submenus that it should have.
        constexpr std::pair<int, size_t> menus[] = {{1, 2}, {2, 10}, {3, 2}, {4, 2}};
        for (const auto& [number, least] : menus) {
            point(number, 1, 479);
            const auto& open = ImGui::GetCurrentContext()->OpenPopupStack;
            ASSERT_EQ(open.Size, 1);
            const ImRect menu = open[0].Window->Rect();
            std::set<ImGuiID> lists;
            for (float y = menu.Min.y; y < menu.Max.y; y += 10) {
                point(number, menu.GetCenter().x, y);
                if (open.Size == 1 || !lists.insert(open[1].PopupId).second) continue;
                const ImRect list = open[1].Window->Rect();
                const float shared = ImGui::GetStyle().ItemInnerSpacing.x;  // menus may overlap by this much
                EXPECT_TRUE(list.Min.x >= menu.Max.x - shared || list.Max.x <= menu.Min.x + shared)
                    << game << ", menu " << number << ", list " << lists.size();
            }
            EXPECT_GE(lists.size(), least) << game << ", menu " << number;
        }
        menus_.reset();
        controls_.reset();
    }
}

// Without cards, the menu "Card in hand" has a second line that says where cards come from. This makes the
// menu as high as with one card.
TEST_F(BarMenusTest, CardInHandSaysWhereCardsComeFrom) {
    const TemporaryFolder cards;
    CardReader reader;
    reader.set_card_folder(cards.path());
    TestBoard board;
    board.cards = &reader;
    start(games, "hunt");
    menus_->world().board = &board;
    const auto height_of_list = [&] {
        for (float y = 30; y < 479; y += 10) {
            point(0, 40, y);
            const auto& open = ImGui::GetCurrentContext()->OpenPopupStack;
            if (open.Size == 2) return open[1].Window->Rect().GetHeight();
        }
        return 0.0f;
    };
    const float without_cards = height_of_list();
    ASSERT_TRUE(write_card_file(cards / "pilot.card", {}));
    EXPECT_EQ(height_of_list(), without_cards);
    ASSERT_TRUE(write_card_file(cards / "wing.card", {}));
    EXPECT_GT(height_of_list(), without_cards);
    menus_.reset();  // destroyed before the board
}

}  // namespace
}  // namespace ivra
