#include <gtest/gtest.h>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

constexpr uint32_t nop = 0x000, kill = 0x1C2, call = 0x052, ret = 0x082, jump = 0x012, relative = 1 << 11;
constexpr uint32_t list_at = GpuMachine::list_address;

uint32_t real(float value) {
    return std::bit_cast<uint32_t>(value);
}

// Runs the list and returns the pattern at its end, which shows which jumps were taken.
uint32_t pattern_after(GpuMachine& machine, CommandList list) {
    list.polygons(PolygonType::Opaque).vertex({});
    return machine.show(list)->list->meshes_of(0, PolygonType::Opaque).at(0).pattern;
}
uint32_t pattern_after(CommandList list) {
    GpuMachine machine;
    return pattern_after(machine, std::move(list));
}

constexpr uint32_t pattern(uint32_t value) {
    return 0x501 | value << 16;
}

TEST(Commands, JumpsAskForConditions) {
    // The list tests whether a sphere is visible. If `in_view` is true, the sphere is in front of the eye.
    // Otherwise, it is behind the eye. If `compared` is true, the list then compares the sphere's size, which
    // is 100, with the limits 50 and 200.
    constexpr uint32_t seen = 0x561, threshold = 0x055, compare = 0x4095;
    const auto jumps = [&](uint32_t condition, uint32_t number, bool in_view, bool compared) {
        CommandList list;
        list.viewport(100).modelview();
        list.word({seen, 0, 0, real(in_view ? -32.0f : 32.0f)}).word({0x005 | real(1.0f)});
        // The sphere's size is 32 * threshold * focal length / distance = 32 * 1 * 100 / 32 = 100.
        list.word({threshold, real(1.0f)});
        if (compared) list.word({compare, 50 | 200 << 16});
        list.word({pattern(1), jump | relative | condition << 12 | number << 16, 3, pattern(2)});
        return pattern_after(list) == 1;
    };
    struct Case {
        uint32_t condition, number;
        bool in_view, compared, jumps;
    };
    // Before the jump, a comparison has stored the limit 200 in BID. Without this comparison, BID is 0xFFFF.
    for (const Case& c : {
             Case{0, 0, false, false, true},       //
             Case{1, 0xFFFF, true, false, false},  // jumps if BID is not 0xFFFF
             Case{1, 200, true, true, false},      // jumps if BID is not 200
             Case{1, 50, true, true, true},        //
             Case{5, 100, true, false, true},      // jumps if the size is at least 100
             Case{5, 101, true, false, false},     //
             Case{6, 0, true, false, false},       // jumps if the sphere is not seen
             Case{6, 0, false, false, true},       //
             Case{7, 0, true, false, true},        // jumps if the sphere is seen
             Case{9, 101, true, false, true},      // jumps if the size is less than 101
             Case{9, 100, true, false, false},     //
             Case{13, 200, true, true, true},      // jumps if BID is 200
             Case{13, 50, true, true, false},      //
             Case{13, 100, true, false, true},     // without a comparison, jumps if the size is at least 100
         })
        EXPECT_EQ(jumps(c.condition, c.number, c.in_view, c.compared), c.jumps)
            << c.condition << " " << c.number << " " << c.in_view << " " << c.compared;
}

// Here, a wide screen adds 100 columns on each side of the picture. A viewport includes these columns only if
// it covers the picture's whole width.
TEST(Commands, TheWholeWidthIsWidened) {
    GpuMachine machine;
    machine.gpu.begin_frame(100);
    const auto seen = [&](int x1, float x) {
        CommandList list;
        list.clip_z(640, 640, 1).clip_xy(0, x1, 0, 480, 320, 240).use_viewport().modelview();
        list.word({0x561, real(x), 0, real(-640.0f)}).word({0x005 | real(1.0f)});
        list.word({pattern(1), jump | relative | 7 << 12, 3, pattern(2)});
        return pattern_after(machine, list) == 1;
    };
    EXPECT_TRUE(seen(640, -419));
    EXPECT_FALSE(seen(640, -423));
    EXPECT_TRUE(seen(639, -319));
    EXPECT_FALSE(seen(639, -419));
}

// Makes seven nested calls, each with a different pattern. The returns restore only the newest six patterns.
// After each return, the list draws a mesh with the restored pattern.
TEST(Commands, CallsKeepSixPatterns) {
    constexpr uint32_t calls = 7, vertex = 0x1AC, words_between_calls = 8;
    CommandList list;
    list.polygons(PolygonType::Opaque);
    for (uint32_t depth = 0; depth < calls; ++depth)
        list.word({pattern(0x11 + depth), call | relative, words_between_calls - 1, vertex, 0, 0, 0,
                   depth == 0 ? kill : ret});
    list.word({pattern(31), ret});

    GpuMachine machine;
    std::vector<uint32_t> patterns;
    for (const Mesh& mesh : machine.show(list)->list->meshes_of(0, PolygonType::Opaque))
        patterns.push_back(mesh.pattern);
    EXPECT_EQ(patterns, (std::vector<uint32_t>{0x17, 0x16, 0x15, 0x14, 0x13, 0x12, 0}));
}

TEST(Commands, AListEndsWithinItsBudget) {
    GpuMachine machine;
    machine.start(CommandList().word({nop, nop, nop, kill}));
    EXPECT_TRUE(machine.gpu.take_start());
    EXPECT_FALSE(machine.gpu.take_start());

    auto run = machine.gpu.run_commands(2);
    EXPECT_EQ(run.executed, 2u);
    EXPECT_FALSE(run.ended);
    run = machine.gpu.run_commands(2);
    EXPECT_EQ(run.executed, 2u);
    EXPECT_TRUE(run.ended);
    EXPECT_FALSE(machine.gpu.running());
    EXPECT_EQ(machine.gpu.run_commands(2).executed, 0u);
}

TEST(Commands, NonsenseEndsTheList) {
    struct Case {
        const char* what;
        uint32_t address;
        std::vector<uint32_t> words;
        uint32_t executed;
    };
    for (const Case& one : {Case{"no such command", list_at, {nop, 0x001}, 2},
                            Case{"no memory", 0x49000000, {}, 1}, Case{"half a word", 0x483FFFFE, {}, 1}}) {
        SCOPED_TRACE(one.what);
        GpuMachine machine;
        CommandList list;
        list.words = one.words;
        machine.start(list, one.address);
        const auto run = machine.gpu.run_commands(100);
        EXPECT_TRUE(run.ended);
        EXPECT_EQ(run.executed, one.executed);
    }
}

// If a command crosses the end of the memory, its missing words are 0. The address of the next command wraps
// around to the beginning of the memory.
TEST(Commands, TheMemoryEndsWithinACommand) {
    GpuMachine machine;
    machine.show(CommandList().viewport());
    machine.start(CommandList().word({0, 0, 0, 0x004, 0x003, 0x1AC, 0, 0, 0, kill}));
    machine.start(CommandList().word({0x021}), 0x483FFFFC);
    machine.run();
    EXPECT_EQ(machine.end_frame()->list->viewports.at(0).clip_f, 0);
}

TEST(Commands, TablesEnd) {
    constexpr uint32_t set_base = 0x083, commit = 0x1084, recall = 0x1083;
    GpuMachine machine;
    CommandList list;
    list.diffuse(1, 2, 3).word({commit}).diffuse(4, 5, 6);
    list.word({set_base | 1 << 16, commit | 0xFFFFu << 16, recall | 0xFFFFu << 16}).vertex({});
    const auto scene = machine.show(list);
    EXPECT_EQ(scene->list->materials.at(0).diffuse, (std::array<uint8_t, 3>{4, 5, 6}));
}

TEST(Commands, ViewportsAreStacked) {
    GpuMachine machine;
    constexpr uint32_t recall = 0x003, push = 0x2003, pop = 0x4003;
    CommandList list;
    list.clip_z(1, 1, 1).word({0x004}).clip_z(2, 2, 2).word({0x004 | 1 << 16});
    list.word({recall, push | 1 << 16}).vertex({}).word({pop}).vertex({});
    const auto scene = machine.show(list);
    ASSERT_EQ(scene->list->viewports.size(), 2u);
    EXPECT_EQ(scene->list->viewports[0].clip_f, 2);
    EXPECT_EQ(scene->list->viewports[1].clip_f, 1);
}

TEST(CommandsDeathTest, WhatIsNotKnownEndsTheProgram) {
    const auto run = [](const std::vector<uint32_t>& words, uint32_t stack = GpuMachine::stack_address) {
        GpuMachine machine;
        CommandList list;
        list.words = words;
        machine.start(list, list_at, stack);
        machine.run();
    };
    EXPECT_DEATH(run({nop, jump | 2 << 12}), "antarctic: condition not known .00002012. at 48000004");
    EXPECT_DEATH(run({call | 1 << 12}), "condition not known");
    EXPECT_DEATH(run({0x281}), "instruction form not known");
    EXPECT_DEATH(run({0x1003}), "instruction form not known");
    EXPECT_DEATH(run({0x4003}), "viewport stack empty");
    EXPECT_DEATH(run(std::vector<uint32_t>(32, 0x2003)), "viewport stack full .* at 4800007C");
    EXPECT_DEATH(run({nop, call | relative, 2, call | relative, 2}, 0x48000000),
                 "stack out of the command RAM .47FFFFFC.");
}

}  // namespace
}  // namespace ivra::hikaru
