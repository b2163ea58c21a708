// The settings pages from end to end, with one device alone. Only a key that is asked for and an address are
// typed in any case, and folders are for the system's own dialog.
#include <gmock/gmock.h>
#include <imgui_internal.h>  // HoveredId

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <sstream>

#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

// With a woofer and a place in a link, so that the pages have all their rows.
constexpr const char* game =
    R"({"name": "river", "title": "River", "mach": "hikaru", "sections": [{}], "woofer": true,
        "controls": [{"name": "Trigger", "id": "trigger", "switch": "1P PUSH1", "role": "button1"}],
        "link": {"cabinets": 4, "seat": {"in": "mie", "byte": "0010"}}})";

// All that can be changed there.
constexpr std::pair<const char*, const char*> all_settings[] = {
    {"display",
     "api scale upscale_mode anisotropy gaelco3d_fields gaelco3d_edges aspect fullscreen window "
     "vsync bezel filter unthrottled show_speed"},
    {"menu", "theme"},
    {"sound", "device volume background"},
    {"sound.river", "mode woofer_level woofer_cutoff"},
    {"hotkeys",
     "button menu pause save_state load_state reset fullscreen card light_gun test service "
     "close_game quit"},
    {"outputs", "network"},
    {"network", "board cabinet next port"},
    {"log", "verbose"}};
constexpr int folders = 6;

// What somebody does who holds nothing else.
struct Hand {
    std::function<void()> go_to_next_page;
    std::function<bool()> find_next;  // thing on the page; false: there was none left
    std::function<void()> use;
    std::function<void()> choose;  // another entry of the list that has opened
    std::function<void()> leave;
};

class OneDeviceTest : public MenusTest {
protected:
    void SetUp() override {
        MenusTest::SetUp();
        if (IsSkipped() || HasFatalFailure()) return;
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "dummy", SDL_HINT_OVERRIDE);
        SDL_SetHint(SDL_HINT_FILE_DIALOG_DRIVER, "none");
        choices_.change(start_);
        start_lines_ = lines();
        start(game);
        menus_->open(MenuTab::Display);
        see();
    }

    // Each thing on each page, and out of the menu.
    void walk(const Hand& hand) {
        testing::internal::CaptureStderr();
        for (MenuTab page = MenuTab::Display; page != MenuTab::About;) {
            for (int i = 0; i < 100 && hand.find_next(); ++i) {
                hand.use();
                if (menus_->menu().kit().has_popup()) hand.choose();
                type();
                restore();
            }
            hand.go_to_next_page();
            page = static_cast<MenuTab>(static_cast<int>(page) + 1);
        }
        hand.leave();
        EXPECT_FALSE(menus_->is_open());
        std::set<std::string> all;
        for (const auto& [section, keys] : all_settings) {
            std::istringstream texts(keys);
            for (std::string key; texts >> key;) all.insert(section + ("." + key));
        }
        EXPECT_THAT(changed_, testing::ContainerEq(all));
        const std::string told = testing::internal::GetCapturedStderr();
        int asked = 0;
        for (size_t at = 0; (at = told.find("no folder picker", at)) != told.npos; ++at) ++asked;
        EXPECT_EQ(asked, folders) << told;
    }

    // Without the time that a player would take.
    void see(int frames = 3) {
        while (menus_->next().what != Request::What::Frame) {
        }
        if (!menus_->is_open()) return;
        for (; frames > 0; --frames) picture_ = menus_->menu().make_picture();
    }
    void send(SDL_Event event) {
        SDL_PushEvent(&event);
        see();
        std::vector<Line> different;
        std::ranges::set_symmetric_difference(lines(), start_lines_, std::back_inserter(different));
        for (const auto& [setting, value] : different) changed_.insert(setting);
    }
    void tap(SDL_Keycode key) {
        for (const bool down : {true, false}) {
            SDL_Event event = key_event(key, down);
            event.key.windowID = window();
            send(event);
        }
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
    // What is asked for. Otherwise the key means nothing.
    void type() {
        if (!menus_->menu().kit().takes_text()) return tap(SDLK_F13);
        SDL_Event event{};
        event.type = SDL_EVENT_TEXT_INPUT;
        event.text.windowID = window();
        event.text.text = "10.0.0.2";
        send(event);
        tap(SDLK_RETURN);
    }
    // So that the next thing is where it was.
    void restore() {
        settings_.sections.clear();
        choices_.change(start_);
        const bool is_full = display_->is_full_screen();
        if (is_full) display_->toggle_full_screen();
        if (display_->wanted_size() != WindowSize{640, 480})
            display_->set_windowed_size({640, 480});
        else if (!is_full)
            return;
        SDL_SyncWindow(display_->sdl_window());
    }

    const std::vector<SettingChange> start_ = {{"menu", "animations", "off"}, {"network", "board", "ring"}};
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
        return {.go_to_next_page = steps({MenuStep::Right}),  // the search has ended on the tabs
                .find_next =
                    [this, step] {
                        if (menus_->menu().focus().item < 0) step(MenuStep::Down);  // shows where it is
                        step(MenuStep::Down);
                        return menus_->menu().focus().item != 0;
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
    walk(with([&](MenuStep step) {
        for (const bool down : {true, false}) {
            pad.button(buttons.at(step), down);
            send({});
        }
    }));
}

// --- The mouse

class OneDeviceMouseTest : public OneDeviceTest {
protected:
    // What can be clicked there; 0: nothing.
    ImGuiID point_at(const ImVec2& place) {
        SDL_WarpMouseInWindow(display_->sdl_window(), place.x, place.y);
        see(1);
        return ImGui::GetCurrentContext()->HoveredId;
    }
    void click() {
        for (const bool down : {true, false}) {
            SDL_Event event{};
            event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
            event.button.windowID = window();
            event.button.button = SDL_BUTTON_LEFT;
            event.button.down = down;
            send(event);
        }
    }
    // The next thing that was not seen before.
    bool search(ImVec2& place, ImVec2 from, const ImVec2& to, const ImVec2& step) {
        for (; place.y < to.y; place = {from.x, place.y + step.y})
            for (; place.x < to.x; place.x += step.x)
                if (const ImGuiID id = point_at(place); id != 0 && seen_.insert(id).second) return true;
        return false;
    }
    // False at the end of the page.
    bool scroll() {
        point_at({500, 200});
        see();
        const auto before = picture_;
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_WHEEL;
        event.wheel.windowID = window();
        event.wheel.y = -3;
        send(event);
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
                  settle();
              }});
}

}  // namespace
}  // namespace ivra
