/*
 * Carries bytes and sense levels between the main MIE and a board's chip, and turns the cabinet's
 * inputs into port levels. push() queues a byte for the chip, and run() hands it over once the
 * chip's time reaches its due time. What the chip sends waits in a second queue until deliver()
 * passes it to the MIE. The line time must be set before push(), because the times there are
 * relative to it.
 */
#include "machine/hikaru/cabinet/io_line_board.h"

#include <algorithm>
#include <span>

#include "base/fatal.h"

namespace ivra::hikaru {

void IoLineBoard::reset() {
    // The chip comes first because scan_inputs() times the coins by now(), which is the chip's own
    // clock.
    reset_chip();
    from_mie_ = to_mie_ = {};
    line_time_ = 0;
    line_level_ = false;
    coins_ = {};
    scan_inputs();
}

void IoLineBoard::run(uint64_t until) {
    scan_inputs();
    while (now() < until) {
        if (from_mie_.next_due() <= now())
            receive(from_mie_.take().value);
        else
            run_chip(std::min(until, from_mie_.next_due()));
    }
}

// --- The line

void IoLineBoard::push(uint8_t byte, uint64_t time) {
    const uint64_t due = line_time_ + time + wiring_.line_delay;
    // The chip's program can't be taken back to an earlier time, so a late byte ends the
    // emulation.
    if (due < now())
        fatal("%s: a byte of the MIE due where the chip has been: the chip too far ahead", wiring_.board);
    if (from_mie_.full()) fatal("%s: more bytes from the MIE than the line holds", wiring_.board);
    from_mie_.put({due, false, byte});
}

void IoLineBoard::send(uint8_t byte, uint64_t due) {
    queue_for_mie({due, false, byte});
}

void IoLineBoard::set_line_level(bool level, uint64_t due) {
    if (level == line_level_) return;
    line_level_ = level;
    queue_for_mie({due, true, level});
}

void IoLineBoard::queue_for_mie(const Entry& entry) {
    if (to_mie_.full()) fatal("%s: more for the MIE than the line holds", wiring_.board);
    to_mie_.put(entry);
}

uint64_t IoLineBoard::next_due() const {
    return to_mie_.next_due();
}

void IoLineBoard::deliver(Mie& mie, uint64_t until) {
    // The count is checked too because next_due() of an empty queue is ~0, which an `until` of ~0
    // would match.
    while (to_mie_.count != 0 && to_mie_.next_due() <= until) {
        const Entry entry = to_mie_.take();
        if (entry.is_level)
            mie.set_line_level(entry.value != 0);
        else
            mie.receive_byte(entry.value);
    }
}

bool IoLineBoard::has_possible_times() const {
    constexpr uint64_t longest_way = Mie::line_clock / 100;  // 10 ms; every byte arrives much sooner
    const auto arrives = [&](const Queue& queue) {
        return std::ranges::all_of(std::span(queue.entries).first(queue.count),
                                   [&](const Entry& entry) { return entry.due <= now() + longest_way; });
    };
    const auto ends = [&](const CoinSlot& slot) {
        return slot.phase == CoinSlot::Phase::Idle || slot.phase_end <= now() + CoinSlot::phase_time;
    };
    return arrives(from_mie_) && arrives(to_mie_) && std::ranges::all_of(coins_, ends);
}

void IoLineBoard::Queue::put(const Entry& entry) {
    const auto end = entries.begin() + count++;
    // An entry goes after those with the same time, so they leave in the order they came. Example:
    // 20 added to 10, 20, 30 goes to index 2. The caller must have checked full(), since the shift
    // needs a free place at the end.
    const auto place = std::upper_bound(entries.begin(), end, entry.due,
                                        [](uint64_t due, const Entry& other) { return due < other.due; });
    std::shift_right(place, end + 1, 1);
    *place = entry;
}

IoLineBoard::Entry IoLineBoard::Queue::take() {
    const Entry first = entries[0];
    std::shift_left(entries.begin(), entries.begin() + count--, 1);
    return first;
}

// --- Inputs

void IoLineBoard::add_coin(unsigned slot) {
    ++coins_[slot].waiting;
}

bool IoLineBoard::CoinSlot::pressed(uint64_t now) {
    // A phase is timed from the scan that notices the change, so rare scans lengthen phases but
    // don't skip one. When Released ends, a waiting coin is pressed in this same call.
    if (phase != Phase::Idle && now >= phase_end) {
        phase = phase == Phase::Pressed ? Phase::Released : Phase::Idle;
        phase_end = now + phase_time;
    }
    if (phase == Phase::Idle && waiting != 0) {
        --waiting;
        phase = Phase::Pressed;
        phase_end = now + phase_time;
    }
    return phase == Phase::Pressed;
}

void IoLineBoard::scan_inputs() {
    const auto closed = [](bool is_closed, unsigned source) { return uint64_t{is_closed} << source; };
    using Wiring = IoBoardWiring;
    // Wiring::on keeps `sources` from being 0, so the first scan differs from the initial
    // `sources_` and fills input_levels_.
    uint64_t sources = uint64_t{inputs_.system} << Wiring::system(0) | closed(true, Wiring::on);
    for (unsigned i = 0; i < 2; ++i) {
        sources |= uint64_t{inputs_.switches[i]} << Wiring::player(i, 0);
        sources |= closed(coins_[i].pressed(now()), Wiring::coin(i));
    }
    std::array<uint8_t, 8> high_bytes;
    std::ranges::transform(inputs_.analog, high_bytes.begin(), [](uint16_t value) { return value >> 8; });
    if (sources == sources_ && high_bytes == analog_) return;
    sources_ = sources;
    analog_ = high_bytes;
    // During this call, input_levels_ still holds the old levels, while analog_ is already new.
    inputs_changed();
    for (unsigned port = 0; port < input_levels_.size(); ++port) {
        // Example: in port 0 of the 837-13741, `on` clears bits 2 and 3, which gives F3. A coin in
        // slot 0 also clears bit 4, which gives E3.
        uint8_t levels = 0xFF;
        for (unsigned bit = 0; bit < 8; ++bit)
            levels &= static_cast<uint8_t>(~((sources >> wiring_.inputs[port][bit] & 1) << bit));
        input_levels_[port] = levels;
    }
}

}  // namespace ivra::hikaru
