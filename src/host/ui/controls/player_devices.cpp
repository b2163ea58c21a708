/*
 * Draws the choices of devices for one or two players side by side: the keyboard, pad or joystick
 * that a player uses, and the light gun or mouse that aims. The lists are built anew from the
 * edited players on every draw, and a choice is known by its index in the list. device_items,
 * chosen_device and take_device therefore have to agree on one order. A new choice first makes its
 * player the current one, then DeviceSettings turns it into setting changes, which are handed over
 * together.
 */
#include <SDL3/SDL_joystick.h>

#include <algorithm>

#include "host/input/devices/pad_families.h"
#include "host/input/devices/settings.h"
#include "host/ui/controls/page_parts.h"

namespace ivra {

namespace {

// A connection that SDL does not know gives an empty text, so no claim is made about it.
const char* connection_tag(const ListedDevice& device) {
    if (device.connection == SDL_JOYSTICK_CONNECTION_WIRED) return "WIRED";
    return device.connection == SDL_JOYSTICK_CONNECTION_WIRELESS ? "WIRELESS" : "";
}

// The keyboard, then all pads, then all joysticks.
std::vector<ListItem> device_items(const EditedPlayers& players, bool has_mouse) {
    std::vector<ListItem> items = {{.label = keyboard_name(has_mouse),
                                    .detail = has_mouse ? "Keyboard + mouse" : "",
                                    .icon = Icon::WideKeyboard}};
    const auto& pads = players.pads();
    for (size_t i = 0; i < pads.size(); ++i) {
        const std::string family(pad_family_name(pad_family(pads[i].kind)));
        items.push_back({.label = numbered_name(pads, i),
                         .detail = "Controller · " + family,
                         .tag = connection_tag(pads[i]),
                         .tag_pill = true,
                         .icon = Icon::Pad});
    }
    const auto& joysticks = players.joysticks();
    for (size_t i = 0; i < joysticks.size(); ++i) {
        const bool is_wheel = joysticks[i].kind == SDL_JOYSTICK_TYPE_WHEEL;
        // A wheel is of no use in a game without steering. It is shown as disabled rather than
        // left out, because a missing item would shift the indices of the joysticks after it.
        const bool is_useless = is_wheel && !players.has_control(ControlRole::Steer);
        const bool is_flight_stick = joysticks[i].kind == SDL_JOYSTICK_TYPE_FLIGHT_STICK;
        items.push_back({.label = numbered_name(joysticks, i),
                         .detail = is_wheel          ? "Wheel"
                                   : is_flight_stick ? "Flight stick"
                                                     : "Joystick",
                         .tag = is_useless ? "not for this game" : connection_tag(joysticks[i]),
                         .tag_pill = !is_useless,
                         .icon = is_wheel ? Icon::Wheel : Icon::Pad,
                         .disabled = is_useless});
    }
    return items;
}

// Gives the index in the list of device_items. With two pads, the second joystick has the index 1
// + 2 + 1 = 4. If no listed device belongs to the player, the result is 0, the keyboard, so it is
// a valid index even then.
int32_t chosen_device(const EditedPlayers& players, size_t player) {
    const DeviceKind kind = players[player].plays_with;
    if (kind == DeviceKind::Keyboard) return 0;
    const auto& devices = kind == DeviceKind::Pad ? players.pads() : players.joysticks();
    const auto own = std::ranges::find(devices, player, &ListedDevice::player);
    if (own == devices.end()) return 0;
    const size_t before = kind == DeviceKind::Pad ? 0 : players.pads().size();
    return static_cast<int32_t>(1 + before + static_cast<size_t>(own - devices.begin()));
}

void take_device(const InputContext& input, size_t player, size_t item) {
    const EditedPlayers& players = input.players;
    const DeviceSettings settings(input.world.choices.settings(), input.world.edited.game().name);
    std::vector<SettingChange> changes;
    DeviceKind kind = DeviceKind::Keyboard;
    // The reverse of chosen_device. With two pads, items 1 and 2 are pads, and item 3 is joystick
    // 3 - 1 - 2 = 0. Joysticks are tested first, since their items are greater than 0 too.
    if (item > players.pads().size()) {
        kind = DeviceKind::Joystick;
        changes = settings.take_joystick(player, players.joysticks()[item - 1 - players.pads().size()],
                                         players.joysticks());
    } else if (item > 0) {
        kind = DeviceKind::Pad;
        changes = settings.take_pad(player, players.pads()[item - 1], players.pads());
    }
    // Taking a pad or a joystick also gives up the player's light gun. Going back to the keyboard
    // leaves the gun as it is.
    if (kind != DeviceKind::Keyboard) changes.push_back(settings.remove_gun(player));
    // Tells the devices of a running game which kind to expect before the settings change below.
    if (input.world.edited.runs()) input.world.controls.devices().expect_choice(kind);
    changes.push_back(settings.play_with(player, kind));
    input.world.choices.change(changes);
}

// The x coordinates of a player's list of devices. With two players, "P1" or "P2" is drawn between `left` and
// `list`.
struct Column {
    float left, list, right;
};
Column column_of(const WidgetContext& widgets, const InputContext& input, size_t player, float left,
                 float width) {
    if (!input.players.has_two()) return {left, left, left + width};
    // Example at a scale of 1: a width of 410 gives two columns of 200 with a gap of 10, and the
    // second starts at 210. Rounding down keeps the columns equally wide.
    const float gap = widgets.scaled(10), own = std::floor((width - gap) / 2);
    const float start = left + static_cast<float>(player) * (own + gap);
    // The width of "P1" is used for both players, so their lists start at the same distance from
    // their columns.
    return {start, start + text_width("P1") + widgets.scaled(8), start + own};
}

// Draws "P1" or "P2". A click on it shows that player's controls.
void draw_player_number(WidgetContext& widgets, InputContext& input, size_t player, const Box& box) {
    const std::string text = "P" + std::to_string(player + 1);
    const bool has_focus = widgets.focus_item("number", box, 0);
    ImGui::SetCursorScreenPos(box.min);
    // The ids are the same for both players. The caller pushes the player's index as an ImGui id,
    // which keeps the two buttons apart.
    const bool clicked = ImGui::InvisibleButton("player", box.size());
    if (clicked || (has_focus && widgets.focus->press)) input.choose_player(player);
    const float top = box.min.y + (box.size().y - ImGui::GetFontSize()) / 2;
    // The box starts 4 scaled units left of the column, so this inset puts the text exactly at the
    // column's left edge.
    draw_text(window_list(), {box.min.x + widgets.scaled(4), top},
              player == input.player ? widgets.colours.text : widgets.colours.soft_text, text);
}

size_t player_count(const InputContext& input) {
    return input.players.has_two() ? 2 : 1;
}

}  // namespace

float draw_player_devices(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width) {
    const float height = ImGui::GetFontSize() + widgets.scaled(6);
    for (size_t player = 0; player < player_count(input); ++player) {
        const bool has_mouse = input.players[player].has_mouse;
        // Built for each player separately, because the keyboard's name and detail depend on
        // whether that player has the mouse.
        const std::vector<ListItem> items = device_items(input.players, has_mouse);
        const Column column = column_of(widgets, input, player, place.x, width);
        ImGui::PushID(static_cast<int>(player));
        if (input.players.has_two())
            draw_player_number(widgets, input, player,
                               {{column.left - widgets.scaled(4), place.y},
                                {column.list - widgets.scaled(4), place.y + height}});
        // The combo gets this index and changes it when another item is picked. The icon below is
        // read before that, so it belongs to the device in use.
        int32_t chosen = chosen_device(input.players, player);
        const ComboLook look = {
            .icon = items[static_cast<size_t>(chosen)].icon,
            .footnote = has_mouse ? "Each game remembers its own devices. The keyboard and mouse always work."
                                  : "Each game remembers its own devices. The keyboard always works."};
        if (widgets.combo("device", {column.list, place.y}, column.right - column.list, items, chosen,
                          look)) {
            input.choose_player(player);
            take_device(input, player, static_cast<size_t>(chosen));
        }
        ImGui::PopID();
    }
    // Two players share one row, so the height does not depend on their number.
    return place.y + height;
}

float draw_light_guns(WidgetContext& widgets, InputContext& input, const ImVec2& place, float width) {
    const std::vector<ListedGun>& guns = input.players.guns();
    // This is also true when there are no guns at all, and the footnote then gives the general
    // rule instead of the advice on access.
    const bool are_readable =
        std::ranges::all_of(guns, [](const ListedGun& gun) { return gun.device.mouse.is_readable; });
    const std::string footnote =
        are_readable
            ? "Each light gun, or each mouse read separately, aims for one player only."
            : std::string("To let Ivra read a light gun or a mouse by itself, ") + how_to_read_guns + ".";
    for (size_t player = 0; player < player_count(input); ++player) {
        if (!input.players.has_control(ControlRole::GunX, player)) continue;
        std::vector<ListItem> items = {
            {.label = "No light gun", .detail = player == 0 ? "the mouse aims" : "keys or a stick aim"}};
        int32_t chosen = 0;
        for (const ListedGun& gun : guns) {
            // Must come before the gun is added: the size of the list is then the index that the
            // gun is about to get. The first gun gets 1, because item 0 means no gun.
            if (gun.player == player) chosen = static_cast<int32_t>(items.size());
            items.push_back({.label = gun.label,
                             .detail = gun.device.mouse.is_absolute ? "light gun" : "mouse",
                             .tag = !gun.device.present             ? "UNPLUGGED"
                                    : !gun.device.mouse.is_readable ? "NO ACCESS"
                                                                    : "",
                             .tag_pill = true});
        }
        const Column column = column_of(widgets, input, player, place.x, width);
        ImGui::PushID(static_cast<int>(player));
        const bool is_new = widgets.combo("gun", {column.list, place.y}, column.right - column.list, items,
                                          chosen, {.footnote = footnote});
        // Comes before the early continue, so that each pushed id is popped on both ways out of
        // the pass.
        ImGui::PopID();
        if (!is_new) continue;
        input.choose_player(player);
        const DeviceSettings settings(input.world.choices.settings(), input.world.edited.game().name);
        // Item 0 removes the gun. Otherwise the index is one more than the position in guns, so
        // item 1 takes guns[0].
        if (chosen == 0)
            input.world.choices.change({settings.remove_gun(player)});
        else
            input.world.choices.change(settings.take_gun(player, guns[static_cast<size_t>(chosen) - 1]));
    }
    return place.y + ImGui::GetFontSize() + widgets.scaled(6);
}

}  // namespace ivra
