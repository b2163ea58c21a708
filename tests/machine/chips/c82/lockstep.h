// Runs the same programs on two TMS320C82s, one with shortcuts (see C82::Shortcuts) and one without. After
// each run, the two chips must have the same registers, memories and times, and must have accessed their
// boards in the same way.
//
//     C82Lockstep lockstep(shortcuts);
//     LockstepCase c = ...;                 // programs, registers and events
//     EXPECT_EQ(lockstep.run(c).text, "");  // the first difference
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/state.h"
#include "base/text.h"
#include "base/zeroed_memory.h"
#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/disassembler.h"
#include "machine/chips/c82/pp/pp.h"
#include "machine/chips/c82/tc.h"
#include "tools/step_tests/c82.h"

namespace ivra {

// --- The board: memory that is mapped into the chip, memory that isn't, and a device that changes by itself

class LockstepBoard : public C82Bus {
public:
    static constexpr uint32_t ram = 0x40000000, ram_bytes = 1 << 20;
    static constexpr uint32_t slow_ram = ram + ram_bytes, slow_bytes = 1 << 14;
    static constexpr uint32_t rom = 0xC0000000;
    // The device has three registers of eight bytes:
    //
    //     device       0 while the device is busy, otherwise all ones
    //     device + 8   how many periods have passed (see `period`)
    //     device + 16  the value that was last written
    static constexpr uint32_t device = 0xA0000000;

    static constexpr size_t usual_bytes = 0x8000;  // programs normally stay within this part of the RAM
    ZeroedVector<uint8_t> memory = ZeroedVector<uint8_t>(ram_bytes);
    ZeroedVector<uint8_t> rom_memory = ZeroedVector<uint8_t>(ram_bytes);
    std::vector<uint8_t> slow = std::vector<uint8_t>(slow_bytes);
    uint64_t period = 256;  // the length of the device's periods, in cycles
    C82 chip{*this};

    // An access to the board, with its time. But reads are only counted: if `kind` is 'r', `time_or_count`
    // says how many times `value` was read from `address` since the last comparison.
    struct Access {
        char kind;
        uint32_t address;
        uint64_t value;
        uint64_t time_or_count;
        bool operator==(const Access&) const = default;
        auto operator<=>(const Access&) const = default;
    };
    // Returns the accesses since the last call. The reads come after all other accesses. Their order and
    // times can't be compared, since a processor that skips an idle loop reports its reads late.
    std::vector<Access> take_log() {
        for (const auto& [read, count] : reads_) log_.push_back({'r', read.first, read.second, count});
        reads_.clear();
        return std::exchange(log_, {});
    }

    LockstepBoard() {
        chip.map_ram(ram, memory);
        chip.map_rom(rom, rom_memory);
    }

    uint8_t* at(uint32_t address) {
        if (address - slow_ram < slow_bytes) return &slow[address - slow_ram];
        if (address - rom < ram_bytes) return &rom_memory[address - rom];
        return chip.writable_at(address, C82::mp_reach);
    }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(chip, shown_time_, busy_until_, is_busy_, written_);
        v.memory(slow);
    }

private:
    uint64_t advance(uint64_t time) override {
        shown_time_ = time / period;
        if (time >= busy_until_) is_busy_ = false;
        return std::min((shown_time_ + 1) * period, is_busy_ ? busy_until_ : C82::never);
    }
    uint64_t read(uint32_t address, unsigned bytes, uint64_t) override {
        uint64_t value = 0;
        if (address - slow_ram < slow_bytes) {
            for (unsigned i = 0; i < bytes; ++i) value = value << 8 | slow[address - slow_ram + i];
            return value;
        }
        switch ((address - device) & ~7u) {
            case 0: value = is_busy_ ? 0 : ~uint64_t{0}; break;
            case 8: value = shown_time_; break;
            case 16: value = written_; break;
        }
        value &= ~uint64_t{0} >> (64 - 8 * bytes);
        ++reads_[{address, value}];
        return value;
    }
    uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) override {
        const uint64_t value = read(address, bytes, time);
        const auto count = reads_.find({address, value});
        if (count != reads_.end() && (count->second += times - 1) == 0) reads_.erase(count);
        return value;
    }
    void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) override {
        log_.push_back({'w', address, value, time});
        if (address - slow_ram < slow_bytes) {
            for (unsigned i = bytes; i-- > 0; value >>= 8)
                slow[address - slow_ram + i] = static_cast<uint8_t>(value);
        } else {
            work(value, time);
        }
    }
    void peripheral_read(uint32_t address, uint64_t time) override {
        log_.push_back({'t', address, 0, time});
        work(address, time);
    }
    void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) override {
        log_.push_back({'g', address, bytes, time});
    }
    void xpt_begun(unsigned number, uint64_t time) override { log_.push_back({'x', number, 0, time}); }

    void work(uint64_t value, uint64_t time) {
        written_ = value;
        busy_until_ = std::max(busy_until_, time) + 20 + value % 128;
        is_busy_ = true;
    }

    std::vector<Access> log_;
    std::map<std::pair<uint32_t, uint64_t>, uint64_t> reads_;
    uint64_t shown_time_ = 0, busy_until_ = 0, written_ = 0;
    bool is_busy_ = false;
};

// --- What happens in a case

struct LockstepCase {
    struct Word {  // a word of a program or of its data
        enum Kind : uint8_t { Mp, MpLong, Pp, Data } kind;
        uint32_t address;
        uint64_t value;  // a long instruction of the MP has its second word in the lower half
    };
    struct Step {
        uint32_t cycles;
        enum Event : uint8_t {
            Nothing,
            Frame,
            Xpt,
            Command,
            Revive,
            Store,
            State,
            Reset
        } event;                          // happens before the chip runs for `cycles`
        uint32_t address = 0, value = 0;  // Store writes `value` to `address`, Command sends `value`
        uint32_t at_once = ~0u;           // the most cycles for one call of run_until()
    };
    uint64_t seed = 0;
    uint64_t period = 256;
    bool pps_run = true;
    std::vector<Word> words;
    std::vector<Step> steps;
    std::array<uint32_t, 32> mp{};
    uint32_t mp_start = 0, mp_interrupts = 0, mp_timer = 0;
    std::array<C82PpRegisters, 2> pp{};
    std::array<uint32_t, 2> pp_start{};
};

namespace lockstep {

inline void put(LockstepBoard& board, const LockstepCase::Word& word) {
    using Word = LockstepCase::Word;
    if (word.kind == Word::MpLong) {  // the second half may be beyond the end of the memory
        put(board, {Word::Mp, word.address, word.value >> 32});
        return put(board, {Word::Mp, word.address + 4, word.value});
    }
    uint8_t* const to = board.at(word.address);
    if (!to) return;
    if (word.kind == Word::Pp)
        store_be<uint64_t>(to, word.value);
    else
        store_be<uint32_t>(to, static_cast<uint32_t>(word.value));
}

inline void begin(LockstepBoard& board, const LockstepCase& c) {
    board.period = c.period;
    for (const auto& word : c.words) put(board, word);
    C82::Mp& mp = board.chip.mp();
    mp.regs.r = c.mp;
    mp.regs.ie = c.mp_interrupts;
    mp.regs.tscale = c.mp_timer;
    mp.regs.config |= 1 << 27;  // the board may ask for packets
    mp.jump(c.mp_start);
    for (const unsigned n : {0, 1}) {
        if (!c.pps_run) continue;
        board.chip.pp(n).regs = c.pp[n];
        board.chip.pp(n).start(c.pp_start[n]);
    }
}

template <class Begin>
void act(LockstepBoard& board, Begin begin, const LockstepCase::Step& step) {
    using Step = LockstepCase::Step;
    switch (step.event) {
        case Step::Nothing:
        case Step::State: break;
        case Step::Reset:
            board.chip.reset();
            begin(board);
            break;
        case Step::Frame: board.chip.begin_frame(); break;
        case Step::Xpt: board.chip.request_xpt(2); break;
        case Step::Command:
            for (const unsigned n : {0, 1}) {
                if (bit(step.value, n)) board.chip.pp(n).command(step.value, board.chip.time());
            }
            break;
        case Step::Revive:  // resets the parallel processors that stopped
            for (const unsigned n : {0, 1}) {
                C82::Pp& pp = board.chip.pp(n);
                if (pp.errors(board.chip.time()) != 0 || pp.has_faulted())
                    pp.command(1u << 31, board.chip.time());
            }
            break;
        case Step::Store:
            if (uint8_t* const to = board.at(step.address & ~3u)) store_be<uint32_t>(to, step.value);
            break;
    }
}

// --- Describing differences

template <class Processor>
std::string register_difference(C82& plain, C82& other) {
    std::map<std::string, uint64_t> values;
    std::string text;
    Processor::each(plain, [&](const std::string& name, const auto& value) { values[name] = value; });
    Processor::each(other, [&](const std::string& name, const auto& value) {
        if (values[name] != uint64_t{value})
            text +=
                format_text(" %s is %llX, not %llX;", name.c_str(), static_cast<unsigned long long>(value),
                            static_cast<unsigned long long>(values[name]));
    });
    return text;
}

template <unsigned number>
struct AnyPp {
    static void each(C82& chip, auto visit) {
        C82::Pp& pp = chip.pp(number);
        const std::string name = format_text("PP%u.", number);
        for (uint8_t code = 0; code < c82_pp::general_count; ++code)
            visit(name + c82_pp_register_name(code), pp.regs.r[code]);
        c82_steps::each_control(c82_pp_controls, pp.regs, [&](const std::string& control, uint32_t value) {
            visit(name + control, value);
        });
        visit(name + "errors", pp.errors(pp.time()));
        visit(name + "time", pp.time());
    }
};
struct AnyMp {
    static void each(C82& chip, auto visit) {
        c82_steps::MasterProcessor::each(chip, visit);
        visit("time", chip.mp().time());
    }
};

inline std::string memory_difference(std::span<const uint8_t> plain, std::span<const uint8_t> other,
                                     const char* name) {
    const auto [a, b] = std::ranges::mismatch(plain, other);
    if (a == plain.end()) return "";
    return format_text(" the byte at %s+%zX is %X, not %X;", name, static_cast<size_t>(a - plain.begin()), *b,
                       *a);
}

inline std::string log_difference(const std::vector<LockstepBoard::Access>& plain,
                                  const std::vector<LockstepBoard::Access>& other) {
    const auto text_of = [](const auto& log, auto at) {
        using Number = unsigned long long;
        return at == log.end() ? std::string("nothing")
                               : format_text("%c %X %llX %llu", at->kind, at->address, Number{at->value},
                                             Number{at->time_or_count});
    };
    const auto [a, b] = std::ranges::mismatch(plain, other);
    if (a == plain.end() && b == other.end()) return "";
    return " the board was asked " + text_of(other, b) + ", not " + text_of(plain, a) + ";";
}

inline std::string difference(LockstepBoard& plain, LockstepBoard& other, size_t ram_bytes) {
    const auto ram_of = [&](const LockstepBoard& board) { return std::span(board.memory).first(ram_bytes); };
    const std::vector<LockstepBoard::Access> log = plain.take_log(), other_log = other.take_log();
    if (state_of(plain) == state_of(other) && std::ranges::equal(ram_of(plain), ram_of(other)) &&
        log == other_log)
        return "";
    const std::string text = register_difference<AnyMp>(plain.chip, other.chip) +
                             register_difference<AnyPp<0>>(plain.chip, other.chip) +
                             register_difference<AnyPp<1>>(plain.chip, other.chip) +
                             memory_difference(plain.chip.ram(), other.chip.ram(), "chip") +
                             memory_difference(ram_of(plain), ram_of(other), "ram") +
                             memory_difference(plain.slow, other.slow, "slow") +
                             log_difference(log, other_log);
    return text.empty() ? " something else that states hold;" : text;
}

}  // namespace lockstep

struct LockstepDifference {
    size_t step = 0;
    std::string text;  // empty if there is no difference
};

class C82Lockstep {
public:
    explicit C82Lockstep(C82::Shortcuts shortcuts) {
        plain_.chip.set_shortcuts({false, false, false});
        other_.chip.set_shortcuts(shortcuts);
    }

    LockstepDifference run(const LockstepCase& c) {
        return run([&](LockstepBoard& board) { lockstep::begin(board, c); }, c.steps);
    }
    // Both boards start again, but keep the code that they have decoded and translated.
    template <class Begin>
    LockstepDifference run(Begin begin, std::span<const LockstepCase::Step> steps) {
        for (LockstepBoard* const each : boards_) {
            std::ranges::fill(each->memory, 0);
            std::ranges::fill(each->rom_memory, 0);
            if (!restore_state(*each, fresh_)) return {0, " a fresh state is refused;"};
            each->take_log();
            begin(*each);
        }
        for (size_t n = 0; n < steps.size(); ++n) {
            std::string text = run(begin, steps[n], n + 1 == steps.size());
            if (!text.empty()) return {n, std::move(text)};
        }
        return {};
    }
    LockstepBoard& with_shortcuts() { return other_; }

private:
    template <class Begin>
    std::string run(Begin begin, const LockstepCase::Step& step, bool is_last) {
        if (step.event == LockstepCase::Step::State && !exchange_states()) return " a state is refused;";
        for (LockstepBoard* const each : boards_) {
            lockstep::act(*each, begin, step);
            const uint64_t end = each->chip.time() + step.cycles;
            while (each->chip.time() < end)
                each->chip.run_until(std::min(end, each->chip.time() + step.at_once));
        }
        return lockstep::difference(plain_, other_,
                                    is_last ? LockstepBoard::ram_bytes : LockstepBoard::usual_bytes);
    }
    // Swaps the states of the two boards. Returns false if a board refuses its new state.
    bool exchange_states() {
        const auto of_plain = state_of(plain_), of_other = state_of(other_);
        return restore_state(other_, of_plain) && restore_state(plain_, of_other);
    }

    LockstepBoard plain_, other_;
    const std::array<LockstepBoard*, 2> boards_{&plain_, &other_};
    const std::vector<uint8_t> fresh_ = state_of(plain_);
};

}  // namespace ivra
