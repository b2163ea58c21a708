// Tests how pictures reach the display. The tests decide what the display returns.
#include <gtest/gtest.h>

#include "host/gl/window_fixture.h"
#include "host/render/renderer_fatal.h"

namespace ivra {
namespace {

// The calls that reached the display, and the results that it returns.
struct Screen {
    // The structures are shallow copies. Pointers inside them may be stale by the time a test
    // looks, so only plain values should be read.
    std::vector<VkSwapchainCreateInfoKHR> chains;
    std::vector<uint64_t> waits;  // the timeout of each call that asks for an image, in nanoseconds
    uint32_t shown = 0, idle_waits = 0, chains_gone = 0;
    // VK_SUCCESS lets the real result through. Any other value is returned in its place by the
    // call that asks for an image, shows it or submits commands.
    VkResult image = VK_SUCCESS, show = VK_SUCCESS, submit = VK_SUCCESS;
} screen;
vk::Functions real;

void watch(vk::Functions& functions) {
    if (!functions.vkCreateSwapchainKHR) return;
    real = functions;
    functions.vkCreateSwapchainKHR = [](VkDevice device, const VkSwapchainCreateInfoKHR* info,
                                        const VkAllocationCallbacks*, VkSwapchainKHR* chain) {
        // Recorded before the real call, so an attempt that fails is counted too.
        screen.chains.push_back(*info);
        return real.vkCreateSwapchainKHR(device, info, nullptr, chain);
    };
    functions.vkDestroySwapchainKHR = [](VkDevice device, VkSwapchainKHR chain,
                                         const VkAllocationCallbacks*) {
        ++screen.chains_gone;
        real.vkDestroySwapchainKHR(device, chain, nullptr);
    };
    functions.vkAcquireNextImageKHR = [](VkDevice device, VkSwapchainKHR chain, uint64_t wait,
                                         VkSemaphore acquired, VkFence fence, uint32_t* image) {
        screen.waits.push_back(wait);
        // The real function is not called here, so no image is taken and the semaphore is not
        // signalled.
        if (screen.image != VK_SUCCESS) return screen.image;
        // The caller's timeout is only recorded. The real call waits as long as it must, so a slow
        // display cannot change the outcome of a test.
        return real.vkAcquireNextImageKHR(device, chain, UINT64_MAX, acquired, fence, image);
    };
    functions.vkQueuePresentKHR = [](VkQueue queue, const VkPresentInfoKHR* info) {
        ++screen.shown;
        // The image is really presented even if the test wants another result. Otherwise it would
        // not go back to the chain.
        const VkResult result = real.vkQueuePresentKHR(queue, info);
        return screen.show != VK_SUCCESS ? screen.show : result;
    };
    functions.vkDeviceWaitIdle = [](VkDevice device) {
        ++screen.idle_waits;
        return real.vkDeviceWaitIdle(device);
    };
    functions.vkQueueSubmit2 = [](VkQueue queue, uint32_t count, const VkSubmitInfo2* infos, VkFence fence) {
        if (screen.submit != VK_SUCCESS) return screen.submit;
        return real.vkQueueSubmit2(queue, count, infos, fence);
    };
}

class VulkanWindowTest : public testing::Test {
protected:
    void SetUp() override {
        if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
        // The record is a global shared by the tests, so it must be emptied before the window
        // makes its first calls.
        screen = {};
        more_changes() = watch;
        window_.emplace(validated_vulkan());
        ASSERT_TRUE(*window_);
    }
    void TearDown() override {
        window_.reset();
        more_changes() = {};
    }

    HostGraphics& graphics() { return window_->graphics(); }
    void show(bool late = false, uint32_t width = 640, uint32_t height = 480) {
        window_->drawing().begin_window_pass(width, height, LoadOp::Clear);
        window_->drawing().end_pass();
        graphics().present(late);
    }

    // Optional, so that a test can close the window and open another one with different functions.
    std::optional<CardWindow> window_;
};

TEST_F(VulkanWindowTest, ALateFrameIsShownAtOnceAndNobodyWaitsForTheCard) {
    EXPECT_TRUE(graphics().set_wait({.on_time = true, .late = false}));
    // The mode changes twice in this sequence, at the first late frame and at the last frame,
    // which is on time again. With the first chain that makes three.
    for (const bool late : {false, false, true, true, false}) show(late);
    ASSERT_EQ(screen.chains.size(), 3U);
    EXPECT_EQ(screen.chains[0].presentMode, VK_PRESENT_MODE_FIFO_KHR);
    EXPECT_NE(screen.chains[1].presentMode, VK_PRESENT_MODE_FIFO_KHR);
    EXPECT_NE(screen.chains[1].oldSwapchain, VkSwapchainKHR{});
    EXPECT_EQ(screen.chains[2].presentMode, VK_PRESENT_MODE_FIFO_KHR);
    EXPECT_EQ(screen.shown, 5U);
    EXPECT_EQ(screen.idle_waits, 0U);
}

TEST_F(VulkanWindowTest, ADisplayThatAlwaysWaitsKeepsItsChain) {
    more_changes() = [](vk::Functions& functions) {
        watch(functions);
        functions.vkGetPhysicalDeviceSurfacePresentModesKHR = [](VkPhysicalDevice, VkSurfaceKHR,
                                                                 uint32_t* count, VkPresentModeKHR* modes) {
            *count = 1;
            // Vulkan callers ask first for the count alone, with a null array.
            if (modes) *modes = VK_PRESENT_MODE_FIFO_KHR;
            return VK_SUCCESS;
        };
    };
    // The window from SetUp() still has the old functions, so it is replaced. The record is not
    // emptied, so the single chain expected below counts for both windows.
    window_.reset();
    window_.emplace(validated_vulkan());
    EXPECT_TRUE(graphics().set_wait({.on_time = true, .late = true}));
    EXPECT_FALSE(graphics().set_wait({.on_time = true, .late = false}));
    EXPECT_STREQ(SDL_GetError(), "the display makes every frame wait");
    for (const bool late : {false, true, false}) show(late);
    ASSERT_EQ(screen.chains.size(), 1U);
    EXPECT_EQ(screen.chains[0].presentMode, VK_PRESENT_MODE_FIFO_KHR);
}

TEST_F(VulkanWindowTest, AWindowMayHaveAnotherSizeInEveryFrame) {
    for (int i = 0; i < 8; ++i) {
        SDL_SetWindowSize(window_->window(), 200 + 40 * i, 300);
        SDL_SyncWindow(window_->window());
        show(false, 200 + 40 * static_cast<uint32_t>(i), 300);
    }
    EXPECT_EQ(screen.chains.size(), 8U);
    // The last width is 200 + 40 * 7 = 480.
    EXPECT_EQ(screen.chains.back().imageExtent.width, 480U);
    EXPECT_EQ(screen.idle_waits, 0U);
}

TEST_F(VulkanWindowTest, ADisplayThatGivesNoImageBackHoldsUpOneFrame) {
    screen.image = VK_TIMEOUT;
    for (int i = 0; i < 3; ++i) show();
    EXPECT_EQ(screen.shown, 0U);
    screen.image = VK_SUCCESS;
    for (int i = 0; i < 2; ++i) show();
    EXPECT_EQ(screen.shown, 2U);
    EXPECT_EQ(screen.chains.size(), 1U);
    ASSERT_EQ(screen.waits.size(), 5U);
    EXPECT_GT(screen.waits[0], 0U);
    EXPECT_LT(screen.waits[0], 1'000'000'000U);
    // Only the first frame waits. After its timeout the next frames merely ask, including the
    // fourth, which gets an image. The fifth may wait again.
    EXPECT_EQ(screen.waits[1] + screen.waits[2] + screen.waits[3], 0U);
    EXPECT_GT(screen.waits[4], 0U);

    SDL_HideWindow(window_->window());
    SDL_SyncWindow(window_->window());
    show();
    EXPECT_EQ(screen.waits.size(), 5U);
}

TEST_F(VulkanWindowTest, AnOutdatedChainIsMadeAnew) {
    screen.image = VK_ERROR_OUT_OF_DATE_KHR;
    for (int i = 0; i < 20; ++i) show();
    // Fewer than eight chains may be alive at once: with 20 made, at least 13 must be gone.
    EXPECT_GT(screen.chains_gone + 8, screen.chains.size());
    screen.chains.clear();
    screen.image = VK_SUCCESS;
    screen.show = VK_SUBOPTIMAL_KHR;
    show();
    screen.show = VK_SUCCESS;
    show();
    show();
    // One chain replaces the outdated one. The suboptimal result still shows its frame but causes
    // a second chain for the next, and the third frame keeps that one.
    EXPECT_EQ(screen.chains.size(), 2U);
    EXPECT_EQ(screen.shown, 3U);
}

TEST_F(VulkanWindowTest, ALostCardEndsTheDrawing) {
    screen.submit = VK_ERROR_DEVICE_LOST;
    testing::internal::CaptureStderr();
    EXPECT_THROW(show(), RendererFailed);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "renderer: vulkan: sending commands: device lost (-4)\n");
}

}  // namespace
}  // namespace ivra
