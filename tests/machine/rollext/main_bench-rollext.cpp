// Measures how fast the Rolling Extreme runs on one core of this computer, without a screen:
//
//     bench-rollext [FRAMES [SCALE]]
//
// First, it prints the speed of four programs as a multiple of the real board's speed, with and without the
// TMS320C82's shortcuts:
// - the test game after its start
// - a program that keeps all processors busy
// - a program in which all processors wait
// - a program whose parallel processors change their own code all the time
//
// After that, it prints how long single instructions take, and how long each part of the board takes in the
// test game. "chip" is the whole TMS320C82. "picture" is how long the picture takes to finish after the end
// of a frame. If SCALE is 2 or more, nothing is drawn, because that would be the graphics card's work.
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "machine/bench.h"
#include "machine/chips/bench/bench.h"
#include "machine/chips/c82/bare_board.h"
#include "machine/chips/c82/programs.h"
#include "machine/rollext/rollext.h"
#include "machine/rollext/test_game.h"

using namespace ivra;
using namespace ivra::c82_programs;

namespace {

constexpr C82::Shortcuts none{false, false, false}, only_waiting{true, false, false},
    only_translated{false, true, true}, all;

// --- Programs

void play_the_game(C82&) {}

// The program's speed, as a multiple of its speed on the real board.
double speed(const Game& game, void (*start)(C82&), C82::Shortcuts shortcuts) {
    Rollext board(game, {});
    start(board.chip());
    constexpr int frames_to_start = 25;
    for (int frame = 0; frame < frames_to_start; ++frame) board.run_frame({});
    board.chip().set_shortcuts(shortcuts);
    const double frames_a_second = fastest_run([&] {
        constexpr uint64_t frames = 4;
        for (uint64_t frame = 0; frame < frames; ++frame) board.run_frame({});
        return frames;
    });
    return frames_a_second * static_cast<double>(board.frame_period()) / 1e9;
}

void compare_speeds(const Game& game) {
    constexpr struct {
        const char* name;
        void (*start)(C82&);
    } programs[] = {{"test game", play_the_game},
                    {"all busy", keep_all_busy},
                    {"all wait", wait_with_all},
                    {"PPs change", change_programs}};
    std::printf("%-12s %10s %10s %10s %10s\n", "times real", "plain", "waiting", "translated", "all");
    for (const auto& program : programs) {
        std::printf("%-12s", program.name);
        for (const C82::Shortcuts shortcuts : {none, only_waiting, only_translated, all}) {
            std::printf(" %10.2f", speed(game, program.start, shortcuts));
            std::fflush(stdout);
        }
        std::printf("\n");
    }
}

// --- Single instructions. They run in slices of 16 cycles, as in a game.

constexpr unsigned copies = 60;
constexpr uint32_t data = memory_address + 0x10000;

// Returns how many nanoseconds an instruction takes in the fastest of many runs. `cycles_each` is how many
// cycles an instruction takes.
template <class Processor>
double cost(Processor& processor, double cycles_each) {
    uint64_t time = processor.time();
    const auto run = [&] {
        constexpr uint64_t slice = 16, slices = 10'000;
        for (uint64_t n = 0; n < slices; ++n) processor.run_until(time += slice);
        return slice * slices;
    };
    const double cycles = fastest_run(run, std::chrono::milliseconds(150));
    return 1e9 / cycles * cycles_each;
}

double cost_on_mp(const char* instruction, C82::Shortcuts shortcuts) {
    C82BareBoard board;
    uint32_t address = memory_address;
    for (unsigned n = 0; n < copies; ++n) {
        std::string text = instruction;
        if (text.ends_with("next")) text.replace(text.size() - 4, 4, hex(address + 4));
        address = assemble_mp(board.chip, address, {text});
    }
    assemble_mp(board.chip, address, {"bsr.a r0, " + hex(memory_address)});
    C82::Mp& mp = board.chip.mp();
    mp.jump(memory_address);
    mp.regs.ie = 1;  // switches floating point on
    for (const unsigned n : {1, 2, 3}) mp.regs.r[n] = n == 1 ? data : 0x40490FDB;
    board.chip.set_shortcuts(shortcuts);
    const uint64_t begin = mp.time();
    while (mp.regs.pc != address) mp.run_until(mp.time() + 1);
    return cost(mp, static_cast<double>(mp.time() - begin) / copies);
}

double cost_on_pp(const char* instruction, C82::Shortcuts shortcuts) {
    C82BareBoard board;
    std::vector<std::string> program(copies, instruction);
    for (const std::string& text : {"jump " + hex(memory_address), std::string("nop"), std::string("nop")})
        program.push_back(text);
    const uint32_t end = assemble_pp(board.chip, memory_address, program);
    C82::Pp& pp = board.chip.pp(0);
    pp.start(memory_address);
    pp.regs.r[8] = 0x8000;
    pp.regs.r[c82_pp::d0 + 1] = 0x12345678;
    board.chip.set_shortcuts(shortcuts);
    const uint64_t begin = pp.time();
    while (pp.regs.pc != end - 8) pp.run_until(pp.time() + 1);
    return cost(pp, static_cast<double>(pp.time() - begin) / (copies + 2));
}

void compare_instructions() {
    constexpr const char* of_mp[] = {
        "addu r2, 1, r2",         "or r2, r3, r2",       "or r2, 0x12345678, r0", "cmp r4, r3, r2",
        "rot6 r4, 3, 0, r2",      "ld.w r4, [r1 + 4]",   "st.w r2, [r1 + 8]",     "bcnd.a eq0.w, r0, next",
        "bcnd.a ne0.w, r0, next", "fmpy.sss r4, r2, r3", "fadd.sss r4, r2, r3",
    };
    constexpr const char* of_pp[] = {
        "nop",
        "add d2, d2, d1",
        "xor d2, d1, 5",
        "shr d2, d1, 5",
        "add d2, d2, d1 || if nn:r",
        "mul0 d3, d1, d1, d2, d2, d3",
        "add d2, d2, d1 || ld.w d3, [a0 + 4]",
        "add d2, d2, d1 || st.w d1, [a0 + 4]",
        "add d2, d2, d1 || ld.h d3, [a0 + 4] || st.w d1, [a8 + 4]",
        "add d2, d2, d1 || mv a2, d1",
        "add d2, d2, d1 || ext.b d3, d1, 1",
    };
    std::printf("\n%-60s %8s %10s\n", "nanoseconds each", "plain", "translated");
    const auto compare = [](std::span<const char* const> instructions, auto cost_of) {
        for (const char* const instruction : instructions)
            std::printf("%-60s %8.2f %10.2f\n", instruction, cost_of(instruction, none),
                        cost_of(instruction, only_translated));
    };
    compare(of_mp, cost_on_mp);
    compare(of_pp, cost_on_pp);
}

}  // namespace

int main(int count, char** arguments) {
    const unsigned frames = count > 1 ? static_cast<unsigned>(std::atoi(arguments[1])) : 200;
    const Game game = slope_game();
    if (game.name.empty()) return 2;
    FrameInputs inputs;
    if (count > 2)
        inputs.picture = {.scale = static_cast<uint32_t>(std::atoi(arguments[2])), .largest_texture = 16384};

    compare_speeds(game);
    compare_instructions();
    std::printf("\nThe test game, with all: ");
    Rollext board(game, {.statistics = true});
    bench(board, frames, inputs);
}
