/*
 * Connects the renderer's general graphics interface to Vulkan. The factory returned to the caller
 * makes a context for a window, and on success the graphics object takes ownership of it and
 * builds memory, commands and window on top. Drawings made from that object borrow all four, so
 * they must be destroyed before it. Listing the cards is separate and uses only a short-lived
 * instance.
 */
#include "host/vk/vk_graphics.h"

#include <SDL3/SDL_vulkan.h>

#include <cstdio>

#include "host/vk/vk_drawing.h"

namespace ivra {

namespace {

class VkGraphics final : public HostGraphics {
public:
    VkGraphics(SDL_Window* window, std::unique_ptr<vk::Context> context)
        : context_(std::move(context)),
          memory_(*context_),
          commands_(*context_, memory_),
          window_(window, *context_, memory_, commands_) {}

    const char* api_name() const override { return "Vulkan"; }
    const std::string& card_name() const override { return context_->card.name; }

    // Vulkan has no context that belongs to a thread, so there is nothing to make current or
    // release.
    void make_current() override {}
    void release_current() override {}

    std::unique_ptr<Drawing> make_drawing() override {
        return std::make_unique<VkDrawing>(*context_, memory_, commands_, window_);
    }
    bool set_wait(const DisplayWait& wait) override { return window_.set_wait(wait); }
    void present(bool late) override { window_.show(late); }
    std::vector<uint8_t> read_window(uint32_t width, uint32_t height) override {
        return window_.read(width, height);
    }

private:
    // The order of these members matters. Each one is built from those above it, and destruction
    // runs in reverse, so the context goes last.
    const std::unique_ptr<vk::Context> context_;
    vk::Memory memory_;
    vk::Commands commands_;
    vk::Window window_;
};

std::unique_ptr<HostGraphics> make_vk_graphics(SDL_Window* window, const std::string& card,
                                               const vk::ChangeFunctions& change) {
    std::string why;
    std::unique_ptr<vk::Context> context = vk::Context::make(window, card, change, why);
    if (!context) {
        std::fprintf(stderr, "ERROR: vulkan: %s\n", why.c_str());
        return nullptr;
    }
    std::printf("renderer: Vulkan %u.%u on %s\n", VK_API_VERSION_MAJOR(context->card.version),
                VK_API_VERSION_MINOR(context->card.version), context->card.name.c_str());
    return std::make_unique<VkGraphics>(window, std::move(context));
}

}  // namespace

// Returns an empty list if the Vulkan library or an instance is not available. The instance lives
// only inside the `if`, so it is destroyed before the library is unloaded.
std::vector<std::string> vk_cards() {
    if (!SDL_Vulkan_LoadLibrary(nullptr)) return {};
    std::vector<std::string> names;
    std::string ignored;
    if (const auto instance = vk::Instance::make({}, ignored))
        for (const vk::NamedCard& card : instance->cards()) names.push_back(card.name);
    SDL_Vulkan_UnloadLibrary();
    return names;
}

GraphicsInterface open_vulkan(const std::string& card, const vk::ChangeFunctions& change) {
    // Captures by value, because this function may have returned long before a window is made.
    return {.name = "Vulkan", .window_flags = SDL_WINDOW_VULKAN, .make = [=](SDL_Window* window) {
                return make_vk_graphics(window, card, change);
            }};
}

}  // namespace ivra
