/*
 * Turns an effect program into one straight run of x64 instructions, without a loop over its
 * steps. translate() empties the buffer, and a Writer appends the code of one step after another.
 * A step's fields are tested during translation, so the finished code contains just what each step
 * needs. ACC and `mdec_ct` stay in registers throughout; other values that outlast a step live in
 * the state or the wave RAM. The order inside a step decides whether it sees old or new values.
 */
#include "machine/chips/aica/dsp_translator.h"

#include <cstddef>

namespace ivra {

using namespace aica;
using namespace jit;

// RBX points to the state, RBP to the registers. In each step, ECX holds the input, EDX the value from TEMP,
// and ESI the previous step's ACC after the shift.
class AicaDspTranslator::Writer : public X64Emitter {
public:
    Writer(CodeBuffer& buffer, const AicaRegisters& regs, const WaveMemory& memory)
        : X64Emitter(buffer), regs_(regs), memory_(memory) {}

    void write_program(std::span<const AicaDspStep> steps) {
        enter();
        mov(rbp, regs_.data());
        mov(acc, field(offsetof(AicaDspState, acc)));
        mov(mdec_ct, field(offsetof(AicaDspState, mdec_ct)));
        mov(most, 0x7FFFFF);
        mov(least, -0x800000);
        for (const AicaDspStep& step : steps) write_step(step);
        mov(field(offsetof(AicaDspState, acc)), acc);
        leave();
    }

private:
    // Called functions preserve R12 to R15 in the usual x64 conventions, so these values survive
    // the calls to unpack and pack. ECX, EDX and ESI may not.
    static constexpr Gp32 acc = r12d, mdec_ct = r13d;
    static constexpr Gp64 most = r14, least = r15;
    static constexpr Gp32 input = ecx, temp = edx, shifted = esi;

    static Mem<32> field(size_t offset, uint32_t number = 0) {
        return dword[rbx + static_cast<int64_t>(offset + number * 4)];
    }
    static Mem<16> reg(uint32_t offset) { return word[rbp + offset / 2]; }

    void write_step(const AicaDspStep& step) {
        const bool takes_temp = !step.xsel || !(step.zero || step.bsel);
        const bool takes_shifted = step.twt || step.frcl || step.mwt || step.ewt || step.adrl;
        mov(input, field(offsetof(AicaDspState, inputs), step.ira));
        if (step.iwt) {
            mov(eax, field(offsetof(AicaDspState, reads), step.number & 3));
            mov(field(offsetof(AicaDspState, inputs), step.iwa), eax);
        }
        // temp_place() overwrites EAX, so this has to come before write_factor() loads the factor
        // there.
        if (takes_temp) mov(temp, temp_place(step.tra));
        write_factor(step);
        movsx(rdi, step.xsel ? input : temp);
        // The product needs 64 bits, as operands of 24 and 13 bits give up to 37. After the shift
        // by 12, a factor of 2048 halves the value.
        imul(rax, rdi);
        sar(rax, 12);
        if (step.yrl) mov(field(offsetof(AicaDspState, yreg)), input);
        // Needs the old ACC, so it comes before write_sum(). It leaves the product in RAX alone.
        if (takes_shifted) write_shifted(step.shift);
        write_sum(step);

        if (step.twt) {
            const Mem<32> place = temp_place(step.twa);
            mov(place, shifted);
        }
        if (step.frcl) {
            // With a shift of 3, ACC is split: 0x123456 puts 0x456 here and 0x123 into `adrs`
            // below. Otherwise, this keeps the upper 13 bits with their sign.
            mov(eax, shifted);
            if (step.shift == 3)
                and_(eax, 0xFFF);
            else
                sar(eax, 11);
            mov(field(offsetof(AicaDspState, frc)), eax);
        }
        if (step.ewt) {
            mov(eax, shifted);
            sar(eax, 8);
            mov(word[rbx + static_cast<int64_t>(offsetof(AicaDspState, efreg) + step.ewa * 2)], ax);
        }
        // Comes before the `adrl` block, so the address uses the old `adrs`. RAX has to stay
        // untouched until write_access(), which is why that block works in EDI.
        if (step.mrd || step.mwt) write_address(step);
        if (step.adrl) {
            const Gp32 source = step.shift == 3 ? shifted : input;
            mov(edi, source);
            shr(edi, step.shift == 3 ? 12 : 16);
            and_(edi, 0xFFF);
            mov(field(offsetof(AicaDspState, adrs)), edi);
        }
        if (step.mrd || step.mwt) write_access(step);
    }

    Mem<32> temp_place(uint32_t number) {
        lea(eax, r13 + number);
        and_(eax, 0x7F);
        return dword[rbx + rax * 4 + offsetof(AicaDspState, temp)];
    }

    // Loads the step's factor into RAX.
    void write_factor(const AicaDspStep& step) {
        switch (step.ysel) {
            case 0: return movsx(rax, field(offsetof(AicaDspState, frc)));
            case 1: movsx(rax, reg(coefficients + step.number * 4u)); return sar(rax, 3);
            case 2: movsx(rax, field(offsetof(AicaDspState, yreg))); return sar(rax, 11);
            default:
                mov(eax, field(offsetof(AicaDspState, yreg)));
                shr(eax, 4);
                return and_(eax, 0xFFF);
        }
    }

    // Sets `shifted` to a 24-bit value that depends on `shift`:
    //     0: ACC, clamped
    //     1: 2 * ACC, clamped
    //     2: 2 * ACC, without its upper bits
    //     3: ACC, without its upper bits
    void write_shifted(uint32_t shift) {
        if (shift >= 2) {
            mov(shifted, acc);
            // With an ACC of 0x500000, a shift of 2 gives -0x600000, while a shift of 1 stops at
            // 0x7FFFFF.
            shl(shifted, shift == 2 ? 9 : 8);
            sar(shifted, 8);
            return;
        }
        // Works in 64 bits, since doubling a 32-bit ACC could overflow before the comparison.
        movsx(rsi, acc);
        if (shift == 1) add(rsi, rsi);
        cmp(rsi, most);
        cmovcc(Cond::Greater, rsi, most);
        cmp(rsi, least);
        cmovcc(Cond::Less, rsi, least);
    }

    // Computes ACC from the product in EAX.
    void write_sum(const AicaDspStep& step) {
        if (!step.zero) {
            const Gp32 other = step.bsel ? acc : temp;
            if (step.negb)
                sub(eax, other);
            else
                add(eax, other);
        }
        mov(acc, eax);
    }

    // --- The wave RAM

    void write_address(const AicaDspStep& step) {  // loads the host address into RAX
        movzx(eax, reg(memory_offsets + step.masa * 4u));
        if (step.adreb) add(eax, field(offsetof(AicaDspState, adrs)));
        if (step.nxadr) add(eax, 1);
        if (!step.table) add(eax, mdec_ct);
        // The ring's place and size, the RAM mask and the host pointer become constants in the
        // code, so a change to one of them calls for a new translation.
        and_(eax, step.table ? 0xFFFF : regs_.ring_mask());
        lea(eax, rax * 2 + regs_.ring_start());
        and_(eax, memory_.mask);
        mov(rdi, memory_.bytes);
        add(rax, rdi);
    }

    void write_access(const AicaDspStep& step) {
        // The read replaces RAX, and unpack may change ESI, so both wait on the stack for the
        // write. The read comes first and gets the old content.
        if (step.mrd && step.mwt) {
            mov(qword[rsp], rax);
            mov(dword[rsp + 8], shifted);
        }
        if (step.mrd) {
            if (step.nofl) {
                movsx(eax, word[rax]);
                shl(eax, 8);
            } else {
                movzx(edi, word[rax]);
                call(unpack);
            }
            // The value is taken two steps later: step 5 fills slot 7 & 3 = 3, and step 7 looks
            // there if its `iwt` is set.
            mov(field(offsetof(AicaDspState, reads), (step.number + 2) & 3), eax);
        }
        if (step.mrd && step.mwt) {
            mov(rax, qword[rsp]);
            mov(shifted, dword[rsp + 8]);
        }
        if (step.mwt) {
            if (step.nofl) {
                sar(shifted, 8);
                mov(word[rax], si);
            } else {
                mov(qword[rsp], rax);
                mov(edi, shifted);
                call(pack);
                mov(rdi, qword[rsp]);
                mov(word[rdi], ax);
            }
        }
    }

    const AicaRegisters& regs_;
    const WaveMemory& memory_;
};

void AicaDspTranslator::translate(std::span<const AicaDspStep> steps) {
    // Cleared first, so that ready() is false without a buffer and no pointer to overwritten code
    // remains.
    code_ = nullptr;
    if (!buffer_) return;
    buffer_.reset();
    Writer writer(buffer_, regs_, memory_);
    writer.write_program(steps);
    code_ = reinterpret_cast<void (*)(AicaDspState*)>(reinterpret_cast<uintptr_t>(writer.finish()));
}

}  // namespace ivra
