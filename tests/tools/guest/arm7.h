// Runs a guest program on the ARM7.
#pragma once

#include "machine/chips/arm7/arm7.h"
#include "tools/guest/guest.h"

namespace ivra {

// Memory ends below the output addresses, so a store to 0x18000000 or 0x18000004 cannot hit it.
inline constexpr GuestMap arm7_guest_map = {
    .processor = EM_ARM, .memory_bytes = 0x10000000, .output = 0x18000000};

// The core gets the memory directly. The access methods here are for what lies outside it: a
// 32-bit store may be output, and anything else ends the program with an error.
class Arm7GuestBoard : public Arm7Bus {
public:
    explicit Arm7GuestBoard(Guest& guest, GuestOptions options = {}) : guest_(guest) {
        core_.map_ram(guest.memory(), arm7_guest_map.memory_bytes);
        core_.regs.jump(guest.entry());
        // The ARM calling convention passes the first two arguments in r0 and r1, r13 is the stack
        // pointer. The stack grows down from the end of memory.
        core_.regs.r[0] = guest.argument_count();
        core_.regs.r[1] = guest.argument_pointers();
        core_.regs.r[13] = arm7_guest_map.memory_bytes;
        core_.set_translation(options.translate);
        core_.set_idle_skip(options.skip_idle);
    }

    GuestRun run() {
        uint64_t cycles = 0;
        // A slice may end early through end_run(), so the cycles that each one really took are
        // added up.
        GuestRun run = run_to_end(guest_, [&] { cycles += core_.run(1'000'000); });
        run.cycles = cycles;
        run.instructions = core_.instructions;
        return run;
    }

    uint8_t read8(uint32_t address) override { return static_cast<uint8_t>(nothing("read", address)); }
    uint16_t read16(uint32_t address) override { return static_cast<uint16_t>(nothing("read", address)); }
    uint32_t read32(uint32_t address) override { return nothing("read", address); }
    void write8(uint32_t address, uint8_t) override { nothing("write", address); }
    void write16(uint32_t address, uint16_t) override { nothing("write", address); }
    void write32(uint32_t address, uint32_t value) override {
        if (!guest_.store(address, value)) nothing("write", address);
        // Without this, the core would run on past the program's end until its slice is used up.
        if (guest_.status()) core_.end_run();
    }
    // Unlike the reads above, this neither prints an error nor ends the program.
    uint64_t peek(uint32_t, uint32_t) override { return ~uint64_t{0}; }

private:
    // Ends the program, which would otherwise go on for ever.
    uint32_t nothing(const char* access, uint32_t address) {
        std::fprintf(stderr, "%s at %08X, where nothing answers (pc %08X)\n", access, address,
                     core_.regs.pc() - 4);
        // Has the same effect as a program that stores exit status 1 itself.
        guest_.store(arm7_guest_map.output + 4, 1);
        core_.end_run();
        return 0xFFFFFFFF;
    }

    Guest& guest_;
    Arm7Core core_{*this};
};

// `arguments` may begin with --interpret and --no-idle-skip. The program gets the rest.
inline std::optional<GuestRun> run_arm7_guest(const std::string& file, std::span<char* const> arguments) {
    // Must come before load(), because it removes the options from `arguments`.
    const GuestOptions options = take_guest_options(arguments);
    auto guest = Guest::load(arm7_guest_map, file, arguments);
    if (!guest) return {};
    return Arm7GuestBoard(*guest, options).run();
}

}  // namespace ivra
