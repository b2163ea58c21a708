#include <algorithm>
#include <utility>

#include "base/fatal.h"
#include "machine/chips/sh4/sh4.h"
#include "machine/chips/sh4/translator/translator.h"

namespace ivra {

using namespace sh4;

namespace {

constexpr uint32_t no_hook = 0xFFFFFFFF;

}  // namespace

Sh4Core::Sh4Core(Sh4Bus& bus, std::span<uint8_t> onchip_image, Config settings)
    : config(settings),
      onchip(*this, onchip_image),
      bus_(bus),
      hook_(no_hook),
      lookups_(std::make_unique<Sh4Lookups>()),
      pages_(1 << 17) {
    reset();
}

Sh4Core::~Sh4Core() = default;

void Sh4Core::reset() {
    regs = {};
    regs.pc = 0xA0000000;
    regs.sr = sr_md | sr_rb | sr_bl | sr_imask;
    regs.fpscr = 0x00040001;
    run_state_ = config.master ? RunState::Running : RunState::Held;
    budget_ = slice_ = 0;
    overrun_ = 0;
    slice_end_ = 0;
    attention_ = true;
    look_soon();
    close_store_queues();
    onchip.reset();
}

uint32_t Sh4Core::run(int32_t cycles) {
    run_over_ = false;
    int32_t passed = 0;
    while (passed < cycles && !run_over_) {
        begin_slice(cycles - passed);
        while (budget_ > 0 && ready()) {
            if (time() >= next_look_)
                look_for_idle_loop();
            else
                run_code();
        }
        passed += finish_slice();
    }
    return static_cast<uint32_t>(passed);
}

void Sh4Core::run_code() {
    if (call_hook()) return step_instruction();
    if (translator_ && translator_->run()) return;
    if (const Sh4Block* block = block_at(regs.pc)) return interpret(*block);
    step_instruction();
}

void Sh4Core::set_translation(bool on) {
    if (on == translates()) return;
    translator_ = on ? std::make_unique<Sh4Translator>(*this) : nullptr;
    if (translator_ && !*translator_) translator_ = nullptr;
}

void Sh4Core::step() {
    begin_slice(1);
    if (budget_ > 0 && ready()) {
        call_hook();
        step_instruction();
    }
    finish_slice();
}

void Sh4Core::end_run() {
    run_over_ = slice_over_ = attention_ = true;
}

void Sh4Core::set_run_state(RunState state) {
    run_state_ = state;
    onchip.update_interrupts();
}

void Sh4Core::set_hook(std::optional<uint32_t> address) {
    const uint32_t hook = address.value_or(no_hook);
    if (std::exchange(hook_, hook) != hook) drop_blocks_ = attention_ = true;
}

void Sh4Core::set_time(uint64_t cycles) {
    slice_end_ = cycles + static_cast<uint64_t>(int64_t{budget_});
    onchip.set_time(cycles);
    close_store_queues();  // a loaded state can contain new target addresses for them
    look_soon();
}

void Sh4Core::timers_changed() {
    slice_over_ = attention_ = true;
}

Sh4Statistics Sh4Core::statistics() const {
    Sh4Statistics statistics = statistics_;
    statistics.blocks_kept = blocks_.count();
    if (translator_) {
        statistics.host_code_bytes = translator_->code().length();
        statistics.far_calls = translator_->code().far_calls();
    }
    return statistics;
}

// --- Slices. A slice never continues past the next timer interrupt.

void Sh4Core::begin_slice(int32_t cycles) {
    const uint64_t now = slice_end_;
    const uint64_t underflow = onchip.next_underflow();
    if (underflow <= now)
        cycles = 1;
    else if (underflow - now < static_cast<uint64_t>(cycles))
        cycles = static_cast<int32_t>(underflow - now);
    slice_ = cycles;
    slice_end_ = now + static_cast<uint64_t>(cycles);
    budget_ = cycles - static_cast<int32_t>(std::exchange(overrun_, 0));
    statistics_.instructions_run += static_cast<uint64_t>(int64_t{budget_});
    slice_over_ = false;
    attention_ = true;
    if (std::exchange(ran_shared_code_, false)) memory_changed();
    look_at_known_idle_loop();
}

uint32_t Sh4Core::finish_slice() {
    const int32_t left = std::max(budget_, 0);
    const auto passed = static_cast<uint32_t>(slice_ - left);
    overrun_ = static_cast<uint32_t>(left - budget_);
    slice_end_ -= static_cast<uint64_t>(left);
    statistics_.instructions_run -= static_cast<uint64_t>(int64_t{budget_});
    budget_ = 0;
    leave_idle_loop();
    onchip.sync_timers(slice_end_);
    return passed;
}

bool Sh4Core::ready() {
    while (attention_) {
        attention_ = false;
        if (!handle_pending()) return false;
    }
    return true;
}

bool Sh4Core::handle_pending() {
    if (std::exchange(drop_blocks_, false)) {
        drop_blocks();
        if (translator_) translator_->drop_all();
    }
    if (slice_over_) return false;
    const bool interrupted = onchip.interrupt_due();
    if (interrupted && run_state_ == RunState::Sleeping) run_state_ = RunState::Running;
    if (run_state_ != RunState::Running) {
        statistics_.instructions_run -= static_cast<uint64_t>(int64_t{budget_});
        budget_ = 0;
        return false;
    }
    if (interrupted) take_interrupt();
    return true;
}

// Calls the board if PC has reached the hook, and returns true in that case. The caller must then run a
// single instruction instead of a block, so that the board's changes take effect soon.
bool Sh4Core::call_hook() {
    if ((regs.pc & 0x1FFFFFFF) != hook_) [[likely]]
        return false;
    bus_.at_hook();
    memory_changed();
    return true;
}

void Sh4Core::take_interrupt() {
    idle_loop_.round = 0;
    const uint32_t vector = onchip.take_interrupt();
    regs.spc = regs.pc;
    regs.ssr = regs.status();
    regs.sgr = regs.r[15];
    set_status(regs.ssr | sr_md | sr_rb | sr_bl);
    regs.pc = regs.vbr + vector;
}

void Sh4Core::set_status(uint32_t value) {
    constexpr uint32_t second_bank = sr_md | sr_rb;
    const uint32_t old = std::exchange(regs.sr, value & sr_kept);
    regs.t = value & 1;
    if (((old & second_bank) == second_bank) != ((value & second_bank) == second_bank)) {
        std::swap_ranges(regs.bank.begin(), regs.bank.end(), regs.r.begin());
    }
    if ((old ^ value) & (sr_bl | sr_imask)) onchip.update_interrupts();
    attention_ = true;
}

void Sh4Core::fatal(const char* message, uint32_t value) const {
    ivra::fatal("sh4 %c pc %08X pr %08X sr %08X: %s (%08X)", config.master ? 'M' : 'S', regs.pc, regs.pr,
                regs.status(), message, value);
}

}  // namespace ivra
