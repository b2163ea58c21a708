// Translates the programs of a TMS320C82's parallel processors into x86-64 code if they run often.
//
// The code for a cycle depends on the two instructions in the pipeline, the address of the next instruction,
// and the active loops. C82PpPlace contains all of them. The code first checks that the next instruction
// hasn't changed since it was translated.
//
// The interpreter handles resets and interrupts. It also runs all instructions that write to INTEN, INTFLG or
// COMM, or that command other processors.
//
// Translated code doesn't check for interrupts. So it stops after each instruction that enables interrupts,
// and run() checks for them.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <deque>
#include <set>
#include <unordered_map>

#include "jit/block_lookup_cache.h"
#include "jit/translator.h"
#include "machine/chips/c82/pp/pp.h"

namespace ivra {

// The control bits, starts and ends of the active loops. Inactive loops have zeros here.
struct C82PpLoops {
    uint32_t lctl = 0;
    std::array<uint32_t, 3> starts{}, ends{};

    uint32_t control(unsigned n) const { return lctl >> 4 * n & 15; }
    bool ends_at(unsigned n, uint32_t pc) const { return control(n) != 0 && ends[n] == (pc & ~7u); }
    auto operator<=>(const C82PpLoops&) const = default;
};

struct C82PpPlace {
    const C82PpInstruction *executing, *addressing;  // owned by the translator
    const C82PpLoops* loops;                         // also owned by the translator
    uint32_t executing_pc, addressing_pc;
    uint32_t pc;
    static constexpr uint32_t no_pc = 4;  // pc never has this value

    bool operator==(const C82PpPlace&) const = default;
    struct Hash {
        size_t operator()(const C82PpPlace& place) const;
    };
};

// A place where translated code can stop, and the code that continues from there.
struct C82PpStop {
    C82PpPlace place;
    const uint8_t* code = nullptr;  // null: not known yet
    struct C82PpJump* jump = nullptr;
};

// A jump whose target is only known when the program runs. `stop` describes the latest target.
struct C82PpJump {
    C82PpStop stop;
    jit::BlockLookupCache<uint32_t, C82PpPlace::no_pc, 8, 8> lookup_cache;  // finds code by pc
    // True if interrupts were already enabled before the jump.
    bool interrupts_enabled = false;
};

// What translated code works on, apart from the registers.
struct C82PpFrame {
    int32_t cycles_left = 0;
    uint32_t flags = 0;      // SR's flags, as in jit::KeptFlags
    uint64_t addresses = 0;  // two addresses for the executing instruction, the first in the low half
    uint32_t jumps = 0;      // true: the last run_cycle() jumped to `target`
    uint32_t target = 0;

    C82PpStop* stop = nullptr;
    // Why translated code stopped:
    //
    //     EndOfCode   the code or the cycles have run out; run() can look for more translated code
    //     Steps       the interpreter has to run the next cycle
    //     HasChanged  the program has changed since it was translated
    enum Why : uint32_t { EndOfCode, Steps, HasChanged } why = EndOfCode;
    uint64_t end = 0;  // when the run ends
    C82PpTranslator* translator = nullptr;
};

// Code that is written once, and used by all blocks.
struct C82PpSharedCode {
    // One piece of code for each value of C82PpFrame::Why. It returns from translated code to
    // C82PpTranslator::run(). RAX points to the C82PpStop.
    std::array<const uint8_t*, 3> leave{};
    const uint8_t* cycle = nullptr;  // calls run_cycle(); RSI points to the C82PpStop
    const uint8_t* jump = nullptr;   // jumps to the address in ECX; RAX points to the C82PpJump
};

class C82PpTranslator final : public jit::Translator<C82PpPlace, C82PpPlace::Hash> {
public:
    explicit C82PpTranslator(C82::Pp& pp);
    ~C82PpTranslator();

    // Runs translated code until `end`. False if the interpreter has to run the next cycle.
    bool run(uint64_t end);
    // Brings pc, SR's flags and the pipeline up to date. run() doesn't do that when its time is up, because
    // the next run() usually doesn't need these values.
    void catch_up();

private:
    friend class C82PpCodeWriter;

    void write_shared() override;
    const uint8_t* write_block(const C82PpPlace& begin, Links& links) override;
    const uint8_t* write_exit(const C82PpPlace& place) override;

    const uint8_t* code_ahead() const;
    const uint8_t* find();
    bool came_before();
    const uint8_t* code_after(C82PpStop& stop);
    bool stands_at(const C82PpPlace& place) const;
    C82PpPlace place();
    C82PpLoops loops() const;
    void leave(const C82PpPlace& place);
    void give_instructions_back();

    // --- For C82PpCodeWriter
    C82& chip() { return pp_.chip_; }
    C82::Pp& pp() { return pp_; }
    const C82PpInstruction& own(uint64_t word);
    const C82PpLoops& own(const C82PpLoops& loops) { return *loops_.insert(loops).first; }
    const uint8_t* program_at(uint32_t pc);  // null if the word at `pc` can't be read without the bus
    static int32_t run_cycle(C82PpFrame* frame, const C82PpStop* at);

    C82::Pp& pp_;
    void (*enter_)(C82PpRegisters*, const uint8_t* code, C82PpFrame*) = nullptr;
    C82PpSharedCode shared_;
    C82PpFrame frame_;

    std::unordered_map<uint64_t, C82PpInstruction> instructions_;  // the keys are instruction words
    std::set<C82PpLoops> loops_;
    std::deque<C82PpStop> stops_;
    std::deque<C82PpJump> jumps_;

    C82PpStop* last_stop_ = nullptr;  // where the last run used up its time, or null
    bool is_ahead_ = false;           // true if catch_up() still has to update the registers
    // The next value of pc if the program doesn't jump. If pc has another value, find() knows that the
    // program has jumped, and looks for a block.
    uint32_t straight_on_ = C82PpPlace::no_pc;
    std::array<uint64_t, 4096> seen_{};  // hashes of places that the program jumped to
};

}  // namespace ivra
