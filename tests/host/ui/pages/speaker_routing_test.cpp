/*
 * Checks which of the player's speakers a game's sound parts reach in the different sound modes. A
 * SpeakerRouting is built from a game, a mode and a woofer flag, and answers with a mask of
 * speakers per part and a sentence for the player. One test compares both with a table. Another
 * compares the masks with what a SoundMixer puts out, so the two classes must change together.
 */
#include "host/ui/pages/speaker_routing.h"

#include <gtest/gtest.h>

#include <array>

#include "host/sound/sound_mixer.h"

namespace ivra {
namespace {

using enum SoundPartKind;

SoundPart part(SoundPartKind kind, SoundPlace at, bool is_optional) {
    SoundPart made;
    made.part = kind;
    made.at = at;
    made.is_optional = is_optional;
    return made;
}
SoundPart channel(SoundPartKind kind, SoundPlace at, uint8_t number) {
    SoundPart made = part(kind, at, false);
    made.channel = number;
    return made;
}

TEST(SpeakerRouting, TellsWhatIsHeardWhere) {
    // This game sets no sound parts, yet two masks are expected, so its parts come from a default.
    // It has nothing for a rear pair, so even Quad gives the stereo masks 1 and 2.
    Game plain;
    Game seats;
    seats.optional_speakers = true;
    seats.sound_parts = {part(Speaker, SoundPlace::FrontLeft, false), part(Speaker, SoundPlace::Base, false),
                         part(Speaker, SoundPlace::SeatLeft, true), part(Shaker, SoundPlace::Panel, true)};
    Game woofer;
    woofer.woofer = true;
    woofer.sound_parts = {channel(Speaker, SoundPlace::FrontRight, 3),
                          channel(Speaker, SoundPlace::DashLeft, 2), channel(Woofer, SoundPlace::Base, 1),
                          channel(Unwired, SoundPlace::None, 0)};
    const struct {
        const Game& game;
        SoundMode mode;
        bool cuts_woofer;
        // In stereo, left is 1 and right is 2. With four speakers, the front pair is 4 and 8, and
        // the rear pair is 16 and 32. A part heard on both sides has the sum, such as 4 + 8 = 12,
        // and 0 means not heard.
        std::vector<uint32_t> speakers;  // for each sound part, a mask of the player's speakers
        std::string sentence;
    } cases[] = {
        {plain, SoundMode::Quad, true, {1, 2}, "You hear the screen speakers."},
        {seats,
         SoundMode::Main,
         false,
         {1, 3, 0, 0},
         "You hear the screen speakers. Not heard: the panel shaker's signal and the seat speakers."},
        {seats,
         SoundMode::Mix,
         false,
         {1, 3, 1, 3},
         "You hear the screen speakers, the panel shaker's signal and the seat speakers."},
        {seats,
         SoundMode::Quad,
         false,
         {4, 12, 16, 48},
         "Front pair: the screen speakers. Rear pair: the panel shaker's signal and the seat speakers."},
        {seats,
         SoundMode::Optional,
         false,
         {0, 0, 1, 3},
         "You hear the panel shaker's signal and the seat speakers. Not heard: the screen speakers."},
        {woofer,
         SoundMode::Mix,
         true,
         {2, 3, 3, 0},
         "You hear the screen speakers, the woofer's lows and the dashboard speakers. Not heard: the fourth "
         "channel."},
        {woofer,
         SoundMode::Quad,
         true,
         {8, 12, 16, 32},
         "Front pair: the screen speakers and the dashboard speakers. Rear pair: the woofer and the fourth "
         "channel."},
    };
    for (const auto& [game, mode, cuts_woofer, speakers, sentence] : cases) {
        const SpeakerRouting routing(game, mode, cuts_woofer);
        std::vector<uint32_t> heard;
        for (const SoundPart& one : routing.parts()) heard.push_back(routing.speakers(one));
        EXPECT_EQ(heard, speakers) << sentence;
        EXPECT_EQ(routing.sentence(), sentence);
    }
}

// Plays a tone for each of the cabinet's sound parts. The page must light up exactly the speakers that play
// the tone.
TEST(SpeakerRouting, LightsTheSpeakersThatSound) {
    Game seats;
    seats.optional_speakers = true;
    // The order matters here and in the woofer's list: the part at index i is compared with the
    // tone in sample i of the two boards.
    seats.sound_parts = {
        part(Speaker, SoundPlace::FrontLeft, false), part(Speaker, SoundPlace::FrontRight, false),
        part(Speaker, SoundPlace::SeatLeft, true), part(Speaker, SoundPlace::SeatRight, true)};
    Game woofer;
    woofer.woofer = true;
    woofer.sound_parts = {channel(Speaker, SoundPlace::FrontLeft, 2),
                          channel(Speaker, SoundPlace::FrontRight, 3), channel(Woofer, SoundPlace::Base, 1),
                          channel(Unwired, SoundPlace::None, 0)};
    using enum SoundMode;
    for (const Game& game : {seats, woofer}) {
        for (const SoundMode mode : {Main, Optional, Mix, Quad}) {
            SoundMixer mixer(mode, 0);
            if (game.woofer) mixer.set_woofer({0, 44100});
            const SpeakerRouting routing(game, mode, false);
            for (size_t tone = 0; tone < 4; ++tone) {
                std::array<int16_t, 4> boards{};  // samples of both boards, left and right
                boards[tone] = 1000;
                const auto heard = mixer.mix(std::span(boards).first(2), std::span(boards).last(2));
                uint32_t speakers = 0;
                // The number of samples that come back tells whether two or four speakers play,
                // and so where the mask starts. If only sample 2 of four sounds, the mask is 4 <<
                // 2 = 16, the rear left speaker.
                for (size_t i = 0; i < heard.size(); ++i)
                    if (heard[i] != 0) speakers |= (heard.size() == 4 ? FrontLeftSpeaker : LeftSpeaker) << i;
                EXPECT_EQ(routing.speakers(routing.parts()[tone]), speakers)
                    << game.woofer << ", mode " << static_cast<int>(mode) << ", tone " << tone;
            }
        }
    }
}

TEST(SpeakerRouting, OnlyTheCabinetsOwnPartsCount) {
    Game game;
    game.cabinet = "upright";
    game.sound_parts = {part(Speaker, SoundPlace::Panel, false), part(Speaker, SoundPlace::Seat, false)};
    game.sound_parts[1].cabinet = "standard";
    // The first part names no cabinet and counts for this one. The second belongs to another
    // cabinet and is left out, but part_name() needs only the part and can still name it.
    EXPECT_EQ(SpeakerRouting(game, SoundMode::Main, false).parts().size(), 1u);
    EXPECT_EQ(part_name(game.sound_parts[1]), "Seat speaker");
}

}  // namespace
}  // namespace ivra
