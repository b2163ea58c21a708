// Opcode fields and the rows of instruction tables, for both the 68000 and the 68020.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <memory>

namespace ivra::m68k {

// The addressing modes, in the order of their codes in an effective address.
enum class Mode : uint8_t {
    DataRegister,
    AddressRegister,
    Indirect,   // (An)
    Increment,  // (An)+
    Decrement,  // -(An)
    Displaced,  // d(An)
    Indexed,    // d(An,Xn)
    ShortAbsolute,
    LongAbsolute,
    PcDisplaced,
    PcIndexed,
    Immediate,
    None,
};
constexpr Mode mode_of(unsigned effective_address) {
    const unsigned mode = effective_address >> 3 & 7, reg = effective_address & 7;
    if (mode < 7) return static_cast<Mode>(mode);
    return reg < 5 ? static_cast<Mode>(7 + reg) : Mode::None;
}

// Returns the effective address (six bits) for a mode that uses a register.
constexpr unsigned operand_of(Mode mode, unsigned reg) {
    return static_cast<unsigned>(mode) << 3 | reg;
}

constexpr unsigned reg_y(uint16_t opcode) {
    return opcode & 7;
}
constexpr unsigned reg_x(uint16_t opcode) {
    return opcode >> 9 & 7;
}
// A number from 1 to 8 in three bits, where 0 means 8.
constexpr unsigned quick(uint16_t opcode) {
    return reg_x(opcode) != 0 ? reg_x(opcode) : 8;
}
// MOVE has a second effective address, in which the mode and the register are swapped.
constexpr unsigned move_destination(uint16_t opcode) {
    return (opcode >> 3 & 0x38) | reg_x(opcode);
}

// Whether an access is for the program itself or its data.
enum class Space : uint8_t { Data = 1, Program = 2 };

using ModeSet = uint16_t;
constexpr ModeSet modes(std::initializer_list<Mode> list) {
    ModeSet set = 0;
    for (const Mode mode : list) set |= 1 << static_cast<unsigned>(mode);
    return set;
}
inline constexpr ModeSet ControlAlterable =
    modes({Mode::Indirect, Mode::Displaced, Mode::Indexed, Mode::ShortAbsolute, Mode::LongAbsolute});
inline constexpr ModeSet Control = ControlAlterable | modes({Mode::PcDisplaced, Mode::PcIndexed});
inline constexpr ModeSet MemoryAlterable = ControlAlterable | modes({Mode::Increment, Mode::Decrement});
inline constexpr ModeSet DataAlterable = MemoryAlterable | modes({Mode::DataRegister});
inline constexpr ModeSet Data = DataAlterable | Control | modes({Mode::Immediate});
inline constexpr ModeSet Any = Data | modes({Mode::AddressRegister});

template <class Core>
struct Instruction {
    using Function = void (*)(Core&, uint16_t opcode);

    uint16_t mask;
    uint16_t value;
    const char* name;               // "ADD.z e,Dx": small letters stand for operands
    ModeSet modes;                  // allowed addressing modes, or 0 if there is no effective address
    Function execute[3];            // for bytes, words and longs; only execute[0] if the size is fixed
    ModeSet destination_modes = 0;  // MOVE only: the allowed addressing modes of its destination

    bool has_sizes() const { return execute[1] != nullptr; }

    // The function that executes the opcode. Null if the row does not match it.
    Function function_of(uint16_t opcode) const {
        if ((opcode & mask) != value || !has(modes, opcode) ||
            !has(destination_modes, move_destination(opcode)))
            return nullptr;
        if (!has_sizes()) return execute[0];
        const unsigned size = opcode >> 6 & 3;
        const bool byte_of_address = size == 0 && modes != 0 && mode_of(opcode) == Mode::AddressRegister;
        return size == 3 || byte_of_address ? nullptr : execute[size];
    }

private:
    static bool has(ModeSet set, unsigned effective_address) {
        return set == 0 || set >> static_cast<unsigned>(mode_of(effective_address)) & 1;
    }
};

// The first row that matches the opcode. The last row matches every opcode.
template <class Core>
const Instruction<Core>& find_instruction(const Instruction<Core>* table, uint16_t opcode) {
    while (!table->function_of(opcode)) ++table;
    return *table;
}

template <class Core>
using Functions = std::array<typename Instruction<Core>::Function, 0x10000>;

template <class Core>
std::unique_ptr<const Functions<Core>> functions_by_opcode(const Instruction<Core>* table) {
    auto functions = std::make_unique<Functions<Core>>();
    for (unsigned opcode = 0; opcode < functions->size(); ++opcode)
        (*functions)[opcode] = find_instruction(table, opcode).function_of(opcode);
    return functions;
}

}  // namespace ivra::m68k
