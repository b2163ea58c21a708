#include "machine/gaelco3d/link.h"

#include <algorithm>
#include <cstdio>
#include <functional>

namespace ivra::gaelco3d {

namespace {
constexpr uint16_t byte_word = 1 << 8, line_word = 1 << 9, frame_word = 1 << 10;
constexpr unsigned sender_place = 12;
constexpr std::chrono::seconds patience{2};
}  // namespace

LinkPort::LinkPort(const Game& game, const NetLinkSettings& settings) {
    if (game.link_cabinets == 0 || settings.board != NetBoardMode::Ring) return;
    number_ = std::min<unsigned>(settings.cabinet, most_cabinets - 1);
    cable_ = GaelcoLink::open(game, settings);
    cable_failed_ = !cable_;
    if (cable_failed_) std::fprintf(stderr, "ERROR: no link cable\n");
}

// --- The main processor's registers

uint8_t LinkPort::read_status() {
    deliver();
    if (no_byte_waits_) status_seen_ = true;
    return static_cast<uint8_t>(no_byte_waits_ | (own_line_ && all_lines_) << 1);
}

uint8_t LinkPort::read_data() {
    deliver();
    interrupt_ = false;
    no_byte_waits_ = true;
    if (loops_back_) return sent_;
    status_seen_ = false;
    return received_;
}

void LinkPort::write_data(uint8_t value) {
    sent_ = value;
    no_byte_waits_ = false;
    interrupt_ = true;  // sending also causes an interrupt
    under_way_.has_written = true;
    send(byte_word | (own_line_ ? line_word : 0) | value);
}

void LinkPort::hold_line_low(bool on) {
    if (own_line_ == !on) return;
    own_line_ = !on;
    send(own_line_ ? line_word : 0);
}

void LinkPort::send(uint16_t word) {
    if (cable_) cable_->send_word(static_cast<uint16_t>(number_ << sender_place | word));
}

void LinkPort::deliver() {
    while (!interrupt_ && !loops_back_ && no_byte_waits_ && status_seen_) {
        const auto next = under_way_.received.take();
        if (!next) return;
        const uint16_t word = next->value;
        auto& low_lines = under_way_.low_lines;
        low_lines[word >> sender_place] = !(word & line_word);
        all_lines_ = std::ranges::none_of(low_lines, std::identity());
        if (!(word & byte_word)) continue;
        received_ = static_cast<uint8_t>(word);
        no_byte_waits_ = status_seen_ = false;
        interrupt_ = true;
    }
}

// --- A frame

void LinkPort::begin_frame() {
    if (!cable_) return;
    const auto end = GaelcoLink::Clock::now() + patience;
    take_words();
    while (under_way_.neighbour_runs && under_way_.frames_ahead > 1) {
        if (GaelcoLink::Clock::now() >= end || !cable_->wait_for_word(end)) {
            under_way_.neighbour_runs = false;  // until the neighbour reports its next frame
            under_way_.frames_ahead = 0;
        }
        take_words();
    }
}

void LinkPort::end_frame(uint32_t frame_count) {
    send(frame_word | (frame_count & 0xFF));
    if (under_way_.neighbour_runs) ++under_way_.frames_ahead;
}

// Limits the number of words, so that this function returns even if new words keep arriving.
void LinkPort::take_words() {
    for (size_t taken = 0; taken < LinkWords::most; ++taken) {
        const auto word = cable_->take_word();
        if (!word) return;
        take_word(*word);
    }
}

void LinkPort::take_word(LinkWord word) {
    const unsigned sender = word.value >> sender_place;
    if (number_ != 0 && sender == number_) return;  // this cabinet's own word has gone round the ring
    if (word.value & frame_word) {
        // Count the neighbour as one frame ahead at most, even if it ran many frames while this cabinet was
        // paused. Otherwise, this cabinet would run just as many frames without waiting for the neighbour.
        under_way_.frames_ahead = under_way_.neighbour_runs ? std::max(under_way_.frames_ahead - 1, -1) : 0;
        under_way_.neighbour_runs = true;
        return;
    }
    if (number_ != 0) cable_->pass_on(word);
    if (!under_way_.has_written) return;
    LinkWords& unfinished = under_way_.unfinished[sender];
    unfinished.add(word);
    if (!(word.value & line_word)) return;
    while (const auto whole = unfinished.take()) under_way_.received.add(*whole);
}

LinkStatus LinkPort::status() const {
    if (cable_) return cable_->status();
    return {.wanted = cable_failed_, .failed = cable_failed_};
}

void LinkPort::state_loaded() {
    under_way_ = {};
    if (cable_) cable_->drop_words();
}

}  // namespace ivra::gaelco3d
