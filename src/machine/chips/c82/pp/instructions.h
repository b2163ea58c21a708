// A decoded instruction of a parallel processor. It depends on the instruction word, but not on the address.
//
// If all bytes of a C82PpInstruction are 0, it stands for the word 0, which is an illegal instruction. So a
// table of decoded instructions can begin as zeroed memory.
//
// A register's place is its index in C82PpRegisters::r, or the code of a control register.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/pp/alu.h"
#include "machine/chips/c82/pp/word.h"

namespace ivra {

namespace c82_pp {
constexpr uint32_t read_waits = 10, write_waits = 7;  // extra cycles for an access to the board
}

struct C82PpTransfer {
    enum class Does : uint8_t { Store, GiveAddress, Load, LoadSigned };

    Does does = Does::Store;
    uint8_t size = 0;  // 0: byte, 1: halfword, 2: word
    uint8_t data = c82_pp::zero;
    bool data_is_pair = false;     // the condition chooses one of two d registers
    bool needs_condition = false;  // the register only changes if the condition holds
    // True if the instruction has another transfer, which is carried out first. A load or store then takes an
    // extra cycle, except in the processor's own memory.
    bool goes_second = false;
    // A mask of flags in pc. If the transfer jumps by loading pc or IPA, these flags come from the loaded
    // value. The other flags in pc stay unchanged.
    uint8_t flags_of_jump = 0;

    uint8_t base = c82_pp::zero, index = c82_pp::zero;
    uint8_t updated = c82_pp::nowhere;
    uint8_t shift = 0;
    uint32_t offset = 0;
    bool subtracts = false, offset_counts = false;

    bool writes_register() const { return does != Does::Store; }
    // The base register's value after the transfer.
    uint32_t moved_base(const C82PpRegisters& regs) const {
        const uint32_t distance = (offset + regs.r[index]) << shift;
        return regs.r[base] + (subtracts ? 0 - distance : distance);
    }
};

struct C82PpInstruction {
    using Addresses = std::array<uint32_t, 2>;  // an address for each transfer
    using Function = void (*)(C82::Pp&, const C82PpInstruction&, const Addresses&);

    uint64_t word = 0;
    Function function = nullptr;  // the execute stage
    bool is_legal = false;
    uint8_t transfer_count = 0;
    std::array<C82PpTransfer, 2> transfers;
    bool switches_interrupts = false, enables_interrupts = false;  // EI: both are true, DI: only the first

    enum class DataUnit : uint8_t { Idle, Calculates, SumsInLanes, Searches, MultipliesAndAdds, FollowsD0 };
    DataUnit data_unit = DataUnit::Idle;
    uint8_t condition = 0;
    bool needs_condition = false;  // only calculates if the condition holds
    uint32_t status_written = 0;   // flags of SR that are set by the result
    uint32_t status_kept = 0;      // flags of SR that stay, even if the instruction writes SR

    uint8_t source1 = c82_pp::zero;
    bool source1_is_pair = false;
    uint8_t source2 = c82_pp::zero;  // this register's value is added to `number`
    uint32_t number = 0;
    uint8_t destination = c82_pp::nowhere;
    uint8_t own_input = c82_pp::d0;  // the d register that the destination's lowest 3 bits choose

    // --- The ALU
    c82_pp::AluFunction alu;
    // If `source1` is negative, the first term of the sum is XORed with ~a, where `a` is an input of the ALU.
    // For example, an arithmetic shift to the right fills the upper bits with ones in this way.
    bool inverts_by_sign = false;
    bool none_is_all = false;  // a count of 0 gives a mask of 32 ones, not of 32 zeros
    struct {                   // which values are XORed to give the carry-in
        bool one = false, sign = false, status = false, input_a = false;
    } carry;

    // --- Rarely needed
    bool moves = false, moves_part = false;  // moves a register to another one, or only a part of it
    C82PpWord parts;

    // EI sets the flag interrupts_enabled in `pc`, and DI clears it. Returns the new `pc`.
    uint32_t switched(uint32_t pc) const {
        using c82_pp::interrupts_enabled;
        if (!switches_interrupts) return pc;
        return enables_interrupts ? pc | interrupts_enabled : pc & ~interrupts_enabled;
    }
    // Calls see(place, is_conditional) for each register that the instruction writes, except for products and
    // updated base registers. A conditional write only happens if the condition is true.
    template <class See>
    void see_results(See see) const {
        const bool is_conditional = condition != 0;
        see(destination, is_conditional && needs_condition);
        for (unsigned n = 0; n < transfer_count; ++n)
            if (transfers[n].writes_register())
                see(transfers[n].data, is_conditional && transfers[n].needs_condition);
        if (moves) see(c82_pp::place_to_write(parts.move.to), is_conditional && parts.condition_for_transfer);
    }
};

C82PpInstruction c82_pp_decode(uint64_t word);

// The data unit's rarer operations, in extended.cpp.
namespace c82_pp {

void multiply_and_add(C82::Pp& pp, const C82PpInstruction& i, bool condition);
void multiply_by_d0(C82::Pp& pp, const C82PpInstruction& i, bool condition);
void sum_in_lanes(C82::Pp& pp, const C82PpInstruction& i, bool condition);
void search_bits(C82::Pp& pp, const C82PpInstruction& i, bool condition);

}  // namespace c82_pp

}  // namespace ivra
