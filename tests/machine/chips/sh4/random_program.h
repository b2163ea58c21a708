// Writes random SH-4 programs that never end. They contain loops, calls, interrupts, self-modifying code and
// all instructions that can run anywhere. They access memory, devices and the addresses in between.
//
//   R0         a small index
//   R1 to R7   data
//   R8 to R10  addresses of data or of a device
//   R11        the address of a value for SR
//   R12        the address of an instruction that may be replaced
//   R13        lower half: a new instruction for the address in R12; upper half: a value for FPSCR
//   R14        an address to call
//
// Programs with odd seeds also calculate in double precision, and leave out the instructions that only work
// in single precision.
#pragma once

#include <algorithm>
#include <random>
#include <string_view>
#include <utility>
#include <vector>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {

// Builds a whole memory image and the starting registers in its constructor, and load_into() then
// puts them into a machine. The code consists of eight sections, each with random instructions, a
// closing branch to the next section and a pool of values for R8 to R14. The last section branches
// to the first, so the program goes round forever. Instructions load their addresses from the pool
// again and again, because post-increments and the interrupt handler change these registers.
// Everything comes from one random generator, so one extra draw changes all later choices for a
// seed.
class Sh4RandomProgram {
public:
    static constexpr uint32_t code = Sh4Machine::ram, data = Sh4Machine::ram + 0x20000;
    // Interrupts enter at VBR + 0x600, and the constructor sets VBR to match.
    static constexpr uint32_t handler = Sh4Machine::ram + 0x8600;
    // The first instruction of the section at 0xA00. No section begins with a slot, because
    // write_code() starts each one without a pending branch.
    static constexpr uint32_t never_a_slot = code + 0xA00;
    // The interrupt handler writes here before it returns.
    static constexpr uint32_t acknowledge = Sh4Machine::device + 0x100;

    explicit Sh4RandomProgram(uint32_t seed) : random_(seed), double_precision_(seed % 2) {
        for (const Sh4Instruction& row : sh4_instructions()) {
            if (runs_anywhere(row) && !(double_precision_ && only_single(row))) plain_.push_back(&row);
        }
        std::ranges::generate(memory_, [&] { return static_cast<uint8_t>(random_()); });
        for (uint32_t at = 0; at < status_values_.size(); at += 4) {
            // Only these bits of SR vary. MD is set in each value so that privileged instructions
            // keep working, and BL blocks interrupts in about one value of eight.
            const uint32_t kept = sh4::sr_rb | sh4::sr_m | sh4::sr_q | sh4::sr_imask | 1;
            const uint32_t blocked = number(8) ? 0 : sh4::sr_bl;
            store_le<uint32_t>(&status_values_[at], (random_() & kept) | blocked | sh4::sr_md);
        }
        for (uint32_t section = 0; section < sections; ++section) write_code(section * section_size);
        // The pools need a loop of their own: a value for R12 is picked from replaceable_, which
        // write_code() fills. It must not be empty, or number() would divide by zero.
        for (uint32_t section = 0; section < sections; ++section) write_pool(section * section_size);
        write_handler();

        for (uint32_t& r : regs_.r) r = random_();
        // A new SR can switch the register bank, so R0 of the other bank needs a small index too.
        regs_.r[0] = regs_.bank[0] = 4;
        for (unsigned n = 8; n < 15; ++n) regs_.r[n] = value_for(n);
        regs_.pc = code;
        // An RTS that runs before any call then also goes to an instruction of the program.
        regs_.pr = regs_.r[14];
        regs_.gbr = data + 0x4000;
        regs_.vbr = handler - 0x600;
        regs_.sr = sh4::sr_md;
        regs_.fpscr = 0x00040001;
    }

    // The memory and the registers are copied, so one program can be loaded into several machines.
    // The values for SR are mapped and not copied, so this object must live as long as a machine
    // runs the program.
    void load_into(Sh4Machine& machine) {
        std::ranges::copy(memory_, machine.memory.begin());
        machine.core.map_rom(0, status_values_);
        machine.core.regs = regs_;
    }

    uint32_t number(uint32_t below) { return random_() % below; }
    uint32_t somewhere() { return code + number(sections) * section_size + 2 * number(section_words); }
    uint32_t replaceable() { return replaceable_[number(static_cast<uint32_t>(replaceable_.size()))]; }
    uint16_t plain_word() { return word_of(*plain_[number(static_cast<uint32_t>(plain_.size()))]); }

private:
    // 0xC0 instructions end at 0x180. The closing branch and its slot follow, and the pool starts
    // at 0x184, a multiple of 4.
    static constexpr uint32_t sections = 8, section_size = 0x200, section_words = 0xC0, pool = 0x184;

    // Leaves out instructions that would load random values into registers the program needs to
    // find its way: VBR for the handler, SPC and SSR for the return from it, and PR for RTS.
    static bool runs_anywhere(const Sh4Instruction& row) {
        constexpr std::string_view excluded[] = {
            "LDC Rm,GBR",     "LDC Rm,VBR",           "LDC Rm,SSR",     "LDC Rm,SPC",
            "LDC Rm,Rn_BANK", "LDC.L @Rm+,GBR",       "LDC.L @Rm+,VBR", "LDC.L @Rm+,SSR",
            "LDC.L @Rm+,SPC", "LDC.L @Rm+,Rn_BANK",   "LDS Rm,PR",      "LDS.L @Rm+,PR",
            "SETS",           "MOV.L @(disp,GBR),R0",
        };
        return row.kind == Sh4Kind::Ordinary && std::ranges::find(excluded, row.name) == std::end(excluded);
    }

    static bool only_single(const Sh4Instruction& row) {
        constexpr std::string_view names[] = {"FSCHG", "FLDI0 FRn", "FLDI1 FRn", "FMAC FR0,FRm,FRn"};
        return std::ranges::find(names, row.name) != std::end(names);
    }

    // Fills the free bits of an instruction with registers. Integer results go to R1 to R7, so
    // they don't destroy the index in R0 or the addresses, while memory accesses get R8 to R10 as
    // their address. For MOV.L @Rm,Rn, which is 0x6002 with the mask 0xF00F, n = 3 and m = 9 give
    // 0x6392. The mask also drops the random low digit here.
    uint16_t word_of(const Sh4Instruction& row) {
        const bool loads = row.effects.reads & sh4::reg_memory, stores = row.effects.writes & sh4::reg_memory;
        const uint32_t address = 8 + number(3);
        uint32_t n = row.value >= 0xF000 ? number(16) : 1 + number(7);
        uint32_t m = number(16);
        const bool only_n = row.form == Sh4Form::N;
        if (stores || (loads && only_n) || std::string_view(row.name).starts_with("MAC")) n = address;
        // With these displacement forms, the address register is in the field for m even when the
        // instruction stores.
        if (loads || row.form == Sh4Form::MDisp1 || row.form == Sh4Form::MDisp2) m = 8 + number(3);
        return static_cast<uint16_t>(row.value | ((n << 8 | m << 4 | number(16)) & ~row.mask));
    }

    uint32_t value_for(unsigned n) {
        constexpr uint32_t devices[] = {Sh4Machine::device, Sh4Machine::device + 0x1000};
        if (n == 11) return 4 * number(0x300);
        if (n == 12) return replaceable();
        if (n == 13) {
            // A program varies either PR or SZ, depending on its seed, so this value never sets
            // both.
            const uint32_t changed = sh4::fpscr_fr | (double_precision_ ? sh4::fpscr_pr : sh4::fpscr_sz);
            return plain_word() | (random_() & changed);
        }
        if (n == 14) return somewhere();
        // Four times out of five this is an address in RAM, a multiple of 8 from data + 0x1000 to
        // data + 0x8FF8. Otherwise it is a device.
        return number(5) ? data + 0x1000 + 8 * number(0x1000) : devices[number(2)];
    }

    void put(uint32_t offset, uint32_t word) {
        store_le<uint16_t>(&memory_[offset], static_cast<uint16_t>(word));
    }

    void put_load_from_pool(uint32_t offset, uint32_t start) {
        const uint32_t n = 8 + number(7);
        // The displacement counts longwords from the instruction's address plus 4, rounded down to
        // a multiple of 4. In the section at 0, a load of R9 at 0x10 needs the word at 0x188:
        // (0x188 - 0x14) / 4 = 0x5D, so the instruction is 0xD95D.
        put(offset, 0xD000 | n << 8 | (start + pool + 4 * (n - 8) - ((offset + 4) & ~3u)) / 4);
    }

    // Returns the displacement, in halfwords, for a branch at `offset`. The target is a random instruction in
    // the section that begins at `start`.
    uint32_t displacement(uint32_t offset, uint32_t start) {
        const int32_t at = static_cast<int32_t>(offset - start) / 2;
        // Staying within 100 instructions keeps the result between -102 and 97, which fits the 8
        // bits of a conditional branch. The final -2 is there because branches count from two
        // instructions further on.
        const int32_t low = std::max(at - 100, 0), high = std::min(at + 100, int32_t{section_words});
        return static_cast<uint32_t>(low + static_cast<int32_t>(number(high - low)) - at - 2);
    }

    void write_code(uint32_t start) {
        const uint32_t end = start + 2 * section_words;
        uint32_t after_branch = start;
        bool slot = false;
        const auto conditional = [&](uint32_t branch, uint32_t at) {
            // Leads back to just after the previous conditional branch, or to the start of the
            // section. If that is 6 bytes before `at`, the result is -10 / 2 = -5, or 0xFB in 8
            // bits. The unsigned division spoils only the top bit, which the mask removes.
            const uint32_t to_short_loop = (after_branch - at - 4) / 2;
            put(at, branch | ((number(4) ? displacement(at, start) : to_short_loop) & 0xFF));
            after_branch = at + 2;
        };
        for (uint32_t at = start; at < end; at += 2) {
            const bool last = at + 2 == end;
            // 99 forces a plain instruction. A slot can't hold a branch, and a branch in the last
            // place would take the section's closing branch as its slot.
            const uint32_t choice = std::exchange(slot, false) || last ? 99 : number(100);
            if (choice < 4) {
                conditional(number(2) ? 0x8900 : 0x8B00, at);
            } else if (choice < 7) {
                conditional(number(2) ? 0x8D00 : 0x8F00, at);
                slot = true;
            } else if (choice < 8) {
                put(at, (number(2) ? 0xA000 : 0xB000) | (displacement(at, start) & 0xFFF));
                slot = true;
            } else if (choice < 9) {
                constexpr uint16_t rts = 0x000B, jsr_r14 = 0x4E0B, jmp_r14 = 0x4E2B;
                constexpr uint16_t jumps[] = {rts, jsr_r14, jmp_r14};
                put(at, jumps[number(3)]);
                slot = true;
            } else if (choice < 15) {
                put_load_from_pool(at, start);
            } else if (choice < 17) {
                put(at, 0x2CD1);  // MOV.W R13,@R12
            } else if (choice < 18) {
                constexpr uint16_t ldc_r11_sr = 0x4B07, lds_r13_fpscr = 0x4D6A, sleep = 0x001B;
                constexpr uint16_t changes[] = {ldc_r11_sr, lds_r13_fpscr};
                put(at, number(8) ? changes[number(2)] : sleep);
            } else {
                put(at, plain_word());
                // Only plain instructions may be replaced, slots included. The new word from R13
                // is plain too, so it is valid at any of these places.
                replaceable_.push_back(code + at);
            }
        }
        const uint32_t next = (start + section_size) % (sections * section_size);
        // The way back from the last section is -0xF84 / 2 = -0x7C2 halfwords, close to the limit
        // of -0x800 for BRA. A ninth section of this size would be out of reach.
        put(end, 0xA000 | ((next - end - 4) / 2 & 0xFFF));
        put(end + 2, 0x0009);
    }

    void write_pool(uint32_t start) {
        for (unsigned n = 8; n < 15; ++n)
            store_le<uint32_t>(&memory_[start + pool + 4 * (n - 8)], value_for(n));
    }

    void write_handler() {
        const uint32_t at = handler - code;
        for (uint32_t i = 0; i < 8; ++i) put(at + 2 * i, plain_word());
        // The load takes its address from the longword at at + 24, behind the slot of RTE. R8
        // isn't restored, so the interrupted program goes on with a device address in it.
        constexpr uint16_t load_r8 = 0xD801, store_r1_at_r8 = 0x2812, rte = 0x002B;
        put(at + 16, load_r8);
        put(at + 18, store_r1_at_r8);
        put(at + 20, rte);
        put(at + 22, plain_word());
        store_le<uint32_t>(&memory_[at + 24], acknowledge);
    }

    std::mt19937 random_;
    bool double_precision_;
    // These point into the table from sh4_instructions(), which must outlive this object.
    std::vector<const Sh4Instruction*> plain_;
    std::vector<uint32_t> replaceable_;
    std::vector<uint8_t> memory_ = std::vector<uint8_t>(Sh4Machine::ram_size);
    // Much larger than the first 0xC00 bytes where R11 starts, because the load of SR moves R11 on
    // by 4 each time.
    std::vector<uint8_t> status_values_ = std::vector<uint8_t>(0x40000);
    Sh4Registers regs_{};
};

}  // namespace ivra
