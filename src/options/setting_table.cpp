#include "options/setting_table.h"

#include <algorithm>
#include <cstdio>
#include <type_traits>
#include <utility>

#include "base/folders.h"
#include "options/controls.h"
#include "options/hotkeys.h"
#include "options/setting_values.h"

namespace ivra {

namespace {

template <class Record, class Field>
SettingValue choice(Field Record::*field,
                    std::initializer_list<std::pair<std::string_view, std::type_identity_t<Field>>> names) {
    std::string told;
    for (const auto& [name, meaning] : names) {
        if (!told.empty()) told += name == std::prev(names.end())->first ? " or " : ", ";
        told.append("`").append(name).append("`");
    }
    const auto read = [field, names = std::vector(names)](SettingRecords& records, std::string_view text) {
        const auto named = [&](const auto& choice) { return choice.first == text; };
        const auto chosen = std::ranges::find_if(names, named);
        if (chosen == names.end()) return false;
        records.get<Record>().*field = chosen->second;
        return true;
    };
    return {told, read};
}

template <class Record>
SettingValue on_off(bool Record::*field) {
    return choice(field, {{"on", true}, {"off", false}});
}

// The field takes what the parser makes of the text.
template <class Record, class Field, class Parse>
SettingValue parsed(std::string told, Field Record::*field, Parse parse) {
    const auto read = [field, parse](SettingRecords& records, std::string_view text) {
        auto value = parse(text);
        if (value) records.get<Record>().*field = std::move(*value);
        return value.has_value();
    };
    return {std::move(told), read};
}

template <class Record>
SettingValue whole_number(int32_t Record::*field, int32_t low, int32_t high) {
    return parsed(std::to_string(low) + " to " + std::to_string(high), field,
                  [=](std::string_view text) { return parse_whole_number(text, low, high); });
}

template <class Record>
SettingValue some_text(std::string told, std::string Record::*field) {
    return parsed(std::move(told), field, [](std::string_view text) {
        return text.empty() ? std::nullopt : std::optional<std::string>(text);
    });
}

// The reader is another part's.
SettingValue elsewhere(std::string told) {
    return {std::move(told), {}};
}

// What the command line gave stays, but a wrong value is told all the same.
SettingValue unless(bool RunOptions::*given, SettingValue value) {
    const auto read = [given, read = std::move(value.read)](SettingRecords& records, std::string_view text) {
        if (!(records.run.*given)) return read(records, text);
        SettingRecords passed_over;
        return read(passed_over, text);
    };
    return {std::move(value.told), read};
}

// For a game without the part that the setting belongs to.
SettingValue only_if(bool has_part, SettingValue value) {
    if (!has_part) value.read = [](SettingRecords&, std::string_view) { return false; };
    return value;
}

bool read_window(SettingRecords& records, std::string_view text) {
    DisplayOptions& display = records.run.display;
    if (const auto scale = parse_whole_number(text, 1, 6)) {
        display.window_scale = *scale;
        display.window_width = display.window_height = 0;
        return true;
    }
    const size_t cross = text.find('x');
    if (cross == text.npos) return false;
    const auto width = parse_whole_number(text.substr(0, cross), 320, 16384);
    const auto height = parse_whole_number(text.substr(cross + 1), 240, 16384);
    if (!width || !height) return false;
    display.window_width = static_cast<uint32_t>(*width);
    display.window_height = static_cast<uint32_t>(*height);
    return true;
}

std::optional<std::string> parse_filter(std::string_view text) {
    if (text.empty()) return {};
    return text == "none" ? "" : std::string(text);
}

std::optional<std::vector<std::string>> parse_systems(std::string_view text) {
    std::vector<std::string> systems(1);
    for (const char c : text) {
        if (c == ',')
            systems.emplace_back();
        else if (c != ' ')
            systems.back() += c;
    }
    std::erase(systems, "");
    return systems;
}

std::optional<std::string> parse_next_cabinet(std::string_view text) {
    return parse_host_port(text, standard_link_port) ? std::optional<std::string>(text) : std::nullopt;
}

KnownSection hotkeys_section(uint8_t hotkey_button) {
    KnownSection section{
        "hotkeys",
        "Shortcuts to Ivra itself: up to two keys and a pad button for each, or `none`. `pad:guide+a` is the "
        "button A while the hotkey button is held, `pad:guide` the hotkey button alone.",
        {}};
    for (const auto& [key, standard] : hotkey_defaults(hotkey_button)) {
        const auto hotkey = std::ranges::find(hotkey_table, key, &HotkeyInfo::key);
        if (hotkey == hotkey_table.end()) {
            section.settings.push_back(
                {key, standard, elsewhere("a pad button"), "The pad button that the others are held with"});
        } else {
            section.settings.push_back({key, standard, elsewhere("keys and a pad button"), hotkey->label});
        }
    }
    return section;
}

KnownSection outputs_section() {
    return {"outputs",
            "The lamps and motors of the cabinet, for other programs.",
            {{"network", "off", elsewhere("`on` or `off`"),
              "Sends the cabinet's outputs to programs on this computer, at port 8000"}}};
}

KnownSection menu_section() {
    const SettingValue bindings = elsewhere("keys and pad buttons");
    return {
        "menu",
        "The menu, and what moves about in it.",
        {{"classic", "off", elsewhere("`on` or `off`"), "Shows the controls as a list, not as a picture"},
         {"animations", "on", elsewhere("`on` or `off`"), "Whether the menu moves"},
         {"theme", "granite", elsewhere("`granite`, `vellum`, `amber` or `contrast`"), "The menu's colours"},
         {"up", "key:Up, pad:dpup, pad:-lefty", bindings, "Up"},
         {"down", "key:Down, pad:dpdown, pad:+lefty", bindings, "Down"},
         {"left", "key:Left, pad:dpleft, pad:-leftx", bindings, "Left"},
         {"right", "key:Right, pad:dpright, pad:+leftx", bindings, "Right"},
         {"press", "key:Return, pad:a", bindings, "Takes what is chosen"},
         {"back", "pad:b", bindings, "Back"},
         {"clear", "pad:x", bindings, "Clears a control's bindings"},
         {"default", "pad:y", bindings, "Gives a control its default bindings"},
         {"page_before", "pad:leftshoulder", bindings, "The page before"},
         {"page_after", "pad:rightshoulder", bindings, "The page after"},
         {"game_before", "pad:lefttrigger", bindings, "The game before"},
         {"game_after", "pad:righttrigger", bindings, "The game after"}}};
}

KnownSection gamepads_section() {
    return {
        "gamepads",
        "Every pad. A section `[gamepad.ID]` with a pad's own id holds the same settings for that one alone.",
        {{"dead_zone", "3", elsewhere("0 to 30"), "Percent that a stick moves before it counts"},
         {"trigger_threshold", "3", elsewhere("0 to 50"),
          "Percent that a trigger is pressed before it counts as a button"}}};
}

KnownSection game_controls_section(const Game& game, BindingTexts& texts) {
    KnownSection section{
        "controls." + game.name,
        "What plays each control of the cabinet: keys, pads, mouse buttons and joysticks, parted by commas, "
        "as in `key:Left Ctrl, pad:a, pad:-leftx, mouse:left, joy:button3`. Empty: nothing does.",
        {}};
    SettingPairs defaults = control_defaults(game, texts);
    section.settings.reserve(defaults.size());
    for (auto& [key, bindings] : defaults) {
        section.settings.push_back({std::move(key), std::move(bindings), elsewhere("bindings"), {}});
    }
    return section;
}

bool is_motor(const GameOutput& output) {
    return output.role == OutputRole::Rumble;
}

KnownSection game_outputs_section(const Game& game) {
    KnownSection section{
        "outputs." + game.name,
        "What each motor of the cabinet drives: `gun1` or `gun2` (the motor of a light gun), "
        "`gun1 recoil`, `gun2 recoil` or `none`.",
        {}};
    const auto add = [&](const std::vector<GameOutput>& outputs) {
        for (const GameOutput& output : outputs) {
            const bool is_known = std::ranges::count(section.settings, output.id, &KnownSetting::key) != 0;
            if (is_motor(output) && !is_known)
                section.settings.push_back({output.id, "", elsewhere("a light gun"), {}});
        }
    };
    add(game.outputs);
    for (const GameCabinet& cabinet : game.cabinets) {
        if (cabinet.outputs) add(*cabinet.outputs);
    }
    return section;
}

std::string decibels(double level) {
    std::array<char, 16> text;
    std::snprintf(text.data(), text.size(), "%g", level);
    return text.data();
}

}  // namespace

KnownSection display_section() {
    using Run = RunOptions;
    using Display = DisplayOptions;
    return {
        "display",
        "The picture and its window.",
        {{"scale", "1", unless(&Run::scale_given, whole_number(&Display::scale, 1, 6)),
          "How many times finer than 640 by 480 the 3D is drawn"},
         {"upscale_mode", "raw",
          choice(&Display::upscale_mode,
                 {{"raw", UpscaleMode::Raw}, {"snap", UpscaleMode::Snap}, {"native", UpscaleMode::Native}}),
          "Flat pieces (text, gauges) in a finer picture: drawn like the 3D, with their corners on the "
          "cabinet's pixels, or covering the same pixels as on the cabinet"},
         {"anisotropy", "1", unless(&Run::anisotropy_given, whole_number(&Display::anisotropy, 1, 16)),
          "Sharpens distant textures, such as roads. The cabinet has none"},
         {"window", "1", unless(&Run::window_given, {"1 to 6, or a size such as `1280x720`", read_window}),
          "How many times 640 by 480 the window is, or its size"},
         {"fullscreen", "off", unless(&Run::fullscreen_given, on_off(&Display::fullscreen)),
          "Takes the whole display"},
         {"vsync", "off",
          choice(&Run::vsync, {{"off", Vsync::Off}, {"on", Vsync::On}, {"adaptive", Vsync::Adaptive}}),
          "Whether frames wait for the display. Adaptive: a late one does not"},
         {"bezel", "image",
          choice(&Run::bezel, {{"off", Bezel::Off}, {"blur", Bezel::Blur}, {"image", Bezel::Image}}),
          "What fills the sides of a wide window: nothing, the game's edges blurred, or its bezel from the "
          "artwork folder"},
         {"unthrottled", "off", unless(&Run::unthrottled_given, on_off(&Run::unthrottled)),
          "Runs as fast as the computer can, without sound"},
         {"show_speed", "on", on_off(&Display::show_speed), "Shows frames per second in the window's title"},
         {"filter", "none", parsed("`none` or a filter's name", &Display::filter, parse_filter),
          "Imitates a cabinet's screen"},
         {"api", "opengl", choice(&Display::vulkan, {{"opengl", false}, {"vulkan", true}}),
          "What draws the picture"},
         {"gpu", "",
          parsed("a name", &Display::gpu, [](auto text) { return std::optional(std::string(text)); }),
          "The graphics card that draws, with Vulkan. Empty: the fastest kind"},
         {"gaelco3d_fields", "board",
          choice(&Display::gaelco3d_board_fields, {{"one_picture", false}, {"board", true}}),
          "Gaelco 3D: both fields of the picture as the board keeps them, or one picture of them"},
         {"gaelco3d_edges", "fine", choice(&Display::gaelco3d_wide_edges, {{"fine", false}, {"wide", true}}),
          "Gaelco 3D, in a finer picture: wide edges hide seams between polygons"},
         {"aspect", "4:3",
          choice(&Display::aspect,
                 {{"4:3", Aspect::Standard}, {"16:9", Aspect::Wide}, {"screen", Aspect::Screen}}),
          "Opens the view of some games to the sides; `screen` is the shape of your display"}}};
}

KnownSection sound_section() {
    return {"sound",
            "What you hear of every game.",
            {{"device", "", some_text("a name", &RunOptions::sound_device),
              "The audio device. Without one, the system's choice"},
             {"volume", "100", whole_number(&RunOptions::volume, 0, 100), "Ivra's own volume, in percent"},
             {"background", "on", on_off(&RunOptions::sound_in_background),
              "Whether the sound goes on while another window is active"}}};
}

KnownSection network_section() {
    using Link = NetLinkSettings;
    const auto parse_cabinet = [](std::string_view text) -> std::optional<uint8_t> {
        const auto number = parse_whole_number(text, 1, 8);
        if (text.size() != 1 || !number) return {};
        return static_cast<uint8_t>(*number);
    };
    return {
        "network",
        "Cabinets linked in a ring, each an Ivra on a computer of its own.",
        {{"board", "none",
          choice(&Link::board,
                 {{"none", NetBoardMode::None}, {"loop", NetBoardMode::Loop}, {"ring", NetBoardMode::Ring}}),
          "No link, a cable back to the same cabinet, or a ring"},
         {"port", "13404", parsed("1 to 65535", &Link::port, parse_port),
          "Where the cabinet before this one connects"},
         {"next", "", parsed("`address` or `address:port`", &Link::next, parse_next_cabinet),
          "The next cabinet. Empty: this computer"},
         {"cabinet", "1", parsed("1 to 8", &Link::cabinet, parse_cabinet),
          "This cabinet's place. Cabinet 1 leads the others"}}};
}

KnownSection paths_section() {
    using Run = RunOptions;
    const auto folder = [](std::string Run::*field) { return some_text("a folder", field); };
    return {
        "paths",
        "Where things lie. Write whole paths, such as `/home/me/games`: `~` means nothing here.",
        {{"roms", "", unless(&Run::rom_dir_given, folder(&Run::rom_dir)),
          "The games. Without one, `roms` beside the program"},
         {"bios", "", unless(&Run::bios_dir_given, folder(&Run::bios_dir)),
          "The board programs. Without one, `bios` beside the program"},
         {"saves", env_path("IVRA_SAVES", {}, "saves"), folder(&Run::saves_dir),
          "What the cabinets keep: operator settings, records and cards", true, "`saves` in Ivra's folder"},
         {"states", states_folder(), folder(&Run::states_dir), "Saved states", true,
          "`states` in Ivra's folder"},
         {"artwork", env_path("IVRA_ARTWORK", {}, "artwork"), folder(&Run::artwork_dir),
          "Pictures of the games: titles, logos and bezels", true, "`artwork` in Ivra's folder"},
         {"log", config_dir(), folder(&Run::log_dir), "Ivra's messages since it started", true,
          "Ivra's folder"}}};
}

KnownSection log_section() {
    return {"log",
            "The log file.",
            {{"verbose", "off", unless(&RunOptions::verbose_given, on_off(&RunOptions::verbose)),
              "Tells every access of a board that is out of the ordinary, not only the first"}}};
}

KnownSection library_section() {
    using Library = LibrarySettings;
    return {
        "library",
        "The list of games that Ivra starts with.",
        {{"owned_only", "off", on_off(&Library::owned_only), "Leaves out the games that you do not have"},
         {"variants", "on", on_off(&Library::variants), "Shows the other versions of a game too"},
         {"systems", "", parsed("names, parted by commas", &Library::systems, parse_systems),
          "The boards whose games are shown. Empty: all"},
         {"size", "auto",
          choice(&Library::size,
                 {{"auto", LibrarySize::Auto}, {"large", LibrarySize::Large}, {"huge", LibrarySize::Huge}}),
          "How large the games are shown"}}};
}

KnownSection game_sound_section(const Game& game) {
    const bool has_optional_board = game.option_speakers || game.option_vibration;
    const bool has_woofer_filter = game.woofer || game.mach == "speedup";
    const bool has_volume_dial = game.mach == "smashdrv";
    const auto level = [](bool has_part) {
        return only_if(has_part, parsed("-60 to 12", &GameSound::level_db,
                                        [](auto text) { return parse_decimal(text, -60, 12); }));
    };
    return {"sound." + game.name,
            "The speakers of one game's cabinet.",
            {{"mode", game.option_speakers || game.woofer ? "mix" : "main",
              unless(&RunOptions::sound_mode_given,
                     parsed("`main`, `mix` or `quad`", &RunOptions::sound_mode, parse_sound_mode)),
              "The speakers of the main board, all on two channels, or all on four",
              has_optional_board || game.woofer, "what the cabinet has"},
             {"option_level", decibels(game.option_level), level(!game.woofer),
              "The level of the optional sound board, in dB", has_optional_board, "the cabinet's"},
             {"woofer_level", "0", level(game.woofer), "The level of the woofer, in dB", game.woofer},
             {"woofer_cutoff", "120",
              only_if(has_woofer_filter,
                      choice(&GameSound::woofer_cutoff,
                             {{"80", 80}, {"120", 120}, {"160", 160}, {"200", 200}, {"off", 0}})),
              "The highest tones that the woofer plays, in Hz", has_woofer_filter},
             {"start_volume", "75",
              only_if(has_volume_dial, choice(&GameSound::start_volume,
                                              {{"0", 0}, {"25", 25}, {"50", 50}, {"75", 75}, {"96", 96}})),
              "The volume that the game starts with, in percent", has_volume_dial}}};
}

KnownSection game_players_section(const Game& game) {
    using Player = PlayerSettings;
    const auto has_control = [&](ControlRole role, uint8_t player) {
        return std::ranges::any_of(game.controls, [&](const GameControl& control) {
            return control.role == role && control.player == player;
        });
    };
    const bool has_gun = has_control(ControlRole::GunX, 0);
    const bool has_wheel_force = game.drive_board_first_output != 0 || game.wheel_motor;
    const bool shakes =
        game.option_vibration || has_wheel_force || std::ranges::any_of(game.outputs, is_motor);
    const bool steers = has_control(ControlRole::Steer, 0) || has_control(ControlRole::Steer, 1);
    const bool can_invert = std::ranges::any_of(game.controls, &GameControl::invertible);
    const SettingValue device = elsewhere("the device's id and name");
    const auto kind = [](std::optional<DeviceKind> Player::*field) {
        return choice(field, {{"keyboard", DeviceKind::Keyboard},
                              {"pad", DeviceKind::Pad},
                              {"joystick", DeviceKind::Joystick}});
    };
    return {
        "players." + game.name,
        "Who plays one game with what, and what its cabinet is like.",
        {{"p1", "", device, "The pad of player 1"},
         {"p2", "", device, "The pad of player 2"},
         {"joy1", "", device, "The joystick or wheel of player 1"},
         {"joy2", "", device, "The joystick or wheel of player 2"},
         {"device1", "", kind(&Player::device1), "What player 1 plays with. Empty: what is plugged in"},
         {"device2", "", kind(&Player::device2), "What player 2 plays with. Empty: what is plugged in"},
         {"gun1", "", device, "The light gun of player 1", has_gun},
         {"hide_cursor", "on", elsewhere("`on` or `off`"), "Hides the mouse pointer over the window",
          has_gun},
         {"sinden_border", "off", on_off(&SindenBorder::enabled),
          "A white border, for a light gun that finds the screen by it", has_gun},
         {"sinden_border_style", "game",
          choice(&SindenBorder::window_style, {{"game", false}, {"window", true}}),
          "Whether the border goes round the game's picture or the window", has_gun},
         {"sinden_border_size", "2", whole_number(&SindenBorder::size, 2, 30),
          "The border's width, in pixels", has_gun},
         {"gun2", "", device, "The light gun of player 2", has_control(ControlRole::GunX, 1)},
         {"vibration", "on", on_off(&Player::vibration), "Whether the pad or wheel shakes", shakes},
         {"vibration_force", "100", whole_number(&Player::vibration_force, 0, 200),
          "How hard the pad shakes, in percent", shakes},
         {"wheel_force", "100", whole_number(&Player::wheel_force, 0, 200),
          "How hard the wheel turns back, in percent", has_wheel_force},
         {"wheel_rotation", "0",
          choice(&Player::wheel_rotation,
                 {{"0", 0}, {"270", 270}, {"360", 360}, {"540", 540}, {"900", 900}, {"1080", 1080}}),
          "How far your wheel turns, in degrees. 0: all the way", steers},
         {"keep_calibration", "off", on_off(&Player::keep_calibration),
          "Starts with the ranges of wheel and pedals that the game learned last time", game.learns_range},
         {"invert", "", elsewhere("controls, parted by commas"), "The controls that are turned round",
          can_invert},
         {"cabinet", game.default_cabinet,
          parsed("a cabinet of the game", &Player::cabinet,
                 [](auto text) { return std::optional(std::string(text)); }),
          "Which of its cabinets the game runs in", !game.cabinets.empty(), "the usual one"},
         {"card", "", elsewhere("a card's name"), "The card in hand", !game.card_reader.empty()}}};
}

std::array<KnownSection, 10> common_sections(uint8_t hotkey_button) {
    return {display_section(), sound_section(),   hotkeys_section(hotkey_button),
            outputs_section(), network_section(), paths_section(),
            log_section(),     library_section(), menu_section(),
            gamepads_section()};
}

std::array<KnownSection, 4> game_sections(const Game& game, BindingTexts& texts) {
    return {game_sound_section(game), game_controls_section(game, texts), game_players_section(game),
            game_outputs_section(game)};
}

}  // namespace ivra
