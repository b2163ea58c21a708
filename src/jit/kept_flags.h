// Keeps the N, Z, C and V flags of an emulated processor in the host's format. This makes it fast to set
// flags, but slower to test them. Programs set flags far more often than they test them.
#pragma once

#include <cstdint>

#include "jit/instructions.h"

namespace ivra::jit {

struct KeptFlags {
    static constexpr uint32_t n = 0x8000, z = 0x4000, c = 0x0100, v = 0x0001;  // all other bits are ignored
    static constexpr int c_bit = 8;

    // Keeps the host's flags after a sum or a logic operation. Overwrites EAX.
    static void keep(X64Instructions& e, Gp32 in) {
        e.lahf();
        e.setcc(Cond::Overflow, al);
        e.mov(in, eax);
    }

    enum class Test : uint8_t { Zero, Carry, Negative, Overflow, Positive, Higher, Less, LessEqual };
    // Writes code that tests the flags, and returns the condition for success. Overwrites EAX.
    static Cond test(X64Instructions& e, Gp32 flags, Test test) {
        switch (test) {
            case Test::Zero: e.test(flags, z); return Cond::NotZero;
            case Test::Carry: e.test(flags, c); return Cond::NotZero;
            case Test::Negative: e.test(flags, n); return Cond::NotZero;
            case Test::Overflow: e.test(flags, v); return Cond::NotZero;
            case Test::Positive: e.test(flags, n | z); return Cond::Zero;
            case Test::Higher:  // C and not Z
                e.mov(eax, flags);
                e.and_(eax, c | z);
                e.cmp(eax, c);
                return Cond::Equal;
            case Test::Less:
            case Test::LessEqual: break;
        }
        e.mov(eax, flags);
        e.add(al, 0x7F);  // overflows if V is set
        e.sahf();
        return test == Test::Less ? Cond::Less : Cond::LessEqual;
    }
};

}  // namespace ivra::jit
