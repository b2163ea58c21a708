// Owns the picture that a window shows, and copies it to the display. The picture's top row comes first.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "host/render/host_graphics.h"
#include "host/vk/commands.h"

namespace ivra::vk {

class Window {
public:
    Window(SDL_Window* window, const Context& context, Memory& memory, Commands& commands);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    Image& picture(uint32_t width, uint32_t height);  // makes a new picture if the size has changed
    std::vector<uint8_t> read(uint32_t width, uint32_t height);

    // Sets which frames use vertical sync. Returns false if some frames should do without vertical sync, but
    // the display does not allow it.
    bool set_wait(const DisplayWait& wait);
    // Submits the recorded commands, and shows the picture unless the window is hidden.
    void show(bool late);

private:
    // Images that the display shows in turn, each with a semaphore that is signalled when the image is drawn.
    struct Chain {
        Owner<VkSwapchainKHR> chain;
        std::vector<VkImage> images;
        std::vector<Owner<VkSemaphore>> drawn;
        VkExtent2D size{};
        VkPresentModeKHR mode{};
        uint32_t frames_since = 0;  // frames since a newer chain replaced this chain
    };

    bool is_hidden() const;
    bool renew_chain(VkPresentModeKHR mode);
    Chain make_chain(const VkSurfaceCapabilitiesKHR& surface, const VkExtent2D& size, VkPresentModeKHR mode);
    VkPresentModeKHR present_mode(bool waits) const;
    bool offers(VkPresentModeKHR mode) const;
    void copy_picture(VkImage to);
    void present(uint32_t image);
    void end_frame(VkSemaphore wait, VkSemaphore signal);
    Owner<VkSemaphore> make_semaphore() const;

    SDL_Window* const window_;
    const Context& context_;
    const Functions& vk_;
    Memory& memory_;
    Commands& commands_;
    const std::vector<VkPresentModeKHR> modes_;
    Image picture_;

    Chain chain_;
    std::vector<Chain> old_chains_;  // the display may still show their images
    bool chain_fits_ = false;
    DisplayWait wait_;
    bool display_is_stuck_ = false;
    uint64_t frame_ = 0, last_frame_ = 0;         // the submissions that ended the last two frames
    std::array<Owner<VkSemaphore>, 2> acquired_;  // frames use these two semaphores in turn
};

}  // namespace ivra::vk
