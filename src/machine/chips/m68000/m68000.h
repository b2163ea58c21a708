// Motorola MC68000. Its bus accesses come in the same order as on the chip, and each takes 4 cycles.
//
// A board creates a core with its M68000Bus. m68k/processor.h explains how to run the core.
#pragma once

#include <concepts>
#include <cstdint>
#include <optional>

#include "machine/chips/m68000/bus.h"
#include "machine/chips/m68000/instructions.h"
#include "machine/chips/m68000/registers.h"
#include "machine/chips/m68k/processor.h"

namespace ivra {

class M68000Core : public m68k::Processor<M68000Core> {
public:
    explicit M68000Core(M68000Bus& bus) : bus_(bus), functions_(m68000_functions()) {}
    M68000Core(const M68000Core&) = delete;

    // --- m68000.cpp
    void reset();
    uint32_t step();  // runs an instruction or accepts an interrupt; returns how many cycles passed
    bool execute();   // runs an instruction, without interrupts or tracing; false after an address error
    bool idle() { return bus_.idle(); }

    M68000Registers regs{};

    // --- For instructions. After an address error, the instruction runs to its end, but no longer accesses
    // the bus. The core then undoes all register changes since the error.
    using Space = m68k::Space;

    void work(unsigned count) { cycles += count; }  // takes time without using the bus

    template <std::unsigned_integral T>
    T read(uint32_t address, Space space = Space::Data);
    template <std::unsigned_integral T>
    void write(uint32_t address, T value);
    template <std::unsigned_integral T>
    void write_low_word_first(uint32_t address, T value);
    // MOVEM reads one more word than it needs.
    void read_one_more(uint32_t address, Space space) { read<uint16_t>(address, space); }
    void push(uint32_t value) {
        regs.sp() -= 4;
        write(regs.sp(), value);
    }
    uint32_t pop() {
        regs.sp() += 4;
        return read<uint32_t>(regs.sp() - 4);
    }

    uint16_t fetch();                       // returns `irc`, and reads the next word into it
    uint16_t fetch_last();                  // returns `irc`, but reads no further word, since a jump follows
    void prefetch() { regs.ir = fetch(); }  // an instruction's last fetch
    void jump(uint32_t address) {
        regs.pc = address;
        fetch();
        prefetch();
    }

    bool supervisor() const { return regs.sr & m68000::sr_supervisor; }
    void set_sr(uint16_t value);
    uint8_t ccr() const { return static_cast<uint8_t>(regs.sr); }
    void set_ccr(uint8_t flags) { regs.sr = (regs.sr & 0xFF00) | flags; }

    void reset_board() { bus_.reset(); }
    void exception(unsigned vector, uint32_t return_address);
    void trap(unsigned vector, uint32_t return_address) {
        work(4);
        exception(vector, return_address);
    }

    // --- addresses.cpp
    uint32_t address_of(unsigned operand, unsigned size);  // `size` is the operand's size in bytes
    uint32_t jump_target(unsigned operand);

private:
    struct Fault {
        uint32_t address;
        Space space;
        bool write;
        M68000Registers regs;  // the values at the time of the access
        uint64_t cycles;
    };

    M68000FunctionCode function_code(Space space) const {
        return static_cast<M68000FunctionCode>((supervisor() ? 4 : 0) | static_cast<unsigned>(space));
    }
    bool handle_fault() {  // true if there was a fault
        if (!fault_) [[likely]]
            return false;
        enter_address_error();
        return true;
    }

    // --- addresses.cpp
    template <uint16_t (M68000Core::*last_word)()>
    uint32_t find_operand(unsigned operand, unsigned size);
    uint32_t indexed(uint32_t base, uint16_t extension);

    // --- m68000.cpp
    void refuse(uint32_t address, Space space, bool write);
    void interrupt();
    void enter(unsigned vector, uint32_t return_address, uint16_t new_sr);
    void load_vector(unsigned vector);
    Fault undo_fault();
    void enter_address_error();
    void push_fault_frame(const Fault& fault);

    M68000Bus& bus_;
    const m68k::Functions<M68000Core>& functions_;
    uint16_t opcode_ = 0;
    std::optional<Fault> fault_;
};

template <std::unsigned_integral T>
T M68000Core::read(uint32_t address, Space space) {
    if constexpr (sizeof(T) == 4) {
        const uint32_t high = read<uint16_t>(address, space);
        return high << 16 | read<uint16_t>(address + 2, space);
    } else {
        if ((address & (sizeof(T) - 1)) || fault_) [[unlikely]] {
            refuse(address, space, false);
            return 0;
        }
        cycles += 4;
        if constexpr (sizeof(T) == 2)
            return bus_.read16(address & 0xFFFFFF, function_code(space));
        else
            return bus_.read8(address & 0xFFFFFF, function_code(space));
    }
}

template <std::unsigned_integral T>
void M68000Core::write(uint32_t address, T value) {
    if constexpr (sizeof(T) == 4) {
        write<uint16_t>(address, value >> 16);
        write<uint16_t>(address + 2, value & 0xFFFF);
    } else {
        if ((address & (sizeof(T) - 1)) || fault_) [[unlikely]] {
            refuse(address, Space::Data, true);
            return;
        }
        cycles += 4;
        if constexpr (sizeof(T) == 2)
            bus_.write16(address & 0xFFFFFF, value, function_code(Space::Data));
        else
            bus_.write8(address & 0xFFFFFF, value, function_code(Space::Data));
    }
}

template <std::unsigned_integral T>
void M68000Core::write_low_word_first(uint32_t address, T value) {
    if constexpr (sizeof(T) == 4) {
        write<uint16_t>(address + 2, value & 0xFFFF);
        write<uint16_t>(address, value >> 16);
    } else {
        write<T>(address, value);
    }
}

inline uint16_t M68000Core::fetch() {
    const uint16_t word = regs.irc;
    regs.irc = read<uint16_t>(regs.pc, Space::Program);
    regs.pc += 2;
    return word;
}

inline uint16_t M68000Core::fetch_last() {
    regs.pc += 2;
    return regs.irc;
}

extern template class m68k::Processor<M68000Core>;

}  // namespace ivra
