// Chooses the graphics card and creates its Vulkan device.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "host/vk/instance.h"

namespace ivra::vk {

struct Card {
    VkPhysicalDevice device = nullptr;
    std::string name;  // the same as NamedCard::name
    uint32_t version = 0;
    VkPhysicalDeviceProperties properties{};
    uint32_t queue_family = 0;     // the queue family that can draw and show pictures in the window
    uint32_t stamp_bits = 0;       // the number of bits in a timestamp; 0 if Ivra cannot use timestamps
    float anisotropy = 1;          // the maximum level; 1 if there is no anisotropic filtering
    uint32_t largest_storage = 0;  // the maximum size of a storage buffer, in bytes
    std::vector<const char*> extensions;
};

// Returns the card named `wanted` if it can draw, and otherwise the best card. Empty if no card can draw.
std::optional<Card> choose_card(const Instance& instance, VkSurfaceKHR surface, const std::string& wanted);

// Makes the card's device, with all features that Ivra needs.
VkResult make_device(const Instance& instance, const Card& card, VkDevice& device);

}  // namespace ivra::vk
