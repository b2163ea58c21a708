// Assembles a program for the processors of a TMS320C82: assemble-c82 SOURCE OUTPUT
//
// Instructions have the same syntax as in the disassemblers' output.
//
//     .at     0x40000000              ; address of what follows; gaps are filled with zeros
//     .mp                             ; code for the master processor follows
//     start:  or r1, table, r0
//     .pp                             ; code for a parallel processor follows
//     next:   add d1, d1, 1 || ld.w d2, [a0] + 4
//     table:  .word 1, 0x10, next, -0.5
//
// The first byte of the output belongs to the lowest address.
#include <bit>
#include <map>
#include <regex>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "machine/chips/c82/mp/assembler.h"
#include "machine/chips/c82/pp/assembler.h"
#include "tools/assembler_source.h"

namespace {

using namespace ivra;

using Words = std::map<uint32_t, uint32_t>;  // the keys are addresses

// A number with a decimal point is a float.
uint32_t number_of(const std::string& text) {
    size_t end = 0;
    const bool is_float = text.find('.') != std::string::npos;
    const uint32_t value = is_float ? std::bit_cast<uint32_t>(std::stof(text, &end))
                                    : static_cast<uint32_t>(std::stoul(text, &end, 0));
    if (end != text.size()) throw std::runtime_error("no number: " + text);
    return value;
}

std::vector<uint32_t> numbers_of(const std::string& list) {
    static const std::regex comma(", ?");
    std::vector<uint32_t> numbers;
    for (std::sregex_token_iterator at(list.begin(), list.end(), comma, -1), end; at != end; ++at)
        numbers.push_back(number_of(*at));
    return numbers;
}

std::vector<uint32_t> instruction_of(const std::string& text, uint32_t address, bool for_pp) {
    if (!for_pp) return C82MpAssembler::assemble(text, address);
    const uint64_t word = C82PpAssembler::assemble(text);
    return {static_cast<uint32_t>(word >> 32), static_cast<uint32_t>(word)};
}

// Uses the labels' addresses from the previous round, and updates them.
Words assemble_once(AssemblerSource& source) {
    Words words;
    uint32_t address = 0;
    bool for_pp = false;
    for (const auto& [label, line] : source.lines) {
        if (!label.empty()) source.names[label] = hex(address, 8);
        const std::string text = source.with_numbers(line);
        std::vector<uint32_t> more;
        if (text.starts_with(".at ")) {
            address = number_of(text.substr(4));
        } else if (text == ".mp" || text == ".pp") {
            for_pp = text == ".pp";
            if (for_pp) address = (address + 7) & ~7u;
        } else if (text.starts_with(".word ")) {
            more = numbers_of(text.substr(6));
        } else if (!text.empty()) {
            more = instruction_of(text, address, for_pp);
        }
        for (const uint32_t word : more) {
            if (!words.emplace(address, word).second) throw std::runtime_error("no room for: " + line);
            address += 4;
        }
    }
    return words;
}

// Assembles the program repeatedly, until its labels no longer move. The length of an MP instruction depends
// on the number in it, and that number may be a label's address.
std::vector<uint8_t> assemble(AssemblerSource source) {
    for (const auto& [label, text] : source.lines) source.names.emplace(label, "0x40000000");
    source.names.erase("");
    for (int round = 0; round < 20; ++round) {
        const auto before = source.names;
        const Words words = assemble_once(source);
        if (words.empty()) throw std::runtime_error("there is nothing in it");
        if (source.names != before) continue;
        const uint32_t start = words.begin()->first;
        std::vector<uint8_t> bytes(words.rbegin()->first - start + 4);
        for (const auto& [address, word] : words) store_be<uint32_t>(&bytes[address - start], word);
        return bytes;
    }
    throw std::runtime_error("the labels find no place");
}

}  // namespace

int main(int count, char** arguments) {
    return run_assembler(count, arguments, assemble);
}
