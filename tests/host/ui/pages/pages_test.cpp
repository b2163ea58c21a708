#include "host/ui/pages/pages.h"

#include <cstring>
#include <set>

#include "base/shell.h"
#include "base/temporary_folder.h"
#include "host/input/key_event.h"
#include "host/menu_kit/menu_test.h"
#include "host/ui/started_ivra.h"
#include "host/vk/validated_vulkan.h"

namespace ivra {
namespace {

// A game with a woofer, a motor and a link, so that the pages show nearly all their rows.
constexpr const char* game =
    R"({"name": "river", "title": "River", "mach": "hikaru", "sections": [{}], "woofer": true,
        "controls": [{"name": "Trigger", "id": "trigger", "switch": "1P PUSH1", "role": "button1"},
                     {"name": "X", "id": "x", "analog": 0, "low": "left", "role": "gun_x"},
                     {"name": "Y", "id": "y", "analog": 1, "low": "up", "role": "gun_y"}],
        "outputs": [{"name": "Motor", "id": "motor", "output": 1, "role": "rumble"}],
        "link": {"cabinets": 4, "seat": {"in": "mie", "byte": "0010"}}})";

// Ivra while no game is running, with the settings in a file.
class Start : protected StartedIvra {
public:
    Start(Display& display, const std::string& file) : StartedIvra(file) {
        start(game);
        world.emplace(StartedIvra::world(display));
    }
    void clear_settings() { settings_.sections.clear(); }

    std::optional<MenuWorld> world;
};

// All settings, with one "[section]key=value" per line.
std::string lines_of(const Start& start) {
    std::string text;
    for (const auto& [section, pairs] : start.world->choices.settings().sections)
        for (const auto& [key, value] : pairs) text += "[" + section + "]" + key + "=" + value + "\n";
    return text;
}

constexpr const char* python_reader = R"(import configparser, sys
for file in sys.argv[1:]:
    ini = configparser.ConfigParser(interpolation=None, delimiters="=", comment_prefixes="#")
    ini.optionxform = str
    ini.read(file, encoding="utf-8")
    lines = "".join(f"[{s}]{k}={v}\n" for s in sorted(ini.sections()) for k, v in ini[s].items())
    assert lines == open(file + ".told", encoding="utf-8").read(), file + ": " + lines
)";

class PagesTest : public MenuTest {
protected:
    void SetUp() override {
        MenuTest::SetUp();
        if (IsSkipped() || HasFatalFailure()) return;
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "dummy", SDL_HINT_OVERRIDE);
        display_ = make_display({});
        ASSERT_TRUE(display_);
        keep_vulkan();  // the Display page asks Vulkan for the graphics cards
        folder_.write("ivra.ini", "[menu]\nanimations = off\n[network]\nboard = ring\n");
    }
    void TearDown() override {
        display_.reset();
        if (kit_) testing::internal::GetCapturedStderr(), testing::internal::CaptureStderr();
        MenuTest::TearDown();
    }

    std::shared_ptr<const MenuPicture> show(MenuPage& page, const MenuSteps& steps = {}) {
        const auto draw = [&](WidgetContext& widgets) { page.draw(widgets, {}); };
        frame(draw, steps);
        for (int i = 0; i < 2; ++i) frame(draw);
        return frame(draw);
    }

    // Checks that the page looks the same after a restart. Also copies the settings file for python_reader,
    // which must read the same settings as Ivra.
    void check_file(Start& now, std::unique_ptr<MenuPage> (*make)(MenuWorld&)) {
        const std::string copy = std::to_string(files_.size()) + ".ini";
        folder_.write(copy, folder_.read("ivra.ini"));
        folder_.write(copy + ".told", lines_of(now));
        files_ += " " + copy;

        Start later(*display_, folder_ / "ivra.ini");
        const auto page_now = make(*now.world), page_later = make(*later.world);
        const auto shown = show(*page_now), shown_later = show(*page_later);
        ASSERT_EQ(shown->vertices.size(), shown_later->vertices.size());
        EXPECT_EQ(std::memcmp(shown->vertices.data(), shown_later->vertices.data(),
                              shown->vertices.size() * sizeof(MenuVertex)),
                  0);
    }

    const TemporaryFolder folder_;
    std::unique_ptr<Display> display_;
    std::string files_;
};

// While the player types, the hint says how to finish. Afterwards, the usual hint returns, even if the text
// field has disappeared.
TEST_F(PagesTest, LinkPageTellsHowTypingEnds) {
    Start start(*display_, folder_ / "ivra.ini");
    const auto page = make_link_page(*start.world);
    show(*page);
    show(*page, {.down = 3});
    const std::string usual = page->hint();
    for (const bool is_field_there : {true, false}) {
        show(*page, {.press = true});
        ASSERT_TRUE(kit_->takes_text());
        EXPECT_EQ(page->hint(), "Enter takes the address, Escape leaves it as it was");
        EXPECT_TRUE(page->fills_footer());
        if (is_field_there) {
            SDL_Event escape = key_event(SDLK_ESCAPE, true);
            escape.key.windowID = SDL_GetWindowID(window_);
            kit_->handle_event(escape);
        } else {
            start.world->choices.change({{"network", "board", "none"}});
        }
        show(*page);
        EXPECT_EQ(page->hint(), usual);
        EXPECT_FALSE(page->fills_footer());
    }
}

// Using only the keyboard, sets each row of each page to all its choices in turn, then back to its old value.
TEST_F(PagesTest, EveryRowIsSetAndKept) {
    const struct {
        const char* name;
        std::unique_ptr<MenuPage> (*make)(MenuWorld&);
        size_t choices;  // the minimum number of choices
    } pages[] = {{"display", make_display_page, 34}, {"audio", make_audio_page, 25},
                 {"hotkeys", make_hotkeys_page, 12}, {"outputs", make_outputs_page, 1},
                 {"link", make_link_page, 14},       {"paths", make_paths_page, 1},
                 {"about", make_about_page, 0}};
    for (const auto& [name, make, least] : pages) {
        SCOPED_TRACE(name);
        Start start(*display_, folder_ / "ivra.ini");
        const auto page = make(*start.world);
        const std::string before = lines_of(start);
        focus_ = {};
        move_mouse(1, 1, [&](WidgetContext& widgets) { page->draw(widgets, {}); });  // away from the rows
        show(*page);
        std::set<std::string> seen = {before};
        for (size_t item = 0; item < focus_.drawn.size(); ++item) {
            SCOPED_TRACE(item);
            focus_.start_at(item);
            show(*page);
            const size_t seen_before = seen.size();
            const auto look = [&] {
                if (seen.insert(lines_of(start)).second && seen.size() == seen_before + 1)
                    check_file(start, make);
            };
            const auto try_steps = [&](const MenuSteps& steps) {
                const std::string now = lines_of(start);
                show(*page, steps);
                look();
                return lines_of(start) != now;
            };
            while (try_steps({.right = 1})) {
            }
            while (try_steps({.right = -1})) {
            }
            for (int32_t i = 0; i < 30 && lines_of(start) != before; ++i) try_steps({.right = 1});

            // If left and right changed nothing, the item may be a list or a hotkey. Press it to find out,
            // but not on the page "paths", where this would open a system dialog.
            const bool is_list = seen.size() == seen_before && std::string_view(name) != "paths";
            for (int32_t entry = 0; is_list && entry < 12; ++entry) {
                try_steps({.press = true});
                if (!kit_->has_popup()) {
                    page->handle_event(key_event(SDLK_F12, true));
                    start.world->controls.handle_event(key_event(SDLK_F12, false));
                    look();
                    break;
                }
                try_steps({.down = entry < 10 ? 1 : -1});
                try_steps({.press = true});
                if (entry > 0 && lines_of(start) == before) break;
            }
            if (lines_of(start) != before) {
                start.clear_settings();
                folder_.write("ivra.ini", "[menu]\nanimations = off\n[network]\nboard = ring\n");
                start.world->choices.change({{"menu", "animations", "off"}});
            }
        }
        EXPECT_GT(seen.size(), least);
    }
    if (!missing_program({"python3"}).empty()) GTEST_SKIP() << "no python3 to read the files with";
    folder_.write("read.py", python_reader);
    EXPECT_TRUE(run_in(folder_, "python3 read.py" + files_));
}

}  // namespace
}  // namespace ivra
