// A compiled program must print the same text on the TLCS-90 and on this computer.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "base/shell.h"
#include "machine/chips/tlcs90/tlcs90_machine.h"

namespace ivra {
namespace {

// A byte written to this address joins the output, and is also stored in memory like other writes.
constexpr uint16_t output_address = 0xFFF0;

struct Computer : Tlcs90Machine {
    void write(uint16_t address, uint8_t value) override {
        memory[address] = value;
        if (address == output_address) output += static_cast<char>(value);
    }
    std::string output;
};

TEST(Tlcs90Compiled, PrintsTheSameAsOnThisComputer) {
    if (std::system("sdcc --version > /dev/null 2>&1") != 0) GTEST_SKIP() << "sdcc is not installed";

    const TemporaryFolder folder;
    const std::string source = shell_word(IVRA_SOURCE_DIR "/tests/machine/chips/tlcs90/witness.c");
    // The flag -fwrapv makes signed overflow wrap in the host's build, so that it is defined there
    // too.
    EXPECT_TRUE(run_in(folder, "cc -fwrapv -o host " + source +
                                   " && ./host > expected"
                                   " && sdcc -mtlcs90 -o code.ihx " +
                                   source + " && sdobjcopy -I ihex -O binary code.ihx code.bin"));
    const std::string expected = folder.read("expected");

    Computer computer;
    std::ifstream(folder / "code.bin", std::ios::binary)
        .read(reinterpret_cast<char*>(computer.memory.data()), 0x4000);
    computer.core.reset();
    // A zero byte from the program stops the loop. The limit on states stops a program that hangs.
    // The zero byte is part of the output, so the host's text must end with it too.
    for (uint64_t states = 0; states < 4'000'000'000 && !computer.output.ends_with('\0');)
        states += computer.core.step();
    EXPECT_EQ(computer.output, expected);
    // Two empty texts would be equal, so the check above cannot notice that neither program
    // printed.
    EXPECT_NE(computer.output, "");
}

}  // namespace
}  // namespace ivra
