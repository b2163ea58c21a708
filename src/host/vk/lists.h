// Vulkan returns a list in two calls: first its length, then its elements.
#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

#include "host/vk/functions.h"

namespace ivra::vk {

// The list that the function returns; empty if the function fails.
template <class Element, class Function, class... Arguments>
std::vector<Element> list(Function function, Arguments... arguments) {
    uint32_t count = 0;
    function(arguments..., &count, nullptr);
    std::vector<Element> elements(count);
    if (count) function(arguments..., &count, elements.data());
    elements.resize(std::min<size_t>(count, elements.size()));
    return elements;
}

inline bool has_extension(const std::vector<VkExtensionProperties>& all, std::string_view name) {
    return std::ranges::any_of(all, [&](const auto& extension) { return extension.extensionName == name; });
}

}  // namespace ivra::vk
