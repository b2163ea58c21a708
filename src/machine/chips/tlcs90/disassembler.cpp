/*
 * Decodes one instruction from a span of bytes with tlcs90_decode(), which the core uses too, and
 * joins the operation's name and its operands into one string. Operands are printed from their
 * decoded form alone, so no registers or memory are needed. An instruction that can't be decoded
 * becomes one data byte of length 1, so a caller that adds up lengths still moves forward.
 */
#include "machine/chips/tlcs90/disassembler.h"

#include <array>

#include "base/text.h"
#include "machine/chips/tlcs90/instructions.h"

namespace ivra {

namespace {

// Returns an operand as text. Empty if there is no operand. Also empty for the condition that always holds,
// which assembly code leaves out.
std::string operand_text(const Tlcs90Operand& operand) {
    constexpr std::array registers{"b", "c", "d", "e", "h", "l", "a", "f"};
    constexpr std::array pairs{"bc", "de", "hl", "af", "ix", "iy", "sp"};
    // The order must match condition_holds(): entry n + 8 is the opposite of entry n, as with 6
    // for z and 14 for nz.
    constexpr std::array conditions{"f", "lt", "le", "ule", "ov",  "mi", "z",  "c",
                                    "",  "ge", "gt", "ugt", "nov", "pl", "nz", "nc"};
    using enum Tlcs90Operand::Kind;
    switch (operand.kind) {
        case None: return "";
        case Byte: return registers[operand.value];
        case Pair: return pairs[operand.value];
        case Immediate: return "#" + hex(operand.value, 2);
        case Bit: return std::to_string(operand.value);
        case Condition: return conditions[operand.value];
        case Target: return hex(operand.value, 4);
        case Absolute: return "(" + hex(operand.value, 4) + ")";
        case HlPlusA: return "a (hl)";
        case Displaced: break;
    }
    // Displacements are stored as 16 bits, so 0xFFFB has to become signed to print as -5.
    const auto displacement = static_cast<int16_t>(operand.value);
    const std::string base = std::string("(") + pairs[operand.base] + ")";
    return displacement == 0 ? base : std::to_string(displacement) + " " + base;
}

}  // namespace

Tlcs90Text tlcs90_disassemble(std::span<const uint8_t> code, uint16_t address) {
    size_t at = 0;
    // The decoder counts the padding too, so the length can exceed the span: 0x1A alone gives a JP
    // of length 3.
    const auto next = [&] { return at < code.size() ? code[at++] : uint8_t{0}; };
    const auto decoded = tlcs90_decode(address, next);
    if (!decoded) return {".db " + hex(code.empty() ? 0 : code[0], 2), 1};

    const std::string first = operand_text(decoded->first), second = operand_text(decoded->second);
    std::string text = lower_ascii(decoded->operation->name);
    if (!first.empty() || !second.empty()) text += " ";
    text += first;
    if (!first.empty() && !second.empty()) text += ",";
    return {text + second, decoded->length};
}

}  // namespace ivra
