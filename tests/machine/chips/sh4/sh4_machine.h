// A small machine for tests of the SH-4. It has memory, and a bus that records all accesses.
#pragma once

#include <csetjmp>
#include <functional>
#include <initializer_list>
#include <optional>
#include <ostream>
#include <string>
#include <vector>

#include "base/fatal.h"
#include "machine/chips/sh4/sh4.h"

namespace ivra {

// Connects one core to 256 KiB of RAM and to a bus that this class implements itself. Code and
// data in RAM are mapped straight into the core, while accesses to other external addresses come
// back through read() and write(), which note them with the core's time. The optional callbacks
// let a test supply values or act in the middle of an instruction. Tests usually call put(), set
// registers in `core`, run it, and then inspect `accesses` and the registers.
class Sh4Machine : public Sh4Bus {
public:
    static constexpr uint32_t ram = 0x0C000000, ram_size = 0x40000;
    static constexpr uint32_t device = 0x10000000;  // reads return the last written value
    static constexpr uint32_t nothing = 0x14000000;

    struct Access {
        char kind;  // 'r', 'w', or '?' if nothing answered
        uint32_t address;
        uint32_t size;
        uint64_t value;
        uint64_t time;
        bool operator==(const Access&) const = default;
        friend std::ostream& operator<<(std::ostream& out, const Access& a) {
            return out << a.kind << a.size << std::hex << " " << a.address << " " << a.value << std::dec
                       << " at " << a.time;
        }
    };

    // Starts at the beginning of RAM in privileged mode, with interrupts neither blocked nor
    // masked. The stack pointer is the end of RAM, because the stack grows downwards.
    explicit Sh4Machine(Sh4Core::Config config = {}) : core(*this, onchip_image, config) {
        core.map(ram, memory);
        core.regs.pc = ram;
        core.regs.vbr = ram + 0x8000;
        core.regs.r[15] = ram + ram_size;
        core.regs.sr = sh4::sr_md;
    }

    void put(uint32_t address, std::initializer_list<uint16_t> words) {
        for (const uint16_t word : words) {
            store_le<uint16_t>(&memory[address - ram], word);
            address += 2;
        }
        // The core may have decoded the old words already, and would go on running them without
        // this call.
        core.memory_changed();
    }
    uint32_t word(uint32_t address) const { return load_le<uint32_t>(&memory[address - ram]); }

    std::optional<uint64_t> read(uint32_t address, uint32_t size) override {
        if (address >= nothing) return {};
        const uint64_t value = on_read ? on_read(address, size) : device_value;
        note({'r', address, size, value, core.time()});
        return value;
    }
    bool write(uint32_t address, uint32_t size, uint64_t value) override {
        // From `nothing` upwards, no device answers. The refusal itself is not noted here; the '?'
        // entry comes from report_unhandled().
        if (address >= nothing) return false;
        device_value = value;
        // The access is noted before the callback runs, so it is on record even if the callback
        // ends the run with a fatal error.
        note({'w', address, size, value, core.time()});
        if (on_write) on_write(address, value);
        return true;
    }
    void report_unhandled(bool, uint32_t address, uint32_t size, uint64_t value) override {
        accesses.push_back({'?', address, size, value, core.time()});
    }
    void at_hook() override {
        if (on_hook) on_hook();
    }

    std::vector<uint8_t> memory = std::vector<uint8_t>(ram_size);
    // This must be declared before `core`, whose constructor receives it.
    std::vector<uint8_t> onchip_image = std::vector<uint8_t>(Sh4OnChip::image_size);
    Sh4Core core;
    uint64_t device_value = 0;
    // If false, note() drops reads and writes. Unhandled accesses are still recorded.
    bool keep_accesses = true;
    std::vector<Access> accesses;
    std::function<uint64_t(uint32_t address, uint32_t size)> on_read;
    std::function<void(uint32_t address, uint64_t value)> on_write;
    std::function<void()> on_hook;

private:
    void note(const Access& access) {
        if (keep_accesses) accesses.push_back(access);
    }
};

// Calls `run`, and returns the text of the fatal error that ended it. Empty if there was no error. This uses
// longjmp(), because exceptions cannot pass through translated code.
inline std::string fatal_text_of(const std::function<void()>& run) {
    // These are static because the hook is a plain function pointer and cannot capture anything.
    // Calls must therefore not be nested.
    static std::string text;
    static std::jmp_buf end;
    text.clear();
    set_fatal_hook([](const char* fatal_text) {
        text = fatal_text;
        std::longjmp(end, 1);
    });
    // setjmp() returns 0 at first, and 1 after the jump from the hook. Both ways lead to the line
    // that removes the hook.
    if (setjmp(end) == 0) run();
    set_fatal_hook(nullptr);
    return text;
}

}  // namespace ivra
