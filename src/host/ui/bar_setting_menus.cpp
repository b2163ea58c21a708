// The menus in the menu bar for settings that are also in the settings window.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/text.h"
#include "host/input/devices/settings.h"
#include "host/ui/bar_menus.h"
#include "host/ui/controls/binding_editor.h"
#include "host/ui/pages/cabinet_sound.h"
#include "host/ui/pages/display_choices.h"
#include "host/ui/pages/hotkey_editor.h"
#include "host/ui/pages/link_choices.h"
#include "host/ui/setting_rows.h"
#include "library/machines.h"

namespace ivra {

namespace {

// Adds a menu item for each choice of the setting. If the current value is not one of these choices, a
// disabled item at the end shows it.
void setting_items(SettingRows& rows, std::string_view key, const Labels& labels, const Labels& values) {
    // `values` may be empty. Then the i-th label stands for the i-th choice of the setting itself,
    // so the labels must be in the order of the choices and there can't be more of them.
    const std::span<const std::string_view> names = labels, given = values;
    const auto& choices = rows.setting(key).value.choices;
    // Kept for the whole loop: if an item is chosen halfway through, the items after it are still
    // compared with the old value, and the tick moves in the next frame.
    const std::string now = rows.value(key);
    bool is_listed = false;
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string_view value = given.empty() ? std::string_view(choices[i]) : given[i];
        is_listed |= value == now;
        // The index is the item's number, so two entries with the same label, such as two equal
        // device names, remain separate items. Choosing the ticked item again writes nothing.
        if (bar_item(fitted_name(names[i]), {.ticked = value == now}, static_cast<int>(i)) && value != now)
            rows.put(key, value);
    }
    // The number -1 can't collide with an index from the loop. This line keeps a value visible
    // that the list lacks, for example a saved audio device that is not among the current names.
    // An empty value adds no item.
    if (!is_listed && !now.empty()) bar_item(fitted_name(now), {.ticked = true, .enabled = false}, -1);
}
// A submenu with an item for each of the setting's choices.
void setting_menu(const BarContext& bar, SettingRows& rows, std::string_view key, std::string_view title,
                  const Labels& labels, const Labels& values = {}, bool enabled = true) {
    // A lock on the setting disables the whole submenu. end_bar_menu() may only be called after
    // begin_bar_menu() has returned true, hence the early return.
    if (!begin_bar_menu(bar, title, enabled && rows.lock(key).empty())) return;
    setting_items(rows, key, labels, values);
    end_bar_menu();
}

// An item that switches a setting on and off.
void setting_item(SettingRows& rows, std::string_view key, std::string_view label, bool enabled = true) {
    // Any value other than "on" counts as off, so choosing the item then writes "on".
    const bool is_on = rows.value(key) == "on";
    if (bar_item(label, {.ticked = is_on, .enabled = enabled && rows.lock(key).empty()}))
        rows.put(key, is_on ? "off" : "on");
}

// A slider below its label. The setting changes while the slider moves, but is saved only when the slider is
// released.
void setting_slider(const BarContext& bar, SettingRows& rows, std::string_view key, const char* label,
                    const char* format) {
    // The setting must have a range, whose ends become the ends of the slider. Unlike
    // setting_item(), this function doesn't look at the setting's lock: the caller has to disable
    // the slider.
    const auto [low, high] = rows.setting(key).value.range.value();
    // The number is read from the setting again in each frame, so try_out() below is what makes a
    // movement last. The text is rounded to a whole number: "49.6" becomes 50, and a text that is
    // not a number becomes 0.
    auto number = static_cast<int>(std::lround(std::strtod(rows.value(key).c_str(), nullptr)));
    ImGui::TextUnformatted(label);
    // All sliders have the same name, "##slider". The label tells ImGui which one is meant when a
    // menu has several, as for a pad's dead zone and trigger threshold.
    ImGui::PushID(label);
    ImGui::SetNextItemWidth(bar.widgets.scaled(150));
    if (ImGui::SliderInt("##slider", &number, low, high, format, ImGuiSliderFlags_AlwaysClamp))
        rows.try_out(key, std::to_string(number));
    // This asks about the item drawn last, so nothing else may be drawn between the slider and
    // this line.
    if (ImGui::IsItemDeactivatedAfterEdit()) bar.world.choices.save();
    ImGui::PopID();
}

}  // namespace

// --- INPUT

namespace {

// Needs a game. Without one, draw_input_menu() disables the player's menu, so this function isn't
// reached.
void draw_devices(const BarContext& bar, size_t player) {
    const Game& game = *bar.world.game;
    const DeviceKind now = bar.world.controls.device_of(player);
    const DeviceSettings settings(bar.world.choices.settings(), game.name);
    // Used for pads and joysticks. The player's light gun is removed, the device is assigned and
    // its kind becomes the one to play with, all in a single call of change().
    const auto take = [&](std::vector<SettingChange> changes, DeviceKind kind) {
        if (bar.world.controls.pointers().has_gun(player)) changes.push_back(settings.remove_gun(player));
        changes.push_back(settings.play_with(player, kind));
        bar.world.controls.devices().expect_choice(kind);
        bar.world.choices.change(changes);
    };
    // The first player's keyboard item always includes the mouse, the second player's only if that
    // player has a gun. Choosing the keyboard doesn't go through take(), so the gun stays with the
    // player.
    const bool has_mouse = player == 0 || bar.world.controls.pointers().has_gun(player);
    if (bar_item(keyboard_name(has_mouse), {.ticked = now == DeviceKind::Keyboard}) &&
        now != DeviceKind::Keyboard)
        bar.world.choices.change({settings.play_with(player, DeviceKind::Keyboard)});

    const Devices& devices = bar.world.controls.devices();
    const std::vector<ListedDevice> pads = listed_pads(devices), joysticks = listed_joysticks(devices);
    constexpr std::string_view useless = "not for this game";
    const bool is_steered = has_control(game, ControlRole::Steer);
    // If a wheel is listed but the game has no steering, the wheel's line also shows the `useless`
    // text. Every name in both lists is then shortened by that width as well, not just the
    // wheel's.
    const bool has_useless =
        !is_steered && std::ranges::count(joysticks, SDL_JOYSTICK_TYPE_WHEEL, &ListedDevice::kind) > 0;
    const float taken = has_useless ? text_width(useless) + ImGui::GetStyle().ItemSpacing.x : 0;
    const auto draw = [&](const std::vector<ListedDevice>& all, DeviceKind kind) {
        const bool is_joystick = kind == DeviceKind::Joystick;
        const std::string note = is_joystick ? " · joystick" : "";
        for (size_t i = 0; i < all.size(); ++i) {
            const bool is_wheel = is_joystick && all[i].kind == SDL_JOYSTICK_TYPE_WHEEL;
            const bool is_useless = is_wheel && !is_steered;
            // Both conditions matter: a pad can belong to this player while the player uses the
            // keyboard. It then has no tick and can be chosen to switch to it.
            const bool is_own = all[i].player == player && now == kind;
            // The note is added after the name is shortened, so it is never cut off. The device's
            // ID serves as the item's number, because SDL gives each connected device its own ID,
            // even if two have the same name or are in different lists.
            if (bar_item(fitted_name(numbered_name(all, i), text_width(note) + taken) + note,
                         {.ticked = is_own, .enabled = !is_useless, .shortcut = is_useless ? useless : ""},
                         static_cast<int>(all[i].device.id)) &&
                !is_own)
                take(is_joystick ? settings.take_joystick(player, all[i], all)
                                 : settings.take_pad(player, all[i], all),
                     kind);
        }
    };
    draw(pads, DeviceKind::Pad);
    draw(joysticks, DeviceKind::Joystick);
    if (pads.empty() && joysticks.empty()) ImGui::TextDisabled("No controller plugged in");

    if (const Pad* const pad = devices.pad(player); pad && now == DeviceKind::Pad) {
        // These settings are found by the pad's GUID, not by the player, so they go with the pad
        // if another player takes it.
        SettingRows tuning(bar.world.choices, pad_section(bar.world.choices, pad->device().guid));
        ImGui::Separator();
        setting_slider(bar, tuning, "dead_zone", "Stick dead zone", "%d %%");
        setting_slider(bar, tuning, "trigger_threshold", "Trigger threshold", "%d %%");
    }
}

void draw_bindings(const BarContext& bar, size_t player) {
    const uint64_t now = SDL_GetTicksNS();
    // Selects the game's own bindings and this player before an edit. It is called only when an
    // item is chosen, because `edited` and `edited_player` belong to the shared world and merely
    // drawing the menu must not change them.
    const auto editor = [&] {
        bar.world.edited.choose(bar.world.edited.own_place());
        bar.world.edited_player = player;
        return BindingEditor(bar.world.edited, bar.world.choices, bar.world.cleared);
    };
    ImGui::Separator();
    if (bar_item("Restore defaults")) editor().set_defaults(player);
    ImGui::PushItemFlag(ImGuiItemFlags_AutoClosePopups, false);  // the menu stays open to show "Undo"
    if (bar_item("Clear all")) editor().clear_all(player, now);
    ImGui::PopItemFlag();
    // Comes after "Clear all", so the undo item can appear in the same frame. The editors here are
    // temporary objects: what links a clearing to an undo in a later frame is kept in the world.
    if (BindingEditor(bar.world.edited, bar.world.choices, bar.world.cleared).can_undo(now) &&
        bar_item("Undo clear all"))
        editor().undo();
}

void draw_light_gun(const BarContext& bar, size_t player) {
    const Game& game = *bar.world.game;
    const DeviceSettings settings(bar.world.choices.settings(), game.name);
    const std::vector<ListedGun> guns = settings.guns(bar.world.controls.pointers().devices());
    const bool has_none = std::ranges::count(guns, player, &ListedGun::player) == 0;
    const char* const none = player == 0 ? "None: the mouse aims" : "None: keys or a stick aim";
    // Like the guns below, this item does nothing if it is already ticked.
    if (bar_item(none, {.ticked = has_none}) && !has_none)
        bar.world.choices.change({settings.remove_gun(player)});
    int number = 0;
    for (const ListedGun& gun : guns) {
        const bool is_own = gun.player == player, is_there = gun.device.present;
        // The notes can add up, as in " · mouse · unplugged". Being unplugged comes before missing
        // access, so only one of these two is shown.
        const std::string note = std::string(gun.device.mouse.is_absolute ? "" : " · mouse") +
                                 (!is_there                       ? " · unplugged"
                                  : !gun.device.mouse.is_readable ? " · no access"
                                                                  : "");
        // An unplugged gun can't be chosen, but the player's own one is not greyed out, so that
        // the current choice remains readable. A gun without access can still be chosen.
        if (bar_item(fitted_name(gun.label, text_width(note)) + note,
                     {.ticked = is_own, .enabled = is_there || is_own}, number++) &&
            !is_own)
            bar.world.choices.change(settings.take_gun(player, gun));
    }
}

}  // namespace

void draw_input_menu(const BarContext& bar) {
    const Game* const game = bar.world.game;
    // Without a game, the loop still runs once and shows a disabled "Player 1" menu. The light gun
    // menus below are left out instead if they don't apply.
    for (size_t player = 0; player < (game && has_second_player(*game) ? 2 : 1); ++player) {
        if (!begin_bar_menu(bar, "Player " + std::to_string(player + 1), game)) continue;
        draw_devices(bar, player);
        draw_bindings(bar, player);
        end_bar_menu();
    }
    for (uint8_t player = 0; player < 2; ++player) {
        if (!game || !has_control(*game, ControlRole::GunX, player)) continue;
        if (!begin_bar_menu(bar, "Light gun " + std::to_string(player + 1))) continue;
        draw_light_gun(bar, player);
        end_bar_menu();
    }

    // These two settings are stored in a section that depends on the game, so there is nothing to
    // show without one.
    if (game) {
        SettingRows players(bar.world.choices, game_players_section(*game));
        if (players.setting("vibration").shown) setting_item(players, "vibration", "Vibration");
        if (players.setting("keep_calibration").shown)
            setting_item(players, "keep_calibration", "Keep calibration (experimental)");
    }
    const bool is_hidden = game && bar.world.controls.is_cursor_hidden();
    // Choosing the item only adds a request to the world's list; the cursor is not changed here.
    if (bar_item(bar, Hotkey::HideCursor, "Hide cursor", {.ticked = is_hidden, .enabled = game != nullptr}))
        bar.ask(Request::What::HideCursor);
    ImGui::Separator();
    if (begin_bar_menu(bar, "Hotkeys")) {
        if (bar_item("Restore defaults")) HotkeyEditor(bar.world.choices).set_defaults();
        end_bar_menu();
    }
    SettingRows outputs(bar.world.choices, outputs_section());
    setting_item(outputs, "network", "Send outputs");
}

// --- DISPLAY

// The tick shows the window's real size, not the setting. F11 or dragging an edge can change the size without
// changing the setting.
static void draw_window_sizes(const BarContext& bar, SettingRows& rows) {
    Display& display = bar.world.display;
    if (!begin_bar_menu(bar, "Window size", rows.lock("window").empty() && !display.is_full_screen())) return;
    bool is_listed = false;
    for (uint32_t times = 1; times <= 4; ++times) {
        const WindowSize size = {screen_width * times, screen_height * times};
        // A maximised window matches none of the four sizes, even if its wanted size equals one.
        // The custom item is then ticked, and each of the sizes can be chosen.
        const bool is_now = !display.is_maximised() && display.wanted_size() == size;
        is_listed |= is_now;
        // Two separate steps: the setting stores only the factor, such as "2", while the window
        // gets the resulting width and height. The tick follows the window, so it would not move
        // if only the setting were changed.
        if (bar_item(format_text("%u × %u", size.width, size.height), {.ticked = is_now}) && !is_now) {
            rows.put("window", std::to_string(times));
            display.set_windowed_size(size);
        }
    }
    if (!is_listed) bar_item("Custom (in Settings)", {.ticked = true, .enabled = false});
    end_bar_menu();
}

static void draw_picture_menus(const BarContext& bar, SettingRows& rows) {
    const Game* const game = bar.world.game;
    // Adds a note to a title, as in "Bezel (note)", or returns the title unchanged if there is
    // none.
    const auto noted = [&](std::string title, std::string_view key) {
        const std::string_view note = widescreen_note(bar.world, key);
        return note.empty() ? title : title + " (" + std::string(note) + ")";
    };
    setting_menu(bar, rows, "scale", "Internal resolution", scale_labels, scales);
    setting_menu(bar, rows, "upscale_mode", noted("Upscaling mode", "upscale_mode"), upscale_mode_labels);
    setting_menu(bar, rows, "anisotropy", "Anisotropic filtering", anisotropy_labels, anisotropies);
    if (game && machine_traits(game->mach).picture == PictureKind::Gaelco3d) {
        setting_menu(bar, rows, "gaelco3d_fields", "Interlaced picture", gaelco3d_field_labels);
        setting_menu(bar, rows, "gaelco3d_edges", "Polygon edges", gaelco3d_edge_labels);
    }
    if (game && game->widescreen) setting_menu(bar, rows, "aspect", "Widescreen (hack)", aspect_labels);
    // This looks at the options that the game was started with, not at the present setting,
    // because a change of the speed limit applies only from the next launch.
    const bool is_unlimited = bar.world.started_with && bar.world.started_with->unthrottled;
    setting_menu(bar, rows, "vsync", "Vertical sync", vsync_labels, {}, !is_unlimited);
    ImGui::Separator();
    setting_menu(bar, rows, "bezel", noted("Bezel", "bezel"), bezel_labels);
    // Both lists are filled from the same table in one loop, so that a label and its filter have
    // the same index, as setting_items() requires.
    std::vector<std::string_view> screens, filters;
    for (const CrtScreen& screen : crt_screens) {
        screens.push_back(screen.label);
        filters.push_back(screen.filter);
    }
    setting_menu(bar, rows, "filter", noted("CRT screen", "filter"), screens, filters);
}

void draw_display_menu(const BarContext& bar) {
    SettingRows rows(bar.world.choices, display_section());
    const Display& display = bar.world.display;
    if (bar_item(bar, Hotkey::FullScreen, "Full screen", {.ticked = display.is_full_screen()}))
        bar.ask(Request::What::FullScreen);
    draw_window_sizes(bar, rows);
    ImGui::Separator();
    setting_menu(bar, rows, "api", "Graphics API (when Ivra starts again)", api_labels);
    // A choice is offered only with Vulkan and at least two cards. Two cards give three items, as
    // "Automatic" comes first.
    const bool has_cards = bar.world.choices.run().display.vulkan && bar.world.graphics_cards().size() > 1;
    if (has_cards) {
        std::vector<std::string_view> labels = {"Automatic"}, values = {""};
        labels.insert(labels.end(), bar.world.graphics_cards().begin(), bar.world.graphics_cards().end());
        values.insert(values.end(), bar.world.graphics_cards().begin(), bar.world.graphics_cards().end());
        setting_menu(bar, rows, "gpu", "Graphics card (when Ivra starts again)", labels, values);
    }
    draw_picture_menus(bar, rows);
    setting_menu(bar, rows, "unthrottled", "Speed limit (next launch)", speed_limit_labels);
    setting_item(rows, "show_speed", "Show FPS");
    ImGui::Separator();
    std::vector<std::string_view> themes;
    for (const MenuTheme& theme : menu_themes()) themes.push_back(theme.label);
    // The theme is in another section than the display settings, so it needs its own rows.
    SettingRows menu(bar.world.choices, menu_section());
    setting_menu(bar, menu, "theme", "Menu theme", themes);
    ImGui::Separator();
    // A newly chosen card is used only after a restart, so the name here can differ from the
    // ticked one. "In use" makes that clear when there is a choice.
    const std::string card = (has_cards ? "In use: " : "Graphics card: ") + display.card_name();
    // Only the end of a long name is cut, so the card's model stays readable.
    ImGui::TextUnformatted(ellipsize_text(card, bar_text_room()).c_str());
}

// --- AUDIO

static void draw_cabinet_sound(const BarContext& bar, const Game& game) {
    const CabinetSound sound = cabinet_sound(bar.world, game, true);
    // The order matters: a game without sound modes gets no submenu at all, and no menu is begun
    // that would have to be ended.
    if (!sound.has_modes || !begin_bar_menu(bar, fitted_name(game.title))) return;
    if (!game.cabinet_woofer) {
        ImGui::PushTextWrapPos(ImGui::GetCursorPosX() + bar_text_room());
        ImGui::TextUnformatted("This cabinet has no woofer: only its two speakers are heard.");
        ImGui::PopTextWrapPos();
        return end_bar_menu();
    }
    SettingRows rows(bar.world.choices, game_sound_section(game));
    // Must be in the same order as the choices of the "mode" setting, because the index selects
    // the value to save: "Quad" has index 2 and saves choices[2].
    constexpr std::pair<const char*, SoundMode> modes[] = {
        {"Main", SoundMode::Main}, {"Both", SoundMode::Mix}, {"Quad", SoundMode::Quad}};
    for (size_t i = 0; i < std::size(modes); ++i) {
        const auto& [label, mode] = modes[i];
        const bool is_now = sound.mode == mode;
        if (!bar_item(label, {.ticked = is_now, .enabled = sound.lock.empty()}) || is_now) continue;
        rows.put("mode", rows.setting("mode").value.choices[i]);
        // `sound` was read before the change, so the state is read again to find out whether the
        // new mode has to wait for a reset.
        if (cabinet_sound(bar.world, game, true).waits_for_reset)
            bar.notice = "Reset the game to apply the sound mode";
    }
    if (sound.waits_for_reset) ImGui::TextUnformatted(reset_to_apply.data());
    ImGui::Separator();
    ImGui::BeginDisabled(sound.mode != SoundMode::Mix);
    // The limit of 0.5 matches the rounding in setting_slider(): 0.5 is shown as "+1 dB", but 0.4
    // as "0 dB" without a plus. Negative numbers bring their own sign.
    const bool is_raised = std::strtod(rows.value(sound.level_setting).c_str(), nullptr) >= 0.5;
    setting_slider(bar, rows, sound.level_setting, std::string(sound.level_label).c_str(),
                   is_raised ? "+%d dB" : "%d dB");
    ImGui::EndDisabled();
    end_bar_menu();
}

void draw_audio_menu(const BarContext& bar) {
    SettingRows rows(bar.world.choices, sound_section());
    const bool has_sound = sound_lock(bar.world).empty();
    // setting_slider() has no parameter for disabling it, so the volume is disabled from outside.
    // The items below take `has_sound` directly.
    ImGui::BeginDisabled(!has_sound);
    setting_slider(bar, rows, "volume", "Volume", "%d %%");
    ImGui::EndDisabled();
    setting_item(rows, "background", "Sound in the background", has_sound);
    ImGui::Separator();
    // Written out instead of using setting_menu(), so that the device names are only fetched while
    // the submenu is open.
    if (begin_bar_menu(bar, "Device", has_sound)) {
        const std::vector<std::string> devices = audio_device_names();
        // The labels and values are views into `devices`, which must therefore exist until
        // setting_items() has returned.
        std::vector<std::string_view> labels = {"System default"}, values = {""};
        labels.insert(labels.end(), devices.begin(), devices.end());
        values.insert(values.end(), devices.begin(), devices.end());
        setting_items(rows, "device", labels, values);
        end_bar_menu();
    }
    if (bar.world.game) draw_cabinet_sound(bar, *bar.world.game);
}

// --- LINK

void draw_link_menu(const BarContext& bar) {
    SettingRows rows(bar.world.choices, network_section());
    // If the environment variable is set, even to an empty text, the link settings can't be
    // changed in this menu. The last line then names the variable as the reason.
    const bool is_ours = !std::getenv("IVRA_NETBD"), is_on = rows.value("board") == "ring";
    if (bar_item("Link cabinets", {.ticked = is_on, .enabled = is_ours}))
        rows.put("board", is_on ? "none" : "ring");
    setting_menu(bar, rows, "cabinet", "This cabinet", cabinet_labels, cabinet_numbers, is_on && is_ours);
    // The ports are both labels and values. A port outside this list appears as a disabled item at
    // the end.
    setting_menu(bar, rows, "port", "Port", usual_ports, usual_ports, is_on && is_ours);
    ImGui::Separator();
    const std::string& next = rows.value("next");
    ImGui::TextUnformatted(
        fitted_name("Next cabinet: " + (next.empty() ? "none (set it in Settings)" : next)).c_str());
    const Game* const game = bar.world.game;
    // The first case that fits wins. A game counts as playing alone only if its machine has no
    // network board and the game itself has no linked cabinets either.
    ImGui::TextUnformatted(!is_ours ? "Set by IVRA_NETBD"
                           : game && !machine_traits(game->mach).has_network_board && game->link_cabinets == 0
                               ? "Applies to the games that link: this one plays alone"
                               : "Applies when a game starts");
}

}  // namespace ivra
