/*
 * Works out the timers, performance counters and refresh count from the time, without counting
 * tick by tick. Timer counts and performance counters are stored as they were at synced_;
 * sync_timers() carries them forward to a later time and sets the underflow flags on the way.
 * Reads of TCNT and of the performance counters return these stored values, so they are only
 * current after a sync. RFCR is separate and follows core_.time() directly.
 */
#include <algorithm>
#include <limits>

#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

constexpr uint16_t tcr_icpf = 1 << 9, tcr_unf = 1 << 8, tcr_unie = 1 << 5;
constexpr uint16_t pmcr_clear = 1 << 13, pmcr_count = 3 << 14;
constexpr uint64_t pmctr_mask = (uint64_t{1} << 48) - 1;

// After an underflow, a timer continues from the value in TCOR.
uint32_t count_after(uint64_t ticks, uint32_t count, uint32_t constant) {
    if (ticks <= count) return count - static_cast<uint32_t>(ticks);
    // The tick after 0 loads the constant, so a full round takes constant + 1 ticks. With count 2
    // and constant 4, 5 ticks give 4 - (5 - 2 - 1) % 5 = 2. The divisor has 64 bits because
    // 0xFFFFFFFF + 1 would be 0 in 32 bits.
    return constant - static_cast<uint32_t>((ticks - count - 1) % (uint64_t{constant} + 1));
}

}  // namespace

void Sh4OnChip::reset_timers() {
    synced_ = 0;
    timer_on_ = {};
    timer_count_.fill(0xFFFFFFFF);
    counter_on_ = {};
    counter_ = {};
}

void Sh4OnChip::set_time(uint64_t time) {
    synced_ = time;
}

uint32_t Sh4OnChip::timer_period(unsigned channel) const {
    const uint32_t prescaler = get(tcr[channel]) & 7;
    if (prescaler > 4) core_.fatal("timer on the RTC or the external clock, not implemented", prescaler);
    return peripheral_clock() << (2 * prescaler + 2);
}

// A running timer counts whenever the time is a multiple of its period, no matter when it was started.
uint64_t Sh4OnChip::timer_ticks(unsigned channel, uint64_t time) const {
    if (!timer_on_[channel] || time <= synced_) return 0;
    const uint32_t period = timer_period(channel);
    // Counts the multiples of the period passed since synced_. With a period of 16, going from 15
    // to 17 is one tick, though only 2 units of time went by.
    return time / period - synced_ / period;
}

uint32_t Sh4OnChip::timer_count_at(unsigned channel, uint64_t time) const {
    return count_after(timer_ticks(channel, time), timer_count_[channel], get(tcor[channel]));
}

uint64_t Sh4OnChip::next_underflow() const {
    uint64_t next = std::numeric_limits<uint64_t>::max();
    for (unsigned channel = 0; channel < timer_on_.size(); ++channel) {
        if (!timer_on_[channel] || !(get(tcr[channel]) & tcr_unie)) continue;
        const uint32_t period = timer_period(channel);
        // The tick that reaches 0 is not yet the underflow, hence the + 1. With synced_ 20, period
        // 16 and count 2, it comes at (1 + 2 + 1) * 16 = 64.
        next = std::min(next, (synced_ / period + timer_count_[channel] + 1) * period);
    }
    return next;
}

void Sh4OnChip::sync_timers(uint64_t time) {
    if (time <= synced_) return;
    for (unsigned channel = 0; channel < timer_on_.size(); ++channel) {
        const uint64_t ticks = timer_ticks(channel, time);
        const bool underflow = ticks > timer_count_[channel];
        timer_count_[channel] = count_after(ticks, timer_count_[channel], get(tcor[channel]));
        if (underflow) set_timer_control(channel, get(tcr[channel]) | tcr_unf);
    }
    for (unsigned i = 0; i < counter_.size(); ++i) {
        if (counter_on_[i]) counter_[i] = (counter_[i] + time - synced_) & pmctr_mask;
    }
    // This comes last, because the ticks and counters above are measured from the old synced_.
    synced_ = time;
}

void Sh4OnChip::set_timer_control(unsigned channel, uint32_t value) {
    set(tcr[channel], static_cast<uint16_t>(value));
    interrupts_[Tuni + channel].requested = (value & tcr_unf) && (value & tcr_unie);
    update_interrupts();
}

// Writes can clear the flags, but not set them.
void Sh4OnChip::write_tcr(unsigned channel, uint32_t value) {
    constexpr uint32_t flags = tcr_icpf | tcr_unf;
    // A flag stays set only if it was set before and is written as 1. With both flags clear,
    // writing 0x120 stores 0x020.
    set_timer_control(channel, value & (get(tcr[channel]) | ~flags));
}

void Sh4OnChip::write_tstr(unsigned, uint32_t value) {
    set(tstr, static_cast<uint8_t>(value));
    for (unsigned channel = 0; channel < timer_on_.size(); ++channel)
        timer_on_[channel] = bit(value, channel);
}

uint32_t Sh4OnChip::read_tcnt(unsigned channel) {
    return timer_count_[channel];
}

void Sh4OnChip::write_tcnt(unsigned channel, uint32_t value) {
    timer_count_[channel] = value;
}

// --- Performance counters

void Sh4OnChip::write_pmcr(unsigned counter, uint32_t value) {
    if (value & pmcr_clear) counter_[counter] = 0;
    counter_on_[counter] = (value & pmcr_count) == pmcr_count;
    set(pmcr[counter], static_cast<uint16_t>(value & ~pmcr_clear));
}

uint32_t Sh4OnChip::read_pmctr_high(unsigned counter) {
    return static_cast<uint32_t>(counter_[counter] >> 32);
}

uint32_t Sh4OnChip::read_pmctr_low(unsigned counter) {
    return static_cast<uint32_t>(counter_[counter]);
}

// --- RFCR counts refreshes. Only an offset is stored for it. Its value is this offset, plus the number of
// refreshes since time 0.

uint32_t Sh4OnChip::refreshes() const {
    constexpr uint8_t clock_shifts[] = {0, 2, 4, 6, 8, 10, 11, 12};
    const unsigned clock = bits(get(rtcsr), 3, 3);
    if (clock == 0) return 0;
    const uint32_t period = (bus_clock() << clock_shifts[clock]) * ((get(rtcor) & 0xFF) + 1u);
    return static_cast<uint32_t>(core_.time() / period);
}

uint32_t Sh4OnChip::read_rfcr(unsigned) {
    return (get(rfcr) + refreshes()) & 0x3FF;
}

// The offset may wrap below 0. After 5 refreshes, writing 3 stores 65534, and (65534 + 5) & 0x3FF
// reads as 3 again.
void Sh4OnChip::write_rfcr(unsigned, uint32_t value) {
    set(rfcr, static_cast<uint16_t>(value - refreshes()));
}

void Sh4OnChip::write_rtcsr(unsigned, uint32_t value) {
    // The count is taken before the register changes, because refreshes() depends on it. Storing
    // it again afterwards makes a new offset, so RFCR keeps its value.
    const uint32_t count = read_rfcr(0);
    set(rtcsr, static_cast<uint16_t>(value));
    write_rfcr(0, count);
}

void Sh4OnChip::write_rtcor(unsigned, uint32_t value) {
    const uint32_t count = read_rfcr(0);
    set(rtcor, static_cast<uint16_t>(value));
    write_rfcr(0, count);
}

}  // namespace ivra
