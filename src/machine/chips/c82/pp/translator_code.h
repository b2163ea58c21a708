// Translates a block of a parallel processor's program into x86-64 code.
//
// A block ends
// - after a jump that is always taken, or at the end of an endless loop;
// - after an EI instruction, since an interrupt may be due;
// - before a cycle that the interpreter has to run;
// - before a cycle that has been translated already;
// - when it has reached its maximum length.
#pragma once

#include <deque>
#include <optional>

#include "machine/chips/c82/pp/inline.h"
#include "machine/chips/c82/pp/translator.h"

namespace ivra {

class C82PpCodeWriter : public C82PpInlineForms {
public:
    using Links = C82PpTranslator::Links;

    explicit C82PpCodeWriter(C82PpTranslator& translator);

    void write_entry();  // writes the function C82PpTranslator::enter_, which starts translated code
    void write_leave(C82PpFrame::Why why);
    void write_call_cycle();
    void write_jump();
    void write_block(const C82PpPlace& begin, Links& links);
    void write_exit(const C82PpPlace& place);

private:
    struct Exit {
        jit::Label label;
        C82PpStop* stop;
        C82PpFrame::Why why;
    };
    // Code that lets the interpreter run a cycle, for operands that the inline form can't handle.
    struct SlowCycle {
        jit::Label begin, back;
        C82PpStop* stop;
        bool jumps = false;
    };

    static jit::Mem<32> in_frame(size_t offset);
    static jit::Mem<32> in_registers(size_t offset);

    // --- translator_code.cpp
    // Returns where the block continues, or null if it ends here.
    C82PpStop* write_cycle(C82PpStop& at, Links& links);
    void write_stages(C82PpStop& at, const C82PpInstruction& executing);
    void call_cycle(C82PpStop& at);
    void store_addresses();

    bool count_cycle(C82PpStop& next);
    void go_to(const C82PpPlace& next, Links& links);
    void link(C82PpStop& to, Links& links);
    C82PpStop& stop_at(const C82PpPlace& place);
    jit::Label& exit_to(C82PpStop& stop, C82PpFrame::Why why = C82PpFrame::EndOfCode);
    void leave_at(C82PpStop& stop, C82PpFrame::Why why = C82PpFrame::EndOfCode);

    // --- translator_flow.cpp
    static bool is_for_interpreter(const C82PpInstruction& i);
    static bool can_jump(const C82PpInstruction& i);
    static bool sets_up_loop(const C82PpInstruction& i);

    // write_loop_ends() and write_jump() return false if the block ends here.
    bool write_loop_ends(const C82PpPlace& here, const C82PpPlace& next, Links& links);
    bool write_jump(C82PpStop& at, const C82PpPlace& next, Links& links);
    void write_known_jump(const C82PpPlace& here, C82PpPlace next, Links& links);
    void take_target(const C82PpPlace& here);
    void jump_to_ecx(const C82PpPlace& here, const C82PpPlace& next);

    // Writes an instruction that sets up a loop, and returns the loops that are active after it. If the
    // translator can't know these loops, writes nothing and returns an empty value.
    std::optional<C82PpLoops> write_loop_register(C82PpStop& at);
    C82PpLoops loops_after(uint8_t place, uint32_t value, C82PpStop& at);
    void begin_loop(uint8_t place, const C82PpPlace& here);
    uint32_t rely_on(uint8_t place, C82PpStop& at);

    C82PpTranslator& translator_;
    const C82PpSharedCode& shared_;
    std::deque<SlowCycle> slow_cycles_;
    std::deque<Exit> exits_;
    // The last known values of LS and LE. Loop n has its LS at index n, and its LE at index 4 + n.
    std::array<uint32_t, 8> starts_and_ends_{};
};

}  // namespace ivra
