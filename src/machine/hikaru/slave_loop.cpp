// Skips the loop in which the slave's program waits for a flag. Sh4Core doesn't recognise this loop as idle,
// because each round changes a counter.
#include <algorithm>

#include "base/bytes.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

constexpr int32_t round_cycles = 10;
constexpr uint32_t round_counts = 513;

// True if `ram` holds the loop. Doesn't check the instructions that only run when the counter overflows,
// since skip_slave_loop() never skips a round with an overflow.
bool holds_loop(std::span<const uint8_t> ram, uint32_t loop) {
    constexpr uint16_t head[] = {0xC400, 0xE202, 0x4218, 0x372E, 0xE180};
    const auto word = [&](uint32_t number) {
        return load_le<uint16_t>(&ram[(loop + 2 * number) % ram.size()]);
    };
    for (uint32_t i = 0; i < std::size(head); ++i) {
        if (word(i) != head[i]) return false;
    }
    const uint32_t distance = word(5) & 0x7F;
    return word(5) >> 7 == 0x8F00 >> 7 && distance <= 9 && word(6) == 0x4128 &&
           word(distance + 7) == 0x2008 && word(distance + 8) == 0xE000 &&
           word(distance + 9) == 0x8900 + 245 - distance;
}

}  // namespace

void Hikaru::skip_slave_loop() {
    Sh4Core& core = cores_[Slave];
    Sh4Registers& regs = core.regs;
    const std::span<const uint8_t> ram = memories_.slave_ram;
    const bool flag_in_ram = (regs.gbr >> 25 & 0xF) == 6 && regs.gbr >> 29 != 7;
    if (core.cycles_left() <= round_cycles || regs.r[0] != 0 || regs.r[1] != 0xFF800000 ||
        regs.r[2] != 0x200 || !regs.t || !flag_in_ram || ram[regs.gbr % ram.size()] != 0 ||
        !holds_loop(ram, slave_loop))
        return;
    const auto rounds = std::min<uint32_t>(static_cast<uint32_t>(core.cycles_left() - 1) / round_cycles,
                                           (0xFFFFFFFF - regs.r[7]) / round_counts);
    regs.r[7] += round_counts * rounds;
    core.skip_cycles(static_cast<int32_t>(rounds) * round_cycles);
}

}  // namespace ivra
