// What the traces print.
#include "machine/hikaru/gpu/describe.h"

#include <gtest/gtest.h>

#include <cstring>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

// The bit patterns 0x3F800000 and 0xC0000000 encode 1.0 and -2.0, which is how the cases for the
// depth range and the vectors below print them.
constexpr uint32_t one = 0x3F800000, minus_two = 0xC0000000;  // as floating point numbers

// A line has columns for eight words. The text depends on how many words the command uses: a nop
// uses one, so the other seven columns show dots although the array holds zeros there. The second
// argument decides whether the mark M stands before the name.
TEST(HikaruTrace, LinesShowWordsAndMarks) {
    EXPECT_EQ(
        describe_command({0x48000000, {0}}, false).text,
        "CP @48000000 : 00000000 ........ ........ ........ ........ ........ ........ ........     nop");
    EXPECT_EQ(
        describe_command({0x48000010, {0x1BF, 1, 2, 3, 4, 5, 6, 7}}, true).text,
        "CP @48000010 : 000001BF 00000001 00000002 00000003 00000004 00000005 00000006 00000007   M mesh: "
        "push all d");
}

// Each case gives the words of one command, the text that must follow the word columns, and
// whether the line counts as odd. A command that is odd still gets a text, so a trace can go on
// after it.
TEST(HikaruTrace, CommandsAreNamed) {
    struct Case {
        std::array<uint32_t, 8> words;
        const char* text;
        bool odd = false;
    };
    // All commands are described as if they stood at 48000000. A jump with bit 11 set counts words
    // from its own address, so an offset of 0xFFFFFFFF, which is -1, gives 48000000 - 4 =
    // 47FFFFFC. Without bit 11, the word 4 is a word address and gives 4 * 4 = 00000010. The two
    // depth commands differ in the lowest bit of the last word: the text stays the same, but the
    // bit makes the line odd.
    const Case cases[] = {
        {{0x2003 | 3 << 16}, "vp: recall @3 push"},
        {{0x6003}, "vp: recall @0 unknown", true},
        {{0xA003}, "vp: recall @0 unknown", true},
        {{0x011}, "vp: set ambient [0 0 0]", true},
        {{0x00010811, 0x00030002}, "vp: set ambient [1 2 3]"},
        {{0x1812, 0xFFFFFFFF}, "jump NEQ BID @47FFFFFC [BID=0000]"},
        {{0x221, 0x00F00140, 0xFFFF0000, 0x01E00280},
         "vp: set clip XY [clipxy=(0.000000 640.000000 -1.000000 480.000000) offs=(320.000000,240.000000)]"},
        {{0x421, one, minus_two, 0xE0000000}, "vp: set depth [func=7 range=(1.000000,-2.000000)]"},
        {{0x421, one, minus_two, 0xE0000001}, "vp: set depth [func=7 range=(1.000000,-2.000000)]", true},
        {{0x1043 | 0x05020000}, "lit: recall set @base+2 [mask=5]"},
        {{0x451, 0x00124000}, "lit: set cone [on cos_out=0.500 w=12]"},
        {{0x651}, "unknown form", true},
        {{0x8052, 4}, "call COND @00000010"},
        {{0x1064, 0x00020001, 0x00040003}, "lit: commit set @base+0 [1 2 3 4]"},
        {{0x003C0881}, "mat: set flags [mode=0 zblend=1 tex=1 alpha=1 highl=1 y=0 x=0 X=00]"},
        {{0x00010A91, 5}, "mat: set blending mode [mode=1], second word dropped [00000005]"},
        {{0x1083 | 7 << 16}, "mat: recall @base+7"},
        {{0x0083 | 7 << 16}, "mat: set base 7"},
        {{0x084}, "mat: commit @base+0", true},
        {{0x480A82C1}, "tex: set format [64x32 fmt=2 mode=2 wrap=(0 0|0 0) unk=2]"},
        {{0xC49014C1}, "tex: set slot [bank=1 (90,C4)]"},
        {{0x0D1 | 1 << 16, 0xFFFE0003}, "tex: set panning [1 +3 -2]"},
        {{0x07FE0101}, "mesh: set depth bias [-2]"},
        {{0x008E0901}, "mesh: set precision s [142 2.000000]"},
        {{0xFF000D13, 0}, "mesh: set poly type [translucent alpha=1.000000]"},
        {{0x161 | 6 << 16, one, one, one}, "mtx: set vector [P 2 (1.000000 1.000000 1.000000)]"},
        {{0x6161, one, one, one}, "mtx: set vector [  0 (1.000000 1.000000 1.000000)]"},
        {{0x4161, one, one, one}, "mtx: set vector [  0 (1.000000 1.000000 1.000000)]", true},
        {{0x10B61, one, one, one}, "lit: set vector B [1.000000 1.000000 1.000000]"},
        {{0x781 | 1 << 16 | 3 << 24}, "fb: set combiner (3 1)"},
        {{0x991, 0x01FFFFFF}, "vp: set clear [1FFFFFF]"},
        {{0x1A1, 1, 2, 3}, "unk: set address [00000001 00000002]", true},
        {{0x3C2}, "kill", true},
        {{0x001}, "unknown form", true},
    };
    for (const Case& c : cases) {
        const CommandText line = describe_command({0x48000000, c.words}, false);
        // The mark takes up four columns. Odd lines have an exclamation mark there, and other
        // lines have blanks.
        const std::string start = c.odd ? "!   " : "    ";
        // The address part has 15 characters, and each of the eight words takes 8 digits and one
        // blank, so the mark begins at column 15 + 72 = 87. If the layout of the line changes,
        // this sum must change with it.
        const size_t words_end = std::string_view("CP @48000000 : ").size() + 8 * 9;
        EXPECT_EQ(line.text.substr(words_end), start + c.text);
        EXPECT_EQ(line.odd, c.odd) << c.text;
    }
}

// Runs a list, a blit and a texture transfer on one machine with all three kinds of trace switched
// on, and compares the whole output, so the order of the lines matters too.
TEST(HikaruTrace, PrintsWhatTheChipsDo) {
    GpuMachine machine({.commands = true, .transfers = true, .blits = true});
    // One entry of the transfer table: the source address, the number of bytes, the slot and a
    // last word of 0. The 512 bytes are exactly 16 * 16 texels of 2 bytes, which is the size that
    // the trace prints.
    const std::array<uint32_t, 4> transfer = {0x40000000, 512, 0xC080, 0};
    std::memcpy(&machine.command[0x1000], transfer.data(), sizeof transfer);
    // The capture must begin before the list starts, because the expected text includes the line
    // that marks the list's beginning.
    testing::internal::CaptureStdout();
    machine.start(CommandList().kill());
    machine.run();
    // The first three writes give the table's address, which is offset 0x1000 of the command RAM,
    // its single entry, and the request to begin. The fourth write starts the blit.
    for (const auto& [address, value] :
         {std::array{0x1500000Cu, 0x48001000u}, {0x15000010u, 1u}, {0x15000014u, 1u}, {0x1A04000Cu, 1u}})
        machine.gpu.write(address, 4, value);
    // The transfer is carried out here and not when it is requested. Its trace line therefore
    // comes after the blit's, although its registers were written first.
    machine.gpu.end_line(1, 480);
    EXPECT_EQ(
        testing::internal::GetCapturedStdout(),
        " ==== CP BEGIN ==== \n"
        "CP @48000000 : 000001C2 ........ ........ ........ ........ ........ ........ ........     kill\n"
        " ==== CP END ==== \n"
        "GPU DMA: [00000000 00000000 00000000 00000001] { 0 0 } --> { 0 0 }, 0x0\n"
        "GPU IDMA 40000000 00000200 0000C080 00000000 : [bank=0 slot=(80,C0) pos=(  0,  0) -> "
        "offs=00000000] [size= 16x 16 format=ABGR1555] 0C1=00000000 2C1=00000000 mode=0\n");
}

TEST(HikaruTrace, TexturesAreDescribed) {
    // The slot 0xC490 is printed low byte first. The position is in hexadecimal, and the offset
    // follows from it: 0x40 rows of 4096 bytes and 0x100 texels of 2 bytes give 0x40000 + 0x200 =
    // 0x40200.
    EXPECT_EQ(
        describe_texhead({1, 0x04130000, 0xC4900000, 0}),
        "[bank=0 slot=(90,C4) pos=(100, 40) -> offs=00040200] [size=128x 64 format=ABGR4444] 0C1=00000001 "
        "2C1=04130000 mode=0");
    // Column 10 is not a valid slot. The description then falls back to position 0, 0, and the
    // error goes to the standard error stream, so that stream has to be captured around the call.
    testing::internal::CaptureStderr();
    EXPECT_NE(describe_texhead({0, 0, 0xC4100000, 0}).find("pos=(  0,  0) -> offs=00000000"),
              std::string::npos);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: GPU: invalid slot 10,C4\n");
}

TEST(HikaruTrace, OnlyLightsThatAreOnAreDescribed) {
    LightSet set;
    set.lights[2].position = {1, 2, 3};
    set.lights[2].flags = Light::PositionSet | 1 << 5;
    // Bit n + 1 of the mask belongs to light n, and a set bit means that the light is off. The
    // value 0b1011 << 1 turns off lights 0, 1 and 3, which leaves light 2, the one that was given
    // a position.
    set.valid_mask = 0b1011 << 1;
    EXPECT_EQ(
        describe_light(set),
        "1 (    +0.000     +0.000) dir=0 (    +0.000     +0.000     +0.000) pos=1 (    +1.000     +2.000     "
        "+3.000) [0 000 000 000] spot=0 (    +0.000     +0.000     +0.000) cone=0 (0.000 0.000)\n");
    // With the bits of all four lights set, no line is left, not even an empty one.
    set.valid_mask = 0xF << 1;
    EXPECT_EQ(describe_light(set), "");
}

}  // namespace
}  // namespace ivra::hikaru
