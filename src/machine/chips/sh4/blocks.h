// Blocks of decoded instructions, indexed by the address of their first instruction.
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
    uint32_t start = 1;       // address of the first instruction, or 1 if there is no block
    uint32_t count = 0;       // number of instructions, not counting a delay slot at the end
    uint64_t generation = 0;  // the core's generation when the code was last compared with memory
    const Sh4Op* ops = nullptr;
    std::span<const uint8_t> code;     // the block in the board's memory, including a delay slot at the end
    const uint8_t* decoded = nullptr;  // a copy of `code`, made when it was decoded
};

class Sh4Blocks {
public:
    static constexpr size_t most_instructions = 64;

    Sh4Blocks();

    // Returns the block that starts at `pc`, or an empty block if there is none. Ignores bit 0 of `pc`.
    Sh4Block& at(uint32_t pc) const { return *(*pages_[pc >> 12])[pc >> 1 & 0x7FF]; }

    // Decodes a block of up to `most` instructions from `code`, plus a delay slot if the last instruction has
    // one. The new block replaces any older block at `pc`. Null if the first instruction has a delay slot
    // that isn't in `code`.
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
