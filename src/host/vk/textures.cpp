/*
 * Creates, fills, copies, reads back and deletes the textures, pictures and samplers that draws
 * use. Textures and samplers are kept in maps under handles that share one counter. Uploads and
 * copies are recorded into the command buffer, which Vulkan allows only outside a render pass, so
 * these functions call between_passes() first and then declare each image's new use. Deletion
 * removes the object from the bindings, drops the descriptor sets that may name it, and hands it
 * to the commands, because the card may still be working with it.
 */
#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>

#include "host/render/renderer_fatal.h"
#include "host/vk/vk_drawing.h"

namespace ivra {

using vk::ImageUse;

namespace {

// Pictures need both transfer bits because copy_picture() can have them on either side.
constexpr VkImageUsageFlags read_and_copied =
    VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT;

uint32_t texel_bytes(TexelFormat format) {
    switch (format) {
        case TexelFormat::R8U: return 1;
        case TexelFormat::Rgb5A1:
        case TexelFormat::Rgba4:
        case TexelFormat::La8:
        case TexelFormat::R16U: return 2;
        case TexelFormat::Rg32F:
        case TexelFormat::Rg32U: return 8;
        case TexelFormat::Rgba32F: return 16;
        // Four bytes also fit both depth formats, since format_of() stores 24-bit depths as 32-bit
        // floats.
        default: return 4;
    }
}

// Puts a format's components into the order red, green, blue, alpha. Vulkan's closest format may have them in
// another order.
VkComponentMapping components_of(TexelFormat format) {
    constexpr VkComponentSwizzle r = VK_COMPONENT_SWIZZLE_R, g = VK_COMPONENT_SWIZZLE_G,
                                 b = VK_COMPONENT_SWIZZLE_B, a = VK_COMPONENT_SWIZZLE_A;
    switch (format) {
        // These texels have red in the lowest five bits, where Vulkan's format has blue, so red
        // and blue change places. The texel 0x001F reads as full red with alpha 0.
        case TexelFormat::Rgb5A1: return {b, g, r, a};
        // Here red is in the lowest four bits, where Vulkan's format has alpha. The texel 0xF00F
        // reads as full red with alpha 1.
        case TexelFormat::Rgba4: return {a, r, g, b};
        // The first byte is the brightness and goes to red, green and blue; the second is alpha.
        case TexelFormat::La8: return {r, r, r, g};
        // Zero in each field means that the component stays as it is.
        default: return {};
    }
}

VkSamplerAddressMode address_mode(Wrap wrap) {
    switch (wrap) {
        case Wrap::ClampToEdge: return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
        case Wrap::Repeat: return VK_SAMPLER_ADDRESS_MODE_REPEAT;
        case Wrap::MirroredRepeat: return VK_SAMPLER_ADDRESS_MODE_MIRRORED_REPEAT;
        case Wrap::ClampToBorder: return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER;
    }
    return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
}

VkImageUsageFlags picture_usage(TexelFormat format) {
    if (format == TexelFormat::Depth24 || format == TexelFormat::Depth32F)
        return read_and_copied | VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT;
    // The storage bit also makes layout_for_shaders() choose the general layout, so these pictures
    // are read and stored into in the same layout.
    const VkImageUsageFlags stored = format == TexelFormat::R32U ? VK_IMAGE_USAGE_STORAGE_BIT : 0;
    return read_and_copied | VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT | stored;
}

VkOffset3D corner(int32_t x, int32_t y, int32_t z) {
    return {x, y, z};
}

}  // namespace

vk::Image& VkDrawing::image(HostTexture texture) {
    // Most functions here reach an image through this lookup, so an unknown handle stops with its
    // number in the message.
    const auto found = textures_.find(texture);
    if (found == textures_.end()) renderer_fatal("no texture %u", static_cast<uint32_t>(texture));
    return found->second.image;
}

VkFormat VkDrawing::format_of(TexelFormat format) {
    switch (format) {
        case TexelFormat::Rgb5A1: return VK_FORMAT_A1R5G5B5_UNORM_PACK16;
        case TexelFormat::Rgba4: return VK_FORMAT_B4G4R4A4_UNORM_PACK16;
        case TexelFormat::La8: return VK_FORMAT_R8G8_UNORM;
        case TexelFormat::Rgb10A2: return VK_FORMAT_A2B10G10R10_UNORM_PACK32;
        case TexelFormat::Rgba8: return VK_FORMAT_R8G8B8A8_UNORM;
        case TexelFormat::Rg32F: return VK_FORMAT_R32G32_SFLOAT;
        // The format for this case depends on the card and is chosen below the switch.
        case TexelFormat::Rgba32F: break;
        case TexelFormat::R8U: return VK_FORMAT_R8_UINT;
        case TexelFormat::R16U: return VK_FORMAT_R16_UINT;
        case TexelFormat::R32U: return VK_FORMAT_R32_UINT;
        case TexelFormat::Rg32U: return VK_FORMAT_R32G32_UINT;
        // Many cards have no 24-bit depth format. Shaders that need 24 bits round the depths themselves.
        case TexelFormat::Depth24:
        case TexelFormat::Depth32F: return VK_FORMAT_D32_SFLOAT;
    }
    // The card is asked once and the answer is kept, so all textures of this format agree and the
    // message appears at most once.
    if (!wide_floats_) {
        wide_floats_ = VK_FORMAT_R32G32B32A32_SFLOAT;
        constexpr VkFormatFeatureFlags needed = VK_FORMAT_FEATURE_SAMPLED_IMAGE_BIT |
                                                VK_FORMAT_FEATURE_COLOR_ATTACHMENT_BIT |
                                                VK_FORMAT_FEATURE_SAMPLED_IMAGE_FILTER_LINEAR_BIT;
        VkFormatProperties can;
        vk_.vkGetPhysicalDeviceFormatProperties(context_.card.device, *wide_floats_, &can);
        // All three features must be present. Testing for a result other than zero would accept a
        // card that can sample the format but not filter it.
        if ((can.optimalTilingFeatures & needed) != needed) {
            std::fprintf(stderr,
                         "filter: 32-bit floats cannot be filtered on this card: 16-bit floats instead\n");
            wide_floats_ = VK_FORMAT_R16G16B16A16_SFLOAT;
        }
    }
    return *wide_floats_;
}

HostTexture VkDrawing::keep_texture(vk::Image image, TexelFormat format) {
    const HostTexture handle{++last_handle_};
    // The image moves into the map first, because use() gets a pointer to it and records the new
    // use there. A pointer to the argument would miss the kept image.
    vk::Image& kept = textures_.emplace(handle, Texture{std::move(image), format, false}).first->second.image;
    commands_.use({{&kept, ImageUse::Shaders}});  // shaders may read it before anything is drawn
    return handle;
}

HostTexture VkDrawing::make_texture(TexelFormat format, std::span<const TextureLevel> levels) {
    between_passes("making a texture");
    // The size of the first level becomes the size of the image, so there must be one.
    if (levels.empty()) renderer_fatal("a texture without a level");
    const HostTexture made =
        keep_texture(vk::make_image(context_, memory_,
                                    {.format = format_of(format),
                                     .width = levels[0].width,
                                     .height = levels[0].height,
                                     .levels = static_cast<uint32_t>(levels.size()),
                                     .usage = VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT,
                                     .components = components_of(format)}),
                     format);
    // keep_texture() has declared the image for shaders, and this turns it into a copy target. The
    // next use has to be declared before a shader reads it.
    write_levels(image(made), format, levels);
    return made;
}

HostTexture VkDrawing::make_picture(TexelFormat format, uint32_t width, uint32_t height) {
    between_passes("making a picture");
    // The components stay in their own order, because Vulkan does not allow a view that reorders
    // them as a render target.
    const vk::ImageDesc desc = {
        .format = format_of(format), .width = width, .height = height, .usage = picture_usage(format)};
    return keep_texture(vk::make_image(context_, memory_, desc), format);
}

HostTexture VkDrawing::make_filter_picture(TexelFormat format, uint32_t width, uint32_t height) {
    between_passes("making a picture");
    const vk::ImageDesc desc = {.format = format_of(format),
                                .width = width,
                                .height = height,
                                .usage = picture_usage(format),
                                .is_of_filter = true};
    // A filter may ask for more memory than the card has left. The caller then gets None, while
    // make_picture() would end the program.
    std::optional<vk::Image> made = vk::try_image(context_, memory_, desc);
    return made ? keep_texture(std::move(*made), format) : HostTexture::None;
}

void VkDrawing::write_texture(HostTexture texture, const void* texels) {
    between_passes("writing a texture");
    vk::Image& written = image(texture);
    // Only the first level is written, and its rows must follow each other without gaps, since no
    // row length is given.
    const TextureLevel level = {.texels = texels, .width = written.desc.width, .height = written.desc.height};
    write_levels(written, textures_.at(texture).format, {&level, 1});
}

void VkDrawing::write_levels(vk::Image& image, TexelFormat format, std::span<const TextureLevel> levels) {
    const size_t texel = texel_bytes(format);
    // Vulkan wants each level to start at a multiple of the texel size. The sizes here are 1, 2,
    // 4, 8 and 16 bytes, and 16 is a multiple of all of them.
    constexpr uint64_t alignment = 16;
    uint64_t size = 0;
    std::vector<VkBufferImageCopy> copies;
    for (uint32_t i = 0; i < levels.size(); ++i) {
        copies.push_back({.bufferOffset = size,
                          .imageSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, i, 0, 1},
                          .imageExtent = {levels[i].width, levels[i].height, 1}});
        // This rounds up to the next multiple of 16. A level of 3 by 3 texels with 4 bytes each
        // has 36 bytes and takes 48.
        size += (texel * levels[i].width * levels[i].height + alignment - 1) / alignment * alignment;
    }
    const vk::Commands::Upload upload = commands_.upload(size, alignment);
    for (size_t i = 0; i < levels.size(); ++i) {
        const TextureLevel& level = levels[i];
        // The source may be part of a wider picture, so its rows can be further apart than the
        // copied ones. With 4-byte texels, width 64 and row length 100, each step copies 256 bytes
        // and moves 400. Skipping 2 rows and 3 pixels starts at byte 812. The upload has no gaps,
        // as Vulkan assumes when the copy gives no row length.
        const size_t row = texel * level.width, next_row = level.row_length ? texel * level.row_length : row;
        const auto* from = static_cast<const uint8_t*>(level.texels) + next_row * level.skip_rows +
                           texel * level.skip_pixels;
        uint8_t* to = upload.bytes + copies[i].bufferOffset;
        for (uint32_t y = 0; y < level.height; ++y, from += next_row, to += row) std::memcpy(to, from, row);
        // Until here the offset counted from the start of this upload, as `to` needs. The copy
        // command counts from the start of the whole buffer.
        copies[i].bufferOffset += upload.offset;
    }
    // The last value is true only if all levels are written. Writing one level of a texture that
    // has several passes false.
    commands_.use({{&image, ImageUse::CopyTarget, levels.size() == image.desc.levels}});
    vk_.vkCmdCopyBufferToImage(commands_.buffer(), upload.buffer, image.get(),
                               VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, static_cast<uint32_t>(copies.size()),
                               copies.data());
}

void VkDrawing::forget_textures(std::span<const HostTexture> textures) {
    between_passes("deleting textures");
    for (const HostTexture texture : textures) {
        const auto found = textures_.find(texture);
        // Unknown handles are skipped, and so is a handle that occurs twice in the list.
        if (found == textures_.end()) continue;
        // A binding left behind would make a later draw look up a deleted texture. Its sampler
        // stays bound.
        for (auto& [bound, sampler] : bound_textures_)
            if (bound == texture) bound = HostTexture::None;
        std::ranges::replace(images_, texture, HostTexture::None);
        // Sets refer to the image's view, so they must go before the image does. Textures that no
        // set has used, such as the temporary one in read_picture(), leave the sets alone.
        if (found->second.is_in_sets) forget_texture_sets();
        // The image moves out before its entry is erased; otherwise erasing would destroy it while
        // recorded commands may still use it.
        commands_.keep(std::move(found->second.image));
        textures_.erase(found);
    }
}

// --- Samplers

HostSampler VkDrawing::make_sampler(const SamplerDesc& desc) {
    const bool smooth = desc.filter != Filter::Nearest, mixes = desc.filter == Filter::Trilinear;
    // Without mixing, the sampler rounds to the nearest level, and a limit of 0.25 rounds to 0.
    constexpr float first_level = 0.25F;  // keeps the sampler on the first level
    const VkFilter filter = smooth ? VK_FILTER_LINEAR : VK_FILTER_NEAREST;
    // A wish for 16 on a card that allows 8 gives 8. A result of 1 or less turns the feature off
    // below.
    const float anisotropy = std::min(static_cast<float>(desc.anisotropy), context_.card.anisotropy);
    // The bias is clamped because Vulkan does not accept one beyond the card's limit.
    const VkSamplerCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
        .magFilter = filter,
        .minFilter = filter,
        .mipmapMode = mixes ? VK_SAMPLER_MIPMAP_MODE_LINEAR : VK_SAMPLER_MIPMAP_MODE_NEAREST,
        .addressModeU = address_mode(desc.wrap_s),
        .addressModeV = address_mode(desc.wrap_t),
        .addressModeW = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE,
        .mipLodBias = std::clamp(desc.lod_bias, -limits_.maxSamplerLodBias, limits_.maxSamplerLodBias),
        .anisotropyEnable = anisotropy > 1,
        .maxAnisotropy = anisotropy,
        .maxLod = mixes || desc.nearest_level ? VK_LOD_CLAMP_NONE : first_level,
        .borderColor = VK_BORDER_COLOR_FLOAT_TRANSPARENT_BLACK};
    const HostSampler handle{++last_handle_};
    samplers_.emplace(handle,
                      context_.make<VkSampler>(vk_.vkCreateSampler, info, vk_.vkDestroySampler, "a sampler"));
    return handle;
}

void VkDrawing::forget_sampler(HostSampler sampler) {
    const auto found = samplers_.find(sampler);
    // HostSampler::None has to stay in the map, because slots fall back to it and make_set() looks
    // it up there.
    if (found == samplers_.end() || sampler == HostSampler::None) return;
    for (auto& [texture, bound] : bound_textures_)
        if (bound == sampler) bound = HostSampler::None;
    // Samplers have no mark like is_in_sets, so all texture sets are dropped each time.
    forget_texture_sets();
    commands_.keep(std::move(found->second));
    samplers_.erase(found);
}

// --- Copies

void VkDrawing::copy_picture(HostTexture from, const Area& from_area, HostTexture to, const Area& to_area,
                             Filter filter) {
    between_passes("copying a picture");
    vk::Image &source = image(from), &target = image(to);
    commands_.use({{&source, ImageUse::CopySource}, {&target, ImageUse::CopyTarget}});
    // Both sides use the source's aspect, so a depth picture can only go to another depth picture.
    const VkImageSubresourceLayers layer = {source.aspect(), 0, 0, 1};
    // With equal formats and sizes there is nothing to scale or convert, so a plain copy moves the
    // texels unchanged and the filter has no effect.
    if (source.desc.format == target.desc.format && from_area.width == to_area.width &&
        from_area.height == to_area.height) {
        const VkImageCopy copy = {
            .srcSubresource = layer,
            .srcOffset = corner(from_area.x, from_area.y, 0),
            .dstSubresource = layer,
            .dstOffset = corner(to_area.x, to_area.y, 0),
            .extent = {static_cast<uint32_t>(from_area.width), static_cast<uint32_t>(from_area.height), 1}};
        vk_.vkCmdCopyImage(commands_.buffer(), source.get(), VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL,
                           target.get(), VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &copy);
        return;
    }
    // A blit takes two opposite corners instead of a size, and the second lies just outside the
    // area. An area at 10, 20 with size 30 by 40 gives 10, 20, 0 and 40, 60, 1. The depth from 0
    // to 1 covers the single layer of a 2D image.
    const auto corners = [](const Area& area) {
        return std::array{corner(area.x, area.y, 0), corner(area.x + area.width, area.y + area.height, 1)};
    };
    const auto [from_low, from_high] = corners(from_area);
    const auto [to_low, to_high] = corners(to_area);
    const VkImageBlit blit = {.srcSubresource = layer,
                              .srcOffsets = {from_low, from_high},
                              .dstSubresource = layer,
                              .dstOffsets = {to_low, to_high}};
    // The blit scales and converts between formats. For depth, Vulkan accepts only the nearest
    // filter, so callers must pass Filter::Nearest there.
    vk_.vkCmdBlitImage(commands_.buffer(), source.get(), VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, target.get(),
                       VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &blit,
                       filter == Filter::Nearest ? VK_FILTER_NEAREST : VK_FILTER_LINEAR);
}

std::vector<uint8_t> VkDrawing::read_picture(HostTexture picture) {
    between_passes("reading a picture");
    // This reference is still used after make_picture() adds an entry to the map, so the map must
    // keep its elements in place.
    const vk::ImageDesc& desc = image(picture).desc;
    if (desc.format == VK_FORMAT_R8G8B8A8_UNORM) return commands_.read(image(picture));
    // Other formats go through a temporary picture, so the caller gets four bytes per pixel in the
    // order red, green, blue, alpha. Both areas have the same size, so the nearest filter takes
    // each pixel exactly once.
    const HostTexture bytes = make_picture(TexelFormat::Rgba8, desc.width, desc.height);
    const Area whole = {0, 0, static_cast<int32_t>(desc.width), static_cast<int32_t>(desc.height)};
    copy_picture(picture, whole, bytes, whole, Filter::Nearest);
    std::vector<uint8_t> pixels = commands_.read(image(bytes));
    // The pixels are already in `pixels`, so the temporary picture can go.
    forget_textures({&bytes, 1});
    return pixels;
}

}  // namespace ivra
