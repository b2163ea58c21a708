// Which parts of a cabinet's sound the player hears, and from which speakers.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "library/game.h"
#include "options/run_options.h"

namespace ivra {

// The player's speakers. Stereo sound uses LeftSpeaker and RightSpeaker. Four-channel sound uses the other
// four speakers.
enum Speaker : uint32_t {
    LeftSpeaker = 1,
    RightSpeaker = 2,
    FrontLeftSpeaker = 4,
    FrontRightSpeaker = 8,
    RearLeftSpeaker = 16,
    RearRightSpeaker = 32
};

class SpeakerRouting {
public:
    // `game.cabinet` is the chosen cabinet. If `cuts_woofer` is true, SoundMode::Mix leaves out the woofer's
    // high notes.
    SpeakerRouting(const Game& game, SoundMode mode, bool cuts_woofer);

    const std::vector<SoundPart>& parts() const { return parts_; }  // the parts of this cabinet
    uint32_t speakers(const SoundPart& part) const;  // the speakers that play the part; 0 if none
    uint32_t speakers() const;                       // all speakers that play something
    bool has_four_channels() const { return mode_ == SoundMode::Quad && wiring_ != Wiring::OneBoard; }

    std::string sentence() const;  // "You hear the screen speakers and the seat speakers."

private:
    enum class Wiring : uint8_t { OneBoard, OptionalBoard, Woofer };

    std::vector<SoundPart> parts_;
    Wiring wiring_;
    SoundMode mode_;
    bool cuts_woofer_;
};

std::string part_name(const SoundPart& part);  // "Left seat speaker"

}  // namespace ivra
