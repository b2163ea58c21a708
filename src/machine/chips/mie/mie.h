// Sega's MIE (315-6146): a Z80 at 16 MHz with memory, parallel ports, a UART for the JVS line and a second
// serial channel. The board's processors can access the MIE's memory and ports through a window.
//
// How to write a program for it
//
//   Memory   0000-07FF  ROM, where the Z80 starts. A larger ROM fills all addresses up to 7FFF.
//            7000-77FF  36 bytes that the Z80 shares with the board's processors, repeated every 64 bytes
//            7800-7FFF  RAM
//            8000-FFFF  RAM on the board, where the board's processors put programs
//
//   Ports    00-07  parallel ports; the board decides what they are wired to
//            08     directions of the parallel ports: 1 is an input. All are inputs after a reset.
//            0F     reads the 8 analog inputs in turn. A write starts again with the first input.
//            10-17  the UART, which works like a 16550. LSR is port 15. The baud rate is 921,600 / divisor.
//            30     Bits 0 to 5 enable interrupts. Bit 6 lets the board have the bus.
//            70     Bits 0 to 5 request interrupts. The UART also requests interrupt 3.
//                   In interrupt mode 2, interrupt n has the vector F2 + 2n.
//            90     JVS control
//            91     JVS state: 8E if every device has an address, 8C if not, 8D if there is no device
//
//   Upload   1. The Z80 starts in its ROM, sets bit 6 of port 30, and waits for a byte in memory to change.
//            2. A processor of the board requests the bus, which stops the Z80.
//            3. The processor writes a program to 8000, changes the byte and releases the bus.
//            4. The Z80 jumps to 8000.
//            The processor can also access memory and ports while the Z80 runs. For example, it can write to
//            port 70 to interrupt the Z80, or set bit 6 of port 30 if the Z80's program does not do so.
//
//   Packets  Layout: E0, node, length, data, sum. The length is the number of bytes that follow it.
//            The sum is node + length + all bytes of data.
//            After the first byte, D0 is escaped as D0 CF, and E0 as D0 DF.
//            E0 FF 03 F0 D9 CB resets all devices, and E0 FF 03 F1 01 F4 gives the first address.
//            E0 01 04 20 02 02 29 reads the switches of two players, two bytes each.
//
//   Speed    To set 115,200 baud: OUT 13h,80h / 10h,8 / 11h,0 / 13h,03h.
//
//   Send     1. Set bit 0 of port 90.
//            2. Wait until bit 5 of LSR is 1. Then write up to 16 bytes to port 10. Repeat this if necessary.
//            3. Wait until bit 6 of LSR is 1, which means that the last byte has been sent.
//            4. Clear bit 0 of port 90.
//
//   Receive  Whenever bit 0 of LSR is 1, read a byte from port 10.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <cstdio>
#include <span>

#include "machine/chips/idle_loop_finder.h"
#include "machine/chips/mie/host.h"
#include "machine/chips/mie/serial_channel.h"
#include "machine/chips/mie/uart.h"
#include "machine/chips/z80/z80.h"

namespace ivra {

class Mie : private Z80Bus {
public:
    static constexpr uint32_t clock = 16'000'000;  // Hz
    // Times on the JVS line are counted in line units. A second has 9,216,000,000 line units, and a cycle of
    // the Z80 has 576.
    static constexpr uint64_t line_clock = 9'216'000'000;
    static constexpr uint64_t cycle = line_clock / clock;
    static constexpr uint32_t shared_bytes = 0x8000;

    // `rom` and `shared_memory` must outlive the MIE.
    Mie(MieHost& host, std::span<const uint8_t> rom, std::span<uint8_t> shared_memory);

    // Connects the chip at the other end of the JVS line. Without such a chip, the MIE passes JVS packets to
    // its MieHost.
    void set_line(MieLine* line) { line_ = line; }
    void set_serial_device(MieSerialDevice* device) { serial_device_ = device; }

    // --- mie.cpp
    void reset();
    uint32_t run(uint32_t cycles);  // returns how many cycles passed, which can be slightly more
    uint64_t line_time() const { return (cycles_ - run_begin_) * cycle; }  // since the current run() began
    bool skips_idle_rounds = true;
    // Set this if the board calls inputs_changed() whenever an input of a parallel port changes.
    bool has_steady_inputs = false;
    void inputs_changed() { idle_loop_finder_.disturb(); }
    uint64_t skipped_cycles() const { return skipped_cycles_; }

    void receive_byte(uint8_t byte);
    void set_line_level(bool level);
    void raise_external_interrupt();
    void set_host_request(bool on) { regs_.host_request = on; }  // a processor of the board wants the bus
    bool host_requested() const { return regs_.host_request; }
    bool bus_granted() const { return regs_.host_request && regs_.interrupts_enabled & bus_request; }

    // --- memory.cpp and ports.cpp: accesses by the Z80 and by the board's processors
    uint8_t read(uint16_t address) override;
    void host_write(uint16_t address, uint8_t value);
    uint8_t io_read(uint16_t port) override;
    void io_write(uint16_t port, uint8_t value) override;

    // While a parallel port is an input, its latch has no effect.
    bool is_output(unsigned port) const { return !(regs_.inputs >> port & 1); }
    uint8_t latch(unsigned port) const { return regs_.latches[port]; }

    // --- trace.cpp
    // Writes all accesses by the board's processors to `file` from now on. When the Z80 first reaches the
    // address `start`, the Z80's accesses are written too, for `instructions` instructions.
    void set_trace(std::FILE* file, uint32_t instructions, uint16_t start);
    void trace_host_access(char kind, uint16_t address, uint8_t value);

    template <class Visitor>
    void visit_state(Visitor& v) {  // 3,259 bytes
        v(z80_, ram_, regs_, uart_, serial_, line_level_);
        if (v.keeps()) idle_loop_finder_.disturb();
    }

private:
    static constexpr uint8_t bus_request = 0x40;  // the bit of port 30 that lets the board have the bus

    // The state that a reset clears.
    struct Registers {
        std::array<uint8_t, 36> storage{};  // at 7000
        std::array<uint8_t, 8> latches{};
        uint8_t inputs = 0xFF;  // a set bit makes the port an input
        uint8_t interrupts_enabled = 0, interrupts_requested = 0;
        uint8_t port_50 = 0xFF, jvs_control = 0;
        bool host_request = false;
        uint8_t analog_channel = 0;
        bool external_interrupt = false;

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(storage);
            v.gap(28);
            v(latches, inputs, interrupts_enabled, interrupts_requested, port_50, jvs_control, host_request,
              analog_channel, external_interrupt);
        }
    };

    // --- mie.cpp
    void pass(uint64_t cycles);
    void skip_idle_rounds(uint64_t end);
    uint8_t due_interrupts() const;
    bool interrupt() const;
    uint8_t acknowledge() override;

    // --- memory.cpp
    void write(uint16_t address, uint8_t value) override;
    bool has_large_rom() const;

    // --- ports.cpp
    void set_directions(uint8_t inputs);
    void start_serial_transfer(uint8_t control);
    void control_jvs(uint8_t value);
    uint8_t jvs_status();

    // --- trace.cpp
    void trace_instruction();
    // report() logs each kind of unknown access once. For a port, pass PortRead or PortWrite plus the port's
    // number.
    enum Oddity : uint16_t {
        PortRead = 0,
        PortWrite = 256,
        RomWrite = 512,
        MemoryWrite,
        SerialCommand,
        oddities
    };
    void report(unsigned oddity, char kind, const char* what, uint16_t address, uint8_t value);

    MieHost& host_;
    std::span<const uint8_t> rom_;
    std::span<uint8_t> shared_;
    MieLine* line_ = nullptr;
    MieSerialDevice* serial_device_ = nullptr;
    bool line_level_ = false;

    Z80Core z80_{*this};
    std::array<uint8_t, 2048> ram_{};
    Registers regs_;
    MieUart uart_;
    MieSerialChannel serial_;
    uint64_t cycles_ = 0;
    uint64_t run_begin_ = 0;  // in cycles
    IdleLoopFinder<Z80Registers> idle_loop_finder_;
    uint64_t skipped_cycles_ = 0;

    std::bitset<oddities> reported_;
    std::FILE* trace_ = nullptr;
    uint32_t trace_left_ = 0;
    uint16_t trace_start_ = 0;
    bool trace_waits_ = false;
};

}  // namespace ivra
