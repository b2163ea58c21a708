// All commands that the graphics chips' command lists can contain. A CommandRow says how to recognise a
// command, what it does, and how the trace prints it. The rows are in the files *_commands.cpp.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <string>

#include "base/bytes.h"

namespace ivra::hikaru {

class CommandProcessor;

// A command with its address. Only the first size() elements of `words` belong to the command.
struct Command {
    uint32_t address = 0;
    std::array<uint32_t, 8> words{};

    uint32_t size() const { return 1u << bits(words[0], 4, 2); }  // in words
    uint32_t operator[](unsigned word) const { return words[word]; }
    uint32_t immediate() const { return words[0] >> 16; }
    float real(unsigned word) const { return std::bit_cast<float>(words[word]); }
    uint16_t low(unsigned word) const { return static_cast<uint16_t>(words[word]); }
    uint16_t high(unsigned word) const { return static_cast<uint16_t>(words[word] >> 16); }
    int16_t signed_low(unsigned word) const { return static_cast<int16_t>(low(word)); }
    int16_t signed_high(unsigned word) const { return static_cast<int16_t>(high(word)); }
};

struct CommandRow {
    // Before a command runs, the open mesh is closed. KeepsMesh prevents this.
    enum Flag : uint8_t { SetsPc = 1, OpensMesh = 2, KeepsMesh = 4 };

    // The row applies to commands with (first word & mask) == word.
    uint16_t word;
    uint16_t mask;  // only the lowest 13 bits may be set
    uint8_t flags;
    void (*run)(CommandProcessor&, const Command&);  // null if the command has no effect
    uint32_t unknown;                                // bits of the first word whose meaning is unknown
    std::string (*text)(const Command&);
    // A check for anything that the mask `unknown` cannot express, such as a value that is too large. Returns
    // true if it finds something unknown. Null if the mask is enough.
    bool (*odd)(const Command&) = nullptr;
};

std::span<const CommandRow> flow_commands();
std::span<const CommandRow> viewport_commands();
std::span<const CommandRow> material_commands();
std::span<const CommandRow> light_commands();
std::span<const CommandRow> mesh_commands();

// Returns the row for a command's first word. Null if there is no such command.
const CommandRow* find_command(uint32_t word);

// A line of the trace. `odd` is true if the command contains something unknown.
struct CommandText {
    std::string text;
    bool odd = false;
};
CommandText describe_command(const Command& command, bool mesh_open);

}  // namespace ivra::hikaru
