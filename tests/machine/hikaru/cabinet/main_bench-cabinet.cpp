// Measures how much of a processor core Ivra needs to run the cabinet's boards at full speed: first with
// programs that only wait, then with programs that work. Also measures a network board in a ring, including
// all threads of its link.
#include <array>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <thread>
#include <vector>

#include "machine/chips/bench/bench.h"
#include "machine/hikaru/cabinet/cabinet.h"
#include "machine/hikaru/cabinet/network/link.h"
#include "machine/hikaru/cabinet/network/program.h"

namespace ivra::hikaru {
namespace {

void run_cabinet() {
    const std::vector<uint8_t> waits = {0x3A, 0x00, 0x80, 0xB7, 0x28, 0xFA};  // ld a,(8000h); or a; jr z,$-4
    const std::vector<uint8_t> works = {0x21, 0x00, 0x80, 0x34,
                                        0x23, 0x18, 0xF9};  // ld hl,8000h; inc (hl); …
    for (const bool own_program : {false, true}) {
        for (const bool waiting : {true, false}) {
            std::vector<uint8_t> io_rom = waiting ? waits : works;
            io_rom.resize(own_program ? Io837_13741::rom_bytes : 0);
            std::array<uint8_t, Mie::shared_bytes> memory{};
            CabinetSetup setup;
            setup.mie_rom = waiting ? waits : works;
            setup.mie_memory = memory;
            setup.io_board = "837-13741";
            setup.io_rom = io_rom;
            setup.drive_board = {.first_output = own_program, .rom = io_rom};
            Cabinet cabinet(setup);

            constexpr uint32_t line = 6305;
            const double reached = fastest_run([&] {
                for (unsigned i = 0; i < 528; ++i) cabinet.run(line);
                return 528 * line;
            });
            std::printf("%s: %.2f %%\n", waiting ? "waiting" : "working", 100.0 * setup.sh4_clock / reached);
        }
    }
}

void run_ring() {
    NetworkLinkSetup setup;
    setup.settings.board = NetBoardMode::Ring;
    NetworkLink link(setup);
    if (!link.has_board()) return;
    constexpr uint32_t memory = 0x700, board_register = 0x40000;  // addresses to poll
    for (const uint32_t address : {memory, board_register}) {
        start_net_program({{NetStep::WaitFor, address, 0xFFFF}},
                          [&](uint32_t offset, uint32_t value) { link.write(offset, 4, value); });
        const std::clock_t begin = std::clock();
        std::this_thread::sleep_for(std::chrono::seconds(1));
        std::printf("%s: %.2f %%\n", address == memory ? "waiting" : "working",
                    100.0 * static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC);
    }
}

}  // namespace
}  // namespace ivra::hikaru

int main() {
    ivra::hikaru::run_cabinet();
    ivra::hikaru::run_ring();
}
