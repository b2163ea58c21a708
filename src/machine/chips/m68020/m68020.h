// Motorola MC68020 without its caches.
//
// A board creates a core with its M68020Bus. m68k/processor.h explains how to run the core.
#pragma once

#include <concepts>
#include <cstdint>
#include <type_traits>

#include "machine/chips/m68020/bus.h"
#include "machine/chips/m68020/instructions.h"
#include "machine/chips/m68020/registers.h"
#include "machine/chips/m68k/processor.h"

namespace ivra {

class M68020Core : public m68k::Processor<M68020Core> {
public:
    explicit M68020Core(M68020Bus& bus) : bus_(bus), functions_(m68020_functions()) { regs.sr = 0x2700; }
    M68020Core(const M68020Core&) = delete;

    // --- m68020.cpp
    void reset();
    uint32_t step();  // accepts any interrupt that is due, then runs an instruction; returns the cycles
    bool idle() { return bus_.idle(); }

    M68020Registers regs{};

    // --- For instructions
    void spend(unsigned count) { cycles += count; }

    // Every access takes 3 cycles, even if it is unaligned and reaches the bus in several pieces.
    template <std::unsigned_integral T>
    T read(uint32_t address, m68k::Space = m68k::Space::Data) {  // boards have only one address space
        spend(3);
        return read_pieces<T>(address);
    }
    template <std::unsigned_integral T>
    void write(uint32_t address, T value) {
        spend(3);
        write_pieces(address, value);
    }
    void push(uint32_t value) { write(regs.sp() -= 4, value); }
    uint32_t pop() {
        regs.sp() += 4;
        return read<uint32_t>(regs.sp() - 4);
    }
    uint16_t fetch() {  // reads the next word of the program, without spending cycles
        regs.pc += 2;
        return read_pieces<uint16_t>(regs.pc - 2);
    }

    bool supervisor() const { return regs.sr & m68020::sr_supervisor; }
    void set_sr(uint16_t value);
    uint8_t ccr() const { return static_cast<uint8_t>(regs.sr); }
    void set_ccr(uint8_t flags) { regs.sr = (regs.sr & 0xFF00) | flags; }

    enum class Frame : uint16_t {
        Short = 0x0000,
        Throwaway = 0x1000,        // makes RTE read another frame, from the master stack
        WithInstruction = 0x2000,  // adds the instruction's address
    };
    void exception(unsigned vector, uint32_t return_address, Frame frame = Frame::Short);
    uint32_t instruction_address() const { return instruction_address_; }
    void reset_board() { bus_.reset(); }

    // --- addresses.cpp
    uint32_t address_of(unsigned operand, unsigned size);  // `size` is the operand's size in bytes

    // --- Functions that only matter on a 68000, for its timing and its order of accesses. The instructions
    // in m68k/ call them on both processors. Here, write_low_word_first() is a normal write, and the other
    // functions do nothing.
    void work(unsigned /*cycles*/) {}  // takes no extra time, since a 68020 computes while the bus is busy
    void prefetch() {}
    void read_one_more(uint32_t /*address*/, m68k::Space) {}
    template <std::unsigned_integral T>
    void write_low_word_first(uint32_t address, T value) {
        write(address, value);
    }

private:
    // --- addresses.cpp
    uint32_t displacement(unsigned size);
    uint32_t indexed(uint32_t base);

    // --- m68020.cpp
    template <std::unsigned_integral T>
    T read_pieces(uint32_t address);
    template <std::unsigned_integral T>
    void write_pieces(uint32_t address, T value);
    void interrupt();
    void push_frame(Frame frame, unsigned vector, uint32_t return_address, uint16_t sr);

    M68020Bus& bus_;
    const m68k::Functions<M68020Core>& functions_;
    uint32_t instruction_address_ = 0;
};

// The bus only accepts aligned words and longs. Unaligned values are split into halves.
template <std::unsigned_integral T>
T M68020Core::read_pieces(uint32_t address) {
    address &= 0xFFFFFF;
    if constexpr (sizeof(T) == 1) {
        return bus_.read8(address);
    } else {
        if (address % sizeof(T) == 0) [[likely]] {
            if constexpr (sizeof(T) == 2)
                return bus_.read16(address);
            else
                return bus_.read32(address);
        }
        using Half = std::conditional_t<sizeof(T) == 4, uint16_t, uint8_t>;
        const T high = read_pieces<Half>(address);
        return static_cast<T>(high << 4 * sizeof(T) | read_pieces<Half>(address + sizeof(Half)));
    }
}

template <std::unsigned_integral T>
void M68020Core::write_pieces(uint32_t address, T value) {
    address &= 0xFFFFFF;
    if constexpr (sizeof(T) == 1) {
        bus_.write8(address, value);
    } else {
        if (address % sizeof(T) == 0) [[likely]] {
            if constexpr (sizeof(T) == 2)
                bus_.write16(address, value);
            else
                bus_.write32(address, value);
            return;
        }
        using Half = std::conditional_t<sizeof(T) == 4, uint16_t, uint8_t>;
        write_pieces<Half>(address, static_cast<Half>(value >> 4 * sizeof(T)));
        write_pieces<Half>(address + sizeof(Half), static_cast<Half>(value));
    }
}

extern template class m68k::Processor<M68020Core>;

}  // namespace ivra
