#include "machine/chips/arm7/arm7.h"

#include "machine/chips/arm7/idle.h"
#include "machine/chips/arm7/instructions.h"
#include "machine/chips/arm7/translator.h"

namespace ivra {

using namespace arm7;

namespace {
// Each condition has a mask with a bit for every combination of the flags N, Z, C and V. For example, bit
// 0b0110 is set if the condition holds while only Z and C are set. The last condition never holds.
constexpr uint16_t condition_masks[16] = {0xF0F0, 0x0F0F, 0xCCCC, 0x3333, 0xFF00, 0x00FF, 0xAAAA, 0x5555,
                                          0x0C0C, 0xF3F3, 0xAA55, 0x55AA, 0x0A05, 0xF5FA, 0xFFFF, 0x0000};
}  // namespace

Arm7Core::Arm7Core(Arm7Bus& bus) : bus_(bus) {
    reset();
}
Arm7Core::~Arm7Core() = default;

void Arm7Core::set_translation(bool on) {
    translator_ = on ? jit::translator_for<Arm7Translator>(*this) : nullptr;
}

uint32_t Arm7Core::host_code_bytes() const {
    return translator_ ? translator_->code_bytes() : 0;
}

void Arm7Core::set_idle_skip(bool on) {
    idle_ = on ? std::make_unique<Arm7Idle>(*this) : nullptr;
}

void Arm7Core::map_ram(std::span<uint8_t> ram, uint32_t limit) {
    ram_ = ram.data();
    ram_limit_ = limit;
    ram_mask_ = static_cast<uint32_t>(ram.size()) - 1;
    if (idle_) idle_->forget();
    if (translator_) translator_->drop_all();
}

void Arm7Core::reset() {
    const uint32_t lines = regs.lines;
    regs = {};
    regs.lines = lines;
    regs.cpsr = supervisor | irq_off | fiq_off;
    regs.jump(0);
    instructions = 0;
}

// --- Running

// Fetches the next instruction, and sets R15 to its address + 8. This is the value that the program sees.
inline uint32_t Arm7Core::fetch() {
    const uint32_t address = regs.pc();
    regs.r[15] += 4;
    return address < ram_limit_ ? load_le<uint32_t>(ram_ + (address & ram_mask_)) : bus_.read32(address);
}

inline bool Arm7Core::condition_holds(uint32_t word) const {
    return condition_masks[word >> 28] >> (regs.cpsr >> 28) & 1;
}

uint32_t Arm7Core::run(uint32_t cycles) {
    run_end_ = cycles;
    uint32_t spent = 0;
    if (!decoded || watcher) {
        while (spent < run_end_) spent += step();
        return spent;
    }
    if (idle_) spent = idle_->begin_run(cycles);
    if (!translator_) spent = interpret<false>(spent);
    for (bool has_jumped = false; spent < run_end_; has_jumped = true) {
        const uint32_t translated = interrupt_due() ? 0 : translator_->run(run_end_ - spent, has_jumped);
        spent = translated != 0 ? spent + translated : interpret<true>(spent);
    }
    if (idle_) idle_->end_run();
    return spent;
}

// Interprets until the run ends, or until the first jump if `until_jump` is true. Returns the cycles since
// the start of the run, including `spent`.
template <bool until_jump>
uint32_t Arm7Core::interpret(uint32_t spent) {
    while (spent < run_end_) {
        if (interrupt_due()) [[unlikely]]
            spent += take_interrupt();
        const uint32_t word = fetch();
        const uint32_t r15 = regs.r[15];
        if (condition_holds(word)) {
            ++instructions;
            spent += arm7_functions[arm7_function_number(word)](*this, word);
        } else {
            ++spent;
        }
        if (until_jump && regs.r[15] != r15) break;
    }
    return spent;
}

uint32_t Arm7Core::step() {
    const uint32_t entry = interrupt_due() ? take_interrupt() : 0;
    const uint32_t word = fetch();
    const bool runs = condition_holds(word);
    if (watcher) watcher->fetched(regs.r[15] - 8, word, runs);
    if (!runs) return entry + 1;
    ++instructions;
    return entry + arm7_instruction(word).function_of(word)(*this, word);
}

// --- Modes and exceptions

void Arm7Core::set_cpsr(uint32_t value) {
    if (value & thumb) notice("thumb state refused", value);
    const uint32_t old_mode = regs.mode(), new_mode = value & mode_bits;
    if (old_mode != new_mode) {
        // An illegal mode has no R13 and R14 of its own, and uses user mode's registers instead. This is
        // reported once for each of the two registers.
        for (const uint32_t mode : {old_mode, old_mode, new_mode, new_mode})
            if (!bank(mode).exists) notice("illegal mode", mode);
    }
    regs.set_cpsr(value & ~thumb);
}

void Arm7Core::return_to_spsr() {
    if (const uint32_t* spsr = regs.spsr()) set_cpsr(*spsr);
}

uint32_t Arm7Core::enter_exception(uint32_t mode, uint32_t vector, uint32_t return_address) {
    const uint32_t old = regs.cpsr;
    set_cpsr((old & ~mode_bits) | mode | irq_off | (mode == fiq ? fiq_off : 0));
    *regs.spsr() = old;
    regs.r[14] = return_address;
    regs.jump(vector);
    return 3;
}

uint32_t Arm7Core::take_interrupt() {
    const uint32_t return_address = regs.pc() + 4;
    if (regs.lines & ~regs.cpsr & fiq_off) return enter_exception(fiq, 0x1C, return_address);
    return enter_exception(irq, 0x18, return_address);
}

}  // namespace ivra
