// Whatever shortcuts a TMS320C82 takes, it does what the plain one does.
#include "machine/chips/c82/lockstep.h"

#include <gtest/gtest.h>

#include "machine/chips/c82/programs.h"
#include "machine/chips/c82/random_programs.h"

namespace ivra {
namespace {

constexpr C82::Shortcuts none{false, false, false}, all{};

// lockstep-c82 tries many more, and makes those smaller that differ.
TEST(C82Lockstep, RandomProgramsRunAsPlainOnes) {
    constexpr struct {
        C82RandomPrograms::Kind kind;
        const char* name;
        C82::Shortcuts shortcuts;
    } runs[] = {
        {C82RandomPrograms::Pps, "pps", {false, false, true}},
        {C82RandomPrograms::Mp, "mp", {false, true, false}},
        {C82RandomPrograms::All, "all", all},
        {C82RandomPrograms::Waiting, "waiting", all},
        {C82RandomPrograms::Waiting, "waiting", {true, false, false}},
    };
    testing::internal::CaptureStderr();
    for (const auto& run : runs) {
        C82Lockstep lockstep(run.shortcuts);
        for (uint64_t seed = 0; seed < 30; ++seed) {
            const LockstepDifference found = lockstep.run(C82RandomPrograms::make(run.kind, seed));
            EXPECT_EQ(found.text, "") << "lockstep-c82 " << run.name << " " << seed << " 1";
        }
    }
    testing::internal::GetCapturedStderr();
}

// Whatever ends the waiting of the game's processors, it ends at the same cycle.
TEST(C82Lockstep, TheGameWaitsAsLongAsItHasTo) {
    using namespace c82_programs;
    using Step = LockstepCase::Step;
    constexpr uint32_t xpt2_list = 0x010100F4, pp0_list = 0x010000FC, entries = 0x01010800;
    constexpr uint32_t last = 1u << 31, is_short = 1 << 20;
    constexpr uint32_t message = 1 << 13, halt = 1 << 30, release = 1 << 29, for_both = 3;
    const auto begin = [&](LockstepBoard& board) {
        board.period = C82::never;
        wait_with_all(board.chip);
        // An XPT gives PP1 something to do, PP0 sends to the 3D chip. Interrupts lead back to the loops.
        const uint32_t words[] = {entries,      last | is_short | 8,  mp_task + 16,   pp1_taken & ~7u,
                                  entries + 16, last | is_short | 64, memory_address, LockstepBoard::device};
        for (uint32_t i = 0; i < std::size(words); ++i) put(board.chip, entries + 4 * i, words[i]);
        put(board.chip, xpt2_list, entries);
        put(board.chip, pp0_list, entries + 16);
        put(board.chip, mp_task + 16, 0x12345678);
        constexpr uint32_t mp_handler = memory_address + 0x5000, frame = 11, pp_handler = mp_handler + 0x100;
        const std::string returns[] = {"swcr r0, intpen, r28", "addu r27, 1, r27", "brcr eip", "brcr epc"};
        assemble_mp(board.chip, mp_handler, returns);
        put(board.chip, 0x01010180 + 4 * frame, mp_handler);
        C82::Mp& mp = board.chip.mp();
        mp.regs.r[28] = ~0u;
        mp.regs.ie = 1 | 1 << frame;
        mp.regs.config |= 1 << 27;
        for (const unsigned n : {0, 1}) {
            C82::Pp& pp = board.chip.pp(n);
            const std::string waits_again[] = {"set intflg, 0x100000", "jump " + hex(pp.regs.pc),
                                               "add d6, d6, 1", "ei"};
            assemble_pp(board.chip, pp_handler + 0x100 * n, waits_again);
            put(board.chip, (0x01000180 | n << 12) + 4 * 20, pp_handler + 0x100 * n);
            pp.regs.r[c82_pp::sp] = n << 12 | 0x800;
            pp.regs.inten = 1 << 20;
            pp.regs.pc |= c82_pp::interrupts_let_in;
        }
    };
    const Step events[] = {
        {0, Step::Store, mp_task, mp_task_program},
        {0, Step::Store, mp_event, 1},
        {0, Step::Store, pp0_packet, 1},
        {0, Step::Store, pp1_taken, 0x80},
        {0, Step::Store, pp1_taken, 0x180},
        {0, Step::Xpt},
        {0, Step::Frame},
        {0, Step::Command, 0, message | for_both},
        {0, Step::Command, 0, halt | for_both},
        {0, Step::Command, 0, release | for_both},
        {0, Step::State},
    };
    std::vector<Step> steps;
    for (uint32_t n = 0; n < 300; ++n) {
        steps.push_back({400 + n * 7 % 61, Step::Nothing});
        steps.push_back(events[n * 5 % std::size(events)]);
        steps.back().cycles = n % 3 * 20;
    }
    steps.push_back({2000, Step::Command, 0, release | for_both});
    for (const C82::Shortcuts shortcuts : {C82::Shortcuts{true, false, false}, all}) {
        C82Lockstep lockstep(shortcuts);
        const LockstepDifference found = lockstep.run(begin, steps);
        EXPECT_EQ(found.text, "") << "after step " << found.step;
        C82& chip = lockstep.with_shortcuts().chip;
        EXPECT_TRUE(chip.mp().waiting().waits());
        EXPECT_GT(chip.mp().regs.r[29], 50u) << "events";
        EXPECT_GT(chip.mp().regs.r[27], 20u) << "frames";
        for (const unsigned n : {0, 1}) {
            EXPECT_TRUE(chip.pp(n).waiting().waits()) << n;
            EXPECT_GT(chip.pp(n).regs.r[c82_pp::d0 + 6], 20u) << "messages";
        }
    }
}

// Loop after loop, of more instructions than there is room for as translated code.
TEST(C82Lockstep, EndlessProgramsRunAsPlainOnes) {
    using namespace c82_programs;
    constexpr uint32_t mp_start = memory_address, pp_start = memory_address + 0x80000, bytes = 0x7FF00;
    const auto begin = [&](LockstepBoard& board) {
        std::mt19937 random(82);
        const auto put_next = [&](uint32_t& address, uint64_t word) {
            store_be<uint64_t>(board.at(address), word);
            address += 8;
        };
        for (uint32_t at = mp_start; at < mp_start + bytes - 0x100;) {
            constexpr uint32_t counter = 31u << 27, or_operand = 23 << 15, addu = 89 << 15;
            put(board.chip, at, counter | or_operand | 30);
            at += 4;
            const uint32_t loop = at;
            for (uint32_t n = 10 + random() % 30; n-- > 0; at += 4) {
                constexpr uint32_t opcodes[] = {17, 22, 23, 80, 89, 91};  // and, xor, or, cmp, addu, subu
                const uint32_t registers = (1 + random() % 15u) << 27 | random() % 16u << 22;
                put(board.chip, at, registers | opcodes[random() % 6] << 15 | random() % 0x8000u);
            }
            put(board.chip, at, counter | 31 << 22 | addu | 0x7FFF);
            constexpr uint32_t branch_if_more = 0x11u << 27 | 31 << 22 | 77 << 15;
            put(board.chip, at + 4, branch_if_more | ((loop - at - 4) / 4 & 0x7FFF));
            at += 8;
            if (at >= mp_start + bytes - 0x100)
                assemble_mp(board.chip, at, {"jsr.a r0, " + hex(mp_start) + ", r0"});
        }
        const uint64_t end_of_loop = C82PpAssembler::assemble("set le0, 0x40000000"),
                       loops = C82PpAssembler::assemble("set lrs0, 30");
        for (uint32_t at = pp_start; at < pp_start + bytes - 0x200;) {
            const uint32_t count = 3 + random() % 20;
            put_next(at, end_of_loop + (at + 8 * (3 + count) - memory_address));
            put_next(at, loops);
            for (uint32_t n = 0; n < 2 + count; ++n) {
                C82PpWord word;
                word.unit = C82PpWord::Unit::Alu;
                word.operation = static_cast<uint8_t>(1 + random() % 7);
                word.function = static_cast<uint8_t>(random());
                word.destination = static_cast<uint8_t>(c82_pp::d0 + random() % 8);
                word.source2 = random() % 32;
                put_next(at, c82_pp_put_together(word));
            }
            if (at >= pp_start + bytes - 0x200)
                assemble_pp(board.chip, at, {"jump " + hex(pp_start), "nop", "nop"});
        }
        board.chip.mp().jump(mp_start);
        for (const unsigned n : {0, 1}) board.chip.pp(n).start(pp_start + 0x20008 * n);
    };
    const std::vector<LockstepCase::Step> steps(4, {500'000, LockstepCase::Step::Nothing});
    EXPECT_EQ(C82Lockstep(all).run(begin, steps).text, "");
}

}  // namespace
}  // namespace ivra
