// Runs programs in Ivra and in gpsim, and compares the registers after every instruction.
#include <gtest/gtest.h>

#include <array>
#include <random>

#include "machine/chips/pic16c71/assembler.h"
#include "machine/chips/pic16c71/disassembler.h"
#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra {
namespace {

// The registers that gpsim prints after an instruction.
struct GpsimStep {
    // Indexed by file address, so TMR0 is at 0x01 and the first general register at 0x0C.
    std::array<unsigned, 256> file;
    unsigned w, pc;
};

// Writes a script that steps and dumps the registers `count` times, runs gpsim on it and parses
// what it prints. The pc line has to come last in a dump, because reading it stores the step.
// `step` lives through the whole loop, so a value that isn't printed again keeps its last reading.
std::vector<GpsimStep> run_on_gpsim(const std::string& hex_file, int count) {
    const std::string script = hex_file + ".stc";
    std::ofstream commands(script);
    while (count-- > 0) commands << "step\nx\n";
    // The stream stays open until the function returns, so without the flush gpsim could read an
    // incomplete script.
    commands << "quit\n" << std::flush;

    std::vector<GpsimStep> steps;
    GpsimStep step{};
    const std::string command =
        "gpsim -i -p p16c71 " + shell_word(hex_file) + " -c " + shell_word(script) + " < /dev/null 2>&1";
    std::FILE* output = popen(command.c_str(), "r");
    for (char line[1024]; std::fgets(line, sizeof line, output);) {
        unsigned address;
        int start;
        // sscanf returns 1 as soon as it has read the address, but sets `start` only if the colon
        // follows. The check of line[4] makes sure of that.
        if (std::sscanf(line, "%4x: %n", &address, &start) == 1 && line[4] == ':') {
            for (unsigned i = 0; i < 16; ++i)
                std::sscanf(line + start + 3 * i, "%2x", &step.file[address + i]);
        } else if (std::sscanf(line, "pc = %x", &step.pc) == 1) {
            steps.push_back(step);
        } else {
            std::sscanf(line, "W = %x", &step.w);
        }
    }
    pclose(output);
    std::remove(script.c_str());
    return steps;
}

void run_both(const std::string& source, int count) {
    const AssembledProgram program(source, "p16c71", 0x400);
    ASSERT_TRUE(program.assembled);
    const std::vector<GpsimStep> steps = run_on_gpsim(program.hex_file(), count);
    ASSERT_EQ(steps.size(), static_cast<size_t>(count));

    Pic16c71 pic(program.words);
    // A delay loop would otherwise run as one step, while gpsim steps through its instructions one
    // by one.
    pic.skips_delays = false;
    Pic16c71Registers& regs = pic.regs;
    for (auto step = steps.begin(); step != steps.end(); ++step) {
        const std::string text = pic16c71_disassemble(program.words[regs.pc]);
        // A bit that is set here and clear after the step shows that an interrupt began.
        const unsigned interrupts = regs.intcon & pic16c71::interrupts;
        pic.run_until(pic.cycles() + 1);
        // In gpsim, an interrupt takes one cycle less than in Ivra, and sometimes needs an extra step.
        if (interrupts & ~regs.intcon) {
            --regs.tmr0;
            // Passing over gpsim's extra step keeps the later comparisons aligned. If it was the
            // last one, nothing is left to compare.
            if (step->pc != regs.pc && ++step == steps.end()) break;
        }
        ASSERT_EQ(regs.pc, step->pc) << text;
        ASSERT_EQ(regs.w, step->w) << text;
        ASSERT_EQ(regs.tmr0, step->file[0x01]) << text;
        ASSERT_EQ(regs.status, step->file[0x03]) << text;
        ASSERT_EQ(regs.fsr, step->file[0x04]) << text;
        ASSERT_EQ(regs.adcon0, step->file[0x08]) << text;
        for (unsigned i = 0; i < regs.general.size(); ++i)
            ASSERT_EQ(regs.general[i], step->file[0x0C + i]) << text;
    }
}

// Returns a program of random instructions. They change the flags and general registers, some of them through
// FSR.
std::string random_program(std::mt19937& random) {
    const auto below = [&](unsigned limit) { return static_cast<unsigned>(random() % limit); };
    std::string source;
    const auto add = [&](unsigned word) { source += " dw " + std::to_string(word) + "\n"; };
    // Case 0 adds three words and the others add one, so a program has about 700 * (1 + 2/8) = 875
    // words, within the 0x400 that run_both allows. No word is a jump, so the program runs
    // straight through.
    for (int i = 0; i < 700; ++i) {
        const unsigned general = 12 + below(36);
        // Address 0 is INDF, which stands for the register that FSR points to.
        const unsigned f = below(4) ? general : 0;
        switch (below(8)) {
            case 0:
                // If movlw were skipped, FSR would take whatever W holds and could point outside
                // the general registers.
                add(0);                                 // nop, which the previous instruction may skip
                add(0x3000 | below(2) << 7 | general);  // movlw
                add(0x0084);                            // movwf fsr
                break;
            case 1: add(0x1003 | below(2) << 10 | std::array{0u, 1u, 2u, 5u}[below(4)] << 7); break;
            case 2: add(0x0080 | f); break;
            case 3: add(0x1000 | below(0x20) << 7 | f); break;
            case 4: add(0x3000 | below(0x100)); break;
            case 5: add(0x3800 | below(0x800)); break;
            // With bit 7 clear the result goes to W, so FSR can be an operand and still keep its
            // value.
            case 6: add((below(14) + 2) << 8 | std::array{3u, 4u, f}[below(3)]); break;
            case 7: add((below(15) + 1) << 8 | 0x80 | f); break;
        }
    }
    return source;
}

bool can_run_both() {
    return is_installed("gpasm") && is_installed("gpsim");
}

TEST(Pic16c71AndGpsim, ComputeTheSame) {
    if (!can_run_both()) GTEST_SKIP() << "gpasm or gpsim is not installed";
    std::mt19937 random(11);
    for (int turn = 0; turn < 10; ++turn) run_both(random_program(random), 700);
}

TEST(Pic16c71AndGpsim, TakeTheSameTime) {
    if (!can_run_both()) GTEST_SKIP() << "gpasm or gpsim is not installed";
    // gpasm runs in a temporary folder, so the include needs the path from the source directory.
    run_both(" include \"" IVRA_SOURCE_DIR "/tests/machine/chips/pic16c71/every_part.asm\"\n", 8000);
}

}  // namespace
}  // namespace ivra
