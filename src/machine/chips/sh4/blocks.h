// Blocks of decoded instructions, found by the address of their first instruction.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <span>
#include <vector>

#include "machine/chips/sh4/instruction.h"

namespace ivra {

struct Sh4Block {
    uint32_t start = 1;       // PC of the first instruction; odd only if there is no block
    uint32_t count = 0;       // instructions, without the delay slot of the last
    uint64_t generation = 0;  // the core's generation when the code was last compared with memory
    const Sh4Op* ops = nullptr;
    std::span<const uint8_t> code;     // in the board's memory, delay slot included
    const uint8_t* decoded = nullptr;  // a copy of `code`, made when it was decoded
};

class Sh4Blocks {
public:
    static constexpr size_t most_instructions = 64;

    Sh4Blocks();

    // The block that starts at `pc`. If there is none, an empty block whose `start` is odd.
    Sh4Block& at(uint32_t pc) const { return *(*pages_[pc >> 12])[pc >> 1 & 0x7FF]; }

    // Decodes at most `most` instructions from `code` into a block, which replaces any older block at `pc`.
    // If the last one is a branch, its delay slot is decoded in addition. Null if the first instruction is a
    // branch whose delay slot is not in `code`.
    Sh4Block* add(uint32_t pc, std::span<const uint8_t> code, size_t most);

    size_t count() const { return blocks_.size(); }
    bool full() const;
    void clear();

private:
    using Page = std::array<Sh4Block*, 2048>;

    Sh4Block nowhere_;
    Page empty_page_;
    std::vector<Page*> pages_;  // one for each 4 KiB of the program's addresses
    std::vector<std::pair<uint32_t, std::unique_ptr<Page>>> used_pages_;
    std::deque<Sh4Block> blocks_;
    std::unique_ptr<Sh4Op[]> ops_;
    std::unique_ptr<uint8_t[]> code_;
    size_t ops_used_ = 0;
    size_t code_used_ = 0;
};

}  // namespace ivra
