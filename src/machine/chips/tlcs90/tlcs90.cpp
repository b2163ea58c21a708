/*
 * Runs the processor in steps. Each step enters an interrupt, idles while halted, or fetches,
 * decodes and executes one instruction. Instructions that lie entirely in ROM are decoded once and
 * reused, while others are decoded on each run because their bytes may change.
 */
#include "machine/chips/tlcs90/tlcs90.h"

#include "base/fatal.h"
#include "machine/chips/tlcs90/control.h"

namespace ivra {

using namespace tlcs90;

void Tlcs90Core::reset() {
    regs.pc = 0;
    regs.f() &= ~flag_i;
    regs.halted = regs.ei_pending = false;
}

uint32_t Tlcs90Core::step() {
    // This comes before the check for HALT because enter_interrupt() is what wakes a halted
    // processor.
    if (const uint16_t handler = bus_.acknowledge(regs.f() & flag_i)) {
        enter_interrupt(handler);
        return 20;
    }
    if (regs.halted) return 2;

    const bool after_ei = regs.ei_pending;
    const Tlcs90Decoded& instruction = instruction_at(regs.pc);
    // PC moves on before execution, since calls push it as the return address and repeated block
    // instructions subtract the length from it.
    regs.pc += instruction.length;
    states = instruction.states;
    instruction.operation->execute(*this, instruction);
    // EI takes effect after the next instruction. If the next instruction is DI, interrupts stay off, because
    // DI clears ei_pending. If it is another EI, the delay starts again.
    if (after_ei && regs.ei_pending && instruction.operation->execute != ei) {
        regs.f() |= flag_i;
        regs.ei_pending = false;
    }
    return states;
}

void Tlcs90Core::enter_interrupt(uint16_t handler) {
    regs.halted = false;
    push(regs.pc);
    push(regs.af);
    regs.f() &= ~flag_i;
    regs.pc = handler;
}

// --- Decoding

inline const Tlcs90Decoded& Tlcs90Core::instruction_at(uint16_t address) {
    if (address < rom_bytes && decoded_rom_[address].length != 0) return decoded_rom_[address];
    const Tlcs90Decoded decoded = decode(address);
    // Two bytes at 0x3FFF end at 0x4001, beyond the ROM, so they are not kept.
    const bool in_rom = address + decoded.length <= rom_bytes;
    return (in_rom ? decoded_rom_[address] : decoded_elsewhere_) = decoded;
}

Tlcs90Decoded Tlcs90Core::decode(uint16_t address) {
    uint16_t next = address;
    const auto decoded = tlcs90_decode(address, [&] { return bus_.read(next++); });
    if (!decoded) fatal("TLCS-90: unknown instruction at %04X", address);
    return *decoded;
}

}  // namespace ivra
