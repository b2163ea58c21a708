#include "machine/chips/c82/waiting.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <tuple>

#include "base/state.h"
#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/programs.h"

namespace ivra {
namespace {

using namespace c82_programs;

constexpr uint32_t device = 0xA0000000, flags = 0x8000, far_flags = memory_address + 0x80000;

// Two numbers that can be written, and two that change by themselves. It counts what it is asked.
class Board : public C82Bus {
public:
    std::vector<uint8_t> memory = std::vector<uint8_t>(1 << 20);
    std::array<uint8_t, 2> written{};
    uint64_t change_period = C82::never;
    std::map<std::tuple<uint32_t, uint64_t>, uint64_t> answers;  // how often each was given
    uint64_t last_write = 0;
    C82 chip{*this};

    explicit Board(bool waits) {
        chip.map_ram(memory_address, memory);
        chip.set_shortcuts({waits, false, false});
    }

private:
    uint64_t advance(uint64_t time) override {
        EXPECT_GE(time, time_);
        time_ = time;
        return change_period == C82::never ? C82::never : time - time % change_period + change_period;
    }
    uint64_t answer(uint32_t address) const {
        const uint32_t number = address / 2 % 4;
        return number < 2 ? written[number] : time_ / change_period % (number == 2 ? 2 : 3);
    }
    uint64_t read(uint32_t address, unsigned, uint64_t time) override {
        EXPECT_GE(time, time_);
        ++answers[{address, answer(address)}];
        return answer(address);
    }
    uint64_t read_again(uint32_t address, unsigned, uint64_t, uint64_t times) override {
        if (times != 0) answers[{address, answer(address)}] += times;
        return answer(address);
    }
    void write(uint32_t address, unsigned, uint64_t value, uint64_t time) override {
        written[address / 2 % 2] = value & 3;
        last_write = time;
    }
    void peripheral_read(uint32_t address, uint64_t) override { written[0] = address / 8 & 3; }
    void peripheral_write(uint32_t, uint8_t, uint64_t) override {}
    void xpt_begun(unsigned, uint64_t time) override { last_write = time; }

    uint64_t time_ = 0;
};

// Small programs that look at flags until one of them says that they shall do something: mostly to change
// flags, send a message or a packet, or change a program.
class Programs {
public:
    explicit Programs(uint32_t seed) : random_(seed) {}

    uint32_t number(uint32_t below) { return static_cast<uint32_t>(random_() % below); }

    void put(C82& chip) {
        put_mp(chip);
        for (const unsigned n : {0, 1}) put_pp(chip, n);
    }

private:
    template <size_t size>
    std::string one_of(const char* const (&texts)[size]) {
        return texts[number(size)];
    }

    // r20 and r21 have the addresses of flags, r22 that of the device.
    void put_mp(C82& chip) {
        static constexpr const char* looks[] = {
            "ld.w r2, [r20 + 0]",    "ld.w r3, [r20 + 4]",  "ldu.h r2, [r21 + 2]", "ldu.b r2, [r20 + 7]",
            "ldu.h r3, [r22 + 0]",   "ldu.h r2, [r22 + 4]", "ldu.h r2, [r22 + 6]", "rdcr r2, intpen",
            "rdcr r3, pktreq",       "or r2, r3, r2",       "and r2, 3, r2",       "addu r4, 1, r4",
            "or r5, 0x12345678, r0", "ld.d r6, [r20 + 8]",  "rdcr r2, tcount",
        };
        static constexpr const char* acts[] = {
            "st.w r0, [r20 + 0]",  "st.w r4, [r20 + 4]",  "st.h r4, [r21 + 2]", "st.h r4, [r22 + 0]",
            "addu r4, 1, r4",      "swcr r0, intpen, r2", "cmnd 0x00002003",    "cmnd 0x00004001",
            "cmnd 0x60000002",     "cmnd 0x20000003",     "or r8, 1, r0",       "swcr r0, pktreq, r8",
            "swcr r0, tscale, r9", "or r2, 3, r0",        "or r9, 700, r0",     "st.w r4, [r20 + 12]",
        };
        const uint32_t start = memory_address;
        uint32_t at = start;
        const auto assemble = [&](const std::string& text) { at = assemble_mp(chip, at, {{text}}); };
        for (uint32_t i = 2 + number(5); i > 0; --i) assemble(one_of(looks));
        const std::string conditions[] = {"bcnd.a eq0.w, r2, ", "bcnd.a ne0.w, r3, ", "bbz.a 11, r2, "};
        assemble(conditions[number(3)] + hex(start));
        for (uint32_t i = 1 + number(6); i > 0; --i) assemble(one_of(acts));
        assemble("bsr.a r0, " + hex(start));
        chip.mp().jump(start);
        chip.mp().regs.r[20] = flags;
        chip.mp().regs.r[21] = far_flags;
        chip.mp().regs.r[22] = device;
        chip.mp().regs.config |= 1 << 27;
    }

    // a1 and a9 have the addresses of flags, a2 that of the device.
    void put_pp(C82& chip, unsigned n) {
        static constexpr const char* looks[] = {
            "nop || ld.w d1, [a1 + 0]",
            "nop || ld.w d2, [a1 + 4]",
            "nop || ld.h d1, [a9 + 2]",
            "nop || ld.h d2, [a2 + 0]",
            "nop || ld.h d1, [a2 + 4]",
            "nop || ld.h d1, [a2 + 6]",
            "bool7.88 d1, comm, 29",
            "add d3, d1, d2",
            "and d1, d1, 3",
            "nop || ld.w d1, [a1 + 4] || ld.b d2, [a9 + 3]",
            "add d4, d4, 1",
            "sub d3, d1, d2",
            "set d5, 5",
            "nop",
        };
        static constexpr const char* acts[] = {
            "nop || st.w d3, [a1 + 0]",
            "nop || st.w d4, [a1 + 4]",
            "nop || st.h d4, [a9 + 2]",
            "nop || st.h d4, [a2 + 2]",
            "add d4, d4, 1",
            "nop || st.w d4, [a1 + 12]",
            "set d2, 0",
            "nop || st.b d5, [a9 + 3]",
        };
        const uint32_t start = memory_address + 0x1000 + n * 0x1000;
        std::vector<std::string> program;
        for (uint32_t i = 2 + number(6); i > 0; --i) program.push_back(one_of(looks));
        program.push_back("jump " + hex(start) + (number(2) ? " || if z" : " || if nz"));
        for (const unsigned slot : {0, 1}) program.push_back(slot == number(4) ? one_of(looks) : "nop");
        for (uint32_t i = 1 + number(4); i > 0; --i) program.push_back(one_of(acts));
        for (const std::string& text : {"jump " + hex(start), std::string("nop"), std::string("nop")})
            program.push_back(text);
        assemble_pp(chip, start, program);
        C82::Pp& pp = chip.pp(n);
        pp.start(start);
        pp.regs.r[1] = flags;
        pp.regs.r[9] = far_flags;
        pp.regs.r[2] = device;
    }

    std::mt19937 random_;
};

// What happens from outside between two runs.
void disturb(Board& board, uint32_t what, uint32_t value) {
    const uint32_t place = value / 4 % 4 * 4;
    switch (what) {
        case 0: return put(board.chip, flags + place, value & 3);
        case 1: return put(board.chip, far_flags + place, value & 3);
        case 2: board.written[value / 4 % 2] = value & 3; return;
        case 3: return board.chip.begin_frame();
        case 4: return board.chip.request_xpt(2);
        case 5: return board.chip.pp(value % 2).interrupt(20);
        case 6: board.chip.mp().regs.r[4] = value; return;
        case 7: return put(board.chip, 0x01010000 + value % 0x1000 / 4 * 4, value);
    }
}

TEST(C82Waiting, ChangesNothing) {
    std::array<unsigned, 3> waited{};
    for (uint32_t seed = 0; seed < 150 && !HasFailure(); ++seed) {
        Board plain(false), waiting(true);
        for (Board* const board : {&plain, &waiting}) {
            Programs programs(seed);
            board->change_period = seed % 2 ? 300 + seed : C82::never;
            programs.put(board->chip);
        }
        std::mt19937 random(seed);
        for (int point = 0; point < 80; ++point) {
            const auto what = static_cast<uint32_t>(random() % 24), value = static_cast<uint32_t>(random());
            const uint64_t cycles = 1 + random() % (random() % 4 ? 100 : 3000);
            for (Board* const board : {&plain, &waiting}) {
                disturb(*board, what, value);
                board->chip.run_until(board->chip.time() + cycles);
            }
            ASSERT_EQ(state_of(waiting.chip), state_of(plain.chip)) << seed << " " << point;
            ASSERT_EQ(waiting.memory, plain.memory) << seed << " " << point;
            ASSERT_EQ(waiting.answers, plain.answers) << seed << " " << point;
            ASSERT_EQ(waiting.last_write, plain.last_write) << seed << " " << point;
            waited[0] += waiting.chip.mp().waiting().waits();
            for (const unsigned n : {0, 1}) waited[1 + n] += waiting.chip.pp(n).waiting().waits();
        }
    }
    for (const unsigned times : waited) EXPECT_GT(times, 1500u);  // of 12000
}

// Until a program sets its scale, the timer runs out with every cycle.
TEST(C82Waiting, TakesTheTimerForNoChange) {
    Board board(true);
    const uint32_t loop = memory_address;
    const std::string program[] = {"rdcr r2, intpen", "bbz.a 11, r2, " + hex(loop),
                                   "bsr.a r0, " + hex(loop + 8)};
    assemble_mp(board.chip, loop, program);
    board.chip.mp().jump(loop);
    board.chip.run_until(1000);
    EXPECT_TRUE(board.chip.mp().waiting().waits());
    EXPECT_GT(board.chip.mp().regs.timer_due, 990u);
    board.chip.begin_frame();
    board.chip.run_until(1010);
    EXPECT_EQ(board.chip.mp().regs.pc, loop + 8);
}

}  // namespace
}  // namespace ivra
