// The TMS320C82's single-step test vectors: text files with a processor's state before and after one
// instruction. Values that are missing from the first state get the defaults from usual(). Values that are
// missing from the second state must not change.
#pragma once

#include <charconv>
#include <cstdint>
#include <cstdio>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "base/state.h"
#include "base/text.h"
#include "machine/chips/c82/bare_board.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/disassembler.h"
#include "machine/chips/c82/pp/pp.h"
#include "tools/step_tests/step_tests.h"

namespace ivra {

namespace c82_steps {

// Reads cases from a text file, runs them on one board, and describes the first value that comes
// out wrong. read_cases() turns the file into cases, and run_c82_steps() hands each one to
// difference(), with the master or the parallel processor as its template argument. The
// processor's each() serves both to set registers and to read them back, so the names it gives are
// those that a file must use. The board goes back to its first state before each case, then come
// the usual values, and then the case's own.
struct State {
    std::map<std::string, uint64_t> values;  // by name
    std::map<uint32_t, uint8_t> memory;
};

struct Case {
    std::string name;
    std::string text;  // the instruction
    State before, after;
};

// Reads hexadecimal digits without a prefix. All the text must be used up, so "1G", "0x10" and an
// empty text throw, as does a number of more than 64 bits.
inline uint64_t number_of(std::string_view digits) {
    uint64_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    if (error != std::errc() || end != digits.data() + digits.size()) throw std::runtime_error("no number");
    return value;
}

// An item is NAME=NUMBER or @ADDRESS=BYTES. With "@100=0A0B", the byte at 0x100 is 0x0A and that
// at 0x101 is 0x0B.
inline void read_value(State& state, std::string_view item) {
    const size_t equals = item.find('=');
    if (equals == item.npos) throw std::runtime_error("no value");
    const std::string_view name = item.substr(0, equals), value = item.substr(equals + 1);
    if (!name.starts_with('@')) {
        state.values[std::string(name)] = number_of(value);
        return;
    }
    auto address = static_cast<uint32_t>(number_of(name.substr(1)));
    for (size_t i = 0; i < value.size(); i += 2)
        state.memory[address++] = static_cast<uint8_t>(number_of(value.substr(i, 2)));
}

inline std::vector<Case> read_cases(const std::filesystem::path& path) {
    const auto file = read_file(path);
    if (!file) throw std::runtime_error("it can't be read");
    std::istringstream lines(std::string(file->begin(), file->end()));
    std::vector<Case> cases;
    State* state = nullptr;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("test ")) {
            // The first ": " ends the name, and 5 is the length of "test ". From "test add1: add
            // r1,r2" come the name "add1" and the text "add r1,r2".
            const size_t colon = line.find(": ");
            if (colon == line.npos) throw std::runtime_error("a case without a text");
            cases.push_back({line.substr(5, colon - 5), line.substr(colon + 2), {}, {}});
        } else if (cases.empty()) {
            throw std::runtime_error("a state without a case");
        } else if (line == "before") {
            state = &cases.back().before;
        } else if (line == "after") {
            state = &cases.back().after;
        } else if (line != "end") {
            // Any other line holds items with spaces between them. Those ahead of the first
            // "before" or "after" line are passed over, since `state` is still null.
            std::istringstream items(line);
            for (std::string item; state && items >> item;) read_value(*state, item);
        }
    }
    return cases;
}

// --- The board. It has only SDRAM, since the cases reach nothing else.

class Board : public C82BareBoard {
public:
    // Cases of a parallel processor also reach memory through here, with the master processor's
    // reach. difference() uses the pointer unchecked, so a case may only name addresses that can
    // be written.
    uint8_t* byte_at(uint32_t address) { return chip.writable_at(address, C82::mp_reach); }
    void drop_and_restart() { StateReader(fresh_, true)(chip); }

private:
    // The base class has already built the chip at this point, so this is its state before any
    // case has run.
    std::vector<uint8_t> fresh_ = state_of(chip);
};

using Values = std::map<std::string, uint64_t>;

// Runs a case, and describes the first wrong value. Empty if all values are right. A Processor has these
// functions:
//     static void each(C82&, auto visit);        // visit(name, value) for each value that a case can set
//     static void usual(C82&);                   // sets the values that a case may leave out
//     static uint64_t run(C82&, const Case&);    // returns the time at the end
template <class Processor>
std::string difference(const Case& c, Board& board) {
    board.drop_and_restart();
    const auto values = [&] {
        Values all;
        Processor::each(board.chip, [&](const std::string& name, auto& value) { all[name] = value; });
        return all;
    };
    // The order matters: the case's own values come after the usual ones and replace them.
    Processor::usual(board.chip);
    for (const auto& [address, byte] : c.before.memory) *board.byte_at(address) = byte;
    Processor::each(board.chip, [&](const std::string& name, auto& value) {
        // Only names that each() visits are set. Others, such as "run", change no register here.
        const auto given = c.before.values.find(name);
        if (given != c.before.values.end())
            value = static_cast<std::remove_reference_t<decltype(value)>>(given->second);
    });
    // Read back from the chip after everything is set and before the run. Thus a register that the
    // second state leaves out is expected to keep its value, as wide as the register really is.
    Values expected = values();
    for (const auto& [name, value] : c.after.values) expected[name] = value;
    std::map<uint32_t, uint8_t> memory = c.before.memory;
    for (const auto& [address, byte] : c.after.memory) memory[address] = byte;

    const uint64_t time = Processor::run(board.chip, c);
    std::string text;
    Values actual = values();
    // Only `actual` gets a time, so the time is checked only where the second state gives one.
    actual["time"] = time;
    for (const auto& [name, value] : expected) {
        // A name that each() doesn't visit reads as 0 here, so a misspelt name with another value
        // shows up as a difference. The map sorts by name, so "r10" is looked at before "r2".
        if (actual[name] == value || !text.empty()) continue;
        text =
            format_text("%s is %llX, not %llX", name.c_str(), static_cast<unsigned long long>(actual[name]),
                        static_cast<unsigned long long>(value));
    }
    // The loop goes on after a difference, because it also clears each byte that the case names.
    // Otherwise the next case could find them set.
    for (const auto& [address, byte] : memory) {
        uint8_t& place = *board.byte_at(address);
        if (place != byte && text.empty())
            text = format_text("the byte at %X is %X, not %X", address, place, byte);
        place = 0;
    }
    return text;
}

// Visits the control registers whose values are in `regs`.
void each_control(const auto& table, auto& regs, auto visit) {
    for (const auto& control : table) {
        // An entry stands for `count` registers in a row: `first` 4 and `count` 3 give the numbers
        // 4, 5 and 6. Numbers for which value_in() gives null are left out.
        for (unsigned number = control.first; number < control.first + control.count; ++number)
            if (auto* const value = control.value_in(regs, number)) visit(control.name_of(number), *value);
    }
}

// --- The master processor

struct MasterProcessor {
    static void each(C82& chip, auto visit) {
        C82MpRegisters& regs = chip.mp().regs;
        // `visit` gets references, so it can change the registers as well as read them. r0 is not
        // visited, so a case can't set it.
        for (size_t i = 1; i < 32; ++i) visit("r" + std::to_string(i), regs.r[i]);
        for (size_t i = 0; i < 4; ++i) visit("a" + std::to_string(i), regs.accumulator[i]);
        each_control(c82_mp_controls, regs, visit);
        visit("pc", regs.pc);
        visit("next", regs.next_pc);
        visit("user", regs.user);
        visit("delay", regs.slot_follows);
        visit("fault", regs.fault_pending);
        visit("timer", regs.timer_due);
    }
    static void usual(C82& chip) {
        C82MpRegisters& regs = chip.mp().regs;
        // Each byte repeats the register's number: r3 is 0x03030303. A wrong result thus hints at
        // the register it came from.
        for (uint32_t i = 1; i < 32; ++i) regs.r[i] = i * 0x01010101;
        // Far beyond the time 1 to which run() goes, so the timer doesn't come due unless a case
        // sets it earlier.
        regs.timer_due = 0x10000000000;
    }
    static uint64_t run(C82& chip, const Case&) {
        chip.mp().run_until(1);
        return chip.mp().time();
    }
};

// --- The first parallel processor

struct ParallelProcessor {
    static void each(C82& chip, auto visit) {
        C82PpRegisters& regs = chip.pp(0).regs;
        for (uint8_t code = 0; code < c82_pp::general_count; ++code) {
            // A code that writes to another code's place is left out, so each place is visited
            // once, under its own code. usual() makes the same choice.
            if (c82_pp::place_to_write(code) == code) visit(c82_pp_register_name(code), regs.r[code]);
        }
        each_control(c82_pp_controls, regs, visit);
        // These are copies, so a case can check them but not set them. Bit 0 gives the first, and
        // any bit from 8 upwards the second.
        bool faulted = chip.pp(0).errors(0) & 1, illegal = chip.pp(0).errors(0) >> 8;
        visit("faulted", faulted);
        visit("illegal", illegal);
    }
    static void usual(C82& chip) {
        C82PpRegisters& regs = chip.pp(0).regs;
        for (uint8_t code = 0; code < c82_pp::general_count; ++code) {
            if (c82_pp::place_to_write(code) == code) regs.r[code] = code * 0x01010101u;
        }
        // Clears the two low bits, so the usual stack pointer is a multiple of 4.
        regs.r[c82_pp::sp] &= ~3u;
        // difference() sets the case's values after this, so they win over whatever the start
        // changes.
        chip.pp(0).start(0);
    }
    static uint64_t run(C82& chip, const Case& c) {
        // Each case must say how long it runs, or at() throws. The number is hexadecimal like the
        // others: "run=10" means 16.
        const uint64_t time = c.before.values.at("run");
        chip.pp(0).run_until(time);
        return chip.pp(0).time();
    }
};

}  // namespace c82_steps

inline StepSummary run_c82_steps(const std::filesystem::path& path) {
    using namespace c82_steps;
    Board board;
    StepSummary summary;
    // The file's name alone selects the processor: with "mp-" in front it is the master processor,
    // otherwise the first parallel one.
    const bool is_mp = path.filename().string().starts_with("mp-");
    for (const Case& c : read_cases(path)) {
        const std::string text =
            is_mp ? difference<MasterProcessor>(c, board) : difference<ParallelProcessor>(c, board);
        if (text.empty())
            ++summary.passed;
        else if (summary.failed++ == 0)
            summary.first_difference = c.name + " (" + c.text + "): " + text;
    }
    return summary;
}
inline constexpr StepTests c82_step_tests{"c82", ".txt", run_c82_steps};

}  // namespace ivra
