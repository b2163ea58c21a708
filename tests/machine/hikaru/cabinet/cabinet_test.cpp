#include "machine/hikaru/cabinet/cabinet.h"

#include <gtest/gtest.h>

#include "machine/chips/mie/jvs_terminal.h"
#include "machine/hikaru/cabinet/jvs_packets.h"

namespace ivra {
namespace {

constexpr uint32_t memory = 0x20000;  // where the window shows the Z80's memory

struct Machine {
    explicit Machine(CabinetSetup setup = {})
        : cabinet([&] {
              setup.mie_rom = JvsTerminal::rom();
              setup.mie_memory = shared;
              return setup;
          }()) {}

    Bytes send(uint8_t node, const Bytes& data) {
        return jvs_data(
            JvsTerminal::exchange(shared, jvs_packet(node, data), [&] { cabinet.run(line_cycles); }));
    }

    static constexpr uint32_t line_cycles = 6305;
    std::array<uint8_t, Mie::shared_bytes> shared{};
    Cabinet cabinet;
};

TEST(Cabinet, ProgramReadsControlsThroughTheImitatedBoard) {
    if (!has_z80_assembler()) GTEST_SKIP() << "binutils-z80 is not installed";
    for (const char* io_board : {"837-13551", "837-13741"}) {
        Machine machine({.io_board = io_board, .grounded = {{1, 0x0010}}});
        EXPECT_EQ(machine.send(0xFF, {0xF0, 0xD9}), Bytes());
        EXPECT_EQ(machine.cabinet.read(2 * 0x91, 1), 0x8Cu);
        EXPECT_EQ(machine.send(0xFF, {0xF1, 1}), (Bytes{1, 1}));
        EXPECT_EQ(machine.cabinet.read(2 * 0x91, 1), 0x8Eu);

        CabinetInputs inputs;
        inputs.system = CabinetInputs::system_test;
        inputs.switches = {0x8040, 0x0100};
        inputs.coins = {false, true};
        machine.cabinet.set_inputs(inputs);
        EXPECT_EQ(machine.send(1, {0x20, 2, 2, 0x21, 2, 0x32, 1, 0xA4}),
                  (Bytes{1, 1, 0x80, 0x80, 0x40, 0x01, 0x10, 1, 0, 0, 0, 1, 1}))
            << io_board;
        EXPECT_EQ(machine.cabinet.outputs()[0], 0xA4);
    }
}

}  // namespace
}  // namespace ivra
