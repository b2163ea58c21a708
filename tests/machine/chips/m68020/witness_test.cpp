// Runs every instruction of user mode here and in another emulator, the witness, and compares the results.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/shell.h"
#include "machine/chips/m68020/disassembler.h"
#include "machine/chips/m68020/m68020.h"
#include "machine/chips/m68k/arithmetic.h"
#include "machine/chips/m68k/instruction.h"

namespace ivra {
namespace {

using namespace m68k;

// These must match witness.s.
constexpr uint32_t memory_start = 0x200000, memory_size = 0x1000;
// A program of 24 bytes is followed by 64 bytes, which hold 32 instructions of two bytes each. A
// run ends behind them.
constexpr uint32_t slot = 0x202000, program_size = 24, slot_size = program_size + 64;
// This is addq.l #1,a6. The final A6 tells how many of these instructions were executed, and so
// reveals where a branch or jump landed.
constexpr uint16_t count_up = 0x528E;
// The witness gives this in place of the condition codes if it could not finish a case. Real
// condition codes are below 32, so the two can't be confused.
constexpr uint32_t refused = 0xFFFFFFFF;

using Memory = std::array<uint8_t, memory_size>;
using Longs = std::array<uint32_t, 18>;  // D0 to A7, condition codes, and the memory's checksum after a run

// One instruction with its surroundings. `start` has the layout of a result, but its last
// longword, the checksum, stays 0 and isn't sent to the witness. The program is kept in the
// 68020's byte order.
struct Case {
    Longs start;
    std::array<uint8_t, program_size> program;

    uint16_t word(size_t number) const { return load_be<uint16_t>(&program[2 * number]); }
    std::string text() const { return m68020_disassemble(program, slot).text; }
};

// Runs cases in the same way as witness.s.
class Sandbox : public M68020Bus {
public:
    // Keeps a reference, so the memory passed in must outlive the sandbox. It is copied anew for
    // each case and never changed here.
    explicit Sandbox(const Memory& first_memory) : first_memory_(first_memory) {}

    // Empty if the program accesses memory outside the sandbox, takes an exception or doesn't return.
    std::optional<Longs> run(const Case& test) {
        // Memory, slot and registers are all set anew, so a case can't depend on the one before
        // it. The core's cycle counter runs on, but it isn't part of the result.
        memory_ = first_memory_;
        std::ranges::copy(test.program, slot_.begin());
        for (uint32_t at = program_size; at < slot_size; at += 2) store_be<uint16_t>(&slot_[at], count_up);
        outside_ = false;
        core_.regs = {};
        std::copy_n(test.start.begin(), 16, core_.regs.r.begin());
        // The start value is below 32 and sets only condition codes. The supervisor bit stays
        // clear, so privileged instructions take an exception. VBR is 0, so an exception reads its
        // vector outside the sandbox, and that is how run() notices it.
        core_.regs.sr = static_cast<uint16_t>(test.start[16]);
        core_.regs.pc = slot;
        for (int steps = 0; core_.regs.pc != slot + slot_size; ++steps) {
            core_.step();
            // Without branches, a run takes at most 44 steps: 12 in the program and 32 behind it.
            // The limit catches endless loops, such as a branch to itself.
            if (outside_ || steps == 100) return {};
        }
        Longs end{};
        std::ranges::copy(core_.regs.r, end.begin());
        end[16] = core_.regs.sr;
        // The rotation makes the order of the longwords count. For 1 then 2 the sum is 4, for 2
        // then 1 it is 5, while a plain sum would be 3 for both.
        for (uint32_t at = 0; at < memory_size; at += 4)
            end[17] = std::rotl(end[17], 1) + load_be<uint32_t>(&memory_[at]);
        return end;
    }

    uint8_t read8(uint32_t address) override { return read<uint8_t>(address); }
    uint16_t read16(uint32_t address) override { return read<uint16_t>(address); }
    uint32_t read32(uint32_t address) override { return read<uint32_t>(address); }
    void write8(uint32_t address, uint8_t value) override { write(address, value); }
    void write16(uint32_t address, uint16_t value) override { write(address, value); }
    void write32(uint32_t address, uint32_t value) override { write(address, value); }

private:
    template <class T>
    T read(uint32_t address) {
        // The subtraction is unsigned, so an address below the start wraps around to a huge number
        // and one comparison checks both ends. The core splits unaligned accesses, so a value that
        // starts inside the range also ends inside it.
        if (address - memory_start < memory_size) return load_be<T>(&memory_[address - memory_start]);
        if (address - slot < slot_size) return load_be<T>(&slot_[address - slot]);
        // The 0 only lets the current step finish. run() then drops the case.
        outside_ = true;
        return 0;
    }
    template <class T>
    void write(uint32_t address, T value) {
        // The slot counts as outside here, so programs that would change themselves are dropped.
        // Once the flag is set, later writes of the same step have no effect either.
        outside_ |= address - memory_start >= memory_size;
        if (!outside_) store_be<T>(&memory_[address - memory_start], value);
    }

    const Memory& first_memory_;
    Memory memory_{};
    std::array<uint8_t, slot_size> slot_{};
    bool outside_ = false;
    // Comes last, after the members that the bus functions use.
    M68020Core core_{*this};
};

// Random cases. Their registers often hold addresses in the sandbox's memory.
class Cases {
public:
    Cases() {
        for (uint32_t at = 0; at < memory_size; at += 4) store_be<uint32_t>(&first_memory[at], value());
    }

    // Makes a case for one of the given opcodes, of which there must be at least one. Every random
    // number comes from the same generator, so adding, removing or reordering a draw changes all
    // the cases that follow.
    Case next(const std::vector<uint16_t>& opcodes) {
        Case test{};
        for (size_t n = 0; n < 8; ++n) test.start[n] = value();
        // Seven of eight address registers point into the memory, A7 among them. Otherwise most
        // programs would access something outside and be dropped.
        for (size_t n = 8; n < 16; ++n) test.start[n] = number(8) ? pointer() : value();
        test.start[16] = number(32);
        store_be<uint16_t>(&test.program[0], opcodes[number(opcodes.size())]);
        for (size_t at = 2; at < program_size; at += 2)
            store_be<uint16_t>(&test.program[at], extension_word());
        // The instruction's length is known only once it has extension words. All words behind it
        // are then replaced, so that a case tests a single instruction. If that is 4 bytes long,
        // 10 of the 12 words count up, and without a branch A6 grows by 10 + 32.
        for (size_t at = m68020_disassemble(test.program, slot).length; at < program_size; at += 2)
            store_be<uint16_t>(&test.program[at], count_up);
        return test;
    }

    // True if the operand is a byte of two decimal digits (0x00 to 0x99). Always false for complex addressing
    // modes, which are not checked.
    bool has_digits(const Case& test, unsigned operand) const {
        const Mode mode = mode_of(operand);
        // The offset of the operand in the memory. Predecrement lowers the address by 1 before the
        // access, as the operand is a byte. An address outside gives an offset that is too large
        // and fails the check below.
        const uint32_t at = test.start[8 + (operand & 7)] - memory_start - (mode == Mode::Decrement);
        // 0xFF is no pair of digits, so it makes the answer false when no branch below applies.
        // That includes A7, which moves by 2 even for bytes.
        uint32_t value = 0xFF;
        if (mode == Mode::DataRegister)
            value = test.start[operand & 7];
        else if (mode <= Mode::Decrement && (operand & 7) != 7 && at < memory_size)
            value = first_memory[at];
        // 0x99 passes. 0x9A fails the first check and 0xA9 the second.
        return (value & 0x0F) < 0x0A && (value & 0xF0) < 0xA0;
    }

    Memory first_memory{};

private:
    // The generator has a fixed seed and a standardized sequence. Together with the plain
    // remainder, that gives the same cases with each standard library.
    uint32_t number(size_t below) { return random_() % below; }
    // Addresses from 0x200200 to 0x200DFF. The margin of 0x200 at both ends leaves room for the
    // displacements from any_extension_word(), which go from -0x100 to 0xFF.
    uint32_t pointer() { return memory_start + 0x200 + number(memory_size - 0x400); }
    uint32_t value() {
        // The limits of signed and unsigned bytes, words and longwords, where carry and overflow
        // change.
        constexpr uint32_t ends[] = {0,      1,      0x7F,       0x80,       0xFF,      0x7FFF,
                                     0x8000, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
        switch (number(8)) {
            case 0: return ends[number(std::size(ends))];
            // The address of one of the 32 instructions behind the program, a useful target for
            // jumps and returns.
            case 1: return slot + program_size + 2 * number(32);
            case 2:
            case 3: return pointer();
            // A small number from -0x200 to 0x1FF, for instance for an index register.
            case 4: return number(0x400) - 0x200;
            default: return random_();
        }
    }
    uint16_t extension_word() { return without_reserved_index(any_extension_word()); }
    uint16_t any_extension_word() {
        switch (number(8)) {
            // The upper half of an address in the memory. If the next word comes from the case
            // below, the two form an absolute long address, such as 0x0020 and 0x0123 for
            // 0x200123.
            case 0: return memory_start >> 16;
            case 1: return number(memory_size);
            case 2:
            case 3:
            case 4: return number(0x200) - 0x100;
            default: return random_();
        }
    }
    static uint16_t without_reserved_index(uint16_t word) {
        // Only the full format, marked by bit 8, has reserved encodings. The word may just as well
        // be an immediate value or a displacement, which this function can't tell, so those go
        // through the same changes.
        if (!(word & 0x0100)) return word;
        word &= ~0x0008;
        // Bit 3 must be 0, and so must not be the size of the base displacement: 0 is reserved,
        // and 1 means that there is none.
        if (!(word & 0x0030)) word |= 0x0010;
        // Bit 2 selects indexing after the indirection. This is reserved without an indirect
        // displacement size or when the index is suppressed. The word 0x0144, for example, becomes
        // 0x0154 above and 0x0150 here.
        if (!(word & 0x0003) || (word & 0x0040)) word &= ~0x0004;
        return word;
    }

    std::mt19937 random_{1};
};

// True if the other emulator lacks the instruction or may crash. It crashes when a program divides the most
// negative number by -1.
bool beyond_witness(const Case& test) {
    const std::string text = test.text();
    const auto is = [&](auto... names) { return (text.starts_with(names) || ...); };
    // The dividend is in data registers, but which ones depends on the instruction. A case is
    // therefore dropped if any of the eight holds 0x80000000, whatever the divisor is.
    return is("cmp2", "chk2", "pack", "unpk") ||
           (is("divs") && std::ranges::count(test.start.begin(), test.start.begin() + 8, 0x80000000) != 0);
}

// True if the results may differ, because the witness is wrong or the manual doesn't define the result.
bool excused(const Cases& cases, const Case& test, const Longs& end, const Longs& witness_end) {
    const std::string text = test.text();
    const auto is = [&](auto... names) { return (text.starts_with(names) || ...); };
    const auto has = [&](const char* part) { return text.find(part) != text.npos; };

    // For these byte instructions, the witness changes A7 by 1 instead of 2.
    if (is("tas", "cas.b", "addx.b", "subx.b", "abcd", "sbcd") && (has("(a7)+") || has("-(a7)"))) return true;
    // The witness gets the sign wrong when it shifts a word in memory.
    if (is("asr ") && !is("asr.") && (end[16] & flag_n)) return true;
    // A right shift that brings in a 0 can't give a negative result, so a set N shows the
    // witness's mistake. The size is missing from the text when the operand is in memory, hence
    // the space in these names.
    if (is("lsr ") && (witness_end[16] & flag_n)) return true;
    if (is("asl ") && (end[16] & flag_v)) return true;
    // Here, the instruction uses the same register for two purposes.
    if (is("link.w a7", "link.l a7", "unlk a7")) return true;
    // Both comparisons use the same data register, which gets loaded from memory if they fail.
    if (is("cas2")) return (test.word(1) & 7) == (test.word(2) & 7);
    // With bit 10 set, the product has 64 bits and goes to two registers, in bits 0 to 2 and from
    // bit 12 on. In 0x1401 both are D1, so one half overwrites the other.
    if (is("mulu.l", "muls.l")) return (test.word(1) & 0x0400) && (test.word(1) & 7) == test.word(1) >> 12;
    // For predecrement, the register list is reversed: bit 0 is A7 and bit 7 is A0. The test asks
    // if the address register is itself in the list, which for A3 is bit 4.
    if (is("movem") && has(",-(")) return test.word(1) >> (7 - (test.word(0) & 7)) & 1;
    // The manual doesn't define the result for digits above 9.
    const unsigned x = test.word(0) >> 9 & 7, y = test.word(0) & 7, before = test.word(0) & 8 ? 4 << 3 : 0;
    // The low six bits of the opcode are the operand's mode and register; has_digits() uses those.
    if (is("nbcd")) return !cases.has_digits(test, test.word(0));
    // `before` is the predecrement mode, or 0 for data registers. If both operands use the same
    // address register, the second lies one byte lower than has_digits() would look, so such cases
    // are excused without a check.
    if (is("abcd", "sbcd"))
        return (before && x == y) || !cases.has_digits(test, before | x) ||
               !cases.has_digits(test, before | y);
    return false;
}
// Returns the flags that the manual leaves undefined for an instruction. The caller sets them in
// both results, which makes them equal. The name is the one in the table, in capitals, unlike the
// disassembler's text used above.
uint32_t open_flags(std::string_view name, uint32_t ccr) {
    if (name.starts_with("DIV") && (ccr & flag_v)) return flag_n | flag_z;
    if (name.find("BCD") != name.npos) return flag_n | flag_v;
    if (name.starts_with("CHK")) return flag_n | flag_z | flag_v | flag_c;
    return 0;
}

// Prints D0 to D7 on the first line, A0 to A7 on the second, then the condition codes and the
// checksum. A failed comparison of such texts shows which register differs.
std::string lines_of(const Longs& longs) {
    std::string text;
    for (size_t n = 0; n < longs.size(); ++n) {
        char value[16];
        std::snprintf(value, sizeof value, "%08x%c", longs[n], n % 8 == 7 ? '\n' : ' ');
        text += value;
    }
    return text;
}

struct Trial {
    std::string name;  // the instruction's name in the table
    Case test;
    Longs end;
};

// Runs all trials in a single run of the witness and returns their results in the same order. The
// result is shorter than `trials` if the witness stops early, so the caller must compare the sizes
// before it pairs them up.
std::vector<Longs> ends_on_witness(const Memory& first_memory, const std::vector<Trial>& trials) {
    const TemporaryFolder folder;
    std::ofstream input(folder / "cases", std::ios::binary);
    // The input is the first memory, followed by 92 bytes for each trial: 17 longwords and the
    // program. Memory and program already have the 68020's byte order, and only the longwords need
    // swapping.
    input.write(reinterpret_cast<const char*>(first_memory.data()), memory_size);
    for (const Trial& trial : trials) {
        std::array<uint32_t, 17> start;
        std::transform(trial.test.start.begin(), trial.test.start.end() - 1, start.begin(),
                       swap_bytes<uint32_t>);
        input.write(reinterpret_cast<const char*>(start.data()), sizeof start);
        input.write(reinterpret_cast<const char*>(trial.test.program.data()), program_size);
    }
    // Everything must be in the file before the command reads it.
    input.close();

    const std::string command =
        "m68k-linux-gnu-as -m68020 --register-prefix-optional -o witness.o " +
        shell_word(IVRA_SOURCE_DIR "/tests/machine/chips/m68020/witness.s") +
        " && m68k-linux-gnu-ld --no-warn-rwx-segments -Ttext=0x100000 --section-start=sandbox=0x200000"
        " -o witness witness.o && qemu-m68k -cpu m68020 witness < cases > results";
    // Not ASSERT_TRUE, which can't be used in a function that returns a value. After a failure,
    // the missing results make the caller's size check fail.
    EXPECT_TRUE(run_in(folder, command));
    std::vector<Longs> ends;
    std::ifstream output(folder / "results", std::ios::binary);
    // Stops at the end of the file or at an incomplete result.
    for (Longs end; output.read(reinterpret_cast<char*>(end.data()), sizeof end);) {
        std::ranges::transform(end, end.begin(), swap_bytes<uint32_t>);
        ends.push_back(end);
    }
    return ends;
}

TEST(M68020Witness, AgreesOnEveryInstruction) {
    if (std::system("(m68k-linux-gnu-as --version && qemu-m68k --version) > /dev/null 2>&1") != 0)
        GTEST_SKIP() << "m68k-linux-gnu-as or qemu-m68k is not installed";

    // Grouping by name gives an instruction with a single opcode as many tries as one with
    // thousands.
    std::map<std::string, std::vector<uint16_t>> opcodes;
    for (uint32_t opcode = 0; opcode < 0x10000; ++opcode)
        opcodes[m68020_instruction(static_cast<uint16_t>(opcode)).name].push_back(opcode);
    Cases cases;
    Sandbox sandbox(cases.first_memory);
    std::vector<Trial> trials;
    for (const auto& [name, of_name] : opcodes) {
        unsigned found = 0;
        // Up to 200 usable cases for each instruction. The limit on tries ends the search for
        // those that hardly ever or never complete, such as privileged ones.
        for (int tries = 0; tries < 5000 && found < 200; ++tries) {
            const Case test = cases.next(of_name);
            const auto end = sandbox.run(test);
            if (!end || beyond_witness(test)) continue;
            trials.push_back({name, test, *end});
            ++found;
        }
    }

    const std::vector<Longs> ends = ends_on_witness(cases.first_memory, trials);
    ASSERT_EQ(ends.size(), trials.size());
    std::map<std::string, unsigned> compared;
    for (size_t i = 0; i < trials.size(); ++i) {
        const Trial& trial = trials[i];
        Longs end = trial.end, expected = ends[i];
        // The witness may refuse a case that ran here, and excused() needs both results, so this
        // choice can only be made now.
        if (expected[16] == refused || excused(cases, trial.test, end, expected)) continue;
        ++compared[trial.name];
        const uint32_t open = open_flags(trial.name, end[16]);
        end[16] |= open;
        expected[16] |= open;
        EXPECT_EQ(lines_of(end), lines_of(expected)) << trial.test.text() << "\n"
                                                     << lines_of(trial.test.start);
    }

    // All instructions are compared, except privileged ones and those that the witness doesn't have.
    const std::string left_out =
        "ANDI #iw,SR; EORI #iw,SR; ORI #iw,SR; MOVE SR,e; MOVE e,SR; MOVE Ay,USP; MOVE USP,Ay; MOVEC k,r; "
        "MOVEC r,k; MOVES.z e,r|MOVES.z r,e; RESET; RTE; STOP #iw; TRAP #v; LINE A; LINE F; ILLEGAL; "
        "CMP2.B e,r|CHK2.B e,r; CMP2.W e,r|CHK2.W e,r; CMP2.L e,r|CHK2.L e,r; "
        "PACK Dy,Dx,#iw; PACK -(Ay),-(Ax),#iw; UNPK Dy,Dx,#iw; UNPK -(Ay),-(Ax),#iw; ";
    // This works in both directions. An instruction with fewer than 20 comparisons must be in the
    // list, and one in the list must not reach 20, so the list can't become outdated unnoticed.
    // The appended "; " keeps a name from matching the beginning of a longer one.
    for (const auto& [name, of_name] : opcodes)
        EXPECT_EQ(compared[name] < 20, left_out.find(name + "; ") != left_out.npos) << name;
}

}  // namespace
}  // namespace ivra
