// A board for a TMS320C82, with a megabyte of memory and a log of everything else that the chip accesses.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/text.h"
#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/pp.h"
#include "machine/chips/c82/programs.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

// Gives the chip a megabyte of RAM for programs and answers the accesses that go elsewhere.
// advance() moves the board's clock, and the calls that access data check their time against it
// before they add a line to the log; only reads of the clock address stay out of the log. A test
// can set change_period to make the board change at regular times, which exposes a chip that runs
// past a change without calling advance().
class C82Board : public C82Bus {
public:
    static constexpr uint32_t memory_address = 0x40000000;
    static constexpr uint32_t clock_address = 0x60000000;  // returns the time of the board's last change
    static constexpr uint32_t wait = 0x00208000;  // bsr.a r0, which branches to itself and takes 2 cycles

    std::vector<uint8_t> memory = std::vector<uint8_t>(1 << 20);
    std::vector<std::string> log;
    uint64_t change_period = C82::never;
    C82 chip{*this};

    C82Board() {
        chip.map_ram(memory_address, memory);
        // With an empty program, start() only stores the waiting instruction, so the MP idles 256
        // bytes below the end of the memory until a test starts something else.
        start(memory_address + 0xFFF00, {});
    }

    uint8_t* at(uint32_t address) { return chip.writable_at(address, C82::mp_reach); }
    uint32_t word(uint32_t address) { return load_be<uint32_t>(at(address)); }
    void put(uint32_t address, std::initializer_list<uint32_t> words) {
        for (const uint32_t value : words) {
            store_be<uint32_t>(at(address), value);
            address += 4;
        }
    }
    // Returns the address after the program.
    uint32_t assemble(uint32_t address, std::initializer_list<const char*> program) {
        return c82_programs::assemble_mp(chip, address, program);
    }
    // Puts the waiting instruction right after the program, so that the MP stays there instead of
    // running into whatever the memory holds next.
    void start(uint32_t address, std::initializer_list<const char*> program) {
        put(assemble(address, program), {wait});
        chip.mp().jump(address);
    }
    void run(uint64_t cycles) { chip.run_until(chip.time() + cycles); }

private:
    uint64_t advance(uint64_t time) override {
        EXPECT_GE(time, advanced_to_);
        advanced_to_ = time;
        // Rounds down to a multiple of the period: with a period of 100, time 250 gives 200, and
        // the next change is at 300.
        last_change_ = time - time % change_period;
        return next_change();
    }
    uint64_t next_change() const {
        return change_period != C82::never ? last_change_ + change_period : C82::never;
    }
    // An access at the very time of the next change is already too late, because the chip must
    // call advance() first.
    void expect_sound(uint64_t time) const {
        EXPECT_GE(time, advanced_to_);
        EXPECT_LT(time, next_change());
    }

    uint64_t read(uint32_t address, unsigned bytes, uint64_t time) override {
        expect_sound(time);
        if (address == clock_address) return last_change_;
        log.push_back(format_text("read%u %x", bytes, address));
        // Depends on the address alone, so tests can predict it: 0x60000012 gives 0x12 for any
        // width.
        return address & 0xFF;
    }
    void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) override {
        expect_sound(time);
        log.push_back(format_text("write%u %x %llx", bytes, address, static_cast<unsigned long long>(value)));
    }
    void peripheral_read(uint32_t address, uint64_t time) override {
        expect_sound(time);
        log.push_back(format_text("take %x", address));
    }
    void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) override {
        expect_sound(time);
        log.push_back(format_text("give %x %x", address, bytes));
    }
    void xpt_begun(unsigned number, uint64_t time) override {
        log.push_back(format_text("xpt%u at %llu", number, static_cast<unsigned long long>(time)));
    }

    uint64_t advanced_to_ = 0;
    uint64_t last_change_ = 0;
};

}  // namespace ivra
