#include "machine/chips/bench/bench.h"
#include "machine/chips/c82/bare_board.h"
#include "machine/chips/c82/programs.h"

namespace ivra {

// Rotates the points of a scene while the other processors wait.
BenchResult bench_c82_mp() {
    C82BareBoard board;
    c82_programs::divide_points(board.chip);
    constexpr uint64_t step = 200'000;
    const double reached = fastest_run([&] {
        board.chip.run_until(board.chip.time() + step);
        return step;
    });
    return {"C82 (MP)", reached, C82::clock_hz};
}

}  // namespace ivra
