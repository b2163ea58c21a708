/*
 * Runs whole games with a small test board and checks how GameRun reacts to keys, window events,
 * menu choices, sound, saved states and cards. A test usually sets board_.in_frame, which the
 * board calls in each frame with its number, and pushes events from there. GameRun handles them
 * after that frame, so their effect shows in the next one. The fixture keeps the board, the
 * display and the choices between runs, so a test can call run() several times. While a game is
 * paused no frame calls the hook, and a timer has to act instead.
 */
#include "host/run/game_run.h"

#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include "base/environment_variable.h"
#include "base/temporary_folder.h"
#include "base/text.h"
#include "host/input/key_event.h"
#include "host/input/virtual_device.h"
#include "host/menu_kit/fonts.h"
#include "host/run/test_board.h"
#include "host/screen/window_test.h"
#include "host/sound/disk_device.h"
#include "host/ui/started_ivra.h"
#include "host/ui/system_dialogs.h"
#include "machine/hikaru/cabinet/card/terminal.h"

namespace ivra {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Runs a small test board in a real window. Key presses are simulated as SDL events.
class GameRunTest : public WindowTest, protected StartedIvra {
protected:
    void SetUp() override {
        WindowTest::SetUp();
        // A skip or a failure in the base class only leaves its own SetUp(), so it must be checked
        // here before a display is opened.
        if (IsSkipped() || HasFatalFailure()) return;
        other_alphabets();  // logs a line when first called, so call it before a test captures the log
        // Frames follow each other without waiting. Tests that depend on real time switch this off
        // again.
        options_.unthrottled = true;
        choices_.change({{"paths", "states", folder_ / "states"}});
        open();
    }
    // Replaces the display by one made from the current options and switches. TestPicture reports
    // to picture_, where the tests read how often it was called.
    void open() {
        display_ = make_display(options_, switches_);
        ASSERT_TRUE(display_);
        display_->attach({"Small", std::make_unique<TestPicture>(picture_), 0});
    }
    // Makes new controls and a new GameRun for every call. The sound is moved into the run, so a
    // later run has none unless the test opens it again.
    RunEnd run() {
        Controls controls(keyboard_, gamepads_, game_, settings_);
        GameRun run({.game = game_,
                     .games = games_,
                     .choices = choices_,
                     .keyboard = keyboard_,
                     .board = board_,
                     .display = *display_,
                     .controls = controls,
                     .shaking_sound = ShakingSound(game_, board_.sound_rate()),
                     .dialog = dialog_,
                     .next_game = next_game_,
                     .options = options_,
                     .sound = std::move(sound_),
                     .keep_memories = [this](bool at_once) { kept_at_once_ += at_once; }});
        return run.run();
    }
    // SetUp() has already made a display from the old switches, so a new one must be opened.
    void take_window_pictures() {
        switches_.window_screenshots = folder_ / "window";
        switches_.screenshot_every = 1;
        open();
    }
    // How many columns of the test card a message covers. Empty while the picture is being written.
    std::optional<int> message_width(const std::string& picture) const {
        // A row has 640 pixels of 3 bytes, or 1920 bytes. Counting back from the end of the file
        // makes the length of its header irrelevant.
        constexpr size_t row = size_t{3} * 640, rows = 480, through_message = 446;
        const std::string bytes = folder_.read(picture);
        // A complete file is longer than its pixels alone, because it also has a header.
        if (bytes.size() <= rows * row) return {};
        const char* const pixels = &bytes[bytes.size() - rows * row + through_message * row];
        int covered = 0;
        // The test card grows brighter to the right: column 320 should have 320 * 255 / 640 = 127.
        // A column that is off by more than 1 counts as covered. The outer 8 columns on each side
        // are left out.
        for (int x = 8; x < 632; ++x)
            covered += std::abs(static_cast<uint8_t>(pixels[3 * x]) - x * 255 / 640) > 1;
        return covered;
    }
    // Pushes the key's press and release together, so both are already waiting when the run next
    // looks for events.
    static void press(SDL_Keycode key, SDL_Keymod modifiers = 0) {
        for (const bool down : {true, false}) {
            SDL_Event event = key_event(key, down, modifiers);
            SDL_PushEvent(&event);
        }
    }
    static void push(SDL_EventType type) {
        SDL_Event event{};
        event.type = type;
        SDL_PushEvent(&event);
    }

    const TemporaryFolder folder_;
    RunOptions options_;
    ScreenSwitches switches_;
    // Declared before display_, so that it is destroyed after the display and the TestPicture in
    // it.
    TestPicture::Calls picture_;
    std::unique_ptr<Display> display_;
    ChosenGame next_game_;
    TestBoard board_;
    std::unique_ptr<AudioOutput> sound_;  // for the next run
    // Counts only the calls of keep_memories that ask for it at once.
    int kept_at_once_ = 0;
};

TEST_F(GameRunTest, EndsForEachReason) {
    const auto close_window = [] { push(SDL_EVENT_QUIT); };
    const struct {
        const char* what;
        std::function<void()> in_third_frame;
        RunEnd end;
    } cases[] = {
        {"quit", [] { press(SDLK_Q, SDL_KMOD_RCTRL); }, RunEnd::Quit},
        {"close", [] { press(SDLK_C, SDL_KMOD_RCTRL); }, RunEnd::Closed},
        {"reset", [] { press(SDLK_R, SDL_KMOD_RCTRL); }, RunEnd::Restart},
        {"window closed", close_window, RunEnd::Quit},
        {"window closed after a reset",
         [&] {
             // Both events wait in the same frame. Closing the window must win over the restart,
             // though the restart was asked for first.
             press(SDLK_R, SDL_KMOD_RCTRL);
             close_window();
         },
         RunEnd::Quit},
        {"the board's own wish", [this] { board_.restart = true; }, RunEnd::Restart},
    };
    for (const auto& [what, in_third_frame, end] : cases) {
        // A new board counts its frames from zero again, which the hook and the check of the count
        // rely on.
        board_ = TestBoard();
        board_.in_frame = [&](uint32_t frame) {
            if (frame == 3) in_third_frame();
        };
        EXPECT_EQ(run(), end) << what;
        // The run must end right after the frame in which the reason arose, without a fourth one.
        EXPECT_EQ(board_.frame_count(), 3U) << what;
        // A quit event that is left in the queue would end the next case too early.
        SDL_FlushEvent(SDL_EVENT_QUIT);
    }
}

TEST_F(GameRunTest, EndsWhenThePlayerOpensAnotherGame) {
    ASSERT_TRUE(load_text(games_, list_of(R"({"name": "race", "mach": "hikaru", "sections": [{}]})")));
    SystemDialogs dialogs;
    dialogs.answer("/elsewhere/race.zip");
    board_.in_frame = [&](uint32_t frame) {
        if (frame == 1) dialog_.ask_for_game(display_->sdl_window(), "");
    };
    // At the real pace, the answer has two minutes to arrive. After that the run ends with
    // FrameLimit, and the test fails instead of hanging.
    options_.unthrottled = false;
    options_.stop_frame = 7200;  // two minutes
    EXPECT_EQ(run(), RunEnd::OtherGame);
    EXPECT_EQ(next_game_.name, "race");
    EXPECT_EQ(next_game_.folder, "/elsewhere");
}

TEST_F(GameRunTest, KeysPlayTheGameForAtLeastAFrame) {
    std::vector<uint16_t> switches;
    board_.in_frame = [&](uint32_t frame) {
        // The switches are noted before the key is pressed, so a press in frame 2 shows up in
        // frame 3. The release comes at the same moment, yet the game must see the key for one
        // whole frame.
        switches.push_back(board_.inputs.cabinet.switches[0]);
        if (frame == 2) press(SDLK_1);
    };
    options_.stop_frame = 4;
    run();
    EXPECT_EQ(switches, (std::vector<uint16_t>{0, 0, 0x8000, 0}));
}

// The player can change the keys in the menu during the game.
TEST_F(GameRunTest, OtherKeysPlayAsSoonAsTheyAreChosen) {
    std::vector<uint16_t> switches;
    board_.in_frame = [&](uint32_t frame) {
        switches.push_back(board_.inputs.cabinet.switches[0]);
        // From frame 3 on, the old key must do nothing: its press leaves frame 4 at 0. F9, pressed
        // in frame 4, sets the switch in frame 5.
        if (frame == 2) choices_.change({{"controls.", "1p_start", "key:F9"}});
        if (frame == 3) press(SDLK_1);
        if (frame == 4) press(SDLK_F9);
    };
    options_.stop_frame = 6;
    run();
    EXPECT_EQ(switches, (std::vector<uint16_t>{0, 0, 0, 0, 0x8000, 0}));
}

TEST_F(GameRunTest, EndsAtTheFrameLimitBeforeAnotherFrame) {
    options_.stop_frame = 2;
    EXPECT_EQ(run(), RunEnd::FrameLimit);
    // The board has already reached frame 2, so the second run must end before it runs or draws
    // another frame.
    EXPECT_EQ(run(), RunEnd::FrameLimit);
    EXPECT_EQ(board_.frame_count(), 2U);
    EXPECT_EQ(picture_.taken, 2U);
}

// Each change takes effect while the game runs.
TEST_F(GameRunTest, SpeakersPlayWhatThePlayerChooses) {
    DiskDevice speakers;
    sound_ = AudioOutput::open({.mode = SoundMode::Mix});
    ASSERT_TRUE(sound_);
    game_.woofer = true;
    board_.samples = {tone(400), tone(8000)};
    const auto choose = [this](const char* section, const char* key, const char* value) {
        choices_.change({{section, key, value}});
    };
    // The steps build on each other. The cutoff lowers the tone to 8000 / √2 = 5657, and half the
    // volume makes that 2828. With a tone of 16000, the same settings give 16000 / √2 / 2 = 5657.
    const struct {
        const char* what;
        std::function<void()> begin;
        int loudness;
    } steps[] = {
        {"the whole woofer", [&] { choose("sound.", "woofer_cutoff", "off"); }, 8000},
        {"a tone at the woofer's cutoff", [&] { choose("sound.", "woofer_cutoff", "120"); }, 5657},  // -3 dB
        {"half the volume", [&] { choose("sound", "volume", "50"); }, 2828},
        {"after the menu was open",
         [&] {
             press(SDLK_ESCAPE);
             press(SDLK_ESCAPE);
             // The louder tone changes the expected loudness, so this step cannot pass on what was
             // heard before the menu was opened.
             board_.samples[1] = tone(16000);
         },
         5657},
        {"in the background",
         [&] {
             choose("sound", "background", "off");
             push(SDL_EVENT_WINDOW_FOCUS_LOST);
         },
         0},
        {"in front again", [] { push(SDL_EVENT_WINDOW_FOCUS_GAINED); }, 5657},
    };
    const auto* step = steps;
    // The hook begins a step only once the one before it was heard, so the first must be begun
    // here.
    step->begin();
    int frames = 0;
    board_.in_frame = [&](uint32_t) {
        // A step is done after ten frames in a row with its loudness. A single miss starts the
        // count again.
        frames = speakers.plays(step->loudness) ? frames + 1 : 0;
        if (frames < 10) return;  // on a busy computer, the sound has gaps
        frames = 0;
        if (++step != std::end(steps))
            step->begin();
        else
            press(SDLK_Q, SDL_KMOD_RCTRL);
    };
    options_.unthrottled = false;
    options_.stop_frame = 7200;                                 // two minutes
    SDL_SetEventEnabled(SDL_EVENT_WINDOW_FOCUS_GAINED, false);  // the window itself may get the focus late
    const RunEnd end = run();
    // The setting belongs to SDL, not to this test, so it is restored for those that follow.
    SDL_SetEventEnabled(SDL_EVENT_WINDOW_FOCUS_GAINED, true);
    ASSERT_EQ(end, RunEnd::Quit) << step->what;
}

TEST_F(GameRunTest, PadShakesWithTheSeat) {
    const VirtualDevice pad({.name = "Pad"});
    game_.optional_vibration = true;
    board_.samples[1] = tone(16000);
    board_.in_frame = [&](uint32_t) {
        // Quits as soon as the pad shakes. If it never does, the run ends at the frame limit with
        // another result.
        if (pad.shaking.low != 0) press(SDLK_Q, SDL_KMOD_RCTRL);
    };
    options_.stop_frame = 100;
    EXPECT_EQ(run(), RunEnd::Quit);
}

// Calls the function on one of SDL's threads until it returns true.
class Until {
public:
    // The timer may call the function from now on, on another thread, so all that the function
    // uses must exist already and outlive this object. The timer keeps a pointer to the object,
    // which must therefore stay where it is.
    explicit Until(std::function<bool()> function) : function_(std::move(function)) {
        timer_ = SDL_AddTimer(10, call, this);
    }
    ~Until() { SDL_RemoveTimer(timer_); }

private:
    static Uint32 call(void* self, SDL_TimerID, Uint32 interval) {
        // SDL stops a timer whose callback returns 0, and otherwise calls it again after the
        // returned interval.
        return static_cast<Until*>(self)->function_() ? 0 : interval;
    }
    std::function<bool()> function_;
    SDL_TimerID timer_;
};

TEST_F(GameRunTest, PausedGameStandsStillAndIsDrawnAgainWhenItsWindowChanges) {
    take_window_pictures();
    board_.in_frame = [&](uint32_t frame) {
        if (frame != 3) return;
        press(SDLK_P);
        SDL_SetWindowSize(display_->sdl_window(), 800, 600);
    };
    const std::string drawn_again = folder_ / "window-again-000003.ppm";
    // The hook is no longer called once the game is paused, so the timer presses the key to quit.
    // It waits for the picture that is written when the paused game is drawn again.
    const Until quits([&] {
        if (!std::filesystem::exists(drawn_again)) return false;
        press(SDLK_Q, SDL_KMOD_RCTRL);
        return true;
    });
    EXPECT_EQ(run(), RunEnd::Quit);
    EXPECT_EQ(board_.frame_count(), 3U);
    EXPECT_EQ(kept_at_once_, 1);
    EXPECT_THAT(SDL_GetWindowTitle(display_->sdl_window()), HasSubstr("(paused)"));
}

TEST_F(GameRunTest, QuickStateBringsBoardAndPicturesBack) {
    board_.in_frame = [&](uint32_t frame) {
        if (frame == 1) press(SDLK_F4);  // no state is saved yet
        if (frame == 2) press(SDLK_F2);
        // Loading takes the board back to frame 2, so it comes to frame 5 a second time. The check
        // of restored keeps it from loading again without end.
        if (frame == 5 && picture_.restored == 0) press(SDLK_F4);
        if (frame == 6) press(SDLK_Q, SDL_KMOD_RCTRL);
    };
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    EXPECT_EQ(run(), RunEnd::Quit);
    const std::string path = folder_ / "states/small.ivrastate";
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "no state '" + path + "' to load yet\n");
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "saved state '" + path + "'\nloaded state '" + path + "'\n");
    EXPECT_EQ(picture_.restored, 2U);
    EXPECT_EQ(picture_.taken, 5U + 1U + 4U);  // 5 frames, the loaded state, then 4 more frames
}

TEST_F(GameRunTest, PictureTellsWhatBecameOfAState) {
    take_window_pictures();
    options_.stop_frame = 2000;
    const struct {
        SDL_Keycode key;
        std::function<void()> before;
    } cases[] = {{SDLK_F4, [] {}},  // no state is saved yet
                 {SDLK_F2, [] {}},
                 {SDLK_F4, [&] { folder_.write("states/small.ivrastate", "no state at all"); }},
                 {SDLK_F2, [&] {
                      // A file now has the name that the folder of states needs, so the state
                      // cannot be saved.
                      std::filesystem::remove_all(folder_ / "states");
                      folder_.write("states", "no folder");
                  }}};
    std::vector<int> widths;
    for (const auto& [key, before] : cases) {
        before();
        board_ = TestBoard();
        board_.in_frame = [&](uint32_t frame) {
            if (frame == 2) press(key);
            if (frame < 3) return;
            // Looks at the picture from two frames before, which must be complete by now: value()
            // throws if it is not.
            const std::string finished = format_text("window-game-%06u.ppm", frame - 2);
            const int width = message_width(finished).value();
            // Each case counts its frames from zero, so the names repeat. A picture left over from
            // an earlier case could be mistaken for a new one.
            std::filesystem::remove(folder_ / finished);
            if (width == 0) return;
            widths.push_back(width);
            press(SDLK_Q, SDL_KMOD_RCTRL);
        };
        EXPECT_EQ(run(), RunEnd::Quit);
    }
    ASSERT_EQ(widths.size(), 4U);
    // Compares the same key in both situations: loading without a state against loading a damaged
    // one. The longer message must cover over one and a half times as many columns.
    EXPECT_GT(widths[2], widths[0] * 3 / 2) << "it says more where one was refused";
    EXPECT_GT(widths[3], widths[1] * 3 / 2) << "it says more where it was not saved";
}

TEST_F(GameRunTest, MessageComesAndGoesOverAPausedGame) {
    take_window_pictures();
    board_.in_frame = [&](uint32_t frame) {
        if (frame != 3) return;
        press(SDLK_P);
        press(SDLK_F2);
    };
    bool was_there = false;
    const Until quits([&] {
        // While the picture is being written its width is unknown, and the last finding stands. So
        // an unfinished file counts neither as a message that came nor as one that went.
        const int width = message_width("window-again-000003.ppm").value_or(was_there);
        was_there |= width > 0;
        // Quits only after the message was seen and has gone again. If it never comes or never
        // goes, the run does not end.
        if (!was_there || width > 0) return false;
        press(SDLK_Q, SDL_KMOD_RCTRL);
        return true;
    });
    EXPECT_EQ(run(), RunEnd::Quit);
}

// Pressing the hotkey twice before the next frame must leave the cursor as it was. In full screen, the cursor
// is only visible while the bar is shown. So a hotkey that shows the cursor must also show the bar.
TEST_F(GameRunTest, CursorIsHiddenAndShownAndStaysSoInTheNextRun) {
    for (const char* where : {"window", "full screen"}) {
        std::vector<bool> visible;
        // One press hides the cursor, the next run leaves it hidden, two presses cancel out, and
        // the last one shows it. The round in full screen thus begins with a visible cursor again.
        for (const int presses : {1, 0, 2, 1}) {
            board_ = TestBoard();
            board_.in_frame = [&](uint32_t frame) {
                for (int i = 0; frame == 1 && i < presses; ++i) press(SDLK_F7);
                if (frame == 3) visible.push_back(SDL_CursorVisible());
                if (frame == 3) press(SDLK_Q, SDL_KMOD_RCTRL);
            };
            run();
        }
        EXPECT_THAT(visible, testing::ElementsAre(false, false, false, true)) << where;
        // After the second round, this brings the display back to a window.
        display_->toggle_full_screen();
    }
}

// If the player binds the mouse in the menu, the cursor disappears. A message must then say why, and how to
// open the menu again.
TEST_F(GameRunTest, CursorThatWentInTheMenuIsToldOfWhenItCloses) {
    constexpr const char *gun = "controls.hunt", *defaults = "Down Up Up Up Return";  // binds the mouse
    start(R"({"name": "hunt", "title": "Hunt", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Gun", "id": "gun", "analog": 0, "low": "left", "role": "gun_x"}]})",
          "hunt");
    const EnvironmentVariable page("IVRA_MENU_PAGE", "0"), often("IVRA_MENU_TEST", "2");
    options_.stop_frame = 5;  // the menu opens after frames 2 and 4
    // Only a cursor that disappears through the menu is told of. Each case first makes one change,
    // which stays for the cases after it: the last relies on the gun still being on the pad from
    // the third.
    const struct {
        const char* what;
        SettingChange before;
        const char *pressed, *told_key;
    } cases[] = {{"now hidden", {gun, "gun", "pad:leftx"}, defaults, "Escape"},
                 {"hidden before", {gun, "gun", {}}, defaults, nullptr},
                 {"nothing changed", {gun, "gun", "pad:leftx"}, "", nullptr},
                 {"another key", {"hotkeys", "menu", "F9, Escape"}, defaults, "F9"}};
    for (const char* where : {"window", "full screen"}) {
        for (const auto& [what, before, pressed, told_key] : cases) {
            SCOPED_TRACE(std::string(what) + ", " + where);
            // The keys that are pressed in the menu are set for this case only, as the variable
            // goes out of scope with it.
            const EnvironmentVariable keys("IVRA_MENU_KEYS", pressed);
            choices_.change({before});
            board_ = TestBoard();
            testing::internal::CaptureStdout();
            run();
            const std::string told = testing::internal::GetCapturedStdout();  // also has lines about mice
            // Drops what was printed before the message. If there is none, find() returns npos,
            // and min() turns that into the end of the text, where substr() gives an empty string.
            // The menu opens twice, but the message must come once.
            EXPECT_EQ(told.substr(std::min(told.find("Cursor"), told.size())),
                      !told_key ? ""
                                : "Cursor hidden: the mouse controls the game. " + std::string(told_key) +
                                      " opens the menu\n");
        }
        // Gives the menu its usual key back, as the first case of the next round expects Escape.
        choices_.change({{"hotkeys", "menu", {}}});
        display_->toggle_full_screen();
    }
}

// Loading a state also restores its card. This must not cause a message, because the game has not moved the
// card.
TEST_F(GameRunTest, TellsOfCardsOnlyWhatTheGameDoes) {
    CardTerminal game;
    game.reader.set_card_folder(game.folder.path());
    board_.cards = &game.reader;
    int frame = 0;  // loading the state does not change this, unlike the board's frame count
    board_.in_frame = [&](uint32_t) {
        // The state is saved while the ejected card waits in the reader, and the player takes the
        // card afterwards. Loading the state puts it back, and the frames up to the eighth leave
        // time for a wrong message.
        ++frame;
        if (frame == 2) game.ask(0xB0);                       // a new card
        if (frame == 3) game.ask(0xD0, "1"), game.ask(0x80);  // opens the slot and ejects the card
        if (frame == 4) press(SDLK_F2);
        if (frame == 5) press(SDLK_F6);
        if (frame == 6) press(SDLK_F4);
        if (frame == 8) press(SDLK_Q, SDL_KMOD_RCTRL);
    };
    testing::internal::CaptureStdout();
    run();
    const std::string told = testing::internal::GetCapturedStdout();
    EXPECT_THAT(told, StartsWith("New card dispensed: take it with F6\n"));
    EXPECT_THAT(told, HasSubstr("Card removed: card-1\n"));
    // Nothing may follow the line about the loaded state.
    EXPECT_THAT(told, EndsWith("small.ivrastate'\n"));
}

TEST_F(GameRunTest, StatesAreSavedAtTheListedFrames) {
    const std::filesystem::path here = std::filesystem::current_path();
    // The listed states are saved under a relative name, so they end up in the current folder. It
    // is changed back at the end, before the temporary folder is removed.
    std::filesystem::current_path(folder_.path());
    // Frame 9 lies beyond the limit of 5, so only two states are saved.
    options_.save_frames = {2, 4, 9};
    options_.stop_frame = 5;
    testing::internal::CaptureStdout();
    run();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "saved state 'small-000002.ivrastate'\nsaved state 'small-000004.ivrastate'\n");
    EXPECT_EQ(folder_.entries(), 2U);
    std::filesystem::current_path(here);
}

TEST_F(GameRunTest, RefusedStateLeavesTheGameAsItWas) {
    std::filesystem::create_directories(folder_ / "states");
    folder_.write("states/small.ivrastate", "no state at all");
    board_.in_frame = [&](uint32_t frame) {
        if (frame == 2) press(SDLK_F4);
        if (frame == 3) press(SDLK_Q, SDL_KMOD_RCTRL);
    };
    testing::internal::CaptureStderr();
    run();
    const std::string path = folder_ / "states/small.ivrastate";
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: load state: '" + path +
                                                          "' is missing or is not a state of this build\n" +
                                                          "ERROR: failed to load state '" + path + "'\n");
    // The count goes on to 3, so the refused state neither set the board back nor ended the run.
    EXPECT_EQ(board_.frame_count(), 3U);
}

}  // namespace
}  // namespace ivra
