/*
 * Sets up the objects that stand in for empty slots and absent vertex inputs, so a draw always has
 * something valid to bind. The layouts come first, then the default sampler, textures and buffers.
 * Teardown waits for the card before any of this is released.
 */
#include "host/vk/vk_drawing.h"

#include <algorithm>

#include "base/bytes.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

VkDrawing::VkDrawing(const vk::Context& context, vk::Memory& memory, vk::Commands& commands,
                     vk::Window& window)
    : context_(context),
      vk_(context.vk),
      limits_(context.card.properties.limits),
      memory_(memory),
      commands_(commands),
      window_(window),
      pipeline_cache_(context),
      texture_pools_(context) {
    make_layouts();
    // Moves the new sampler to the key None, so that looking up None finds a default sampler.
    samplers_.emplace(HostSampler::None, std::move(samplers_.at(make_sampler({}))));
    // In little-endian memory the bytes are 00 00 00 FF, which is opaque black in Rgba8.
    constexpr uint32_t black = 0xFF000000;
    const TextureLevel texel = {.texels = &black, .width = 1, .height = 1};
    black_ = make_texture(TexelFormat::Rgba8, {&texel, 1});
    spare_storage_ = make_buffer(BufferUse::Storage, 64);
    spare_image_ = make_picture(TexelFormat::R32U, 1, 1);
    zeros_ = make_memory(BufferUse::Blocks, largest_block);
    std::fill_n(zeros_.shared(), zeros_.size, 0);
    constexpr std::array<float, 4> nothing = {0, 0, 0, 1};
    no_input_ = make_memory(BufferUse::Vertices, sizeof nothing);
    std::ranges::copy(bytes_of(nothing), no_input_.shared());
}

VkDrawing::~VkDrawing() {
    // The members are destroyed after this body, so the card must first finish all commands that
    // use them.
    vk_.vkDeviceWaitIdle(context_.device);
    for (auto& [handle, texture] : textures_) commands_.keep(std::move(texture.image));
}

// Ends Ivra if the driver has refused a filter's pipeline. All other errors have already ended Ivra.
void VkDrawing::check_errors(const char* step) {
    if (filter_failed_) renderer_fatal("vulkan: a pipeline of %s", step);
}

}  // namespace ivra
