/*
 * Copies the instruction's name from the table in lower case and puts operand values in place of
 * its lower-case letters, while capitals pass through as text. The word 0x07A0 matches "ADDWF f,d"
 * and becomes "addwf 0x20,f".
 */
#include "machine/chips/pic16c71/disassembler.h"

#include <string_view>

#include "base/text.h"
#include "machine/chips/pic16c71/instructions.h"

namespace ivra {

std::string pic16c71_disassemble(uint16_t word) {
    std::string text;
    for (const char letter : std::string_view(pic16c71_instruction(word).name)) {
        switch (letter) {
            case 'f': text += hex(bits(word, 0, 7), 2); break;
            case 'd': text += bit(word, 7) ? "f" : "w"; break;
            case 'b': text += std::to_string(bits(word, 7, 3)); break;
            case 'k': text += hex(bits(word, 0, 8), 2); break;
            case 'a': text += hex(bits(word, 0, 11), 3); break;
            default: text += lower_ascii({&letter, 1}); break;
        }
    }
    return text;
}

}  // namespace ivra
