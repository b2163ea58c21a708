// The card's memory. Cards allow only a few thousand allocations, so images share large blocks of memory, and
// buffers share other blocks.
#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <optional>

#include "host/vk/context.h"

namespace ivra::vk {

// The free ranges of a block. take() uses the first range that is large enough, and give_back() joins
// neighbouring ranges.
class FreeRanges {
public:
    explicit FreeRanges(uint64_t size) : ranges_{{0, size}} {}

    std::optional<uint64_t> take(uint64_t size, uint64_t alignment);
    void give_back(uint64_t offset, uint64_t size);
    const std::map<uint64_t, uint64_t>& ranges() const { return ranges_; }  // offset and size of each range

private:
    std::map<uint64_t, uint64_t> ranges_;
};

enum class MemoryUse : uint8_t {
    Images,   // only for the card
    Buffers,  // only for the card
    Shared    // buffers that the processor reads and writes
};

class Memory {
public:
    explicit Memory(const Context& context);
    ~Memory();
    Memory(const Memory&) = delete;
    Memory& operator=(const Memory&) = delete;

    // A part of a block. Destroying this object frees the part.
    class Piece;
    std::optional<Piece> take(const VkMemoryRequirements& needs, MemoryUse use);  // empty if the card is full

private:
    struct Block {
        VkDeviceMemory memory;
        uint32_t type;
        MemoryUse use;
        uint8_t* shared;  // the block's address for the processor; null if only the card can use it
        bool has_one_owner;
        FreeRanges free;
    };

    std::optional<uint32_t> type_for(uint32_t allowed, MemoryUse use) const;
    Block* add_block(uint32_t type, MemoryUse use, uint64_t size, bool has_one_owner);
    void free_block(std::list<Block>::iterator block);

    const Context& context_;
    VkPhysicalDeviceMemoryProperties kinds_;
    std::list<Block> blocks_;
};

class Memory::Piece {
public:
    Piece() = default;
    Piece(Piece&& other) noexcept { swap(other); }
    Piece& operator=(Piece&& other) noexcept {
        swap(other);
        return *this;
    }
    ~Piece();

    VkDeviceMemory memory() const { return block_->memory; }
    uint64_t offset() const { return offset_; }
    uint8_t* shared() const { return block_->shared ? block_->shared + offset_ : nullptr; }

private:
    friend class Memory;
    Piece(Memory& owner, Block& block, uint64_t offset, uint64_t size)
        : owner_(&owner), block_(&block), offset_(offset), size_(size) {}
    void swap(Piece& other) noexcept;

    Memory* owner_ = nullptr;
    Block* block_ = nullptr;
    uint64_t offset_ = 0, size_ = 0;
};

}  // namespace ivra::vk
