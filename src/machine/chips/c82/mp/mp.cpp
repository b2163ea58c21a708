/*
 * Runs the master processor's program, translated where possible and otherwise one step at a time,
 * and carries out its memory accesses. A step either takes an exception or fetches an instruction,
 * moves pc and next_pc on and calls the function from c82_mp_codes, which may then redirect them.
 * A refused fetch becomes an exception at once, while a refused load or store only sets
 * fault_pending for the next step. Accesses are also noted in the idle skip's current round, or
 * spoil it, so that a waiting loop can be passed over.
 */
#include "machine/chips/c82/mp/mp.h"

#include <bit>
#include <cstdio>

#include "base/log.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/mp/translator.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

using namespace c82_mp;

namespace {

constexpr uint32_t reset_address = 0xFFFFFFF8;
constexpr uint32_t vector_address = 0x01010180;

// Bits of FLTOP, which describes a refused access:
//
//     fault_in_fetch  the processor was fetching an instruction
//     fault_in_data   an instruction was loading or storing data
//     fault_apart     the instruction that loads or stores has two words, or is in a delay slot
constexpr uint32_t fault_in_fetch = 0x1000, fault_in_data = 0x400, fault_apart = 0x200;

}  // namespace

C82::Mp::Mp(C82& chip) : chip_(chip) {}
C82::Mp::~Mp() = default;

void C82::Mp::set_translation(bool on) {
    if (on == (translator_ != nullptr)) return;
    translator_ = on ? jit::translator_for<C82MpTranslator>(chip_) : nullptr;
}

// Both the idle loop under observation and the translated code depend on what was in memory, so
// neither may outlive a new memory map.
void C82::Mp::program_moved() {
    idle_skip_.wake();
    if (translator_) translator_->drop_all();
}

void C82::Mp::reset() {
    idle_skip_.wake();
    regs = {.pc = reset_address, .next_pc = reset_address + 4, .config = 0x2200, .fpst = 0x80000};
    // time_ runs on through a reset, so the timer has to start from the present time, not from 0.
    regs.timer_due = time_;
    message_delay_ = 0;
}

void C82::Mp::run_until(uint64_t time) {
    if (idle_skip_.wait_until(time) || (idle_skip_.looks_now() && idle_skip_.look_until(time))) return;
    while (time_ < time) {
        // If the translator can't go on, the interpreter takes over for a while, and then the
        // translator is tried again.
        if (!translator_ || !translator_->run_until(time)) run_to_jump(time);
    }
}

// Runs the program until it jumps or until `time`, but at least for one step.
void C82::Mp::run_to_jump(uint64_t time) {
    uint32_t following;
    do {
        following = regs.next_pc;
        step();
    } while (time_ < time && regs.pc - following <= 4);  // a two-word instruction adds 4 without jumping
}

// Takes an exception or an interrupt, or runs an instruction.
void C82::Mp::step() {
    // Accesses to the chip during this step are stamped with this time, even after time_ has moved
    // on.
    began_ = time_;
    if (began_ >= next_timer_interrupt()) update_timer(began_);
    if (regs.fault_pending) {
        regs.fault_pending = false;
        return take_exception(int_fault, regs.pc, regs.next_pc);
    }
    if (message_delay_ != 0 && --message_delay_ == 0) interrupt(int_message);
    if (regs.ie & interrupts_on) {
        const uint32_t due = regs.intpen & regs.ie & ~interrupts_on;
        // The lowest number wins: if the timer (10) and a message (25) are both due, the timer
        // comes first and the message stays pending.
        if (due != 0)
            return take_exception(static_cast<unsigned>(std::countr_zero(due)), regs.pc, regs.next_pc);
    }
    execute();
}

void C82::Mp::execute() {
    in_slot_ = regs.slot_follows;
    regs.slot_follows = false;
    address_ = regs.pc;
    const auto word = fetch(address_);
    if (!word) return refuse_fetch(address_, address_);
    ++time_;

    const Form form = form_of(*word);
    const C82MpCode& code = c82_mp_codes[static_cast<size_t>(form)][opcode_of(*word)];
    uint32_t operand;
    is_long_ = form == Form::Long;
    // pc and next_pc move on before the function runs, so a delayed branch need only replace
    // next_pc, and a jump replaces both.
    regs.pc = regs.next_pc;
    if (is_long_) {
        const auto immediate = fetch(regs.pc);
        if (!immediate) return refuse_fetch(address_, regs.pc);
        ++time_;
        operand = *immediate;
        regs.pc += 4;
    } else {
        operand = form == Form::Short ? code.small_operand(*word) : regs.r[*word & 31];
    }
    regs.next_pc = regs.pc + 4;
    code.function(*this, *word, operand);
}

void C82::Mp::refuse_fetch(uint32_t address, uint32_t following) {
    regs.fltop |= fault_in_fetch;
    take_exception(int_fault, address, following);
}

void C82::Mp::take_exception(unsigned number, uint32_t address, uint32_t following) {
    idle_skip_.round().spoil();
    regs.eip = address;
    // The two low bits keep the old mode, so this must come before interrupts and user mode are
    // switched off. With both on, a following address of 0x2004 is saved as 0x2007.
    regs.epc = (following & ~3u) | (regs.ie & interrupts_on) | (regs.user ? 2 : 0);
    regs.ie &= ~interrupts_on;
    regs.user = false;
    regs.slot_follows = false;
    // Exception 14 has its vector at 0x010101B8. Reading it with load_aligned reports no fault, so
    // an unreadable vector can't raise another exception; the processor then goes to address 0.
    const auto vector = load_aligned<uint32_t>(vector_address + 4 * number);
    if (!vector) log_once_printf(stderr, "mp: the vector of exception %u cannot be read\n", number);
    jump(vector.value_or(0) & ~3u);
    spend(2);
}

void C82::Mp::jump(uint32_t target) {
    regs.pc = target;
    regs.next_pc = target + 4;
}

void C82::Mp::set_pair(uint32_t number, uint64_t value) {
    set(number & ~1u, static_cast<uint32_t>(value));
    // Pair 0 is discarded whole: set() drops the half for r0, and this test protects r1.
    if (number != 0) regs.r[number | 1] = static_cast<uint32_t>(value >> 32);
}

// --- Waiting

// Leaves out timer_due: it changes from round to round, but a waiting program doesn't look at it.
C82MpRegisters C82::Mp::keep() const {
    C82MpRegisters kept = regs;
    kept.timer_due = 0;
    return kept;
}

void C82::Mp::take(const C82MpRegisters& kept) {
    const uint64_t due = regs.timer_due;
    regs = kept;
    regs.timer_due = due;
    // If the loop reads the timer, the timer is also brought to the point at which the loop last
    // saw it.
    if (idle_skip_.round().reads_timer()) update_timer(idle_skip_.round().last_timer_read());
}

// Returns the time when the timer will next affect the idle loop, or `never`.
uint64_t C82::Mp::next_change() const {
    if (!idle_skip_.round().reads_timer()) return next_timer_interrupt();
    // The loop reads control registers, so it may be waiting for the timer's bit in INTPEN. This bit is set
    // when the timer runs out, even if the timer's interrupt is disabled.
    return bit(regs.intpen, int_timer) ? never : regs.timer_due;
}

void C82::Mp::read_code() {
    idle_skip_.round().read_code(regs.pc, 4);
    const uint8_t* const word = chip_.readable_at(regs.pc, code_reach);
    // The second word is looked up at next_pc because execute() fetches it from there.
    if (word && form_of(load_be<uint32_t>(word)) == Form::Long) idle_skip_.round().read_code(regs.next_pc, 4);
}

// --- Data

template <class T>
std::optional<T> C82::Mp::load_aligned(uint32_t address) {
    std::optional<T> value;
    if (address >= board_address) {
        value = chip_.read<T>(address, began_);
    } else if (const uint8_t* const ram = chip_.ram_at(address, mp_reach)) {
        value = load_be<T>(ram);
    } else if constexpr (sizeof(T) < 8) {
        // Registers are read as whole big-endian words. A byte at offset 1 has two bytes behind
        // it, so the word is shifted right by 16.
        const unsigned behind = 4 - sizeof(T) - (address & 3);
        if (const auto word = chip_.tc().read_register(address)) value = static_cast<T>(*word >> 8 * behind);
    }
    if (idle_skip_.records()) idle_skip_.round().read(address, sizeof(T), value.value_or(0));
    return value;
}

// Unaligned data is read byte by byte.
template <class T>
std::optional<T> C82::Mp::load_anywhere(uint32_t address, uint32_t data_register, bool is_unsigned) {
    std::optional<T> value;
    if (address % sizeof(T) == 0) {
        value = load_aligned<T>(address);
    } else {
        value = 0;
        for (unsigned i = 0; i < sizeof(T) && value; ++i) {
            const auto byte = load_aligned<uint8_t>(address + i);
            value = byte ? std::optional<T>(static_cast<T>(uint64_t{*value} << 8 | *byte)) : std::nullopt;
        }
    }
    constexpr uint32_t size = std::countr_zero(sizeof(T));
    // The fault names the address of the whole access, even if a single byte of it was refused.
    // Bit 16 marks an unsigned load, and the size is given as a power of two: 0x12000 for an
    // unsigned 16-bit load.
    if (!value) report_fault(address, is_unsigned << 16 | size << 13, data_register, 0);
    return value;
}

bool C82::Mp::may_store(uint32_t address, unsigned bytes) const {
    return address >= board_address || chip_.ram_at(address, regs.user ? code_reach : mp_reach) ||
           (bytes < 8 && Tc::has_register(address));
}

template <class T>
void C82::Mp::store(uint32_t address, T value, uint32_t data_register) {
    idle_skip_.round().spoil();
    constexpr uint32_t size = std::countr_zero(sizeof(T));
    // Both ends are checked before anything is written, so an unaligned store that is refused at
    // its far end doesn't leave its first bytes behind.
    if (!may_store(address, sizeof(T)) || !may_store(address + sizeof(T) - 1, sizeof(T))) {
        // Repeats a narrow value over all 64 bits: for bytes the factor is 0x0101010101010101, so
        // 0x12 fills FLTDTL and FLTDTH with 0x12121212.
        constexpr uint64_t copies = sizeof(T) == 8 ? 1 : ~uint64_t{0} / static_cast<T>(~T{0});
        return report_fault(address, 0x20000 | size << 13, data_register, value * copies);
    }
    if (address % sizeof(T) == 0) return store_aligned<T>(address, value);
    for (unsigned i = 0; i < sizeof(T); ++i)
        store_aligned<uint8_t>(address + i, static_cast<uint8_t>(value >> 8 * (sizeof(T) - 1 - i)));
}

template <class T>
void C82::Mp::store_aligned(uint32_t address, T value) {
    if (address >= board_address) return chip_.write<T>(address, value, began_);
    if (uint8_t* const ram = chip_.ram_at(address, mp_reach)) return store_be<T>(ram, value);
    // Only a whole word reaches a TC register. An unaligned word arrives here as single bytes,
    // which are logged and dropped.
    if constexpr (sizeof(T) == 4) return chip_.tc().write_register(address, value);
    log_once_printf(stderr, "c82: a %u-byte store to the TC register 0x%08X is left out\n",
                    unsigned{sizeof(T)}, address);
}

// The fault becomes an exception before the next instruction.
void C82::Mp::report_fault(uint32_t address, uint32_t kind, uint32_t data_register, uint64_t data) {
    regs.fltadr = address;
    // A signed 32-bit load into r5, one word long and outside a delay slot, gives 0x28004400.
    regs.fltop = data_register << 27 | kind | fault_in_data | (in_slot_ || is_long_ ? fault_apart : 0);
    regs.fltdtl = static_cast<uint32_t>(data);
    regs.fltdth = static_cast<uint32_t>(data >> 32);
    regs.fault_pending = true;
}

// The templates are defined in this file only, so a width used elsewhere needs its line here, or
// the program won't link.
template std::optional<uint8_t> C82::Mp::load_anywhere(uint32_t, uint32_t, bool);
template std::optional<uint16_t> C82::Mp::load_anywhere(uint32_t, uint32_t, bool);
template std::optional<uint32_t> C82::Mp::load_anywhere(uint32_t, uint32_t, bool);
template std::optional<uint64_t> C82::Mp::load_anywhere(uint32_t, uint32_t, bool);
template void C82::Mp::store(uint32_t, uint8_t, uint32_t);
template void C82::Mp::store(uint32_t, uint16_t, uint32_t);
template void C82::Mp::store(uint32_t, uint32_t, uint32_t);
template void C82::Mp::store(uint32_t, uint64_t, uint32_t);

}  // namespace ivra
