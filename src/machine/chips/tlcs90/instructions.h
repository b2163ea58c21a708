// Decodes TLCS-90 instructions. The core runs the decoded instructions, and the disassembler turns them into
// text.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

namespace ivra {

class Tlcs90Core;
struct Tlcs90Decoded;

struct Tlcs90Operation {
    const char* name;
    void (*execute)(Tlcs90Core&, const Tlcs90Decoded&);
};

struct Tlcs90Operand {
    // The comments say what `value` holds for each kind of operand.
    enum class Kind : uint8_t {
        None,
        Byte,       // the number of a byte register
        Pair,       // the number of a pair of registers
        Immediate,  // the operand itself
        Bit,        // the number of a bit
        Condition,  // the number of a condition
        Target,     // the address that a jump leads to
        Absolute,   // the address of an operand in memory
        Displaced,  // a displacement: the operand is in memory at `base` + `value`
        HlPlusA,    // `value` is not used; the operand is in memory at HL + A, where A is signed
    };

    Kind kind = Kind::None;
    uint16_t value = 0;
    uint8_t base = 0;  // only for Displaced: the number of a pair of registers
};

struct Tlcs90Decoded {
    const Tlcs90Operation* operation = nullptr;
    Tlcs90Operand first, second;
    uint8_t states = 0;
    uint8_t states_when_not = 0;  // replaces `states` if a condition is false or a repetition ends
    uint8_t length = 0;
};

// Decodes the instruction at `address`, and calls `next` to read each of its bytes. Empty if the instruction
// is invalid.
std::optional<Tlcs90Decoded> tlcs90_decode(uint16_t address, const std::function<uint8_t()>& next);

}  // namespace ivra
