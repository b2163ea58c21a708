#include "machine/chips/pic16c71/pic16c71.h"
#include "machine/chips/bench/bench.h"
#include "machine/chips/pic16c71/converter_program.h"

namespace ivra {

// Converts the analog inputs and sends one bit of the results per pulse. No loops are skipped.
BenchResult bench_pic16c71() {
    Pic16c71 pic(converter_program);
    pic.skips_delays = false;
    pic.analog_inputs = {0x12, 0x80, 0xB7, 0x00};

    constexpr double clock = 4'000'000;
    constexpr uint64_t half_pulse = 10;
    const double reached = fastest_run([&] {
        const uint64_t start = pic.cycles();
        while (pic.cycles() < start + static_cast<uint64_t>(clock / 50)) {
            pic.set_port_b(~pic.regs.port_b_inputs);
            pic.run_until(pic.cycles() + half_pulse);
        }
        return pic.cycles() - start;
    });
    return {"PIC16C71", reached, clock};
}

}  // namespace ivra
