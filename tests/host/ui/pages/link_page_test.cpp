/*
 * Drives the Link page with keys, a pad and the clipboard while a board that claims to be linked
 * is running. The tests set the network settings through choices_, open the page with start() and
 * then look at three things: whether the address field takes text, what choices_.link() holds, and
 * what the page has drawn. The drawn part is read from ImGui's windows and from the colours of the
 * picture's vertices, so no text is compared.
 */
#include <gmock/gmock.h>
#include <imgui_internal.h>  // for ImGuiContext::Windows

#include "host/run/test_board.h"
#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

constexpr const char* race =
    R"({"name": "race", "title": "Race", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Wheel", "id": "wheel", "analog": 0, "low": "left", "role": "steer"}],
        "link": {"cabinets": 2, "seat": {"in": "mie", "byte": "0010"}}})";

// A board whose link is always open. A test sets `started_with` to the settings the game was
// started with, and leaves it empty for a board that reports none.
struct LinkedBoard : TestBoard {
    std::optional<NetLinkSettings> started_with;
    std::optional<NetLinkSettings> link_settings() const override { return started_with; }
    LinkStatus link_status() const override { return {.wanted = true, .open = true}; }
};

class LinkPageTest : public MenusTest {
protected:
    // Opens the page while the game runs.
    void start() {
        // The board is set before the menu opens, so the page is drawn with a running game from
        // its first frame.
        MenusTest::start(race, "race");
        menus_->world().board = &board_;
        menus_->open(MenuTab::Link);
        settle();
    }
    void go_to_address() {
        // Presses Return on one item after another until a text field opens. The first try does
        // not move down, so a second call reopens the field that still has the focus. It gives up
        // after 20 tries, so callers check is_typing() afterwards.
        for (int i = 0; i < 20 && !is_typing(); ++i) {
            if (i > 0) tap(SDLK_DOWN);
            tap(SDLK_RETURN);
        }
    }
    bool is_typing() { return menus_->menu().kit().takes_text(); }
    std::string next() { return choices_.link().next; }

    // True if the page asks the player for a reset. No other text on this page has the warning colour.
    bool asks_for_reset() {
        // Looks for the theme's warning colour among the vertices, so it works whatever the
        // wording of the request is.
        const auto picture = menus_->menu().make_picture();
        const Colour warning = menu_theme(choices_.menu().theme).colours.warning;
        return std::ranges::count(picture->vertices, warning, &MenuVertex::colour) != 0;
    }
    void TearDown() override {
        // Members of this class are destroyed before those of its base. Without this line board_
        // would go first, while the menu's world still points to it.
        menus_.reset();  // destroyed before the board
        MenusTest::TearDown();
    }

    LinkedBoard board_;
};

// If the player goes back while typing the address, only the typing ends. The address does not change, and
// the menu stays open.
TEST_F(LinkPageTest, BackLeavesTheAddressAsItWasBeforeItClosesTheMenu) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    choices_.change({{"network", "board", "ring"}, {"network", "next", "10.0.0.2"}});
    start();
    go_to_address();
    ASSERT_TRUE(is_typing());
    const std::function<void()> ways_back[] = {[&] { tap(SDLK_ESCAPE); },
                                               [&] { tap(pad, SDL_GAMEPAD_BUTTON_EAST); },
                                               [&] { tap(pad, SDL_GAMEPAD_BUTTON_GUIDE); }};
    for (const auto& go_back : ways_back) {
        // This is already a whole address, so next() would show it if text were stored before
        // Return confirms it.
        type("192.168.1.2");  // the start of 192.168.1.20
        settle();
        go_back();
        EXPECT_FALSE(is_typing());
        EXPECT_EQ(next(), "10.0.0.2");
        ASSERT_TRUE(menus_->is_open());
        // The focus stays on the address, so one press opens the field again. Each round therefore
        // ends with typing under way, as the next round and the last address need it.
        tap(pad, SDL_GAMEPAD_BUTTON_SOUTH);
        ASSERT_TRUE(is_typing());
    }
    type("10.0.0.3");  // replaces the old address
    tap(SDLK_RETURN);
    EXPECT_EQ(next(), "10.0.0.3");
    // Nothing is being typed any more, so the same button that ended the typing before now closes
    // the menu.
    tap(pad, SDL_GAMEPAD_BUTTON_EAST);
    EXPECT_FALSE(menus_->is_open());
}

// Text that is copied from a terminal or a chat often ends with a line break.
TEST_F(LinkPageTest, PastedAddressMayHaveBlanksAndLineBreaksAroundIt) {
    choices_.change({{"network", "board", "ring"}, {"network", "next", "10.0.0.2"}});
    start();
    // The cases build on each other: the last one has a line break between two addresses, so the
    // address of the second case stays.
    const struct {
        const char *pasted, *next;
    } cases[] = {{"10.0.0.3\n", "10.0.0.3"},
                 {"\r\n  10.0.0.4:13405 \r\n\r\n", "10.0.0.4:13405"},
                 {"10.0.0.5\n10.0.0.6\n", "10.0.0.4:13405"}};  // refused
    for (const auto& [pasted, next] : cases) {
        SCOPED_TRACE(pasted);
        go_to_address();
        ASSERT_TRUE(is_typing());
        SDL_SetClipboardText(pasted);
        tap(SDLK_V, SDL_KMOD_LCTRL);
        tap(SDLK_RETURN);
        EXPECT_EQ(this->next(), next);
    }
}

TEST_F(LinkPageTest, KeysAloneReachItsLastLine) {
    choices_.change({{"network", "board", "ring"}});
    start();
    const auto shows_last_line = [] {
        // A part that fits without scrolling has both values at 0 and would seem to be at its end,
        // so only parts that can scroll count.
        return std::ranges::any_of(ImGui::GetCurrentContext()->Windows, [](const ImGuiWindow* part) {
            return part->ScrollMax.y > 0 && part->Scroll.y == part->ScrollMax.y;
        });
    };
    EXPECT_FALSE(shows_last_line());
    for (int i = 0; i < 20 && !shows_last_line(); ++i) tap(SDLK_DOWN);
    EXPECT_TRUE(shows_last_line());
}

TEST_F(LinkPageTest, AsksForAResetWhileTheGameIsLinkedInAnotherWay) {
    // The two ring settings differ only in the cabinet, and that alone must lead to the request.
    // With the link off before and after, another port does not matter, and a board that reports
    // no settings never leads to it.
    const NetLinkSettings off, ring = {.board = NetBoardMode::Ring, .next = "10.0.0.2"},
                               no_seat = {.board = NetBoardMode::Ring, .next = "10.0.0.2", .cabinet = 0};
    const struct {
        std::optional<NetLinkSettings> started_with;
        const char *board, *next, *port;
        bool asks;
    } cases[] = {
        {ring, "ring", "10.0.0.2", "13404", false},   {ring, "ring", "10.0.0.3", "13404", true},
        {ring, "ring", "10.0.0.2", "13405", true},    {ring, "none", "10.0.0.2", "13404", true},
        {off, "ring", "10.0.0.2", "13404", true},     {off, "none", "10.0.0.2", "13405", false},
        {no_seat, "ring", "10.0.0.2", "13404", true}, {std::nullopt, "ring", "10.0.0.2", "13404", false}};
    // The page is opened once for all cases, so it has to notice each change of the board and the
    // settings while it is open.
    start();
    for (const auto& [started_with, mode, next, port, asks] : cases) {
        SCOPED_TRACE(std::string(mode) + " " + next + " " + port);
        board_.started_with = started_with;
        choices_.change({{"network", "board", mode}, {"network", "next", next}, {"network", "port", port}});
        settle();
        EXPECT_EQ(asks_for_reset(), asks);
    }
}

}  // namespace
}  // namespace ivra
