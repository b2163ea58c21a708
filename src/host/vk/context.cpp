/*
 * Sets up Vulkan for a window: instance, surface, card, device and queue, in this order, since
 * later steps need the earlier ones. start() stops at the first step that fails and leaves the
 * reason in `why`. make() then drops the unfinished Context, whose destructor destroys only the
 * handles that were made.
 */
#include "host/vk/context.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_vulkan.h>

#include "host/render/renderer_fatal.h"

namespace ivra::vk {

std::unique_ptr<Context> Context::make(SDL_Window* window, const std::string& card,
                                       const ChangeFunctions& change, std::string& why) {
    std::unique_ptr<Context> made(new Context);
    return made->start(window, card, change, why) ? std::move(made) : nullptr;
}

// The instance must outlive both handles. It does, because members are destroyed after this body
// has run.
Context::~Context() {
    if (device) vk.vkDestroyDevice(device, nullptr);
    if (surface) vk.vkDestroySurfaceKHR(instance_->handle(), surface, nullptr);
}

bool Context::start(SDL_Window* window, const std::string& wanted, const ChangeFunctions& change,
                    std::string& why) {
    instance_ = Instance::make(change, why);
    if (!instance_) return false;
    vk = instance_->functions();
    if (!SDL_Vulkan_CreateSurface(window, instance_->handle(), nullptr, &surface)) {
        surface = nullptr;
        why = std::string("no surface for the window: ") + SDL_GetError();
        return false;
    }
    std::optional<Card> chosen = choose_card(*instance_, surface, wanted);
    if (!chosen) {
        why =
            "no graphics card has Vulkan 1.1 with what Ivra needs (rendering without render passes, "
            "synchronization2, the extended dynamic state, fragment shaders that write to buffers, geometry "
            "shaders, a blending for each picture)";
        return false;
    }
    card = std::move(*chosen);
    VkSurfaceCapabilitiesKHR window_can{};
    vk.vkGetPhysicalDeviceSurfaceCapabilitiesKHR(card.device, surface, &window_can);
    if (!(window_can.supportedUsageFlags & VK_IMAGE_USAGE_TRANSFER_DST_BIT)) {
        why = "the swap chain takes no copy";
        return false;
    }
    // VK_SUCCESS is 0, so any other result counts as a failure here.
    if (const VkResult result = make_device(*instance_, card, device)) {
        device = nullptr;
        why = std::string("no Vulkan device: ") + result_text(result);
        return false;
    }
    // `change` gets the functions after they are loaded for the device, and before the queue is
    // fetched through them.
    vk.load(device);
    if (change) change(vk);
    vk.vkGetDeviceQueue(device, card.queue_family, 0, &queue);
    return true;
}

// Errors are negative. Positive results such as VK_SUBOPTIMAL_KHR pass.
void Context::check(VkResult result, const char* step) {
    if (result < VK_SUCCESS)
        renderer_fatal("vulkan: %s: %s (%d)", step, result_text(result), static_cast<int>(result));
}

}  // namespace ivra::vk
