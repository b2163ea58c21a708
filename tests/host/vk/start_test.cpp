// Which card is chosen, and the error line if Vulkan lacks something.
#include <gmock/gmock.h>

#include <cstring>

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

using testing::HasSubstr;
using vk::Functions;

struct Start {
    bool drew = false;
    std::string card, told;
};

// Opens a window with the changed functions and collects what that printed. The capture must begin
// before the window is opened, because the errors are written during the opening. `card` stays
// empty if there is no window to ask.
Start start(const std::string& card, const vk::ChangeFunctions& change) {
    testing::internal::CaptureStderr();
    CardWindow window(open_vulkan(card, change));
    Start result;
    result.told = testing::internal::GetCapturedStderr();
    result.drew = static_cast<bool>(window);
    if (window) result.card = window.graphics().card_name();
    return result;
}

// The replacements are plain function pointers and cannot capture anything, so they reach the real
// functions through this global.
Functions real;  // the functions before a test changed them

TEST(VulkanStart, TellsTheStepThatFails) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const struct {
        void (*change)(Functions&);
        const char* line;
    } cases[] = {
        {[](Functions& vk) { vk.vkCreateInstance = nullptr; }, "the Vulkan loader has no vkCreateInstance"},
        {[](Functions& vk) {
             vk.vkEnumerateInstanceVersion = [](uint32_t* version) {
                 *version = VK_API_VERSION_1_0;
                 return VK_SUCCESS;
             };
         },
         "the Vulkan loader is older than 1.1"},
        {[](Functions& vk) {
             vk.vkCreateInstance = [](const VkInstanceCreateInfo*, const VkAllocationCallbacks*,
                                      VkInstance*) { return VK_ERROR_INCOMPATIBLE_DRIVER; };
         },
         "no Vulkan instance: incompatible driver"},
        {[](Functions& vk) {
             // The table may be handed over before this function is loaded. Copying it then would
             // leave `real` with nothing to call.
             if (!vk.vkGetPhysicalDeviceFeatures2) return;
             real = vk;
             vk.vkGetPhysicalDeviceFeatures2 = [](VkPhysicalDevice card,
                                                  VkPhysicalDeviceFeatures2* features) {
                 real.vkGetPhysicalDeviceFeatures2(card, features);
                 // The real card answers first and loses just this one feature, so the refusal
                 // comes from a single gap.
                 features->features.geometryShader = VK_FALSE;
             };
         },
         "no graphics card has Vulkan 1.1 with what Ivra needs (rendering without render passes, "
         "synchronization2, the extended dynamic state, fragment shaders that write to buffers, geometry "
         "shaders, a blending for each picture)"},
        {[](Functions& vk) {
             // Zeroed capabilities contain no usage flags, so the surface does not offer images
             // that can be copied to.
             vk.vkGetPhysicalDeviceSurfaceCapabilitiesKHR = [](VkPhysicalDevice, VkSurfaceKHR,
                                                               VkSurfaceCapabilitiesKHR* can) {
                 *can = {};
                 return VK_SUCCESS;
             };
         },
         "the swap chain takes no copy"},
        {[](Functions& vk) {
             vk.vkCreateDevice = [](VkPhysicalDevice, const VkDeviceCreateInfo*, const VkAllocationCallbacks*,
                                    VkDevice*) { return VK_ERROR_OUT_OF_DEVICE_MEMORY; };
         },
         "no Vulkan device: out of device memory"},
    };
    for (const auto& [change, line] : cases) {
        const Start result = start("", change);
        EXPECT_FALSE(result.drew);
        // The whole captured text is compared, so a second message would fail the test as well.
        EXPECT_EQ(result.told, std::string("ERROR: vulkan: ") + line + "\n");
    }
}

// Makes the card appear twice, first as an integrated card, then as a dedicated card.
void show_two_cards(Functions& vk) {
    if (!vk.vkEnumeratePhysicalDevices) return;
    real = vk;
    vk.vkEnumeratePhysicalDevices = [](VkInstance instance, uint32_t* count, VkPhysicalDevice* cards) {
        // The driver may fill in one card only, whatever the machine has. Its handle is then
        // doubled, and the caller's array needs room for the two cards that `count` announces.
        uint32_t one = 1;
        if (cards) real.vkEnumeratePhysicalDevices(instance, &one, cards);
        if (cards) cards[1] = cards[0];
        *count = 2;
        // The real result is dropped: with more than one card in the machine it would be
        // VK_INCOMPLETE.
        return VK_SUCCESS;
    };
    vk.vkGetPhysicalDeviceProperties = [](VkPhysicalDevice card, VkPhysicalDeviceProperties* properties) {
        // Both cards share one handle, so only the order of the calls can tell them apart: even
        // calls see the integrated card, odd calls the dedicated one. The counter runs on through
        // all cases, so each start has to ask an even number of times for the next one to begin
        // with the integrated card.
        static uint32_t asked = 0;
        real.vkGetPhysicalDeviceProperties(card, properties);
        std::strcpy(properties->deviceName, "Twin");
        properties->deviceType =
            asked++ % 2 == 0 ? VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU : VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
    };
}

TEST(VulkanStart, TakesTheWantedCardOrTheBestOne) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    // Equal names are told apart by a number, so "Twin (2)" is the second, dedicated card. It wins
    // if no name is given or if the name is unknown, but only the unknown name prints an error.
    const struct {
        const char *wanted, *taken, *told;
    } cases[] = {{"", "Twin (2)", ""},
                 {"Twin", "Twin", ""},
                 {"Twin (2)", "Twin (2)", ""},
                 {"Gone", "Twin (2)", "ERROR: vulkan: no card 'Gone' can draw: the best one does\n"}};
    for (const auto& [wanted, taken, told] : cases) {
        const Start result = start(wanted, show_two_cards);
        EXPECT_EQ(result.card, taken) << wanted;
        EXPECT_EQ(result.told, told);
    }
}

TEST(VulkanStart, ListsTheCards) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const Start result = start("", {});
    EXPECT_THAT(vk_cards(), testing::Contains(result.card));
}

}  // namespace
}  // namespace ivra
