// Assembles a program for the ADSP-2115: assemble-adsp2115 SOURCE OUTPUT
//
// An instruction is written as the disassembler writes it. So it is found by asking the disassembler about
// every word there is, and no second table stands beside that of the instructions.
//
//     .set    tones, 0x0004           ; a name for a number
//     next:   ar = ax0 + ay0          ; and for an address
//             if ne jump next
//     .at     0x0010                  ; where the following ones stand
//
// The output is a boot page: four bytes a word, of which the last one tells in the first word how many groups
// of eight words follow the first group.
#include <cstdio>
#include <fstream>
#include <map>
#include <regex>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "machine/chips/adsp2115/disassembler.h"

namespace {

using namespace ivra;

constexpr size_t memory_words = 1024;

struct Program {
    std::map<size_t, std::string> instructions;  // by their addresses
    std::map<std::string, std::string> names;
};

Program read_source(std::istream& source) {
    static const std::regex comment(" *;.*"), blanks("\\s+"), label("(\\w+): *"),
        set("\\.set (\\w+), (\\w+)"), at("\\.at (\\w+)");
    Program program;
    size_t address = 0;
    for (std::string line; std::getline(source, line);) {
        line = std::regex_replace(line, blanks, " ");
        line = trim_blanks(std::regex_replace(line, comment, ""));
        std::smatch found;
        if (std::regex_search(line, found, label, std::regex_constants::match_continuous)) {
            program.names[found[1]] = hex(static_cast<uint32_t>(address), 4);
            line = found.suffix();
        }
        if (line.empty()) continue;
        if (std::regex_match(line, found, set))
            program.names[found[1]] = found[2];
        else if (std::regex_match(line, found, at))
            address = std::stoul(found[1], nullptr, 16);
        else if (address >= memory_words || !program.instructions.emplace(address++, line).second)
            throw std::runtime_error("no room for: " + line);
    }
    return program;
}

std::string with_numbers(const std::string& text, const std::map<std::string, std::string>& names) {
    static const std::regex word("\\w+");
    std::string result;
    auto rest = text.begin();
    for (std::sregex_iterator found(text.begin(), text.end(), word), end; found != end; ++found) {
        const auto name = names.find(found->str());
        result.append(rest, text.begin() + found->position());
        result += name == names.end() ? found->str() : name->second;
        rest = text.begin() + found->position() + found->length();
    }
    return result.append(rest, text.end());
}

std::vector<uint8_t> assemble(const Program& program) {
    constexpr uint32_t unknown = 1 << 24;
    std::unordered_map<std::string, uint32_t> words;
    for (const auto& [address, text] : program.instructions)
        words[with_numbers(text, program.names)] = unknown;
    for (uint32_t word = unknown; word-- > 0;) {
        const auto found = words.find(adsp2115_disassemble(word));
        if (found != words.end()) found->second = word;
    }

    const size_t groups = program.instructions.rbegin()->first / 8;
    std::vector<uint8_t> page(4 * 8 * (groups + 1));
    page[3] = static_cast<uint8_t>(groups);
    for (const auto& [address, text] : program.instructions) {
        const uint32_t word = words.at(with_numbers(text, program.names));
        if (word == unknown) throw std::runtime_error("no instruction: " + text);
        for (unsigned byte = 0; byte < 3; ++byte)
            page[4 * address + byte] = static_cast<uint8_t>(word >> (16 - 8 * byte));
    }
    return page;
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 3) throw std::runtime_error("usage: assemble-adsp2115 SOURCE OUTPUT");
    std::ifstream source(arguments[1]);
    if (!source) throw std::runtime_error(std::string(arguments[1]) + " cannot be read");
    const std::vector<uint8_t> page = assemble(read_source(source));
    std::ofstream output(arguments[2], std::ios::binary);
    output.write(reinterpret_cast<const char*>(page.data()), static_cast<std::streamsize>(page.size()));
    return output.flush() ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
