/*
 * Runs the chip on random memory and registers, and on saved states with changed bytes.
 * scatter_words() derives what it writes from a seed, so two of the tests go through many seeds
 * and stop after the first that fails. They check that time passes exactly as asked and that a
 * restored chip goes on like the one that was saved. The last test changes a state byte by byte.
 */
#include "machine/chips/c82/c82.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <span>
#include <utility>
#include <vector>

#include "base/state.h"
#include "machine/chips/c82/bare_board.h"
#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/programs.h"

namespace ivra {
namespace {

constexpr uint32_t program = C82Board::memory_address;

// Fills memory with random words. Some are instructions that jump, trap, use packets or command PPs.
void scatter_words(C82Board& board, uint32_t seed) {
    std::mt19937 random(seed);
    const auto next = [&] { return static_cast<uint32_t>(random()); };
    const auto fill = [&](uint32_t address, uint32_t bytes) {
        for (uint32_t i = 0; i < bytes; i += 4) {
            // Later choices replace earlier ones: 1/8 of the words become packet addresses, 7/32
            // become addresses in the filled part of the board's memory, and the rest is split
            // evenly between register operations and unchanged random words.
            uint32_t word = next();
            if (random() % 2 == 0) word = (word & ~0x00301000u) | 0x00300000;  // an operation on registers
            if (random() % 4 == 0)
                word = (board.memory_address | (next() & 0x1FFC)) | random() % 4;  // an address
            if (random() % 8 == 0) word = 0x01010000 | (next() & 0xFF0);           // a packet entry's address
            board.put(address + i, {word});
        }
    };
    for (const uint32_t block :
         {0x0000u, 0x1000u, 0x8000u, 0x9000u, 0x01000000u, 0x01001000u, 0x01010000u, 0x01810000u})
        fill(block, 0x1000);
    fill(program, 0x2000);
    for (uint32_t& value : board.chip.mp().regs.r)
        value = random() % 2 ? next() : program + (next() & 0x1FFF);
    // Must follow the loop, which fills r0 as well.
    board.chip.mp().regs.r[0] = 0;
    // Lets the board ask for packets, as the tests do with request_xpt(2).
    board.chip.mp().regs.config |= 1 << 27;
    board.chip.mp().jump(program);
    constexpr uint32_t release = 1 << 29;
    for (const unsigned n : {0, 1}) board.chip.pp(n).command(release, board.chip.time());
}

TEST(C82, RunsWhateverAProgramIs) {
    C82Board board;
    for (uint32_t seed = 0; seed < 300 && !HasFailure(); ++seed) {
        board.change_period = seed % 3 ? C82::never : 100;
        board.log.clear();
        board.chip.reset();
        scatter_words(board, seed);
        const uint64_t begin = board.chip.time();
        for (int i = 0; i < 10; ++i) {
            board.chip.request_xpt(2);
            board.chip.begin_frame();
            board.run(1365);
        }
        // Ten runs of 1365 cycles must end exactly on time, whatever the processors are doing.
        EXPECT_EQ(board.chip.time(), begin + 13650);
    }
}

TEST(C82, GoesOnFromAState) {
    C82Board board, other;
    for (uint32_t seed = 0; seed < 100 && !HasFailure(); ++seed) {
        board.chip.reset();
        scatter_words(board, seed);
        board.chip.request_xpt(2);
        board.run(500 + seed);
        // Gives the other chip a past of its own, which the state must replace. This takes at most
        // 396 cycles, fewer than the 500 or more that the first chip has just run, so the restored
        // time isn't earlier than what the other board's advance() has seen.
        other.run(seed * 4);
        std::ranges::copy(board.memory, other.memory.begin());
        other.log = board.log;
        ASSERT_TRUE(restore_state(other.chip, state_of(board.chip)));
        for (C82Board* const each : {&board, &other}) each->run(1000);
        EXPECT_EQ(state_of(other.chip), state_of(board.chip)) << seed;
        EXPECT_EQ(other.memory, board.memory) << seed;
        EXPECT_EQ(other.log, board.log) << seed;
    }
}

// If the chip refuses a damaged state, its own state must not change. If the chip accepts the damaged state,
// it must be able to run with it. All parts of the chip are busy in this test.
TEST(C82, BearsDamagedStates) {
    constexpr uint32_t xpt2_list = 0x010100F4, entry = 0x01010800, last = 1u << 31, is_short = 1 << 20;
    // This board ignores times, whereas C82Board expects them not to go back, which a damaged
    // state might cause.
    C82BareBoard board;
    C82& chip = board.chip;
    c82_programs::keep_all_busy(chip);
    for (const auto& [address, value] : {std::pair{xpt2_list, entry},
                                         {entry + 4, last | is_short | 0x100},
                                         {entry + 8, program + 0x100000},
                                         {entry + 12, program + 0x200000}})
        c82_programs::put(chip, address, value);
    chip.mp().regs.config |= 1 << 27;  // the board may ask for packets
    chip.run_until(200);
    chip.request_xpt(2);
    chip.run_until(216);
    // An event must still be ahead, so that the state is saved in the middle of a transfer.
    ASSERT_NE(chip.tc().next_event(), C82::never);
    const std::vector<uint8_t> sound = state_of(chip);
    // Passes over the chip's RAM at the start of the state, where any byte is valid.
    for (size_t place = chip.ram().size(); place < sound.size(); ++place) {
        for (const uint8_t value : {0, 4, 0xFF}) {
            std::vector<uint8_t> damaged = sound;
            damaged[place] = value;
            // Can differ from `sound`, since the chip goes on from the last damaged state that it
            // accepted.
            const std::vector<uint8_t> before = state_of(chip);
            if (restore_state(chip, damaged))
                chip.run_until(chip.time() + 100);
            else
                ASSERT_EQ(state_of(chip), before) << place;
        }
    }
    EXPECT_FALSE(restore_state(chip, std::span(sound).first(sound.size() - 1)));
}

}  // namespace
}  // namespace ivra
