// Hitachi SH-4 (SH7750): processor, FPU and on-chip modules, without MMU and caches.
//
// To use it, implement Sh4Bus, create a core and map the board's memory into it. Then call run() again and
// again, each time for a number of cycles. Call memory_changed() after anything else, such as another
// processor, has written to the core's memory. Call set_time() after loading a state.
//
// mark_quiet() and mark_repeatable() make the core faster, but are only allowed for some devices.
//
// Every instruction takes one cycle. A step is one instruction, or a delayed branch with its slot. run()
// works in slices, so that it can stop for each timer interrupt.
//
// A program gives the same results whether it is interpreted or translated, and with or without skipped idle
// loops. To guarantee this, the core always follows these rules:
//   - A slice ends after the step that uses up its cycles. If this step takes more cycles than are left, the
//     next slice is shorter by the difference.
//   - After an access to the bus or to an on-chip register, interrupts are checked before the next step.
//   - Changed code is noticed before the next step. If something other than this core has changed the code,
//     the board has to call memory_changed() or mark the page as shared.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "base/bytes.h"
#include "machine/chips/sh4/blocks.h"
#include "machine/chips/sh4/bus.h"
#include "machine/chips/sh4/idle/idle_loop.h"
#include "machine/chips/sh4/idle/places.h"
#include "machine/chips/sh4/idle/round.h"
#include "machine/chips/sh4/instruction.h"
#include "machine/chips/sh4/lookups.h"
#include "machine/chips/sh4/onchip.h"
#include "machine/chips/sh4/registers.h"

namespace ivra {

class Sh4Translator;

struct Sh4Statistics {
    uint64_t instructions_run = 0;  // up to the end of the last slice
    uint64_t cycles_skipped = 0;    // in idle loops
    uint64_t blocks_decoded = 0;
    uint64_t blocks_kept = 0;
    uint64_t drops = 0;  // how often all decoded and translated code was dropped
    uint64_t regions_translated = 0;
    uint64_t host_code_bytes = 0;
    uint64_t far_calls = 0;  // calls from translated code to functions too far away for a direct call
};

class Sh4Core {
public:
    struct Config {
        bool master = true;  // runs after a reset; other cores are held until the board releases them
        bool slave_bcr1_bit = false;  // BCR1 bit 31 after reset on a core that is not the master
        uint8_t clock_mode = 5;       // 0 to 5
    };
    enum class RunState : uint32_t { Running, Held, Sleeping };

    // `onchip_image` holds the on-chip registers, in 64 KiB that belong to the board. The board has to save
    // them with its state.
    Sh4Core(Sh4Bus& bus, std::span<uint8_t> onchip_image, Config config);
    Sh4Core(const Sh4Core&) = delete;
    ~Sh4Core();

    // --- run.cpp
    void reset();
    uint32_t run(int32_t cycles);  // returns how many cycles have passed; end_run() makes run() end early
    void step();                   // like run(1), but never uses decoded or translated blocks
    void end_run();                // ends run() after the current step
    RunState run_state() const { return run_state_; }
    void set_run_state(RunState state);
    // Before the core runs the instruction at this physical address, it calls Sh4Bus::at_hook().
    void set_hook(std::optional<uint32_t> address);
    // Turns the translation into x86-64 code on or off. It is off by default, and stays off if the system
    // doesn't allow executable memory.
    void set_translation(bool on);
    bool translates() const { return translator_ != nullptr; }
    // The time of the current instruction, in cycles.
    uint64_t time() const { return slice_end_ - static_cast<uint64_t>(int64_t{budget_}); }
    void set_time(uint64_t cycles);
    // Cycles left until run() ends or a timer interrupt is due. The current instruction is included.
    int32_t cycles_left() const { return budget_ + held_back_; }
    Sh4Statistics statistics() const;

    // --- idle/: skips idle loops. These switches never change what a program does.
    void set_idle_skip(bool on);
    void set_timer_idle_skip(bool on) { timer_idle_skip_ = on; }  // also skips loops that wait for a timer
    void skip_cycles(int32_t cycles);  // call this in at_hook() to skip rounds of a loop

    // --- memory.cpp: the board's memory map, in pages of 4 KiB
    // Maps memory at a physical address. The memory is mirrored every 512 MiB below 0xE0000000. For example,
    // 0x0C000000 also appears at 0x2C000000 and 0x8C000000.
    void map(uint32_t address, std::span<uint8_t> ram);
    void map_rom(uint32_t address, std::span<const uint8_t> rom);  // stores go to the bus
    void unmap(uint32_t address, uint32_t bytes);  // map() and unmap() also undo the mark_...() calls below

    // After each access to a device, the core usually checks all code for changes. This turns the check off
    // for the devices in this range. The board must then call memory_changed() if an access to them changes
    // code.
    void mark_quiet(uint32_t address, uint32_t bytes, bool on);
    // Lets the core skip loops that wait for a device in this range. The values in the device must not change
    // until run() returns or the program writes to a device. Reading them must not have side effects.
    void mark_repeatable(uint32_t address, uint32_t bytes, bool on);

    // Call this for memory in which code may change without a call to memory_changed(). The core then checks
    // this code for changes in every slice.
    void mark_shared_code(uint32_t address, uint32_t bytes, bool on);
    // Call this after something other than this core has written to memory. The core then checks the code
    // there for changes before it runs again. Without arguments, the core checks all code.
    void memory_changed(uint32_t address, uint32_t bytes);
    void memory_changed();

    // These functions access memory and devices as the program does.
    uint64_t read(uint32_t address, uint32_t size);
    void write(uint32_t address, uint32_t size, uint64_t value);

    // Returns a pointer to mapped memory, which is valid up to the end of the 4 KiB page. Null if no memory
    // is mapped at `address`.
    const uint8_t* memory_at(uint32_t address) const;
    uint8_t* writable_memory_at(uint32_t address);  // call memory_changed() after writing there

    template <class Visitor>
    void visit_state(Visitor& v);  // 1,056 bytes

    // --- For instructions. An access returns Stop if the run loop has to check something before the next
    // step, and Next otherwise.
    template <class T>
    struct Loaded {
        T value;
        Sh4Flow flow;
    };
    template <class T>
    Loaded<T> load(uint32_t address);
    template <class T>
    Sh4Flow store(uint32_t address, std::type_identity_t<T> value);
    void set_status(uint32_t value);  // sets SR and T, which is bit 0 of `value`

    // --- For the on-chip modules.
    Sh4Bus& bus() { return bus_; }
    void interrupts_changed() { attention_ = true; }
    void timers_changed();      // call this when the next timer interrupt may come earlier
    void close_store_queues();  // call this when the store queues get a new target address

    // Ends Ivra with an error: "sh4 M pc 8C010000 pr 8C010020 sr 400000F0: MESSAGE (VALUE)".
    [[noreturn]] void fatal(const char* message, uint32_t value) const;

    const Config config;
    Sh4Registers regs{};
    Sh4OnChip onchip;

private:
    friend class Sh4Translator;

    // 4 KiB of the board's memory, mapped at one or more physical pages.
    struct Frame {
        uint8_t* memory;
        bool has_code = false;
        std::array<uint64_t, 32> code{};  // a bit for every halfword that was decoded
        std::vector<uint32_t> pages{};

        bool has_code_at(uint32_t offset, uint32_t bytes) const;
    };
    struct Page {
        Frame* frame = nullptr;
        bool writable = false;
        bool quiet = false;
        bool repeatable = false;
        bool shared_code = false;
    };

    enum class Watching : uint8_t { Nothing, Round, LaterRound };

    // --- run.cpp
    void begin_slice(int32_t cycles);
    uint32_t finish_slice();
    void run_code();
    bool ready();           // false if no more instructions run in this slice
    bool handle_pending();  // handles whatever has set attention_
    bool call_hook();
    void take_interrupt();

    // --- instructions.cpp
    void interpret(const Sh4Block& block);
    void step_instruction();
    void finish_step(uint32_t pc, Sh4Flow flow, const Sh4Op* slot);

    // --- idle/
    void look_soon();
    void look_earlier();
    void look_at_known_idle_loop();
    void look_for_idle_loop();
    bool skip_idle_loop();
    uint32_t begin_round();
    int32_t count_repeats(int32_t length);
    void skip_rounds(int32_t length, int32_t rounds);
    void enter_idle_loop(int32_t round);
    void leave_idle_loop();
    bool is_in_idle_loop();
    bool record_until(uint32_t end);
    bool record_for(int32_t cycles);
    bool record_step();
    Sh4Flow load_watched(uint32_t address, uint32_t size, uint64_t& value);
    Sh4Flow store_watched(uint32_t address, uint32_t size, uint64_t value);

    // --- memory.cpp
    void map_pages(uint32_t address, std::span<uint8_t> memory, bool writable);
    void drop_blocks();
    const Sh4Block* block_at(uint32_t pc);
    const Sh4Block* renew_block(uint32_t pc, Sh4Block& block);
    void guard_code(uint32_t address, uint32_t bytes);
    void mark_code(Frame& frame, uint32_t first, uint32_t halfwords);
    void code_changed(Frame& frame);
    uint16_t fetch(uint32_t pc);
    Sh4Flow load_slow(uint32_t address, uint32_t size, uint64_t& value);
    Sh4Flow store_slow(uint32_t address, uint32_t size, uint64_t value);
    void wait_for_bus(uint32_t address, bool write);
    std::optional<uint64_t> try_read(uint32_t address, uint32_t size);
    bool put_value(uint32_t address, uint32_t size, uint64_t value);
    void report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value);
    Page& page(uint32_t address) { return pages_[address >> 12 & 0x1FFFF]; }
    const Page& page(uint32_t address) const { return pages_[address >> 12 & 0x1FFFF]; }
    void set_read_entries(uint32_t page, const uint8_t* memory);
    void set_write_entries(uint32_t page, const uint8_t* memory);
    void update_write_table(const Frame& frame);
    void open_store_queues(uint32_t address, uint32_t target);
    void store_in_frame(Frame& frame, uint32_t offset, uint32_t size, uint64_t value);

    Sh4Bus& bus_;

    RunState run_state_ = RunState::Running;
    int32_t budget_ = 0;  // cycles left in the slice, including the current instruction
    // The cycles from next_look_ to the end of the slice. While translated code runs, they are moved from
    // budget_ to held_back_, so that the code stops at next_look_.
    int32_t held_back_ = 0;
    int32_t slice_ = 0;  // cycles that the slice began with
    uint32_t overrun_ = 0;
    uint64_t slice_end_ = 0;
    uint32_t hook_;
    bool attention_ = true;  // ready() must call handle_pending() before the next step
    bool slice_over_ = false;
    bool run_over_ = false;

    bool idle_skip_ = true;
    bool timer_idle_skip_ = true;
    Watching watching_ = Watching::Nothing;  // unless this is Nothing, all accesses take the slow path
    Sh4IdlePlaces idle_places_;
    uint32_t look_pause_ = 0;  // cycles from one search for an idle loop to the next
    uint64_t next_look_ = 0;   // the time at which run() looks for an idle loop
    Sh4IdleRound round_;
    Sh4IdleLoop idle_loop_;
    Sh4Statistics statistics_;

    const std::unique_ptr<Sh4Lookups> lookups_;
    std::vector<Page> pages_;
    std::unordered_map<uint8_t*, Frame> frames_;
    std::vector<uint32_t> open_store_queues_;  // the pages that open_store_queues() has added to lookups_

    Sh4Blocks blocks_;
    std::unique_ptr<Sh4Translator> translator_;
    // Goes up when memory may have changed. Blocks of an older generation are compared with memory before
    // they run.
    uint64_t generation_ = 1;
    bool drop_blocks_ = false;
    bool ran_shared_code_ = false;
};

template <class T>
Sh4Core::Loaded<T> Sh4Core::load(uint32_t address) {
    const uintptr_t page = lookups_->read[address >> 12];
    if (page != 0 && address % sizeof(T) == 0 && watching_ == Watching::Nothing) [[likely]]
        return {load_le<T>(reinterpret_cast<const void*>(page + address)), Sh4Flow::Next};
    uint64_t value = 0;
    const Sh4Flow flow = load_slow(address, sizeof(T), value);
    return {static_cast<T>(value), flow};
}

template <class T>
Sh4Flow Sh4Core::store(uint32_t address, std::type_identity_t<T> value) {
    const uintptr_t page = lookups_->write[address >> 12];
    if (page == 0 || address % sizeof(T) != 0 || watching_ != Watching::Nothing) [[unlikely]]
        return store_slow(address, sizeof(T), value);
    store_le<T>(reinterpret_cast<void*>(page + address), value);
    return Sh4Flow::Next;
}

template <class Visitor>
void Sh4Core::visit_state(Visitor& v) {
    uint32_t status = regs.status();
    v(regs.r, regs.pc, status);
    regs.sr = status & sh4::sr_kept;
    regs.t = status & 1;
    v(regs.pr, regs.gbr, regs.vbr, regs.dbr, regs.mach, regs.macl, regs.spc, regs.ssr, regs.sgr);
    v(regs.bank, regs.fr, regs.xf, regs.fpul, regs.fpscr);
    v.range(run_state_, RunState::Running, RunState::Sleeping);
    v(onchip);
    v.range(overrun_, 0u, 1000u);  // no step takes 1000 cycles, even with its bus accesses
    v.gap(4);
    if (v.keeps()) memory_changed();
}

}  // namespace ivra
