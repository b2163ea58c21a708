/*
 * Shows finished pictures in an SDL window through a Vulkan swap chain. Drawing goes into an
 * ordinary image of the window's own, and each frame copies that image to a swap chain image,
 * submits the commands and presents the result. The chain is made when a frame first needs it, and
 * again when the size, the present mode or the display no longer fits. Frames without a usable
 * chain are still submitted, so that recorded work and the pacing of frames carry on.
 */
#include "host/vk/window.h"

#include <algorithm>
#include <utility>

#include "host/vk/lists.h"

namespace ivra::vk {

namespace {

constexpr uint64_t longest_wait = 100'000'000;  // nanoseconds that a frame waits for an image
// The count goes up in each end_frame(). Starting from 0, a chain survives four calls and is
// destroyed in the fifth.
constexpr uint32_t frames_of_old_chains = 4;

// Prefers an 8-bit UNORM format, so that the copy stores colour values without applying sRGB
// encoding again. Otherwise it takes the first format offered, or a zeroed one if there are none.
VkSurfaceFormatKHR format_of(const std::vector<VkSurfaceFormatKHR>& offered) {
    const auto plain = std::ranges::find_if(offered, [](const VkSurfaceFormatKHR& format) {
        return (format.format == VK_FORMAT_B8G8R8A8_UNORM || format.format == VK_FORMAT_R8G8B8A8_UNORM) &&
               format.colorSpace == VK_COLOR_SPACE_SRGB_NONLINEAR_KHR;
    });
    if (plain != offered.end()) return *plain;
    return offered.empty() ? VkSurfaceFormatKHR{} : offered.front();
}

// Makes the barrier before or after the copy. `from` tells which: UNDEFINED means before. The
// source stage is the transfer stage even then, so that the layout change can follow a semaphore
// wait at that stage. After the copy no later stage is named, because presenting waits for a
// semaphore instead.
VkImageMemoryBarrier2 move(VkImage image, VkImageLayout from, VkImageLayout to) {
    const bool before = from == VK_IMAGE_LAYOUT_UNDEFINED;
    return {.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
            .srcStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
            .srcAccessMask = before ? VK_ACCESS_2_NONE : VK_ACCESS_2_TRANSFER_WRITE_BIT,
            .dstStageMask = before ? VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT : VK_PIPELINE_STAGE_2_NONE,
            .dstAccessMask = before ? VK_ACCESS_2_TRANSFER_WRITE_BIT : VK_ACCESS_2_NONE,
            .oldLayout = from,
            .newLayout = to,
            .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
            .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
            .image = image,
            .subresourceRange = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, 1}};
}

}  // namespace

Window::Window(SDL_Window* window, const Context& context, Memory& memory, Commands& commands)
    : window_(window),
      context_(context),
      vk_(context.vk),
      memory_(memory),
      commands_(commands),
      modes_(list<VkPresentModeKHR>(vk_.vkGetPhysicalDeviceSurfacePresentModesKHR, context.card.device,
                                    context.surface)),
      acquired_{make_semaphore(), make_semaphore()} {}

// The members are destroyed after this body, so no submitted commands may still be using them.
Window::~Window() {
    vk_.vkDeviceWaitIdle(context_.device);
}

Owner<VkSemaphore> Window::make_semaphore() const {
    constexpr VkSemaphoreCreateInfo info = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO};
    return context_.make<VkSemaphore>(vk_.vkCreateSemaphore, info, vk_.vkDestroySemaphore, "a semaphore");
}

// --- The picture

Image& Window::picture(uint32_t width, uint32_t height) {
    // Vulkan does not allow an image without width or height, so a size of 0 by 0 gives a 1 by 1
    // picture.
    width = std::max(width, 1u);
    height = std::max(height, 1u);
    if (picture_.desc.width == width && picture_.desc.height == height) return picture_;
    // Recorded commands may still use the old picture, so it is handed to `commands_` instead of
    // being destroyed here.
    if (picture_.get()) commands_.keep(std::move(picture_));
    picture_ = make_image(context_, memory_,
                          {.width = width,
                           .height = height,
                           .usage = VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT |
                                    VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT});
    chain_fits_ = false;
    return picture_;
}

// Returns three bytes per pixel with the bottom row first, and drops the fourth byte. For a 2 by 2
// picture, the first row out is made of bytes 8 to 10 and 12 to 14. If the size differs from the
// current picture's, picture() replaces the picture, and its contents are lost. A width or height
// of 0 returns no bytes.
std::vector<uint8_t> Window::read(uint32_t width, uint32_t height) {
    const std::vector<uint8_t> pixels = commands_.read(picture(width, height));
    std::vector<uint8_t> rgb;
    rgb.reserve(size_t{3} * width * height);
    for (size_t row = height; row-- > 0;)
        for (size_t at = row * width; at < (row + 1) * width; ++at)
            rgb.insert(rgb.end(), &pixels[4 * at], &pixels[4 * at + 3]);
    return rgb;
}

// --- The display

bool Window::offers(VkPresentModeKHR mode) const {
    return std::ranges::count(modes_, mode) > 0;
}

// Stores the wish even when it returns false. The call fails only if some frames should not wait
// and the display offers neither mode for that. Those frames then use FIFO and wait anyway.
// SDL_SetError() returns false.
bool Window::set_wait(const DisplayWait& wait) {
    const bool can_go_on = offers(VK_PRESENT_MODE_IMMEDIATE_KHR) || offers(VK_PRESENT_MODE_MAILBOX_KHR);
    wait_ = wait;
    return can_go_on || (wait.on_time && wait.late) || SDL_SetError("the display makes every frame wait");
}

VkPresentModeKHR Window::present_mode(bool waits) const {
    if (!waits)
        for (const VkPresentModeKHR mode : {VK_PRESENT_MODE_IMMEDIATE_KHR, VK_PRESENT_MODE_MAILBOX_KHR})
            if (offers(mode)) return mode;
    // Every Vulkan surface must support FIFO, so this needs no check.
    return VK_PRESENT_MODE_FIFO_KHR;
}

bool Window::is_hidden() const {
    return SDL_GetWindowFlags(window_) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED | SDL_WINDOW_OCCLUDED);
}

void Window::show(bool late) {
    const VkPresentModeKHR mode = present_mode(late ? wait_.late : wait_.on_time);
    // The order of the tests matters: a hidden window never gets a new chain, and a chain that
    // still fits is kept.
    const bool has_chain = !is_hidden() && ((chain_fits_ && chain_.mode == mode) || renew_chain(mode));
    if (!has_chain) {
        end_frame({}, {});
        return;
    }
    // The display may stop providing images, for example while the window is covered. The first frame without
    // an image waits for 0.1 seconds. The next frames do not wait.
    const VkSemaphore acquired = acquired_[0].get();
    uint32_t image = 0;
    const VkResult result =
        vk_.vkAcquireNextImageKHR(context_.device, chain_.chain.get(), display_is_stuck_ ? 0 : longest_wait,
                                  acquired, VkFence{}, &image);
    display_is_stuck_ = result == VK_TIMEOUT || result == VK_NOT_READY;
    // With a suboptimal result an image was still acquired and the semaphore will be signalled, so
    // the frame must go on and use both.
    if (result != VK_SUCCESS && result != VK_SUBOPTIMAL_KHR) {
        // A stuck display keeps its chain. After any other failure, such as an outdated chain, the
        // next visible frame makes a new one.
        if (!display_is_stuck_) chain_fits_ = false;
        if (result == VK_ERROR_DEVICE_LOST) Context::check(result, "showing the window");
        end_frame({}, {});
        return;
    }
    copy_picture(chain_.images[image]);
    end_frame(acquired, chain_.drawn[image].get());
    // Frame 1 waits on semaphore A and frame 2 on B. Frame 2 also waits in end_frame() until frame
    // 1 has finished, so A is free again for frame 3. The failed paths above do not swap, because
    // they leave the semaphore unsignalled.
    std::swap(acquired_[0], acquired_[1]);
    present(image);
}

void Window::copy_picture(VkImage to) {
    // Goes through picture() so that there is an image to copy even if nothing has been drawn yet.
    Image& from = picture(picture_.desc.width, picture_.desc.height);
    commands_.use({{&from, ImageUse::CopySource}});
    const VkCommandBuffer buffer = commands_.buffer();
    const auto move_target = [&](VkImageLayout before, VkImageLayout after) {
        const VkImageMemoryBarrier2 barrier = move(to, before, after);
        const VkDependencyInfo info = {.sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO,
                                       .imageMemoryBarrierCount = 1,
                                       .pImageMemoryBarriers = &barrier};
        vk_.vkCmdPipelineBarrier2(buffer, &info);
    };
    constexpr VkImageSubresourceLayers whole = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1};
    const auto corner = [](uint32_t width, uint32_t height) {
        return VkOffset3D{static_cast<int32_t>(width), static_cast<int32_t>(height), 1};
    };
    // The picture and the chain can differ in size and in channel order. A blit scales and
    // converts, which a plain copy cannot do.
    const VkImageBlit blit = {.srcSubresource = whole,
                              .srcOffsets = {{}, corner(from.desc.width, from.desc.height)},
                              .dstSubresource = whole,
                              .dstOffsets = {{}, corner(chain_.size.width, chain_.size.height)}};
    // UNDEFINED discards the image's old contents, which is fine because the blit covers all of
    // it.
    move_target(VK_IMAGE_LAYOUT_UNDEFINED, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL);
    vk_.vkCmdBlitImage(buffer, from.get(), VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, to,
                       VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &blit, VK_FILTER_NEAREST);
    move_target(VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, VK_IMAGE_LAYOUT_PRESENT_SRC_KHR);
}

// Must follow end_frame(), whose submission signals the semaphore that presenting waits for.
void Window::present(uint32_t image) {
    const VkSemaphore drawn = chain_.drawn[image].get();
    const VkSwapchainKHR chain = chain_.chain.get();
    const VkPresentInfoKHR info = {.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                   .waitSemaphoreCount = 1,
                                   .pWaitSemaphores = &drawn,
                                   .swapchainCount = 1,
                                   .pSwapchains = &chain,
                                   .pImageIndices = &image};
    const VkResult result = vk_.vkQueuePresentKHR(context_.queue, &info);
    // These two results are normal after a resize. They only cause a new chain in the next visible
    // frame.
    if (result == VK_SUBOPTIMAL_KHR || result == VK_ERROR_OUT_OF_DATE_KHR)
        chain_fits_ = false;
    else
        Context::check(result, "showing the window");
}

// Submits the frame, then waits until the card has finished the previous frame.
void Window::end_frame(VkSemaphore wait, VkSemaphore signal) {
    // If the previous frame was submission 7 and this one is 8, this submits 8 and then waits for
    // 7. The card thus keeps working during the wait, and is at most one frame behind afterwards.
    last_frame_ = std::exchange(frame_, commands_.number());
    commands_.submit(wait, signal);
    commands_.wait(last_frame_);
    std::erase_if(old_chains_, [](Chain& old) { return ++old.frames_since > frames_of_old_chains; });
}

// --- Chains

bool Window::renew_chain(VkPresentModeKHR mode) {
    VkSurfaceCapabilitiesKHR surface;
    const VkResult result =
        vk_.vkGetPhysicalDeviceSurfaceCapabilitiesKHR(context_.card.device, context_.surface, &surface);
    if (result != VK_SUCCESS) return false;
    VkExtent2D size = surface.currentExtent;
    // This special value means that the surface has no size of its own and takes the chain's. The
    // picture's size is then used within the surface's limits: a width of 5000 with a maximum of
    // 4096 becomes 4096.
    if (constexpr uint32_t any = 0xFFFFFFFF; size.width == any)
        size = {
            std::clamp(picture_.desc.width, surface.minImageExtent.width, surface.maxImageExtent.width),
            std::clamp(picture_.desc.height, surface.minImageExtent.height, surface.maxImageExtent.height)};
    // A surface can have no area, for example while its window is minimized, and no chain can be
    // made for it.
    if (size.width == 0 || size.height == 0) return false;
    Chain made = make_chain(surface, size, mode);
    if (!made.chain) return false;
    // The old chain's images and semaphores may still be in use, so it is set aside for some
    // frames. This must come after make_chain(), which passes the old chain to Vulkan.
    if (chain_.chain) old_chains_.push_back(std::move(chain_));
    chain_ = std::move(made);
    chain_fits_ = true;
    display_is_stuck_ = false;
    return true;
}

Window::Chain Window::make_chain(const VkSurfaceCapabilitiesKHR& surface, const VkExtent2D& size,
                                 VkPresentModeKHR mode) {
    const VkSurfaceFormatKHR format = format_of(list<VkSurfaceFormatKHR>(
        vk_.vkGetPhysicalDeviceSurfaceFormatsKHR, context_.card.device, context_.surface));
    // A maximum of 0 means no limit. A minimum of 2 without a limit gives 3 images, while a
    // minimum and maximum of 2 give 2.
    const uint32_t most = surface.maxImageCount ? surface.maxImageCount : surface.minImageCount + 1;
    const VkCompositeAlphaFlagsKHR alphas = surface.supportedCompositeAlpha;
    const VkCompositeAlphaFlagsKHR opaque = alphas & VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR;
    // Keeps only the lowest set bit, because a chain takes exactly one alpha mode: 1100 in binary
    // gives 0100.
    const VkCompositeAlphaFlagsKHR lowest = alphas & (~alphas + 1);
    const VkSwapchainCreateInfoKHR info = {
        .sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
        .surface = context_.surface,
        .minImageCount = std::min(surface.minImageCount + 1, most),
        .imageFormat = format.format,
        .imageColorSpace = format.colorSpace,
        .imageExtent = size,
        .imageArrayLayers = 1,
        .imageUsage = VK_IMAGE_USAGE_TRANSFER_DST_BIT,
        .preTransform = surface.currentTransform,
        .compositeAlpha = static_cast<VkCompositeAlphaFlagBitsKHR>(opaque ? opaque : lowest),
        .presentMode = mode,
        .clipped = VK_TRUE,
        .oldSwapchain = chain_.chain.get()};
    Chain made = {.size = size, .mode = mode};
    made.chain = context_.make<VkSwapchainKHR>(vk_.vkCreateSwapchainKHR, info, vk_.vkDestroySwapchainKHR,
                                               "the swap chain");
    made.images = list<VkImage>(vk_.vkGetSwapchainImagesKHR, context_.device, made.chain.get());
    // Each image has its own semaphore, since presenting may still be waiting on it after the
    // frame's commands have finished. Once the image is acquired again, its semaphore can be
    // reused.
    for (size_t i = 0; i < made.images.size(); ++i) made.drawn.push_back(make_semaphore());
    return made;
}

}  // namespace ivra::vk
