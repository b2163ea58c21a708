/*
 * Hands out parts of large blocks of card memory. Memory::take() picks a memory type, looks for
 * room in blocks of the same type and use, and adds a block if there is none. The Piece it returns
 * remembers its block and frees its range when destroyed. Blocks live in a std::list because
 * pieces point to them, and these pointers must survive when other blocks come and go. Destroy all
 * pieces before the Memory object.
 */
#include "host/vk/memory.h"

#include <algorithm>
#include <utility>

namespace ivra::vk {

namespace {

constexpr uint64_t block_size = 32 << 20;
// A piece of this size or more gets a block of its own. Freeing the piece also frees the block.
constexpr uint64_t large = block_size / 4;

}  // namespace

// The gap before an aligned start stays free. If 10 to 100 is free, 20 bytes aligned to 16 start
// at 16 and leave 10 to 16 and 36 to 100. The alignment must not be 0.
std::optional<uint64_t> FreeRanges::take(uint64_t size, uint64_t alignment) {
    const auto start_in = [&](uint64_t offset) { return (offset + alignment - 1) / alignment * alignment; };
    const auto found = std::ranges::find_if(ranges_, [&](const auto& range) {
        return start_in(range.first) + size <= range.first + range.second;
    });
    if (found == ranges_.end()) return {};
    const auto [offset, free] = *found;
    const uint64_t start = start_in(offset), end = start + size;
    ranges_.erase(found);
    if (start > offset) ranges_.emplace(offset, start - offset);
    if (end < offset + free) ranges_.emplace(end, offset + free - end);
    return start;
}

// With 0 to 16 and 48 to 64 free, giving back 16 to 48 first grows to 16 to 64 and then joins the
// range at 0, which leaves 0 to 64.
void FreeRanges::give_back(uint64_t offset, uint64_t size) {
    auto after = ranges_.lower_bound(offset);
    if (after != ranges_.end() && after->first == offset + size) {
        size += after->second;
        after = ranges_.erase(after);
    }
    if (after != ranges_.begin()) {
        const auto before = std::prev(after);
        if (before->first + before->second == offset) {
            before->second += size;
            return;
        }
    }
    ranges_.emplace(offset, size);
}

Memory::Memory(const Context& context) : context_(context) {
    context.vk.vkGetPhysicalDeviceMemoryProperties(context.card.device, &kinds_);
}

Memory::~Memory() {
    while (!blocks_.empty()) free_block(blocks_.begin());
}

std::optional<uint32_t> Memory::type_for(uint32_t allowed, MemoryUse use) const {
    constexpr VkMemoryPropertyFlags shared =
        VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
    constexpr VkMemoryPropertyFlags wanted_for_card[] = {VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT, 0};
    // Cached memory comes first because the processor reads it faster. Both choices are coherent,
    // so writes need no flush.
    constexpr VkMemoryPropertyFlags wanted_for_both[] = {shared | VK_MEMORY_PROPERTY_HOST_CACHED_BIT, shared};
    for (const VkMemoryPropertyFlags wanted : use == MemoryUse::Shared ? wanted_for_both : wanted_for_card)
        for (uint32_t i = 0; i < kinds_.memoryTypeCount; ++i)
            if ((allowed >> i & 1) && (kinds_.memoryTypes[i].propertyFlags & wanted) == wanted) return i;
    return {};
}

std::optional<Memory::Piece> Memory::take(const VkMemoryRequirements& needs, MemoryUse use) {
    const std::optional<uint32_t> type = type_for(needs.memoryTypeBits, use);
    if (!type) return {};
    const bool is_large = needs.size >= large;
    for (Block& block : blocks_) {
        if (is_large || block.has_one_owner || block.type != *type || block.use != use) continue;
        if (const auto offset = block.free.take(needs.size, needs.alignment))
            return Piece(*this, block, *offset, needs.size);
    }
    Block* const added = add_block(*type, use, is_large ? needs.size : block_size, is_large);
    if (!added) return {};
    // A new block is free from offset 0, which fits any alignment, and is at least as large as the
    // piece, so this take() succeeds.
    return Piece(*this, *added, *added->free.take(needs.size, needs.alignment), needs.size);
}

Memory::Block* Memory::add_block(uint32_t type, MemoryUse use, uint64_t size, bool has_one_owner) {
    const VkMemoryAllocateInfo info = {
        .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO, .allocationSize = size, .memoryTypeIndex = type};
    VkDeviceMemory memory{};
    if (context_.vk.vkAllocateMemory(context_.device, &info, nullptr, &memory)) return nullptr;
    void* shared = nullptr;
    if (use == MemoryUse::Shared &&
        context_.vk.vkMapMemory(context_.device, memory, 0, VK_WHOLE_SIZE, 0, &shared)) {
        context_.vk.vkFreeMemory(context_.device, memory, nullptr);
        return nullptr;
    }
    return &blocks_.emplace_back(
        Block{memory, type, use, static_cast<uint8_t*>(shared), has_one_owner, FreeRanges(size)});
}

void Memory::free_block(std::list<Block>::iterator block) {
    context_.vk.vkFreeMemory(context_.device, block->memory, nullptr);
    blocks_.erase(block);
}

Memory::Piece::~Piece() {
    if (!owner_) return;
    // A block with several owners stays allocated even when it becomes empty, ready for later
    // pieces.
    if (!block_->has_one_owner) {
        block_->free.give_back(offset_, size_);
        return;
    }
    const auto is_mine = [this](const Block& block) { return &block == block_; };
    owner_->free_block(std::ranges::find_if(owner_->blocks_, is_mine));
}

// Moving swaps, so a piece moved into a new one is left without an owner and its destructor does
// nothing. After an assignment, the other piece holds the old range and frees it later.
void Memory::Piece::swap(Piece& other) noexcept {
    std::swap(owner_, other.owner_);
    std::swap(block_, other.block_);
    std::swap(offset_, other.offset_);
    std::swap(size_, other.size_);
}

}  // namespace ivra::vk
