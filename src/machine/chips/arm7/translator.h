// Translates ARM7 code in RAM that runs often into x86-64 code.
//
// Blocks lead straight to each other once both are there. Their code looks at the cycles left and at the
// words in RAM; whatever else ends a run, interrupts or drops the translations happens in the functions of
// the instruction table, which it calls for that.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "jit/code_buffer.h"
#include "machine/chips/arm7/translator_code.h"

namespace ivra {

class Arm7Translator {
public:
    explicit Arm7Translator(Arm7Core& arm);
    explicit operator bool() const { return static_cast<bool>(buffer_); }  // false: no executable memory

    // Runs translated code from PC on until so many cycles have passed, or something else is to be done.
    // Gives those that passed: none where nothing is translated. Only what the program jumps to gets
    // translated.
    uint32_t run(uint32_t cycles, bool has_jumped);

    // From the next instruction on.
    void drop_all() { is_stale_ = true; }
    uint32_t code_bytes() const { return buffer_.length(); }

private:
    struct Block {
        const uint8_t* code = nullptr;     // null: none
        uint32_t visits = 0;               // without a translation
        uint32_t changes = 0;              // of its words in RAM
        std::vector<jit::JumpSite> jumps;  // that wait for a translation
    };

    void begin_anew();
    const uint8_t* find(uint32_t pc, bool has_jumped);
    const uint8_t* translate(uint32_t pc, Block& block);
    void renew(uint32_t pc);
    template <class Write>
    const uint8_t* write(Write write);
    static uint64_t run_row(Arm7Frame& frame, Arm7Function function, uint32_t word);

    Arm7Core& arm_;
    jit::CodeBuffer buffer_;
    bool is_stale_ = true;
    bool ram_fits_ = false;
    Arm7SharedCode shared_;
    void (*enter_)(Arm7Registers*, const uint8_t* code, Arm7Frame*) = nullptr;
    Arm7Frame frame_;
    std::unordered_map<uint32_t, Block> blocks_;
};

}  // namespace ivra
