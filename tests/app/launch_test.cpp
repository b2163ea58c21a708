#include "app/launch.h"

#include <gmock/gmock.h>

#include "base/fatal.h"
#include "base/temporary_folder.h"
#include "host/run/test_board.h"
#include "host/screen/window_test.h"

namespace ivra {
namespace {

struct Ended {};

class Launch : public WindowTest {
protected:
    // Plays until the board or the screen throws an exception.
    void play(Board& board, KeptMemories& kept) {
        const GameList games;
        Settings settings;
        RunOptions options;
        options.unthrottled = true;  // also turns off the sound, since its drivers leak memory
        const auto display = make_display(options);
        ASSERT_TRUE(display);
        display->attach({"Small", std::make_unique<TestPicture>(screen_), 0});
        Keyboard keyboard;
        GamepadSystem gamepads;
        FileDialog dialog;
        ChosenGame next_game;
        Choices choices(settings, "", {});
        const Host host = {games, choices, *display, keyboard, gamepads, dialog, next_game};
        run_board({host, options, {}, {}}, board, kept);
    }

    TestPicture::Calls screen_;
};

// A game can save settings that cause a fatal error at every start. After such an error, Ivra restores the
// files from before the run. After any other fatal error, the new files stay.
TEST_F(Launch, FatalEndKeepsTheMemoriesUnlessTheyCausedIt) {
    for (const bool is_spoilt : {false, true}) {
        const TemporaryFolder folder;
        folder.write("nvram", "ab");
        TestBoard board;
        board.memories["nvram"] = {0, 0};
        auto kept = std::make_unique<KeptMemories>(
            board, folder.path(), [&](const std::string& memory) { return folder / memory; });
        board.in_frame = [&](uint32_t frame) {
            board.memories["nvram"] = {'c', 'd'};
            if (frame == 1) return;
            if (is_spoilt) kept->watch({}, true);
            board.spoilt = is_spoilt;
            fatal("no such display mode");
        };

        set_fatal_hook([](const char*) { throw Ended(); });
        EXPECT_THROW(play(board, *kept), Ended);
        set_fatal_hook({});
        kept.reset();  // waits until everything is written
        EXPECT_EQ(folder.read("nvram"), is_spoilt ? "ab" : "cd");
    }
}

TEST_F(Launch, TroubleWithTheCardLosesNothingThatTheCabinetKeeps) {
    for (const bool is_spoilt : {false, true}) {
        const TemporaryFolder folder;
        folder.write("nvram", "ab");
        TestBoard board;
        board.memories["nvram"] = {0, 0};
        board.spoilt = is_spoilt;
        KeptMemories kept(board, folder.path(), [&](const std::string& memory) { return folder / memory; });
        board.in_frame = [&](uint32_t) { board.memories["nvram"] = {'c', 'd'}; };
        screen_.in_trouble = true;
        EXPECT_THROW(play(board, kept), RendererFailed);
        EXPECT_EQ(folder.read("nvram"), is_spoilt ? "ab" : "cd");
    }
}

}  // namespace
}  // namespace ivra
