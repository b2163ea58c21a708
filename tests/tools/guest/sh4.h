// Runs a guest program on the SH-4.
#pragma once

#include "machine/chips/sh4/sh4.h"
#include "tools/guest/guest.h"

namespace ivra {

// The mask drops the top three address bits, which select a region on the SH-4. A part linked at
// 0x8C010000 is loaded at 0x0C010000, which fits into memory.
inline constexpr GuestMap sh4_guest_map = {
    .processor = EM_SH, .memory_bytes = 0x10000000, .output = 0x18000000, .address_mask = 0x1FFFFFFF};

class Sh4GuestBoard : public Sh4Bus {
public:
    Sh4GuestBoard(Guest& guest, GuestOptions options) : guest_(guest) {
        core_.map(0, guest.memory());
        core_.regs.pc = guest.entry();
        // r15 is the stack pointer and starts at the end of memory. r4 and r5 carry the first two
        // arguments of a function.
        core_.regs.r[15] = static_cast<uint32_t>(guest.memory().size());
        core_.regs.r[4] = guest.argument_count();
        core_.regs.r[5] = guest.argument_pointers();
        // Starts in double precision mode.
        core_.regs.fpscr = sh4::fpscr_pr;
        core_.set_idle_skip(options.skip_idle);
        core_.set_translation(options.translate);
    }

    GuestRun run() {
        GuestRun run = run_to_end(guest_, [&] { core_.run(1'000'000); });
        // Uses the time noted at the program's last store, not the time when the slice returned.
        run.cycles = end_;
        run.instructions = core_.statistics().instructions_run;
        return run;
    }

    std::optional<uint64_t> read(uint32_t, uint32_t) override { return {}; }
    bool write(uint32_t address, uint32_t size, uint64_t value) override {
        // Only 32-bit stores count as output. False tells the core that nothing answered.
        if (size != 4 || !guest_.store(address, static_cast<uint32_t>(value))) return false;
        if (guest_.status()) {
            // Noted before the core is held and its run ended, so that the cycles stop at the
            // exit.
            end_ = core_.time();
            core_.set_run_state(Sh4Core::RunState::Held);
            core_.end_run();
        }
        return true;
    }
    void report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t) override {
        std::fprintf(stderr, "%s of %u bytes at %08X, where nothing answers (pc %08X)\n",
                     write ? "write" : "read", size, address, core_.regs.pc);
    }

private:
    Guest& guest_;
    // Must be declared before `core_`, whose constructor receives it.
    std::vector<uint8_t> onchip_image_ = std::vector<uint8_t>(Sh4OnChip::image_size);
    Sh4Core core_{*this, onchip_image_, {}};
    uint64_t end_ = 0;
};

// `arguments` may begin with --interpret and --no-idle-skip. The program gets the rest.
inline std::optional<GuestRun> run_sh4_guest(const std::string& file, std::span<char* const> arguments) {
    // Shortens `arguments`, so load() must come after it.
    const GuestOptions options = take_guest_options(arguments);
    auto guest = Guest::load(sh4_guest_map, file, arguments);
    if (!guest) return {};
    return Sh4GuestBoard(*guest, options).run();
}

}  // namespace ivra
