/*
 * Checks what parse_command_line() makes of whole command lines: the options, the outcome and the
 * messages. parse() splits a line at blanks and puts the program's name in front, as main() would
 * get it. Two cases reach further, where with_settings() has to treat paths from the settings like
 * those from the command line. Messages are caught from stderr and compared word for word.
 */
#include "options/command_line.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "base/environment_variable.h"
#include "options/known_settings.h"

using namespace ivra;
using Outcome = CommandLine::Outcome;

namespace {

// Words are separated by blanks.
CommandLine parse(const std::string& line) {
    std::vector<std::string> words = {"ivra"};
    // The smaller of the next blank and the size ends the loop. In "-x 7" the first word ends at 2
    // and the next begins at 3. No blank follows, so the position becomes 4 + 1, which is past the
    // end.
    for (size_t at = 0; at < line.size(); at = std::min(line.find(' ', at), line.size()) + 1) {
        words.push_back(line.substr(at, line.find(' ', at) - at));
    }
    // The pointers are taken only after the last word is in, since adding words can move the
    // strings.
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    return parse_command_line(arguments);
}

}  // namespace

TEST(CommandLine, GivesTheOptionsOfARun) {
    RunOptions expected;
    expected.rom_dir = "/games";
    expected.bios_dir = "/bios";
    expected.settings_file = "my.ini";
    expected.game = "abc";
    expected.stop_frame = 100;
    expected.load_state = "a.state";
    expected.save_frames = {100, 0, 200, 7};
    expected.unthrottled = expected.verbose = true;
    expected.display.scale = 6;
    expected.display.anisotropy = 16;
    expected.display.window_scale = 3;
    expected.display.fullscreen = true;
    expected.sound_mode = SoundMode::Quad;
    expected.rom_dir_given = expected.bios_dir_given = expected.scale_given = expected.anisotropy_given =
        true;
    expected.window_given = expected.fullscreen_given = expected.unthrottled_given = true;
    expected.sound_mode_given = expected.verbose_given = true;
    // Later options win, as with -r and -o, but -s adds up: 100,,200, gives 100, 0 and 200, and
    // the second -s adds 7. A number is read up to the first other character, so 100th is 100.
    // Letters can share one dash, as in -ufx6, and after -- nothing counts.
    const CommandLine line = parse(
        "-R /games -B/bios -c my.ini word -r x -r abc -n 100th -l a.state -s 100,,200, -s 7 -ufx6 -a 16 -w3 "
        "-o off "
        "-o quad -v -- -n 5");
    EXPECT_EQ(line.outcome, Outcome::Parsed);
    EXPECT_EQ(line.options, expected);
}

TEST(CommandLine, PassesOverNumbersOutOfRange) {
    EXPECT_EQ(parse("-x 7 -x 0 -x x -a 1 -a 17").options, RunOptions());
    // A frame number that is too large is cut to the highest value, unlike a scale out of range,
    // which changes nothing.
    EXPECT_EQ(parse("-n 99999999999999999999").options.stop_frame, INT32_MAX);
}

TEST(CommandLine, SoundModes) {
    using Mode = std::optional<SoundMode>;
    const std::pair<const char*, Mode> modes[] = {{"main", SoundMode::Main},
                                                  {"option", SoundMode::Optional},
                                                  {"mix", SoundMode::Mix},
                                                  {"quad", SoundMode::Quad},
                                                  {"off", {}}};
    for (const auto& [name, mode] : modes) {
        const RunOptions options = parse(std::string("-o ") + name).options;
        EXPECT_EQ(options.sound_mode, mode) << name;
        // No mode means silence, so this flag is needed to tell "-o off" from a line without -o.
        EXPECT_TRUE(options.sound_mode_given) << name;
    }
}

TEST(CommandLine, HomeFolderIsWrittenAsInAShell) {
    const EnvironmentVariable home("HOME", "/home/me");
    const RunOptions options = parse("-R~/games -B ~ -l ~you/state").options;
    EXPECT_EQ(options.rom_dir, "/home/me/games");
    EXPECT_EQ(options.bios_dir, "/home/me");
    // Only a lone ~ or one before a slash is the home folder. The name of another user is left as
    // it is.
    EXPECT_EQ(options.load_state, "~you/state");
    Settings settings;
    settings.sections["paths"] = {{"saves", "~/mine"}};
    EXPECT_EQ(with_settings({}, settings).saves_dir, "/home/me/mine");
}

TEST(CommandLine, StopsAtWhatEndsIt) {
    const struct {
        const char* line;
        Outcome outcome;
        const char* told;
    } cases[] = {
        {"-r abc -V -z", Outcome::Version, ""},
        {"--version", Outcome::Version, ""},
        {"-uh", Outcome::Help, ""},
        {"--help", Outcome::Help, ""},
        {"-?", Outcome::Bad, ""},
        {"-uz", Outcome::Bad, "ERROR: -z: unknown option\n"},
        {"--fullscreen", Outcome::Bad, "ERROR: --fullscreen: unknown option\n"},
        {"-oloud", Outcome::Bad, "ERROR: -o: does not take 'loud'\n"},
        {"abc -h", Outcome::Help, "ERROR: 'abc' is no option: a game is named with -r\n"},
    };
    for (const auto& c : cases) {
        testing::internal::CaptureStderr();
        // The added -n 5 shows where parsing stops: stop_frame stays 0 in every case. A plain word
        // such as abc is told but does not stop it, so the -h after it still counts.
        const CommandLine line = parse(std::string(c.line) + " -n 5");
        EXPECT_EQ(line.outcome, c.outcome) << c.line;
        EXPECT_EQ(line.options.stop_frame, 0) << c.line;
        EXPECT_EQ(testing::internal::GetCapturedStderr(), c.told);
    }

    testing::internal::CaptureStderr();
    // Stands outside the table because there the added words would be taken as the value of -r.
    EXPECT_EQ(parse("-u -r").outcome, Outcome::Bad);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: -r: needs a value\n");
}
