// Which graphics card draws, and what it can do.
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
    uint32_t queue_family = 0;     // draws, and shows pictures in the window
    uint32_t stamp_bits = 0;       // 0: the card has no clock
    float anisotropy = 1;          // the highest that the card can do
    uint32_t largest_storage = 0;  // bytes in one storage buffer
    std::vector<const char*> extensions;
};

// The wanted card if it can draw, otherwise the best one. Empty if no card can draw.
std::optional<Card> choose_card(const Instance& instance, VkSurfaceKHR surface, const std::string& wanted);

// Makes the card's device, with all features that Ivra needs.
VkResult make_device(const Instance& instance, const Card& card, VkDevice& device);

}  // namespace ivra::vk
