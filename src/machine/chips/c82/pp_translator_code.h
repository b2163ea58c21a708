// Writes a block of a parallel processor's program as x86-64 code.
//
// A block ends where the interpreter has to carry out a cycle, where a loop closes, and where there is code
// already.
#pragma once

#include <deque>

#include "jit/emitter.h"
#include "machine/chips/c82/pp_translator.h"

namespace ivra {

class C82PpCodeWriter : public jit::X64Emitter {
public:
    using Links = C82PpTranslator::Links;

    C82PpCodeWriter(jit::CodeBuffer& buffer, C82PpTranslator& translator)
        : X64Emitter(buffer), translator_(translator) {}

    void write_entry();  // void entry(registers, code, frame)
    void write_leave();  // with a C82PpStop in RAX
    void write_block(const C82PpPlace& begin, Links& links);
    void write_exit(const C82PpPlace& place);

private:
    struct Exit {
        jit::Label label;
        C82PpStop* stop;
    };
    // Where a loop goes on with its start.
    struct LoopEnd {
        jit::Label label;
        C82PpPlace start;
    };

    // Each gives where the program goes straight on, or null.
    C82PpStop* write_cycle(C82PpStop& here, Links& links);
    C82PpStop* write_way_on(const C82PpPlace& here, const C82PpInstruction& fetched);
    bool write_loop_ends(const C82PpPlace& here, const C82PpPlace& next);

    bool pay(C82PpStop& next);
    void link(const C82PpPlace& to, Links& links);
    C82PpStop& stop_at(const C82PpPlace& place, C82PpStop::Why why = C82PpStop::GoesOn);
    jit::Label& exit_to(C82PpStop& stop);
    void leave_at(C82PpStop& stop);

    C82PpTranslator& translator_;
    std::deque<LoopEnd> loop_ends_;
    std::deque<Exit> exits_;
};

}  // namespace ivra
