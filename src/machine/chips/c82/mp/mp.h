// The master processor of a TMS320C82. It has 32 registers, a floating-point unit and delayed branches, and
// it controls the chip's other processors. Most instructions take one cycle per word.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/idle_skip.h"
#include "machine/chips/c82/mp/registers.h"

namespace ivra {

class C82MpTranslator;

class C82::Mp {
public:
    using IdleSkip = C82IdleSkip<Mp, C82MpRegisters>;

    explicit Mp(C82& chip);
    ~Mp();

    // --- mp.cpp
    void set_translation(bool on);  // translates the program, if the host allows that
    void program_moved();           // called when the board has changed the memory map
    void reset();
    void run_until(uint64_t time);  // the last instruction may end after `time`
    uint64_t time() const { return time_; }
    IdleSkip& idle_skip() { return idle_skip_; }
    void interrupt(unsigned number) {
        idle_skip_.wake();
        regs.intpen |= 1u << number;
    }
    uint64_t next_timer_interrupt() const {
        constexpr uint32_t both = c82_mp::interrupts_on | 1u << c82_mp::int_timer;
        return (regs.ie & both) == both ? regs.timer_due : never;
    }

    template <class Visitor>
    void visit_state(Visitor& v) {
        // The processor can be a few cycles ahead of the chip, since it always finishes its last instruction.
        auto ahead = static_cast<uint8_t>(time_ - chip_.time());
        if (v.keeps()) idle_skip_.wake();
        v(regs, ahead, message_delay_);
        if (v.keeps()) time_ = chip_.time() + ahead;
    }

    C82MpRegisters regs;

    // --- For instructions
    uint32_t address() const { return address_; }  // address of the current instruction
    void set(uint32_t number, uint32_t value) {
        if (number != 0) regs.r[number] = value;
    }
    uint64_t pair(uint32_t number) const { return uint64_t{regs.r[number | 1]} << 32 | regs.r[number & ~1u]; }
    void set_pair(uint32_t number, uint64_t value);
    void spend(unsigned cycles) { time_ += cycles; }
    void jump(uint32_t target);  // without a delay slot
    void jump_after_slot(uint32_t target) { regs.next_pc = target; }
    void begin_slot() { regs.slot_follows = true; }

    void take_exception(unsigned number) { take_exception(number, address_, regs.pc); }

    // Load or store 1, 2, 4 or 8 bytes. The address may be unaligned. If the access is refused, an exception
    // is raised before the next instruction. `data_register` is the number of the register to load or store.
    // The exception's handler can read this number from FLTOP.
    template <class T>
    std::optional<T> load(uint32_t address, uint32_t data_register, bool is_unsigned = false) {
        const uint8_t* const bytes = chip_.readable_at(address, mp_reach);
        if (bytes && address % sizeof(T) == 0 && !idle_skip_.records()) return load_be<T>(bytes);
        return load_anywhere<T>(address, data_register, is_unsigned);
    }
    template <class T>
    void store(uint32_t address, T value, uint32_t data_register);

    // --- control_registers.cpp
    uint32_t read_control(uint32_t number);
    void write_control(uint32_t number, uint32_t value);
    void return_to(uint32_t address_and_mode);
    void command(uint32_t word);

private:
    friend C82MpTranslator;

    // --- mp.cpp
    void step();
    void run_to_jump(uint64_t time);
    bool may_have_exception() const {  // true if an exception may come before the next instruction
        const uint32_t due = regs.intpen & regs.ie & ~c82_mp::interrupts_on;
        return regs.fault_pending || message_delay_ != 0 || ((regs.ie & c82_mp::interrupts_on) && due != 0);
    }
    void execute();
    std::optional<uint32_t> fetch(uint32_t address) {
        if (const uint8_t* const word = chip_.readable_at(address, code_reach))
            return load_be<uint32_t>(word);
        if (address < board_address) return std::nullopt;
        return chip_.read<uint32_t>(address, began_);
    }
    void refuse_fetch(uint32_t address, uint32_t following);
    void take_exception(unsigned number, uint32_t address, uint32_t following);
    template <class T>
    std::optional<T> load_anywhere(uint32_t address, uint32_t data_register, bool is_unsigned);
    template <class T>
    std::optional<T> load_aligned(uint32_t address);
    template <class T>
    void store_aligned(uint32_t address, T value);
    bool may_store(uint32_t address, unsigned bytes) const;
    void report_fault(uint32_t address, uint32_t kind, uint32_t data_register, uint64_t data);

    // --- mp.cpp: for C82IdleSkip
    friend IdleSkip;
    C82MpRegisters keep() const;
    void take(const C82MpRegisters& kept);
    bool may_wait() const { return message_delay_ == 0; }
    uint64_t next_change() const;
    void read_code();

    // --- control_registers.cpp
    uint32_t* plain_control(uint32_t number);
    void update_timer(uint64_t now);
    uint32_t timer_count() const;
    void request_packet(uint32_t value);

    C82& chip_;
    IdleSkip idle_skip_{*this, chip_};
    uint64_t time_ = 0;
    uint8_t message_delay_ = 0;  // instructions until the MP's message to itself arrives

    // About the current instruction.
    uint64_t began_ = 0;
    uint32_t address_ = 0;
    bool in_slot_ = false;
    bool is_long_ = false;

    std::unique_ptr<C82MpTranslator> translator_;  // null if the program is interpreted
};

}  // namespace ivra
