// The SH-4's on-chip modules: clocks, interrupt controller, three timers, four DMA channels, bus state
// controller, port A and performance counters.
//
// The board owns the memory that holds their registers. Timers and counters are only updated when they are
// needed. A DMA transfer finishes as soon as it starts.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "base/bytes.h"
#include "machine/chips/sh4/onchip_registers.h"

namespace ivra {

class Sh4Core;

class Sh4OnChip {
public:
    static constexpr size_t image_size = 0x10000;

    Sh4OnChip(Sh4Core& core, std::span<uint8_t> image);

    // --- onchip.cpp: registers by their address in P4 or its mirror in area 7
    void reset();
    std::optional<uint64_t> read(uint32_t address, uint32_t size);
    bool write(uint32_t address, uint32_t size, uint64_t value);
    void accept_serial(bool on) { serial_ = on; }             // turns the SCI and SCIF registers on or off
    uint32_t bus_cycles(uint32_t address, bool write) const;  // CPU cycles for an access to external memory
    uint32_t store_queue_target(uint32_t address) const;      // the address that a store queue writes to

    // --- interrupts.cpp
    void set_nmi_line(bool level);
    void set_irl_pin(unsigned pin, bool low);  // pins 0 to 3 cause separate interrupts
    void update_interrupts();                  // call this after changing a source, SR.BL or SR.IMASK
    // Returns the number (0 to 44) of the most urgent interrupt source, even if SR.IMASK masks it. Empty if
    // there is no request, or if SR.BL blocks it.
    std::optional<unsigned> next_interrupt() const;
    bool interrupt_due() const;  // true if SR.IMASK lets the next interrupt through
    // Call this before SR changes. Sets INTEVT and returns the vector's offset from VBR.
    uint32_t take_interrupt();

    // --- timers.cpp. All times are in cycles of the core.
    uint64_t next_underflow() const;  // time of the next timer interrupt, or UINT64_MAX if there is none
    void sync_timers(uint64_t time);  // runs timers and counters up to `time`
    void set_time(uint64_t time);     // changes the time, but not the timers and counters
    uint32_t timer_period(unsigned channel) const;                   // cycles per count
    uint32_t timer_count_at(unsigned channel, uint64_t time) const;  // without updating the timer
    bool timer_counts(unsigned channel) const { return timer_on_[channel]; }

    // --- dma.cpp
    bool dma_request() const;  // true if channel 0 waits for the board to move its data

    template <class Visitor>
    void visit_state(Visitor& v);

private:
    // If two sources have the same priority, the lower number wins.
    enum Source {
        Nmi = 0,
        IrlLevel = 1,
        IrlPin = 16,
        Module = 20,
        Dmte = 22,
        Dmae = 26,
        Tuni = 27,
        Sources = 45
    };
    struct Interrupt {
        uint32_t requested;
        uint32_t priority;  // 0: masked
        uint32_t vector;    // offset from VBR
        uint32_t code;      // the value for INTEVT

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(requested, priority, vector, code);
        }
    };

    // --- onchip.cpp
    struct Row;
    struct Found {
        const Row& row;
        unsigned channel;
    };
    std::optional<Found> find(uint32_t address) const;
    template <class T>
    T get(Sh4OnChipRegister<T> reg) const {
        return load_le<T>(&image_[sh4_image_offset(reg.address)]);
    }
    template <class T>
    void set(Sh4OnChipRegister<T> reg, std::type_identity_t<T> value) {
        store_le<T>(&image_[sh4_image_offset(reg.address)], value);
    }
    uint32_t clock_ratio(unsigned lowest_bit, std::span<const uint8_t, 8> dividers) const;
    uint32_t bus_clock() const;  // CPU cycles per bus cycle
    uint32_t peripheral_clock() const;
    void write_frqcr(unsigned, uint32_t value);
    void write_qacr(unsigned queue, uint32_t value);
    uint16_t merge_port_a(uint32_t outputs, uint32_t others) const;
    uint32_t read_pdtra(unsigned);
    void write_pdtra(unsigned, uint32_t value);
    void write_scssr1(unsigned, uint32_t value);
    void write_scfsr2(unsigned, uint32_t value);

    // --- interrupts.cpp
    void reset_interrupts();
    void write_icr(unsigned, uint32_t value);
    void write_ipr(unsigned number, uint32_t value);

    // --- timers.cpp
    void reset_timers();
    uint64_t timer_ticks(unsigned channel, uint64_t time) const;
    void set_timer_control(unsigned channel, uint32_t value);
    void write_tstr(unsigned, uint32_t value);
    void write_tcnt(unsigned channel, uint32_t value);
    uint32_t read_tcnt(unsigned channel);
    void write_tcr(unsigned channel, uint32_t value);
    void write_pmcr(unsigned counter, uint32_t value);
    void write_pmctr(unsigned, uint32_t) {}
    uint32_t read_pmctr_high(unsigned counter);
    uint32_t read_pmctr_low(unsigned counter);
    uint32_t refreshes() const;
    void write_rtcsr(unsigned, uint32_t value);
    void write_rtcor(unsigned, uint32_t value);
    void write_rfcr(unsigned, uint32_t value);
    uint32_t read_rfcr(unsigned);

    // --- dma.cpp
    bool is_dma_register_of_board(uint32_t address) const;
    void check_dma_is_stopped(uint32_t address, unsigned channel) const;
    template <Sh4OnChipRegister<uint32_t> reg>
    void write_dma_setting(unsigned channel, uint32_t value) {
        check_dma_is_stopped(reg[channel].address, channel);
        set(reg[channel], value);
    }
    void write_chcr(unsigned channel, uint32_t value);
    void write_dmaor(unsigned, uint32_t value);
    void update_dma_interrupts();
    void run_dma(unsigned channel);
    uint32_t copy_units(uint32_t from, uint32_t to, uint32_t unit, uint32_t most);

    Sh4Core& core_;
    std::span<uint8_t> image_;
    bool serial_ = false;

    std::array<Interrupt, Sources> interrupts_{};
    int32_t chosen_ = -1;  // the source of the next interrupt, or -1 if there is none

    uint64_t synced_ = 0;  // when timers and counters were last brought up to date
    std::array<bool, 3> timer_on_{};
    std::array<uint32_t, 3> timer_count_{};
    std::array<bool, 2> counter_on_{};
    std::array<uint64_t, 2> counter_{};

    std::array<bool, 4> dma_running_{};
};

template <class Visitor>
void Sh4OnChip::visit_state(Visitor& v) {
    uint32_t pending = chosen_ >= 0;
    v.range(pending, 0, 1);
    v.range(chosen_, -1, Sources - 1);
    v(interrupts_);
    v.gap(4);  // dma_running_, always false between instructions
    v(timer_on_);
    v.gap(1);
    v(timer_count_, counter_on_);
    v.gap(2);
    v(counter_);
}

}  // namespace ivra
