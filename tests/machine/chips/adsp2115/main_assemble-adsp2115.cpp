// Assembles a program for the ADSP-2115: assemble-adsp2115 SOURCE OUTPUT
//
// An instruction is written as the disassembler writes it. To find its word, this program disassembles every
// possible word, so it needs no table of its own.
//
//     .set    tones, 0x0004           ; a name for a number
//     next:   ar = ax0 + ay0          ; a name for an address
//             if ne jump next
//     .at     0x0010                  ; address of the next instruction
//
// The output is a boot page with four bytes per word. Byte 3 holds the length of the page: the number of
// eight-word groups, minus 1.
#include <map>
#include <regex>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "machine/chips/adsp2115/disassembler.h"
#include "tools/assembler_source.h"

namespace {

using namespace ivra;

constexpr size_t memory_words = 1024;

using Instructions = std::map<size_t, std::string>;  // the keys are addresses

Instructions read_instructions(AssemblerSource& source) {
    static const std::regex at("\\.at (\\w+)");
    Instructions instructions;
    size_t address = 0;
    for (const auto& [label, text] : source.lines) {
        if (!label.empty()) source.names[label] = hex(static_cast<uint32_t>(address), 4);
        std::smatch found;
        if (std::regex_match(text, found, at))
            address = std::stoul(found[1], nullptr, 16);
        else if (!text.empty() && (address >= memory_words || !instructions.emplace(address++, text).second))
            throw std::runtime_error("no room for: " + text);
    }
    return instructions;
}

std::vector<uint8_t> assemble(AssemblerSource source) {
    const Instructions instructions = read_instructions(source);
    constexpr uint32_t unknown = 1 << 24;
    std::unordered_map<std::string, uint32_t> words;
    for (const auto& [address, text] : instructions) words[source.with_numbers(text)] = unknown;
    for (uint32_t word = unknown; word-- > 0;) {
        const auto found = words.find(adsp2115_disassemble(word));
        if (found != words.end()) found->second = word;
    }

    const size_t groups = instructions.rbegin()->first / 8;
    std::vector<uint8_t> page(4 * 8 * (groups + 1));
    page[3] = static_cast<uint8_t>(groups);
    for (const auto& [address, text] : instructions) {
        const uint32_t word = words.at(source.with_numbers(text));
        if (word == unknown) throw std::runtime_error("no instruction: " + text);
        for (unsigned byte = 0; byte < 3; ++byte)
            page[4 * address + byte] = static_cast<uint8_t>(word >> (16 - 8 * byte));
    }
    return page;
}

}  // namespace

int main(int count, char** arguments) {
    return run_assembler(count, arguments, assemble);
}
