// ARM7: an ARMv4 processor without Thumb code, caches, memory management or coprocessors.
//
// A board creates a core for its Arm7Bus and maps the RAM that contains the program. Then the board sets the
// two interrupt lines and calls run() again and again. Unknown instructions cause an exception.
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>

#include "base/bytes.h"
#include "machine/chips/arm7/bus.h"
#include "machine/chips/arm7/registers.h"
#include "machine/chips/arm7/watcher.h"

namespace ivra {

class Arm7Idle;
class Arm7Translator;

class Arm7Core {
public:
    explicit Arm7Core(Arm7Bus& bus);
    Arm7Core(const Arm7Core&) = delete;
    ~Arm7Core();

    // --- What the board drives
    void set_irq(bool active) { set_line(arm7::irq_off, active); }
    void set_fiq(bool active) { set_line(arm7::fiq_off, active); }
    // Maps RAM at address 0, and repeats it up to `limit`. The RAM's size must be a power of two. Other chips
    // can also write to this RAM.
    void map_ram(std::span<uint8_t> ram, uint32_t limit);
    std::span<uint8_t> ram() const { return {ram_, ram_ ? size_t{ram_mask_} + 1 : 0}; }
    uint32_t ram_limit() const { return ram_limit_; }
    uint64_t peek_device(uint32_t address, uint32_t bytes) const { return bus_.peek(address, bytes); }

    // --- These settings only change the speed of run().
    void set_translation(bool on);  // translates programs into x86-64 code if the system allows it
    bool translates() const { return translator_ != nullptr; }
    uint32_t host_code_bytes() const;
    void set_idle_skip(bool on);  // skips idle loops

    // --- arm7.cpp
    void reset();                     // the interrupt lines stay as they are
    uint32_t run(uint32_t cycles);    // returns the cycles that passed: `cycles` or a few more
    void end_run() { run_end_ = 0; }  // devices can call this to end run() after the current instruction
    uint32_t step();                  // enters an interrupt if one is due, then runs one instruction

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(regs);
    }

    Arm7Registers regs{};
    uint64_t instructions = 0;       // the number executed since the reset
    bool decoded = true;             // false: run() only calls step()
    Arm7Watcher* watcher = nullptr;  // if not null, it sees every event, and run() only calls step()

    // --- For instructions
    template <std::unsigned_integral T>
    T read(uint32_t address);  // rounds the address down to a multiple of the size
    template <std::unsigned_integral T>
    void write(uint32_t address, std::type_identity_t<T> value);

    void set_cpsr(uint32_t value);  // ignores the Thumb bit
    void return_to_spsr();          // does nothing in a mode without an SPSR
    uint32_t enter_exception(uint32_t mode, uint32_t vector, uint32_t return_address);
    void notice(const char* message, uint32_t value) const {
        if (watcher) watcher->notice(message, value);
    }

private:
    friend Arm7Translator;

    void set_line(uint32_t line, bool active) { regs.lines = (regs.lines & ~line) | (active ? line : 0); }

    // --- arm7.cpp
    uint32_t fetch();
    bool condition_holds(uint32_t word) const;
    bool interrupt_due() const { return regs.lines & ~regs.cpsr; }
    uint32_t take_interrupt();
    template <bool until_jump>
    uint32_t interpret(uint32_t spent);

    Arm7Bus& bus_;
    uint32_t run_end_ = 0;
    uint8_t* ram_ = nullptr;
    uint32_t ram_limit_ = 0;
    uint32_t ram_mask_ = 0;
    std::unique_ptr<Arm7Idle> idle_;  // null if idle loops are not skipped
    std::unique_ptr<Arm7Translator> translator_;
};

template <std::unsigned_integral T>
T Arm7Core::read(uint32_t address) {
    address &= ~uint32_t{sizeof(T) - 1};
    T value;
    if (address < ram_limit_) [[likely]]
        value = load_le<T>(ram_ + (address & ram_mask_));
    else if constexpr (sizeof(T) == 1)
        value = bus_.read8(address);
    else if constexpr (sizeof(T) == 2)
        value = bus_.read16(address);
    else
        value = bus_.read32(address);
    if (watcher) [[unlikely]]
        watcher->read(address, sizeof(T), value);
    return value;
}

template <std::unsigned_integral T>
void Arm7Core::write(uint32_t address, std::type_identity_t<T> value) {
    address &= ~uint32_t{sizeof(T) - 1};
    if (watcher) [[unlikely]]
        watcher->writes(address, sizeof(T), value);
    if (address < ram_limit_) [[likely]]
        store_le<T>(ram_ + (address & ram_mask_), value);
    else if constexpr (sizeof(T) == 1)
        bus_.write8(address, value);
    else if constexpr (sizeof(T) == 2)
        bus_.write16(address, value);
    else
        bus_.write32(address, value);
}

}  // namespace ivra
