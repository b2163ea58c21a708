/*
 * Builds the table of a game's controls and bindings, starting from the defaults and replacing
 * lists with valid lines of the player's section, and turns changed bindings back into settings.
 * read_controls() does the loading for load_controls(), which drops the errors, and for
 * report_controls(), which prints them. Reading, saving and listing defaults go through
 * list_key(), which ties a control's list to a setting's key. A pedal breaks the rule of one
 * setting per list: read_list() splits its single line into two lists, and line_bindings() joins
 * them again.
 */
#include "options/bound_controls.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <map>
#include <set>

#include "base/text.h"
#include "options/controls_defaults.h"

namespace ivra {

namespace {

// Makes a name usable in a setting's key, which cannot contain blanks, "=" or "#".
std::string key_part(std::string_view name) {
    std::string part = lower_ascii(name);
    // Where char is signed, the bytes of letters beyond ASCII are negative. Without the test for c
    // >= 0 they would count as blanks and be replaced. "Low 2" becomes "low_2".
    std::ranges::replace_if(
        part, [](char c) { return (c >= 0 && c <= ' ') || c == '=' || c == '#'; }, '_');
    return part;
}

// The control for one of a player's switches. `number` is the switch's index in `jvs_switch_names`, and also
// its ControlRole.
GameControl panel_switch(uint8_t player, size_t number) {
    GameControl control;
    control.name = std::to_string(player + 1) + "P " + jvs_switch_names[number];
    control.id = key_part(control.name);
    control.role = static_cast<ControlRole>(number);
    control.player = player;
    // The highest bit belongs to switch 0: number 0 gives 0x8000 and number 11 gives 0x0010. The
    // number must stay below 16, or the mask becomes 0.
    control.jvs_switch = {player, static_cast<uint16_t>(0x8000 >> number)};
    return control;
}

constexpr size_t service_number = static_cast<size_t>(ControlRole::Service);

std::vector<GameControl> standard_controls() {
    constexpr size_t switches = 12;
    std::vector<GameControl> controls;
    for (uint8_t player = 0; player < 2; ++player) {
        for (size_t number = 0; number < switches; ++number) {
            // Service is left out because cabinet_control_list() appends it for both players,
            // whether or not the game has controls of its own. Adding it here would list it twice.
            if (number != service_number) controls.push_back(panel_switch(player, number));
        }
    }
    return controls;
}

ControlLow opposite(ControlLow low) {
    switch (low) {
        case ControlLow::Left: return ControlLow::Right;
        case ControlLow::Right: return ControlLow::Left;
        case ControlLow::Up: return ControlLow::Down;
        case ControlLow::Down: return ControlLow::Up;
        default: return low;
    }
}

// One of the cabinet's own switches, such as coin1 or test.
GameControl cabinet_switch(ControlRole role) {
    GameControl control;
    control.id = control_role_names[static_cast<size_t>(role)];
    control.role = role;
    // Coin2 belongs to the second player, whose index is 1. The other cabinet switches count as
    // player 0.
    control.player = role == ControlRole::Coin2 ? 1 : 0;
    return control;
}

// Returns the name of the list's setting, such as "steer_left". Empty if the list has no setting of its own.
// For example, a pedal's SecondList is stored in the setting for MainList.
std::string list_key(const GameControl& control, size_t list) {
    // Positions must be handled first, since `parts` below has entries only for the three lists
    // before PositionList. With PositionList = 3, list 4 is positions[1].
    if (list >= PositionList) return control.id + "_" + key_part(control.positions[list - PositionList].name);
    constexpr ControlPart parts[] = {ControlPart::Whole, ControlPart::LowEnd, ControlPart::HighEnd};
    return control_key(control, parts[list]);
}

BindingList joined(BindingList list, const BindingList& more) {
    list.insert(list.end(), more.begin(), more.end());
    return list;
}

// Returns the bindings to save in the setting for `list`. For a pedal, MainList and SecondList are saved
// together.
BindingList line_bindings(const GameControl& control, const std::vector<BindingList>& lists, size_t list) {
    // For a pedal `list` is ignored, so either of its lists gives the same joined line, with
    // MainList's bindings in front.
    return control.is_pedal() ? joined(lists[MainList], lists[SecondList]) : lists[list];
}

// Replaces one list, or both lists of a pedal, with the bindings in the text. If the text is
// refused, it returns false and the lists keep what they had.
bool read_list(BoundControl& bound, size_t list, std::string_view text) {
    if (bound.control.is_pedal()) {
        auto bindings = parse_binding_list(text, [](const Binding&) { return true; });
        if (!bindings) return false;
        // Analog bindings move to the front and become MainList; the rest become SecondList. The
        // partition is stable, so each list keeps the order in which the player wrote it. A
        // binding that works both ways, such as a trigger, goes to MainList only.
        const auto keys = std::stable_partition(bindings->begin(), bindings->end(), works_as_analog);
        bound.lists[MainList].assign(bindings->begin(), keys);
        bound.lists[SecondList].assign(keys, bindings->end());
        return true;
    }
    // Only the main list of an analog control needs a value. Its FirstList and SecondList push it
    // towards an end, so they take switches, as do all lists of other kinds of control.
    const bool analog = bound.control.kind == ControlKind::Analog && list == MainList;
    auto bindings = parse_binding_list(text, analog ? works_as_analog : works_as_switch);
    if (!bindings) return false;
    bound.lists[list] = std::move(*bindings);
    return true;
}

// The game's controls and the cabinet's own switches.
std::vector<GameControl> all_controls(const std::vector<GameControl>& game_controls, const Settings& settings,
                                      std::string_view game) {
    std::vector<GameControl> controls = cabinet_control_list(game_controls, settings, game);
    for (const ControlRole role : {ControlRole::Coin1, ControlRole::Coin2, ControlRole::Test,
                                   ControlRole::BoardTest, ControlRole::BoardService}) {
        controls.push_back(cabinet_switch(role));
    }
    return controls;
}

// Finds the control and the list that a setting belongs to. Null if there is no such control.
std::pair<BoundControl*, size_t> find_list(BindingTable& table, std::string_view key) {
    // The first match wins. Lists are tried in order, so "gear_up" finds the list for shifting up
    // before a gear position called "Up". The pointer leads into `table` and is valid only while
    // the table isn't resized.
    for (BoundControl& bound : table) {
        for (size_t list = 0; list < bound.lists.size(); ++list) {
            if (list_key(bound.control, list) == key) return {&bound, list};
        }
    }
    return {};
}

bool read_line(BindingTable& table, std::string_view key, std::string_view text) {
    const auto [bound, list] = find_list(table, key);
    // A line for GunOffscreen is accepted without being read, so it causes no error and the
    // control keeps its default bindings.
    return bound && (bound->control.role == ControlRole::GunOffscreen || read_list(*bound, list, text));
}

struct LoadedControls {
    BindingTable table;
    std::vector<std::string> wrong_defaults;  // error lines about defaults in the games list
    SettingPairs wrong_lines;                 // lines of the player's section that are not valid
};

LoadedControls read_controls(const std::vector<GameControl>& game_controls, const Settings& settings,
                             std::string_view game) {
    BindingTexts texts;
    LoadedControls loaded;
    std::vector<GameControl> controls = all_controls(game_controls, settings, game);
    // The defaults must be worked out before the loop below, which moves the controls away. Both
    // results have the same order, so defaults[i] belongs to controls[i].
    const auto defaults = default_bindings(controls, settings, game, texts, loaded.wrong_defaults);
    for (size_t i = 0; i < controls.size(); ++i) {
        // The lists start as a copy of the defaults. A control without a line in the player's
        // section therefore keeps them, and the second copy stays unchanged for later comparison.
        loaded.table.push_back({std::move(controls[i]), defaults[i], defaults[i]});
    }
    for (const auto& [key, value] : settings.section("controls." + std::string(game))) {
        // A valid line replaces the whole list instead of adding to it, so with two valid lines
        // for one key the later one counts. An invalid line changes nothing and is kept for the
        // report.
        if (!read_line(loaded.table, key, value)) loaded.wrong_lines.emplace_back(key, value);
    }
    return loaded;
}

constexpr std::array<std::string_view, 4> binding_devices = {"key:", "pad:", "mouse:", "joy:"};

// Explains what is wrong with a line of the section "controls.GAME".
std::string fault_of_line(BindingTable& table, const Game& game, const std::string& key,
                          const std::string& value) {
    if (!find_list(table, key).first) {
        std::string known;
        for (const auto& [other, bindings] : control_defaults(game))
            known += (known.empty() ? "" : ", ") + other;
        return "there is no " + key + ", but " + known;
    }
    for (const std::string_view piece : split_list(value)) {
        const std::string text(piece);
        // Without a colon, find() returns npos, and npos + 1 wraps around to 0, so the device is
        // empty and the general hint is given. "mouse:lft" gives "mouse:", which is a known
        // device.
        const std::string device = text.substr(0, text.find(':') + 1);
        const bool has_device = std::ranges::count(binding_devices, device) != 0;
        if (!parse_binding(piece))
            return "'" + text + "' is no binding" +
                   (has_device ? ": OPTIONS.md tells what can follow " + device
                               : ", as key:A, pad:a, mouse:left and joy:button0 are");
        if (!read_line(table, key, piece)) return "'" + text + "' cannot play " + key;
    }
    return {};
}

// Adds the control's keyboard keys to `settings_of`, with the settings that use them. Keys that are not
// standard defaults are also added to `chosen`.
void note_keys(const BoundControl& bound, std::map<uint32_t, std::set<std::string>>& settings_of,
               std::set<uint32_t>& chosen) {
    for (size_t list = 0; list < bound.lists.size(); ++list) {
        // Both lists of a pedal are noted under their shared setting. As the settings are kept in
        // a set, a key in both lists counts once and isn't reported as a conflict.
        const std::string key = list_key(bound.control, bound.control.is_pedal() ? MainList : list);
        for (const Binding& binding : bound.lists[list]) {
            if (binding.kind != Binding::Kind::Key) continue;
            settings_of[binding.number].insert(key);
            // Keys that the game's control brings along itself are not standard defaults, so the
            // main list's keys count as chosen even when the player has changed nothing.
            const bool is_lists_own = list == MainList && !bound.control.keys.empty();
            if (is_lists_own || !std::ranges::count(bound.defaults[list], binding))
                chosen.insert(binding.number);
        }
    }
}

}  // namespace

std::vector<GameControl> cabinet_control_list(const std::vector<GameControl>& game_controls,
                                              const Settings& settings, std::string_view game) {
    std::vector<GameControl> controls = game_controls.empty() ? standard_controls() : game_controls;
    const std::vector<std::string> turned = read_invert_list(settings, game);
    for (GameControl& control : controls) {
        // Swapping `low` here, before any bindings are worked out, means that the defaults are
        // made for the control as the player turned it.
        if (control.invertible && std::ranges::count(turned, control.id)) control.low = opposite(control.low);
    }
    controls.push_back(panel_switch(0, service_number));
    controls.push_back(panel_switch(1, service_number));
    return controls;
}

BindingTable load_controls(const std::vector<GameControl>& game_controls, const Settings& settings,
                           std::string_view game) {
    return read_controls(game_controls, settings, game).table;
}

// Prints wrong defaults first, then keys with several uses, then the player's invalid lines. The
// keys must be noted before fault_of_line() runs, because that function changes the lists in the
// table.
void report_controls(const Settings& settings, const Game& game, std::span<const Game> sharing) {
    LoadedControls loaded = read_controls(game.controls, settings, game.name);
    for (const std::string& trouble : loaded.wrong_defaults) std::fprintf(stderr, "%s\n", trouble.c_str());
    std::map<uint32_t, std::set<std::string>> settings_of;
    std::set<uint32_t> chosen;
    for (const BoundControl& bound : loaded.table) note_keys(bound, settings_of, chosen);
    for (const uint32_t key : chosen) {
        std::string controls;
        for (const std::string& id : settings_of[key]) controls += (controls.empty() ? "" : " and ") + id;
        // `settings_of` holds every key, but only chosen ones get here. One chosen use is enough
        // to report the key together with all its settings, including those that have it by
        // default.
        if (settings_of[key].size() > 1)
            std::printf("controls: %s: key:%s plays %s\n", game.name.c_str(), key_name(key).c_str(),
                        controls.c_str());
    }
    for (const auto& line : loaded.wrong_lines) {
        const auto& [key, value] = line;
        const auto& [section, is_shared] = settings.place_of("controls." + game.name, line);
        const auto takes_line = [&](const Game& other) {
            // Each try gets a new table with the other game's defaults, so reading the line into
            // it affects nothing else.
            BindingTable table = load_controls(other.controls, {}, other.name);
            return read_line(table, key, value);
        };
        // Only a line from a shared section is tried with the other games. A wrong line in the
        // game's own section is reported even if another game could use it.
        if (is_shared && std::ranges::any_of(sharing, takes_line)) continue;
        std::fprintf(stderr, "ERROR: controls: [%s]: not right: %s = %s\n", section.c_str(), key.c_str(),
                     value.c_str());
        std::fprintf(stderr, "controls: [%s]: %s\n", section.c_str(),
                     fault_of_line(loaded.table, game, key, value).c_str());
    }
}

SettingPairs control_defaults(const Game& game) {
    BindingTexts texts;
    return control_defaults(game, texts);
}

SettingPairs control_defaults(const Game& game, BindingTexts& texts) {
    // Empty settings keep the player's own choices, such as inverted controls, out of the
    // defaults.
    const std::vector<GameControl> controls = all_controls(game.controls, {}, game.name);
    std::vector<std::string> told_elsewhere;
    const auto defaults = default_bindings(controls, {}, game.name, texts, told_elsewhere);
    SettingPairs lines;
    lines.reserve(controls.size());
    for (size_t i = 0; i < controls.size(); ++i) {
        const GameControl& control = controls[i];
        if (control.role == ControlRole::GunOffscreen) continue;
        for (size_t list = 0; list < defaults[i].size(); ++list) {
            std::string key = list_key(control, list);
            // A shifter may have a position called "Up". Its setting would have the same name as the setting
            // for shifting up, "gear_up", which is already in `lines`. So there is no setting for this
            // position.
            const bool is_shift_key = list >= PositionList && (key == list_key(control, FirstList) ||
                                                               key == list_key(control, SecondList));
            // An empty key means that another setting holds the list. A pedal's SecondList is
            // skipped here because the line for its MainList already contains both.
            if (key.empty() || is_shift_key) continue;
            lines.emplace_back(std::move(key), texts.text(line_bindings(control, defaults[i], list)));
        }
    }
    return lines;
}

std::pair<std::string, std::optional<std::string>> binding_setting(const BoundControl& bound, size_t list,
                                                                   const BindingList& bindings) {
    // The change is made in a copy, so `bound` stays as it was. For a pedal the other list must be
    // there too: if MainList has A and SecondList changes from B to C, the setting becomes A and
    // C, and A isn't lost.
    std::vector<BindingList> lists = bound.lists;
    lists[list] = bindings;
    return {list_key(bound.control, bound.control.is_pedal() ? MainList : list),
            changed_bindings_text(line_bindings(bound.control, lists, list),
                                  line_bindings(bound.control, bound.defaults, list))};
}

BindingList reset_bindings(const BindingList& current, const BindingList& defaults,
                           const std::vector<Binding::Kind>& kinds, bool take_defaults) {
    const auto is_reset = [&](const Binding& binding) { return std::ranges::count(kinds, binding.kind) > 0; };
    BindingList list;
    if (take_defaults) {
        std::ranges::copy_if(defaults, std::back_inserter(list), [&](const Binding& binding) {
            // Defaults of other kinds are also taken here if they are still bound, which keeps
            // them in their default order. With current key:A, pad:b, defaults key:Z, pad:b and
            // only keys being reset, the result is key:Z, pad:b.
            return is_reset(binding) || std::ranges::count(current, binding);
        });
    }
    for (const Binding& binding : current) {
        // Adds the player's bindings of the other kinds, skipping those already copied from the
        // defaults and any duplicates.
        if (!is_reset(binding) && !std::ranges::count(list, binding)) list.push_back(binding);
    }
    return list;
}

bool is_played_by_mouse(const BindingTable& table) {
    const auto has_mouse = [](const BindingList& list) {
        return std::ranges::count(list, Binding::Kind::Mouse, &Binding::kind) != 0;
    };
    return std::ranges::any_of(table, [&](const BoundControl& bound) {
        // The test of the role is needed for coin2, which has player 1 but belongs to the cabinet.
        // It relies on the cabinet's roles being numbered from Coin1 upwards.
        const bool is_player_1s = bound.control.player == 0 || bound.control.role >= ControlRole::Coin1;
        return is_player_1s && std::ranges::any_of(bound.lists, has_mouse);
    });
}

std::vector<std::string> read_invert_list(const Settings& settings, std::string_view game) {
    std::vector<std::string> ids;
    for (const auto& [key, value] : settings.section("players." + std::string(game))) {
        if (key != "invert") continue;
        const std::vector<std::string_view> pieces = split_list(value);
        // Each "invert" line replaces the one before, so the last one counts. The pieces are
        // views, so they are copied into strings that outlive the settings' text.
        ids.assign(pieces.begin(), pieces.end());
    }
    return ids;
}

}  // namespace ivra
