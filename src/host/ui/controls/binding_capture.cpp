#include "host/ui/controls/binding_capture.h"

#include <SDL3/SDL_video.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "host/input/devices/settings.h"
#include "options/hotkeys.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

constexpr uint64_t second = 1'000'000'000;      // ns
constexpr uint64_t time_for_each = 6 * second;  // each movement restarts this countdown
constexpr uint64_t longest_time = 30 * second;  // the maximum, in case an axis never stops moving
constexpr uint64_t time_to_skip = second;
constexpr uint64_t time_to_press_twice = second / 2;
constexpr int half_pushed = 0x3fff;
constexpr int axis_step = 0x1000;              // the smallest movement that counts
constexpr int further_pushed = 2 * axis_step;  // how much further an axis must go if it was already pushed
constexpr float far_moved = 0.2f;              // a fifth of the window

bool is_left_to_hotkeys(const Hotkeys& hotkeys, uint32_t key) {
    for (size_t i = 0; i < hotkey_count; ++i) {
        const auto hotkey = static_cast<Hotkey>(i);
        if (is_cabinet_button(hotkey)) continue;
        for (const HotkeyKey& own : hotkeys[hotkey].keys)
            if (own.key == key && own.modifiers == 0) return true;
    }
    return false;
}

// True if another button of the D-pad is already held, so that the push is slanted.
bool is_slanted_push(const Pad& pad, uint8_t button) {
    constexpr uint8_t directions[] = {SDL_GAMEPAD_BUTTON_DPAD_UP, SDL_GAMEPAD_BUTTON_DPAD_DOWN,
                                      SDL_GAMEPAD_BUTTON_DPAD_LEFT, SDL_GAMEPAD_BUTTON_DPAD_RIGHT};
    return std::ranges::count(directions, button) != 0 && std::ranges::any_of(directions, [&](uint8_t other) {
               return other != button && pad.state().buttons.is_down(other);
           });
}

}  // namespace

// --- The control that is waiting for a binding

void BindingCapture::start_capture(const Places& places, uint64_t now) {
    const bool is_asked_already = asked_ && !places.empty() && places.front() == *asked_;
    if (is_asked_already && asks_for_all()) return skip(now);
    stop();
    if (!is_asked_already && !places.empty()) begin(places, now);
}

void BindingCapture::start_capture_of_all(const Places& places, uint64_t now) {
    stop();
    if (places.empty()) return;
    all_ = places;
    number_ = 0;
    begin({places.front()}, now);
}

void BindingCapture::begin(const Places& places, uint64_t now) {
    players_.look();
    asked_ = places.front();
    next_.assign(places.begin() + 1, places.end());
    owner_ = owner();
    began_ = moved_ = now;
    pointer_.reset();
    last_switch_.reset();
    note_axes();
}

void BindingCapture::stop() {
    asked_.reset();
    next_.clear();
    all_.clear();
    held_press_.reset();
    held_modifier_.reset();
    is_slanted_ = false;
    hotkey_button_alone_ = 0;
    refused_key_ = 0;
    swept_.reset();
}

BindingCapture::Owner BindingCapture::owner() {
    const size_t player = control().player;
    return {game_.game().name, player, players_[player].plays_with};
}

// Called when the current control is bound or skipped.
void BindingCapture::go_on(uint64_t now) {
    asked_.reset();
    pointer_.reset();
    swept_.reset();
    held_modifier_.reset();
    refused_key_ = 0;
    began_ = moved_ = now;
    if (!next_.empty()) {
        asked_ = next_.front();
        next_.pop_front();
    } else if (asks_for_all() && ++number_ < all_.size()) {
        asked_ = all_[number_];
    } else {
        stop();
    }
}

void BindingCapture::skip(uint64_t now) {
    next_.clear();
    go_on(now);
}

void BindingCapture::look(uint64_t now) {
    if (!asked_) return;
    players_.look();
    if (asked_->control >= editor_.table().size() || owner() != owner_) return stop();
    const bool is_still_held =
        last_switch_ && is_pressed(players_.devices(owner_.player), last_switch_->first);
    if (is_still_held) last_switch_->second = now;
    if (!asks_for_all()) return;
    const bool is_held = skip_held(now) >= 1;
    if (is_held) held_press_->has_skipped = true;
    if (is_held || time_left(now) == 0) skip(now);
}

uint64_t BindingCapture::time_left(uint64_t now) const {
    const uint64_t end = std::min(moved_ + time_for_each, began_ + longest_time);
    return end > now ? end - now : 0;
}

double BindingCapture::skip_held(uint64_t now) const {
    if (!held_press_ || held_press_->has_skipped || now < held_press_->since) return 0;
    return std::min(static_cast<double>(now - held_press_->since) / time_to_skip, 1.0);
}

// --- Events

bool BindingCapture::handle_event(const SDL_Event& event) {
    if (!asked_) return is_last_answer_again(event);
    players_.look();
    // A wheel without buttons becomes the player's device only when it first moves.
    if (event.type == SDL_EVENT_JOYSTICK_AXIS_MOTION) owner_.device = players_[owner_.player].plays_with;
    if (asked_->control >= editor_.table().size() || owner() != owner_) {
        stop();
        return false;
    }
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_KEY_UP: return take_key(event.key);
        case SDL_EVENT_MOUSE_MOTION: return take_motion(event.motion);
        case SDL_EVENT_GAMEPAD_AXIS_MOTION:
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
        case SDL_EVENT_GAMEPAD_BUTTON_UP:
        case SDL_EVENT_JOYSTICK_AXIS_MOTION:
        case SDL_EVENT_JOYSTICK_HAT_MOTION:
        case SDL_EVENT_JOYSTICK_BUTTON_DOWN:
        case SDL_EVENT_JOYSTICK_BUTTON_UP: break;
        default: return false;
    }
    if (event.type == SDL_EVENT_GAMEPAD_AXIS_MOTION)
        take_pad_axis(event.gaxis);
    else if (event.type == SDL_EVENT_GAMEPAD_BUTTON_DOWN || event.type == SDL_EVENT_GAMEPAD_BUTTON_UP)
        take_pad_button(event.gbutton);
    else
        take_joystick(event);
    return true;
}

// True if the event is a quick second press of the key or button that was just bound. This press is ignored.
// Otherwise, it could choose a menu item such as "Map all".
bool BindingCapture::is_last_answer_again(const SDL_Event& event) {
    Binding binding;
    if (event.type == SDL_EVENT_KEY_DOWN)
        binding = {.kind = Kind::Key, .number = event.key.key};
    else if (event.type == SDL_EVENT_GAMEPAD_BUTTON_DOWN)
        binding = {.kind = Kind::Pad, .number = event.gbutton.button};
    else
        return false;
    const bool is_again = is_pressed_again(binding, event.common.timestamp);
    if (!is_again) last_switch_.reset();
    return is_again;
}

bool BindingCapture::is_pressed_again(const Binding& binding, uint64_t now) const {
    return last_switch_ && last_switch_->first == binding && now < last_switch_->second + time_to_press_twice;
}

bool BindingCapture::take_key(const SDL_KeyboardEvent& key) {
    const Hotkeys hotkeys = Hotkeys::load(choices_.settings());
    const bool is_new = key.down && !key.repeat, is_hotkey = is_left_to_hotkeys(hotkeys, key.key);
    if (!key.down) release_modifier(key);
    if (!is_new) return true;
    held_modifier_.reset();
    give_time(key.timestamp);
    if (is_hotkey && key.key != SDLK_ESCAPE) {
        const auto hotkey = hotkeys.match({key.key, key.mod});
        if (hotkey == Hotkey::FullScreen || hotkey == Hotkey::Quit) return false;
    }
    if (key.key == SDLK_ESCAPE)
        stop();
    else if (is_hotkey)
        refused_key_ = key.key;
    else if (modifier_of(key.key) != 0)
        held_modifier_ = key;
    else
        take_switch({.kind = Kind::Key, .number = key.key}, key.timestamp);
    return true;
}

// Binds a modifier such as Alt when the player releases it, but not when Alt+Tab switches to another window.
void BindingCapture::release_modifier(const SDL_KeyboardEvent& key) {
    if (!held_modifier_ || held_modifier_->key != key.key) return;
    // SDL also reports a release when the player switches to another window. Such a release has no raw key
    // code, or its `mod` still contains the modifier.
    const bool is_released_here = held_modifier_->raw == key.raw && !(key.mod & modifier_of(key.key));
    held_modifier_.reset();
    if (is_released_here) take_switch({.kind = Kind::Key, .number = key.key}, key.timestamp);
}

// --- The mouse

bool BindingCapture::take_motion(const SDL_MouseMotionEvent& event) {
    const GameControl& wanted = control();
    const bool is_moved =
        wanted.mouse || wanted.role == ControlRole::GunX || wanted.role == ControlRole::GunY;
    if (!wants_whole_axis() || !is_moved || owner_.device != DeviceKind::Keyboard) return false;
    if (!pointer_) pointer_ = {event.x, event.y};
    int width = 0, height = 0;
    SDL_GetWindowSize(SDL_GetWindowFromID(event.windowID), &width, &height);
    float right = std::abs(event.x - pointer_->first) / static_cast<float>(std::max(width, 1));
    float down = std::abs(event.y - pointer_->second) / static_cast<float>(std::max(height, 1));
    // Ignores the axis that was just bound, since the mouse may still be moving along it.
    if (swept_) (*swept_ == 0 ? right : down) = 0;
    if (std::max(right, down) < far_moved) return false;
    const uint32_t axis = right >= down ? 0 : 1;
    bind({.kind = Kind::Mouse, .part = Part::Axis, .number = axis}, event.timestamp);
    if (asked_) swept_ = axis;
    return true;
}

void BindingCapture::take_click(uint8_t button, uint64_t now) {
    if (!asked_ || std::ranges::count(players_[owner_.player].kinds(), Kind::Mouse) == 0) return;
    if (button < SDL_BUTTON_LEFT || button > SDL_BUTTON_X2) return;
    take_switch({.kind = Kind::Mouse, .number = button - 1u}, now);
}

// --- Axes. An axis is bound only when it moves, because a foot may already rest on a pedal.

void BindingCapture::note_axes() {
    axes_.clear();
    taken_pushes_.clear();
    const auto note = [&](SDL_JoystickID device, size_t axis, int push) {
        axes_[{device, axis}] = {push, std::abs(push)};
    };
    const Devices& devices = controls_.devices();
    for (const auto& pad : devices.pads()) {
        const auto& axes = pad->state().axes;
        for (size_t axis = 0; axis < axes.size(); ++axis) note(pad->device().id, axis, axes[axis]);
    }
    for (const auto& joystick : devices.joysticks()) {
        for (size_t axis = 0; axis < joystick->state().axes.size(); ++axis)
            note(joystick->device().id, axis, joystick->push_of(axis));
    }
}

// Returns how the axis has moved. If it was already pushed, for example by a foot that rests on a pedal, the
// player must push it clearly further to bind it.
BindingCapture::Step BindingCapture::follow(SDL_JoystickID device, size_t axis, int push, uint64_t now) {
    auto& [place, smallest_distance] = axes_[{device, axis}];
    const int far = std::abs(push);
    const bool is_push = far > std::max(half_pushed, smallest_distance + further_pushed);
    smallest_distance = is_push ? far : std::min(smallest_distance, far);
    if (!is_push && std::abs(push - place) < axis_step) return Step::None;
    // Every movement gives the player more time. Otherwise, the time could run out during a slow push, and
    // the rest of the push would bind the next control.
    give_time(now);
    place = push;
    return is_push ? Step::Push : Step::Move;
}

// True if this movement binds the control.
bool BindingCapture::is_answer(const Joystick& joystick, size_t axis, uint64_t now) {
    const int push = joystick.push_of(axis);
    const Push way = {joystick.device().id, axis, push < 0};
    const Step step = follow(way.device, axis, push, now);
    const bool is_pushed = step == Step::Push;
    const bool has_one_way = !joystick.rests_in_middle(axis);
    if (taken_pushes_.contains(way) || (has_one_way && taken_pushes_.contains(way.other_way()))) return false;
    if (!joystick.is_steering_axis(axis)) return is_pushed;
    // A short turn is enough for steering, because some wheels need several full turns to reach their end.
    if (control().role == ControlRole::Steer && wants_whole_axis()) return step != Step::None;
    // A wheel is easily turned by accident. So if the game has steering, "Map all" doesn't bind a wheel's
    // turns to pedals or buttons.
    const bool is_centred = control().kind == ControlKind::Analog && !control().is_pedal();
    return is_pushed && (is_centred || !asks_for_all() || !players_.has_control(ControlRole::Steer));
}

bool BindingCapture::wants_whole_axis() {
    return control().kind == ControlKind::Analog && asked_->list == MainList;
}

// Binds an axis. The same push can't bind another control in this capture.
void BindingCapture::take_axis(const Binding& binding, const Push& push, uint64_t now) {
    taken_pushes_.insert(push);
    // The player will now turn the wheel back. Ignore that push, so that it does not bind the next control.
    // After a pedal, don't ignore it, because the next pedal may use the other half of the same axis.
    if (wants_whole_axis() && !control().is_pedal()) taken_pushes_.insert(push.other_way());
    bind(binding, now);
}

// --- Pads

void BindingCapture::take_pad_axis(const SDL_GamepadAxisEvent& event) {
    if (follow(event.which, event.axis, event.value, event.timestamp) != Step::Push) return;
    hotkey_button_alone_ = 0;
    const Push push = {event.which, event.axis, event.value < 0};
    if (taken_pushes_.contains(push)) return;
    const bool is_trigger = event.axis >= SDL_GAMEPAD_AXIS_LEFT_TRIGGER;
    Part part = Part::Axis;
    if (!is_trigger && wants_whole_axis())
        part = control().is_pedal() && event.value < 0 ? Part::InvertedAxis : Part::Axis;
    else if (!is_trigger)
        part = event.value < 0 ? Part::NegativeHalf : Part::PositiveHalf;
    take_axis({.kind = Kind::Pad, .part = part, .number = event.axis}, push, event.timestamp);
}

void BindingCapture::take_hotkey_button(const SDL_GamepadButtonEvent& event) {
    const bool was_alone = std::exchange(hotkey_button_alone_, event.down ? event.which : 0) == event.which;
    if (!event.down && was_alone) stop();
}

void BindingCapture::take_pad_button(const SDL_GamepadButtonEvent& event) {
    const uint8_t hotkey_button = Hotkeys::load(choices_.settings()).pad_button;
    if (event.button == held_button(event.which, hotkey_button)) return take_hotkey_button(event);
    if (event.button == SDL_GAMEPAD_BUTTON_GUIDE) return;  // can only be bound together with another button
    if (event.down) hotkey_button_alone_ = 0;
    const bool is_held_press =
        held_press_ && held_press_->pad == event.which && held_press_->button == event.button;
    Binding binding = {.kind = Kind::Pad, .number = event.button};
    if (!event.down) {
        if (!is_held_press) return;
        const bool has_skipped = std::exchange(held_press_, {})->has_skipped;
        if (!has_skipped) take_switch(binding, event.timestamp);
        return;
    }
    const auto& pads = controls_.devices().pads();
    const auto pad = std::ranges::find(pads, event.which, [](const auto& one) { return one->device().id; });
    if (pad != pads.end() && is_slanted_push(**pad, event.button)) return;
    if (pad != pads.end() && (*pad)->state().buttons.is_down(SDL_GAMEPAD_BUTTON_GUIDE))
        binding.held = SDL_GAMEPAD_BUTTON_GUIDE;
    const BindingList& press = choices_.menu().bindings[static_cast<size_t>(MenuStep::Press)];
    give_time(event.timestamp);
    if (asks_for_all() && std::ranges::count(press, binding) != 0)
        held_press_ = {event.which, event.button, event.timestamp};
    else
        take_switch(binding, event.timestamp);
}

// --- Joysticks

void BindingCapture::take_joystick(const SDL_Event& event) {
    // In all these events, the joystick's ID is at the same offset.
    const SDL_JoystickID id = event.jdevice.which;
    const auto& joysticks = controls_.devices().joysticks();
    const auto found = std::ranges::find(joysticks, id, [](const auto& one) { return one->device().id; });
    if (found == joysticks.end()) return;
    const Joystick* const joystick = found->get();
    Binding binding = {.kind = Kind::Joystick};
    if (joystick != players_[owner_.player].joystick) {
        if (players_.has_two() && joystick == players_[1 - owner_.player].joystick) return;
        binding.joystick = joystick->device().guid;
    }

    switch (event.type) {
        case SDL_EVENT_JOYSTICK_BUTTON_DOWN:
            binding.number = event.jbutton.button;
            return take_switch(binding, event.jbutton.timestamp);
        case SDL_EVENT_JOYSTICK_HAT_MOTION: {
            constexpr std::pair<uint8_t, Part> directions[] = {{SDL_HAT_UP, Part::HatUp},
                                                               {SDL_HAT_RIGHT, Part::HatRight},
                                                               {SDL_HAT_DOWN, Part::HatDown},
                                                               {SDL_HAT_LEFT, Part::HatLeft}};
            binding.number = event.jhat.hat;
            const auto way =
                std::ranges::find(directions, event.jhat.value, &std::pair<uint8_t, Part>::first);
            const bool is_pure = way != std::end(directions);
            const bool was_slanted =
                std::exchange(is_slanted_, !is_pure && event.jhat.value != SDL_HAT_CENTERED);
            if (!is_pure || was_slanted) return;
            binding.part = way->second;
            return take_switch(binding, event.jhat.timestamp);
        }
        case SDL_EVENT_JOYSTICK_AXIS_MOTION: {
            if (!is_answer(*joystick, event.jaxis.axis, event.jaxis.timestamp)) return;
            const int push = joystick->push_of(event.jaxis.axis);
            const bool is_inverted = control().is_pedal() && push < 0;
            binding.number = event.jaxis.axis;
            // While the player uses a pad, a device that looks like pedals only steers if the binding names
            // it.
            if (control().role == ControlRole::Steer && joystick->may_be_pedals() &&
                owner_.device != DeviceKind::Joystick)
                binding.joystick = joystick->device().guid;
            if (wants_whole_axis())
                binding.part = is_inverted ? Part::InvertedAxis : Part::Axis;
            else
                binding.part = push < 0 ? Part::NegativeHalf : Part::PositiveHalf;
            return take_axis(binding, {id, event.jaxis.axis, push < 0}, event.jaxis.timestamp);
        }
        default: return;
    }
}

// --- Bindings

// A key or button moves an analog control in only one direction. So the player is asked for the opposite
// direction next, except for a pedal.
void BindingCapture::take_switch(Binding binding, uint64_t now) {
    const bool is_again = is_pressed_again(binding, now);
    last_switch_ = {binding, now};
    if (is_again) return;
    if (wants_whole_axis() && control().is_pedal()) {
        asked_->list = SecondList;
    } else if (wants_whole_axis()) {
        asked_->list = FirstList;
        next_.push_front({asked_->control, SecondList});
    }
    bind(binding, now);
}

void BindingCapture::bind(const Binding& binding, uint64_t now) {
    const BindingPlace place = *asked_;
    go_on(now);
    if (binding.kind == Kind::Joystick) keep_joystick(binding);
    editor_.bind(place, binding);
}

// Saves which joystick the player has. Some bindings are for "the player's own joystick", and must still mean
// the same joystick after the next start.
void BindingCapture::keep_joystick(const Binding& binding) {
    const ChosenDevices& chosen = players_.settings().devices[owner_.player];
    const auto& joysticks = players_.joysticks();
    const auto own = std::ranges::find(joysticks, owner_.player, &ListedDevice::player);
    const bool is_chosen = !chosen.joystick.empty() || !chosen.joystick_path.empty();
    if (is_chosen || own == joysticks.end()) return;
    // If the binding names another model of joystick, it doesn't depend on the player's own joystick.
    if (!binding.joystick.empty() && binding.joystick != own->device.guid) return;
    // In a driving game, only a wheel is saved. If another joystick were saved, the game would keep using it
    // even after the player plugs in a wheel.
    if (players_.has_control(ControlRole::Steer) && own->kind != SDL_JOYSTICK_TYPE_WHEEL) return;
    choices_.change(
        DeviceSettings(choices_.settings(), owner_.game).take_joystick(owner_.player, *own, joysticks));
}

}  // namespace ivra
