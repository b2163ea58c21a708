// A table of all Vulkan functions that Ivra calls. Tests can replace functions, for example to hide a card's
// features or to make a call fail.
#pragma once

#define VK_NO_PROTOTYPES
#include <vulkan/vulkan_core.h>

#include <functional>

namespace ivra::vk {

// The functions of the loader, of an instance and of a device. In older versions of Vulkan, some of their
// names end in KHR or EXT.
#define IVRA_VK_LOADER_FUNCTIONS(FUNCTION)           \
    FUNCTION(vkCreateInstance)                       \
    FUNCTION(vkEnumerateInstanceExtensionProperties) \
    FUNCTION(vkEnumerateInstanceLayerProperties)     \
    FUNCTION(vkEnumerateInstanceVersion)

// These are looked up through the instance. vkGetDeviceProcAddr must be among them, because
// load(VkDevice) calls it. Functions that take a VkPhysicalDevice must stay here too, since
// vkGetDeviceProcAddr does not find them. Some functions also need an instance extension: the two
// for the DebugUtilsMessenger need VK_EXT_debug_utils, which Instance::start() adds for
// validation.
#define IVRA_VK_INSTANCE_FUNCTIONS(FUNCTION)            \
    FUNCTION(vkCreateDebugUtilsMessengerEXT)            \
    FUNCTION(vkCreateDevice)                            \
    FUNCTION(vkDestroyDebugUtilsMessengerEXT)           \
    FUNCTION(vkDestroyInstance)                         \
    FUNCTION(vkDestroySurfaceKHR)                       \
    FUNCTION(vkEnumerateDeviceExtensionProperties)      \
    FUNCTION(vkEnumeratePhysicalDevices)                \
    FUNCTION(vkGetDeviceProcAddr)                       \
    FUNCTION(vkGetPhysicalDeviceFeatures2)              \
    FUNCTION(vkGetPhysicalDeviceFormatProperties)       \
    FUNCTION(vkGetPhysicalDeviceMemoryProperties)       \
    FUNCTION(vkGetPhysicalDeviceProperties)             \
    FUNCTION(vkGetPhysicalDeviceProperties2)            \
    FUNCTION(vkGetPhysicalDeviceQueueFamilyProperties)  \
    FUNCTION(vkGetPhysicalDeviceSurfaceCapabilitiesKHR) \
    FUNCTION(vkGetPhysicalDeviceSurfaceFormatsKHR)      \
    FUNCTION(vkGetPhysicalDeviceSurfacePresentModesKHR) \
    FUNCTION(vkGetPhysicalDeviceSurfaceSupportKHR)

// These take a device, or a queue or command buffer of one, as their first argument. Looking them
// up through the device lets calls skip the loader's own dispatch. If Vulkan later took a function
// into its core, write its name here without the ending: vkCmdBeginRendering is then also found as
// vkCmdBeginRenderingKHR, and vkCmdSetCullMode as vkCmdSetCullModeEXT. Names such as
// vkQueuePresentKHR have no shorter form and keep their ending.
#define IVRA_VK_DEVICE_FUNCTIONS(FUNCTION)  \
    FUNCTION(vkAcquireNextImageKHR)         \
    FUNCTION(vkAllocateCommandBuffers)      \
    FUNCTION(vkAllocateDescriptorSets)      \
    FUNCTION(vkAllocateMemory)              \
    FUNCTION(vkBeginCommandBuffer)          \
    FUNCTION(vkBindBufferMemory)            \
    FUNCTION(vkBindImageMemory)             \
    FUNCTION(vkCmdBeginRendering)           \
    FUNCTION(vkCmdBindDescriptorSets)       \
    FUNCTION(vkCmdBindIndexBuffer)          \
    FUNCTION(vkCmdBindPipeline)             \
    FUNCTION(vkCmdBindVertexBuffers)        \
    FUNCTION(vkCmdBlitImage)                \
    FUNCTION(vkCmdClearAttachments)         \
    FUNCTION(vkCmdCopyBuffer)               \
    FUNCTION(vkCmdCopyBufferToImage)        \
    FUNCTION(vkCmdCopyImage)                \
    FUNCTION(vkCmdCopyImageToBuffer)        \
    FUNCTION(vkCmdDraw)                     \
    FUNCTION(vkCmdDrawIndexed)              \
    FUNCTION(vkCmdEndRendering)             \
    FUNCTION(vkCmdPipelineBarrier2)         \
    FUNCTION(vkCmdSetCullMode)              \
    FUNCTION(vkCmdSetDepthCompareOp)        \
    FUNCTION(vkCmdSetDepthTestEnable)       \
    FUNCTION(vkCmdSetDepthWriteEnable)      \
    FUNCTION(vkCmdSetFrontFace)             \
    FUNCTION(vkCmdSetScissor)               \
    FUNCTION(vkCmdSetViewport)              \
    FUNCTION(vkCmdWriteTimestamp2)          \
    FUNCTION(vkCreateBuffer)                \
    FUNCTION(vkCreateCommandPool)           \
    FUNCTION(vkCreateDescriptorPool)        \
    FUNCTION(vkCreateDescriptorSetLayout)   \
    FUNCTION(vkCreateFence)                 \
    FUNCTION(vkCreateGraphicsPipelines)     \
    FUNCTION(vkCreateImage)                 \
    FUNCTION(vkCreateImageView)             \
    FUNCTION(vkCreatePipelineCache)         \
    FUNCTION(vkCreatePipelineLayout)        \
    FUNCTION(vkCreateQueryPool)             \
    FUNCTION(vkCreateSampler)               \
    FUNCTION(vkCreateSemaphore)             \
    FUNCTION(vkCreateShaderModule)          \
    FUNCTION(vkCreateSwapchainKHR)          \
    FUNCTION(vkDestroyBuffer)               \
    FUNCTION(vkDestroyCommandPool)          \
    FUNCTION(vkDestroyDescriptorPool)       \
    FUNCTION(vkDestroyDescriptorSetLayout)  \
    FUNCTION(vkDestroyDevice)               \
    FUNCTION(vkDestroyFence)                \
    FUNCTION(vkDestroyImage)                \
    FUNCTION(vkDestroyImageView)            \
    FUNCTION(vkDestroyPipeline)             \
    FUNCTION(vkDestroyPipelineCache)        \
    FUNCTION(vkDestroyPipelineLayout)       \
    FUNCTION(vkDestroyQueryPool)            \
    FUNCTION(vkDestroySampler)              \
    FUNCTION(vkDestroySemaphore)            \
    FUNCTION(vkDestroyShaderModule)         \
    FUNCTION(vkDestroySwapchainKHR)         \
    FUNCTION(vkDeviceWaitIdle)              \
    FUNCTION(vkEndCommandBuffer)            \
    FUNCTION(vkFreeMemory)                  \
    FUNCTION(vkGetBufferMemoryRequirements) \
    FUNCTION(vkGetDeviceQueue)              \
    FUNCTION(vkGetFenceStatus)              \
    FUNCTION(vkGetImageMemoryRequirements)  \
    FUNCTION(vkGetPipelineCacheData)        \
    FUNCTION(vkGetQueryPoolResults)         \
    FUNCTION(vkGetSwapchainImagesKHR)       \
    FUNCTION(vkMapMemory)                   \
    FUNCTION(vkMergePipelineCaches)         \
    FUNCTION(vkQueuePresentKHR)             \
    FUNCTION(vkQueueSubmit2)                \
    FUNCTION(vkResetCommandPool)            \
    FUNCTION(vkResetDescriptorPool)         \
    FUNCTION(vkResetFences)                 \
    FUNCTION(vkResetQueryPool)              \
    FUNCTION(vkUpdateDescriptorSets)        \
    FUNCTION(vkWaitForFences)

// The lists above produce both the members here and the lookups in functions.cpp, so a new
// function needs just one new line in the right list. A pointer is null until its group is loaded,
// and stays null if Vulkan does not have the function. Check a function that may be missing before
// calling it, as Instance::start() does with vkCreateInstance.
struct Functions {
// The name becomes the member and, after PFN_, also its type, so vulkan_core.h must have such a
// type for it. The semicolon is part of this macro because the lists put nothing between their
// entries.
#define IVRA_VK_DECLARE(name) PFN_##name name = nullptr;
    // This one is in no list, because load() gets it from SDL and the other lookups start from it.
    IVRA_VK_DECLARE(vkGetInstanceProcAddr)
    IVRA_VK_LOADER_FUNCTIONS(IVRA_VK_DECLARE)
    IVRA_VK_INSTANCE_FUNCTIONS(IVRA_VK_DECLARE)
    IVRA_VK_DEVICE_FUNCTIONS(IVRA_VK_DECLARE)
#undef IVRA_VK_DECLARE

    // Finds the functions of the Vulkan loader. False if this computer has no Vulkan loader. SDL_GetError()
    // then returns the reason.
    bool load();
    // Call load() first, since this uses vkGetInstanceProcAddr. It looks up the whole instance
    // group again, so earlier replacements in that group are lost and must be made again
    // afterwards. It reports no failure: functions that are not found are null.
    void load(VkInstance instance);
    // Call load(VkInstance) first, since this uses vkGetDeviceProcAddr. The pointers belong to
    // this device, so a second device needs a table of its own.
    void load(VkDevice device);
};

// Tests use this to replace functions. It is called after each call of Functions::load().
using ChangeFunctions = std::function<void(Functions&)>;

}  // namespace ivra::vk
