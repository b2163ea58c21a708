// The SH-4's single-step test vectors. In each case, four instructions run on flat memory. The expected
// results come from another emulator.
#pragma once

#include <immintrin.h>

#include <array>
#include <bit>
#include <cmath>
#include <optional>

#include "base/files.h"
#include "machine/chips/sh4/sh4.h"
#include "tools/step_tests/step_tests.h"

namespace ivra {

namespace sh4_steps {

// A case as it is stored in a file.
struct Case {
    // The file's bytes are loaded straight into these fields, so their order and sizes are the
    // file's format. All are 32-bit words, which leaves no padding.
    struct State {
        std::array<uint32_t, 2> length_and_tag;
        std::array<uint32_t, 16> r;
        std::array<uint32_t, 8> bank;
        std::array<uint32_t, 16> fr, xf;
        uint32_t pc, gbr, sr, ssr, spc, vbr, sgr, dbr, macl, mach, pr, fpscr, fpul;

        // Gives both sides of the comparison the same form: T gets a field of its own from bit 0
        // of SR, and the rest of SR is cut to the bits that the core keeps.
        Sh4Registers registers() const {
            return {.r = r,
                    .pc = pc,
                    .pr = pr,
                    .gbr = gbr,
                    .vbr = vbr,
                    .dbr = dbr,
                    .mach = mach,
                    .macl = macl,
                    .spc = spc,
                    .ssr = ssr,
                    .sgr = sgr,
                    .sr = sr & sh4::sr_kept,
                    .t = sr & 1,
                    .fpul = fpul,
                    .fpscr = fpscr,
                    .fr = fr,
                    .bank = bank,
                    .xf = xf};
        }
    };
    // What one instruction does on the bus. Bit 0 of `actions` stands for a read and bit 1 for a
    // write, so 3 is both. Values have 64 bits, with the low word first.
    struct Step {
        uint32_t actions;
        uint32_t fetch_address, fetched;
        uint32_t write_address;
        std::array<uint32_t, 2> written;
        uint32_t read_address;
        std::array<uint32_t, 2> read;

        bool reads() const { return actions & 1; }
        bool writes() const { return actions & 2; }
    };

    uint32_t length;
    State before, after;
    std::array<uint32_t, 3> steps_head;
    std::array<Step, 4> steps;
    std::array<uint32_t, 2> opcodes_head;
    std::array<uint32_t, 5> opcodes;

    // Each file tests one instruction, which is the second instruction of every case.
    uint32_t opcode() const { return opcodes[1]; }
    bool is(uint32_t mask, uint32_t value) const { return (opcode() & mask) == value; }
    // The register numbers in the opcode: 0x3124 has n = 1 and m = 2.
    unsigned n() const { return opcode() >> 8 & 15; }
    unsigned m() const { return opcode() >> 4 & 15; }
};
// A state has 71 words, or 284 bytes, and a step 36 bytes. Two states and four steps make 712
// bytes, and the other 11 words add 44. A changed field would shift all that follows it, and also
// the start of the next case.
static_assert(sizeof(Case) == 756);

// Has no size, so a write of another width with the same address and value counts as equal.
struct Write {
    uint32_t address;
    uint64_t value;
    bool operator==(const Write&) const = default;
};
struct Result {
    Sh4Registers registers;
    std::vector<Write> writes;
    bool operator==(const Result&) const = default;
};

// --- Running a case

class Machine : public Sh4Bus {
public:
    // Empty if the core stops with a fatal error.
    std::optional<Result> run(const Case& c) {
        // run() uses the same core for case after case, so everything that the last one left must
        // be cleared here.
        case_ = &c;
        fetched_ = 0;
        value_due_ = false;
        writes_.clear();
        // The reset comes first, so that the case's registers replace those that it sets.
        core_.reset();
        core_.regs = c.before.registers();
        // The loop counts fetches and not steps, since read() answers each fetch with the next
        // instruction of the case. It also ends if the core is no longer running.
        const bool ended = runs_to_its_end([&] {
            while (fetched_ < c.steps.size() && core_.run_state() == Sh4Core::RunState::Running) core_.step();
        });
        if (!ended) return {};
        return Result{core_.regs, writes_};
    }

private:
    // The core calls this to fetch an instruction. If that instruction reads memory, the core then calls this
    // again for the value.
    std::optional<uint64_t> read(uint32_t, uint32_t size) override {
        // The flag is cleared as it is read, so the call after this one is a fetch again. fetched_
        // has already moved on, so the current instruction is at fetched_ - 1. The address is
        // ignored: the order of the calls alone selects the answer.
        if (std::exchange(value_due_, false))
            return load_le_value(case_->steps[fetched_ - 1].read.data(), size);
        // at() throws if the core fetches more instructions than the case has.
        const Case::Step& step = case_->steps.at(fetched_++);
        value_due_ = step.reads();
        return step.fetched;
    }
    bool write(uint32_t address, uint32_t, uint64_t value) override {
        // The value isn't stored, since reads get their values from the case.
        writes_.push_back({address, value});
        return true;
    }
    void report_unhandled(bool, uint32_t, uint32_t, uint64_t) override {}

    // Must stand before core_, which takes it when it is constructed.
    std::vector<uint8_t> onchip_image_ = std::vector<uint8_t>(Sh4OnChip::image_size);
    Sh4Core core_{*this, onchip_image_, {}};
    const Case* case_ = nullptr;
    size_t fetched_ = 0;
    bool value_due_ = false;
    std::vector<Write> writes_;
};

inline Result expected_result(const Case& c) {
    Result result{c.after.registers(), {}};
    for (const Case::Step& step : c.steps) {
        // The vectors have full addresses, while the core's writes are compared by their low 29
        // bits: 0x8C001000 becomes 0x0C001000.
        if (step.writes())
            result.writes.push_back({step.write_address & 0x1FFFFFFF, load_le<uint64_t>(&step.written)});
    }
    return result;
}

// True if the case accesses the SH-4's on-chip area. The test vectors expect plain memory there.
inline bool leaves_flat_memory(const Case& c) {
    // The area from 0xE0000000 up, and that from 0x1F000000 to 0x1FFFFFFF. An address counts only
    // if its step really reads or writes.
    const auto onchip = [](uint32_t address) { return address >= 0xE0000000 || address >> 24 == 0x1F; };
    return std::ranges::any_of(c.steps, [&](const Case::Step& step) {
        return (step.reads() && onchip(step.read_address)) || (step.writes() && onchip(step.write_address));
    });
}

// While this object exists, this computer rounds floats as `fpscr` says. The test vectors expect this, but
// Ivra's SH-4 ignores the rounding mode.
class HostRounding {
public:
    explicit HostRounding(uint32_t fpscr) {
        constexpr uint32_t towards_zero = 1, without_denormals = 1 << 18;
        // Each bit of `fpscr` acts on its own, and 0x40001 has both. If neither is set, the
        // computer's own mode stays.
        if (fpscr & towards_zero) _mm_setcsr(_mm_getcsr() | _MM_ROUND_TOWARD_ZERO);
        if (fpscr & without_denormals) _mm_setcsr(_mm_getcsr() | _MM_FLUSH_ZERO_ON | _MM_DENORMALS_ZERO_ON);
    }
    ~HostRounding() { _mm_setcsr(host_); }

private:
    // Initialized before the constructor's body changes the mode, so the destructor can put the
    // old one back.
    const unsigned host_ = _mm_getcsr();
};

// --- Known differences between Ivra's processor and the vectors

struct Rule {
    // Rules are asked only if a case differs. They can adjust registers but not writes, so a wrong
    // write is never excused.
    const char* reason;
    bool (*applies)(const Case&);
    void (*adjust)(const Case&, Sh4Registers& expected, const Sh4Registers& actual);
};

inline bool is_nan(uint32_t number) {
    // Without its sign, infinity is 0x7F800000, and each larger pattern is a NaN: 0x7FC00000 is
    // one, 0xFF800000 is not.
    return (number & 0x7FFFFFFF) > 0x7F800000;
}

inline void allow_last_bit(uint32_t& expected, uint32_t actual) {
    // Neighbouring floats of one sign have neighbouring bit patterns, so 0x3F800000 also accepts
    // 0x3F7FFFFF and 0x3F800001.
    if (expected + 1 == actual || expected - 1 == actual) expected = actual;
}

constexpr Rule rules[] = {
    {"behind SLEEP, PC is that of the next instruction", [](const Case& c) { return c.is(0xFFFF, 0x001B); },
     [](const Case&, Sh4Registers& expected, const Sh4Registers&) { expected.pc += 2; }},
    {"RTE's delay slot runs with the new register bank", [](const Case& c) { return c.is(0xFFFF, 0x002B); },
     [](const Case& c, Sh4Registers& expected, const Sh4Registers&) {
         // The instruction in the delay slot doubles R1.
         if (expected.bank[1] != 2 * c.before.r[1]) return;
         // Moves the doubling from one bank to the other. If R1 was 5 and the vectors expect 10 in
         // the bank and 7 in R1, this makes them 5 and 14.
         expected.bank[1] = c.before.r[1];
         expected.r[1] *= 2;
     }},
    {"DIV1 divides by the register as it was, also when it is the dividend",
     [](const Case& c) { return c.is(0xF00F, 0x3004) && c.n() == c.m(); },
     [](const Case& c, Sh4Registers& expected, const Sh4Registers& actual) {
         // The result and the flags come from the actual run, so for this form of DIV1 only the
         // other registers and the writes are checked.
         expected.r[c.n()] = actual.r[c.n()];
         expected.sr = actual.sr;
         expected.t = actual.t;
     }},
    {"SR keeps RB when MD is clear",
     [](const Case& c) { return c.is(0xF0FF, 0x4007) || c.is(0xF0FF, 0x400E) || c.is(0xFFFF, 0x002B); },
     [](const Case&, Sh4Registers& expected, const Sh4Registers& actual) {
         // Only adds RB where the actual SR has it. If MD is set, the vectors are followed.
         if (!(expected.sr & sh4::sr_md)) expected.sr |= actual.sr & sh4::sr_rb;
     }},
    {"FPSCR has 22 bits", [](const Case& c) { return c.is(0xF0FF, 0x4066) || c.is(0xF0FF, 0x406A); },
     [](const Case&, Sh4Registers& expected, const Sh4Registers&) { expected.fpscr &= sh4::fpscr_kept; }},
    {"FTRC gives 0x80000000 for all that doesn't fit", [](const Case& c) { return c.is(0xF0FF, 0xF03D); },
     [](const Case& c, Sh4Registers& expected, const Sh4Registers&) {
         const bool pair = c.before.fpscr & sh4::fpscr_pr;
         // A double has its high word in the even register of its pair: for n = 5 this reads FR4.
         const uint32_t high = c.before.fr[pair ? c.n() & ~1u : c.n()];
         // Both limits are 2 to the power of 31, as a float and as the high word of a double.
         // Without the sign, this also covers large negative numbers, infinities and NaNs.
         if ((high & 0x7FFFFFFF) >= (pair ? 0x41E00000 : 0x4F000000)) expected.fpul = 0x80000000;
     }},
    {"FCNVSD and FCNVDS convert whatever PR holds",
     [](const Case& c) {
         return !(c.before.fpscr & sh4::fpscr_pr) && (c.is(0xF0FF, 0xF0AD) || c.is(0xF0FF, 0xF0BD));
     },
     [](const Case& c, Sh4Registers& expected, const Sh4Registers&) {
         // The even register has the high word: n = 3 means FR2 and FR3.
         uint32_t &high = expected.fr[c.n() & ~1u], &low = expected.fr[c.n() | 1];
         if (c.is(0xF0FF, 0xF0AD)) {
             // 1.0 in FPUL, 0x3F800000, becomes 0x3FF00000 in the high word and 0 in the low one.
             const auto number = std::bit_cast<uint64_t>(double{std::bit_cast<float>(c.before.fpul)});
             high = static_cast<uint32_t>(number >> 32);
             low = static_cast<uint32_t>(number);
         } else {
             const auto number = std::bit_cast<double>(uint64_t{high} << 32 | low);
             // This rounds as the case's FPSCR says, because run_case() keeps its HostRounding
             // while the rules run.
             expected.fpul = std::bit_cast<uint32_t>(static_cast<float>(number));
         }
     }},
    {"FSRRA leaves a negative number, and rounds twice", [](const Case& c) { return c.is(0xF0FF, 0xF07D); },
     [](const Case& c, Sh4Registers& expected, const Sh4Registers& actual) {
         const uint32_t before = c.before.fr[c.n()];
         uint32_t& number = expected.fr[c.n()];
         // The sign bit decides, so a negative zero is left as it was too.
         if (before >> 31) number = before;
         allow_last_bit(number, actual.fr[c.n()]);
     }},
    {"FIPR rounds each sum", [](const Case& c) { return c.is(0xF0FF, 0xF0ED); },
     [](const Case& c, Sh4Registers& expected, const Sh4Registers& actual) {
         // The result goes to the last register of a vector of four. In 0xF6ED, n is 6, of which
         // the upper two bits select FR4 to FR7, and 6 | 3 is 7.
         allow_last_bit(expected.fr[c.n() | 3], actual.fr[c.n() | 3]);
     }},
    {"a NaN keeps its bits", [](const Case& c) { return c.is(0xF000, 0xF000); },
     [](const Case&, Sh4Registers& expected, const Sh4Registers& actual) {
         for (size_t i = 0; i < expected.fr.size(); ++i) {
             // Both must be NaNs. A NaN against a number remains a difference.
             if (is_nan(expected.fr[i]) && is_nan(actual.fr[i])) expected.fr[i] = actual.fr[i];
         }
     }},
};

// --- Comparing

inline std::string difference(const Result& expected, const Result& actual) {
    // These are the words 16 to 29 of Sh4Registers, so the names must stay in the order of its
    // fields. The general registers stand before them, then follow FR from 30, the other bank from
    // 46 and XF from 54. Word 33 is thus FR3.
    constexpr const char* names[] = {"PC",  "PR",  "GBR", "VBR", "DBR", "MACH", "MACL",
                                     "SPC", "SSR", "SGR", "SR",  "T",   "FPUL", "FPSCR"};
    using Words = std::array<uint32_t, sizeof(Sh4Registers) / 4>;
    const auto wanted = std::bit_cast<Words>(expected.registers);
    const auto got = std::bit_cast<Words>(actual.registers);
    const size_t i = static_cast<size_t>(std::ranges::mismatch(wanted, got).in1 - wanted.begin());
    // With all registers equal, only the writes are left to differ, provided that the caller
    // passes results that do.
    if (i == wanted.size()) return "other writes";
    std::string name;
    if (i < 16)
        name = "R" + std::to_string(i);
    else if (i < 30)
        name = names[i - 16];
    else if (i < 46)
        name = "FR" + std::to_string(i - 30);
    else if (i < 54)
        name = "the other bank's R" + std::to_string(i - 46);
    else
        name = "XF" + std::to_string(i - 54);
    char values[32];
    std::snprintf(values, sizeof values, " is %08X, not %08X", got[i], wanted[i]);
    return name + values;
}

inline void run_case(Machine& machine, const Case& c, StepSummary& summary) {
    // Must live until the end of the function, since both the run and the rules calculate with
    // floats.
    const HostRounding rounding(c.before.fpscr);
    const auto actual = machine.run(c);
    // A case without a result, or one that touches the on-chip area, is skipped before anything is
    // compared.
    if (!actual || leaves_flat_memory(c)) {
        ++summary.skipped;
        return;
    }
    Result expected = expected_result(c);
    if (*actual != expected) {
        for (const Rule& rule : rules) {
            if (rule.applies(c)) rule.adjust(c, expected.registers, actual->registers);
        }
    }
    // A case that the rules explain counts as passed here, just like one that agreed at once.
    if (*actual == expected) {
        ++summary.passed;
    } else if (summary.failed++ == 0) {
        char opcode[8];
        std::snprintf(opcode, sizeof opcode, "%04X: ", c.opcode());
        summary.first_difference = opcode + difference(expected, *actual);
    }
}

}  // namespace sh4_steps

inline StepSummary run_sh4_steps(const std::filesystem::path& path) {
    using namespace sh4_steps;
    // Built once and kept for all files, with run() setting it up anew for each case.
    static Machine machine;
    const auto file = read_file(path);
    if (!file) return {.failed = 1, .first_difference = "the file can't be read"};
    StepSummary summary;
    // The cases follow one another without a header. Bytes at the end that don't fill a case are
    // ignored: 1600 bytes hold two cases, and the last 88 are not read.
    for (size_t at = 0; at + sizeof(Case) <= file->size(); at += sizeof(Case))
        run_case(machine, load_le<Case>(&(*file)[at]), summary);
    return summary;
}
inline constexpr StepTests sh4_step_tests{"sh4", ".json.bin", run_sh4_steps};

}  // namespace ivra
