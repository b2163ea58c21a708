// A board for a TMS320C82 with memory that is mapped into the chip, and nothing else.
#pragma once

#include <cstddef>
#include <cstdint>

#include "base/zeroed_memory.h"
#include "machine/chips/c82/c82.h"

namespace ivra {

class C82BareBoard : public C82Bus {
public:
    static constexpr uint32_t memory_address = 0x40000000;
    static constexpr size_t memory_bytes = 16 << 20;
    C82 chip{*this};

    C82BareBoard() { chip.map_ram(memory_address, memory_); }

private:
    uint64_t advance(uint64_t) override { return C82::never; }
    uint64_t read(uint32_t, unsigned, uint64_t) override { return 0; }
    void write(uint32_t, unsigned, uint64_t, uint64_t) override {}
    void peripheral_read(uint32_t, uint64_t) override {}
    void peripheral_write(uint32_t, uint8_t, uint64_t) override {}
    void xpt_begun(unsigned, uint64_t) override {}

    ZeroedVector<uint8_t> memory_ = ZeroedVector<uint8_t>(memory_bytes);
};

}  // namespace ivra
