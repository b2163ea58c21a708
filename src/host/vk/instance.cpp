/*
 * Starts Vulkan and lists the graphics cards. Starting has a fixed order: load the loader's
 * functions, check the version, create the instance, load the functions that need it, and then
 * attach the listener for validation messages. Tests may change the function table after each of
 * the two loads, so the later steps use the changed functions. If a step before the listener
 * fails, start() writes the reason and returns false, and the destructor destroys the handles that
 * exist by then.
 */
#include "host/vk/instance.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_vulkan.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/environment.h"
#include "base/text.h"
#include "host/vk/lists.h"

namespace ivra::vk {

namespace {

constexpr const char* validation_layer = "VK_LAYER_KHRONOS_validation";

VkBool32 VKAPI_PTR tell(VkDebugUtilsMessageSeverityFlagBitsEXT severity, VkDebugUtilsMessageTypeFlagsEXT,
                        const VkDebugUtilsMessengerCallbackDataEXT* data, void*) {
    const bool is_error = severity & VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT;
    std::fprintf(stderr, "vulkan: %s: %s\n", is_error ? "ERROR" : "warning", data->pMessage);
    // VK_FALSE lets the Vulkan call that caused the message go on. VK_TRUE would make it fail.
    return VK_FALSE;
}

}  // namespace

// The texts are constants, so callers must not free them. A result without a text of its own gives
// "error", so the return value is never null.
const char* result_text(VkResult result) {
    switch (result) {
        case VK_ERROR_OUT_OF_HOST_MEMORY: return "out of host memory";
        case VK_ERROR_OUT_OF_DEVICE_MEMORY: return "out of device memory";
        case VK_ERROR_INITIALIZATION_FAILED: return "initialization failed";
        case VK_ERROR_DEVICE_LOST: return "device lost";
        case VK_ERROR_LAYER_NOT_PRESENT: return "layer not present";
        case VK_ERROR_EXTENSION_NOT_PRESENT: return "extension not present";
        case VK_ERROR_FEATURE_NOT_PRESENT: return "feature not present";
        case VK_ERROR_INCOMPATIBLE_DRIVER: return "incompatible driver";
        case VK_ERROR_SURFACE_LOST_KHR: return "surface lost";
        case VK_ERROR_OUT_OF_DATE_KHR: return "out of date";
        default: return "error";
    }
}

std::unique_ptr<Instance> Instance::make(const ChangeFunctions& change, std::string& why) {
    // make_unique() cannot reach the private constructor.
    std::unique_ptr<Instance> made(new Instance);
    return made->start(change, why) ? std::move(made) : nullptr;
}

Instance::~Instance() {
    // The messenger belongs to the instance and must go first. Both handles are null if start()
    // stopped early.
    if (messenger_) vk_.vkDestroyDebugUtilsMessengerEXT(instance_, messenger_, nullptr);
    if (instance_) vk_.vkDestroyInstance(instance_, nullptr);
}

bool Instance::start(const ChangeFunctions& change, std::string& why) {
    if (!vk_.load()) {
        why = std::string("no Vulkan loader: ") + SDL_GetError();
        return false;
    }
    if (change) change(vk_);
    if (!vk_.vkCreateInstance) {
        why = "the Vulkan loader has no vkCreateInstance";
        return false;
    }
    // Loaders for Vulkan 1.0 do not have vkEnumerateInstanceVersion, so a null pointer also means
    // too old.
    if (!vk_.vkEnumerateInstanceVersion || vk_.vkEnumerateInstanceVersion(&version_) != VK_SUCCESS ||
        version_ < VK_API_VERSION_1_1) {
        why = "the Vulkan loader is older than 1.1";
        return false;
    }
    // Newer versions are larger numbers, so min() lowers a loader above 1.3 to 1.3 and leaves 1.2
    // as it is.
    version_ = std::min<uint32_t>(version_, VK_API_VERSION_1_3);

    Uint32 count = 0;
    const char* const* const of_window = SDL_Vulkan_GetInstanceExtensions(&count);
    std::vector<const char*> extensions(of_window, of_window + count);
    // The layers are listed only if the environment asks for validation. If it asks but the layer
    // is missing, start() goes on without validation.
    const bool validates = env_flag("IVRA_VK_VALIDATION") && has_validation();
    const VkValidationFeatureEnableEXT also[] = {VK_VALIDATION_FEATURE_ENABLE_SYNCHRONIZATION_VALIDATION_EXT};
    // The layer does not check synchronization by default, so this structure asks for it. It is
    // linked into the create info only when its extension is enabled too.
    const VkValidationFeaturesEXT checks = {.sType = VK_STRUCTURE_TYPE_VALIDATION_FEATURES_EXT,
                                            .enabledValidationFeatureCount = 1,
                                            .pEnabledValidationFeatures = also};
    if (validates) {
        extensions.push_back(VK_EXT_DEBUG_UTILS_EXTENSION_NAME);
        extensions.push_back(VK_EXT_VALIDATION_FEATURES_EXTENSION_NAME);
    }
    const VkApplicationInfo ivra = {.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO,
                                    .pApplicationName = "Ivra",
                                    .applicationVersion = 1,
                                    .pEngineName = "Ivra",
                                    .engineVersion = 1,
                                    .apiVersion = version_};
    const VkInstanceCreateInfo info = {.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                       .pNext = validates ? &checks : nullptr,
                                       .pApplicationInfo = &ivra,
                                       .enabledLayerCount = validates ? 1u : 0u,
                                       .ppEnabledLayerNames = &validation_layer,
                                       .enabledExtensionCount = static_cast<uint32_t>(extensions.size()),
                                       .ppEnabledExtensionNames = extensions.data()};
    if (const VkResult result = vk_.vkCreateInstance(&info, nullptr, &instance_)) {
        // After a failure the handle has no defined value, and the destructor must not try to
        // destroy it.
        instance_ = nullptr;
        why = std::string("no Vulkan instance: ") + result_text(result);
        return false;
    }
    vk_.load(instance_);
    // The first call of change could not replace the instance's functions, because the load above
    // would have overwritten them.
    if (change) change(vk_);
    if (validates) listen();
    return true;
}

bool Instance::has_validation() const {
    const auto layers = list<VkLayerProperties>(vk_.vkEnumerateInstanceLayerProperties);
    const bool has_layer = std::ranges::any_of(
        layers, [](const auto& layer) { return std::strcmp(layer.layerName, validation_layer) == 0; });
    // A null layer name asks for the extensions of Vulkan itself and of layers that are on by
    // default.
    const auto extensions = list<VkExtensionProperties>(vk_.vkEnumerateInstanceExtensionProperties, nullptr);
    if (has_layer && has_extension(extensions, VK_EXT_DEBUG_UTILS_EXTENSION_NAME)) return true;
    std::fprintf(stderr, "ERROR: vulkan: no validation layer\n");
    return false;
}

void Instance::listen() {
    constexpr VkDebugUtilsMessengerCreateInfoEXT info = {
        .sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_MESSENGER_CREATE_INFO_EXT,
        .messageSeverity =
            VK_DEBUG_UTILS_MESSAGE_SEVERITY_WARNING_BIT_EXT | VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT,
        .messageType = VK_DEBUG_UTILS_MESSAGE_TYPE_GENERAL_BIT_EXT |
                       VK_DEBUG_UTILS_MESSAGE_TYPE_VALIDATION_BIT_EXT |
                       VK_DEBUG_UTILS_MESSAGE_TYPE_PERFORMANCE_BIT_EXT,
        .pfnUserCallback = tell};
    vk_.vkCreateDebugUtilsMessengerEXT(instance_, &info, nullptr, &messenger_);
}

std::vector<NamedCard> Instance::cards() const {
    std::vector<NamedCard> cards;
    std::vector<std::string> names;
    for (const VkPhysicalDevice device : list<VkPhysicalDevice>(vk_.vkEnumeratePhysicalDevices, instance_)) {
        VkPhysicalDeviceProperties properties;
        vk_.vkGetPhysicalDeviceProperties(device, &properties);
        names.emplace_back(properties.deviceName);
        // The list of names holds them without numbers, so a third card still equals the first
        // two. Three cards called A get the counts 1, 2 and 3.
        const auto alike = std::ranges::count(names, names.back());
        cards.push_back({device, with_number(names.back(), alike)});
    }
    return cards;
}

}  // namespace ivra::vk
