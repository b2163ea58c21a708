// Opens Vulkan with its validation layer, if the layer is installed. Any message from the layer fails the
// test.
#pragma once

#include <SDL3/SDL_vulkan.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <string_view>

#include "host/vk/instance.h"
#include "host/vk/vk_graphics.h"

namespace ivra {

inline vk::ChangeFunctions& more_changes() {
    static vk::ChangeFunctions changes;  // set by tests that replace some of Vulkan's functions
    return changes;
}

inline void listen_to_validation(vk::Functions& functions) {
    static PFN_vkCreateDebugUtilsMessengerEXT create;
    constexpr PFN_vkCreateDebugUtilsMessengerEXT create_failing =
        [](VkInstance instance, const VkDebugUtilsMessengerCreateInfoEXT* given, const VkAllocationCallbacks*,
           VkDebugUtilsMessengerEXT* made) {
            VkDebugUtilsMessengerCreateInfoEXT info = *given;
            info.pfnUserCallback = [](VkDebugUtilsMessageSeverityFlagBitsEXT, VkDebugUtilsMessageTypeFlagsEXT,
                                      const VkDebugUtilsMessengerCallbackDataEXT* data, void*) -> VkBool32 {
                // Players' filters may have vertex outputs that no fragment shader reads.
                constexpr std::string_view harmless = "OutputNotConsumed";
                if (std::string_view(data->pMessage).find(harmless) == std::string_view::npos)
                    ADD_FAILURE() << data->pMessage;
                return VK_FALSE;
            };
            return create(instance, &info, nullptr, made);
        };
    if (!functions.vkCreateDebugUtilsMessengerEXT ||
        functions.vkCreateDebugUtilsMessengerEXT == create_failing)
        return;
    create = functions.vkCreateDebugUtilsMessengerEXT;
    functions.vkCreateDebugUtilsMessengerEXT = create_failing;
}

// Keeps one Vulkan instance until the program ends. Otherwise each test would load the drivers and layers
// again, and they leak memory each time.
inline void keep_vulkan() {
    std::string ignored;
    [[maybe_unused]] static const vk::Instance* const stays =
        SDL_Vulkan_LoadLibrary(nullptr) ? vk::Instance::make({}, ignored).release() : nullptr;
}

inline GraphicsInterface validated_vulkan() {
    setenv("IVRA_VK_VALIDATION", "1", 1);
    GraphicsInterface made = open_vulkan("", [](vk::Functions& functions) {
        listen_to_validation(functions);
        if (more_changes()) more_changes()(functions);
    });
    made.set_window_attributes = keep_vulkan;
    return made;
}

}  // namespace ivra
