#include "host/ui/menu.h"

#include <algorithm>
#include <utility>

#include "host/input/devices/list.h"
#include "host/ui/navigation.h"
#include "host/ui/player_pad.h"
#include "host/ui/settings_window.h"

namespace ivra {

namespace {

bool is_pad_event(const SDL_Event& event) {
    return event.type >= SDL_EVENT_GAMEPAD_AXIS_MOTION &&
           event.type <= SDL_EVENT_GAMEPAD_STEAM_HANDLE_UPDATED;
}
bool is_key_event(const SDL_Event& event) {
    return event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
}

}  // namespace

Menu::~Menu() {
    if (is_open()) close();
}

MenuKit& Menu::kit() {
    if (!kit_) kit_ = std::make_unique<MenuKit>(world_.display.sdl_window());
    return *kit_;
}

// --- Opening and closing

void Menu::open(std::optional<MenuTab> tab) {
    kit().close_popups();
    pointer_.emplace(world_.display.sdl_window());
    world_.display.begin_menu();
    go_to(tab.value_or(tab_));
    focus_.bring_into_view();  // the window may have been resized
}

void Menu::close() {
    page_->leave();
    world_.choices.save();
    pointer_.reset();
    world_.display.end_menu();
    world_.controls.ignore_held();
    steps_ = {};
    page_steps_ = {};
}

void Menu::go_to(MenuTab tab) {
    if (tab != tab_) {
        if (page_) page_->leave();
        tab_ = tab;
        const bool is_on_tabs = focus_.item != 0 && focus_.place == 0;
        focus_ = {};
        if (is_on_tabs) focus_.start = 0;
        steps_ = {};  // the steps were meant for the previous page
        page_steps_ = {};
    }
    const auto index = static_cast<size_t>(tab);
    if (!pages_[index]) pages_[index] = page_kinds[index].make(world_);
    page_ = pages_[index].get();
}

void Menu::go_back() {
    if (!page_->step_back()) close();
}

// --- Events

// The player must always be able to return to the game. So if no key closes the menu, Escape does. If no pad
// button closes the menu, the default button does.
Hotkeys Menu::hotkeys() const {
    Hotkeys hotkeys = world_.hotkeys;
    if (std::ranges::count(hotkeys[Hotkey::Menu].keys, HotkeyKey{}) == 2)
        hotkeys.assign(Hotkey::Menu, 0, {SDLK_ESCAPE});
    if (!hotkeys[Hotkey::Menu].pad)
        hotkeys.assign_pad(Hotkey::Menu, Hotkeys::defaults(hotkeys.pad_button)[Hotkey::Menu].pad);
    return hotkeys;
}

void Menu::handle_event(const SDL_Event& event, std::span<const MenuStep> steps,
                        std::optional<Hotkey> hotkey) {
    if (event.type == SDL_EVENT_WINDOW_RESIZED) focus_.bring_into_view();
    if (page_->handle_event(event)) return;

    const bool is_key = is_key_event(event), is_pad = is_pad_event(event);
    const bool is_escape = event.type == SDL_EVENT_KEY_DOWN && event.key.key == SDLK_ESCAPE;
    const bool tests = page_->is_testing();
    // While the player types a text, only the kit gets the keys. While a list is open, only the kit gets
    // Escape.
    const bool is_kits = is_key && (kit_->takes_text() || (is_escape && kit_->has_popup()));
    const bool has_steps = !tests && !(is_key && (kit_->takes_text() || kit_->has_popup()));

    if (hotkey && !is_kits) {
        // While the player tests the controls, only these hotkeys end the test:
        //     on a keyboard  the menu's key, because the game may use all other keys
        //     on a pad       every hotkey, except the buttons of the cabinet, such as the service button
        const bool ends_test = is_pad ? !is_cabinet_button(*hotkey) : hotkey == Hotkey::Menu;
        if (tests ? ends_test && take_hotkey(Hotkey::Menu) : take_hotkey(*hotkey)) return;
    } else if (has_steps) {
        for (const MenuStep step : steps) {
            take_step(step);
            if (!is_open()) return;
        }
    }
    if (!is_pad) kit_->handle_event(event);
}

// True if the key or button that triggered the hotkey needs no further handling.
bool Menu::take_hotkey(Hotkey hotkey) {
    switch (hotkey) {
        case Hotkey::Menu: go_back(); return true;
        case Hotkey::Quit: world_.requests.push_back({Request::What::Quit}); return true;
        case Hotkey::CloseGame:
            if (!world_.game) return false;
            world_.requests.push_back({Request::What::CloseGame});
            return true;
        case Hotkey::FullScreen: world_.requests.push_back({Request::What::FullScreen}); return false;
        default: return false;
    }
}

void Menu::take_step(MenuStep step) {
    const auto turn_page = [&](int32_t by) {
        go_to(static_cast<MenuTab>((static_cast<int32_t>(tab_) + by + menu_tabs) % menu_tabs));
        focus_.start_at(1);  // below the tabs
    };
    const bool is_watched = page_->watches_pads();
    if (add_step(steps_, step) || (is_watched && step >= MenuStep::PageBefore)) return;
    switch (step) {
        case MenuStep::Back:
            if (kit_->has_popup())
                steps_.back = true;
            else
                go_back();
            break;
        case MenuStep::Clear: page_steps_.clear = true; break;
        case MenuStep::Default: page_steps_.standard = true; break;
        case MenuStep::PageBefore: turn_page(-1); break;
        case MenuStep::PageAfter: turn_page(1); break;
        case MenuStep::GameBefore: --page_steps_.game; break;
        case MenuStep::GameAfter: ++page_steps_.game; break;
        default: break;
    }
}

// --- Frames

void Menu::show() {
    world_.display.show_menu(make_picture());
    if (const auto clicked = std::exchange(clicked_, {})) take_hotkey(*clicked);
}

std::shared_ptr<const MenuPicture> Menu::make_picture() {
    const Pad* const pad = pad_in_hand(world_);
    const auto buttons = pad ? std::optional(pad_kind(*pad)) : std::nullopt;
    Hotkeys ways = hotkeys();
    if (pad) ways.pad_button = held_button(pad->device().id, ways.pad_button);
    WindowTexts texts = {.help = focus_.help,
                         .exit_hints = exit_hints(ways, *page_, world_.game != nullptr, buttons),
                         .page_before = step_label(world_, MenuStep::PageBefore),
                         .page_after = step_label(world_, MenuStep::PageAfter)};
    if (const std::string note = not_saved_note(world_.choices); !texts.help.empty() && !note.empty())
        texts.help += " " + note;
    WidgetContext widgets = kit_->begin_frame({.theme = &menu_theme(world_.choices.menu().theme),
                                               .focus = &focus_,
                                               .steps = std::exchange(steps_, {})});
    MenuTab tab = tab_;
    const auto clicked = draw_settings_window(widgets, tab, *page_, std::exchange(page_steps_, {}), texts);
    if (clicked) clicked_ = clicked;
    auto picture = kit_->end_frame();
    go_to(tab);
    return picture;
}

}  // namespace ivra
