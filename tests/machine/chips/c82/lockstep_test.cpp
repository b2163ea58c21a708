// Checks that shortcuts never change what a TMS320C82 does.
#include "machine/chips/c82/lockstep.h"

#include <gtest/gtest.h>

#include "machine/chips/c82/programs.h"
#include "machine/chips/c82/random_programs.h"

namespace ivra {
namespace {

// The three flags switch the skipping of waits, the translation of MP code and the translation of
// PP code, in this order. Empty braces leave each at its default.
constexpr C82::Shortcuts all{};

// The tool lockstep-c82 tries many more programs. If a program runs differently with shortcuts, the tool
// shortens it to the part that causes the difference.
TEST(C82Lockstep, RandomProgramsRunAsPlainOnes) {
    // Translation of PP code and of MP code are first tried alone, each with programs of its own
    // kind. The waiting programs run with the defaults and again with nothing but skipped waits,
    // so a difference in one of these two runs hints at the shortcut behind it.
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
    // gtest allows one capture of stderr at a time, so it has to end below. EXPECT_EQ does not
    // leave the test early, which means that a difference cannot keep the capture open.
    testing::internal::CaptureStderr();
    for (const auto& run : runs) {
        // All 30 programs of a run share one lockstep. A difference may therefore depend on code
        // that was translated for an earlier seed.
        C82Lockstep lockstep(run.shortcuts);
        for (uint64_t seed = 0; seed < 30; ++seed) {
            const LockstepDifference found = lockstep.run(C82RandomPrograms::make(run.kind, seed));
            EXPECT_EQ(found.text, "") << "lockstep-c82 " << run.name << " " << seed << " 1";
        }
    }
    testing::internal::GetCapturedStderr();
}

// The processors run a game's idle loops. Each wait must end in the same cycle with and without shortcuts, no
// matter which event ends it.
TEST(C82Lockstep, TheGameWaitsAsLongAsItHasTo) {
    using namespace c82_programs;
    using Step = LockstepCase::Step;
    constexpr uint32_t xpt2_list = 0x010100F4, pp0_list = 0x010000FC, entries = 0x01010800;
    constexpr uint32_t last = 1u << 31, is_short = 1 << 20;
    // The low two bits of a command select PP0 and PP1. To release both, for example, the command
    // is 0x20000003.
    constexpr uint32_t message = 1 << 13, halt = 1 << 30, release = 1 << 29, for_both = 3;
    const auto begin = [&](LockstepBoard& board) {
        board.period = C82::never;
        // This has to come first: the PPs' handlers below jump to the address that each pc holds
        // after this call.
        wait_with_all(board.chip);
        // An XPT gives PP1 something to do, and PP0 sends packets to the 3D chip. The interrupt handlers
        // return to the idle loops.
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
            // The two instructions after the jump still run before it takes effect, so the handler
            // counts the message in d6 and enables interrupts on its way out. It returns to the
            // start of the idle loop, not to the interrupted instruction. The pc must be read
            // here, before the flag for enabled interrupts is set in it.
            const std::string waits_again[] = {"set intflg, 0x100000", "jump " + hex(pp.regs.pc),
                                               "add d6, d6, 1", "ei"};
            assemble_pp(board.chip, pp_handler + 0x100 * n, waits_again);
            // Each PP has its own table of handlers, 0x1000 bytes after the previous one. The
            // entry for interrupt 20 of PP1 is at 0x010011D0.
            put(board.chip, (0x01000180 | n << 12) + 4 * 20, pp_handler + 0x100 * n);
            pp.regs.r[c82_pp::sp] = n << 12 | 0x800;
            pp.regs.inten = 1 << 20;
            pp.regs.pc |= c82_pp::interrupts_enabled;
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
        // The pauses take 400 to 460 cycles. Since 7 and 61 have no common factor, all 61 lengths
        // occur, and the events meet the idle loops at different points.
        steps.push_back({400 + n * 7 % 61, Step::Nothing});
        // Stepping by 5 through 11 events reaches all of them, in the order 0, 5, 10, 4, 9, 3, 8,
        // 2, 7, 1, 6. An added event must keep the two numbers free of common factors. Each
        // message comes while the PPs are halted, between event 8 and the next event 9.
        steps.push_back(events[n * 5 % std::size(events)]);
        steps.back().cycles = n % 3 * 20;
    }
    // The last halt comes at n = 292, and the next release would come at n = 301, after the end of
    // the loop. Without this step, the PPs would still be halted when the test looks at them.
    steps.push_back({2000, Step::Command, 0, release | for_both});
    for (const C82::Shortcuts shortcuts : {C82::Shortcuts{true, false, false}, all}) {
        C82Lockstep lockstep(shortcuts);
        const LockstepDifference found = lockstep.run(begin, steps);
        EXPECT_EQ(found.text, "") << "after step " << found.step;
        C82& chip = lockstep.with_shortcuts().chip;
        // Equal results would prove little if nothing had happened. These checks show that the
        // idle loops were recognized as such and that the events arrived: 300 steps contain 27
        // frames and 27 messages, so the limits of 20 leave some room.
        EXPECT_TRUE(chip.mp().idle_skip().waits());
        EXPECT_GT(chip.mp().regs.r[29], 50u) << "events";
        EXPECT_GT(chip.mp().regs.r[27], 20u) << "frames";
        for (const unsigned n : {0, 1}) {
            EXPECT_TRUE(chip.pp(n).idle_skip().waits()) << n;
            EXPECT_GT(chip.pp(n).regs.r[c82_pp::d0 + 6], 20u) << "messages";
        }
    }
}

// The programs consist of many loops, with more instructions than the buffer for translated code can hold.
TEST(C82Lockstep, EndlessProgramsRunAsPlainOnes) {
    using namespace c82_programs;
    // The programs begin 0x80000 bytes apart. The room is 0x100 bytes smaller, which leaves space
    // for the jump after the last copy.
    constexpr uint32_t mp_start = memory_address, pp_start = memory_address + 0x80000, room = 0x7FF00;
    const std::string mp_loop[] = {
        "or r31, 30, r0",    "addu r1, 5, r2",
        "xor r3, 77, r1",    "subu r2, r1, r3",
        "and r4, r3, r2",    "addu r5, r4, r3",
        "or r6, r5, r1",     "addu r2, -3, r6",
        "cmp r7, r5, r2",    "xor r1, r7, r4",
        "rot6 r8, 3, 0, r1", "addu r9, 1, r8",
        "nor r4, r9, r5",    "subu r3, 9, r4",
        "xnor r5, r3, r9",   "rot0r r6, 5, 11, r5",
        "addu r1, r6, r8",   "nand r2, r1, r3",
        "lmo r7, r2",        "addu r3, r7, r3",
        "addu r31, -1, r31", "bcnd.a gt0.w, r31, " + hex(mp_start + 4),
    };
    // The last of the 13 instructions has index 12, and each takes 8 bytes. The loop end register
    // needs the address of that instruction, not the one after it.
    constexpr uint32_t last_of_loop = 12 * 8;
    const std::string pp_loop[] = {
        "set le0, " + hex(pp_start + last_of_loop),
        "set lrs0, 30",
        "nop",
        "nop",
        "add d1, d1, 5",
        "xor d2, d1, d3",
        "shl d3, d2, 7",
        "sub d4, d3, d1",
        "mul0 d5, d1, d2, d6, d4, d3",
        "and d7, d5, d6",
        "bool1.A6 d2, d7, d4",
        "add d1, d2, d7",
        "or d3, d1, 9",
    };
    // Appends copies of the program that begins at `start` and ends at `end`, as long as there is room.
    // Returns the address after the last copy.
    const auto repeat = [&](LockstepBoard& board, uint32_t start, uint32_t end) {
        // A PP copy has 104 bytes, so 5038 of them fit, the original included. That makes 65494
        // instructions.
        uint32_t at = end;
        for (; at + end - start < start + room; at += end - start)
            std::copy_n(board.at(start), end - start, board.at(at));
        return at;
    };
    const auto begin = [&](LockstepBoard& board) {
        C82& chip = board.chip;
        const uint32_t mp_end = repeat(board, mp_start, assemble_mp(chip, mp_start, mp_loop));
        assemble_mp(chip, mp_end, {"jsr.a r0, " + hex(mp_start) + ", r0"});
        const uint32_t pp_end = repeat(board, pp_start, assemble_pp(chip, pp_start, pp_loop));
        // The copies still contain the loop end of the first one, because it is an absolute
        // address in the second word of the first instruction. The MP's loop needs no such change:
        // its branch contains a distance.
        for (uint32_t loop = pp_start; loop < pp_end; loop += 8 * std::size(pp_loop))
            put(chip, loop + 4, loop + last_of_loop);
        assemble_pp(chip, pp_end, {"jump " + hex(pp_start), "nop", "nop"});
        chip.mp().jump(mp_start);
        // PP1 starts 1260 copies and 5 instructions after PP0, at an xor in the middle of a loop
        // body, without having set up a loop.
        for (const unsigned n : {0, 1}) chip.pp(n).start(pp_start + 0x20008 * n);
    };
    const std::vector<LockstepCase::Step> steps(4, {500'000, LockstepCase::Step::Nothing});
    EXPECT_EQ(C82Lockstep(all).run(begin, steps).text, "");
}

}  // namespace
}  // namespace ivra
