/*
 * Checks that a choice made while the program runs holds at once and is found again in the
 * settings file. change() applies and writes, try_out() applies only and leaves the writing to
 * save(). The command line stays in force beside the settings. Temporary folders hold the files,
 * so each test sees just what its own choices wrote.
 */
#include "options/choices.h"

#include "base/temporary_folder.h"

namespace ivra {
namespace {

TEST(Choices, HoldAtOnceAndAfterARestart) {
    const TemporaryFolder folder;
    const std::string file = folder / "ivra.ini";
    RunOptions command_line;
    command_line.sound_mode = SoundMode::Quad;
    command_line.sound_mode_given = true;
    Settings settings;
    Choices choices(settings, file, command_line);

    choices.change({{"display", "scale", "3"}, {"network", "board", "ring"}, {"sound", "volume", "40"}});
    // A choice without a value takes the setting back, so the volume is 100 again and not the 40
    // from before.
    choices.change({{"display", "window", "800x600"}, {"sound", "volume", {}}});
    EXPECT_EQ(choices.run().display.scale, 3);
    EXPECT_EQ(choices.run().display.window_width, 800u);
    EXPECT_EQ(choices.run().volume, 100);
    EXPECT_EQ(choices.run().sound_mode, SoundMode::Quad);
    EXPECT_EQ(choices.link().board, NetBoardMode::Ring);

    Settings anew;
    ASSERT_TRUE(anew.load(file));
    // Built from the file alone, with the same command line. Equal results show that everything
    // chosen was written.
    const Choices later(anew, file, command_line);
    EXPECT_EQ(later.run(), choices.run());
    EXPECT_EQ(later.link(), choices.link());
}

TEST(Choices, AreOnlyWrittenWhenASliderIsLetGo) {
    const TemporaryFolder folder;
    const std::string file = folder / "ivra.ini";
    Settings settings;
    Choices choices(settings, file, {});
    const uint32_t before = choices.version();
    for (const char* volume : {"90", "80", "70"}) choices.try_out({"sound", "volume", volume});
    // The version changes with a mere trial as well, so whoever watches it notices the moving
    // slider.
    EXPECT_NE(choices.version(), before);
    EXPECT_EQ(choices.run().volume, 70);
    EXPECT_FALSE(choices.is_saved());
    EXPECT_EQ(folder.entries(), 0u);
    choices.save();
    EXPECT_TRUE(choices.is_saved());
    EXPECT_EQ(folder.read("ivra.ini"), "[sound]\nvolume = 70\n");
}

TEST(Choices, StatesOfTheCommandLineAreTheFirstRunsAlone) {
    RunOptions command_line;
    command_line.load_state = "state";
    command_line.save_frames = {7};
    command_line.stop_frame = 9;
    Settings settings;
    Choices choices(settings, "", command_line);
    EXPECT_EQ(choices.run().load_state, "state");
    choices.forget_states();
    EXPECT_EQ(choices.run().load_state, "");
    // Both the state to load and the frames to save are forgotten, while stop_frame stays.
    EXPECT_TRUE(choices.run().save_frames.empty());
    EXPECT_EQ(choices.run().stop_frame, 9);
}

TEST(Choices, HoldWhereTheFileCannotBeWritten) {
    const TemporaryFolder folder;
    folder.write("there", "a file, and no folder");
    Settings settings;
    // The folder in this path is a plain file at first, so writing fails.
    Choices choices(settings, folder / "there/ivra.ini", {});
    testing::internal::CaptureStderr();
    choices.change({{"sound", "volume", "40"}});
    EXPECT_NE(testing::internal::GetCapturedStderr(), "");
    EXPECT_TRUE(choices.has_failed_to_save());
    EXPECT_EQ(choices.run().volume, 40);

    std::filesystem::remove(folder / "there");
    std::filesystem::create_directory(folder / "there");
    // Writing works now, and the file gets all settings in force. The volume whose writing failed
    // is there as well as the new scale.
    choices.change({{"display", "scale", "2"}});
    EXPECT_FALSE(choices.has_failed_to_save());
    EXPECT_EQ(folder.read("there/ivra.ini"), "[sound]\nvolume = 40\n\n[display]\nscale = 2\n");
}

}  // namespace
}  // namespace ivra
