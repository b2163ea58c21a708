// Images and buffers on the card.
#pragma once

#include <cstdint>
#include <optional>

#include "host/vk/memory.h"

namespace ivra::vk {

struct Buffer {
    Memory::Piece memory;
    Owner<VkBuffer> buffer;
    uint64_t size = 0;

    VkBuffer get() const { return buffer.get(); }
    uint8_t* shared() const { return memory.shared(); }
};

// What the card currently uses an image for. Commands::use() changes this.
enum class ImageUse : uint8_t { None, Shaders, ColourTarget, DepthTarget, CopySource, CopyTarget };

struct ImageDesc {
    VkFormat format = VK_FORMAT_R8G8B8A8_UNORM;
    uint32_t width = 0, height = 0, levels = 1;
    VkImageUsageFlags usage = 0;
    VkComponentMapping components = {};
    bool is_of_filter = false;  // true for a filter's picture, which vertex shaders may also read
};

struct Image {
    Memory::Piece memory;
    Owner<VkImage> image;
    Owner<VkImageView> view;
    ImageDesc desc;
    ImageUse use = ImageUse::None;

    VkImage get() const { return image.get(); }
    bool is_depth() const { return desc.format == VK_FORMAT_D32_SFLOAT; }
    VkImageAspectFlags aspect() const {
        return is_depth() ? VK_IMAGE_ASPECT_DEPTH_BIT : VK_IMAGE_ASPECT_COLOR_BIT;
    }
    bool is_stored_into() const { return desc.usage & VK_IMAGE_USAGE_STORAGE_BIT; }
    VkImageLayout layout_for_shaders() const {
        return is_stored_into() ? VK_IMAGE_LAYOUT_GENERAL : VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL;
    }
};

// Empty if the card has no memory left.
std::optional<Buffer> try_buffer(const Context& context, Memory& memory, uint64_t size,
                                 VkBufferUsageFlags usage, MemoryUse use);
std::optional<Image> try_image(const Context& context, Memory& memory, const ImageDesc& desc);

// These functions end the program if the card has no memory left.
Buffer make_buffer(const Context& context, Memory& memory, uint64_t size, VkBufferUsageFlags usage,
                   MemoryUse use);
Image make_image(const Context& context, Memory& memory, const ImageDesc& desc);

}  // namespace ivra::vk
