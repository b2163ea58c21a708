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

}  // namespace
}  // namespace ivra
