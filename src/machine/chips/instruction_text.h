// Writes an instruction as text, using its name in the instruction table. Small letters in the name are
// replaced by operands. Capitals are written in lower case.
//
//     instruction_text("MOV r, i", operand_text)  // "mov r2, 0x10"
#pragma once

#include <string>
#include <string_view>

#include "base/text.h"

namespace ivra {

template <class OperandText>
std::string instruction_text(std::string_view name, OperandText operand_text) {
    std::string text;
    for (const char letter : name) {
        if (letter >= 'a' && letter <= 'z')
            text += operand_text(letter);
        else
            text += lower_ascii({&letter, 1});
    }
    return text;
}

}  // namespace ivra
