/*
 * Runs tiny 68000 programs against the board's registers and checks what they read and what their
 * writes cause. Script assembles MOVE instructions into a two-chip ROM image, and Machine connects
 * a main processor to the real parts of the board around that image. The programs leave their
 * results in RAM, where the tests read them once the program has reached its endless loop.
 */
#include <gtest/gtest.h>

#include "base/bytes.h"
#include "machine/gaelco3d/main_processor.h"

namespace ivra::gaelco3d {
namespace {

enum Size : uint16_t { Byte = 1, Word = 3, Long = 2 };  // as in the opcode of MOVE

// Builds a program that only copies and stores numbers.
class Script {
public:
    // The size goes into bits 12 and 13 of the opcode: a word copy is 3 << 12 | 0x03F9 = 0x33F9,
    // followed by the two absolute addresses, source first.
    Script& copy(Size size, uint32_t from, uint32_t to) {
        return word(static_cast<uint16_t>(size << 12 | 0x03F9)).address(from).address(to);
    }
    Script& store(Size size, uint32_t value, uint32_t to) {
        word(static_cast<uint16_t>(size << 12 | 0x03FC));
        if (size == Long) return address(value).address(to);
        // A byte also takes up a full word after the opcode, with its value in the low half.
        return word(static_cast<uint16_t>(value)).address(to);
    }
    // Returns a game with this program, followed by an endless loop.
    Game game(const char* machine) const {
        // The two chips share each 16-bit word: the first has the high bytes, the second the low
        // bytes.
        std::vector<uint8_t> chips[2];
        const auto add = [&](uint16_t value) {
            chips[0].push_back(static_cast<uint8_t>(value >> 8));
            chips[1].push_back(static_cast<uint8_t>(value));
        };
        // The processor reads these four words at reset: the stack pointer 0x00FEF000 and the
        // start address 8, which is where the program begins, right behind them.
        for (const uint16_t value : {0xFE, 0xF000, 0, 8}) add(static_cast<uint16_t>(value));
        for (const uint16_t value : words_) add(value);
        // A branch to itself, so that the processor does not run on into whatever follows the
        // program.
        add(0x60FE);
        Game game;
        game.mach = machine;
        game.roms = {{"program0", chips[0]}, {"program1", chips[1]}};
        return game;
    }

private:
    Script& word(uint16_t value) {
        words_.push_back(value);
        return *this;
    }
    Script& address(uint32_t value) {
        return word(static_cast<uint16_t>(value >> 16)).word(static_cast<uint16_t>(value));
    }
    std::vector<uint16_t> words_;
};

// The main processor and all parts of the board that it accesses.
struct Machine {
    explicit Machine(const char* name, const Script& script)
        : game(script.game(name)), kind(*find_kind(name)) {}

    // Long enough for these short scripts to finish and reach their endless loop.
    void run() { main.run_until(20'000); }

    const Game game;
    const Kind& kind;
    AccessLog log{true};
    RomImages roms{game};
    Ram ram;
    Video video{roms, {}, 1};
    Geometry geometry{roms, ram, video, log};
    SoundBoard sound{{}, log};
    LinkPort link{game, {}};
    Cabinet cabinet{game, kind, {}, true};
    WheelMotor wheel{{}};
    MainProcessor main{kind, roms.program, {ram, video, geometry, sound, link, cabinet, wheel}, true, log};
};

TEST(Gaelco3dRegisters, GiveTheirBytesToEverySizeOfAccess) {
    struct Case {
        Size size;
        uint32_t address, expected, with_woofer;
    };
    const Case cases[] = {{Word, 0x51000C, 0xFFFF, 0xFFFF},
                          {Word, 0x51000E, 0, 0},
                          {Byte, 0x51003D, 0xFF, 0xFF},
                          {Word, 0x51002C, 0x0FFF, 0xCFFF},
                          {Long, 0x51002C, 0x0FFF0000, 0xCFFF0000},
                          {Word, 0x510040, 0, 0},
                          {Byte, 0x510042, 0xFF, 0xFF},
                          {Long, 0x510040, 0, 0},
                          {Word, 0x510100, 0xFFFB, 0xFFFB},
                          {Byte, 0x510100, 0xFF, 0xFF},
                          {Word, 0x600000, 0, 0},
                          {Long, 0x000000, 0x00FEF000, 0x00FEF000}};
    constexpr uint32_t results = 0xFE1000;
    Script script;
    for (uint32_t at = results; const Case& c : cases) {
        // The pattern makes a missing copy visible, since several registers are expected to read
        // as 0.
        script.store(Long, 0x55555555, at).copy(c.size, c.address, at);
        at += 4;
    }
    for (const char* machine : {"gaelco3d", "surfplnt", "speedup"}) {
        Machine test(machine, script);
        test.run();
        for (uint32_t at = results; const Case& c : cases) {
            // The 68000 stores the highest byte first, so a short result is at the top of the long
            // word: a byte 0xFF leaves 0xFF555555, and shifting by 24 gives 0xFF.
            const uint32_t value = test.ram.read<uint32_t>(at) >> (c.size == Byte   ? 24
                                                                   : c.size == Word ? 16
                                                                                    : 0);
            EXPECT_EQ(value, test.kind.has_woofer ? c.with_woofer : c.expected)
                << machine << " " << std::hex << c.address;
            at += 4;
        }
    }
}

TEST(Gaelco3dRegisters, PassOnWhatTheyAreToldByteByByte) {
    for (const char* machine : {"gaelco3d", "surfplnt"}) {
        Machine test(machine, Script()
                                  .store(Word, 0x1234, 0xFF1000)  // the RAM's mirror
                                  .store(Long, 0x03E07C1F, 0x400004)
                                  .copy(Word, 0x400006, 0xFE1002)
                                  .store(Word, 0xFFB6, 0x510044)
                                  .store(Long, 0x00000001, 0x510104));  // switches on output 0
        test.run();
        // The upper half was written through the mirror. The lower half is 0x7C1F, the second word
        // of the long value stored at 0x400004, read back separately.
        EXPECT_EQ(test.ram.read<uint32_t>(0xFE1000), 0x12347C1Fu);
        EXPECT_EQ(test.wheel.force(), 63);
        // Output 0 is the highest bit of the first byte.
        EXPECT_EQ(test.cabinet.outputs()[0], 0x80);
    }
}

// When a program pulses the TMS32031's interrupt line, the TMS32031 must already have run up to that moment.
TEST(Gaelco3dRegisters, LetTheGeometryProcessorRunUpToThePresent) {
    Machine test("surfplnt",
                 Script().store(Byte, 1, 0x51012B).store(Byte, 1, 0x510133).store(Byte, 0, 0x510133));
    test.run();
    // The lower limit shows that the pulse made the processor catch up. The upper limit shows that
    // it stopped near that moment and did not run to the end of the main processor's 20,000.
    EXPECT_GT(test.geometry.core.cycles(), 60u);
    EXPECT_LT(test.geometry.core.cycles(), 300u);
}

}  // namespace
}  // namespace ivra::gaelco3d
