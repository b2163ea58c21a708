/*
 * Writes small x86-64 functions into memory and mostly runs them, so that a wrong encoding shows
 * up as a wrong result. A test gives write() the instructions as a lambda; an emitter appends them
 * to the test's CodeBuffer, and finish() turns them into a pointer that can be called, or null if
 * they did not fit. Several functions can share one buffer and call or jump to each other. They
 * live in that buffer, so they must not be called after it is reset or destroyed. Some tests
 * compare lengths instead, where several encodings would do the same work.
 */
#include "jit/emitter.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

namespace ivra::jit {
namespace {

// The caller names the function's type, which cannot be deduced. Nothing checks that the
// instructions match it, so the lambda must respect its arguments and its return register.
template <class Function>
Function* write(CodeBuffer& buffer, auto instructions) {
    X64Emitter e(buffer);
    instructions(e);
    return reinterpret_cast<Function*>(e.finish());
}

// Adds a visible error to the sum if the stack was misaligned at the call. With a correctly
// aligned stack the frame address is a multiple of 16 and adds nothing; an offset of 8 would add
// 8000.
uint64_t stack_offset_and_sum(uint64_t one, uint64_t two) {
    const auto frame = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
    return frame % 16 * 1000 + one + two;
}

TEST(Emitter, FrameKeepsTheCallersRegisters) {
    CodeBuffer buffer(4096);
    const std::array kept{rbp, r12, r13, r14, r15};

    // The inner function changes every register that it is allowed to change.
    auto* inner = write<uint64_t(uint64_t*, uint64_t)>(buffer, [&](X64Emitter& e) {
        e.enter();
        // The call below may overwrite the argument registers, so the second argument is kept in
        // the last eight bytes of the scratch space.
        e.mov(qword[rsp + X64Emitter::scratch_bytes - 8], argument2);
        for (const Gp64 gp : kept) e.mov(gp, -1);
        // RBX holds the context after enter(), which is why it is not in `kept`. The sum is 300 +
        // 20, and the stored 20 is added after the call: 340.
        e.mov(argument1, qword[rbx]);
        e.call(stack_offset_and_sum);
        e.add(rax, qword[rsp + X64Emitter::scratch_bytes - 8]);
        e.leave();
    });
    ASSERT_NE(inner, nullptr);
    uint64_t context = 300;
    EXPECT_EQ(inner(&context, 20), 340u);

    // Returns the inner function's result plus 300, if the inner function kept all these registers.
    auto* outer = write<uint64_t(uint64_t*, uint64_t)>(buffer, [&](X64Emitter& e) {
        e.enter();
        for (const Gp64 gp : kept) e.mov(gp, 1000 + gp.number);
        // Both arguments are still in their registers and pass straight on to the inner function.
        e.call(inner);
        for (const Gp64 gp : kept) {
            // Each register held 1000 plus its own number, so an untouched one leaves 0 here and
            // any other value spoils the sum.
            e.sub(gp, 1000 + gp.number);
            e.add(rax, gp);
        }
        // Reading through RBX shows that the inner function restored this register too: 340 + 0 +
        // 300 = 640.
        e.add(rax, qword[rbx]);
        e.leave();
    });
    EXPECT_EQ(outer(&context, 20), 640u);
}

TEST(Emitter, ComputesWhatPlainCodeComputes) {
    struct Operation {
        const char* name;
        void (*write)(X64Emitter& e);  // a and b are in EAX and ECX, the result goes to EAX
        uint32_t (*plain)(uint32_t a, uint32_t b);
    };
    const std::vector<Operation> operations{
        {"add", [](X64Emitter& e) { e.add(eax, ecx); }, [](uint32_t a, uint32_t b) { return a + b; }},
        {"lea", [](X64Emitter& e) { e.lea(eax, rax + rcx * 4 - 7); },
         [](uint32_t a, uint32_t b) { return a + b * 4 - 7; }},
        {"carry",
         [](X64Emitter& e) {
             e.add(eax, ecx);
             // This has to be a move. Clearing EAX with an exclusive or would also clear the carry
             // that the next instruction adds.
             e.mov(eax, 0);
             e.adc(eax, 5);
         },
         [](uint32_t a, uint32_t b) { return 5 + uint32_t{a + b < a}; }},
        {"bytes",
         [](X64Emitter& e) {
             e.mov(esi, eax);
             e.add(sil, cl);
             e.movsx(eax, sil);
         },
         [](uint32_t a, uint32_t b) { return static_cast<uint32_t>(static_cast<int8_t>(a + b)); }},
        {"halves",
         [](X64Emitter& e) {
             e.imul(ax, cx, -3);
             // A 16-bit result leaves the upper half of EAX as it was, so that half must be
             // cleared before the comparison.
             e.movzx(eax, ax);
         },
         [](uint32_t, uint32_t b) { return b * -3 & 0xFFFF; }},
        {"product",
         [](X64Emitter& e) {
             e.mul(ecx);
             e.mov(eax, edx);
         },
         [](uint32_t a, uint32_t b) { return static_cast<uint32_t>(uint64_t{a} * b >> 32); }},
        {"quotient",
         [](X64Emitter& e) {
             // The lowest bit keeps the divisor from being 0, which would raise a processor
             // exception.
             e.or_(ecx, 1);
             // The dividend is EDX:EAX. Anything left in EDX could make the quotient too large for
             // EAX, which also raises an exception.
             e.xor_(edx, edx);
             e.div(ecx);
             e.xor_(eax, edx);
         },
         [](uint32_t a, uint32_t b) { return a / (b | 1) ^ a % (b | 1); }},
        {"shift", [](X64Emitter& e) { e.sar(eax, cl); },
         [](uint32_t a, uint32_t b) { return static_cast<uint32_t>(static_cast<int32_t>(a) >> (b & 31)); }},
        {"double shift",
         [](X64Emitter& e) {
             // The count must be in CL, so `b` serves as both the count and the source of the bits
             // that move in.
             e.mov(edx, ecx);
             e.shld(eax, edx, cl);
         },
         [](uint32_t a, uint32_t b) {
             return static_cast<uint32_t>((uint64_t{a} << 32 | b) << (b & 31) >> 32);
         }},
        {"rotate", [](X64Emitter& e) { e.ror(eax, cl); },
         [](uint32_t a, uint32_t b) { return std::rotr(a, b & 31); }},
        {"bit",
         [](X64Emitter& e) {
             e.bt(eax, ecx);
             // The processor's own instruction sets a single byte. All of ESI is read next, so
             // this form must clear the other bits too.
             e.setcc(Cond::Carry, esi);
             e.mov(eax, esi);
         },
         [](uint32_t a, uint32_t b) { return a >> (b & 31) & 1; }},
        {"signed comparison",
         [](X64Emitter& e) {
             e.cmp(eax, ecx);
             e.cmovcc(Cond::Less, eax, ecx);
         },
         [](uint32_t a, uint32_t b) { return static_cast<int32_t>(a) < static_cast<int32_t>(b) ? b : a; }},
        {"swap", [](X64Emitter& e) { e.bswap(eax); },
         [](uint32_t a, uint32_t) { return __builtin_bswap32(a); }},
        {"float sum",
         [](X64Emitter& e) {
             // XMM8 and above need an extra register bit in the encoding, which XMM1 does not.
             e.cvtsi2ss(xmm8, eax);
             e.cvtsi2ss(xmm1, ecx);
             e.addss(xmm8, xmm1);
             e.movd(eax, xmm8);
         },
         [](uint32_t a, uint32_t b) {
             return std::bit_cast<uint32_t>(static_cast<float>(static_cast<int32_t>(a)) +
                                            static_cast<float>(static_cast<int32_t>(b)));
         }},
        {"double root",
         [](X64Emitter& e) {
             // Writing EAX clears the upper half of RAX. The 64-bit conversion below then sees `a`
             // as a positive number, even for 0x80000000.
             e.mov(eax, eax);
             e.cvtsi2sd(xmm0, rax);
             e.sqrtsd(xmm0, xmm0);
             e.cvttsd2si(eax, xmm0);
         },
         [](uint32_t a, uint32_t) { return static_cast<uint32_t>(std::sqrt(a)); }},
    };
    const std::vector<uint32_t> values{0,      1,          2,          31,         0x7F, 0x80,
                                       0xFFFF, 0x12345678, 0x7FFFFFFF, 0x80000000, ~0u};

    CodeBuffer buffer(65536);
    for (const Operation& operation : operations) {
        auto* translated = write<uint32_t(uint32_t, uint32_t)>(buffer, [&](X64Emitter& e) {
            e.mov(eax, Gp32(argument1));
            e.mov(ecx, Gp32(argument2));
            operation.write(e);
            e.ret();
        });
        // Every pair of the 11 values is tried, 121 for each operation, so both operands meet
        // zero, the sign limits and large shift counts.
        for (const uint32_t a : values) {
            for (const uint32_t b : values) {
                EXPECT_EQ(translated(a, b), operation.plain(a, b))
                    << operation.name << " of " << a << ", " << b;
            }
        }
    }
}

TEST(Emitter, MultipliesAndAddsInOneRounding) {
    if (!__builtin_cpu_supports("fma")) GTEST_SKIP() << "this processor has no FMA";
    CodeBuffer buffer(4096);
    auto* fused = write<float(float, float, float)>(buffer, [](X64Emitter& e) {
        e.vfmadd231ss(xmm2, xmm0, xmm1);
        e.movaps(xmm0, xmm2);
        e.ret();
    });
    // The exact square is 1 + 2^-11 + 2^-24. Rounded to a float on its own it would lose the last
    // term; a single rounding after the subtraction keeps it.
    const float a = 1 + 0x1p-12f;
    EXPECT_EQ(fused(a, a, -1), std::fma(a, a, -1.0f));
}

TEST(Emitter, JumpsToLabels) {
    CodeBuffer buffer(65536);
    // Adds up the numbers from 1 to n. Returns 0 if n is above 100. With `padding`, the labels are too far
    // away for short jumps.
    for (const int padding : {0, 200}) {
        const auto pad = [&](X64Emitter& e) {
            // Each of these instructions is one byte long and changes only the carry flag. 200 of
            // them exceed the 127 bytes that a short jump can cross forwards.
            for (int i = 0; i < padding; ++i) e.cmc();
        };
        const Reach reach = padding == 0 ? Reach::Short : Reach::Near;
        auto* sum = write<int(int)>(buffer, [&](X64Emitter& e) {
            Label again, done;
            e.xor_(eax, eax);
            e.cmp(edi, 100);
            e.jcc(Cond::Greater, done, reach);
            e.test(edi, edi);
            e.jcc(Cond::LessEqual, done);  // near jumps and short jumps lead to `done`
            // This jump is not taken, because the one before it already covers zero. It gives the
            // label one more place to fill in.
            e.jcc(Cond::Zero, done, reach);
            e.bind(again);
            pad(e);
            e.add(eax, edi);
            e.dec(edi);
            e.jcc(Cond::NotZero, again);
            e.jmp(done, reach);
            // Reached only if the jump above goes wrong; the function would then return -1.
            e.mov(eax, -1);
            pad(e);
            e.bind(done);
            e.ret();
        });
        EXPECT_EQ(sum(0), 0);
        EXPECT_EQ(sum(10), 55);
        EXPECT_EQ(sum(101), 0);
    }
}

TEST(Emitter, SendsFinishedJumpsElsewhere) {
    CodeBuffer buffer(4096);
    const auto returning = [&](int value) {
        return reinterpret_cast<const uint8_t*>(write<int()>(buffer, [&](X64Emitter& e) {
            e.mov(eax, value);
            e.ret();
        }));
    };
    const uint8_t* one = returning(1);
    const uint8_t* two = returning(2);
    JumpSite when_zero, otherwise;
    auto* block = write<int(int)>(buffer, [&](X64Emitter& e) {
        e.test(edi, edi);
        // The returned sites remember where the jumps were written, so their targets can be
        // changed after the block is finished.
        when_zero = e.jcc(Cond::Zero, one);
        otherwise = e.jmp(two);
    });
    EXPECT_EQ(block(0), 1);
    EXPECT_EQ(block(7), 2);
    const uint8_t* three = returning(3);
    buffer.send_jump(when_zero, three);
    buffer.send_jump(otherwise, one);
    EXPECT_EQ(block(0), 3);
    EXPECT_EQ(block(7), 1);
    // Here the target's own code is overwritten. The block still jumps to `one`, which now leads
    // on to `two`.
    buffer.replace_by_jump(one, two);
    EXPECT_EQ(block(7), 2);
}

TEST(Emitter, CallsFurtherThanTwoGibibytes) {
    CodeBuffer buffer(4096);
    X64Emitter e(buffer);
    // A 5-byte call holds a signed 32-bit distance. The cases are the last distance that fits and
    // the first that does not, in both directions. These calls are only measured, not run.
    const struct {
        int64_t distance;  // from the end of a 5-byte call to the function that it calls
        int length;
    } calls[] = {{0x7FFFFFFF, 5}, {0x80000000, 12}, {-0x80000000LL, 5}, {-0x80000001LL, 12}};
    for (const auto& call : calls) {
        const uint8_t* before = e.here();
        e.call(reinterpret_cast<const uint8_t*>(reinterpret_cast<intptr_t>(before) + 5 + call.distance));
        EXPECT_EQ(e.here() - before, call.length) << call.distance;
    }
    EXPECT_EQ(buffer.far_calls(), 2u);

    // The C library is usually more than 2 GiB away.
    auto* absolute = write<long(long)>(buffer, [](X64Emitter& far) {
        far.enter();
        far.call(&::labs);
        far.leave();
    });
    EXPECT_EQ(absolute(-5), 5);
}

TEST(Emitter, ChoosesTheShortestForm) {
    // Constants from -128 to 127 fit into one sign-extended byte, and 0xFFFFFF80 is -128 in 32
    // bits. For RAX, 0xFFFFFFFF can go through EAX, which clears the upper half, while -1 needs
    // sign extension and 0x100000000 needs all eight bytes.
    const struct {
        int length;
        void (*write)(X64Emitter& e);
    } cases[] = {
        {3, [](X64Emitter& e) { e.add(eax, 127); }},
        {3, [](X64Emitter& e) { e.add(eax, 0xFFFFFF80); }},
        {6, [](X64Emitter& e) { e.add(eax, 128); }},
        {3, [](X64Emitter& e) { e.imul(eax, ecx, -128); }},
        {6, [](X64Emitter& e) { e.imul(eax, ecx, -129); }},
        {5, [](X64Emitter& e) { e.mov(rax, 0xFFFFFFFF); }},
        {7, [](X64Emitter& e) { e.mov(rax, -1); }},
        {10, [](X64Emitter& e) { e.mov(rax, 0x100000000); }},
        {2, [](X64Emitter& e) { e.mov(eax, dword[rbx]); }},
        {3, [](X64Emitter& e) { e.mov(eax, dword[rbx - 128]); }},
        {6, [](X64Emitter& e) { e.mov(eax, dword[rbx + 128]); }},
    };
    CodeBuffer buffer(4096);
    X64Emitter e(buffer);
    for (size_t i = 0; i < std::size(cases); ++i) {
        const uint8_t* before = e.here();
        cases[i].write(e);
        EXPECT_EQ(e.here() - before, cases[i].length) << "case " << i;
    }
}

TEST(Emitter, DropsWhatDoesNotFit) {
    CodeBuffer buffer(4096);
    const auto write_answer = [&](int nops) {
        return write<int()>(buffer, [&](X64Emitter& e) {
            Label end;
            e.mov(eax, 42);
            // The label is not bound yet, so each jump takes the 5-byte near form: 1000 of them
            // need 5000 bytes, more than the buffer has.
            for (int i = 0; i < nops; ++i) e.jmp(end);
            e.bind(end);
            e.ret();
        });
    };
    auto* kept = write_answer(10);
    const uint32_t length = buffer.length();
    EXPECT_EQ(write_answer(1000), nullptr);
    // The function that did not fit gives back its space, and the earlier function stays usable.
    EXPECT_EQ(buffer.length(), length);
    EXPECT_EQ(kept(), 42);
    EXPECT_NE(write_answer(100), nullptr);

    buffer.reset();
    EXPECT_EQ(buffer.length(), 0u);
    EXPECT_EQ(write_answer(700)(), 42);
}

TEST(Emitter, WritesNothingWithoutMemory) {
    CodeBuffer none(0);
    EXPECT_FALSE(none);
    // Each kind of call must cope with a buffer that has no memory, even here() and a jump to a
    // bound label.
    auto* function = write<int()>(none, [](X64Emitter& e) {
        Label label;
        e.bind(label);
        e.call(&std::abort);
        e.jmp(label);
        e.jmp(e.here());
    });
    EXPECT_EQ(function, nullptr);
}

}  // namespace
}  // namespace ivra::jit
