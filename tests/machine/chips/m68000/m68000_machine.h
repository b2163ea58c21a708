// A small machine for tests of the 68000, with 64 KB of memory and a list of all bus accesses.
#pragma once

#include <array>
#include <cstdio>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "machine/chips/m68000/m68000.h"

namespace ivra {

// Serves as the bus of its own core: the core calls read16() and the other overrides, which log
// the access and then use `memory`. Tests set up memory with put() and look at it with word() and
// long_word(), which leave the log and on_write alone.
class M68000Machine : public M68000Bus {
public:
    static constexpr uint32_t start = 0x1000, stack = 0x8000;

    // Every vector has its own handler, which consists of STOP #0x2700.
    explicit M68000Machine(std::initializer_list<uint16_t> program = {}) {
        // The first two long words are what reset loads: stack pointer 0x8000 and start address
        // 0x1000. They must be in memory before core.reset(), as must the program, whose first two
        // words reset fetches.
        put(0, {0, stack, 0, start});
        for (unsigned vector = 2; vector < 256; ++vector) {
            put(4 * vector, {0, static_cast<uint16_t>(handler(vector))});
            put(handler(vector), {0x4E72, 0x2700});
        }
        put(start, program);
        core.reset();
        // Drops the cycles and accesses of the reset, so that tests count from the first
        // instruction.
        core.cycles = 0;
        accesses.clear();
    }
    M68000Machine(const M68000Machine&) = delete;

    // Sixteen bytes each leave room for a test to put a longer handler there. The last, for vector
    // 255, starts at 0x2FF0.
    static constexpr uint32_t handler(unsigned vector) { return 0x2000 + 16 * vector; }

    void put(uint32_t address, std::initializer_list<uint16_t> words) {
        for (const uint16_t word : words) {
            store_be<uint16_t>(&memory[address], word);
            address += 2;
        }
    }
    uint16_t word(uint32_t address) const { return load_be<uint16_t>(&memory[address]); }
    uint32_t long_word(uint32_t address) const { return load_be<uint32_t>(&memory[address]); }

    uint16_t read16(uint32_t address, M68000FunctionCode code) override {
        // The log keeps the full address, while memory repeats every 64 KB.
        note('r', address, code);
        return word(address & 0xFFFF);
    }
    uint8_t read8(uint32_t address, M68000FunctionCode code) override {
        note('b', address, code);
        return memory[address & 0xFFFF];
    }
    void write16(uint32_t address, uint16_t value, M68000FunctionCode code) override {
        note('w', address, code);
        store_be<uint16_t>(&memory[address & 0xFFFF], value);
        if (on_write) on_write(address);
    }
    void write8(uint32_t address, uint8_t value, M68000FunctionCode code) override {
        note('w', address, code);
        memory[address & 0xFFFF] = value;
        if (on_write) on_write(address);
    }
    std::optional<uint8_t> acknowledge(unsigned) override { return answer; }
    void reset() override { ++resets; }
    bool idle() override { return waits; }

    std::array<uint8_t, 0x10000> memory{};
    std::string accesses;           // "r6:1000 " is a read at 0x1000 with function code 6
    std::optional<uint8_t> answer;  // what acknowledge() returns
    std::function<void(uint32_t address)> on_write;
    int resets = 0;
    bool waits = false;
    // Declared last, so that the memory and the log exist when the core is constructed with this
    // bus.
    M68000Core core{*this};

private:
    void note(char kind, uint32_t address, M68000FunctionCode code) {
        char text[16];
        std::snprintf(text, sizeof text, "%c%d:%x ", kind, static_cast<int>(code), address);
        accesses += text;
    }
};

}  // namespace ivra
