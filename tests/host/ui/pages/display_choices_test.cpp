/*
 * Checks the note that widescreen_note() gives for the bezel setting, over a table of aspects and
 * window sizes, each tried with the bezels off, blur and image. Each round sizes the window,
 * changes both settings through choices_ and lets the menu settle before it asks for the note.
 */
#include "host/ui/pages/display_choices.h"

#include "host/screen/test_card.h"
#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

class DisplayChoicesTest : public MenusTest {};

// If the widened picture leaves part of the window free, the bezel setting "blur" still works. The bezel
// setting "image" never works in widescreen.
TEST_F(DisplayChoicesTest, BezelTellsWhatItDoesInWidescreen) {
    constexpr std::string_view idle = "not in widescreen", blurs = "only Blur in widescreen";
    // A 16:9 picture fills 960x540 exactly. Fitted into 640x480 it is 360 high, which leaves 120
    // lines free, and in 1200x500 it is about 889 wide, which leaves about 311 columns.
    const struct {
        const char* aspect;
        WindowSize window;
        std::string_view off, blur, image;
    } cases[] = {
        {"4:3", {960, 540}, "", "", ""},
        {"16:9", {960, 540}, idle, idle, idle},
        {"16:9", {640, 480}, "", "", blurs},
        {"16:9", {1200, 500}, "", "", blurs},
    };
    TestPicture::Calls calls;
    start(R"({"name": "river", "title": "River", "mach": "hikaru", "sections": [{}]})", "river");
    display_->attach({"River", std::make_unique<TestPicture>(calls), 640});
    for (const auto& [aspect, window, off, blur, image] : cases) {
        display_->set_windowed_size(window);
        for (const auto& [bezel, note] :
             {std::pair("off", off), std::pair("blur", blur), std::pair("image", image)}) {
            choices_.change({{"display", "aspect", aspect}, {"display", "bezel", bezel}});
            settle();
            EXPECT_EQ(widescreen_note(menus_->world(), "bezel"), note)
                << aspect << " " << window.width << " " << bezel;
        }
    }
    display_->detach();
}

}  // namespace
}  // namespace ivra
