// Shows a window's pictures through Vulkan.
#pragma once

#include <string>
#include <vector>

#include "host/render/host_graphics.h"
#include "host/vk/functions.h"

namespace ivra {

// The names of this computer's cards, for the player to choose from.
std::vector<std::string> vk_cards();

// `card` is a name from vk_cards(). If `card` is empty, Ivra chooses the best card.
GraphicsInterface open_vulkan(const std::string& card, const vk::ChangeFunctions& change = {});

}  // namespace ivra
