#include "host/ui/menus.h"

#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "host/input/devices/gamepad_system.h"
#include "host/ui/opened_game.h"
#include "host/ui/setting_rows.h"
#include "platform/signals.h"

namespace ivra {

Menus::Menus(const MenuWorld& world)
    : world_(world),
      menu_(world_),
      bar_(world_, menu_),
      navigation_(world_.choices.menu(), world_.hotkeys),
      choices_taken_(world_.choices.version()) {
    set_away(is_another_window_active());
}

Request Menus::next() {
    while (true) {
        if (SDL_Event event; !world_.requests.empty()) {
            const Request request = std::move(world_.requests.front());
            world_.requests.erase(world_.requests.begin());
            if (!carry_out(request)) return request;
        } else if (end_asked()) {
            return {Request::What::Quit};
        } else if (choices_taken_ != world_.choices.version()) {
            take_choices();
            return {Request::What::TakeChoices};
        } else if (poll_event(event)) {
            handle_event(event);
        } else if (const auto answer = world_.dialog.take_answer()) {
            handle_answer(*answer);
        } else if (std::exchange(was_open_, menu_.is_open()) && !menu_.is_open()) {
            draw_again();
            return {Request::What::MenuClosed};
        } else {
            keys_held_before_focus_.look_at_releases();
            show_or_hide_cursor();
            is_used_ = has_pumped_ = false;
            return {Request::What::Frame};
        }
    }
}

// --- Events

// True if the menu must be redrawn before it handles the next event. This applies to mouse buttons, pad
// buttons and keys such as Enter. It doesn't apply to letters and digits, because players may type fast.
static bool is_button(const SDL_Event& event) {
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_KEY_UP: return event.key.key <= SDLK_SPACE || event.key.key >= SDLK_DELETE;
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
        case SDL_EVENT_GAMEPAD_BUTTON_UP:
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
        case SDL_EVENT_MOUSE_BUTTON_UP: return true;
        default: return false;
    }
}

// Gets the next event from SDL. A press may change the menu, so later events must wait until the menu is
// redrawn. Mouse movements and repeats of a held key don't wait, because too many of them would pile up.
bool Menus::poll_event(SDL_Event& event) {
    if (!std::exchange(has_pumped_, true)) SDL_PumpEvents();
    const auto look = [&](SDL_EventAction action) {
        return SDL_PeepEvents(&event, 1, action, SDL_EVENT_FIRST, SDL_EVENT_LAST) == 1;
    };
    const auto goes_on = [&] {
        return event.type == SDL_EVENT_MOUSE_MOTION || (event.type == SDL_EVENT_KEY_DOWN && event.key.repeat);
    };
    return (!is_used_ || (look(SDL_PEEKEVENT) && goes_on())) && look(SDL_GETEVENT);
}

void Menus::handle_event(SDL_Event event) {
    const bool is_key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
    // The menu kit handles only one key or text per frame.
    const bool waits_its_turn = is_key || event.type == SDL_EVENT_TEXT_INPUT;
    frames_left_ = std::max(frames_left_ + (waits_its_turn ? 1 : 0), frames_after_event);
    if (event.type == SDL_EVENT_QUIT) return world_.requests.push_back({Request::What::Quit});
    follow_window(event);
    note_last_device(event);
    follow_sound_devices(event);
    if (is_key) {
        if (keys_held_before_focus_.take(event.key)) return;
        event.key.mod &= static_cast<SDL_Keymod>(~keys_held_before_focus_.modifiers());
    }

    const std::vector<MenuStep> steps = navigation_.steps_of(event);
    const bool is_playing = world_.game && !menu_.is_open();
    if (!steps.empty() && !is_playing) menu_.kit().rest_pointer();
    if ((!is_playing || bar_.is_in_use()) && (!steps.empty() || is_button(event)))
        is_used_ = may_change_rows_ = true;
    if (!menu_.is_open() && bar_.handle_event(event)) return;
    // The controls see every event, so that they always know what is held. In the menu, hotkeys work even if
    // the game uses their keys.
    const std::optional<Hotkey> hotkey = menu_.is_open()
                                             ? world_.controls.handle_event(event, menu_.hotkeys())
                                             : world_.controls.handle_event(event);
    const bool is_device = event.type >= SDL_EVENT_JOYSTICK_AXIS_MOTION && event.type < SDL_EVENT_FINGER_DOWN;
    if (is_away_ && is_device) return;  // the player uses the device in another window
    if (menu_.is_open()) {
        menu_.handle_event(event, steps, hotkey);
    } else if (hotkey) {
        ask_for(*hotkey);
    } else {
        for (const MenuStep step : steps)
            if (!bar_.take_step(step)) world_.requests.push_back({.what = Request::What::Step, .step = step});
    }
}

void Menus::follow_window(const SDL_Event& event) {
    switch (event.type) {
        case SDL_EVENT_WINDOW_MOVED:  // on X11, SDL sends only this event, not WINDOW_DISPLAY_CHANGED
        case SDL_EVENT_WINDOW_DISPLAY_CHANGED: world_.display.follow_window(); break;
        case SDL_EVENT_WINDOW_FOCUS_GAINED:
            ++returns_;
            set_away(false);
            keys_held_before_focus_.window_is_active(event.window.windowID);
            break;
        case SDL_EVENT_WINDOW_FOCUS_LOST: set_away(true); break;
        default: break;
    }
}

void Menus::note_last_device(const SDL_Event& event) {
    switch (event.type) {
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
            if (!is_away_) world_.pad_in_hand = event.gbutton.which;
            break;
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_MOUSE_BUTTON_DOWN: world_.pad_in_hand = 0; break;
        default: break;
    }
}

void Menus::follow_sound_devices(const SDL_Event& event) {
    const bool came = event.type == SDL_EVENT_AUDIO_DEVICE_ADDED;
    if (!world_.sound || (!came && event.type != SDL_EVENT_AUDIO_DEVICE_REMOVED)) return;
    if (event.adevice.recording) return;
    if (came)
        world_.sound->device_added(event.adevice.which);
    else
        world_.sound->device_removed(event.adevice.which);
}

void Menus::set_away(bool away) {
    is_away_ = away;
    if (world_.sound) world_.sound->set_audible(!away || world_.choices.run().sound_in_background);
}

void Menus::ask_for(Hotkey hotkey) {
    using What = Request::What;
    const auto ask = [&](What what) { world_.requests.push_back({what}); };
    switch (hotkey) {
        case Hotkey::Menu: return ask(What::Settings);
        case Hotkey::Pause: return ask(What::Pause);
        case Hotkey::SaveState: return ask(What::SaveState);
        case Hotkey::LoadState: return ask(What::LoadState);
        case Hotkey::Reset: return ask(What::Reset);
        case Hotkey::FullScreen: return ask(What::FullScreen);
        case Hotkey::Card: return ask(What::MoveCard);
        case Hotkey::HideCursor: return ask(What::HideCursor);
        case Hotkey::CloseGame: return ask(What::CloseGame);
        case Hotkey::Quit: return ask(What::Quit);
        case Hotkey::Test:
        case Hotkey::Service: return;  // the cabinet's own buttons
    }
}

// False if the request is for the library or the game.
bool Menus::carry_out(const Request& request) {
    switch (request.what) {
        case Request::What::FullScreen: world_.display.toggle_full_screen(); return true;
        case Request::What::OpenGame:
            world_.dialog.ask_for_game(world_.display.sdl_window(), world_.choices.run().rom_dir);
            return true;
        default: return false;
    }
}

void Menus::handle_answer(const FileDialog::Answer& answer) {
    ++returns_;
    draw_again();
    if (answer.setting.empty()) {
        std::string message;
        if (const auto game = opened_game(answer, world_.games, message))
            world_.requests.push_back(
                {.what = Request::What::PlayGame, .text = game->name, .folder = game->folder});
        if (!message.empty()) say(std::move(message));
    } else if (!answer.error.empty()) {
        std::fprintf(stderr, "ERROR: no folder picker: %s\n", answer.error.c_str());
        if (!menu_.is_open()) say(no_folder_picker);
    } else if (!answer.path.empty()) {
        SettingRows(world_.choices, paths_section()).put(answer.setting, answer.path);
    }
}

// --- Choices

void Menus::take_choices() {
    const Choices& choices = world_.choices;
    choices_taken_ = choices.version();
    // If a press has changed the settings, the next press waits until the page is redrawn.
    is_used_ = std::exchange(may_change_rows_, false);
    world_.display.set_options(choices.run());
    world_.controls.reload();
    world_.hotkeys = Hotkeys::load(choices.settings());
    navigation_.set_bindings(choices.menu(), world_.hotkeys);
    draw_again();
    if (world_.controls.is_cursor_hidden()) bar_.hide();  // the mouse controls the game
}

// Shows or hides the cursor during a game. In full screen, the cursor is visible only together with the bar,
// so that it doesn't cover the picture all the time.
void Menus::show_or_hide_cursor() const {
    if (!controllers_are_wanted() || !world_.game || menu_.is_open() || bar_.is_visible()) return;
    if (world_.controls.is_cursor_hidden() || world_.display.is_full_screen())
        SDL_HideCursor();
    else
        SDL_ShowCursor();
}

// --- What is shown

void Menus::open(std::optional<MenuTab> tab) {
    bar_.hide();
    menu_.open(tab);
    was_open_ = true;
    draw_again();
}

bool Menus::take_redraw() {
    const bool moves = menu_.is_open() ? menu_.needs_frame() : bar_.shows();
    if (moves) frames_left_ = std::max(frames_left_, 1);
    if (frames_left_ == 0) return false;
    --frames_left_;
    return true;
}

void Menus::rest() {
    if (menu_.is_open() && take_redraw()) menu_.show();
    world_.controls.rest();
    // Looks for events every 16 ms. SDL_WaitEventTimeout() would look far more often while a pad is plugged
    // in.
    constexpr uint64_t between_looks = 16'000'000;
    const uint64_t passed = SDL_GetTicksNS() - rested_;
    if (passed < between_looks) SDL_DelayNS(between_looks - passed);
    rested_ = SDL_GetTicksNS();
}

WidgetContext Menus::begin_picture() {
    return menu_.kit().begin_frame(
        {.theme = &menu_theme(world_.choices.menu().theme), .steps = bar_.take_steps()});
}

void Menus::end_picture(WidgetContext& widgets) {
    bar_.draw_in(widgets, {});
    world_.display.show_menu(menu_.kit().end_frame());
}

}  // namespace ivra
