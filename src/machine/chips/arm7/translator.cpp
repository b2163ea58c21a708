/*
 * Runs translated ARM7 code and moves state between the core and that code. run() finds the code
 * for the current address, loads cycles and flags into `frame_`, enters the code, and then copies
 * the flags and the instruction count back. Instructions without inline code return to C++ through
 * run_instruction(), which uses the same frame. In between, the flags in the CPSR can be out of
 * date.
 */
#include "machine/chips/arm7/translator.h"

#include <bit>
#include <utility>

namespace ivra {

using namespace jit;
using namespace arm7;

namespace {

constexpr uint32_t buffer_bytes = 8 << 20;

// Moves N, Z, C and V from bits 31, 30, 29 and 28 to bits 15, 14, 8 and 0. For example, 0x60000010
// (Z and C) becomes 0x4100.
uint32_t kept_flags(uint32_t cpsr) {
    return (cpsr >> 16 & (KeptFlags::n | KeptFlags::z)) | (cpsr >> 21 & KeptFlags::c) |
           (cpsr >> 28 & KeptFlags::v);
}
uint32_t with_kept_flags(uint32_t cpsr, uint32_t kept) {
    return (cpsr & ~all_flags) | (kept & (KeptFlags::n | KeptFlags::z)) << 16 | (kept & KeptFlags::c) << 21 |
           (kept & KeptFlags::v) << 28;
}

}  // namespace

Arm7Translator::Arm7Translator(Arm7Core& arm) : Translator(buffer_bytes), arm_(arm) {
    // run_instruction() is static, so it reaches the core through the frame.
    frame_.arm = &arm;
}

template <class Write>
const uint8_t* Arm7Translator::write(Write write) {
    Arm7CodeWriter writer(buffer_, arm_.ram(), arm_.ram_limit());
    write(writer);
    return writer.finish();
}

void Arm7Translator::write_shared() {
    frame_.lookup_cache = {};
    ram_fits_ =
        std::has_single_bit(arm_.ram_limit()) && !arm_.ram().empty() && arm_.ram().size() <= arm_.ram_limit();
    if (!ram_fits_) return;
    enter_ = reinterpret_cast<decltype(enter_)>(write([](Arm7CodeWriter& writer) { writer.write_entry(); }));
    shared_.leave = write([](Arm7CodeWriter& writer) { writer.write_leave(); });
    // This code jumps to `shared_.leave`, which must therefore exist already.
    shared_.jump = write([this](Arm7CodeWriter& writer) { writer.write_jump(shared_); });
}

// --- Running

uint32_t Arm7Translator::run(uint32_t cycles, bool has_jumped) {
    begin_run();
    const uint8_t* const code = find(arm_.regs.pc(), has_jumped);
    if (!code) return 0;
    frame_.cycles_left = static_cast<int32_t>(cycles);
    frame_.flags = kept_flags(arm_.regs.cpsr);
    enter_(&arm_.regs, code, &frame_);
    arm_.regs.cpsr = with_kept_flags(arm_.regs.cpsr, frame_.flags);
    arm_.instructions += frame_.instructions;
    const uint32_t changed = std::exchange(frame_.changed_block, Arm7Frame::no_block);
    if (changed != Arm7Frame::no_block) {
        // A word of this block has changed in RAM. Without this line, find() could still return
        // the old code.
        frame_.lookup_cache.at(changed) = {};
        renew(changed);
    }
    // The last instruction can take more cycles than are left: if 10 were given and `cycles_left`
    // ends at -1, the result is 11.
    return cycles - static_cast<uint32_t>(frame_.cycles_left);
}

// The lower 32 bits of the result are the number of cycles that the instruction took. The upper 32 bits are 1
// if translated code has to stop, and otherwise 0.
uint64_t Arm7Translator::run_instruction(Arm7Frame& frame, Arm7Function function, uint32_t word) {
    Arm7Core& arm = *frame.arm;
    const uint32_t r15 = arm.regs.r[15];
    arm.regs.cpsr = with_kept_flags(arm.regs.cpsr, frame.flags);
    const uint32_t cycles = function(arm, word);
    frame.flags = kept_flags(arm.regs.cpsr);
    // R15 was the instruction's address + 8, so a jump to the very next instruction leaves it
    // unchanged and translated code continues.
    const bool leaves =
        arm.regs.r[15] != r15 || arm.interrupt_due() || arm.run_end_ == 0 || arm.translator_->is_stale();
    return uint64_t{leaves} << 32 | cycles;
}

// --- Blocks

const uint8_t* Arm7Translator::find(uint32_t pc, bool has_jumped) {
    auto& known = frame_.lookup_cache.at(pc);
    if (known.place == pc) return known.code;
    if (!ram_fits_ || pc >= arm_.ram_limit()) return nullptr;
    const uint8_t* const code = has_jumped ? visit(pc) : code_at(pc);
    // Null is not stored, because a cache hit would keep later jumps from reaching visit().
    if (code) known = {pc, code};
    return code;
}

const uint8_t* Arm7Translator::write_block(const uint32_t& pc, Links& links) {
    return write([&](Arm7CodeWriter& writer) { writer.write_block(pc, shared_, run_instruction, links); });
}

// The written code sets R15 to `pc` + 4, so the core continues at `pc`.
const uint8_t* Arm7Translator::write_exit(const uint32_t& pc) {
    return write([&](Arm7CodeWriter& writer) { writer.write_exit(pc, shared_); });
}

}  // namespace ivra
