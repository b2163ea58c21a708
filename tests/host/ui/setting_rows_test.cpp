#include "host/ui/setting_rows.h"

#include "base/temporary_folder.h"
#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

class SettingRowsTest : public MenuTest {
protected:
    // Draws a row, and presses these menu keys while the row has the focus.
    void ask(const MenuSteps& steps, const std::function<void(WidgetContext&)>& draw) {
        focus_on(0, draw);
        settle(draw);
        frame(draw, steps);
    }

    TemporaryFolder folder_;
    Settings settings_;
};

TEST_F(SettingRowsTest, AChoiceIsWrittenAndTheDefaultIsNot) {
    Choices choices(settings_, folder_ / "ivra.ini", {});
    SettingRows display(choices, display_section());
    const auto vsync = [&](WidgetContext& widgets) {
        display.choice(widgets, "vsync", {.label = "Vertical sync"}, {"Off", "On", "Adaptive"});
    };
    ask({.right = 1}, vsync);
    EXPECT_EQ(folder_.read("ivra.ini"), "[display]\nvsync = on\n");
    EXPECT_EQ(choices.run().display.vsync, Vsync::On);
    ask({.right = -1}, vsync);
    EXPECT_EQ(folder_.read("ivra.ini"), "[display]\n");

    // The row offers only some of the setting's valid values. If the setting has another value, it keeps that
    // value until the player chooses one from the row.
    choices.change({{"display", "anisotropy", "3"}});
    const auto anisotropy = [&](WidgetContext& widgets) {
        display.choice(widgets, "anisotropy", {.label = "Filtering"}, {"Off", "2×", "16×"}, {"1", "2", "16"});
    };
    ask({}, anisotropy);
    EXPECT_EQ(choices.run().display.anisotropy, 3);
    ask({.press = true}, anisotropy);
    EXPECT_EQ(choices.run().display.anisotropy, 1);
    ask({.right = 1}, anisotropy);
    EXPECT_EQ(choices.run().display.anisotropy, 2);
}

TEST_F(SettingRowsTest, TheCommandLineStays) {
    RunOptions command_line;
    command_line.display.scale = 4;
    command_line.scale_given = true;
    Choices choices(settings_, {}, command_line);
    choices.change({{"display", "scale", "2"}});
    SettingRows display(choices, display_section());
    EXPECT_EQ(display.value("scale"), "4");
    EXPECT_EQ(display.lock("scale"), "set on the command line: -x");
    EXPECT_EQ(display.lock("anisotropy"), "");
    ask({.right = 1},
        [&](WidgetContext& widgets) { display.slider(widgets, "scale", {.label = "Scale"}, percent); });
    EXPECT_EQ(settings_.section("display"), (SettingPairs{{"scale", "2"}}));
}

TEST_F(SettingRowsTest, ADraggedSliderActsAtOnceAndIsWrittenWhenLetGo) {
    Choices choices(settings_, folder_ / "ivra.ini", {});
    SettingRows sound(choices, sound_section());
    const auto draw = [&](WidgetContext& widgets) {
        sound.slider(widgets, "volume", {.label = "Volume"}, percent);
    };
    ask({.right = -1}, draw);
    EXPECT_EQ(folder_.read("ivra.ini"), "[sound]\nvolume = 95\n");

    // The mouse begins on the slider's track, which is to the left of the number.
    move_mouse(520, 24, draw);
    press_mouse(true, draw);
    for (const float x : {528.f, 536.f, 544.f}) {
        const int32_t before = choices.run().volume;
        move_mouse(x, 24, draw);
        EXPECT_GT(choices.run().volume, before);
        EXPECT_EQ(folder_.read("ivra.ini"), "[sound]\nvolume = 95\n");
    }
    press_mouse(false, draw);
    EXPECT_EQ(folder_.read("ivra.ini"), "[sound]\nvolume = " + std::to_string(choices.run().volume) + "\n");
}

// The menu offers every theme, so the setting must accept all of them, in the same order.
TEST_F(SettingRowsTest, EveryThemeIsAChoiceOfTheSetting) {
    Choices choices(settings_, {}, {});
    std::vector<std::string> themes;
    for (const MenuTheme& theme : menu_themes()) themes.emplace_back(theme.key);
    EXPECT_EQ(SettingRows(choices, menu_section()).setting("theme").value.choices, themes);
}

TEST(SettingRows, ASettingThatDoesNotExistIsNamed) {
    Settings settings;
    Choices choices(settings, {}, {});
    EXPECT_DEATH(SettingRows(choices, menu_section()).value("thema"), "FATAL: .*\\[menu\\] thema");
}

}  // namespace
}  // namespace ivra
