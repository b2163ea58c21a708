/*
 * Builds the tables of settings: a KnownSection for each section, with a row for each setting that
 * joins its key, help text and default with the functions that read and write its value. Helpers
 * such as choice() and parsed() make a SettingValue from a pointer to a record's field, and
 * wrappers such as by_default(), unless() and of_player() then change its default or its
 * functions. The functions hold field pointers but no record, so one table works with whatever
 * SettingRecords the caller passes. A read function that returns false has left the records as
 * they were. At the end, common_sections() and game_sections() put the sections in their order.
 */
#include "options/setting_table.h"

#include <algorithm>
#include <type_traits>
#include <utility>

#include "base/folders.h"
#include "base/text.h"
#include "library/machines.h"
#include "options/bound_controls.h"
#include "options/hotkeys.h"
#include "options/setting_values.h"

namespace ivra {

namespace {

// The field's initial value, which is usually the setting's default.
template <class Record, class Field>
Field first_value(Field Record::*field) {
    // This reads the field from a new record, so a default is written down once, in the record's
    // struct. Each record type needs a default constructor for this.
    return Record().*field;
}
template <class Value>
std::string text_of(const Value& value) {
    // Each type compiles just its own branch. A uint8_t, such as the cabinet's number, becomes an
    // int in to_string() and gives "1", not a character. With %g, the level -3.5 gives "-3.5" and
    // 0 gives "0". A type without a branch gives an empty text.
    if constexpr (std::is_same_v<Value, std::string>) return value;
    if constexpr (std::is_integral_v<Value>) return std::to_string(value);
    if constexpr (std::is_floating_point_v<Value>) return format_text("%g", value);
    if constexpr (std::is_same_v<Value, std::optional<std::string>>) return value.value_or("");
    return {};
}
std::string text_of(const std::vector<std::string>& list) {
    std::string text;
    // parse_systems() drops the spaces again, so a list that is written this way reads back as the
    // same list.
    for (const std::string& name : list) text += (text.empty() ? "" : ", ") + name;
    return text;
}

// Makes a setting that accepts a fixed set of names, each with a value for the field. The list
// does not take part in deducing Field, which comes from the field pointer alone. This is why a
// row can give 80 for a field of type double.
template <class Record, class Field>
SettingValue choice(Field Record::*field,
                    std::initializer_list<std::pair<std::string_view, std::type_identity_t<Field>>> names) {
    SettingValue value;
    for (const auto& [name, meaning] : names) {
        // Three names become "raw, snap or native", each in backquotes. The last one is found by
        // comparing names, so the names must differ.
        if (!value.accepted.empty()) value.accepted += name == std::prev(names.end())->first ? " or " : ", ";
        value.accepted.append("`").append(name).append("`");
        // The default is the name whose value the field has at first. If no name fits, as for an
        // empty optional, the default stays empty.
        if (meaning == first_value(field)) value.standard = name;
        value.choices.emplace_back(name);
    }
    // The list's array is gone once choice() returns, so the functions keep copies of the pairs.
    // The copied names still point to the caller's text, which must therefore outlive the table,
    // as string literals do.
    value.read = [field, names = std::vector(names)](SettingRecords& records, std::string_view text) {
        // The text must match exactly: "On" is refused where "on" is valid.
        const auto named = [&](const auto& choice) { return choice.first == text; };
        const auto chosen = std::ranges::find_if(names, named);
        if (chosen == names.end()) return false;
        records.get<Record>().*field = chosen->second;
        return true;
    };
    value.write = [field, names = std::vector(names)](SettingRecords& records) {
        const auto is_held = [&](const auto& choice) {
            return records.get<Record>().*field == choice.second;
        };
        const auto held = std::ranges::find_if(names, is_held);
        // A value without a name gives an empty text. This happens, for example, for a player's
        // kind of device while none is chosen.
        return held == names.end() ? std::string() : std::string(held->first);
    };
    return value;
}

template <class Record, class Field>
SettingValue on_off(Field Record::*field) {
    SettingValue value = choice(field, {{"off", false}, {"on", true}});
    // choice() would list "off" first. This replaces just the description: the choices themselves
    // stay in the order off, on.
    value.accepted = "`on` or `off`";
    return value;
}

// `parse` turns the setting's text into the field's value.
template <class Record, class Field, class Parse>
SettingValue parsed(std::string told, Field Record::*field, Parse parse) {
    // The parser returns an optional. The field changes if there is a value, so after a wrong line
    // it keeps what an earlier line or the default gave it.
    const auto read = [field, parse](SettingRecords& records, std::string_view text) {
        auto value = parse(text);
        if (value) records.get<Record>().*field = std::move(*value);
        return value.has_value();
    };
    const auto write = [field](SettingRecords& records) { return text_of(records.get<Record>().*field); };
    return {std::move(told), text_of(first_value(field)), read, write};
}

SettingValue in_range(int32_t low, int32_t high, SettingValue value) {
    // This replaces the description, so callers pass an empty one. It checks nothing itself: the
    // value's parser must refuse numbers outside the same limits, both of which are valid values.
    value.accepted = std::to_string(low) + " to " + std::to_string(high);
    value.range = {low, high};
    return value;
}

template <class Record>
SettingValue whole_number(int32_t Record::*field, int32_t low, int32_t high) {
    const auto parse = [=](std::string_view text) { return parse_whole_number(text, low, high); };
    return in_range(low, high, parsed({}, field, parse));
}

template <class Record>
SettingValue some_text(std::string told, std::string Record::*field) {
    // An empty text is refused, so a line without a value leaves the field as it was. For settings
    // where an empty text is a choice of its own, such as the graphics card, use parsed() with a
    // parser that accepts it.
    return parsed(std::move(told), field, [](std::string_view text) {
        return text.empty() ? std::nullopt : std::optional<std::string>(text);
    });
}

// A setting that is read by other code, not through this table.
SettingValue elsewhere(std::string told, std::string standard) {
    // The read function stays empty, and read_line() then accepts any text. Code that calls the
    // read function without testing it, like the loop over the defaults in menu_settings(), cannot
    // handle such a setting.
    return {std::move(told), std::move(standard), {}};
}

// Makes `standard` the setting's default. Without this, the default is the field's initial value.
SettingValue by_default(std::string standard, SettingValue value) {
    // This changes the text alone, not the field in the record. A caller that needs this default
    // in its record must first pass the text to the read function, as game_sound_settings() and
    // menu_settings() do.
    value.standard = std::move(standard);
    return value;
}

// If the command-line option was given, the setting is ignored, but a wrong value is still logged.
SettingValue unless(char option, bool RunOptions::*given, SettingValue value) {
    value.option = option;
    value.given = given;
    // The flag is tested when a line is read, because it belongs to the run and not to the table.
    // For this to work, the caller must create its SettingRecords from the command line's options,
    // as with_settings() does.
    value.read = [given, read = std::move(value.read)](SettingRecords& records, std::string_view text) {
        if (!(records.run.*given)) return read(records, text);
        // The value goes into a temporary record that is then dropped, and the result still tells
        // whether the text was valid.
        SettingRecords passed_over;
        return read(passed_over, text);
    };
    return value;
}

// A setting for the devices of a single player.
SettingValue of_player(size_t player, SettingValue value) {
    // The wrapped function writes to the shared ChosenDevices in the records. The player's devices
    // are therefore swapped in before the call and swapped back after it, even if the text is
    // refused. What earlier lines set for this player is kept: a line p1_path after p1 adds the
    // path and leaves the pad's id alone. The player is 0 or 1, an index into the two devices.
    value.read = [player, read = std::move(value.read)](SettingRecords& records, std::string_view text) {
        ChosenDevices& own = records.player.devices[player];
        std::swap(records.devices, own);
        const bool is_right = read(records, text);
        std::swap(records.devices, own);
        return is_right;
    };
    value.write = [player, write = std::move(value.write)](SettingRecords& records) {
        // A copy is enough, because the wrapped function does not change the devices. The shared
        // devices in the records are this player's afterwards.
        records.devices = records.player.devices[player];
        return write(records);
    };
    return value;
}

// For settings that need a part of the cabinet, such as a woofer. If the game's cabinet does not have this
// part, every value is invalid.
SettingValue only_if(bool has_part, SettingValue value) {
    value.is_used = has_part;
    // This replaces the whole read function, so the wrappers inside have no effect on reading any
    // more. The field then keeps the value it has, whatever the player writes.
    if (!has_part) value.read = [](SettingRecords&, std::string_view) { return false; };
    return value;
}

// The part of a cabinet that a setting belongs to. If the game lacks the part, Ivra does not write the
// setting into the player's file.
struct Part {
    // A row without a Part belongs to every game: it is shown, and the document adds no remark
    // about it.
    bool is_there = true;
    std::string_view name = {};
};
// For settings that are still read if the player writes them, but that are not written into the
// player's file. The empty name means that the document mentions no part of the cabinet.
constexpr Part unlisted = {false};

// A row of the table. This is a function so that the compiler reports missing arguments.
KnownSetting row(std::string key, SettingValue value, std::string_view help, const Part& part = {},
                 std::string_view described_default = {}) {
    return {std::move(key), std::move(value), help, part.is_there, part.name, described_default};
}

bool read_window(SettingRecords& records, std::string_view text) {
    DisplayOptions& display = records.run.display;
    // A single number is tried first. The text "2" sets the scale to 2, and "1280x720" fails here
    // and is split at the x.
    if (const auto scale = parse_whole_number(text, 1, 6)) {
        display.window_scale = *scale;
        // An earlier line may have set a size, which would take precedence over the scale.
        // Clearing it lets the last valid line win.
        display.window_width = display.window_height = 0;
        return true;
    }
    const size_t cross = text.find('x');
    if (cross == text.npos) return false;
    const auto width = parse_whole_number(text.substr(0, cross), 320, 16384);
    const auto height = parse_whole_number(text.substr(cross + 1), 240, 16384);
    // Both numbers are checked before either is stored, so a half-valid text such as "1280x"
    // changes nothing. The scale keeps its value, because a width other than 0 overrides it.
    if (!width || !height) return false;
    display.window_width = static_cast<uint32_t>(*width);
    display.window_height = static_cast<uint32_t>(*height);
    return true;
}

std::string write_window(SettingRecords& records) {
    const DisplayOptions& display = records.run.display;
    // The size is tested first, for the same reason as in read_window(): the scale may still hold
    // an older value. If both are 0, the text is empty, which is also the setting's default.
    if (display.window_width != 0) return format_text("%ux%u", display.window_width, display.window_height);
    return display.window_scale != 0 ? std::to_string(display.window_scale) : "";
}

std::optional<std::string> parse_filter(std::string_view text) {
    // In the record, an empty filter means none, but the player has to write "none". An empty text
    // is refused. The table therefore names the default "none" itself, because text_of() would
    // give the empty text.
    if (text.empty()) return {};
    return text == "none" ? "" : std::string(text);
}

std::optional<std::vector<std::string>> parse_systems(std::string_view text) {
    // The list starts with one empty name, so that back() is valid for the first letter. Spaces
    // are dropped wherever they are, even inside a name. For "a, ,b", the names are "a", "" and
    // "b", and the empty one is then removed. No text is refused, and an empty one gives an empty
    // list, which means all systems.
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
    // The parsed address and port serve just as a check. The setting keeps the player's text as it
    // is, so it is written back unchanged.
    return parse_host_port(text, standard_link_port) ? std::optional<std::string>(text) : std::nullopt;
}

std::string held_button_names() {
    std::string names;
    for (const uint8_t button : Hotkeys::held_buttons) {
        // The last button is recognized by its number, so each button may appear once in the list.
        // back() is called inside the loop, where the list cannot be empty.
        const bool is_last = button == Hotkeys::held_buttons.back();
        names += (names.empty() ? "`" : is_last ? " or `" : ", `") + pad_button_name(button) + "`";
    }
    return names;
}

KnownSection hotkeys_section(uint8_t hotkey_button) {
    KnownSection section{
        "hotkeys",
        "Shortcuts for Ivra itself: up to two keys and a pad button for each, or `none`. `pad:guide+a` is "
        "the button A while the hotkey button is held, and `pad:guide` the hotkey button alone.",
        {}};
    // The rows follow the lines of hotkey_defaults(), so the file's order is decided there. Their
    // defaults depend on the hotkey button: the menu, for example, opens with Guide alone but
    // needs a second button with Back.
    for (const auto& [key, standard] : hotkey_defaults(hotkey_button)) {
        const auto hotkey = std::ranges::find(hotkey_table, key, &HotkeyInfo::key);
        // A line without an entry in the hotkey table is taken for the hotkey button. If
        // hotkey_defaults() gets another line that is not a hotkey, it needs a case of its own
        // here.
        const bool is_button = hotkey == hotkey_table.end();
        // This checks the text and stores nothing. Hotkeys::load() reads the section itself,
        // because a key in one line can take that key from another hotkey. The key is copied into
        // the function, which outlives the list of defaults.
        const auto is_right = [key = key](SettingRecords&, std::string_view text) {
            return Hotkeys::accept(key, text);
        };
        section.settings.push_back(
            row(key,
                {is_button ? held_button_names() : "keys and a pad button, as in `Ctrl+P, pad:guide+a`",
                 standard, is_right},
                is_button ? "The hotkey button: the pad button to hold while you press another one"
                          : hotkey->label));
    }
    return section;
}

SettingValue menu_step(MenuStep step, const char* standard) {
    const auto read = [step](SettingRecords& records, std::string_view text) {
        auto bindings = parse_binding_list(text, works_in_menu);
        // The new list replaces the whole old one. If the default is "key:Return, pad:a" and the
        // player writes just a key, the pad button no longer presses anything in the menu. The
        // step is the index into the bindings, so MenuStep and the array must stay in step.
        if (bindings) records.menu.bindings[static_cast<size_t>(step)] = std::move(*bindings);
        return bindings.has_value();
    };
    return {"keys and pad buttons", standard, read};
}

KnownSection game_controls_section(const Game& game, BindingTexts& texts) {
    KnownSection section{
        "controls." + game.name,
        "The bindings of each control: keys, pads, mouse buttons and joysticks, separated by commas, such as "
        "`key:Left Ctrl, pad:a, pad:-leftx, mouse:left, joy:button3`. If a setting is empty, nothing plays "
        "the control.\n\n"
        "Each setting has the `id` of its control in the games list. A wheel or stick also has two settings "
        "for keys, `wheel_left` and `wheel_right` or `stick_up` and `stick_down`, and a gear lever has "
        "`gear_up` and `gear_down`. Ivra writes all settings of a game into the file.\n\n"
        "- `key:` and the name of the key: `A` to `Z`, `0` to `9`, `F1` to `F12`, `Up`, `Down`, `Left`, "
        "`Right`, `Space`, `Return`, `Escape`, `Tab`, `Backspace`, `Left Ctrl`, `Right Shift`, `Left Alt`, "
        "`Keypad 1`, `Keypad Enter`, `Comma`. While a key plays a game, it does not work as a hotkey there.\n"
        "- `pad:` and a button (`a`, `b`, `x`, `y`, `back`, `start`, `guide`, `leftshoulder`, "
        "`rightshoulder`, `leftstick`, `rightstick`, `dpup`, `dpdown`, `dpleft`, `dpright`), a trigger "
        "(`lefttrigger`, `righttrigger`), an axis of a stick (`leftx`, `lefty`, `rightx`, `righty`, or "
        "reversed as in `leftx:invert`), or half of it (`-leftx` is left, `+leftx` right).\n"
        "- `mouse:` and `left`, `middle`, `right`, `side`, `extra`, `x`, `y` or `off` (outside the "
        "picture).\n"
        "- `joy:` and a part of a joystick or wheel, counted from 0: `button0`, `axis1`, `axis1:invert`, "
        "`-axis1`, `hat0_up`. Wheels that Ivra knows also have `gas`, `brake`, `paddle_left`, "
        "`paddle_right`, `start` and `select`. Use `:invert` for a pedal whose value falls when you press "
        "it.\n"
        "- `joy@ID:` and a part of the joystick with this id, even if it is the other player's. Player 2 "
        "needs this if both players' buttons are on one encoder, as in `joy@ID:button9`. The log shows the "
        "id after `plugged`: 32 digits and letters.",
        {}};
    SettingPairs defaults = control_defaults(game, texts);
    // Reserving the space avoids moving the rows while the list grows, as a game has a row for
    // each of its default lines.
    section.settings.reserve(defaults.size());
    for (auto& [key, bindings] : defaults) {
        // The bindings are read by other code, so read_line() accepts any text for these keys. The
        // help text is empty, which keeps the rows out of OPTIONS.md: their keys differ from game
        // to game. The defaults are a local list, so their texts can be moved.
        section.settings.push_back(row(std::move(key), elsewhere("bindings", std::move(bindings)), {}));
    }
    return section;
}

bool is_motor(const GameOutput& output) {
    return output.role == OutputRole::Rumble;
}

SettingValue route(const std::string& output) {
    SettingValue value;
    value.accepted = "`gun1`, `gun2`, `gun1 recoil`, `gun2 recoil` or `none`";
    // Each function keeps its own copy of the output's id, which is the key in the map of routes.
    value.read = [output](SettingRecords& records, std::string_view text) {
        const auto route = parse_output_route(text);
        if (route) records.routes[output] = *route;
        // The setting's default is empty, so an empty text must be valid. It stores nothing, and a
        // route from an earlier line stays.
        return route || text.empty();
    };
    value.write = [output](SettingRecords& records) {
        // If the output has no route yet, this adds an entry with a value-initialized route to the
        // map, so writing can change the records.
        return std::string(output_route_name(records.routes[output]));
    };
    for (const auto& [name, route] : output_route_names) value.choices.emplace_back(name);
    return value;
}

}  // namespace

KnownSection display_section() {
    using Run = RunOptions;
    using Display = DisplayOptions;
    // Rows inside unless() have an option on the command line, which takes precedence; the others
    // follow the settings in every run. The row "window" gives its functions directly, because one
    // text fills up to three fields. Where a bool has two names, as in "gaelco3d_fields", the
    // default follows the field: it starts as true, so the default is "board".
    return {
        "display",
        "The picture and its window.",
        {row("scale", unless('x', &Run::scale_given, whole_number(&Display::scale, 1, 6)),
             "How many times finer than 640 by 480 the 3D is drawn"),
         row("upscale_mode",
             choice(
                 &Display::upscale_mode,
                 {{"raw", UpscaleMode::Raw}, {"snap", UpscaleMode::Snap}, {"native", UpscaleMode::Native}}),
             "How text and gauges are drawn at a higher `scale`: like the 3D, with their corners on the "
             "cabinet's pixels, or on the same pixels as on the cabinet"),
         row("anisotropy", unless('a', &Run::anisotropy_given, whole_number(&Display::anisotropy, 1, 16)),
             "Anisotropic filtering: sharpens distant textures, such as roads. The cabinet has none"),
         row("window",
             unless('w', &Run::window_given,
                    {"1 to 6, or a size such as `1280x720`", "", read_window, write_window}),
             "The window's size: a multiple of 640 by 480, or a size of at least 640x480", {},
             "`1`, or more if the desktop is enlarged"),
         row("fullscreen", unless('f', &Run::fullscreen_given, on_off(&Display::fullscreen)),
             "Starts in full screen"),
         row("vsync",
             choice(&Display::vsync, {{"off", Vsync::Off}, {"on", Vsync::On}, {"adaptive", Vsync::Adaptive}}),
             "Whether frames wait for the display. With `adaptive`, late ones don't"),
         row("bezel",
             choice(&Display::bezel, {{"off", Bezel::Off}, {"blur", Bezel::Blur}, {"image", Bezel::Image}}),
             "What fills the sides of a wide window: nothing, the game's blurred edges, or its bezel. That "
             "is `GAME_bezel.png` in the artwork folder, with a transparent middle"),
         row("unthrottled", unless('u', &Run::unthrottled_given, on_off(&Run::unthrottled)),
             "Runs as fast as the computer can, without sound"),
         row("show_speed", on_off(&Display::show_speed), "Shows frames per second in the window's title"),
         row("filter",
             by_default("none", parsed("`none`, `sharp`, `tube`, `scanlines` or a filter of your own",
                                       &Display::filter, parse_filter)),
             "Imitates a cabinet's screen. Put a filter of your own into `filters/NAME.glslp` in "
             "`~/.local/share/ivra`, or next to the program. `data/filters` has examples"),
         row("api", choice(&Display::vulkan, {{"opengl", false}, {"vulkan", true}}),
             "The graphics interface"),
         row("gpu",
             parsed("a name", &Display::gpu, [](auto text) { return std::optional(std::string(text)); }),
             "The graphics card to use with Vulkan. Empty: the fastest kind"),
         row("gaelco3d_fields",
             choice(&Display::gaelco3d_board_fields, {{"one_picture", false}, {"board", true}}),
             "Gaelco 3D: shows the picture's two fields as the board does, or combines them into one "
             "picture"),
         row("gaelco3d_edges", choice(&Display::gaelco3d_wide_edges, {{"fine", false}, {"wide", true}}),
             "Gaelco 3D, at a higher `scale`: wide edges hide seams between polygons"),
         row("aspect",
             choice(&Display::aspect,
                    {{"4:3", Aspect::Standard}, {"16:9", Aspect::Wide}, {"screen", Aspect::Screen}}),
             "Widescreen, for games that support it. `screen` is the shape of your display")}};
}

KnownSection sound_section() {
    // The row "background" does not use on_off(), so its choices start with "on". An empty device
    // is refused, which leaves the field empty and so has the same effect as no line.
    return {"sound",
            "The sound of all games.",
            {row("device", some_text("a name", &RunOptions::sound_device),
                 "The audio device. Empty: the system's choice"),
             row("volume", whole_number(&RunOptions::volume, 0, 100), "Ivra's own volume, in percent"),
             row("background", choice(&RunOptions::sound_in_background, {{"on", true}, {"off", false}}),
                 "Whether you hear the game while another window is active")}};
}

KnownSection network_section() {
    using Link = NetLinkSettings;
    const auto parse_cabinet = [](std::string_view text) -> std::optional<uint8_t> {
        const auto number = parse_whole_number(text, 1, 8);
        // The text must be a single digit. This refuses "08", although its value is in the range.
        // The number is at most 8, so it fits into a uint8_t.
        if (text.size() != 1 || !number) return {};
        return static_cast<uint8_t>(*number);
    };
    return {"network",
            "Linked cabinets. Each one is an Ivra on its own computer, and together they form a ring.",
            {row("board",
                 choice(&Link::board, {{"none", NetBoardMode::None},
                                       {"loop", NetBoardMode::Loop},
                                       {"ring", NetBoardMode::Ring}}),
                 "No link, a cable from the cabinet to itself, or a ring"),
             row("port", parsed("1 to 65535", &Link::port, parse_port),
                 "The port to which the previous cabinet connects"),
             row("next", parsed("`address` or `address:port`", &Link::next, parse_next_cabinet),
                 "The next cabinet. Empty: this computer"),
             row("cabinet", parsed("1 to 8", &Link::cabinet, parse_cabinet),
                 "This cabinet's number. Cabinet 1 is the master")}};
}

KnownSection paths_section() {
    using Run = RunOptions;
    // Makes a setting for a folder. The default is a text for the player's file and the field
    // stays empty without a line: with_settings() then looks for the folders next to the program,
    // and an empty folder for saves or states means the default one.
    const auto folder = [](std::string Run::*field, std::string standard = {}) {
        const auto path = [](std::string_view text) {
            // A path such as "~/games" is expanded before it is stored, so the record holds the
            // whole path. An empty text is refused and does not clear a folder that an earlier
            // line has set.
            return text.empty() ? std::nullopt : std::optional(expand_home(text));
        };
        return by_default(std::move(standard), parsed("a folder", field, path));
    };
    // The defaults of the last four rows are paths on this computer. They have a description too,
    // so that OPTIONS.md does not contain the folders of whoever creates it.
    return {
        "paths",
        "Folders. Write whole paths, such as `/home/me/games` or `~/games`.",
        {row("roms", unless('R', &Run::rom_dir_given, folder(&Run::rom_dir)),
             "The games. Empty: `roms` next to the program"),
         row("bios", unless('B', &Run::bios_dir_given, folder(&Run::bios_dir)),
             "The boards' own programs, such as `hikaru.zip`. Empty: `bios` next to the program"),
         row("saves", folder(&Run::saves_dir, env_path("IVRA_SAVES", {}, "saves")),
             "The memories of the cabinets: operator settings, records and cards", {},
             "`saves` in Ivra's folder"),
         row("states", folder(&Run::states_dir, states_folder()), "Saved states", {},
             "`states` in Ivra's folder"),
         row("artwork", folder(&Run::artwork_dir, env_path("IVRA_ARTWORK", {}, "artwork")),
             "Pictures of the games: `GAME_title.png`, `GAME_logo.png` and `GAME_bezel.png`", {},
             "`artwork` in Ivra's folder"),
         row("log", folder(&Run::log_dir, config_dir()), "The log file, `ivra.log`", {}, "Ivra's folder")}};
}

KnownSection log_section() {
    return {"log",
            "The log file.",
            {row("verbose", unless('v', &RunOptions::verbose_given, on_off(&RunOptions::verbose)),
                 "Logs every detail of what the boards do. This slows the game down")}};
}

KnownSection library_section() {
    using Library = LibrarySettings;
    // Both switches take their defaults from LibrarySettings: "owned_only" is off, and "variants"
    // is on. For "systems", every text is valid, even one that names no known board.
    return {
        "library",
        "The library, which Ivra starts with.",
        {row("owned_only", on_off(&Library::owned_only), "Hides games that you don't have"),
         row("variants", on_off(&Library::variants), "Also shows other versions of a game"),
         row("systems", parsed("names, separated by commas", &Library::systems, parse_systems),
             "Shows only games for these boards, by their `mach` in [the games list](GAMES.md). Empty: all"),
         row("size",
             choice(
                 &Library::size,
                 {{"auto", LibrarySize::Auto}, {"large", LibrarySize::Large}, {"huge", LibrarySize::Huge}}),
             "How large the games are shown")}};
}

KnownSection menu_section() {
    // menu_settings() passes each default of this section to its read function without testing
    // that there is one. A new row therefore needs a read function, and its default must be a text
    // that this function accepts. The themes are stored under their own names, and choice()
    // refuses others.
    return {"menu",
            "The menu, and the keys and buttons that control it.",
            {row("classic", on_off(&MenuSettings::classic), "Shows the controls as a list, not as a picture"),
             row("animations", on_off(&MenuSettings::animations), "Animates the menu"),
             row("theme",
                 choice(&MenuSettings::theme, {{"granite", "granite"},
                                               {"vellum", "vellum"},
                                               {"amber", "amber"},
                                               {"contrast", "contrast"}}),
                 "The menu's colours"),
             row("up", menu_step(MenuStep::Up, "key:Up, pad:dpup, pad:-lefty"), "Up"),
             row("down", menu_step(MenuStep::Down, "key:Down, pad:dpdown, pad:+lefty"), "Down"),
             row("left", menu_step(MenuStep::Left, "key:Left, pad:dpleft, pad:-leftx"), "Left"),
             row("right", menu_step(MenuStep::Right, "key:Right, pad:dpright, pad:+leftx"), "Right"),
             row("press", menu_step(MenuStep::Press, "key:Return, pad:a"), "Presses what is selected"),
             row("back", menu_step(MenuStep::Back, "pad:b"), "Back"),
             row("clear", menu_step(MenuStep::Clear, "key:Delete, pad:x"), "Clears a control's bindings"),
             row("default", menu_step(MenuStep::Default, "pad:y"), "Gives a control its default bindings"),
             row("page_before", menu_step(MenuStep::PageBefore, "pad:leftshoulder"), "The previous page"),
             row("page_after", menu_step(MenuStep::PageAfter, "pad:rightshoulder"), "The next page"),
             row("game_before", menu_step(MenuStep::GameBefore, "pad:lefttrigger"), "The previous game"),
             row("game_after", menu_step(MenuStep::GameAfter, "pad:righttrigger"), "The next game")}};
}

KnownSection game_sound_section(const Game& game) {
    const MachineTraits& machine = machine_traits(game.mach);
    // An optional board counts here even if it drives nothing but vibration. Such a game shows the
    // setting "mode", but its default is "main", because it has neither optional speakers nor a
    // woofer.
    const bool has_optional_board = game.optional_speakers || game.optional_vibration;
    // Some machines have the filter even if the game's entry names no woofer, so either one is
    // enough for the setting "woofer_cutoff".
    const bool has_woofer_filter = game.woofer || machine.has_woofer_filter;
    // Two rows use this and both write to level_db. Their conditions are opposites, so for any
    // game just one of them accepts a value and the other cannot overwrite it. With a woofer,
    // "woofer_level" counts, and without one "option_level" does.
    const auto level = [](bool has_part, std::string standard) {
        // These limits must be the same as those for in_range() below, which just describes them.
        // Decimals such as -3.5 are valid.
        const auto parse = [](auto text) { return parse_decimal(text, -60, 12); };
        return only_if(has_part, by_default(std::move(standard),
                                            in_range(-60, 12, parsed({}, &GameSound::level_db, parse))));
    };
    // The field for "woofer_cutoff" starts as 0, which is the name "off", so the default of 120 Hz
    // is given by hand. The game's start volume has five steps, and a number between them, such as
    // 60, is refused. SoundMode::Optional has no name in "mode", so the settings cannot choose it.
    return {
        "sound." + game.name,
        "The sound of one game.",
        {row("mode",
             by_default(game.optional_speakers || game.woofer ? "mix" : "main",
                        unless('o', &RunOptions::sound_mode_given,
                               choice(&GameSound::mode, {{"main", SoundMode::Main},
                                                         {"mix", SoundMode::Mix},
                                                         {"quad", SoundMode::Quad}}))),
             "Plays only the main board, everything on two channels, or everything on four",
             {has_optional_board || game.woofer, "an optional sound board or a woofer"},
             "what the cabinet has"),
         row("option_level", level(!game.woofer, text_of(game.optional_level)),
             "The level of the optional sound board, in dB", {has_optional_board, "an optional sound board"},
             "the cabinet's"),
         row("woofer_level", level(game.woofer, "0"), "The level of the woofer, in dB",
             {game.woofer, "a woofer"}),
         row("woofer_cutoff",
             only_if(has_woofer_filter,
                     by_default("120",
                                choice(&GameSound::woofer_cutoff,
                                       {{"80", 80}, {"120", 120}, {"160", 160}, {"200", 200}, {"off", 0}}))),
             "The highest frequency that the woofer plays, in Hz", {has_woofer_filter, "a woofer"}),
         row("start_volume",
             only_if(machine.has_volume_dial,
                     choice(&GameSound::start_volume,
                            {{"0", 0}, {"25", 25}, {"50", 50}, {"75", 75}, {"96", 96}})),
             "The volume that the game starts with, in percent",
             {machine.has_volume_dial, "a volume dial"})}};
}

KnownSection outputs_section() {
    return {"outputs",
            "The cabinet's lamps and motors, for other programs.",
            {row("network", on_off(&OutputSettings::network),
                 "Sends the cabinet's outputs to programs on this computer, at port 8000")}};
}

KnownSection gamepads_section() {
    // PadTunings uses this table for the sections of single pads as well and changes just the
    // section's name. A row that is added here therefore works for a single pad too.
    return {"gamepads",
            "All pads. To change only one, put the same settings into a section `[gamepad.ID]` with its id.",
            {row("dead_zone", whole_number(&PadTuning::dead_zone, 0, 30),
                 "How far a stick must move to have an effect, in percent"),
             row("trigger_threshold", whole_number(&PadTuning::trigger_threshold, 0, 50),
                 "How far a trigger must be pressed to act as a button, in percent")}};
}

KnownSection game_players_section(const Game& game) {
    using Player = PlayerSettings;
    using Devices = ChosenDevices;
    const Part gun = {has_control(game, ControlRole::GunX, 0), "a light gun"};
    // A wheel has force feedback if the game has a drive board, for which the first output is not
    // 0, or if its entry names a motor.
    const bool has_wheel_force = game.drive_board_first_output != 0 || game.wheel_motor;
    const Part wheel_motor = {has_wheel_force, "a wheel that has a motor"};
    // One setting switches all kinds of shaking, so any source is enough to show it: an optional
    // vibration board, the wheel's motor or a rumble output.
    const Part shaking = {
        game.optional_vibration || has_wheel_force || std::ranges::any_of(game.outputs, is_motor),
        "vibration"};
    const Part wheel = {has_control(game, ControlRole::Steer), "a wheel"};
    const Part invertible = {std::ranges::any_of(game.controls, &GameControl::invertible),
                             "controls that can be reversed"};
    // Accepts everything, even an empty text, which removes an earlier choice.
    const auto any_name = [](auto text) { return std::optional(std::string(text)); };
    const auto device = [](size_t player, std::string Devices::*field,
                           const char* told = "a device's id, as the log tells it") {
        // The id ends at the first space, so the player can paste an id together with the words
        // that follow it: "ID some name" gives "ID". Without a space, find() returns npos and
        // substr() takes the whole text.
        const auto id = [](auto text) { return std::optional(std::string(text.substr(0, text.find(' ')))); };
        return of_player(player, parsed(told, field, id));
    };
    constexpr const char* gun_id =
        "the id in brackets at the end of the gun's line in the log, as in `vidpid:1209:0001`";
    const auto place = [&](size_t player, std::string Devices::*field) {
        // Unlike an id, this text is stored whole, with any spaces in it.
        return of_player(player, parsed("a path or a serial number", field, any_name));
    };
    const auto kind = [](size_t player) {
        // The field is empty at first and no name stands for that, so the default is empty. An
        // empty text is refused, which leaves the field empty unless an earlier line has filled
        // it.
        return of_player(player, choice(&Devices::kind, {{"keyboard", DeviceKind::Keyboard},
                                                         {"pad", DeviceKind::Pad},
                                                         {"joystick", DeviceKind::Joystick}}));
    };
    // The parts decide which rows are shown, but they do not block reading, so no row here uses
    // only_if(). player_settings() relies on this: it passes a game that has just a name, and
    // only_if() would then refuse every value. The default "on" of "hide_cursor" is a text for the
    // file. Without a line the field stays empty, which means that the pointer is hidden if the
    // mouse plays the game.
    return {
        "players." + game.name,
        "The players' devices in one game, and its cabinet.",
        {row("p1", device(0, &Devices::pad), "The pad of player 1"),
         row("p2", device(1, &Devices::pad), "The pad of player 2"),
         row("joy1", device(0, &Devices::joystick), "The joystick or wheel of player 1"),
         row("joy2", device(1, &Devices::joystick), "The joystick or wheel of player 2"),
         row("p1_path", place(0, &Devices::pad_path), "Which of several identical pads player 1 has",
             unlisted),
         row("p2_path", place(1, &Devices::pad_path), "Which of several identical pads player 2 has",
             unlisted),
         row("joy1_path", place(0, &Devices::joystick_path),
             "Which of several identical joysticks player 1 has", unlisted),
         row("joy2_path", place(1, &Devices::joystick_path),
             "Which of several identical joysticks player 2 has", unlisted),
         row("device1", kind(0), "What player 1 plays with. Empty: what is plugged in"),
         row("device2", kind(1), "What player 2 plays with. Empty: what is plugged in"),
         row("gun1", device(0, &Devices::gun, gun_id), "The light gun of player 1", gun),
         row("hide_cursor", by_default("on", on_off(&Player::hide_cursor)),
             "Hides the mouse pointer over the window", {gun.is_there}, "`on` if the mouse plays the game"),
         row("light_gun_mode", on_off(&Player::light_gun_mode), "The old name of `hide_cursor`", unlisted),
         row("sinden_border", on_off(&SindenBorder::enabled),
             "Shows a white border, which some light guns need to find the screen", gun),
         row("sinden_border_style", choice(&SindenBorder::window_style, {{"game", false}, {"window", true}}),
             "Whether the border surrounds the game's picture or the window", gun),
         row("sinden_border_size", whole_number(&SindenBorder::size, 2, 30), "The border's width, in pixels",
             gun),
         row("gun2", device(1, &Devices::gun, gun_id), "The light gun of player 2",
             {has_control(game, ControlRole::GunX, 1), "a second light gun"}),
         row("vibration", on_off(&Player::vibration), "Whether the pad or wheel shakes", shaking),
         row("vibration_force", whole_number(&Player::vibration_force, 0, 200),
             "How hard the pad shakes, in percent", shaking),
         row("wheel_force", whole_number(&Player::wheel_force, 0, 200),
             "The force of the wheel, in percent, while `vibration` is on", wheel_motor),
         row("wheel_rotation",
             choice(&Player::wheel_rotation,
                    {{"0", 0}, {"270", 270}, {"360", 360}, {"540", 540}, {"900", 900}, {"1080", 1080}}),
             "How far you turn a 900° wheel to steer fully, in degrees. 0: as far as it goes", wheel),
         row("keep_calibration", on_off(&Player::keep_calibration),
             "Starts with the ranges of wheel and pedals that the game learned the last time",
             {game.learns_range, "a wheel and pedals whose ranges the game learns"}),
         row("invert", elsewhere("controls, separated by commas", ""), "The controls that are reversed",
             invertible),
         row("cabinet",
             by_default(game.default_cabinet, parsed("a cabinet of the game", &Player::cabinet, any_name)),
             "The cabinet that the game runs in", {!game.cabinets.empty(), "several cabinets"},
             "the usual one"),
         row("card", elsewhere("a card's name", ""), "The player's card",
             {!game.card_reader.empty(), "a card reader"})}};
}

KnownSection game_outputs_section(const Game& game) {
    KnownSection section{
        "outputs." + game.name,
        "What each motor of the cabinet does to the players' light guns: `gun1` and `gun2` shake a gun, "
        "`gun1 recoil` and `gun2 recoil` make it recoil, and `none` does nothing.",
        {}};
    // Adds a row for each rumble output whose id has none yet. The rows have no help text, so
    // OPTIONS.md shows this section without a table.
    const auto add = [&](const std::vector<GameOutput>& outputs) {
        for (const GameOutput& output : outputs) {
            // The game and its cabinets can list the same motor. If the game has the motor "seat"
            // and a cabinet has "seat" and "shaker", the section gets two rows, "seat" and
            // "shaker". All cabinets then share the setting for "seat".
            const bool is_known = std::ranges::count(section.settings, output.id, &KnownSetting::key) != 0;
            if (is_motor(output) && !is_known)
                section.settings.push_back(row(output.id, route(output.id), {}));
        }
    };
    add(game.outputs);
    for (const GameCabinet& cabinet : game.cabinets) {
        // A cabinet without its own list of outputs adds nothing. The motors of all cabinets get a
        // row, not just those of the chosen one, so the section stays the same when the player
        // changes the cabinet.
        if (cabinet.outputs) add(*cabinet.outputs);
    }
    return section;
}

template <class... Sections>
static std::vector<KnownSection> in_order(Sections... sections) {
    // An initializer list would copy each section with all its rows, so they are moved in one at a
    // time. The fold runs from left to right, which gives the vector the order of the arguments.
    std::vector<KnownSection> all;
    all.reserve(sizeof...(sections));
    (all.push_back(std::move(sections)), ...);
    return all;
}

std::vector<KnownSection> common_sections(uint8_t hotkey_button) {
    // default_settings() and options_document() both go through this list, so its order is that of
    // the player's file and of OPTIONS.md. The hotkey button affects just the defaults in the
    // section "hotkeys".
    return in_order(display_section(), sound_section(), hotkeys_section(hotkey_button), outputs_section(),
                    network_section(), paths_section(), log_section(), library_section(), menu_section(),
                    gamepads_section());
}

std::vector<KnownSection> game_sections(const Game& game, BindingTexts& texts) {
    // Each section's name ends in the game's name, so the lists of two games do not mix. The
    // compiler may build the sections in any order, so none of them may depend on another one
    // having been built first.
    return in_order(game_sound_section(game), game_controls_section(game, texts), game_players_section(game),
                    game_outputs_section(game));
}

}  // namespace ivra
