/*
 * Builds a Game from its JSON entry in the games list and answers questions about the finished
 * Game. game_description() passes read_game() to the list, and read_game() runs a chain of readers
 * and checks that stops at the first failure. Readers fill the same Game, and later ones rely on
 * what earlier ones stored, such as the board name, the flags and the cabinets. Errors that refuse
 * a game go through refuse(), while log_fault() adds details or mere warnings. Later,
 * cabinet_choose() overwrites parts of the Game with those of the chosen cabinet.
 */
#include "library/game.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <set>

#include "library/game_entry.h"
#include "library/game_list.h"
#include "library/machines.h"

namespace ivra {
namespace {

constexpr size_t title_length = 48;
constexpr double lowest_optional_level = -60;  // dB
constexpr double highest_optional_level = 12;

// The cabinet's fixed controls. A game's own controls need different ids, since the settings of all controls
// are in one section.
constexpr std::array fixed_control_ids = {"1p_service", "2p_service", "coin1",        "coin2",
                                          "test",       "board_test", "board_service"};

// Connects a JSON key with the member of Game that it sets, so that read_flags() can handle all
// flags in one loop. A new flag needs a row here, and the array size must grow with it.
struct GameFlag {
    const char* key;
    bool Game::*flag;
};
constexpr std::array<GameFlag, 7> game_flags = {{{"option_speakers", &Game::optional_speakers},
                                                 {"option_vibration", &Game::optional_vibration},
                                                 {"woofer", &Game::woofer},
                                                 {"wheel_motor", &Game::wheel_motor},
                                                 {"learns_range", &Game::learns_range},
                                                 {"motion_platform", &Game::motion_platform},
                                                 {"widescreen", &Game::widescreen}}};

void read_names(const json_t* entry, Game& game) {
    game.mach = json_text(entry, "mach");
    game.parent = json_text(entry, "parent");
    const json_t* cloneof = json_object_get(entry, "cloneof");
    // Without a "cloneof" text, the parent takes its place. An entry with parent "a" and no
    // "cloneof" therefore gets cloneof "a".
    game.cloneof = json_is_string(cloneof) ? json_text(cloneof) : game.parent;
    const json_t* io = json_object_get(entry, "io");
    if (json_is_string(io)) game.io = json_text(io);
}

bool read_title(const json_t* entry, Game& game) {
    const json_t* title = json_object_get(entry, "title");
    // A game without a title shows its name, which is not checked below. A "title" that is present
    // must pass, even if it is empty.
    game.title = title ? json_text(title) : game.name;
    // Bytes above 0x7E fail whether char is signed or not: as negative numbers they are below
    // 0x20.
    const auto is_printable = [](char c) { return c >= 0x20 && c <= 0x7E; };
    if (!title || (!game.title.empty() && game.title.size() <= title_length &&
                   std::ranges::all_of(game.title, is_printable)))
        return true;
    return refuse(place_of(game.name), "\"title\" is not 1 to %zu printable ASCII characters", title_length);
}

bool check_ids(const Game& game) {
    std::vector<std::string> ids(fixed_control_ids.begin(), fixed_control_ids.end());
    for (const GameControl& control : game.controls)
        for (const ControlPart part : {ControlPart::Whole, ControlPart::LowEnd, ControlPart::HighEnd})
            if (std::string key = control_key(control, part); !key.empty()) ids.push_back(std::move(key));
    for (const GameOutput& output : game.outputs) ids.push_back(output.id);
    // The set holds views into `ids`, so `ids` must be complete before this loop and must not
    // change during it.
    std::set<std::string_view> seen;
    for (const std::string& id : ids)
        if (!seen.insert(id).second)
            return refuse(place_of(game.name), "the id '%s' is used twice", id.c_str());
    return true;
}

// Refuses the value of "grounded", and prints which values the game's board allows.
bool refuse_grounded(const json_t* entry, const Game& game, const char* why) {
    refuse(place_of(game.name), "\"grounded\" is not %s", why);
    const std::string right = machine_traits(game.mach).has_ports
                                  ? "a list of ports, as in [\"3.7\"]"
                                  : "a list of switches, as in [\"1P PUSH3\"]";
    log_fault(place_of(game.name), json_fault(entry, "grounded", right));
    return false;
}

bool read_grounded(const json_t* entry, Game& game) {
    const json_t* list = json_object_get(entry, "grounded");
    // A missing list is fine, but a value that is not a list is refused.
    bool sound = !list || json_is_array(list);
    for (const json_t* value : JsonElements(list)) {
        // Each value is tried as a switch and as a port. It is wrong if it is neither. Whether the
        // kind suits the board is left to check_inputs().
        const auto jvs_switch = jvs_switch_from_name(value);
        const auto port = port_bit_from_text(value);
        if (jvs_switch) game.grounded.push_back(*jvs_switch);
        if (port) game.grounded_ports.push_back(*port);
        // The loop goes on after a bad value, but `sound` cannot become true again.
        sound = sound && (jvs_switch || port);
    }
    return sound || refuse_grounded(entry, game, "a list of switches");
}

// For each of the two players, a stick that kicks needs one side axis and one forward axis, or
// neither. One side and no forward fails because 1 is not 0, and two of both fail because 2 > 1.
bool kick_sticks_are_whole(const std::vector<GameControl>& controls) {
    const auto count = [&](uint8_t player, BallAxis axis) {
        return std::ranges::count_if(controls, [&](const GameControl& control) {
            return control.player == player && control.ball == axis;
        });
    };
    return std::ranges::all_of(std::array<uint8_t, 2>{0, 1}, [&](uint8_t player) {
        const auto sides = count(player, BallAxis::Side);
        return sides <= 1 && sides == count(player, BallAxis::Forward);
    });
}

bool check_controls(const Game& game, const std::vector<GameControl>& controls, const std::string& place) {
    for (const GameControl& control : controls) {
        const std::string fault = board_fault(control, game.mach);
        if (fault.empty()) continue;
        refuse(place_of(game.name), "control '%s' does not go where its board takes it", control.id.c_str());
        log_fault(place + ": control '" + control.id + "'", fault);
        // Stops at the first control that does not fit, so one faulty control is reported at a
        // time.
        return false;
    }
    return kick_sticks_are_whole(controls) ||
           refuse(place_of(game.name), "a stick that kicks has not one side and one forward");
}

// Only warns and refuses nothing. A cabinet's fault is left out if the game's own controls already
// gave the same text, so that it is not printed again for each cabinet.
void tell_shared_inputs(const Game& game) {
    const std::vector<std::string> faults = shared_inputs(game.controls, game.mach);
    for (const std::string& fault : faults) log_fault(place_of(game.name), fault);
    for (const GameCabinet& cabinet : game.cabinets) {
        for (const std::string& fault : shared_inputs(cabinet.controls, game.mach))
            if (!std::ranges::count(faults, fault)) log_fault(place_of_cabinet(game.name, cabinet.id), fault);
    }
}

// Checks that all controls, including those of the cabinets, use inputs that the board has.
bool check_inputs(const json_t* entry, const Game& game) {
    if (machine_traits(game.mach).name.empty()) return true;  // an unknown board's inputs are unknown, too
    const std::string place = place_of(game.name);
    if (!check_controls(game, game.controls, place)) return false;
    for (const GameCabinet& cabinet : game.cabinets)
        if (!check_controls(game, cabinet.controls, place_of_cabinet(game.name, cabinet.id))) return false;
    tell_shared_inputs(game);
    // A board with ports must have no grounded switches, and any other board no grounded ports. So
    // a list that read_grounded() accepted can still be refused here.
    return (machine_traits(game.mach).has_ports ? game.grounded.empty() : game.grounded_ports.empty()) ||
           refuse_grounded(entry, game, "of its board");
}

bool read_flags(const json_t* entry, Game& game) {
    // all_of stops at the first flag that is refused, and the flags after it keep their defaults.
    return std::ranges::all_of(
        game_flags, [&](const GameFlag& row) { return read_flag(game, entry, row.key, game.*row.flag); });
}

bool read_optional_board(const json_t* entry, Game& game) {
    // Uses the flags, so read_flags() must have run before.
    const bool has_optional_board = game.optional_speakers || game.optional_vibration;
    if (game.woofer && has_optional_board)
        return refuse(place_of(game.name), "\"woofer\" with an optional sound board");
    const json_t* level = json_object_get(entry, "option_level");
    if (!level) return true;
    game.optional_level = json_number_value(level);
    // json_number_value() gives 0 for anything that is not a number, and 0 lies between the
    // limits. The type must therefore be checked as well.
    if (json_is_number(level) && has_optional_board && game.optional_level >= lowest_optional_level &&
        game.optional_level <= highest_optional_level)
        return true;
    return refuse(place_of(game.name),
                  "\"option_level\" is not %g to %g dB for \"option_speakers\" or \"option_vibration\"",
                  lowest_optional_level, highest_optional_level);
}

bool read_default_cabinet(const json_t* entry, Game& game) {
    const json_t* cabinet = json_object_get(entry, "cabinet");
    if (!json_is_string(cabinet)) return true;
    game.default_cabinet = json_text(cabinet);
    // "standard" means the game's own controls and has no entry in the list of cabinets. For other
    // names the cabinets must have been read already.
    return game.default_cabinet == "standard" || find_cabinet(game, game.default_cabinet) ||
           refuse(place_of(game.name), "\"cabinet\": no cabinet '%s'", game.default_cabinet.c_str());
}

std::optional<Game> read_game(const json_t* entry, std::string_view name) {
    // json_array_size() also gives 0 if "sections" is missing or is not a list, so one test covers
    // all these cases.
    if (json_array_size(json_object_get(entry, "sections")) == 0) {
        refuse(place_of(name), "\"sections\" is not a list of ROM sections");
        return {};
    }
    Game game;
    game.name = name;
    read_names(entry, game);
    const std::string place = place_of(game.name);
    // An unknown board is reported but does not refuse the game. check_inputs() then skips its
    // checks.
    if (machine_traits(game.mach).name.empty())
        log_fault(place, json_fault(entry, "mach", machine_choices()));
    // The order matters. check_ids() needs controls and outputs, check_inputs() needs the cabinets
    // and grounded lists, and read_default_cabinet() needs the cabinets. The first failure ends
    // the chain, so later parts are not read.
    if (read_title(entry, game) &&
        read_list(place, entry, "controls", "control", game.controls, control_entry) &&
        read_list(place, entry, "outputs", "output", game.outputs, output_entry) && check_ids(game) &&
        read_grounded(entry, game) && cabinets_entry(entry, game) && check_inputs(entry, game) &&
        read_flags(entry, game) && read_optional_board(entry, game) && sound_parts_entry(entry, game) &&
        boards_entry(entry, game) && rom_board_entry(entry, game) && read_default_cabinet(entry, game))
        return game;
    return {};
}

}  // namespace

std::string place_of(std::string_view game) {
    return "game '" + std::string(game) + "'";
}

std::string place_of_cabinet(std::string_view game, std::string_view id) {
    return place_of(game) + ": cabinet '" + std::string(id) + "'";
}

// Prints an error line and returns false, so that a check can end with "return condition ||
// refuse(...)". A reason longer than 511 characters is cut off. `format` is a printf format, so
// text from the games list belongs in the arguments.
bool refuse(const std::string& place, const char* format, ...) {
    char reason[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(reason, sizeof reason, format, arguments);
    va_end(arguments);
    // A single call prints the whole line, so that no other output gets in between.
    std::fprintf(stderr, "ERROR: %s: %s\n", place.c_str(), reason);
    return false;
}

// Prints an error line for the place and then a second line with the fault of the part.
bool refuse_part(const std::string& place, const std::string& part, const std::string& fault) {
    refuse(place, "%s is not valid", part.c_str());
    log_fault(place + ": " + part, fault);
    return false;
}

void log_fault(const std::string& place, const std::string& fault) {
    std::fprintf(stderr, "%s: %s\n", place.c_str(), fault.c_str());
}

// Prints nothing: it stores the text in `fault` for the caller and returns false, so that a parser
// can fail in a single statement.
bool wrong(std::string& fault, const json_t* entry, const char* key, std::string_view right) {
    fault = json_fault(entry, key, right);
    return false;
}

std::optional<Game> game_description(const GameList& list, std::string_view name) {
    return list.description(name, read_game);
}

// Returns false and leaves the game as it was if there is no such cabinet. "standard" succeeds
// without a change, so it does not undo an earlier choice.
bool cabinet_choose(Game& game, std::string_view id) {
    if (id == "standard") return true;
    const GameCabinet* cabinet = find_cabinet(game, id);
    if (!cabinet) return false;
    // Controls and grounded switches are replaced as a whole, even by empty lists. The values
    // below are optional: if a cabinet leaves out "seated", for instance, the game keeps its own
    // value.
    game.controls = cabinet->controls;
    game.grounded = cabinet->grounded;
    game.grounded_analog = cabinet->grounded_analog;
    game.motion_platform = cabinet->motion_platform.value_or(game.motion_platform);
    game.seated = cabinet->seated.value_or(game.seated);
    game.wheel_motor = cabinet->wheel_motor.value_or(game.wheel_motor);
    game.cabinet_woofer = cabinet->woofer.value_or(game.cabinet_woofer);
    if (cabinet->outputs) game.outputs = *cabinet->outputs;
    game.cabinet = cabinet->id;
    return true;
}

// Gives a view of the first section with this name and copies nothing, so the game's ROM data must
// stay in place while the view is used. The view is empty if there is no such section.
std::span<const uint8_t> game_section_data(const Game& game, std::string_view section) {
    const auto found = std::ranges::find(game.roms, section, &GameRoms::value_type::first);
    if (found == game.roms.end()) return {};
    return found->second;
}

bool has_control(const Game& game, ControlRole role, std::optional<size_t> player) {
    return std::ranges::any_of(game.controls, [&](const GameControl& control) {
        // Without a player, control.player is compared with itself, so a control of any player
        // counts.
        return control.role == role && control.player == player.value_or(control.player);
    });
}

bool has_second_player(const Game& game) {
    // A game that lists no controls has the usual controls for two players.
    return game.controls.empty() || std::ranges::any_of(game.controls, [](const GameControl& control) {
               // Players count from 0, so 1 is the second player. A service control does not
               // count, since it does not make a game one for two.
               return control.player == 1 && control.role != ControlRole::Service;
           });
}

bool optional_board_unwired(const Game& game) {
    return std::ranges::any_of(game.sound_parts, [&](const SoundPart& part) {
        // A part without a cabinet applies to every cabinet, and one with a cabinet only while
        // that one is chosen. The answer can therefore change after cabinet_choose().
        return part.is_optional && part.part == SoundPartKind::Unwired &&
               (part.cabinet.empty() || part.cabinet == game.cabinet);
    });
}

// Names the source of a player's rumble and tries the sources in a fixed order: the game's rumble
// outputs, the optional vibration board, then the wheel. Empty if there is none.
std::string sound_source_text(const Game& game, unsigned player) {
    std::string text;
    for (const GameOutput& output : game.outputs)
        if (output.role == OutputRole::Rumble && output.player == player)
            text += (text.empty() ? "from output " : ", ") + output.name;
    // The sources below belong to the first player, so other players without a rumble output get
    // an empty text.
    if (!text.empty() || player != 0) return text;
    if (game.optional_vibration)
        return game.cabinet_woofer && !optional_board_unwired(game)
                   ? "from the panel shaker"
                   : "from the seat shaker (the main board's lows)";
    return game.drive_board_first_output != 0 || game.wheel_motor ? "from the jolts of the cabinet's wheel"
                                                                  : "";
}

}  // namespace ivra
