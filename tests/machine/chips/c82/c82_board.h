// A board for a TMS320C82, with a megabyte of memory and a log of all else that the chip asks for.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/text.h"
#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/mp.h"
#include "machine/chips/c82/pp.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

class C82Board : public C82Bus {
public:
    static constexpr uint32_t memory_address = 0x40000000;

    std::vector<uint8_t> memory = std::vector<uint8_t>(1 << 20);
    std::vector<std::string> log;
    uint64_t next_change = C82::never;
    C82 chip{*this};

    C82Board() {
        chip.map_ram(memory_address, memory);
        wait_at(memory_address + 0xFFF00);
    }

    uint8_t* at(uint32_t address) { return chip.writable_at(address, C82::mp_reach); }
    uint32_t word(uint32_t address) { return load_be<uint32_t>(at(address)); }
    void put(uint32_t address, std::initializer_list<uint32_t> words) {
        for (const uint32_t value : words) {
            store_be<uint32_t>(at(address), value);
            address += 4;
        }
    }
    void start(uint32_t address, std::initializer_list<uint32_t> program) {
        put(address, program);
        chip.mp().jump(address);
    }
    void wait_at(uint32_t address) { start(address, {0x00208000}); }  // bsr.a r0, itself
    void run(uint64_t cycles) { chip.run_until(chip.time() + cycles); }

private:
    uint64_t advance(uint64_t time) override { return next_change > time ? next_change : C82::never; }
    uint64_t read(uint32_t address, unsigned bytes, uint64_t) override {
        log.push_back(format_text("read%u %x", bytes, address));
        return 0;
    }
    void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t) override {
        log.push_back(format_text("write%u %x %llx", bytes, address, static_cast<unsigned long long>(value)));
    }
    void peripheral_read(uint32_t address, uint64_t) override {
        log.push_back(format_text("take %x", address));
    }
    void peripheral_write(uint32_t address, uint8_t bytes, uint64_t) override {
        log.push_back(format_text("give %x %x", address, bytes));
    }
    void xpt_begun(unsigned number, uint64_t time) override {
        log.push_back(format_text("xpt%u at %llu", number, static_cast<unsigned long long>(time)));
    }
};

}  // namespace ivra
