// Toshiba TLCS-90, the processor inside the TMP90 microcontrollers.
//
// The chip around the core implements Tlcs90Bus, and calls step() to run one instruction at a time. The chip
// also keeps track of time and of interrupts.
#pragma once

#include <concepts>
#include <cstdint>
#include <vector>

#include "machine/chips/tlcs90/bus.h"
#include "machine/chips/tlcs90/instructions.h"
#include "machine/chips/tlcs90/registers.h"

namespace ivra {

class Tlcs90Core {
public:
    explicit Tlcs90Core(Tlcs90Bus& bus) : bus_(bus) {}
    Tlcs90Core(const Tlcs90Core&) = delete;

    // --- tlcs90.cpp
    void reset();     // starts at address 0 with interrupts off; other registers keep their values
    uint32_t step();  // returns how many states it took. An accepted interrupt is a step of its own.

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(regs);
    }

    Tlcs90Registers regs{};

    // --- For instructions
    uint32_t states = 0;  // the duration of this step, which conditional and repeated instructions may change

    // Bytes and words, the low byte first.
    template <std::unsigned_integral T>
    T read(uint16_t address);
    template <std::unsigned_integral T>
    void write(uint16_t address, T value);
    void push(uint16_t value);
    uint16_t pop();

    uint16_t address_of(const Tlcs90Operand& operand);  // the operand's address in memory, or a jump's target
    template <std::unsigned_integral T>
    T load(const Tlcs90Operand& operand);
    template <std::unsigned_integral T>
    void store(const Tlcs90Operand& operand, T value);

    void set_flags(unsigned flags);  // sets all flags except I
    void enter_interrupt(uint16_t handler);

private:
    // --- tlcs90.cpp
    const Tlcs90Decoded& instruction_at(uint16_t address);
    Tlcs90Decoded decode(uint16_t address);

    static constexpr unsigned rom_bytes = 0x4000;  // the ROM at address 0, which never changes

    Tlcs90Bus& bus_;
    std::vector<Tlcs90Decoded> decoded_rom_{rom_bytes};  // indexed by address; length 0 if not decoded yet
    Tlcs90Decoded decoded_elsewhere_;                    // the last instruction from outside the ROM
};

template <std::unsigned_integral T>
T Tlcs90Core::read(uint16_t address) {
    const uint8_t low = bus_.read(address);
    if constexpr (sizeof(T) == 1) return low;
    return static_cast<T>(bus_.read(address + 1) << 8 | low);
}

template <std::unsigned_integral T>
void Tlcs90Core::write(uint16_t address, T value) {
    bus_.write(address, static_cast<uint8_t>(value));
    if constexpr (sizeof(T) == 2) bus_.write(address + 1, value >> 8);
}

inline void Tlcs90Core::push(uint16_t value) {
    regs.sp -= 2;
    write(regs.sp, value);
}

inline uint16_t Tlcs90Core::pop() {
    const auto value = read<uint16_t>(regs.sp);
    regs.sp += 2;
    return value;
}

inline uint16_t Tlcs90Core::address_of(const Tlcs90Operand& operand) {
    using enum Tlcs90Operand::Kind;
    switch (operand.kind) {
        case Displaced: return regs.pair(operand.base) + operand.value;
        case HlPlusA: return regs.hl + static_cast<int8_t>(regs.a());
        default: return operand.value;
    }
}

template <std::unsigned_integral T>
T Tlcs90Core::load(const Tlcs90Operand& operand) {
    using enum Tlcs90Operand::Kind;
    switch (operand.kind) {
        case Byte: return regs.byte(operand.value);
        case Pair: return static_cast<T>(regs.pair(operand.value));
        case Immediate: return static_cast<T>(operand.value);
        default: return read<T>(address_of(operand));
    }
}

template <std::unsigned_integral T>
void Tlcs90Core::store(const Tlcs90Operand& operand, T value) {
    using enum Tlcs90Operand::Kind;
    switch (operand.kind) {
        case Byte: regs.byte(operand.value) = static_cast<uint8_t>(value); break;
        case Pair: regs.pair(operand.value) = value; break;
        default: write(address_of(operand), value); break;
    }
}

inline void Tlcs90Core::set_flags(unsigned flags) {
    regs.f() = static_cast<uint8_t>((regs.f() & tlcs90::flag_i) | (flags & ~tlcs90::flag_i));
}

}  // namespace ivra
