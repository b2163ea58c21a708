/*
 * Turns the program's arguments into RunOptions and an Outcome, and builds the usage text.
 * parse_command_line() hands each word with a dash to read_word(), which finds its letters in
 * known_options and calls the `take` function of the row. Words are handled from left to right, so
 * a later accepted value replaces an earlier one, except for -s, which adds to its list. The first
 * outcome other than Parsed ends the walk.
 */
#include "options/command_line.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <utility>

#include "base/folders.h"
#include "base/text.h"

namespace ivra {

namespace {

using Outcome = CommandLine::Outcome;

// A row of known_options. The functions in `take` capture nothing, so they can be plain pointers
// in a constexpr table. If `takes_value` is false, `take` gets an empty value and its result is
// not used.
struct Option {
    char letter;
    bool takes_value;
    bool (*take)(RunOptions&, std::string_view value);  // false: the value is not valid
};

// The number at the beginning of a text, or 0.
int32_t leading_number(std::string_view text) {
    using Limits = std::numeric_limits<int32_t>;
    // strtol() needs a terminating zero, which a string_view doesn't promise, hence the copy. It
    // stops at the first character that doesn't fit: "3f" gives 3 and "abc" gives 0. Numbers that
    // are too large end at the nearest limit.
    const long number = std::strtol(std::string(text).c_str(), nullptr, 10);
    return static_cast<int32_t>(std::clamp<long>(number, Limits::min(), Limits::max()));
}

// Stores a value and notes that it was given, so it can be told from an untouched field even if
// both are equal. type_identity_t makes Field depend on `field` alone; the value is converted to
// it.
template <class Field>
bool give(Field& field, bool& given, const std::type_identity_t<Field>& value) {
    field = value;
    given = true;
    return true;
}

// A number outside the range is ignored.
bool give_number(int32_t& field, bool& given, std::string_view value, int32_t low, int32_t high) {
    // Returns true even outside the range, so "-x 9" is no error: the scale and its flag stay as
    // they were.
    const int32_t number = leading_number(value);
    return number < low || number > high || give(field, given, number);
}

// Adds to the frames already there: "-s 10,20 -s 30" gives 10, 20 and 30, unsorted and with any
// duplicates.
bool add_save_frames(RunOptions& options, std::string_view value) {
    for (const std::string_view frame : split_list(value))
        options.save_frames.push_back(leading_number(frame));
    return true;
}

// The only `take` function that can refuse a value. "off" stores an empty mode but still sets the
// flag, so it differs from no -o at all.
bool give_sound(RunOptions& options, std::string_view value) {
    constexpr std::pair<std::string_view, std::optional<SoundMode>> modes[] = {
        {"main", SoundMode::Main},
        {"option", SoundMode::Optional},
        {"mix", SoundMode::Mix},
        {"quad", SoundMode::Quad},
        {"off", std::nullopt}};
    for (const auto& [name, mode] : modes) {
        if (name == value) return give(options.sound_mode, options.sound_mode_given, mode);
    }
    return false;
}

using Options = RunOptions;
using Value = std::string_view;
constexpr Option known_options[] = {
    {'R', true, [](Options& o, Value v) { return give(o.rom_dir, o.rom_dir_given, expand_home(v)); }},
    {'B', true, [](Options& o, Value v) { return give(o.bios_dir, o.bios_dir_given, expand_home(v)); }},
    {'c', true, [](Options& o, Value v) { return o.settings_file = expand_home(v), true; }},
    {'r', true, [](Options& o, Value v) { return o.game = v, true; }},
    {'n', true, [](Options& o, Value v) { return o.stop_frame = leading_number(v), true; }},
    {'l', true, [](Options& o, Value v) { return o.load_state = expand_home(v), true; }},
    {'s', true, add_save_frames},
    {'u', false, [](Options& o, Value) { return give(o.unthrottled, o.unthrottled_given, true); }},
    {'x', true, [](Options& o, Value v) { return give_number(o.display.scale, o.scale_given, v, 1, 6); }},
    {'a', true,
     [](Options& o, Value v) { return give_number(o.display.anisotropy, o.anisotropy_given, v, 2, 16); }},
    {'w', true,
     [](Options& o, Value v) { return give(o.display.window_scale, o.window_given, leading_number(v)); }},
    {'f', false, [](Options& o, Value) { return give(o.display.fullscreen, o.fullscreen_given, true); }},
    {'o', true, give_sound},
    {'v', false, [](Options& o, Value) { return give(o.verbose, o.verbose_given, true); }},
};

Outcome bad_option(const std::string& option, const std::string& problem) {
    std::fprintf(stderr, "ERROR: %s: %s\n", option.c_str(), problem.c_str());
    return Outcome::Bad;
}

// Reads an argument with options, such as "-u", "-uf" or "-x3". If an option's value is a separate argument,
// as in "-x 3", removes the value from `next`.
Outcome read_word(RunOptions& options, std::string_view word, std::span<char* const>& next) {
    if (word == "--version") return Outcome::Version;
    if (word == "--help") return Outcome::Help;
    if (word.starts_with("--")) return bad_option(std::string(word), "unknown option");
    // Letters without a value can share a word, and the first one with a value uses up the rest:
    // "-ufx3" sets u and f and gives "3" to x. A lone "-" changes nothing.
    for (size_t at = 1; at < word.size(); ++at) {
        const char letter = word[at];
        if (letter == 'V') return Outcome::Version;
        if (letter == 'h') return Outcome::Help;
        if (letter == '?') return Outcome::Bad;
        const std::string name = {'-', letter};
        const auto* option = std::ranges::find(known_options, letter, &Option::letter);
        if (option == std::end(known_options)) return bad_option(name, "unknown option");
        if (!option->takes_value) {
            option->take(options, {});
            continue;
        }
        std::string_view value = word.substr(at + 1);
        if (value.empty()) {
            if (next.empty()) return bad_option(name, "needs a value");
            // Taken as it is, even with a dash in front: "-r -u" asks for a game named "-u".
            value = next.front();
            next = next.subspan(1);
        }
        if (option->take(options, value)) return Outcome::Parsed;
        return bad_option(name, "does not take '" + std::string(value) + "'");
    }
    return Outcome::Parsed;
}

}  // namespace

CommandLine parse_command_line(std::span<char* const> arguments) {
    CommandLine line;
    // Skips the program's path. The list may be empty, and subspan(1) of an empty span is
    // undefined.
    auto next = arguments.subspan(std::min<size_t>(arguments.size(), 1));
    while (!next.empty() && line.outcome == Outcome::Parsed) {
        const std::string_view word = next.front();
        // Must come before read_word(), which takes a separate value from the front of `next`.
        next = next.subspan(1);
        if (word == "--") break;
        if (word.starts_with('-'))
            line.outcome = read_word(line.options, word, next);
        else
            std::fprintf(stderr, "ERROR: '%s' is no option: a game is named with -r\n",
                         std::string(word).c_str());
    }
    return line;
}

// Kept by hand beside known_options: a new letter, or a new range for -x or -a, must be changed in
// both.
std::string usage_text(std::string_view program) {
    return "Usage: " + std::string(program) +
           " [options]\n"
           "\t-R <path>\tPath to the ROM directory\n"
           "\t-B <path>\tPath to the BIOS directory (hikaru.zip...); none: the ROM directory\n"
           "\t-c <file>\tSettings file (default: ivra.ini in Ivra's folder)\n"
           "\t-r <string>\tName of the game to run (none: the library of the games)\n"
           "\t-n <num>\tStop after the frame num\n"
           "\t-l <path>\tLoad a state at startup\n"
           "\t-s <num>[,...]\tSave <game>-<num>.ivrastate after these frames\n"
           "\t-u\t\tRun as fast as the host can, not at 60 frames per second\n"
           "\t-x <num>\tDraw the 3D num times finer than 640 by 480 (1 to 6)\n"
           "\t-a <num>\tFilter the textures with an anisotropy of num (2 to 16); the board has none\n"
           "\t-w <num>\tMake the window num times 640 by 480, as far as the display has room\n"
           "\t-f\t\tTake the whole display (F11 or Alt+Enter goes back and forth)\n"
           "\t-o <mode>\tPlay the sound: main (the speakers of the main board), option (those\n"
           "\t\t\tof the optional board), mix (both on two channels, the optional one\n"
           "\t\t\tat the level of the list or of ivra.ini), quad (four) or off; by\n"
           "\t\t\tdefault those the cabinet has: main, or mix\n"
           "\t-v\t\tSet verbosity (affects debug messages)\n"
           "\t-V, --version\tShow the version and exit\n"
           "\t-h, --help\tShow this help\n";
}

}  // namespace ivra
