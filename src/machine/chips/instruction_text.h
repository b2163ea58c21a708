// An instruction as its table's name writes it: each small letter stands for an operand, and all else for
// itself, in small letters.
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
