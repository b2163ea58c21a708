#include <string>

#include "base/bytes.h"
#include "machine/chips/bench/bench.h"
#include "machine/chips/c82/pp_assembler.h"
#include "tools/step_tests_c82.h"

namespace ivra {

// Lights the texels of a line and puts them into a picture, a pixel in ten cycles.
BenchResult bench_c82_pp() {
    constexpr uint32_t start = 0x40000000, loop = start + 7 * 8;
    const std::string program[] = {
        "set a0, 0x0",
        "set a1, 0x400",
        "set a8, 0x8000",
        "set le0, " + hex(loop + 9 * 8),
        "set lrs0, 99",
        "nop",
        "nop",
        "add d1, d1, d2 || ld.h d3, [a0] + 1 *",
        "shr d4, d1, 16 || ld.w d5, [a8] + 1 *",
        "mul0 d6, d3, d5, d4, d4, d2",
        "shr d7, d6, 24",
        "and d7, d7, 31",
        "sub d0, d4, d7 || ext.b d3, d5, 1",
        "bool3.0C d3, d3, 5 || if nn:r",
        "add d7, d7, d3",
        "or d6, d7, d4 || st.h d7, [a1] + 1 * || ld.h d4, [a8 + 2]",
        "xor d2, d6, 1",
        "jump " + hex(start),
        "nop",
        "nop",
    };
    c82_steps::Board board;
    for (uint32_t address = start; const std::string& line : program) {
        store_be<uint64_t>(board.byte_at(address), C82PpAssembler::assemble(line));
        address += 8;
    }
    C82::Pp& pp = board.chip.pp(0);
    pp.start(start);
    constexpr double clock = C82::clock_hz;
    const double reached = fastest_run([&] {
        const uint64_t time = pp.time();
        pp.run_until(time + static_cast<uint64_t>(clock / 50));
        return pp.time() - time;
    });
    return {"C82 (PP)", reached, clock};
}

}  // namespace ivra
