#include "host/ui/settings_window.h"

#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

class SettingsWindowTest : public MenuTest {};

class MeasuredPage : public MenuPage {
public:
    void draw(WidgetContext&, const PageSteps&) override { height = ImGui::GetWindowHeight(); }
    std::string hint() const override { return ""; }

    float height = 0;
};

// Over a game three ways lead out, and leave little room beside them.
TEST_F(SettingsWindowTest, LongHelpLeavesThePageItsRoom) {
    std::string help;
    for (int i = 0; i < 50; ++i) help += "letters ";
    MeasuredPage page;
    MenuTab tab = MenuTab::Display;
    const WindowTexts texts = {.help = help,
                               .ways_out = ways_out(Hotkeys::defaults(Hotkeys::guide_button), true, false),
                               .page_before = "",
                               .page_after = ""};
    frame([&](WidgetContext& widgets) { draw_settings_window(widgets, tab, page, {}, texts); });
    EXPECT_GT(page.height, 0.7f * ImGui::GetIO().DisplaySize.y);
}

TEST(WaysOut, AreNamedAsTheyStandOnKeysOrOnThePad) {
    constexpr int xbox = SDL_GAMEPAD_TYPE_XBOX360, playstation = SDL_GAMEPAD_TYPE_PS4;
    Hotkeys held_with_back = Hotkeys::defaults(SDL_GAMEPAD_BUTTON_BACK);
    held_with_back.assign_pad(Hotkey::Quit, {});
    const Hotkeys usual = Hotkeys::defaults(Hotkeys::guide_button);
    const struct {
        const Hotkeys& hotkeys;
        bool plays, tests;
        std::optional<int> pad;
        std::vector<std::string> ways;
    } cases[] = {
        {usual, true, false, {}, {"Escape: back to the game", "Ctrl+C: close game", "Ctrl+Q: quit"}},
        {usual, true, false, xbox, {"Guide: back to the game", "Guide+B: close game", "Guide+Start: quit"}},
        {usual, false, true, playstation, {"PS: stop the test"}},
        {held_with_back, true, false, xbox, {"Back+A: back to the game", "Back+B: close game"}},
    };
    for (const auto& [hotkeys, plays, tests, pad, expected] : cases) {
        std::vector<std::string> texts;
        for (const WayOut& way : ways_out(hotkeys, plays, tests, pad)) texts.push_back(way.text);
        EXPECT_EQ(texts, expected);
    }
}

}  // namespace
}  // namespace ivra
