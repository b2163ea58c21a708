/*
 * Fills the table of Vulkan functions in three steps that must run in order: SDL gives
 * vkGetInstanceProcAddr, which finds the functions of an instance, among them vkGetDeviceProcAddr,
 * which finds the functions of a device.
 */
#include "host/vk/functions.h"

#include <SDL3/SDL_vulkan.h>

#include <string>

namespace ivra::vk {

namespace {

template <class Function, class Find>
void find(Function& function, const std::string& name, const Find& find_function) {
    // Clearing first makes a second load search again, and leaves null if no ending fits. The
    // plain name wins over KHR and EXT.
    function = nullptr;
    for (const char* ending : {"", "KHR", "EXT"})
        if (!function) function = reinterpret_cast<Function>(find_function((name + ending).c_str()));
}

}  // namespace

bool Functions::load() {
    vkGetInstanceProcAddr =
        reinterpret_cast<PFN_vkGetInstanceProcAddr>(SDL_Vulkan_GetVkGetInstanceProcAddr());
    if (!vkGetInstanceProcAddr) return false;
    const auto of_loader = [this](const char* name) { return vkGetInstanceProcAddr(nullptr, name); };
#define IVRA_VK_FIND(name) find(name, #name, of_loader);
    IVRA_VK_LOADER_FUNCTIONS(IVRA_VK_FIND)
#undef IVRA_VK_FIND
    return true;
}

void Functions::load(VkInstance instance) {
    const auto of_instance = [&](const char* name) { return vkGetInstanceProcAddr(instance, name); };
#define IVRA_VK_FIND(name) find(name, #name, of_instance);
    IVRA_VK_INSTANCE_FUNCTIONS(IVRA_VK_FIND)
#undef IVRA_VK_FIND
}

void Functions::load(VkDevice device) {
    const auto of_device = [&](const char* name) { return vkGetDeviceProcAddr(device, name); };
#define IVRA_VK_FIND(name) find(name, #name, of_device);
    IVRA_VK_DEVICE_FUNCTIONS(IVRA_VK_FIND)
#undef IVRA_VK_FIND
}

}  // namespace ivra::vk
