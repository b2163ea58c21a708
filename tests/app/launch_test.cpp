#include "app/launch.h"

#include <gmock/gmock.h>

#include "base/fatal.h"
#include "base/temporary_folder.h"
#include "host/run/test_board.h"
#include "host/screen/window_test.h"
#include "host/sound/disk_device.h"
#include "host/ui/started_ivra.h"
#include "machine/gaelco3d/test_game.h"
#include "machine/tone.h"

namespace ivra {
namespace {

struct Ended {};

class Launch : public WindowTest, protected StartedIvra {
protected:
    Launch() {
        options_.unthrottled = true;  // also turns off the sound
    }
    // Returns when the player ends the game, unless the board or the screen throws an exception.
    RunEnd play(Board& board, KeptMemories& kept) {
        display_ = make_display(options_);
        display_->attach({"Small", std::make_unique<TestPicture>(screen_), 0});
        return run_board({host(), options_, sound_, game_}, board, kept);
    }
    Host host() { return {games_, choices_, *display_, keyboard_, gamepads_, dialog_, next_game_}; }

    RunOptions options_;
    GameSound sound_;
    TestPicture::Calls screen_;
    std::unique_ptr<Display> display_;
    ChosenGame next_game_;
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

TEST_F(Launch, GameBeginsWithThePlayersSound) {
    DiskDevice speakers;
    options_.unthrottled = false;
    options_.stop_frame = 7200;  // two minutes
    options_.volume = 50;
    sound_ = {.mode = SoundMode::Mix, .level_db = -12, .woofer_cutoff = 120};
    game_.woofer = true;
    TestBoard board;
    board.samples = {tone(400), tone(32000)};
    board.in_frame = [&](uint32_t) {
        SDL_Event quit{};
        quit.type = SDL_EVENT_QUIT;
        // The tone is at the cutoff, so the filter takes 3 dB from it.
        if (speakers.plays(2840)) SDL_PushEvent(&quit);
    };
    KeptMemories kept(board, "", [](const std::string&) { return ""; });
    EXPECT_EQ(play(board, kept), RunEnd::Quit);
}

// On this board, the filter of the woofer is emulated, too.
TEST_F(Launch, BoardWithAFilterKnowsTheWoofersCutoff) {
    constexpr unsigned first = 112, last = 122;  // between these frames, the woofer plays an 80 Hz tone
    display_ = make_display(options_);
    game_ = test_game("provfast");
    const auto loudness = [&](double cutoff) {
        sound_.woofer_cutoff = cutoff;
        const Host players = host();
        const auto machine = make_machine({players, options_, sound_, game_});
        std::vector<int16_t> heard;
        while (machine->board().frame_count() < last) {
            machine->board().run_frame({});
            const std::vector<int16_t>& samples = machine->board().sound_samples(1);
            if (machine->board().frame_count() > first)
                heard.insert(heard.end(), samples.begin(), samples.end());
        }
        return tone_in(heard, 0, machine->board().sound_rate()).loudness;
    };
    const int whole = loudness(0);
    EXPECT_GT(whole, 5000);
    EXPECT_NEAR(loudness(80), 0.71 * whole, 0.05 * whole);
}

}  // namespace
}  // namespace ivra
