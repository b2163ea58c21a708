/*
 * Runs whole cabinets and talks to them with JVS packets through the memory they share with the
 * MIE. The I/O board either runs a program that is compiled here with sdcc, or is imitated.
 * Several tests run two machines side by side on the same input, to show that imitation, the
 * skipping of idle loops and a restored state make no difference. The others follow single paths:
 * controls, drive board, wheel force and card reader. Tests that need an assembler or compiler are
 * skipped where it is not installed.
 */
#include "machine/hikaru/cabinet/cabinet.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <map>
#include <random>

#include "base/shell.h"
#include "base/state_file.h"
#include "machine/chips/mie/jvs_terminal.h"
#include "machine/hikaru/cabinet/jvs_packets.h"

namespace ivra::hikaru {
namespace {

// The cabinet works directly in this struct's shared array. So shared has to be declared before
// cabinet, and a Machine must stay where it was built.
struct Machine {
    explicit Machine(CabinetSetup setup = {})
        : cabinet([&] {
              setup.mie_rom = JvsTerminal::rom();
              setup.mie_memory = shared;
              return setup;
          }()) {}

    Bytes send(uint8_t node, const Bytes& data) {
        // The callback gives the cabinet time, one line per call, while the exchange waits. The
        // result is empty where nothing answers, as after a reset or for an unused node.
        return jvs_data(
            JvsTerminal::exchange(shared, jvs_packet(node, data), [&] { cabinet.run(line_cycles); }));
    }

    static constexpr uint32_t line_cycles = 6305;
    std::array<uint8_t, Mie::shared_bytes> shared{};
    Cabinet cabinet;
};

// Compiles the program for an I/O board.
Bytes compile_io_rom(const std::string& board) {
    // The path is quoted for the shell, which joins the endings added below directly to it.
    const std::string source = shell_word(IVRA_SOURCE_DIR "/tests/machine/hikaru/cabinet/io_board");
    const bool small = board == "837-13551";
    const std::string compile =
        small ? "sdastlcs90 -o start.rel " + source +
                    "_start.s && sdcc -mtlcs90 --no-std-crt0 --code-loc 0x140 "
                    "--data-loc 0xff00 -o rom.ihx start.rel " +
                    source + ".c"
              : "sdcc -mz80 --code-loc 0x200 --data-loc 0x8000 -o rom.ihx " + source + ".c";
    const TemporaryFolder folder;
    EXPECT_TRUE(run_in(folder, compile + " && sdobjcopy -I ihex -O binary rom.ihx rom"));
    std::ifstream file(folder / "rom", std::ios::binary);
    Bytes rom{std::istreambuf_iterator(file), {}};
    // After a failed compilation the file is missing, and the ROM is nothing but 0xFF. The check
    // above has then already failed the test.
    rom.resize(small ? 0x4000 : 0x10000, 0xFF);
    return rom;
}

const Bytes& io_rom(const char* board) {
    static std::map<std::string, Bytes> roms;
    // Callers may keep the reference, as a std::map does not move its elements when others are
    // added.
    Bytes& rom = roms[board];
    if (rom.empty()) rom = compile_io_rom(board);
    return rom;
}

bool has_compilers() {
    return has_z80_assembler() && is_installed("sdcc");
}

TEST(Cabinet, ImitationAnswersAsAProgramDoes) {
    if (!has_compilers()) GTEST_SKIP() << "binutils-z80 or sdcc is not installed";
    for (const char* io_board : {"837-13551", "837-13741"}) {
        const Bytes& rom = io_rom(io_board);
        Machine program({.io_board = io_board, .io_rom = rom});
        Machine imitation({.io_board = io_board, .io_rom = rom, .imitate_io_board = true});

        CabinetInputs inputs;
        inputs.system = 0x80;
        inputs.analog = {0x1234, 0x3456, 0x5678, 0x789A, 0x9ABC, 0xBCDE, 0xDEF0, 0xE012};
        const auto both = [&](uint8_t node, const Bytes& data) {
            const Bytes answer = program.send(node, data);
            EXPECT_EQ(answer, imitation.send(node, data)) << io_board << ' ' << int{data[0]};
            EXPECT_EQ(program.cabinet.read(2 * 0x91, 1), imitation.cabinet.read(2 * 0x91, 1));
            EXPECT_EQ(program.cabinet.outputs()[0], imitation.cabinet.outputs()[0]);
            return answer;
        };
        // The first packet resets the boards and the second gives the board address 1. Nothing has
        // address 2, so the third gets no answer.
        both(0xFF, {0xF0, 0xD9});
        both(0xFF, {0xF1, 1});
        EXPECT_EQ(both(2, {0x20, 2, 2}), Bytes());
        for (unsigned bit = 3; bit < 16; ++bit) {  // the switches that both boards have
            // The players' switches run in opposite directions: bit 3 of the first goes with bit
            // 15 of the second, so a mix-up of the two would show.
            inputs.switches = {static_cast<uint16_t>(1 << bit), static_cast<uint16_t>(1 << (18 - bit))};
            inputs.coins = {bit % 5 == 0, bit % 8 == 0};
            for (Machine* machine : {&program, &imitation}) {
                machine->cabinet.set_inputs(inputs);
                for (int line = 0; line < 4 * 528; ++line) machine->cabinet.run(Machine::line_cycles);
            }
            // The output moves from 0x80 at bit 8 down to 0x04 at bit 13. Before and after that
            // the mask leaves 0, as with 0x1000 & 0xFC at bit 3.
            both(1, {0x20, 2, 2, 0x32, 1, static_cast<uint8_t>(0x8000 >> bit & 0xFC)});
        }
        // The answer has a status and a report, two coin counts of 2 bytes, another report and
        // eight analog values of 2 bytes.
        EXPECT_EQ(both(1, {0x21, 2, 0x22, 8}).size(), 2 + 4 + 1 + 16u);
    }
}

TEST(Cabinet, SkippingChangesNothing) {
    if (!has_compilers()) GTEST_SKIP() << "binutils-z80 or sdcc is not installed";
    for (const char* io_board : {"837-13551", "837-13741"}) {
        const Bytes& rom = io_rom(io_board);
        Machine skipping({.io_board = io_board, .io_rom = rom});
        Machine plain({.io_board = io_board, .io_rom = rom, .skips_idle_loops = false});
        std::mt19937 random(1);
        for (int slice = 0; slice < 10'000; ++slice) {
            // Everything random is drawn before the loop over the machines, so both get the same.
            // Joining three numbers with & leaves each switch on in about one case of eight.
            CabinetInputs inputs;
            inputs.switches[0] = static_cast<uint16_t>(random() & random() & random());
            const uint32_t choice = random() % 64;
            const auto cycles = static_cast<uint32_t>(random() % 10'000);
            for (Machine* machine : {&skipping, &plain}) {
                if (choice == 0) machine->cabinet.set_inputs(inputs);
                // A new packet may only go in while byte 0 is 0, which means that the last one has
                // been handled.
                if (choice == 1 && machine->shared[0] == 0) {
                    std::ranges::copy(jvs_packet(slice < 1000 ? 0xFF : 1, {0xF1, 1}),
                                      &machine->shared[0x100]);
                    EXPECT_TRUE(machine->cabinet.write(0x30000, 1, 6));
                }
                machine->cabinet.run(cycles);
            }
            ASSERT_EQ(state_of(skipping.cabinet), state_of(plain.cabinet)) << slice;
            ASSERT_EQ(skipping.shared, plain.shared) << slice;
        }
        // This value appears once a board has its address, so the packets did get through and the
        // two machines were not just idle in the same way.
        EXPECT_EQ(skipping.cabinet.read(2 * 0x91, 1), 0x8Eu);
    }
}

TEST(Cabinet, GoesOnFromItsState) {
    if (!has_compilers()) GTEST_SKIP() << "binutils-z80 or sdcc is not installed";
    for (const char* io_board : {"837-13551", "837-13741"}) {
        const Bytes& rom = io_rom(io_board);
        for (const bool imitated : {false, true}) {
            const CabinetSetup setup = {.io_board = io_board, .io_rom = rom, .imitate_io_board = imitated};
            Machine machine(setup), other(setup);
            // Only this machine gets the address and the coins, so the other can agree with it at
            // the end only through the restored state.
            machine.send(0xFF, {0xF1, 1});
            CabinetInputs inputs;
            inputs.coins = {true, true};
            machine.cabinet.set_inputs(inputs);
            for (Machine* m : {&machine, &other}) m->cabinet.set_inputs({});

            // Saves while the board handles a packet and a coin.
            std::ranges::copy(jvs_packet(1, {0x20, 2, 2, 0x21, 2}), &machine.shared[0x100]);
            machine.shared[0] = 9;
            for (int line = 0; line < 20; ++line) machine.cabinet.run(Machine::line_cycles);
            const Bytes state = state_of(machine.cabinet);
            EXPECT_EQ(state.size(), 43'616u);
            // The shared memory is not part of the cabinet's state, so it is copied separately.
            other.shared = machine.shared;
            for (const size_t clock_or_kind : {11, 24}) {
                Bytes refused = state;
                refused[clock_or_kind] ^= 0x40;
                EXPECT_FALSE(restore_state(other.cabinet, refused)) << clock_or_kind;
            }
            // The state contains the time at which the coin switch opens again. If the cabinet's clock is set
            // to 0, this time is much too far in the future.
            Bytes stuck = state;
            std::fill_n(stuck.begin(), 8, 0);
            ASSERT_TRUE(restore_state(other.cabinet, stuck));
            // Loading succeeds even so. Only has_possible_times() reports the problem, and only
            // where the board runs its program.
            EXPECT_EQ(other.cabinet.has_possible_times(), imitated);
            ASSERT_TRUE(restore_state(other.cabinet, state));
            EXPECT_TRUE(other.cabinet.has_possible_times());
            for (Machine* m : {&machine, &other})
                for (int line = 0; line < 1000; ++line) m->cabinet.run(Machine::line_cycles);
            EXPECT_EQ(machine.shared[0], 0);
            EXPECT_EQ(other.shared, machine.shared);
            EXPECT_EQ(state_of(other.cabinet), state_of(machine.cabinet));
        }
    }
}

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
        // The answer holds a status, a report, the system byte, 0x8040 for the first player,
        // 0x0110 for the second, a report, the coin counts 0 and 1, and the report for the output.
        // 0x0110 joins the pressed 0x0100 with the grounded 0x0010.
        EXPECT_EQ(machine.send(1, {0x20, 2, 2, 0x21, 2, 0x32, 1, 0xA4}),
                  (Bytes{1, 1, 0x80, 0x80, 0x40, 0x01, 0x10, 1, 0, 0, 0, 1, 1}))
            << io_board;
        EXPECT_EQ(machine.cabinet.outputs()[0], 0xA4);
    }
}

TEST(Cabinet, DriveBoardHearsTheOutputsAndIsSeenInTheSwitches) {
    if (!has_z80_assembler()) GTEST_SKIP() << "binutils-z80 is not installed";
    // The program copies the command from port 28h to ports 29h and 25h in an endless loop, and
    // writes 100 to port 2Ah when port 24h is not 0.
    Bytes rom = {0x3E, 0xFE, 0xD3, 0x2E,  // ld a,0FEh; out (2Eh),a
                 0xDB, 0x28, 0xD3, 0x29,  // echo: in a,(28h); out (29h),a
                 0xD3, 0x25, 0xDB, 0x24,  // out (25h),a; in a,(24h)
                 0xB7, 0x28, 0xF5,        // or a; jr z,echo
                 0x3E, 0x64, 0xD3, 0x2A,  // ld a,100; out (2Ah),a
                 0x18, 0xEF};             // jr echo
    rom.resize(Drive838_13366::rom_bytes);
    const uint8_t wheel = 5;
    Machine machine(
        {.io_board = "837-13741", .drive_board = {.first_output = 2, .wheel = wheel, .rom = rom}});
    CabinetInputs inputs;
    inputs.switches = {0x8050, 0x0130};  // the drive board's status replaces bits 4 to 7
    inputs.analog[wheel] = 0x7FFF;
    machine.cabinet.set_inputs(inputs);
    machine.send(0xFF, {0xF1, 1});
    // The command comes from outputs 2 to 9, with output 2 as the highest bit, so it is 0xA4. The
    // program returns it as its status. The upper half appears in the first player's switches as
    // 0xA0, and the lower half in the second player's as 0x40.
    machine.send(1, {0x32, 2, 0x52, 0x00});  // outputs 2, 4 and 7
    EXPECT_EQ(machine.send(1, {0x20, 2, 2}), Bytes({1, 1, 0, 0x80, 0xA0, 0x01, 0x40}));
    EXPECT_EQ(machine.cabinet.wheel_force(), 0);
    inputs.analog[wheel] = 0x8000;
    machine.cabinet.set_inputs(inputs);
    machine.cabinet.run(Machine::line_cycles);
    EXPECT_EQ(machine.cabinet.wheel_force(), 28);
    EXPECT_EQ(machine.cabinet.commanded_force(), 0);

    Machine none;
    EXPECT_EQ(none.cabinet.wheel_force(), std::nullopt);
    EXPECT_EQ(none.cabinet.commanded_force(), std::nullopt);
}

TEST(Cabinet, WheelFollowsTheGamesCommandWithoutTheDriveBoardsProgram) {
    // The lower six bits count down from full force: 0x80 gives 63 - 0 and 0xBF gives 63 - 63. Bit
    // 6 turns the sign, and without bit 7 there is no force.
    const struct {
        uint8_t command;
        int force;
    } cases[] = {{0x80, 63}, {0xBF, 0}, {0xC0, -63}, {0xFF, 0}, {0x7F, 0}, {0, 0}};
    for (const auto& [command, force] : cases) EXPECT_EQ(force_of_command(command), force) << int{command};

    // Without a ROM for the drive board, the command itself sets the force.
    Machine machine({.io_board = "837-13741", .drive_board = {.first_output = 2}});
    machine.send(0xFF, {0xF1, 1});
    machine.send(1, {0x32, 2, 0x40, 0x80});  // outputs 2 and 9 are on, so the command is 0x81
    EXPECT_EQ(machine.cabinet.wheel_force(), 62);
    EXPECT_EQ(machine.cabinet.commanded_force(), 62);
}

TEST(Cabinet, StatesMayLackADriveBoard) {
    const Bytes rom(Drive838_13366::rom_bytes);  // nothing but NOPs
    const CabinetSetup with_board = {.drive_board = {.first_output = 1, .rom = rom}};
    for (const bool saved : {true, false}) {
        for (const bool loaded : {true, false}) {
            Machine from(saved ? with_board : CabinetSetup()), to(loaded ? with_board : CabinetSetup());
            from.cabinet.run(1000);
            to.cabinet.run(5000);
            // Comes after the drive board in the state, so it is restored correctly only if
            // exactly the board's part is read or passed over.
            uint16_t next_item = 0x1234;
            StateFile state;
            const auto list = [&](Cabinet& cabinet) {
                return cabinet.list_drive_board(state) && state.part(next_item);
            };
            ASSERT_TRUE(list(from.cabinet));
            next_item = 0;
            testing::internal::CaptureStdout();
            EXPECT_TRUE(state.restore([&] { return list(to.cabinet); }));
            EXPECT_EQ(testing::internal::GetCapturedStdout(),
                      loaded && !saved ? "load state: no drive board in it: the board starts again\n" : "");
            EXPECT_EQ(next_item, 0x1234);
        }
    }
}

TEST(Cabinet, MieReachesTheCardReader) {
    Machine machine({.card_reader = {.is_there = true}});
    const auto transfer = [&](uint8_t control, uint8_t data) {
        machine.cabinet.write(2 * 0x0A, 1, data);
        machine.cabinet.write(2 * 0x09, 1, control);
        machine.cabinet.run(Machine::line_cycles * 2);
        return machine.cabinet.read(2 * 0x0C, 1).value_or(0);
    };
    transfer(0x01, 0x05);  // ENQ
    // 0x80 asks whether a byte is waiting and 0x81 fetches it, until an answer of 0 ends the
    // reply.
    Bytes reply;
    while (transfer(0x80, 0x80) != 0) reply.push_back(static_cast<uint8_t>(transfer(0x81, 0x81)));
    // The last byte is the XOR of all those after the first: 0x06 ^ 0x10 ^ 0x60 ^ 0x30 ^ 0x30 ^
    // 0x03 = 0x75.
    EXPECT_EQ(reply, (Bytes{0x02, 0x06, 0x10, 0x60, 0x30, 0x30, 0x03, 0x75}));

    Machine without;
    const Bytes state = state_of(machine.cabinet);
    // States without a card reader have the same size, so the refusal below cannot come from the
    // length.
    EXPECT_EQ(state.size(), 43'616u);
    EXPECT_FALSE(restore_state(without.cabinet, state));
}

}  // namespace
}  // namespace ivra::hikaru
