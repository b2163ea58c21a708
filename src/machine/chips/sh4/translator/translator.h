// Translates SH-4 code that runs often into x86-64 code.
//
// The run loop calls run() at every PC that it reaches. After enough visits to a PC, the region around it
// (region.h) is translated (code.h).
//
// Regions jump to each other through doors. When code in memory may have changed, all doors close. The first
// jump to a closed door compares the code with memory, and opens the door again if nothing has changed.
//
// Translated code itself only checks how many cycles are left. It calls the interpreter's functions for
// instructions that may end a slice early, cause an interrupt or change code.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "jit/code_buffer.h"
#include "machine/chips/sh4/translator/code.h"

namespace ivra {

class Sh4Translator {
public:
    explicit Sh4Translator(Sh4Core& core);
    explicit operator bool() const { return static_cast<bool>(buffer_); }  // false without executable memory

    // Runs the translated code at PC. False if there is none, or if too few cycles are left for it.
    bool run();
    void drop_all();
    const jit::CodeBuffer& code() const { return buffer_; }

private:
    using Key = uint64_t;  // a PC and the mode of the FPU

    // Code that was translated together.
    struct Region {
        std::vector<Sh4CodeWriter::Source> sources;
        std::vector<uint8_t> copy;  // the contents of `sources` when they were translated
        std::vector<Key> entries;
        uint64_t generation;  // the core's generation when the code was last compared with memory
    };
    struct Translation {
        const uint8_t* code = nullptr;  // null if there is no translation
        int32_t cycles = 0;             // the code only runs if at least this many cycles are left
        uint32_t region = 0;
        const uint8_t* door = nullptr;  // null if the translation has no door yet
        uint32_t visits = 0;            // how often PC was here without a translation
        uint32_t changes = 0;           // how often the code has changed after it was translated
    };
    struct Recent {
        Key key;
        Translation* translation;
    };

    Key key_of(uint32_t pc) const;
    Translation& at(uint32_t pc);
    Translation* find_or_translate(uint32_t pc);
    bool is_valid(const Translation& translation);
    bool is_unchanged(Region& region);

    void choose_main_memory();
    bool translate(uint32_t pc);
    Sh4CodeAround code_around(uint32_t pc) const;
    void add_region(const Sh4Region& region, const Sh4CodeWriter& written);

    bool link_last_exit();
    const uint8_t* door_to(Translation& translation, uint32_t pc);

    // Translated code calls these functions, and continues at the host code that they return.
    static const uint8_t* run_instruction(Sh4Translator& translator, uint32_t call, uint32_t jump_target);
    static const uint8_t* open_door(Sh4Translator& translator, uint32_t door);
    const uint8_t* after_step(const Sh4InstructionCall& call, Key next);

    void drop_and_restart();

    void write_shared_code();
    template <class Function>
    const uint8_t* write_call(Function function);

    Sh4Core& core_;
    jit::CodeBuffer buffer_;
    Sh4SharedCode shared_;
    uint32_t (*enter_)(const char* registers, const uint8_t* code, uintptr_t main_memory) = nullptr;
    const uint8_t* leave_at_pc_ = nullptr;

    std::vector<Region> regions_;
    std::unordered_map<Key, Translation> translations_;
    std::array<Recent, 4096> recent_;  // indexed by PC
    uint32_t last_exit_ = 0;
    Key last_exit_key_;  // where the last exit led; no_key if that exit cannot be redirected
    uint32_t runs_with_other_stack_ = 0;
};

}  // namespace ivra
