// Tests of work that Vulkan leaves to the program: sharing out memory, keeping objects that the card still
// uses, and storing the driver's cache for the next start.
#include <gtest/gtest.h>

#include <cstring>

#include "base/temporary_folder.h"
#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

// The replaced Vulkan functions are plain function pointers and can't capture anything, so they
// share this global state with the tests. SetUp() resets it before a window opens.
struct Card {
    bool is_busy = false, is_full = false;  // a busy card finishes no work, a full card has no memory left
    uint32_t allocations = 0, images_gone = 0;
    std::string pipelines;  // the driver's cache, with its header
    std::vector<size_t> given_back;
} card;
vk::Functions real;

VkPipelineCacheHeaderVersionOne cache_header(VkPhysicalDevice device) {
    VkPhysicalDeviceProperties properties;
    real.vkGetPhysicalDeviceProperties(device, &properties);
    VkPipelineCacheHeaderVersionOne header = {
        sizeof header, VK_PIPELINE_CACHE_HEADER_VERSION_ONE, properties.vendorID, properties.deviceID, {}};
    std::memcpy(header.pipelineCacheUUID, properties.pipelineCacheUUID, VK_UUID_SIZE);
    return header;
}

// Does nothing until the table has its device functions. The table must then hold the driver's own
// functions: if it already held the ones below, `real` would point to them and they would call
// themselves without end.
void watch(vk::Functions& functions) {
    if (!functions.vkAllocateMemory) return;
    real = functions;
    functions.vkAllocateMemory = [](VkDevice device, const VkMemoryAllocateInfo* info,
                                    const VkAllocationCallbacks*, VkDeviceMemory* memory) {
        ++card.allocations;
        return card.is_full ? VK_ERROR_OUT_OF_DEVICE_MEMORY
                            : real.vkAllocateMemory(device, info, nullptr, memory);
    };
    functions.vkGetFenceStatus = [](VkDevice device, VkFence fence) {
        return card.is_busy ? VK_NOT_READY : real.vkGetFenceStatus(device, fence);
    };
    functions.vkDestroyImage = [](VkDevice device, VkImage image, const VkAllocationCallbacks*) {
        ++card.images_gone;
        real.vkDestroyImage(device, image, nullptr);
    };
    functions.vkCreatePipelineCache = [](VkDevice device, const VkPipelineCacheCreateInfo* info,
                                         const VkAllocationCallbacks*, VkPipelineCache* cache) {
        // Only the size is noted. The driver gets an empty cache instead, because the tests' data
        // is not a cache that it could read.
        card.given_back.push_back(info->initialDataSize);
        constexpr VkPipelineCacheCreateInfo empty = {.sType = VK_STRUCTURE_TYPE_PIPELINE_CACHE_CREATE_INFO,
                                                     .pNext = nullptr,
                                                     .flags = 0,
                                                     .initialDataSize = 0,
                                                     .pInitialData = nullptr};
        return real.vkCreatePipelineCache(device, &empty, nullptr, cache);
    };
    functions.vkGetPipelineCacheData = [](VkDevice, VkPipelineCache, size_t* size, void* data) {
        // Vulkan's callers ask twice: first without a buffer, to learn the size, then with a
        // buffer of that size. The copy relies on this order.
        if (data) std::memcpy(data, card.pipelines.data(), *size);
        *size = card.pipelines.size();
        return VK_SUCCESS;
    };
}

class VulkanDrawingTest : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        card = {};
        // This must be set before open(), since the functions are replaced while the window's
        // Vulkan is loaded.
        more_changes() = watch;
        open();
    }
    void TearDown() override {
        window_.reset();
        more_changes() = {};
    }
    void open() {
        window_.reset();
        window_.emplace(validated_vulkan());
        ASSERT_TRUE(*window_);
    }
    Drawing& drawing() { return window_->drawing(); }

    std::optional<CardWindow> window_;
};

TEST_F(VulkanDrawingTest, ThousandsOfTexturesShareMemoryAndAFrame) {
    const HostProgram add =
        drawing().make_program({.name = "add", .vertex = "whole_picture.vert", .fragment = R"(
TEXTURE(0) sampler2D u_texture;
layout(location = 0) out vec4 o_colour;
void main() { o_colour = texture(u_texture, vec2(0)); }
)"});
    const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 1, 1);
    constexpr uint32_t texel = 0x01000000;
    const TextureLevel level = {.texels = &texel, .width = 1, .height = 1};
    std::vector<HostTexture> textures(3000);
    for (HostTexture& texture : textures) texture = drawing().make_texture(TexelFormat::Rgba8, {&level, 1});
    drawing().begin_pass({.colour = {picture, LoadOp::Clear}});
    for (size_t i = 0; i < 600; ++i) {
        drawing().bind_texture(0, textures[5 * i], HostSampler::None);
        // The texel's alpha is 1 and its colours are 0. Where the last factor is One, alpha adds
        // up; where it is Zero, the draw replaces it. The last draw has i = 599, and 599 % 3 = 2,
        // so it replaces alpha and exactly 1 is read below. A draw that used the wrong blending
        // would show, as sums grow up to 255.
        const Blending adds = {Factor::One, Factor::One, Factor::One,
                               i % 3 == 0 ? Factor::One : Factor::Zero};
        drawing().draw({.program = add, .blending = adds}, 0, 3);
    }
    drawing().end_pass();
    EXPECT_EQ(drawing().read_picture(picture)[3], 1U);
    EXPECT_LT(card.allocations, 50U);
}

TEST_F(VulkanDrawingTest, WhatTheCardStillReadsStays) {
    card.is_busy = true;
    const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 4, 4);
    drawing().begin_pass({.colour = {picture, LoadOp::Clear}});
    drawing().end_pass();
    drawing().flush();
    const uint32_t gone = card.images_gone;
    // The card is still busy with the picture, so Ivra must not delete it yet. No new commands have been
    // recorded at this point.
    drawing().forget_textures({&picture, 1});
    // A new picture and another flush give the renderer a chance to delete the old one too early.
    // Later, reading the picture has to wait for the card, after which exactly one image may go.
    const HostTexture next = drawing().make_picture(TexelFormat::Rgba8, 4, 4);
    drawing().flush();
    EXPECT_EQ(card.images_gone, gone);
    card.is_busy = false;
    drawing().read_picture(next);
    EXPECT_EQ(card.images_gone, gone + 1);
}

TEST_F(VulkanDrawingTest, AFullCardDropsAFilterAndEndsAllElse) {
    // The window is already open, so its own start had memory. The fake card refuses only new
    // allocations, so the pictures must be too big for memory that is already there: 4096 * 4096 *
    // 4 bytes are 64 MiB.
    card.is_full = true;
    EXPECT_EQ(drawing().make_filter_picture(TexelFormat::Rgba8, 4096, 4096), HostTexture::None);
    EXPECT_FALSE(drawing().take_errors());
    testing::internal::CaptureStderr();
    EXPECT_ANY_THROW(drawing().make_picture(TexelFormat::Rgba8, 4096, 4096));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "renderer: vulkan: the memory of an image: out of device memory (-2)\n");
}

TEST_F(VulkanDrawingTest, WhatTheDriverMadeIsGivenBackAtTheNextStart) {
    const TemporaryFolder folder;
    vk::Functions functions;
    ASSERT_TRUE(functions.load());
    // The card that Ivra uses. The driver's cache begins with a header for this card.
    static VkPhysicalDevice device;
    more_changes() = [](vk::Functions& changed) {
        watch(changed);
        if (!changed.vkCreateDevice) return;
        static PFN_vkCreateDevice create;
        // The first pointer is kept, so that `create` can't become the function below, which would
        // then call itself.
        if (!create) create = changed.vkCreateDevice;
        changed.vkCreateDevice = [](VkPhysicalDevice chosen, const VkDeviceCreateInfo* info,
                                    const VkAllocationCallbacks*, VkDevice* made) {
            device = chosen;
            return create(chosen, info, nullptr, made);
        };
    };
    // Starts Ivra anew and returns how many bytes of stored cache it handed to the driver. The
    // list is cleared first, so that the size can't come from an earlier start.
    const auto given_back = [&] {
        card.given_back.clear();
        open();
        drawing().set_program_cache(folder.path());
        return card.given_back.back();
    };
    // The folder is still empty. This start also sets `device`, which the header needs.
    EXPECT_EQ(given_back(), 0U);
    const VkPipelineCacheHeaderVersionOne header = cache_header(device);
    card.pipelines = std::string(reinterpret_cast<const char*>(&header), sizeof header) + "pipelines";
    char prefix[32];
    std::snprintf(prefix, sizeof prefix, "vulkan-%08x-%08x-", header.vendorID, header.deviceID);
    // Closing the window must replace this file, which has the same card but another hash, and
    // must keep the other card's file. So two files remain.
    folder.write(prefix + std::string("0123456789abcdef.bin"), "of older shaders");
    folder.write("vulkan-00000001-00000002-0123456789abcdef.bin", "of another card");
    window_.reset();

    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(folder.path()))
        names.push_back(file.path().filename());
    ASSERT_EQ(names.size(), 2U);
    const std::string name = names[names[0].starts_with(prefix) ? 0 : 1];
    EXPECT_EQ(folder.read(name), card.pipelines);
    EXPECT_EQ(given_back(), card.pipelines.size());

    std::string other_version = card.pipelines, other_driver = card.pipelines;
    // Byte 4 is the lowest byte of the header's version, and byte 20 lies in the driver's UUID,
    // which fills bytes 16 to 31. The text of 31 bytes is one short of a whole header. None of
    // these may reach the driver.
    other_version[4] = 2;
    other_driver[20] ^= 1;
    for (const std::string& damaged :
         {std::string(), card.pipelines.substr(0, 31), other_version, other_driver}) {
        // Closing the window stores the cache, so it must happen before the damaged file is
        // written, or it would overwrite that file.
        window_.reset();
        folder.write(name, damaged);
        EXPECT_EQ(given_back(), 0U);
    }
}

}  // namespace
}  // namespace ivra
