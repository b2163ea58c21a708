/*
 * Works out which of the player's speakers reproduce each part of a cabinet's sound, and puts the
 * result into words. The constructor settles the wiring and the list of parts, which stay fixed
 * afterwards. speakers(part) turns wiring, mode, channel and place into a set of Speaker bits. The
 * other speakers() and sentence() call it for each part, so both follow the same rules.
 */
#include "host/ui/pages/speaker_routing.h"

#include <algorithm>
#include <array>

namespace ivra {

namespace {

constexpr uint32_t front_pair = FrontLeftSpeaker | FrontRightSpeaker;
constexpr uint32_t rear_pair = RearLeftSpeaker | RearRightSpeaker;

// Returns the speakers in `pair` that play the part. Parts at FrontLeft or SeatLeft play only on the left,
// and parts at FrontRight or SeatRight only on the right. All other parts play on both sides.
uint32_t side_of(const SoundPart& part, uint32_t pair) {
    // `left` keeps whichever left speaker the pair contains, so the same code serves stereo, front
    // and rear. For front_pair, which is 12, `left` is 4 and the right side is 12 & ~4 = 8.
    const uint32_t left = pair & (LeftSpeaker | FrontLeftSpeaker | RearLeftSpeaker);
    if (part.at == SoundPlace::FrontLeft || part.at == SoundPlace::SeatLeft) return left;
    if (part.at == SoundPlace::FrontRight || part.at == SoundPlace::SeatRight) return pair & ~left;
    return pair;
}

constexpr uint32_t both = LeftSpeaker | RightSpeaker;

// sentence() names whole groups, such as "the seat speakers", in this order.
enum class Group : uint8_t { Screen, Woofer, PanelShaker, Seat, SeatShaker, Unwired, Dash };
constexpr size_t groups = static_cast<size_t>(Group::Dash) + 1;

// Woofers, shakers and unwired parts are sorted by kind first, and only speakers by place. A
// speaker that is neither at the seat nor on the dashboard counts as a screen speaker, even at
// None.
Group group_of(const SoundPart& part) {
    using Place = SoundPlace;
    switch (part.part) {
        case SoundPartKind::Woofer: return Group::Woofer;
        case SoundPartKind::Shaker: return part.at == Place::Seat ? Group::SeatShaker : Group::PanelShaker;
        case SoundPartKind::Unwired: return Group::Unwired;
        case SoundPartKind::Speaker: break;
    }
    if (part.at == Place::SeatLeft || part.at == Place::SeatRight || part.at == Place::Seat)
        return Group::Seat;
    return part.at == Place::DashLeft || part.at == Place::DashRight ? Group::Dash : Group::Screen;
}

using Names = std::vector<std::string_view>;

// "one", "one and two", "one, two and three".
std::string joined(const Names& names) {
    std::string text;
    for (size_t i = 0; i < names.size(); ++i) {
        if (i > 0) text += i + 1 == names.size() ? " and " : ", ";
        text += names[i];
    }
    return text;
}

}  // namespace

// A woofer takes precedence over optional boards when the wiring is chosen. `cuts_woofer_` is true
// only for a game with a woofer in Mix, so sentence() can test it alone.
SpeakerRouting::SpeakerRouting(const Game& game, SoundMode mode, bool cuts_woofer)
    : wiring_(game.woofer                                         ? Wiring::Woofer
              : game.optional_speakers || game.optional_vibration ? Wiring::OptionalBoard
                                                                  : Wiring::OneBoard),
      mode_(mode),
      cuts_woofer_(game.woofer && mode == SoundMode::Mix && cuts_woofer) {
    for (const SoundPart& part : game.sound_parts)
        if (part.cabinet.empty() || part.cabinet == game.cabinet) parts_.push_back(part);
    // A game that lists no parts at all gets two, one for each side, so that there is still
    // something to route.
    if (game.sound_parts.empty()) {
        parts_.resize(2);
        parts_[0].at = SoundPlace::FrontLeft;
        parts_[1].at = SoundPlace::FrontRight;
    }
}

uint32_t SpeakerRouting::speakers(const SoundPart& part) const {
    // With a woofer, channels 0 and 1 belong to the woofer's board, and channels from 2 up are
    // main. A part without a channel counts as channel 0, so it is not main.
    const bool is_main = wiring_ == Wiring::Woofer ? part.channel.value_or(0) >= 2 : !part.is_optional;
    // With one board the mode makes no difference: even Quad plays in stereo, and
    // has_four_channels() is then false.
    if (wiring_ == Wiring::OneBoard) return side_of(part, both);
    if (is_main) {
        if (mode_ == SoundMode::Optional) return 0;
        return side_of(part, mode_ == SoundMode::Quad ? front_pair : both);
    }
    if (mode_ == SoundMode::Main) return 0;
    if (wiring_ == Wiring::OptionalBoard) return side_of(part, mode_ == SoundMode::Quad ? rear_pair : both);
    // The woofer's board has two outputs: one for the woofer, and one that most cabinets leave unconnected.
    const bool is_woofer = part.channel == 1;
    // Quad gives each output of the woofer's board a rear speaker of its own. In the remaining
    // modes, the other output stays silent.
    if (mode_ == SoundMode::Quad) return is_woofer ? RearLeftSpeaker : RearRightSpeaker;
    return is_woofer ? both : 0;
}

uint32_t SpeakerRouting::speakers() const {
    uint32_t all = 0;
    for (const SoundPart& part : parts_) all |= speakers(part);
    return all;
}

std::string SpeakerRouting::sentence() const {
    // The order must be that of Group, because a group's number is the index into this array.
    const std::array<std::string_view, groups> names = {
        "the screen speakers",       cuts_woofer_ ? "the woofer's lows" : "the woofer",
        "the panel shaker's signal", "the seat speakers",
        "the seat shaker's signal",  "the fourth channel",
        "the dashboard speakers",
    };
    std::array<bool, groups> is_there{};
    std::array<uint32_t, groups> heard_on{};
    for (const SoundPart& part : parts_) {
        const auto group = static_cast<size_t>(group_of(part));
        is_there[group] = true;
        // The bits of all parts in a group are combined, such as those of a left and a right seat
        // speaker. The group is then named once, and it is silent only if none of its parts is
        // heard.
        heard_on[group] |= speakers(part);
    }
    Names front, rear, silent;
    for (size_t i = 0; i < groups; ++i) {
        if (!is_there[i]) continue;
        // The stereo bits lie outside rear_pair, so in stereo every group that is heard goes to
        // `front`.
        Names& names_there = heard_on[i] == 0 ? silent : heard_on[i] & rear_pair ? rear : front;
        names_there.push_back(names[i]);
    }
    const auto or_nothing = [](const Names& list) { return list.empty() ? "nothing" : joined(list); };
    std::string text = "You hear " + or_nothing(front) + ".";
    if (has_four_channels())
        text = "Front pair: " + or_nothing(front) + ". Rear pair: " + or_nothing(rear) + ".";
    if (!silent.empty()) text += " Not heard: " + joined(silent) + ".";
    return text;
}

std::string part_name(const SoundPart& part) {
    switch (part.part) {
        case SoundPartKind::Woofer: return "Woofer";
        case SoundPartKind::Shaker: return part.at == SoundPlace::Seat ? "Seat shaker" : "Panel shaker";
        case SoundPartKind::Unwired: return "Fourth channel (no speaker on the cabinet)";
        case SoundPartKind::Speaker: break;
    }
    switch (part.at) {
        case SoundPlace::FrontLeft: return "Left screen speaker";
        case SoundPlace::FrontRight: return "Right screen speaker";
        case SoundPlace::SeatLeft: return "Left seat speaker";
        case SoundPlace::SeatRight: return "Right seat speaker";
        case SoundPlace::Seat: return "Seat speaker";
        case SoundPlace::DashLeft: return "Left dashboard speaker";
        case SoundPlace::DashRight: return "Right dashboard speaker";
        case SoundPlace::None:
        case SoundPlace::Base:
        case SoundPlace::Panel: break;
    }
    // Reached by a speaker at None, Base or Panel, places that have no name of their own here.
    return "Speaker";
}

}  // namespace ivra
