// Assembles PIC programs with gputils.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "base/shell.h"

namespace ivra {

class AssembledProgram {
public:
    AssembledProgram(const std::string& source, const std::string& processor, size_t size) : words(size) {
        std::ofstream(path_ + ".asm") << " list n=0\n radix dec\nw equ 0\nf equ 1\n" << source << " end\n";
        assembled =
            run_in(folder_, "gpasm -q -w 2 -a inhx8m -p " + processor + " -o program.hex program.asm");
        std::ifstream file(hex_file());
        for (std::string line; std::getline(file, line);) take_record(line);
    }

    std::string hex_file() const { return path_ + ".hex"; }

    std::vector<uint16_t> words;
    bool assembled;

private:
    // Each line of the hex file has ":", the number of data bytes, their address, the record type, the data
    // and a checksum.
    void take_record(const std::string& line) {
        const auto number = [&](size_t at, size_t digits) {
            return std::stoul(line.substr(at, digits), nullptr, 16);
        };
        if (number(7, 2) != 0) return;
        for (size_t i = 0; i < number(1, 2); ++i) {
            const size_t address = number(3, 4) + i;
            uint16_t& word = words.at(address / 2);
            word |= static_cast<uint16_t>(number(9 + 2 * i, 2) << address % 2 * 8);
        }
    }

    const TemporaryFolder folder_;
    const std::string path_ = folder_ / "program";
};

}  // namespace ivra
