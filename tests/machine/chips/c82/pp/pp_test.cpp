/*
 * Tests a whole PP on a board: its pipeline, interrupts, commands, packet requests and saved
 * states. Most tests assemble a short program into the board's memory, start the processor there,
 * run some cycles and look at registers, memory and pending interrupts. Two of them also copy the
 * state to a second chip in the middle of a run and require the same results from it. Board memory
 * isn't part of the chip's state, so it has to be copied separately.
 */
#include "machine/chips/c82/pp/pp.h"

#include <gtest/gtest.h>

#include <random>

#include "base/state.h"
#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/pp/assembler.h"

namespace ivra {
namespace {

using Program = std::initializer_list<const char*>;

constexpr uint32_t program = C82Board::memory_address, handler = program + 0x8000;
// The vector of interrupt n is at vectors + 4 * n.
constexpr uint32_t parameters = 0x01000000, vectors = parameters + 0x180;
// The lowest bit selects the first PP, and the high bits say what to do. Commands can be combined
// with |.
constexpr uint32_t reset_pp0 = 0x80000001, release_pp0 = 0x20000001, halt_pp0 = 0x40000001;
constexpr uint32_t interrupts_enabled = 2;  // a bit of pc

class ParallelProcessor : public testing::Test {
protected:
    // The board must come first, because the two references below are bound to parts of it.
    C82Board board;
    C82::Pp& pp = board.chip.pp(0);
    C82PpRegisters& regs = pp.regs;
    uint32_t& d(unsigned number) { return regs.r[c82_pp::d0 + number]; }

    static void assemble(C82Board& to, uint32_t address, Program lines) {
        c82_programs::assemble_pp(to.chip, address, lines);
    }
    void start(Program lines) {
        assemble(board, program, lines);
        pp.start(program);
    }
    // Installs a handler that counts interrupts in d7. An interrupt saves the addresses of the three
    // instructions that would have run next. The handler ends by jumping to each of these addresses.
    void handle(unsigned number) {
        board.put(vectors + 4 * number, {handler});
        // The handler writes 0x4000, which is 1 << 14, to intflg, so it suits interrupt 14 and no
        // other.
        assemble(board, handler,
                 {"add d7, d7, 1", "set intflg, 0x4000", "nop || ld.w sr, [a14] + 4",
                  "nop || ld.w ipa, [a14] + 7", "nop || ld.w ipa, [a14] + 7", "nop || ld.w ipa, [a14] + 7"});
        regs.inten = 1u << number;
        // The interrupt saves its addresses on this stack, so sp must point to memory that can be
        // written.
        regs.r[c82_pp::sp] = 0x800;
    }
};

// Interrupts a program after 1 cycle, after 2 cycles and so on. The result must always be the same, even if
// the interrupt comes at the end of a loop or after a jump. 7 cycles after the interrupt, the state is copied
// to a second chip, which must also get this result.
TEST_F(ParallelProcessor, GoesOnAfterAnInterrupt) {
    handle(14);
    // The loop covers the four instructions from 0x40000020 to le0, and a count of 4 means five
    // passes. The jump to 0x40000060 lets the next two instructions run and skips the one that
    // adds 1000. At the end, a jump to itself keeps the processor busy.
    const Program sum = {
        "set le0, 0x40000038",
        "set lrs0, 4",
        "set d1, 0",
        "set d2, 1",
        "add d2, d2, d2",
        "sub d3, d3, d3 || if z:r",
        "add d1, d1, d2",
        "add d1, d1, 1",
        "jump 0x40000060",
        "add d1, d1, 5",
        "add d1, d1, 7",
        "add d1, d1, 1000",
        "add d4, d1, 0",
        "jump 0x40000068",
        "nop",
        "nop",
    };
    // The program needs about 30 cycles, so the later interrupts arrive in the jump at its end.
    for (unsigned cycles = 1; cycles < 50; ++cycles) {
        start(sum);
        regs.pc |= interrupts_enabled;
        // The handler of the previous pass has counted in d7.
        d(7) = 0;
        board.run(cycles);
        pp.interrupt(14);
        board.run(7);
        C82Board other;
        other.memory = board.memory;
        ASSERT_TRUE(restore_state(other.chip, state_of(board.chip)));
        for (C82Board* const each : {&board, &other}) {
            each->run(100);
            C82PpRegisters& end = each->chip.pp(0).regs;
            // d2 doubles from 1, so five passes add 2 + 4 + 8 + 16 + 32 = 62 and five times 1. The
            // two instructions after the jump add 5 and 7, which gives 79. A repeated or lost
            // instruction would change this sum.
            EXPECT_EQ(end.r[c82_pp::d0 + 4], 79u) << cycles;
            EXPECT_EQ(end.r[c82_pp::d0 + 7], 1u) << cycles;
            // The handler must have taken everything off the stack that the interrupt put there.
            EXPECT_EQ(end.r[c82_pp::sp], 0x800u) << cycles;
        }
    }
}

TEST_F(ParallelProcessor, TakesTheLowestInterruptFirst) {
    // Each interrupt gets an address of its own, 8 bytes apart, so pc tells which one was taken.
    for (uint32_t n = 1; n < 32; ++n) board.put(vectors + 4 * n, {handler + 8 * n});
    for (uint32_t first = 1; first < 32; ++first) {
        for (uint32_t second = first + 1; second < 32; ++second) {
            start({"nop"});
            regs.pc |= interrupts_enabled;
            regs.r[c82_pp::sp] = 0x800;
            // All interrupts are pending, but just two are enabled, so this also shows that the
            // others are ignored.
            regs.intflg = ~0u;
            regs.inten = 1u << first | 1u << second;
            board.run(5);
            // For 3 and 9, pc must be handler + 24. The comparison is exact, so the bit that
            // enables interrupts must be clear as well.
            EXPECT_EQ(regs.pc, handler + 8 * first) << "and not " << second;
        }
    }
}

TEST_F(ParallelProcessor, StartsAtItsVectorAfterAReset) {
    // After a reset, the processor starts at the address in vector 14, here the same loop as
    // before.
    board.put(vectors + 4 * 14, {program});
    start({"add d1, d1, 1", "jump 0x40000000", "nop", "nop"});
    board.run(30);
    pp.command(reset_pp0, board.chip.time());
    const uint32_t before = d(1);
    board.run(100);
    // The processor must stay halted after the reset, so d1 can't grow in these 100 cycles.
    EXPECT_EQ(d(1), before);
    // Bit 16 of the errors says that the first PP is halted.
    EXPECT_EQ(pp.errors(board.chip.time()), 1u << 16);
    // A reset takes 4 cycles, even if the processor doesn't run in the meantime.
    pp.command(reset_pp0, board.chip.time());
    EXPECT_EQ(pp.errors(board.chip.time() + 3), 0u);
    EXPECT_EQ(pp.errors(board.chip.time() + 4), 1u << 16);
    // A release counts from the given time: the halt is gone at once, and the program then runs
    // from its vector.
    pp.command(release_pp0, board.chip.time() + 5);
    EXPECT_EQ(pp.errors(board.chip.time() + 5), 0u);
    board.run(40);
    EXPECT_GT(d(1), before);
    EXPECT_EQ(regs.r[c82_pp::sp], parameters + 0xFF0);
    // The loop has four instructions at offsets 0, 8, 0x10 and 0x18. The mask removes the bits in
    // which they differ, since the reset may come at any of them.
    EXPECT_EQ(board.word(parameters + 0xFF8) & ~0x18u, program);  // where the reset stopped the program
    pp.command(halt_pp0, board.chip.time());
    EXPECT_EQ(pp.errors(board.chip.time()), 1u << 16);
}

TEST_F(ParallelProcessor, IsReleasedOnlyWhereItIsHalted) {
    start({"add d1, d1, 1", "jump 0x40000000", "nop", "nop"});
    const uint64_t now = pp.time();
    // A release of a running processor must do nothing, so its time may not jump ahead to now +
    // 10.
    pp.command(release_pp0, now + 10);
    EXPECT_EQ(pp.time(), now) << "it loses no time";
    pp.command(reset_pp0, now);
    // A halt alone would set bit 16 at once. With a reset on its way, neither the halt nor the
    // release may take its place, so there is no error yet.
    pp.command(release_pp0 | halt_pp0, now);
    EXPECT_EQ(pp.errors(now), 0u) << "a reset still comes";
}

TEST_F(ParallelProcessor, WorksForTheMasterProcessor) {
    board.put(vectors + 4 * 14, {handler});
    // The handler stores 77 before it sends the message, so the number is there when the master
    // processor sees the interrupt. Its last jump leads to itself, at handler + 0x20.
    assemble(board, handler,
             {"set d1, 0x2100", "set d2, 77", "nop || st.w d2, [dba + 0x40]", "nop || mv a15, d1",
              "jump 0x40008020", "nop", "nop"});
    // The master processor resets the PP and waits for bit 16 of pperror before it releases it.
    // Then it waits for bit 16 of intpen, the message from the handler, and reads the number. Each
    // "or r0, 0, r0" fills the place after a branch.
    board.start(program, {"cmnd 0x80000001", "rdcr r1, pperror", "bbz 16, r1, 0x40000008", "or r0, 0, r0",
                          "cmnd 0x20000001", "rdcr r1, intpen", "bbz 16, r1, 0x4000001c", "or r0, 0, r0",
                          "ld.w r2, [r0 + 0x40]"});
    board.run(200);
    EXPECT_EQ(board.chip.mp().regs.r[2], 77u);
}

TEST_F(ParallelProcessor, CommandsOthers) {
    struct Case {
        uint32_t command;
        bool halts;
        uint32_t mp, pp0, pp1;  // the interrupts that each processor gets
    };
    // Bits 0, 1 and 8 choose the first PP, the second PP and the master processor. 0x2000 sends
    // them a message; 0x103 names all three but asks for nothing. With 0x40000000, the sender
    // halts only if bit 0 selects it too, so 0x40002102 doesn't stop it.
    for (const Case& c : {
             Case{0x00002101, false, 1 << 16, 1 << 24, 0},
             {0x00002002, false, 0, 0, 1 << 24},
             {0x00000103, false, 0, 0, 0},
             {0x40002101, true, 1 << 16, 1 << 24, 0},
             {0x40002102, false, 1 << 16, 0, 1 << 24},
         }) {
        // A new board for each case keeps the interrupts of earlier cases out of the results.
        C82Board own;
        assemble(own, program, {"nop || mv a15, d1", "nop", "add d2, d2, 1", "nop", "nop"});
        own.chip.pp(0).start(program);
        own.chip.pp(0).regs.r[c82_pp::d0 + 1] = c.command;
        // In five cycles the processor gets as far as the add, two instructions after the command.
        // If the command halts it, d2 stays 0.
        own.chip.pp(0).run_until(5);
        EXPECT_EQ(own.chip.pp(0).errors(5) >> 16 != 0, c.halts) << std::hex << c.command;
        EXPECT_EQ(own.chip.pp(0).regs.r[c82_pp::d0 + 2], c.halts ? 0u : 1u) << std::hex << c.command;
        EXPECT_EQ(own.chip.mp().regs.intpen, c.mp) << std::hex << c.command;
        EXPECT_EQ(own.chip.pp(0).regs.intflg, c.pp0) << std::hex << c.command;
        EXPECT_EQ(own.chip.pp(1).regs.intflg, c.pp1) << std::hex << c.command;
    }
}

TEST_F(ParallelProcessor, AsksForPackets) {
    constexpr uint32_t list = parameters + 0xFC, entry = 0x2000, last = 1u << 31, is_short = 1 << 20;
    // The pointer in `list` leads to this table, which asks for 4 bytes to be copied from program
    // + 0x100 to 0x100.
    board.put(list, {0x01010800});
    board.put(0x01010800, {entry, last | is_short | 4, program + 0x100, 0x100});
    board.put(program + 0x100, {0x12345678});
    start({"set comm, 0x10000000", "nop || mv d1, comm", "nop || mv d2, comm", "nop", "nop",
           "set comm, 0x10000000", "nop", "nop", "nop", "nop"});
    regs.r[c82_pp::sp] = 0x800;
    pp.run_until(10);
    EXPECT_EQ(d(1), 0x100u);
    // Bit 29 of comm is still clear in the instruction right after the request and set in the one
    // after that.
    EXPECT_EQ(d(2), 0x20000100u);
    EXPECT_EQ(regs.intflg, 1u << 17);  // the second request is refused, since only one can be queued
    // The first ten instructions end at 80, or 0x50. The loop placed there gives the processor
    // something to run while the transfer goes on.
    assemble(board, program + 80, {"jump 0x40000050", "nop", "nop"});
    board.run(200);
    // Bit 19 joins the earlier flag when the transfer is done.
    EXPECT_EQ(regs.intflg, 1u << 17 | 1u << 19);
    EXPECT_EQ(board.word(0x100), 0x12345678u);
}

TEST_F(ParallelProcessor, StopsWhereThereIsNoProgram) {
    start({"jump 0x00010000", "nop", "nop"});
    board.run(20);
    // The processor reports the address it couldn't fetch from, and interrupts the master
    // processor with number 14.
    EXPECT_EQ(board.word(parameters + 0xF8), 0x00010000u);
    EXPECT_EQ(board.chip.mp().regs.intpen, 1u << 14);
    // This is a wait and not a halt: bit 16 stays clear, and the processor's time keeps up with
    // the board.
    EXPECT_EQ(pp.errors(board.chip.time()), 0u);
    EXPECT_EQ(pp.time(), board.chip.time());
}

// The processor keeps decoded instructions in a table. Here, the pipeline contains three instructions that
// share an index of this table. Each pass of the loop below replaces all three by other instructions.
TEST_F(ParallelProcessor, KnowsInstructionsByTheirWords) {
    constexpr uint32_t distance = 0x8000;
    // Three jumps in a row, each with a target read from the next word at a8. As a jump takes
    // effect two instructions later, one instruction runs at each of the first two targets, and
    // the program goes on behind the third.
    start({"nop || ld.w ipa, [a8] + 4", "nop || ld.w ipa, [a8] + 4", "nop || ld.w ipa, [a8] + 4"});
    for (uint32_t i = 0; i < 3; ++i) board.put(0x100 + 4 * i, {program + 0x100 + i * distance});
    for (uint32_t round = 1; round < 5; ++round) {
        for (uint32_t i = 0; i < 3; ++i) {
            // d4 is 0, so in each round the three registers must receive the number of the round.
            // An old decoded instruction would give an earlier number.
            const std::string text = "add d" + std::to_string(i) + ", d4, " + std::to_string(round);
            store_be<uint64_t>(board.at(program + 0x100 + i * distance), C82PpAssembler::assemble(text));
        }
        assemble(board, program + 0x108 + 2 * distance, {"nop", "nop", "nop"});
        pp.start(program);
        // The loads have moved a8 forward, so it must point to the first target again.
        regs.r[8] = 0x100;
        pp.run_until(pp.time() + 38);
        for (unsigned i = 0; i < 3; ++i) EXPECT_EQ(d(i), round);
    }
}

// Usually returns a legal instruction whose results go to index or data registers. Sometimes returns any
// random word.
uint64_t random_instruction(std::mt19937_64& random) {
    const auto is_data = [](uint8_t code) { return code >= c82_pp::x0 && code < c82_pp::general_count; };
    // Accepts a transfer that is absent, or one that uses an index or data register and has a
    // place below 2 or an offset below 256.
    const auto is_near = [&](const C82PpWord::Transfer& t) {
        return !t.is_there() || (is_data(t.data) && (t.place < 2 || t.offset < 256));
    };
    for (;;) {
        // Sets bit 63 or bit 62 and leaves the other bits random.
        const uint64_t word = random() | uint64_t{1} << 63 >> random() % 2;
        const C82PpInstruction i = c82_pp_decode(word);
        const bool is_harmless = i.is_legal && is_data(i.parts.destination) &&
                                 (!i.moves || is_data(i.parts.move.to)) && is_near(i.parts.upper) &&
                                 is_near(i.parts.lower);
        // One in 64 of the words that fail the check is returned anyway, so illegal instructions
        // and unexpected jumps occur too. The others are drawn again.
        if (is_harmless || random() % 64 == 0) return word;
    }
}

// Copies the state to a second chip while random programs run. Both chips must then do the same.
TEST(ParallelProcessors, RunWhateverAProgramIs) {
    constexpr uint32_t data = program + 0x20000, size = 0x2000;
    for (uint32_t seed = 0; seed < 40; ++seed) {
        std::mt19937_64 random(seed);
        const auto any = [&] { return static_cast<uint32_t>(random()); };
        C82Board board, other;
        for (uint32_t at = 0; at < size; at += 8)
            store_be<uint64_t>(board.at(program + at), random_instruction(random));
        const auto start = [&](C82::Pp& pp) {
            for (uint8_t code = 0; code < c82_pp::general_count; ++code) {
                // Most address registers point into the data area and about one in 16 to 0x800,
                // each plus up to 0x7FF. Index registers stay below 64, and data registers get
                // numbers of many sizes.
                const uint32_t value = code < c82_pp::x0   ? (any() % 16 != 0 ? data : 0x800) + any() % 0x800
                                       : code < c82_pp::d0 ? any() % 64
                                                           : any() >> any() % 32;
                pp.write(c82_pp::place_to_write(code), value);
            }
            pp.regs.inten = any();
            pp.start(program + any() % size);
        };
        for (int round = 0; round < 20; ++round) {
            for (const unsigned n : {0, 1}) {
                C82::Pp& pp = board.chip.pp(n);
                // Starts a processor again if it is halted or has left the program. The
                // subtraction is unsigned, so a pc below the program becomes a huge number and
                // counts as outside.
                if (pp.errors(board.chip.time()) != 0 || pp.regs.pc - program > size) start(pp);
            }
            // A random number of cycles, from 0 to 49, lets the copy fall at different points of
            // the pipeline.
            board.run(any() % 50);
            other.memory = board.memory;
            other.log = board.log;
            ASSERT_TRUE(restore_state(other.chip, state_of(board.chip)));
            for (C82Board* const each : {&board, &other}) each->run(50);
            // The whole states are compared after 50 more cycles, so anything that was not saved
            // shows once it has an effect.
            EXPECT_EQ(state_of(other.chip), state_of(board.chip)) << seed;
            EXPECT_EQ(other.memory, board.memory) << seed;
            EXPECT_EQ(other.log, board.log) << seed;
            // EXPECT_EQ doesn't end the test, so this return keeps one difference from being
            // reported again in later rounds and seeds.
            if (testing::Test::HasFailure()) return;
        }
    }
}

}  // namespace
}  // namespace ivra
