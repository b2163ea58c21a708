// While translated code runs, the SH-4's registers are in the following places. All regions use the same
// places, so they can jump to each other directly.
//
//   ESI EDI EDX R8D to R12D   R0 to R7
//   R13D                      R15
//   XMM2 to XMM15             FR0 to FR13
//   RBX                       the address of all other registers
//   RBP                       Sh4Lookups
//   R14                       Sh4Lookups::main_memory
//   R15D                      cycles left
//   RAX RCX XMM0 XMM1         free for every instruction
#pragma once

#include "jit/emitter.h"
#include "machine/chips/sh4/sh4.h"

namespace ivra {

class Sh4Emitter : public jit::X64Emitter {
public:
    static constexpr jit::Gp64 lookups = jit::rbp, main_memory = jit::r14;
    static constexpr jit::Gp32 cycles_left = jit::r15d;
    static constexpr jit::Mem<32> jump_target{jit::rsp};  // a jump's target while its delay slot runs
    static constexpr jit::Mem<64> factor{jit::rsp + 8};   // the first factor of a MAC instruction
    static constexpr jit::Mem<32> old_rn{jit::rsp + 16};  // Rn before an instruction such as DT changed it

    Sh4Emitter(jit::CodeBuffer& buffer, const Sh4Core& core) : X64Emitter(buffer), core_(core) {}

    // The host register or host memory that holds a guest register.
    template <int Bits = 32>
    jit::GpOrMem<Bits> r(unsigned n) const {
        if (in_host_register(n)) return jit::Gp<Bits>(host_registers[n]);
        return jit::Mem<Bits>{place(core_.regs.r[n]).address};
    }
    jit::XmmOrMem<32> fr(unsigned n) const {
        if (n < fr_in_host_registers) return host_fr(n);
        return place(core_.regs.fr[n]);
    }
    jit::Mem<32> xf(unsigned n) const { return place(core_.regs.xf[n]); }
    jit::Mem<32> control(uint32_t Sh4Registers::*reg) const { return place(core_.regs.*reg); }
    jit::Mem<8> t() const { return {control(&Sh4Registers::t).address}; }

    // The host memory of a member of the core, addressed relative to RBX. For most registers, the
    // displacement fits in a byte.
    template <class T>
    jit::Mem<8 * sizeof(T)> place(const T& member) const {
        return {jit::rbx + (reinterpret_cast<const char*>(&member) - origin(core_))};
    }
    static const char* origin(const Sh4Core& core) { return reinterpret_cast<const char*>(&core.regs) + 128; }

    static bool in_host_register(unsigned n) { return host_registers[n] != none; }
    // The host register that holds a guest register, or `otherwise` if the guest register is in memory.
    static jit::Gp32 home(unsigned n, jit::Gp32 otherwise) {
        return in_host_register(n) ? jit::Gp32(host_registers[n]) : otherwise;
    }
    // These functions return a host register that holds the value of Rn or FRn. If the value is in memory,
    // they first load it into the register `otherwise`.
    jit::Gp32 value(unsigned n, jit::Gp32 otherwise);
    jit::Xmm float_value(unsigned n, jit::Xmm otherwise);

    // An address in the program's memory. `base` may be ECX.
    struct GuestAddress {
        jit::Gp32 base;
        int32_t displacement = 0;
    };
    GuestAddress at(unsigned n, int32_t displacement = 0) { return {value(n, jit::ecx), displacement}; }
    GuestAddress at_sum(unsigned n, unsigned m);

    // If both operands are in memory, these functions overwrite RAX or XMM0.
    void move(jit::GpOrMem<32> to, jit::GpOrMem<32> from);
    void move_float(jit::XmmOrMem<32> to, jit::XmmOrMem<32> from);
    void combine(jit::Alu op, jit::GpOrMem<32> to, jit::GpOrMem<32> from);

    // Writes code that jumps to `closed` if the door is closed. `generation` is Sh4Core::generation_.
    void pass_door(uint32_t door, const uint64_t& generation, jit::Label& closed);

    void load_registers();
    void store_registers();

protected:
    const Sh4Core& core_;

private:
    static constexpr uint8_t none = 0xFF;
    static constexpr uint8_t host_registers[16] = {6,    7,    2,    8,    9,    10,   11,   12,
                                                   none, none, none, none, none, none, none, 13};
    static constexpr unsigned fr_in_host_registers = 14;
    static jit::Xmm host_fr(unsigned n) { return jit::Xmm(static_cast<int>(n) + 2); }
};

}  // namespace ivra
