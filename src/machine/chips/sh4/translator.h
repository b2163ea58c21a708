// Translates SH-4 code that runs often into x86-64 code.
//
// The run loop offers every PC that it comes to. Once one has come by often enough, the region around it
// (translator_region.h) is written as host code (translator_code.h). Regions lead to each other through
// doors: a few instructions that let the program pass while what is behind them was compared with memory in
// the core's present generation.
//
// Translated code itself only looks at the cycles left. Whatever else ends a slice, calls for an interrupt or
// changes code happens in the instruction table's functions, which it calls for that.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "jit/code_buffer.h"
#include "machine/chips/sh4/translator_code.h"

namespace ivra {

class Sh4Translator {
public:
    explicit Sh4Translator(Sh4Core& core);
    explicit operator bool() const { return static_cast<bool>(buffer_); }  // false: no executable memory

    // Runs translated code from PC on. False: there is none, or too few cycles are left to begin.
    bool run();
    void drop_all();

private:
    using Key = uint64_t;  // a PC and the mode of the FPU

    struct Region {
        struct Part {
            uint32_t address;
            uint32_t bytes;
        };
        std::vector<Part> parts;
        std::vector<uint8_t> copy;  // of all parts, as they were translated
        std::vector<Key> entries;
        uint64_t generation = 0;  // of the core, when the parts were last like their copy
    };
    struct Translation {
        const uint8_t* code = nullptr;  // null: none any more
        int32_t cycles = 0;             // of its first run
        uint32_t region = 0;
        uint32_t door = 0;  // 0: none yet
    };
    struct Door {
        Translation* translation;
        uint32_t pc;
        const uint8_t* code;
        const uint8_t* inside;  // where it leads
        jit::JumpSite jump;
    };
    struct Visited {  // what the run loop has offered lately
        Key key = ~Key{0};
        uint32_t times = 0;
        Translation* translation = nullptr;
    };

    Key key_of(uint32_t pc) const;
    Translation* find(uint32_t pc);
    bool is_valid(const Translation& translation);
    bool compare(Region& region);
    void translate(uint32_t pc);
    void add_region(const Sh4Region& region, const Sh4CodeWriter& written);
    Sh4CodeAround code_around(uint32_t pc) const;

    void link(Translation& translation, uint32_t pc);
    const Door& door_to(Translation& translation, uint32_t pc);

    // Called by translated code; they return where it goes on.
    static const uint8_t* run_row(Sh4Translator& translator, uint32_t call, uint32_t jump_target);
    static const uint8_t* open_door(Sh4Translator& translator, uint32_t door);
    const uint8_t* after_step(const Sh4RowCall& call, Key next);

    void choose_main_memory();
    void write_shared_code();
    template <class Function>
    const uint8_t* write_call(Function function);

    Sh4Core& core_;
    jit::CodeBuffer buffer_;
    Sh4SharedCode shared_;
    uint32_t (*enter_)(const char* registers, const uint8_t* code, uintptr_t main_memory) = nullptr;
    const uint8_t* leave_at_pc_ = nullptr;
    const uint8_t* open_door_ = nullptr;

    std::vector<Region> regions_;
    std::unordered_map<Key, Translation> translations_;
    std::vector<Door> doors_;
    std::array<Visited, 4096> visited_;
    uint32_t runs_with_other_stack_ = 0;
    uint32_t last_exit_ = 0;
    Key last_exit_key_ = 0;
};

}  // namespace ivra
