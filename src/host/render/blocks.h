// Puts the uniform blocks of a whole frame into one buffer, one after the other.
#pragma once

#include <cstdint>
#include <cstring>
#include <vector>

namespace ivra {

// Appends a block and returns its offset, a multiple of `alignment`.
template <class Block>
uint32_t add_block(std::vector<uint8_t>& blocks, const Block& block, size_t alignment) {
    const size_t at = blocks.size();
    blocks.resize(at + (sizeof block + alignment - 1) / alignment * alignment);
    std::memcpy(&blocks[at], &block, sizeof block);
    return static_cast<uint32_t>(at);
}

}  // namespace ivra
