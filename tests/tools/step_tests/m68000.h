// The 68000's single-step test vectors. Each case has one instruction and all its bus accesses.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <map>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/files.h"
#include "machine/chips/m68000/m68000.h"
#include "machine/chips/m68k/arithmetic.h"
#include "tools/step_tests/step_tests.h"

namespace ivra {

namespace m68000_steps {

// Reads cases from a binary file, runs each on a new processor whose bus records every access, and
// compares the outcome with the expected one. Reader makes the cases, and Machine::run() loads the
// first state, executes one instruction and returns a Result. run_m68000_steps() compares this
// with the case's own Result. Where they differ, the rules adjust the expected one, and a second
// comparison decides whether the case is skipped or failed.
struct Access {
    bool write;
    M68000FunctionCode code;
    uint32_t address;  // the word's address
    uint16_t data;     // an unused byte is 0
    bool high, low;    // the bytes that the access uses
    uint64_t cycle;    // the time at the end of the access

    bool operator==(const Access&) const = default;
};

// Holds the state before a case as well as the expected and the actual state after it. The
// comparison covers all fields, so a single access that ends at another cycle makes two results
// differ.
struct Result {
    std::array<uint32_t, 15> registers;  // D0 to D7, A0 to A6
    uint32_t usp, ssp, sr, pc;
    // The opcode, then the word behind it. Both are in the processor before the instruction
    // starts.
    std::array<uint32_t, 2> prefetched;
    uint64_t cycles;
    std::vector<Access> accesses;

    bool operator==(const Result&) const = default;
};

// `memory` holds the words from the first state, by address. Accesses to the bus, and not memory
// afterwards, show whether writes were right.
struct Case {
    std::string name;
    Result before, after;
    std::map<uint32_t, uint16_t> memory;
    // The number of accesses before an address error. Empty if there is no address error.
    std::optional<size_t> refused;
    bool refused_program = false, refused_write = false;

    uint16_t opcode() const { return before.prefetched[0]; }
};

// --- Reading a file

class Reader {
public:
    // Keeps only a view, so the bytes must outlive the reader. The cases own copies of what they
    // need and may outlive both.
    explicit Reader(std::span<const uint8_t> bytes) : rest_(bytes) {}

    // The file has no index. Each part starts where the one before it ended, so all fields must be
    // read in the file's order, also those that nobody uses.
    std::vector<Case> cases() {
        skip(4);
        std::vector<Case> all;
        for (uint32_t left = number(); left > 0; --left) read(all.emplace_back());
        return all;
    }

private:
    void read(Case& c) {
        skip(16);
        const auto name = take(number());
        c.name.assign(name.begin(), name.end());
        c.memory = read_state(c.before);
        // The memory of the second state is read to get past it, and then dropped.
        read_state(c.after);
        skip(8);
        c.after.cycles = number();
        uint64_t cycle = 0;
        for (uint32_t left = number(); left > 0; --left) {
            const uint8_t kind = take(1)[0];
            // The file gives lengths, and their sum is the time at the end of each entry. Idle
            // entries of kind 0 count too: lengths of 4, 2 (idle) and 4 give accesses that end at
            // 4 and 10.
            cycle += number();
            if (kind != 0) read_access(c, kind, cycle);
        }
    }
    std::map<uint32_t, uint16_t> read_state(Result& state) {
        skip(8);
        for (uint32_t& value : state.registers) value = number();
        for (uint32_t* value : {&state.usp, &state.ssp, &state.sr, &state.pc}) *value = number();
        for (uint32_t& value : state.prefetched) value = number();
        std::map<uint32_t, uint16_t> memory;
        // Each entry has an address of four bytes and a word of two.
        for (uint32_t left = number(); left > 0; --left) {
            const uint32_t address = number();
            memory[address] = load_le<uint16_t>(take(2).data());
        }
        return memory;
    }
    void read_access(Case& c, uint8_t kind, uint64_t cycle) {
        Access access{};
        // Kind 1 is a write. Kinds from 4 upwards are accesses that the processor refused, and of
        // those 5 is a write.
        access.write = kind == 1;
        access.code = static_cast<M68000FunctionCode>(number());
        access.address = number();
        access.data = number();
        access.high = number();
        access.low = number();
        access.cycle = cycle;
        if (kind < 4) return c.after.accesses.push_back(access);
        // The refused access itself isn't added. If one access came before it, this is 1, which is
        // also the index of the first access of the exception that follows.
        c.refused = c.after.accesses.size();
        // The function codes for programs are 2 and 6, and both have bit 1 set. Those for data, 1
        // and 5, don't.
        c.refused_program = static_cast<unsigned>(access.code) & 2;
        c.refused_write = kind == 5;
    }

    // All reading goes through here, so a file that is cut off or has a wrong count throws instead
    // of being read past its end.
    std::span<const uint8_t> take(size_t count) {
        if (count > rest_.size()) throw std::runtime_error("a file of step vectors ends too early");
        const auto taken = rest_.first(count);
        rest_ = rest_.subspan(count);
        return taken;
    }
    void skip(size_t count) { take(count); }
    uint32_t number() { return load_le<uint32_t>(take(4).data()); }

    std::span<const uint8_t> rest_;
};

// --- Running a case

class Machine : public M68000Bus {
public:
    // The core's cycle count isn't set back here, so each case needs a new Machine.
    Result run(const Case& c) {
        memory_ = c.memory;
        const Result& before = c.before;
        M68000Registers& regs = core_.regs;
        std::copy(before.registers.begin(), before.registers.end(), regs.r.begin());
        const bool supervisor = before.sr & m68000::sr_supervisor;
        // SP is the stack pointer of the current mode, and the other one waits in other_sp. The S
        // bit of the case's SR tells which is which.
        regs.sp() = supervisor ? before.ssp : before.usp;
        regs.other_sp = supervisor ? before.usp : before.ssp;
        regs.sr = before.sr;
        regs.pc = before.pc;
        // The opcode and the next word count as fetched already, so reading them does not appear
        // among the accesses.
        regs.ir = before.prefetched[0];
        regs.irc = before.prefetched[1];
        core_.execute();
        return result();
    }

private:
    Result result() {
        M68000Registers& regs = core_.regs;
        Result r{};
        r.sr = regs.sr;
        r.pc = regs.pc;
        r.prefetched = {regs.ir, regs.irc};
        r.cycles = core_.cycles;
        std::copy_n(regs.r.begin(), r.registers.size(), r.registers.begin());
        // This looks at SR after the instruction. If the mode has changed, as after an exception
        // in user mode, the two stack pointers have changed places since run() set them.
        const bool supervisor = regs.sr & m68000::sr_supervisor;
        r.ssp = supervisor ? regs.sp() : regs.other_sp;
        r.usp = supervisor ? regs.other_sp : regs.sp();
        r.accesses = std::move(accesses_);
        return r;
    }

    uint16_t read16(uint32_t address, M68000FunctionCode code) override {
        // The time is that of the core during the call. It matches the vectors only if the core
        // counts an access before it calls the bus. Words that the case doesn't give read as 0.
        accesses_.push_back({false, code, address, memory_[address], true, true, core_.cycles});
        return memory_[address];
    }
    uint8_t read8(uint32_t address, M68000FunctionCode code) override {
        // The even address is the high byte. If the word at 0x1000 is 0x12AB, reading 0x1001
        // records 0x00AB and returns 0xAB, while reading 0x1000 records 0x1200 and returns 0x12.
        const bool low = address & 1;
        const uint16_t data = memory_[address & ~1u] & (low ? 0x00FF : 0xFF00);
        accesses_.push_back({false, code, address & ~1u, data, !low, low, core_.cycles});
        return low ? data : data >> 8;
    }
    void write16(uint32_t address, uint16_t value, M68000FunctionCode code) override {
        // Writes are recorded and leave memory_ as it was.
        accesses_.push_back({true, code, address, value, true, true, core_.cycles});
    }
    void write8(uint32_t address, uint8_t value, M68000FunctionCode code) override {
        const bool low = address & 1;
        // The byte goes to its half of the word: 0x5A at an even address is recorded as 0x5A00.
        const uint16_t data = low ? value : value << 8;
        accesses_.push_back({true, code, address & ~1u, data, !low, low, core_.cycles});
    }

    std::map<uint32_t, uint16_t> memory_;
    std::vector<Access> accesses_;
    M68000Core core_{*this};
};

// --- Known differences between Ivra's processor and the vectors

struct Rule {
    // applies() sees only the case, and adjust() changes the expected result just as far as the
    // reason goes. All that it leaves alone must still agree. It may use the same index in both
    // lists of accesses, since it is called only if they are equally long.
    const char* reason;
    bool (*applies)(const Case&);
    void (*adjust)(const Case&, Result& expected, const Result& actual);
};

// `opcode` must have no bits outside `mask`, or nothing matches.
inline bool is(const Case& c, uint16_t mask, uint16_t opcode) {
    return (c.opcode() & mask) == opcode;
}
inline void keep_flags(const Case& c, Result& expected, uint32_t flags) {
    expected.sr = (expected.sr & ~flags) | (c.before.sr & flags);
}
// Gives up checking the times, while the order, addresses and data of the accesses still count.
inline void take_times(Result& expected, const Result& actual) {
    expected.cycles = actual.cycles;
    for (size_t i = 0; i < expected.accesses.size(); ++i)
        expected.accesses[i].cycle = actual.accesses[i].cycle;
}

constexpr Rule rules[] = {
    {"an address error takes 50 cycles, and its frame tells the fetch address and the opcode plainly",
     [](const Case& c) { return c.refused.has_value(); },
     [](const Case& c, Result& expected, const Result& actual) {
         constexpr unsigned fewer_cycles = 8;
         // All accesses from the refused one on, which begin with the writes of the exception's
         // frame. An access that the vectors end at cycle 20 is now expected at 12.
         const std::span frame = std::span(expected.accesses).subspan(*c.refused);
         for (Access& access : frame) access.cycle -= fewer_cycles;
         expected.cycles -= fewer_cycles;
         // These two hold the halves of PC. They are taken from the actual result, so PC in the
         // frame goes unchecked.
         for (const size_t pc : {0, 2}) frame[pc].data = actual.accesses[*c.refused + pc].data;
         frame[3].data = c.opcode();
         // The status word has the opcode's upper 11 bits, and its low five bits stay as the
         // vectors have them, with bit 3 set for a program access. Opcode 0x4ED0 and low bits 0x16
         // give 0x4ED6, or 0x4EDE for a program access.
         frame[5].data = (c.opcode() & 0xFFE0) | (frame[5].data & 0x1F) | (c.refused_program ? 8 : 0);
     }},
    {"MOVE.L has set all flags when its write is refused",
     [](const Case& c) { return c.refused_write && is(c, 0xF000, 0x2000); },
     [](const Case& c, Result& expected, const Result& actual) {
         // N, Z, V and C come from the actual result, but X is still checked. The frame's second
         // write holds SR with the same flags, so it must follow.
         expected.sr = (expected.sr & ~0x0F) | (actual.sr & 0x0F);
         expected.accesses[*c.refused + 1].data = actual.accesses[*c.refused + 1].data;
     }},
    {"a quotient that is too large leaves N and Z, and DIVS sees at once that it is",
     [](const Case& c) { return is(c, 0xF0C0, 0x80C0) && !c.refused && (c.after.sr & m68k::flag_v); },
     [](const Case& c, Result& expected, const Result& actual) {
         keep_flags(c, expected, m68k::flag_n | m68k::flag_z);
         // Bit 8 of the opcode tells DIVS from DIVU. The times of DIVU must still agree.
         if (c.opcode() & 0x0100) take_times(expected, actual);
     }},
    {"CHK leaves N when it doesn't trap, and takes no account of an overflow when it does",
     [](const Case& c) { return is(c, 0xF1C0, 0x4180) && !c.refused; },
     [](const Case& c, Result& expected, const Result& actual) {
         // A trap pushes its frame onto the supervisor's stack, so a changed SSP is taken as the
         // sign of one.
         const bool traps = expected.ssp != c.before.ssp;
         if (!traps) keep_flags(c, expected, m68k::flag_n);
         // Only a run that is exactly 2 cycles longer is accepted. Any other time remains a
         // difference.
         if (traps && actual.cycles == expected.cycles + 2) take_times(expected, actual);
     }},
    {"RTE and RTR read the high word of PC before SR",
     [](const Case& c) { return is(c, 0xFFFB, 0x4E73) && !c.after.accesses[0].write; },
     [](const Case&, Result& expected, const Result&) {
         // The second swap gives the times back to their places: SR at 4 and PC's high word at 8
         // become the high word at 4 and SR at 8. An RTE that isn't allowed in user mode begins
         // with a write, so the rule leaves it alone.
         std::swap(expected.accesses[0], expected.accesses[1]);
         std::swap(expected.accesses[0].cycle, expected.accesses[1].cycle);
     }},
    {"a stopped processor's PC stands behind the operand of STOP",
     [](const Case& c) { return is(c, 0xFFFF, 0x4E72) && c.after.accesses.empty(); },
     [](const Case&, Result& expected, const Result&) { expected.pc += 4; }},
    {"the vectors fetch behind a TRAPV as if it had trapped already",
     [](const Case& c) { return is(c, 0xFFFF, 0x4E76); },
     [](const Case&, Result& expected, const Result& actual) {
         expected.accesses[0].code = actual.accesses[0].code;
     }},
};

// --- Comparing

inline std::string text_of(const std::vector<Access>& accesses) {
    std::string text;
    for (const Access& access : accesses) {
        // Makes, for example, " r6@4 001000=4e71": a read with function code 6 that ends at cycle
        // 4.
        char line[64];
        std::snprintf(line, sizeof line, " %c%d@%d %06x=%04x", access.write ? 'w' : 'r',
                      static_cast<int>(access.code), static_cast<int>(access.cycle), access.address,
                      access.data);
        text += line;
    }
    return text;
}

// Call this only for results that differ. It names the first difference, and its last line
// concludes from everything else being equal that the prefetched words are not.
inline std::string difference(const Result& expected, const Result& actual) {
    const auto number = [](const char* name, uint32_t wanted, uint32_t got) {
        char text[64];
        std::snprintf(text, sizeof text, "%s is %x, not %x", name, got, wanted);
        return std::string(text);
    };
    for (size_t i = 0; i < expected.registers.size(); ++i) {
        // Register 9, for example, is "A1".
        const std::string name{i < 8 ? 'D' : 'A', static_cast<char>('0' + i % 8)};
        if (expected.registers[i] != actual.registers[i])
            return number(name.c_str(), expected.registers[i], actual.registers[i]);
    }
    if (expected.usp != actual.usp) return number("USP", expected.usp, actual.usp);
    if (expected.ssp != actual.ssp) return number("SSP", expected.ssp, actual.ssp);
    if (expected.sr != actual.sr) return number("SR", expected.sr, actual.sr);
    if (expected.pc != actual.pc) return number("PC", expected.pc, actual.pc);
    if (expected.accesses != actual.accesses)
        return "the accesses are" + text_of(actual.accesses) + ", not" + text_of(expected.accesses);
    if (expected.cycles != actual.cycles) return number("the time", expected.cycles, actual.cycles);
    return "other words are prefetched";
}

}  // namespace m68000_steps

// Counts a case as skipped if the rules above explain every difference.
inline StepSummary run_m68000_steps(const std::filesystem::path& path) {
    using namespace m68000_steps;
    StepSummary summary;
    const auto file = read_file(path);
    // A file that can't be read counts as one failed case, so it can't go unnoticed.
    if (!file) return {.failed = 1, .first_difference = "the file can't be read"};
    for (const Case& c : Reader(*file).cases()) {
        const Result actual = Machine().run(c);
        Result expected = c.after;
        if (actual == expected) {
            ++summary.passed;
            continue;
        }
        // Several rules may adjust the same case, one after the other: a MOVE.L whose write is
        // refused gets the first two.
        for (const Rule& rule : rules) {
            if (rule.applies(c) && actual.accesses.size() == expected.accesses.size())
                rule.adjust(c, expected, actual);
        }
        if (actual == expected) {
            ++summary.skipped;
            continue;
        }
        if (summary.failed++ == 0) summary.first_difference = c.name + ": " + difference(expected, actual);
    }
    return summary;
}
inline constexpr StepTests m68000_step_tests{"m68000", ".json.bin", run_m68000_steps};

}  // namespace ivra
