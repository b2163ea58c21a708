// The graphics chips' registers: plain words that are looked up by address. The side effects of accesses are
// in registers.cpp.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "base/fatal.h"

namespace ivra::hikaru {

struct GpuRegisters {
    enum Address : uint32_t {
        // The picture side, which runs the command lists
        TransferTable = 0x1500000C,
        TransferCount = 0x15000010,
        TransferBusy = 0x15000014,
        ListControl = 0x15000058,  // 3 starts a command list
        ListAddress = 0x15000070,
        ListStack = 0x15000074,
        InterruptMask = 0x15000084,  // a set bit masks its interrupt
        InterruptStatus = 0x15000088,
        TexelOrder = 0x1500008C,

        // The display side, which shows the pictures
        FirstSource = 0x1A000008,  // from here to LastSource: bit 0 of each register is an interrupt request
        VerticalBlank = 0x1A00000C,
        ListEnd = 0x1A000010,
        LastSource = 0x1A000014,
        DisplayStatus = 0x1A000018,  // bits 0 to 3: the interrupt requests in the four registers above
        Line = 0x1A00001C,
        Busy = 0x1A000024,
        Layers = 0x1A000180,
        Blit = 0x1A040000,
    };
    enum Interrupt : uint32_t { TransfersDone = 1 << 0, ListDone = 1 << 2, Display = 1 << 7 };

    static constexpr uint32_t list_runs = 3, linear_texels = 0x02020202, interleaved_texels = 0x01010101;

    constexpr uint32_t& operator[](uint32_t address) { return words[index(address)]; }
    constexpr uint32_t operator[](uint32_t address) const { return words[index(address)]; }

    std::span<uint32_t> picture_side() { return std::span(words).first(64); }
    std::span<uint32_t> display_side() { return std::span(words).subspan(64); }

    std::array<uint32_t, 173> words{};

private:
    struct Block {
        uint32_t address, count;
    };
    static constexpr Block blocks[] = {{0x15000000, 64}, {0x1A000000, 65}, {0x1A000180, 16},
                                       {0x1A000200, 16}, {0x1A040000, 4},  {0x18001000, 8}};

    static constexpr size_t index(uint32_t address) {
        size_t first = 0;
        for (const Block& block : blocks) {
            if (address - block.address < block.count * 4) return first + (address - block.address) / 4;
            first += block.count;
        }
        fatal("no register at %08X", address);
    }
};

}  // namespace ivra::hikaru
