// Runs a guest program on the 68020.
#pragma once

#include "machine/chips/m68020/m68020.h"
#include "tools/guest/guest.h"

namespace ivra {

// Output starts right where memory ends: 0xF00000 prints and 0xF00004 takes the exit status.
inline constexpr GuestMap m68020_guest_map = {
    .processor = EM_68K, .memory_bytes = 0xF00000, .output = 0xF00000, .address_mask = 0xFFFFFF};

// Here every access, to memory too, goes through the bus methods, which check the address
// themselves.
class M68020GuestBoard : public M68020Bus {
public:
    explicit M68020GuestBoard(Guest& guest) : guest_(guest), memory_(guest.memory()) {
        core_.regs.pc = guest.entry();
        // The first instruction calls main(), which expects its arguments on the stack.
        core_.regs.sp() = m68020_guest_map.memory_bytes - 8;
        // The count goes to 0xEFFFF8 and the pointers to 0xEFFFFC. The call then pushes its return
        // address below them, which is where main() looks for its arguments.
        write32(core_.regs.sp(), guest.argument_count());
        write32(core_.regs.sp() + 4, guest.argument_pointers());
        core_.regs.vbr = vectors;
    }

    GuestRun run() {
        uint64_t instructions = 0;
        // The status is checked after each instruction, so nothing has to stop the core when the
        // program ends.
        GuestRun run = run_to_end(guest_, [&] {
            core_.step();
            ++instructions;
        });
        run.cycles = core_.cycles;
        run.instructions = instructions;
        return run;
    }

    uint8_t read8(uint32_t address) override { return read<uint8_t>(address); }
    uint16_t read16(uint32_t address) override { return read<uint16_t>(address); }
    uint32_t read32(uint32_t address) override { return read<uint32_t>(address); }
    void write8(uint32_t address, uint8_t value) override { write(address, value); }
    void write16(uint32_t address, uint16_t value) override { write(address, value); }
    void write32(uint32_t address, uint32_t value) override {
        // Memory is tried first. A store beyond it that is no output address still reaches
        // write(), which reports it.
        if (address < memory_.size() || !guest_.store(address, value)) write(address, value);
    }

private:
    // The vectors lie outside memory, so that an exception ends the program.
    static constexpr uint32_t vectors = 0xFF0000;

    template <class T>
    T read(uint32_t address) {
        // Guest memory holds big-endian numbers, as the 68020 expects, whatever the byte order of
        // this computer.
        if (address < memory_.size()) [[likely]]
            return load_be<T>(&memory_[address]);
        nothing("read", address);
        return 0;
    }
    template <class T>
    void write(uint32_t address, T value) {
        if (address < memory_.size()) [[likely]]
            store_be<T>(&memory_[address], value);
        else
            nothing("write", address);
    }
    void nothing(const char* access, uint32_t address) {
        // An exception fetches its handler's address from the vector table, four bytes for each
        // vector. A read at 0xFF0010 thus means exception 0x10 / 4 = 4.
        if (address >= vectors)
            std::fprintf(stderr, "exception %u at %08X\n", (address - vectors) / 4,
                         core_.instruction_address());
        else
            std::fprintf(stderr, "%s at %06X, where nothing answers (pc %08X)\n", access, address,
                         core_.instruction_address());
        // Sets exit status 1, so that run_to_end() stops after the current instruction.
        guest_.store(m68020_guest_map.output + 4, 1);
    }

    Guest& guest_;
    // A view of the guest's own memory, so the guest must outlive the board.
    std::span<uint8_t> memory_;
    M68020Core core_{*this};
};

// Takes no options: even a leading --interpret goes to the program.
inline std::optional<GuestRun> run_m68020_guest(const std::string& file, std::span<char* const> arguments) {
    auto guest = Guest::load(m68020_guest_map, file, arguments);
    if (!guest) return {};
    return M68020GuestBoard(*guest).run();
}

}  // namespace ivra
