#include "host/ui/settings_window.h"

#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

class SettingsWindowTest : public MenuTest {};

class SomePage : public MenuPage {
public:
    explicit SomePage(std::string closes = "", bool tests = false)
        : closes_(std::move(closes)), tests_(tests) {}
    void draw(WidgetContext&, const PageSteps&) override {
        height = ImGui::GetWindowHeight();
        // The question ends when the button goes down, not when it is released. So the footer can
        // show its exit hints again while the button is still held, which is the case that the
        // click test needs.
        if (ImGui::IsMouseClicked(ImGuiMouseButton_Left)) is_asking = false;
    }
    std::string hint() const override { return ""; }
    std::string back_does() const override { return closes_; }
    bool is_testing() const override { return tests_; }
    bool fills_footer() const override { return is_asking; }

    float height = 0;
    bool is_asking = false;

private:
    const std::string closes_;
    const bool tests_;
};

// While a game runs, the footer has three exit hints, which leave little room for the help text.
TEST_F(SettingsWindowTest, LongHelpLeavesThePageItsRoom) {
    std::string help;
    for (int i = 0; i < 50; ++i) help += "letters ";
    SomePage page;
    MenuTab tab = MenuTab::Display;
    const WindowTexts texts = {.help = help,
                               .exit_hints = exit_hints(Hotkeys::defaults(Hotkeys::guide_button), page, true),
                               .page_before = "",
                               .page_after = ""};
    frame([&](WidgetContext& widgets) { draw_settings_window(widgets, tab, page, {}, texts); });
    EXPECT_GT(page.height, 0.7f * ImGui::GetIO().DisplaySize.y);
}

// A click that answers a page's question must not also click the exit hint that appears under the mouse. The
// hint must react only to the next click.
TEST_F(SettingsWindowTest, ClickLeavesByNoWayThatWasNotThere) {
    SomePage page;
    page.is_asking = true;
    MenuTab tab = MenuTab::Display;
    const WindowTexts texts = {
        .help = "", .exit_hints = {{Hotkey::Quit, "Ctrl+Q: quit"}}, .page_before = "", .page_after = ""};
    std::optional<Hotkey> left_by;
    const auto draw = [&](WidgetContext& widgets) {
        if (const auto clicked = draw_settings_window(widgets, tab, page, {}, texts)) left_by = clicked;
    };
    move_mouse(610, 466, draw);
    // The mouse stays where the hint appears. The first click answers the question and must leave
    // nothing in left_by. By the second click the hint is already there, so it must give Quit,
    // which also proves that the position is right.
    for (const auto expected : {std::optional<Hotkey>(), std::optional(Hotkey::Quit)}) {
        press_mouse(true, draw);
        press_mouse(false, draw);
        EXPECT_EQ(left_by, expected);
    }
}

TEST(WaysOut, AreNamedAsTheyStandOnKeysOrOnThePad) {
    constexpr int xbox = SDL_GAMEPAD_TYPE_XBOX360, playstation = SDL_GAMEPAD_TYPE_PS4;
    Hotkeys held_with_back = Hotkeys::defaults(SDL_GAMEPAD_BUTTON_BACK);
    // Without a pad button for Quit, the list for the pad has no entry for it, rather than one
    // that names the key.
    held_with_back.assign_pad(Hotkey::Quit, {});
    const Hotkeys usual = Hotkeys::defaults(Hotkeys::guide_button);
    const SomePage page, test("end it", true), options("close them");
    const struct {
        const Hotkeys& hotkeys;
        const SomePage& page;
        bool plays;
        // Empty means that the hints name keys. Otherwise the type of the pad decides the names:
        // the same button is "Guide" on one and "PS" on the other.
        std::optional<int> pad;
        std::vector<std::string> ways;
    } cases[] = {
        {usual, page, true, {}, {"Escape: back to the game", "Ctrl+C: close game", "Ctrl+Q: quit"}},
        {usual,
         page,
         true,
         xbox,
         {"Guide: back to the game", "Guide + B: close game", "Guide + Start: quit"}},
        {usual, test, true, {}, {"Escape: end it"}},
        {usual, test, false, playstation, {"PS: end it"}},
        {usual, options, false, {}, {"Escape: close them", "Ctrl+Q: quit"}},
        {held_with_back, page, true, xbox, {"Back + A: back to the game", "Back + B: close game"}},
    };
    for (const auto& [hotkeys, shown, plays, pad, expected] : cases) {
        std::vector<std::string> texts;
        for (const ExitHint& way : exit_hints(hotkeys, shown, plays, pad)) texts.push_back(way.text);
        EXPECT_EQ(texts, expected);
    }
}

}  // namespace
}  // namespace ivra
