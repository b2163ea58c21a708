/*
 * Makes, writes and deletes the buffers behind the host's handles, and fetches single numbers from
 * them. Vertex, index and uniform buffers are in shared memory and have several versions, so that
 * a write can go to one that the card has finished reading. Storage buffers have one version,
 * which is changed by a copy recorded among the draws. Both ways, and the readbacks, depend on the
 * submission numbers of `commands_` to know when the card is done.
 */
#include <algorithm>
#include <bit>
#include <cstring>

#include "host/vk/vk_drawing.h"

namespace ivra {

vk::Buffer VkDrawing::make_memory(BufferUse use, uint64_t bytes) {
    // Vulkan does not allow buffers of size zero, so even an empty buffer gets four bytes.
    constexpr uint64_t least = 4;
    constexpr VkBufferUsageFlags copied = VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_TRANSFER_DST_BIT;
    // Storage buffers are copied into by write_storage() and out of by request_readback(), so they
    // need both copy flags.
    if (use == BufferUse::Storage)
        return vk::make_buffer(context_, memory_, std::max(bytes, least),
                               VK_BUFFER_USAGE_STORAGE_BUFFER_BIT | copied, vk::MemoryUse::Buffers);
    const VkBufferUsageFlags usage = use == BufferUse::Vertices  ? VK_BUFFER_USAGE_VERTEX_BUFFER_BIT
                                     : use == BufferUse::Indices ? VK_BUFFER_USAGE_INDEX_BUFFER_BIT
                                                                 : VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT;
    // Rounding up to a power of two leaves room to grow: 100 bytes get 128, and a later write of
    // 120 still fits.
    return vk::make_buffer(context_, memory_, std::bit_ceil(std::max(bytes, least)), usage,
                           vk::MemoryUse::Shared);
}

HostBuffer VkDrawing::make_buffer(BufferUse use, size_t bytes) {
    between_passes("making a buffer");
    const HostBuffer handle{++last_handle_};
    Buffer& made = buffers_[handle];
    made.use = use;
    // There is a version from the start, so write_storage() can use versions[0] before anything
    // was written.
    made.versions.push_back({make_memory(use, bytes)});
    return handle;
}

void VkDrawing::write_buffer(HostBuffer handle, std::span<const uint8_t> bytes) {
    between_passes("writing a buffer");
    Buffer& buffer = buffers_.at(handle);
    if (buffer.use == BufferUse::Storage) {
        write_storage(buffer, bytes);
        return;
    }
    if (bytes.empty()) return;
    // Draws recorded so far may read the current version, so it counts as read until this
    // submission is done. This must come before the search for an unread version, which could
    // otherwise pick the same one.
    buffer.versions[buffer.now].read_until = commands_.number();
    const Buffer::Version& version = unread_version(buffer, bytes.size());
    std::memcpy(version.memory.shared(), bytes.data(), bytes.size());
}

// Switches the buffer to a version that the card no longer reads, or to a new version.
VkDrawing::Buffer::Version& VkDrawing::unread_version(Buffer& buffer, uint64_t bytes) {
    const auto unread = std::ranges::find_if(buffer.versions, [this](const Buffer::Version& version) {
        return commands_.is_done(version.read_until);
    });
    // If all versions are still being read, this is the index of the one added next: with two busy
    // versions, `now` becomes 2.
    buffer.now = static_cast<size_t>(unread - buffer.versions.begin());
    if (unread == buffer.versions.end()) buffer.versions.emplace_back();
    Buffer::Version& version = buffer.versions[buffer.now];
    // The old memory can be replaced at once, since the card has finished with this version.
    // Smaller writes keep the larger memory.
    if (version.memory.size < bytes) version.memory = make_memory(buffer.use, bytes);
    return version;
}

// Storage buffers are in the card's own memory, so the card has to copy the bytes. Earlier draws still see
// the old bytes. The buffer must have exactly the right size, since shaders can ask for the size.
void VkDrawing::write_storage(Buffer& buffer, std::span<const uint8_t> bytes) {
    vk::Buffer& memory = buffer.versions[0].memory;
    // The same minimum as in make_memory(), or a buffer of 0 to 3 bytes would be made anew at each
    // write.
    if (memory.size != std::max<uint64_t>(bytes.size(), 4)) {
        // Commands already recorded still use the old memory, so it has to outlive their
        // submission.
        commands_.keep(std::move(memory));
        memory = make_memory(buffer.use, bytes.size());
    }
    if (bytes.empty()) return;
    const vk::Commands::Upload upload = commands_.upload(bytes.size());
    std::memcpy(upload.bytes, bytes.data(), bytes.size());
    // Puts a barrier before the copy if earlier work was marked with work_on_stores(). The mark
    // after the copy does the same for the work that follows.
    commands_.use({});
    const VkBufferCopy copy = {.srcOffset = upload.offset, .size = bytes.size()};
    vk_.vkCmdCopyBuffer(commands_.buffer(), upload.buffer, memory.get(), 1, &copy);
    commands_.work_on_stores();
}

void VkDrawing::forget_buffer(HostBuffer buffer) {
    between_passes("deleting a buffer");
    const auto found = buffers_.find(buffer);
    if (found == buffers_.end()) return;
    // All bindings of this buffer are cleared, so that no later draw looks up a handle that is
    // gone.
    for (BoundBlock& block : blocks_)
        if (block.buffer == buffer) block = {};
    std::ranges::replace(storages_, buffer, HostBuffer::None);
    for (BoundCorners* const corners : {&vertices_, &indices_})
        if (corners->buffer == buffer) *corners = {};
    // All versions are kept until the card has finished the current submission. Only the handle
    // disappears at once.
    commands_.keep(std::move(found->second));
    buffers_.erase(found);
}

uint32_t VkDrawing::request_readback(HostBuffer buffer, size_t offset) {
    between_passes("fetching a number");
    if (free_readbacks_.empty()) {
        // The new slot goes through the free list too: with three slots in use, its number is 3.
        free_readbacks_.push_back(static_cast<uint32_t>(readbacks_.size()));
        readbacks_.push_back({vk::make_buffer(context_, memory_, sizeof(uint32_t),
                                              VK_BUFFER_USAGE_TRANSFER_DST_BIT, vk::MemoryUse::Shared)});
    }
    const uint32_t id = free_readbacks_.back();
    free_readbacks_.pop_back();
    commands_.use({});
    const VkBufferCopy copy = {.srcOffset = offset, .size = sizeof(uint32_t)};
    vk_.vkCmdCopyBuffer(commands_.buffer(), buffers_.at(buffer).get(), readbacks_[id].copy.get(), 1, &copy);
    commands_.work_on_stores();
    commands_.make_copies_visible();
    readbacks_[id].submission = commands_.number();
    return id;
}

uint32_t VkDrawing::readback_result(uint32_t readback) {
    // If the copy has not been sent yet, this sends it, and then blocks until the card has
    // finished it.
    commands_.wait(readbacks_.at(readback).submission);
    uint32_t value = 0;
    std::memcpy(&value, readbacks_[readback].copy.shared(), sizeof value);
    // The slot is free for another request from here on, so each readback can be fetched only
    // once.
    free_readbacks_.push_back(readback);
    return value;
}

}  // namespace ivra
