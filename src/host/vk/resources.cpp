/*
 * Creates Vulkan buffers and 2D images and gives each one memory to live in. The Vulkan object
 * comes first, because only the object can report the size, alignment and memory types that it
 * needs. A piece of Memory is then taken and bound to it, and an image gets its view last. The
 * try_ functions return nothing when Memory has no piece to give, and the make_ functions build on
 * them and pass that case to Context::check as a device error.
 */
#include "host/vk/resources.h"

namespace ivra::vk {

std::optional<Buffer> try_buffer(const Context& context, Memory& memory, uint64_t size,
                                 VkBufferUsageFlags usage, MemoryUse use) {
    const Functions& vk = context.vk;
    const VkBufferCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO, .size = size, .usage = usage};
    Buffer made = {{}, context.make<VkBuffer>(vk.vkCreateBuffer, info, vk.vkDestroyBuffer, "a buffer"), size};
    VkMemoryRequirements needs;
    vk.vkGetBufferMemoryRequirements(context.device, made.get(), &needs);
    std::optional<Memory::Piece> piece = memory.take(needs, use);
    // Leaving here drops `made`, whose Owner was given vkDestroyBuffer, so the caller has nothing
    // to release.
    if (!piece) return {};
    // Buffer declares its memory before its handle. C++ destroys members in reverse order, so the
    // buffer goes before the memory it is bound to.
    made.memory = std::move(*piece);
    Context::check(
        vk.vkBindBufferMemory(context.device, made.get(), made.memory.memory(), made.memory.offset()),
        "the memory of a buffer");
    return made;
}

std::optional<Image> try_image(const Context& context, Memory& memory, const ImageDesc& desc) {
    const Functions& vk = context.vk;
    // The tiling and first layout stay zero, which means optimal tiling and undefined contents.
    // This agrees with ImageUse::None in a new Image.
    const VkImageCreateInfo info = {.sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
                                    .imageType = VK_IMAGE_TYPE_2D,
                                    .format = desc.format,
                                    .extent = {desc.width, desc.height, 1},
                                    .mipLevels = desc.levels,
                                    .arrayLayers = 1,
                                    .samples = VK_SAMPLE_COUNT_1_BIT,
                                    .usage = desc.usage};
    Image made;
    // aspect() reads the format from this copy, so it must be filled in before the view is
    // described below.
    made.desc = desc;
    made.image = context.make<VkImage>(vk.vkCreateImage, info, vk.vkDestroyImage, "an image");
    VkMemoryRequirements needs;
    vk.vkGetImageMemoryRequirements(context.device, made.get(), &needs);
    std::optional<Memory::Piece> piece = memory.take(needs, MemoryUse::Images);
    if (!piece) return {};
    made.memory = std::move(*piece);
    Context::check(
        vk.vkBindImageMemory(context.device, made.get(), made.memory.memory(), made.memory.offset()),
        "the memory of an image");
    // Vulkan wants the image bound to memory before a view of it exists, so this step has to
    // follow the bind.
    const VkImageViewCreateInfo view = {.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                                        .image = made.get(),
                                        .viewType = VK_IMAGE_VIEW_TYPE_2D,
                                        .format = desc.format,
                                        .components = desc.components,
                                        .subresourceRange = {made.aspect(), 0, desc.levels, 0, 1}};
    made.view =
        context.make<VkImageView>(vk.vkCreateImageView, view, vk.vkDestroyImageView, "the view of an image");
    return made;
}

Buffer make_buffer(const Context& context, Memory& memory, uint64_t size, VkBufferUsageFlags usage,
                   MemoryUse use) {
    std::optional<Buffer> made = try_buffer(context, memory, size, usage, use);
    // This check ends the program, so the optional holds a value when it is read below.
    if (!made) Context::check(VK_ERROR_OUT_OF_DEVICE_MEMORY, "the memory of a buffer");
    return std::move(*made);
}

Image make_image(const Context& context, Memory& memory, const ImageDesc& desc) {
    std::optional<Image> made = try_image(context, memory, desc);
    if (!made) Context::check(VK_ERROR_OUT_OF_DEVICE_MEMORY, "the memory of an image");
    return std::move(*made);
}

}  // namespace ivra::vk
