/*
 * Measures the speed of PP 0 by advancing it alone, a fiftieth of a second at a time.
 */
#include "machine/chips/bench/bench.h"
#include "machine/chips/c82/bare_board.h"
#include "machine/chips/c82/programs.h"

namespace ivra {

// Applies light to texels. No other processor runs.
BenchResult bench_c82_pp() {
    C82BareBoard board;
    c82_programs::light_texels(board.chip, 0);
    C82::Pp& pp = board.chip.pp(0);
    constexpr double clock = C82::clock_hz;
    const double reached = fastest_run([&] {
        const uint64_t time = pp.time();
        pp.run_until(time + static_cast<uint64_t>(clock / 50));
        // Counting by the PP's own time stays right even if a run ends past its target.
        return pp.time() - time;
    });
    return {"C82 (PP)", reached, clock};
}

}  // namespace ivra
