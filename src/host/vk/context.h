// Access to the graphics card, for all code in this folder. `vk` has the Vulkan functions. make() creates
// objects that are destroyed together with their Owner.
//
//     Owner<VkSampler> sampler =
//         context.make(vk.vkCreateSampler, info, vk.vkDestroySampler, "a sampler");
//
// If the card may still use an object, pass it to Commands::keep instead of destroying it.
#pragma once

#include <SDL3/SDL_video.h>

#include <memory>
#include <string>
#include <utility>

#include "host/vk/card.h"

namespace ivra::vk {

template <class Handle>
class Owner {
public:
    using Destroy = void(VKAPI_PTR*)(VkDevice, Handle, const VkAllocationCallbacks*);

    Owner() = default;
    Owner(VkDevice device, Handle handle, Destroy destroy)
        : device_(device), handle_(handle), destroy_(destroy) {}
    Owner(Owner&& other) noexcept
        : device_(other.device_), handle_(std::exchange(other.handle_, Handle{})), destroy_(other.destroy_) {}
    Owner& operator=(Owner&& other) noexcept {
        std::swap(device_, other.device_);
        std::swap(handle_, other.handle_);
        std::swap(destroy_, other.destroy_);
        return *this;
    }
    ~Owner() {
        if (handle_) destroy_(device_, handle_, nullptr);
    }

    Handle get() const { return handle_; }
    explicit operator bool() const { return handle_ != Handle{}; }

private:
    VkDevice device_ = nullptr;
    Handle handle_{};
    Destroy destroy_ = nullptr;
};

class Context {
public:
    // Null if this computer cannot draw the window with Vulkan. `why` then has the reason. `card` is a name
    // from vk_cards(), or empty.
    static std::unique_ptr<Context> make(SDL_Window* window, const std::string& card,
                                         const ChangeFunctions& change, std::string& why);
    ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    // Ends the program if a call that must succeed has failed.
    static void check(VkResult result, const char* step);

    template <class Handle, class Info, class Create>
    Owner<Handle> make(Create create, const Info& info, typename Owner<Handle>::Destroy destroy,
                       const char* step) const {
        Handle made{};
        check(create(device, &info, nullptr, &made), step);
        return {device, made, destroy};
    }

    Functions vk;
    Card card;
    VkSurfaceKHR surface = nullptr;
    VkDevice device = nullptr;
    VkQueue queue = nullptr;

private:
    Context() = default;
    bool start(SDL_Window* window, const std::string& wanted, const ChangeFunctions& change,
               std::string& why);

    std::unique_ptr<Instance> instance_;
};

}  // namespace ivra::vk
