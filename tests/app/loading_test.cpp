/*
 * Checks load_game() with a real display: leaving while the disk hangs, the picture and keys
 * during loading, and the section names that each machine accepts. A FileLease on the only chip
 * plays the slow disk, because the chip cannot be read while the lease is held. Since load()
 * returns only when loading is over, events are pushed into SDL's queue before it, and a lease
 * that must end during loading is released by another thread.
 */
#include "app/loading.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <optional>
#include <thread>

#include "base/file_lease.h"
#include "host/input/key_event.h"
#include "host/screen/window_test.h"
#include "host/ui/started_ivra.h"
#include "library/game_fixture.h"

namespace ivra {
namespace {

using testing::HasSubstr;

class Loading : public WindowTest, protected StartedIvra {
protected:
    void SetUp() override {
        WindowTest::SetUp();
        // A skip or a fatal failure in the base class only returns from its own SetUp(), so it
        // must be checked here before a display is made.
        if (IsSkipped() || HasFatalFailure()) return;
        std::filesystem::create_directory(here_ / "race");
        here_.write("race/chip", "a");
        ScreenSwitches switches;
        // Makes the display print the "WINFP" lines, by which a test can tell that the loading
        // picture was shown.
        switches.window_fingerprints = true;
        display_ = make_display({}, switches);
        ASSERT_TRUE(display_);
    }

    // Loads a game whose sections all have the same chip.
    std::variant<Game, RunEnd> load(const std::string& machine, const std::vector<std::string>& sections) {
        // For the sections "bootrom" and "mie", this becomes two JSON objects with a comma between
        // them, both with the same one-byte chip.
        std::string rows;
        for (const std::string& section : sections)
            rows += (rows.empty() ? "" : ",") + (R"({"name": ")" + section) +
                    R"(", "type": "concatenate", "data": [{"name": "chip", "size": 1}]})";
        EXPECT_TRUE(load_text(games_, list_of(R"({"name": "race", "mach": ")" + machine +
                                              R"(", "sections": [)" + rows + "]}")));
        RunOptions options;
        options.rom_dir = here_.path();
        return load_game({games_, choices_, *display_, keyboard_, gamepads_, dialog_, next_game_}, options,
                         "race");
    }

    // Must stand before chip_, whose initial value is made from it.
    const TemporaryFolder here_;
    const std::string chip_ = here_ / "race/chip";
    std::unique_ptr<Display> display_;
    ChosenGame next_game_;
};

TEST_F(Loading, IsLeftAtOnceWhileTheDiskHangs) {
    if (!FileLease(chip_).is_untouched()) GTEST_SKIP() << "no file of this disk can be kept closed";
    SDL_Event close{};
    close.type = SDL_EVENT_QUIT;
    const std::pair<SDL_Event, RunEnd> cases[] = {{close, RunEnd::Quit},
                                                  {key_event(SDLK_Q, true, SDL_KMOD_LCTRL), RunEnd::Quit},
                                                  {key_event(SDLK_C, true, SDL_KMOD_LCTRL), RunEnd::Closed},
                                                  {key_event(SDLK_ESCAPE, true), RunEnd::Closed}};
    SDL_Event held = key_event(SDLK_ESCAPE, true);  // held since before the game was chosen
    // A repeated Escape must not count as a new press. If it did, the first two cases would end
    // with Closed instead of Quit.
    held.key.repeat = true;
    for (auto [event, end] : cases) {
        // Held until the end of this pass, so loading cannot finish by itself and only the last
        // event can end it.
        const FileLease hanging(chip_);
        const auto start = std::chrono::steady_clock::now();
        for (SDL_Event other : {key_event(SDLK_RETURN, true), key_event(SDLK_F2, true), held, event})
            SDL_PushEvent(&other);
        const auto loaded = load("hikaru", {"bootrom"});
        EXPECT_TRUE(std::holds_alternative<RunEnd>(loaded) && std::get<RunEnd>(loaded) == end);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
    }
}

TEST_F(Loading, ShowsItsPictureAndKeepsNoKeyForTheGame) {
    if (!FileLease(chip_).is_untouched()) GTEST_SKIP() << "no file of this disk can be kept closed";
    std::optional<FileLease> slow(chip_);
    SDL_Event key = key_event(SDLK_RETURN, true);
    // Pushed before the thread starts. With an empty queue, the thread would release the chip at
    // once.
    SDL_PushEvent(&key);
    std::thread disk([&] {
        while (SDL_HasEvent(SDL_EVENT_KEY_DOWN)) std::this_thread::yield();
        // By now the key has been taken from the queue while the chip was still held, so it was
        // loading that received it.
        slow.reset();
    });
    std::variant<Game, RunEnd> loaded;
    const std::string told = errors_of([&] { loaded = load("hikaru", {"bootrom"}); });
    disk.join();
    EXPECT_THAT(told, HasSubstr("WINFP loading "));
    ASSERT_TRUE(std::holds_alternative<Game>(loaded));
    EXPECT_EQ(std::get<Game>(loaded).roms.size(), 1u);
    EXPECT_TRUE(keyboard_.is_down(SDLK_RETURN));  // the game will ignore the key until it is released
}

TEST_F(Loading, NamesTheSectionThatItsBoardDoesNotKnow) {
    const std::vector<std::string> gaelco3d = {"program0", "program1", "program2", "program3", "texture0",
                                               "texture1", "texture2", "texture3", "texture4", "texture5",
                                               "texture6", "texture7", "texmask",  "tms",      "adsp",
                                               "boot",     "pic"};
    const std::pair<const char*, std::vector<std::string>> machines[] = {
        {"hikaru", {"bootrom", "mie", "eprom", "maskrom", "io_rom", "drive_rom", "eeprom"}},
        {"gaelco3d", gaelco3d},
        {"footbpow", gaelco3d},
        {"speedup", gaelco3d},
        {"surfplnt", gaelco3d},
        {"rollext", {"rom0", "flash", "texture0", "texture1", "texture2", "texture3"}}};
    // The sections are copied, because the unknown one is added to them.
    for (auto [machine, sections] : machines) {
        sections.emplace_back("mask_rom");
        // The pattern must match the whole output, so there is exactly one line. The known
        // sections cause no line of their own, even "maskrom", which differs from the wrong name
        // by one character.
        EXPECT_THAT(errors_of([&] { load(machine, sections); }),
                    testing::MatchesRegex("game 'race': [^\n]*'mask_rom'[^\n]*\n"))
            << machine;
    }
    // For this machine, an unknown section name is no reason for a message.
    EXPECT_EQ(errors_of([&] { load("atvtrack", {"anything"}); }), "");
}

}  // namespace
}  // namespace ivra
