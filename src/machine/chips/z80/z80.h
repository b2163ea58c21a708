// Zilog Z80 (NMOS), with its undocumented instructions and flags.
//
// A board creates a core with its Z80Bus, drives the interrupt lines and calls step(). The board also keeps
// track of the time.
#pragma once

#include <cstdint>
#include <cstdio>
#include <utility>

#include "machine/chips/z80/bus.h"
#include "machine/chips/z80/registers.h"

namespace ivra {

class Z80Core {
public:
    explicit Z80Core(Z80Bus& bus) : bus_(bus) {}
    Z80Core(const Z80Core&) = delete;

    // --- Interrupt lines
    void set_int(bool active) { regs.int_line = active; }  // active until the board clears it
    void raise_nmi() { regs.nmi_pending = true; }

    // --- z80.cpp
    void reset();  // B to L and the alternate registers keep their values
    // Runs one instruction and returns its T-states. If an interrupt is accepted, the step includes the first
    // instruction of the handler.
    uint32_t step();

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(regs);
    }

    Z80Registers regs{};
    bool r_was_read = false;     // LD A,R sets this; the board clears it
    std::FILE* trace = nullptr;  // if set, every access to the bus is written to this file

    // --- For instructions
    void execute(uint8_t opcode);  // runs an opcode of the base group that has already been fetched
    void spend(int32_t cycles) { cycles_ += cycles; }
    uint32_t spent() const { return cycles_; }  // cycles of this step so far

    uint8_t read(uint16_t address);
    void write(uint16_t address, uint8_t value);
    uint8_t io_read(uint16_t port);
    void io_write(uint16_t port, uint8_t value);
    uint8_t fetch_opcode();
    uint8_t fetch_byte() { return read(regs.pc++); }
    uint16_t read_word(uint16_t address);
    uint16_t fetch_word();
    void push(uint16_t value);
    uint16_t pop();

    void set_flags(unsigned flags);  // also notes in `q` that the instruction computed flags
    // Returns HL. After a DD or FD prefix, returns IX+d or IY+d, which is in WZ.
    uint16_t memory_operand() const { return displaced ? regs.wz : regs.hl; }
    bool displaced = false;  // the instruction being run has a displacement

private:
    // --- z80.cpp
    void count_fetch() { regs.r = (regs.r & 0x80) | ((regs.r + 1) & 0x7F); }
    void accept_nmi();
    void accept_int();
    void clear_pv_after_ld_a_ir() {
        if (regs.after_ld_a_ir) regs.f() &= ~z80::flag_pv;
    }
    void begin_instruction() { regs.previous_q = std::exchange(regs.q, 0); }
    void trace_access(char kind, uint16_t address, uint8_t value) const;

    Z80Bus& bus_;
    uint32_t cycles_ = 0;               // cycles of the current step
    uint16_t instruction_address_ = 0;  // for the trace
};

inline uint8_t Z80Core::read(uint16_t address) {
    const uint8_t value = bus_.read(address);
    if (trace) [[unlikely]]
        trace_access('r', address, value);
    return value;
}

inline void Z80Core::write(uint16_t address, uint8_t value) {
    if (trace) [[unlikely]]
        trace_access('w', address, value);
    bus_.write(address, value);
}

inline uint8_t Z80Core::io_read(uint16_t port) {
    const uint8_t value = bus_.io_read(port);
    if (trace) [[unlikely]]
        trace_access('i', port, value);
    return value;
}

inline void Z80Core::io_write(uint16_t port, uint8_t value) {
    if (trace) [[unlikely]]
        trace_access('o', port, value);
    bus_.io_write(port, value);
}

inline uint8_t Z80Core::fetch_opcode() {
    count_fetch();
    return fetch_byte();
}

inline uint16_t Z80Core::read_word(uint16_t address) {
    const uint8_t low = read(address);
    return static_cast<uint16_t>(read(address + 1) << 8 | low);
}

inline uint16_t Z80Core::fetch_word() {
    const uint8_t low = fetch_byte();
    return static_cast<uint16_t>(fetch_byte() << 8 | low);
}

inline void Z80Core::push(uint16_t value) {
    write(--regs.sp, value >> 8);
    write(--regs.sp, value & 0xFF);
}

inline uint16_t Z80Core::pop() {
    regs.sp += 2;
    return read_word(regs.sp - 2);
}

inline void Z80Core::set_flags(unsigned flags) {
    regs.f() = static_cast<uint8_t>(flags);
    regs.q = z80::flags_53;
}

}  // namespace ivra
