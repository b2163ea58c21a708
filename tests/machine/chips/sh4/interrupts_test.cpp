// Tests which interrupt is taken, and when.
#include <gtest/gtest.h>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram;
constexpr uint32_t icr = 0xFFD00000, ipra = 0xFFD00004, intevt = 0xFF000028, dmaor = 0xFFA00040;
constexpr uint16_t sleep = 0x001B;

// A machine with a program that only waits. Each IRL pin is a separate interrupt.
struct Machine : Sh4Machine {
    Machine() {
        put(ram, {0xAFFE, 0x0009});
        put(ram + 0x8600, {0xAFFE, 0x0009});
        core.write(icr, 2, 0x0080);
    }
    // Runs the program for 10 cycles. Returns the code of the accepted interrupt, or 0 if there was none.
    uint32_t taken() {
        core.run(10);
        return static_cast<uint32_t>(core.read(intevt, 4));
    }
    void underflow_timer(unsigned channel) {
        core.write(0xFFD8000C + 12 * channel, 4, 0);
        core.write(0xFFD80010 + 12 * channel, 2, 0x0020);
        core.write(0xFFD80004, 1, 1 << channel);
        core.run(16);
        core.write(0xFFD80004, 1, 0);
    }
};

TEST(Sh4Interrupts, MostUrgentAboveTheMaskIsTaken) {
    struct {
        std::vector<unsigned> pins;
        uint32_t mask, code;
    } const cases[] = {
        {{}, 0, 0},         {{0}, 12, 0x240},   {{0}, 13, 0},    {{1}, 0, 0x2A0},
        {{1, 0}, 0, 0x240}, {{3, 2}, 0, 0x300}, {{3}, 3, 0x360}, {{3}, 4, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.pins) + " mask " + std::to_string(c.mask));
        Machine machine;
        machine.core.set_status(sh4::sr_md | c.mask << 4 | 1);
        for (const unsigned pin : c.pins) machine.core.onchip.set_irl_pin(pin, true);
        EXPECT_EQ(machine.taken(), c.code);
        if (c.code == 0) continue;
        EXPECT_EQ(machine.core.regs.pc, ram + 0x8600);
        EXPECT_EQ(machine.core.regs.spc, ram);
        EXPECT_EQ(machine.core.regs.ssr, sh4::sr_md | c.mask << 4 | 1);
        EXPECT_EQ(machine.core.regs.status(), sh4::sr_md | sh4::sr_rb | sh4::sr_bl | c.mask << 4 | 1);
    }
}

TEST(Sh4Interrupts, BlockedUntilSrAllowsThem) {
    Machine machine;
    machine.core.set_status(sh4::sr_md | sh4::sr_bl);
    machine.core.onchip.set_irl_pin(2, true);
    EXPECT_EQ(machine.taken(), 0u);
    machine.core.set_status(sh4::sr_md);
    EXPECT_EQ(machine.taken(), 0x300u);
}

TEST(Sh4Interrupts, NmiFollowsTheEdgeThatIcrNames) {
    struct {
        uint16_t icr;
        bool before, after;
        uint32_t sr, code;
    } constexpr cases[] = {
        {0x0180, false, true, 0, 0x1C0},  // a rising edge
        {0x0180, true, false, 0, 0},
        {0x0080, true, false, 0, 0x1C0},
        {0x0080, false, true, 0, 0},
        {0x0080, true, true, 0, 0},
        {0x0080, true, false, 0xF0, 0x1C0},
        {0x0080, true, false, sh4::sr_bl, 0},
        {0x0280, true, false, sh4::sr_bl, 0x1C0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.icr << c.before << c.after << " " << c.sr);
        Machine machine;
        machine.core.write(icr, 2, 0x0080);
        machine.core.onchip.set_nmi_line(c.before);
        machine.core.write(icr, 2, c.icr);
        machine.core.set_status(sh4::sr_md | c.sr);
        machine.core.onchip.set_nmi_line(c.after);
        EXPECT_EQ(machine.taken(), c.code);
        EXPECT_EQ(machine.core.read(dmaor, 4), c.code || c.sr ? 2u : 0u) << "NMIF stops DMA";
    }
}

TEST(Sh4Interrupts, ModulesAreMaskedUntilTheirPriorityIsSet) {
    Machine machine;
    machine.underflow_timer(1);
    EXPECT_EQ(machine.taken(), 0u);
    machine.core.write(ipra, 2, 0xF000);  // only sets timer 0's priority
    EXPECT_EQ(machine.taken(), 0u);
    machine.core.write(ipra, 2, 0xF100);
    EXPECT_EQ(machine.taken(), 0x420u);
    EXPECT_NE(fatal_text_of([&] {
                  machine.core.write(ipra, 2, 0);
              }).find("priority of a raised interrupt lowered (0000001C)"),
              std::string::npos);
}

TEST(Sh4Interrupts, FirstAmongEquals) {
    Machine machine;
    machine.core.set_status(sh4::sr_md | sh4::sr_bl);
    machine.underflow_timer(2);
    machine.underflow_timer(0);
    machine.core.write(ipra, 2, 0x5050);
    machine.core.set_status(sh4::sr_md);
    EXPECT_EQ(machine.taken(), 0x400u);
}

TEST(Sh4Interrupts, EndSleep) {
    Machine machine;
    machine.put(ram, {sleep, 0xAFFE, 0x0009});
    machine.core.run(10);
    ASSERT_EQ(machine.core.run_state(), Sh4Core::RunState::Sleeping);
    machine.core.onchip.set_irl_pin(0, true);
    EXPECT_EQ(machine.taken(), 0x240u);
    EXPECT_EQ(machine.core.run_state(), Sh4Core::RunState::Running);
    EXPECT_EQ(machine.core.regs.spc, ram + 2);
}

TEST(Sh4Interrupts, EncodedPinsAreNotImplemented) {
    Machine machine;
    machine.core.write(icr, 2, 0);
    EXPECT_NE(fatal_text_of([&] {
                  machine.core.onchip.set_irl_pin(1, true);
              }).find("IRL pin held while ICR.IRLM is clear, not implemented (00000011)"),
              std::string::npos);
}

}  // namespace
}  // namespace ivra
