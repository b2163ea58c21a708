#include "machine/chips/c82/c82.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "base/state.h"
#include "machine/chips/c82/c82_board.h"

namespace ivra {
namespace {

constexpr uint32_t program = C82Board::memory_address;

// Programs of any words: mostly instructions, which jump, trap, ask for packets and command the PPs.
void scatter_words(C82Board& board, uint32_t seed) {
    std::mt19937 random(seed);
    const auto next = [&] { return static_cast<uint32_t>(random()); };
    const auto fill = [&](uint32_t address, uint32_t bytes) {
        for (uint32_t i = 0; i < bytes; i += 4) {
            uint32_t word = next();
            if (random() % 2 == 0) word = (word & ~0x00301000u) | 0x00300000;  // operations on registers
            if (random() % 4 == 0)
                word = (board.memory_address | (next() & 0x1FFC)) | random() % 4;  // addresses
            if (random() % 8 == 0) word = 0x01010000 | (next() & 0xFF0);           // lists
            board.put(address + i, {word});
        }
    };
    for (const uint32_t block :
         {0x0000u, 0x1000u, 0x8000u, 0x9000u, 0x01000000u, 0x01001000u, 0x01010000u, 0x01810000u})
        fill(block, 0x1000);
    fill(program, 0x2000);
    for (uint32_t& value : board.chip.mp().regs.r)
        value = random() % 2 ? next() : program + (next() & 0x1FFF);
    board.chip.mp().regs.r[0] = 0;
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

// Whatever a state holds, it is refused without a change, or the chip runs on.
TEST(C82, BearsDamagedStates) {
    std::mt19937 random(82);
    C82Board board;
    scatter_words(board, 1);
    board.chip.tc().request(C82::Tc::for_mp, 0);
    board.run(100);
    const std::vector<uint8_t> sound = state_of(board.chip);
    for (int i = 0; i < 60; ++i) {
        std::vector<uint8_t> damaged = sound;
        for (int bytes = 0; bytes < 40; ++bytes)
            damaged[0x8000 + random() % (damaged.size() - 0x8000)] = static_cast<uint8_t>(random());
        if (i % 10 == 0) damaged.resize(random() % damaged.size());
        C82Board other;
        const std::vector<uint8_t> before = state_of(other.chip);
        if (restore_state(other.chip, damaged))
            other.run(2000);
        else
            EXPECT_EQ(state_of(other.chip), before);
    }
}

}  // namespace
}  // namespace ivra
