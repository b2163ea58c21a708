// Plays a game on a new kind of machine, from the launch to the end.
#include "app/machine.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "app/launch.h"
#include "app/small_machine.h"
#include "base/bytes.h"
#include "base/environment_variable.h"
#include "base/temporary_folder.h"
#include "host/screen/screenshot.h"
#include "host/screen/window_test.h"
#include "library/machines.h"

namespace ivra {
namespace {

// Installs one game for the machine "small", whose whole program is a single chip of 108 bytes.
// The size in the games list must follow the program if that changes.
class MachineTest : public WindowTest {
protected:
    MachineTest() {
        const std::vector<uint8_t> program = small::program();
        std::filesystem::create_directory(here_ / "small");
        here_.write("small/chip", {reinterpret_cast<const char*>(program.data()), program.size()});
        games_.load(here_.write("list", R"({"version": 2, "roms": [{"name": "small", "mach": "small",
            "title": "Small", "sections": [{"name": "program", "type": "concatenate",
            "data": [{"name": "chip", "size": 108}]}]}]})"));
    }

    // Plays up to frame 24, saves a state at frame 20 and takes a picture of the last frame. With
    // `state`, the run goes on from a saved state instead.
    RunEnd run(std::span<const MachineKind> machines, const std::string& state = "") {
        RunOptions options;
        options.unthrottled = true;
        options.stop_frame = 24;
        options.save_frames = {20};
        options.load_state = state;
        ScreenSwitches switches;
        switches.screenshots = here_ / "picture";
        switches.screenshot_every = 24;
        return run(machines, options, *make_display(options, switches));
    }
    // Settings, choices and input devices are new in each run, as after a new start of Ivra. Only
    // the folder with the saves and the caller's display carry over.
    RunEnd run(std::span<const MachineKind> machines, RunOptions options, Display& display) {
        options.rom_dir = here_.path();
        options.saves_dir = here_ / "saves";
        Settings settings;
        Choices choices(settings, "", options);
        Keyboard keyboard;
        GamepadSystem gamepads;
        FileDialog dialog;
        ChosenGame next_game;
        return run_game({games_, choices, display, keyboard, gamepads, dialog, next_game, machines}, options,
                        "small");
    }
    // The last frame's colour.
    uint32_t colour() { return Screenshot(here_ / "picture-000024.ppm").at(320, 240); }
    // Counts the sound's waves in the whole run.
    unsigned waves() {
        const std::string sound = here_.read("sound.wav");
        unsigned count = 0;
        // Starts 4 bytes after a 44-byte WAV header, so that there is a previous sample to compare
        // with. Each step skips one pair of 16-bit samples and reads the first of them. A wave
        // counts where the sound goes from below zero to above it.
        for (size_t at = 48; at + 4 <= sound.size(); at += 4)
            count += load_le<int16_t>(&sound[at - 4]) < 0 && load_le<int16_t>(&sound[at]) > 0;
        return count;
    }

    const TemporaryFolder here_;
    GameList games_;
};

TEST_F(MachineTest, IsSeenHeardSavedAndKept) {
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(here_.path());  // where save states are written
    const EnvironmentVariable wav("IVRA_WAV", "sound.wav");
    const std::array machines = {small::machine_kind};

    EXPECT_EQ(run(machines), RunEnd::FrameLimit);
    // The top byte 0x17 is 23, the number of frames, and the next byte is the number of the start.
    EXPECT_EQ(colour(), 0x170100U) << "23 frames after its first start";
    // In whole numbers, 24 * 882 / 100 is 211 waves. The run from the saved state plays only the
    // last 4 frames, which gives 35.
    EXPECT_EQ(waves(), 24U * 882 / 100);
    EXPECT_EQ(run(machines, "small-000020.ivrastate"), RunEnd::FrameLimit);
    EXPECT_EQ(colour(), 0x170100U) << "the same run, from its 20th frame on";
    EXPECT_EQ(waves(), 4U * 882 / 100);
    // This run shows start 2, not 3, so going on from a saved state did not count as a start.
    EXPECT_EQ(run(machines), RunEnd::FrameLimit);
    EXPECT_EQ(colour(), 0x170200U) << "its second start";
    EXPECT_EQ(here_.read("saves/small/starts").front(), 2);
    // The current folder belongs to the whole process, so later tests would otherwise run in a
    // folder that is deleted with this test.
    std::filesystem::current_path(before);
}

TEST_F(MachineTest, StartedAgainWithoutASpeedLimitItWaitsForNoDisplay) {
    RunOptions options;
    options.display.vsync = Vsync::On;
    options.sound_mode_given = true;
    options.sound_mode.reset();
    options.stop_frame = 2;
    // One display serves all three runs, so a setting left over from one run would show in the
    // next.
    const auto display = make_display(options);
    const std::array machines = {small::machine_kind};
    // The last pass checks that the display waits again after a run without a speed limit.
    for (const bool unthrottled : {false, true, false}) {
        options.unthrottled = unthrottled;  // the player can change this in the menu between two starts
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        run(machines, options, *display);
        const std::string told =
            testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
        // The "screen: " line must appear in the runs with a speed limit and be absent from the
        // one without.
        EXPECT_EQ(told.find("screen: ") == told.npos, unthrottled) << told;
    }
}

TEST_F(MachineTest, UnknownOneIsRefused) {
    testing::internal::CaptureStderr();
    // With an empty list of machines, even the game's own "small" is unknown. The game must be
    // refused before it starts, with a message that names the machines it could have.
    EXPECT_EQ(run({}), RunEnd::NotStarted);
    EXPECT_THAT(
        testing::internal::GetCapturedStderr(),
        testing::HasSubstr("ERROR: failed to load 'small': its \"mach\" is \"small\"; it can be hikaru, "));
}

// Every machine needs a row in library/machines.cpp. If the row is missing, Ivra prints an error line for
// each game that uses the machine.
TEST(Machines, ThatRunHaveTheirRow) {
    // Comparing the names shows whether the lookup found the machine's own row.
    for (const MachineKind& kind : machine_kinds()) EXPECT_EQ(machine_traits(kind.name).name, kind.name);
}

}  // namespace
}  // namespace ivra
