// The SH-4's on-chip modules behind their registers: clock ratios, interrupt controller, three timers, four
// DMA channels, bus state controller, port A and performance counters. Registers lie in an image that the
// board owns; what moves by itself (timers, counters) is worked out from the core's time when somebody looks.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

namespace ivra {

class Sh4Core;

// An interrupt source: requested, how urgent, and the code that INTEVT tells the program.
struct Sh4IrqSource {
    uint32_t requested;
    uint32_t priority;  // 0: masked
    uint32_t vector;
    uint32_t code;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(requested, priority, vector, code);
    }
};

class Sh4OnChip {
public:
    static constexpr size_t image_size = 0x10000;

    Sh4OnChip(Sh4Core& core, std::span<uint8_t> image);
    void reset();

    // --- onchip.cpp: registers by their address in P4 or its mirror in area 7
    std::optional<uint64_t> read(uint32_t address, uint32_t size);
    bool write(uint32_t address, uint32_t size, uint64_t value);
    void accept_serial(bool on);  // the board wants SCI and SCIF registers answered
    uint32_t bus_cycles(uint32_t address, bool write) const;  // of one access to external memory
    uint32_t store_queue_target(uint32_t address) const;      // where a store queue's area leads

    // --- interrupts.cpp
    void set_nmi_line(bool level);
    void set_irl_pin(unsigned pin, bool low);  // pins 0 to 3, each an interrupt of its own
    void update_interrupts();                  // after a source, SR.BL or SR.IMASK changed
    bool interrupt_due() const;                // a source is chosen and its priority exceeds SR.IMASK
    uint32_t take_interrupt();                 // sets INTEVT; the vector's offset

    // --- timers.cpp: times are the core's cycles
    uint64_t next_underflow() const;  // of a timer that interrupts; far away when there is none
    void sync_timers(uint64_t time);
    uint32_t timer_period(unsigned channel) const;                   // cycles a count
    uint32_t timer_count_at(unsigned channel, uint64_t time) const;  // without changing anything
    bool timer_counts(unsigned channel) const;
    void count_cycles(uint32_t cycles);  // performance counters

    // --- dma.cpp
    bool dma_request() const;  // channel 0 waits for data that the board moves itself

private:
    Sh4Core& core_;
    std::span<uint8_t> image_;
};

}  // namespace ivra
