// Loads short programs that are written as text.
#pragma once

#include <cstdio>
#include <sstream>
#include <string>
#include <unordered_map>

#include "machine/chips/sh4/disassembler.h"
#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {

// Puts a program at the start of RAM. Its instructions are separated by semicolons, and written as the
// disassembler prints them. A branch's target is "loop" (the program's start) or a distance in bytes from the
// branch.
inline void load_program(Sh4Machine& machine, const std::string& program) {
    static const auto words = [] {
        std::unordered_map<std::string, uint16_t> by_text;
        for (uint32_t word = 0; word < 0x10000; ++word) {
            const auto number = static_cast<uint16_t>(word);
            by_text.emplace(sh4_disassemble(number, 0), number);
        }
        return by_text;
    }();
    uint32_t at = Sh4Machine::ram;
    std::istringstream lines(program);
    for (std::string line; std::getline(lines >> std::ws, line, ';'); at += 2) {
        if (const size_t name = line.find("loop"); name != std::string::npos) {
            char start[16];
            std::snprintf(start, sizeof start, "0x%x", Sh4Machine::ram - at);
            line.replace(name, 4, start);
        }
        machine.put(at, {words.at(line)});
    }
}

inline std::string repeat(const std::string& text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

}  // namespace ivra
