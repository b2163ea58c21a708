// A Hikaru for tests. Each SH-4 runs a list of memory accesses and stores the results in its RAM.
#pragma once

#include <cstring>
#include <initializer_list>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "machine/hikaru/hikaru.h"

namespace ivra::hikaru {

struct Step {
    enum Kind : uint32_t { End, Write8, Write16, Write32, Read8, Read16, Read32, WaitFor, Call };

    Kind kind;
    uint32_t address;
    uint32_t value = 0;  // written, waited for, or passed in R4 to the called code
};
using Script = std::vector<Step>;

// Steps that write `words` to consecutive addresses.
inline Script written(uint32_t address, std::span<const uint32_t> words) {
    Script script;
    for (const uint32_t word : words) {
        script.push_back({Step::Write32, address, word});
        address += 4;
    }
    return script;
}

inline Script operator+(Script first, const Script& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// A boot program that runs both scripts. All values that a script reads, or gets back from a call, are stored
// at the start of the SH-4's RAM.
inline std::vector<uint8_t> scripted_boot_rom(const Script& master, const Script& slave) {
    static constexpr uint32_t first_script = 0x10000, script_bytes = 0x10000;
    static constexpr uint16_t program[] = {
        0xD01A, 0x6002, 0xD81A,                  // R8 := master's script
        0x2008, 0x8901, 0xD11A, 0x381C,          // or the slave's script if the word at 04000000 is not 0
        0xD91A, 0xDF1A,                          // R9 := results, R15 := stack
        0x6086, 0x6186, 0x6286, 0x0023, 0x0009,  // next: R0, R1, R2 := step; BRAF R0
        0xAFFE, 0x0009, 0x0009, 0x0009,          // End: BRA to itself
        0xAFF5, 0x2120, 0x0009, 0x0009,          // Write8
        0xAFF1, 0x2121, 0x0009, 0x0009,          // Write16
        0xAFED, 0x2122, 0x0009, 0x0009,          // Write32
        0x6310, 0xA011, 0x633C, 0x0009,          // Read8
        0x6311, 0xA00D, 0x633D, 0x0009,          // Read16
        0xA00A, 0x6312, 0x0009, 0x0009,          // Read32
        0x6312, 0x3320, 0x8BFC, 0xAFDA,          // WaitFor
        0x0009, 0x410B, 0x6423, 0x6303,          // Call: JSR @R1
        0x2932, 0xAFD4, 0x7904, 0x0009,          // store R3 as a result; next
        0x0000, 0xA400, 0x0000, 0xA001, 0x0000, 0x0001, 0x0000, 0xAC00, 0x0000, 0x8C01,
    };
    std::vector<uint8_t> rom(2 << 20);
    std::memcpy(rom.data(), program, sizeof program);
    uint8_t* at = &rom[first_script];
    for (const Script* script : {&master, &slave}) {
        uint8_t* const end = at + script_bytes;
        for (const Step& step : *script) {
            store_le<uint32_t>(at, step.kind * 8);
            store_le<uint32_t>(at + 4, step.address);
            store_le<uint32_t>(at + 8, step.value);
            at += 12;
        }
        at = end;
    }
    return rom;
}

// A program for the MIE's Z80, followed by HALT instructions.
inline std::vector<uint8_t> mie_rom(std::vector<uint8_t> program) {
    program.resize(2048, 0x76);
    return program;
}

inline Game scripted_game(const Script& master, const Script& slave = {}) {
    Game game;
    game.name = "scripted";
    game.mach = "hikaru";
    game.roms = {{"bootrom", scripted_boot_rom(master, slave)}, {"mie", mie_rom({})}};
    return game;
}

class ScriptedBoard {
public:
    explicit ScriptedBoard(const Script& master, const Script& slave = {}, const Options& options = {})
        : ScriptedBoard(scripted_game(master, slave), options) {}
    explicit ScriptedBoard(Game with, const Options& options = {})
        : game(std::move(with)), board(game, options) {}

    void run_frames(unsigned count) {
        for (unsigned i = 0; i < count; ++i) board.run_frame({});
    }
    std::span<const uint8_t> memory(std::string_view name) const {
        for (const auto& [its_name, bytes] : board.memories()) {
            if (its_name == name) return bytes;
        }
        return {};
    }
    uint32_t word(std::string_view memory_name, uint32_t offset) const {
        return load_le<uint32_t>(&memory(memory_name)[offset]);
    }
    // The first `count` results of a script. `ram` is "ram-m" for the master's script, and "ram-s" for the
    // slave's script.
    std::vector<uint32_t> results(std::string_view ram, size_t count) const {
        std::vector<uint32_t> words(count);
        std::memcpy(words.data(), memory(ram).data(), count * 4);
        return words;
    }

    const Game game;
    Hikaru board;
};

}  // namespace ivra::hikaru
