// Changes every setting on the menu's pages with the keyboard, a pad or the mouse alone. There are
// exceptions: addresses and new hotkeys are always typed, and folders are chosen in the system's own dialog.
#include <gmock/gmock.h>
#include <imgui_internal.h>  // HoveredId

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>
#include <map>
#include <set>

#include "host/ui/menus_fixture.h"
#include "options/setting_table.h"

namespace ivra {
namespace {

// A game with a woofer and with cabinets that can be linked, so that the pages have all their rows.
constexpr const char* game =
    R"({"name": "river", "title": "River", "mach": "hikaru", "sections": [{}], "woofer": true,
        "controls": [{"name": "Trigger", "id": "trigger", "switch": "1P PUSH1", "role": "button1"}],
        "link": {"cabinets": 4, "seat": {"in": "mie", "byte": "0010"}}})";

// The test skips these settings. They are changed on the Input page, in the library, in the system's dialog,
// or only in the settings file.
constexpr std::string_view elsewhere[] = {
    "controls.river",   "players.river",   "gamepads",         "library",        "paths",
    "menu.classic",     "menu.animations", "menu.up",          "menu.down",      "menu.left",
    "menu.right",       "menu.press",      "menu.back",        "menu.clear",     "menu.default",
    "menu.page_before", "menu.page_after", "menu.game_before", "menu.game_after"};

// All settings that are not in `elsewhere`.
std::set<std::string> settings_of(const Game& river) {
    std::vector<KnownSection> sections = common_sections(Hotkeys::guide_button);
    BindingTexts texts;
    std::ranges::move(game_sections(river, texts), std::back_inserter(sections));
    std::set<std::string> settings;
    for (const KnownSection& section : sections) {
        if (std::ranges::count(elsewhere, section.name) != 0) continue;
        for (const KnownSetting& known : section.settings) {
            const std::string name = section.name + "." + known.key;
            if (known.shown && std::ranges::count(elsewhere, name) == 0) settings.insert(name);
        }
    }
    return settings;
}

// What a player does in the menu with the device that is tested.
struct Hand {
    std::function<void()> go_to_next_page;
    std::function<bool()> find_next;  // goes to the next item on the page; false if there are no more items
    std::function<void()> use;
    std::function<void()> choose;  // chooses another entry of the list that has opened
    std::function<void()> leave;
};

class OneDeviceTest : public MenusTest {
protected:
    void SetUp() override {
        MenusTest::SetUp();
        if (IsSkipped() || HasFatalFailure()) return;
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "dummy", SDL_HINT_OVERRIDE);
        SDL_SetHint(SDL_HINT_FILE_DIALOG_DRIVER, "none");
        start(game);
        menus_->world().known_graphics_cards = {"One card", "Another card"};
        choices_.change(start_);
        start_lines_ = lines();
        changed_.clear();
        menus_->open(MenuTab::Display);
        see();
    }

    // Uses each item on each page, then leaves the menu.
    void walk(const Hand& hand) {
        testing::internal::CaptureStderr();
        for (MenuTab page = MenuTab::Display; page != MenuTab::About;) {
            for (int i = 0; i < 100 && hand.find_next(); ++i) {
                hand.use();
                if (menus_->menu().kit().has_popup()) hand.choose();
                answer();
                restore();
            }
            hand.go_to_next_page();
            page = static_cast<MenuTab>(static_cast<int>(page) + 1);
        }
        hand.leave();
        EXPECT_FALSE(menus_->is_open());
        EXPECT_THAT(changed_, testing::ContainerEq(settings_of(game_description(games_, "river").value())));
        const std::string told = testing::internal::GetCapturedStderr();
        size_t asked = 0;
        for (size_t at = 0; (at = told.find("no folder picker", at)) != told.npos; ++at) ++asked;
        EXPECT_EQ(asked, paths_section().settings.size()) << told;
    }

    // Draws frames without pauses until all events are handled. Some events are handled only after the next
    // frame.
    void see(int frames = 3) {
        do {
            while (menus_->next().what != Request::What::Frame) {
            }
            if (!menus_->is_open()) return;
            for (int i = 0; i < frames; ++i) picture_ = menus_->menu().make_picture();
        } while (SDL_HasEvents(SDL_EVENT_KEY_DOWN, SDL_EVENT_GAMEPAD_BUTTON_UP));
    }
    void settle() override {
        see();
        std::vector<Line> different;
        std::ranges::set_symmetric_difference(lines(), start_lines_, std::back_inserter(different));
        for (const auto& [setting, value] : different) changed_.insert(setting);
    }

    std::shared_ptr<const MenuPicture> picture_;

private:
    using Line = std::pair<std::string, std::string>;

    std::set<Line> lines() const {
        std::set<Line> lines;
        for (const auto& [section, pairs] : settings_.sections)
            for (const auto& [key, value] : pairs) lines.emplace(section + "." + key, value);
        return lines;
    }
    // Types an address if the menu waits for text. Otherwise, presses F13, in case the menu waits for a new
    // hotkey.
    void answer() {
        if (!menus_->menu().kit().takes_text()) return tap(SDLK_F13);
        type("10.0.0.2");
        tap(SDLK_RETURN);
    }
    // Restores the settings and the window, because changing them may have moved the items on the page.
    void restore() {
        settings_.sections.clear();
        choices_.change(start_);
        const bool is_full = display_->is_full_screen();
        if (is_full) display_->toggle_full_screen();
        if (display_->wanted_size() != WindowSize{screen_width, screen_height})
            display_->set_windowed_size({screen_width, screen_height});
        else if (!is_full)
            return;
        SDL_SyncWindow(display_->sdl_window());
    }

    // With these settings, the pages have all their rows.
    const std::vector<SettingChange> start_ = {
        {"menu", "animations", "off"}, {"network", "board", "ring"}, {"display", "api", "vulkan"}};
    std::set<Line> start_lines_;
    std::set<std::string> changed_;
};

// --- Keys, and a pad's buttons

class OneDeviceStepsTest : public OneDeviceTest {
protected:
    using Step = std::function<void(MenuStep)>;

    Hand with(const Step& step) {
        const auto steps = [step](const std::vector<MenuStep>& all) {
            return [step, all] { std::ranges::for_each(all, step); };
        };
        return {.go_to_next_page = steps({MenuStep::Right}),  // find_next() has moved the focus to the tabs
                .find_next =
                    [this, step] {
                        if (focused() < 0) step(MenuStep::Down);  // shows the focus
                        step(MenuStep::Down);
                        return focused() != 0;
                    },
                .use = steps({MenuStep::Right, MenuStep::Left, MenuStep::Left, MenuStep::Press}),
                .choose = steps({MenuStep::Down, MenuStep::Press}),
                .leave = steps({MenuStep::Back})};
    }
};

TEST_F(OneDeviceStepsTest, KeyboardDoesAll) {
    const std::map<MenuStep, SDL_Keycode> keys = {{MenuStep::Down, SDLK_DOWN},
                                                  {MenuStep::Left, SDLK_LEFT},
                                                  {MenuStep::Right, SDLK_RIGHT},
                                                  {MenuStep::Press, SDLK_RETURN},
                                                  {MenuStep::Back, SDLK_ESCAPE}};
    walk(with([&](MenuStep step) { tap(keys.at(step)); }));
}

TEST_F(OneDeviceStepsTest, PadDoesAll) {
    VirtualDevice pad({.name = "Usual pad", .vendor = 0x045e, .product = 0x028e});
    see();
    const std::map<MenuStep, SDL_GamepadButton> buttons = {{MenuStep::Down, SDL_GAMEPAD_BUTTON_DPAD_DOWN},
                                                           {MenuStep::Left, SDL_GAMEPAD_BUTTON_DPAD_LEFT},
                                                           {MenuStep::Right, SDL_GAMEPAD_BUTTON_DPAD_RIGHT},
                                                           {MenuStep::Press, SDL_GAMEPAD_BUTTON_SOUTH},
                                                           {MenuStep::Back, SDL_GAMEPAD_BUTTON_EAST}};
    walk(with([&](MenuStep step) { tap(pad, buttons.at(step)); }));
}

// --- The mouse

class OneDeviceMouseTest : public OneDeviceTest {
protected:
    // Moves the mouse to `place`. Returns the item there, or 0 if there is none.
    ImGuiID point_at(const ImVec2& place) {
        SDL_WarpMouseInWindow(display_->sdl_window(), place.x, place.y);
        see(1);
        return ImGui::GetCurrentContext()->HoveredId;
    }
    // Moves `place` and the mouse to the next new item on the page. False if there are no more items.
    bool search(ImVec2& place, ImVec2 from, const ImVec2& to, const ImVec2& step) {
        for (; place.y < to.y; place = {from.x, place.y + step.y})
            for (; place.x < to.x; place.x += step.x)
                if (const ImGuiID id = point_at(place); id != 0 && seen_.insert(id).second) return true;
        return false;
    }
    // Scrolls down. False if the page was already at its end.
    bool scroll() {
        point_at({500, 200});
        see();
        const auto before = picture_;
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_WHEEL;
        event.wheel.windowID = window();
        event.wheel.y = -3;
        SDL_PushEvent(&event);
        settle();
        return picture_->vertices.size() != before->vertices.size() ||
               std::memcmp(picture_->vertices.data(), before->vertices.data(),
                           before->vertices.size() * sizeof(MenuVertex)) != 0;
    }

    std::set<ImGuiID> seen_;
};

TEST_F(OneDeviceMouseTest, MouseDoesAll) {
    constexpr ImVec2 first = {320, 50}, last = {614, 440}, step = {20, 14};
    ImVec2 place = first;
    int tab = static_cast<int>(MenuTab::Display);
    walk({.go_to_next_page =
              [&] {
                  seen_.clear();
                  ++tab;
                  ImVec2 on_tabs = {10, 20};
                  for (int i = 0; i <= tab; ++i) search(on_tabs, on_tabs, {630, 21}, {8, 8});
                  click();
                  place = first;
              },
          .find_next =
              [&] {
                  for (int screens = 0; screens < 20; ++screens) {
                      if (search(place, first, last, step)) return true;
                      if (!scroll()) break;
                      place = first;
                  }
                  return false;
              },
          .use = [&] { click(); },
          .choose =
              [&] {
                  ImVec2 on_list = {place.x + 16, 10};
                  for (int i = 0; i < 2; ++i) search(on_list, on_list, {on_list.x + 1, 470}, {8, 8});
                  click();
              },
          .leave =
              [&] {
                  ImVec2 in_footer = {250, 465};
                  search(in_footer, in_footer, {630, 466}, {8, 8});
                  click();
                  MenusTest::settle();
              }});
}

}  // namespace
}  // namespace ivra
