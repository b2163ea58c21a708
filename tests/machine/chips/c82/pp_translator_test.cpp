// A parallel processor whose programs are translated does what a plain one does.
#include <gtest/gtest.h>

#include <random>

#include "base/state.h"
#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/pp_assembler.h"

namespace ivra {
namespace {

// Two boards get the same random program, registers and changes to the program, and only one of
// them translates its parallel processor's code. After each run for an equal time, the registers,
// the chip's state, the memory and the log must match. Each random choice is drawn once and then
// applied to both boards, because a separate draw for each would make them differ without any
// fault in the translator.
constexpr uint32_t program = C82Board::memory_address, data = program + 0x20000;
// The random part takes 64 * 8 = 0x200 bytes. The jump that closes the program follows at program
// + 0x200.
constexpr uint32_t instructions = 64;

// Any legal word that leaves the control registers alone.
uint64_t random_work(std::mt19937_64& random) {
    const auto is_general = [](uint8_t code) { return code < c82_pp::general_count && code != 15; };
    for (;;) {
        // The shift happens before the "or": a remainder of 0 sets bit 63, and 1 sets bit 62. The
        // other bits stay random, so both can be set.
        const uint64_t word = random() | uint64_t{1} << 63 >> random() % 2;
        const C82PpInstruction i = c82_pp_decode(word);
        const auto is_near = [&](const C82PpWord::Transfer& t) {
            return !t.is_there() || is_general(t.data);
        };
        // Draws again until a word passes. A move or transfer counts only if the word has one, but
        // the destination is checked in any case.
        if (i.is_legal && is_general(i.parts.destination) && (!i.moves || is_general(i.parts.move.to)) &&
            is_near(i.parts.upper) && is_near(i.parts.lower) && !i.switches_interrupts)
            return word;
    }
}

// Loops in loops, which may end together, or have a single instruction; and jumps anywhere.
uint64_t random_instruction(std::mt19937_64& random) {
    const auto any = [&](uint32_t count) { return static_cast<unsigned>(random() % count); };
    // Gives the start of one of the random instructions, at most program + 63 * 8, so never the
    // closing jump or its delay slots.
    const auto place = [&] { return program + any(instructions) * 8; };
    const unsigned n = any(3);
    const auto assemble = [](const std::string& text) { return C82PpAssembler::assemble(text); };
    // Each of the numbers 0 to 10 comes up once in 40. The other 29 lead to random work.
    switch (any(40)) {
        case 0: return assemble(format_text("jump 0x%x", place()));
        case 1: return assemble(format_text("call 0x%x", place()));
        case 2: return assemble(format_text("set le%u, 0x%x", n, place()));
        case 3: return assemble(format_text("set ls%u, 0x%x", n, place()));
        case 4: return assemble(format_text("set lrs%u, %u", n, any(8)));
        case 5: return assemble(format_text("set lrse%u, %u", n, any(8)));
        case 6: return assemble(format_text("set lr%u, %u", n, any(8)));
        case 7: return assemble(format_text("set lctl, 0x%x", any(0x1000)));
        case 8: return assemble(any(2) ? "ei" : "di");
        // Returns from a call, by jumping to the address in iprs.
        case 9: return assemble("nop || mv ipa, iprs");
        case 10: return assemble("nop");
        default: return random_work(random);
    }
}

// Makes a text of the registers, so that a failed comparison shows their values.
std::string all_of(C82::Pp& pp) {
    const C82PpRegisters& r = pp.regs;
    std::string text = format_text("time %llu pc %x sr %x mf %x iprs %x lctl %x int %x %x comm %x errors %x",
                                   (unsigned long long)pp.time(), r.pc, r.sr, r.mf, r.iprs, r.lctl, r.inten,
                                   r.intflg, r.comm, pp.errors(pp.time()));
    for (unsigned n = 0; n < 3; ++n)
        text += format_text(" loop%u %x %x %x %x", n, r.lc[n], r.lr[n], r.ls[n], r.le[n]);
    for (unsigned n = 0; n < 40; ++n) text += format_text(" %u:%x", n, r.r[n]);
    return text;
}

TEST(PpTranslator, ChangesNothing) {
    // The seed determines the whole case, so the seed and round in a failure message are enough to
    // repeat it.
    for (uint32_t seed = 0; seed < 40; ++seed) {
        std::mt19937_64 random(seed);
        const auto any = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
        C82Board plain, translated;
        plain.chip.set_shortcuts({false, false, false});
        translated.chip.set_shortcuts({false, false, true});
        const auto put = [&](uint32_t address, uint64_t word) {
            for (C82Board* const board : {&plain, &translated}) store_be<uint64_t>(board->at(address), word);
        };
        for (uint32_t at = 0; at < instructions; ++at) put(program + at * 8, random_instruction(random));
        for (uint32_t at = 0; at < 3; ++at) put(program + (instructions + at) * 8, 0);
        // Closes the program into a ring; the two nops fill the jump's delay slots. The address in
        // the text must agree with `program`.
        put(program + instructions * 8, C82PpAssembler::assemble("jump 0x40000000"));
        put(program + instructions * 8 + 8, C82PpAssembler::assemble("nop"));
        put(program + instructions * 8 + 16, C82PpAssembler::assemble("nop"));
        std::array<uint32_t, c82_pp::general_count> values;
        const auto start = [&] {
            for (uint8_t code = 0; code < values.size(); ++code) {
                // Of 16 address registers, about 15 point into `data` and one below 0x1000. Index
                // registers stay below 64. The shift gives the rest numbers of every size: a shift
                // by 28 leaves 0 to 15.
                values[code] = code < c82_pp::x0   ? (any(16) ? data + any(0x8000) : any(0x1000))
                               : code < c82_pp::d0 ? any(64)
                                                   : static_cast<uint32_t>(random()) >> any(32);
            }
            const uint32_t pc = program + any(instructions) * 8;
            for (C82Board* const board : {&plain, &translated}) {
                C82::Pp& pp = board->chip.pp(0);
                for (uint8_t code = 0; code < values.size(); ++code)
                    pp.write(c82_pp::place_to_write(code), values[code]);
                pp.regs.sr = pp.regs.mf = 0;
                pp.start(pc);
            }
        };
        start();
        for (int round = 0; round < 200; ++round) {
            // Changes an instruction that may already have been translated, so running an outdated
            // translation would show up as a difference.
            if (any(8) == 0) put(program + any(instructions) * 8, random_instruction(random));
            // Seven of eight runs are shorter than 200, possibly 0, and so stop at many different
            // places. The others can last up to 19999.
            const uint32_t time = any(8) ? any(200) : any(20000);
            for (C82Board* const board : {&plain, &translated}) board->run(time);
            // Comes before the comparison of the whole state, since its message is readable.
            ASSERT_EQ(all_of(translated.chip.pp(0)), all_of(plain.chip.pp(0))) << seed << ' ' << round;
            ASSERT_EQ(state_of(translated.chip), state_of(plain.chip)) << seed << ' ' << round;
            ASSERT_EQ(translated.memory, plain.memory) << seed << ' ' << round;
            ASSERT_EQ(translated.log, plain.log) << seed << ' ' << round;
            // After an error, both processors start again with new registers and a new pc, but
            // keep the program and memory.
            if (plain.chip.pp(0).errors(plain.chip.time())) start();
        }
    }
}

}  // namespace
}  // namespace ivra
