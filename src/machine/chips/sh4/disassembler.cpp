#include "machine/chips/sh4/disassembler.h"

#include <string_view>

#include "base/text.h"
#include "machine/chips/sh4/instruction.h"

namespace ivra {

namespace {

// Returns the text of an operand. `word` is its name in the instruction table: "n", "m", "imm", "disp" or
// "label".
std::string operand(std::string_view word, const Sh4Op& op, Sh4Form form, bool banked) {
    if (word == "label") return hex(op.imm);
    if (word == "imm") return std::to_string(static_cast<int32_t>(op.imm));
    if (word == "disp") return std::to_string(op.imm);
    switch (form) {
        case Sh4Form::NM:
        case Sh4Form::NMDisp4:
        case Sh4Form::FvNFvM: return std::to_string(word == "n" ? op.n : op.m);
        case Sh4Form::MDisp1:
        case Sh4Form::MDisp2: return std::to_string(op.m);
        case Sh4Form::NBank: return std::to_string(banked ? op.m : op.n);
        // If there is only one register, op.n holds it, even if the table calls it "m".
        default: return std::to_string(op.n);
    }
}

}  // namespace

std::string sh4_disassemble(uint16_t word, uint32_t address) {
    constexpr std::string_view operands = "abcdefghijklmnopqrstuvwxyz", pc_relative = "@(disp,PC)";
    const Sh4Op op = sh4_decode(word, address);
    const Sh4Instruction& row = sh4_instructions()[op.row];
    std::string_view name = row.name;
    std::string text;
    while (!name.empty()) {
        if (name.starts_with(pc_relative)) {
            text += hex(op.imm);
            name.remove_prefix(pc_relative.size());
            continue;
        }
        const size_t length = std::min(name.find_first_not_of(operands), name.size());
        if (length == 0) {
            text += lower_ascii(name.substr(0, 1));
            name.remove_prefix(1);
            continue;
        }
        text += operand(name.substr(0, length), op, row.form, name.substr(length).starts_with("_BANK"));
        name.remove_prefix(length);
    }
    return text;
}

}  // namespace ivra
