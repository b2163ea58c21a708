/*
 * Plays known sounds through an AudioOutput and checks what arrives at the other end. Tests that
 * check samples use SDL's disk driver, whose output DiskDevice reads back. Tests of devices that
 * come and go run their own SoundServer, change its devices and ask it where the sound is playing.
 * They keep calling play(), because the output can also change its device there and not only in
 * device_added() and device_removed(). Each test declares its device or server before the output,
 * so that the output is destroyed first, and all of them are gone before TearDown() quits SDL.
 */
#include "host/sound/audio_output.h"

#include <SDL3/SDL.h>
#include <SDL3/SDL_main.h>
#include <gmock/gmock.h>

#include <functional>
#include <optional>

#include "host/sound/disk_device.h"
#include "host/sound/sound_server.h"

// SDL leaks some memory on PulseAudio's thread, and so does the D-Bus library.
extern "C" const char* __lsan_default_suppressions() {
    // LeakSanitizer finds this function by its name, which is why it has C linkage. Each line
    // names a function or library whose leaks are ignored.
    return "leak:SDL_realloc_REAL\nleak:libdbus\n";
}

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

// Overrides SDL_AUDIO_DRIVER.
void use_driver(const char* name) {
    // SDL reads this hint when its audio starts, so this must come before AudioOutput::open().
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, name, SDL_HINT_OVERRIDE);
}

// One frame of sound: 735 pairs are 1/60 s at 44100 Hz. All pairs are equal, so a test need not
// know which part of the sound it reads back.
std::vector<int16_t> frame(int16_t left, int16_t right) {
    std::vector<int16_t> samples;
    for (int i = 0; i < 735; ++i) samples.insert(samples.end(), {left, right});
    return samples;
}

struct AudioOutputTest : testing::Test {
    // Tells SDL that this is the main thread. Otherwise, SDL does not know this until its video is started.
    void SetUp() override { SDL_SetMainReady(); }
    void TearDown() override { SDL_Quit(); }  // also clears the hints
};

TEST_F(AudioOutputTest, PlaysOnFourChannelsAtTheChosenVolume) {
    DiskDevice device;
    const auto output = AudioOutput::open({.mode = SoundMode::Quad});
    ASSERT_TRUE(output);
    output->set_volume(50);
    output->play(frame(1000, -2000), frame(3000, 4000));
    EXPECT_THAT(device.sound(), ElementsAre(500, -1000, 1500, 2000));
}

// The device was opened with two channels. Quad needs four and is refused, while Mix adds both
// sounds on the same two: 1000 + 3000 = 4000 and -2000 + 4000 = 2000.
TEST_F(AudioOutputTest, TakesAnotherModeWhileItPlays) {
    DiskDevice device;
    const auto output = AudioOutput::open({.mode = SoundMode::Main});
    ASSERT_TRUE(output);
    EXPECT_FALSE(output->set_mode(SoundMode::Quad, 0)) << "two speakers are open";
    EXPECT_TRUE(output->set_mode(SoundMode::Mix, 0));
    output->play(frame(1000, -2000), frame(3000, 4000));
    EXPECT_THAT(device.sound(), ElementsAre(4000, 2000, 4000, 2000));
}

TEST_F(AudioOutputTest, WithoutADriverThereIsNone) {
    use_driver("none such");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(AudioOutput::open({}));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("ERROR: sound: "));
    // A failed open() must not leave SDL's audio running.
    EXPECT_FALSE(SDL_WasInit(SDL_INIT_AUDIO));
}

TEST_F(AudioOutputTest, WaitsForADeviceAndPlaysOnIt) {
    std::optional<DiskDevice> device;
    use_driver("disk");
    // The driver itself starts, but it cannot create its file in a folder that does not exist, so
    // opening the device fails.
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, "/no such folder/played", SDL_HINT_OVERRIDE);
    testing::internal::CaptureStderr();
    const auto output = AudioOutput::open({});
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("sound: no device, waiting for one\n"));
    ASSERT_TRUE(output);
    EXPECT_FALSE(output->has_device());
    // The volume is set while there is no device. It must still apply to the device that comes
    // later, where 1000 is heard as 500.
    output->set_volume(50);
    output->play(frame(1000, -2000), {});

    // The constructor points SDL's file hint at the new pipe, so the next attempt to open a device
    // succeeds.
    device.emplace();
    output->device_added(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK);
    ASSERT_TRUE(output->has_device());
    output->play(frame(1000, -2000), {});
    EXPECT_THAT(device->sound(), ElementsAre(500, -1000, 500, -1000));
}

// Returns the ID of the next playback device that came or went, or 0 after 30 s without any event.
// Other events are thrown away, including those of the server's microphone, which is a recording
// device.
SDL_AudioDeviceID wait_for(SDL_EventType type) {
    SDL_Event event;
    do {
        // In a do-while loop, `continue` goes on to the condition, so a matching event ends the
        // loop here.
        if (SDL_WaitEventTimeout(&event, 30'000)) continue;
        ADD_FAILURE() << "the device did not come or go";
        return 0;
    } while (event.type != type || event.adevice.recording);
    return event.adevice.which;
}

// Sixty frames of 735 pairs make one second of sound. The samples are 1, which is almost silent.
// The loop itself keeps no time.
void play_a_second(AudioOutput& output) {
    for (int i = 0; i < 60; ++i) output.play(frame(1, 1), {});
}

// Tries the condition again and again for up to 30 s, and at least once. The time is checked only
// between tries, so a condition that waits can make this take longer.
bool comes_true(const std::function<bool()>& condition) {
    const uint64_t end = SDL_GetTicks() + 30'000;
    while (!condition())
        if (SDL_GetTicks() > end) return false;
    return true;
}

// Waits until sound is playing on `device` and nowhere else. This can take a moment, because the server still
// lists streams that were just closed. False if it takes too long.
bool comes_to_play(SoundServer& server, const std::string& device) {
    // playing() joins the names of all streams' devices, so a second stream anywhere makes the
    // text differ.
    return comes_true([&] { return server.playing() == device; });
}

TEST_F(AudioOutputTest, PlaysElsewhereWhileItsDeviceIsAway) {
    SoundServer server;
    if (!server.is_there()) GTEST_SKIP() << "no PulseAudio";
    use_driver("pulseaudio");
    server.add("Speakers");
    const std::string headphones = server.add("Headphones");
    const auto output = AudioOutput::open({.device = "Headphones"});
    ASSERT_TRUE(output);
    EXPECT_THAT(audio_device_names(), UnorderedElementsAre("Speakers", "Headphones"));
    EXPECT_TRUE(comes_to_play(server, "Headphones"));

    // Drops the events from the start, so that the waits below see only the changes made here.
    SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
    server.remove(headphones);
    wait_for(SDL_EVENT_AUDIO_DEVICE_REMOVED);
    testing::internal::CaptureStderr();
    // Nobody calls device_removed() here: play() alone must find another device. The message must
    // appear only once, though two seconds are played.
    play_a_second(*output);
    EXPECT_TRUE(comes_to_play(server, "Speakers"));
    play_a_second(*output);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "sound: device 'Headphones' not found, using the system default\n");

    server.add("Headphones");
    wait_for(SDL_EVENT_AUDIO_DEVICE_ADDED);
    // The output must return to the chosen device by itself.
    play_a_second(*output);
    EXPECT_TRUE(comes_to_play(server, "Headphones"));

    output->set_device("");
    EXPECT_TRUE(comes_to_play(server, "Speakers"));
}

TEST_F(AudioOutputTest, PlaysTheOptionalSoundOnARearPair) {
    SoundServer server;
    if (!server.is_there()) GTEST_SKIP() << "no PulseAudio";
    use_driver("pulseaudio");
    server.add("Speakers");
    const auto output = AudioOutput::open({.mode = SoundMode::Quad});
    ASSERT_TRUE(output);
    EXPECT_EQ(server.speakers(), "front-left,front-right,rear-left,rear-right\n");
}

TEST_F(AudioOutputTest, OutlastsItsDeviceAndItsServer) {
    std::optional<SoundServer> server(std::in_place);
    if (!server->is_there()) GTEST_SKIP() << "no PulseAudio";
    use_driver("pulseaudio");
    const std::string speakers = server->add("Speakers");
    server->add("Headphones");
    const auto output = AudioOutput::open({});
    ASSERT_TRUE(output);
    ASSERT_TRUE(comes_to_play(*server, "Speakers"));

    server->remove(speakers);
    output->device_removed(wait_for(SDL_EVENT_AUDIO_DEVICE_REMOVED));
    // The result is not checked, because the next line fails with the actual names if the wait was
    // in vain.
    comes_true([] { return audio_device_names() == std::vector<std::string>{"Headphones"}; });
    EXPECT_THAT(audio_device_names(), ElementsAre("Headphones"));
    play_a_second(*output);
    EXPECT_TRUE(output->has_device()) << "the server chose another";
    EXPECT_TRUE(comes_to_play(*server, "Headphones"));

    server.reset();
    // More than one device may be reported as removed, so each is passed on until the output has
    // none left.
    EXPECT_TRUE(comes_true([&] {
        output->device_removed(wait_for(SDL_EVENT_AUDIO_DEVICE_REMOVED));
        play_a_second(*output);
        return !output->has_device();
    }));

    server.emplace();
    server->add("Speakers");
    // device_added() is not called, so playing alone must lead the output to the new server.
    EXPECT_TRUE(comes_true([&] {
        play_a_second(*output);
        return output->has_device();
    }));
    EXPECT_TRUE(comes_to_play(*server, "Speakers"));
}

TEST_F(AudioOutputTest, OutlastsDefaultDevicesThatComeAndGo) {
    SoundServer server;
    if (!server.is_there()) GTEST_SKIP() << "no PulseAudio";
    use_driver("pulseaudio");
    server.add("Speakers");
    const auto output = AudioOutput::open({});
    ASSERT_TRUE(output);
    // Each headset becomes the default and vanishes at once. The events are only collected here;
    // the loop below passes on the removals.
    for (int i = 0; i < 30; ++i) {
        const std::string headset = server.add("Headset");
        server.choose("Headset");
        server.remove(headset);
        SDL_PumpEvents();
        play_a_second(*output);
    }
    EXPECT_TRUE(comes_true([&] {
        for (SDL_Event event; SDL_PollEvent(&event);)
            if (event.type == SDL_EVENT_AUDIO_DEVICE_REMOVED) output->device_removed(event.adevice.which);
        play_a_second(*output);
        return server.playing() == "Speakers";
    }));
}

// PulseAudio can suspend a device, for example while another user is logged in to the desktop. It then
// requests no more sound, but closing the output must still work.
TEST_F(AudioOutputTest, EndsWhileItsServerAsksForNoSound) {
    SoundServer server;
    if (!server.is_there()) GTEST_SKIP() << "no PulseAudio";
    use_driver("pulseaudio");
    server.add("Speakers");
    auto output = AudioOutput::open({});
    ASSERT_TRUE(output);
    ASSERT_TRUE(comes_to_play(server, "Speakers"));
    server.suspend("Speakers");
    play_a_second(*output);
    // Destroys the output while the server still runs, so that the server can be asked afterwards.
    output.reset();
    EXPECT_TRUE(comes_to_play(server, ""));
}

TEST_F(AudioOutputTest, PlaysOnTheNextDeviceAfterTheLastWent) {
    SoundServer server;
    if (!server.is_there()) GTEST_SKIP() << "no PulseAudio";
    use_driver("pulseaudio");
    const std::string speakers = server.add("Speakers");
    const auto output = AudioOutput::open({});
    ASSERT_TRUE(output);
    server.remove(speakers);
    output->device_removed(wait_for(SDL_EVENT_AUDIO_DEVICE_REMOVED));
    server.add("Headphones");
    // The wait for the removal threw away all earlier events, so this one is not about the first
    // speakers.
    output->device_added(wait_for(SDL_EVENT_AUDIO_DEVICE_ADDED));
    EXPECT_TRUE(comes_true([&] {
        play_a_second(*output);
        return server.playing() == "Headphones";
    }));
}

}  // namespace
}  // namespace ivra
