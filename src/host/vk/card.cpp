/*
 * Finds out which graphics cards can draw to the window, picks the best one and makes its device.
 * Each card is checked for version, extensions, features and a queue family, and what was found is
 * stored in its Card. The device is later made from that Card. Both steps build the same chain of
 * feature structures from the card's version and extensions, so the features that were checked are
 * the ones that get enabled.
 */
#include "host/vk/card.h"

#include <algorithm>
#include <cstdio>

#include "host/vk/lists.h"

namespace ivra::vk {

namespace {

// Older versions of Vulkan need extensions for features that are built into Vulkan 1.3.
std::vector<const char*> extensions_of(uint32_t version) {
    std::vector<const char*> names = {VK_KHR_SWAPCHAIN_EXTENSION_NAME};
    if (version < VK_API_VERSION_1_3)
        names.insert(names.end(),
                     {VK_KHR_DYNAMIC_RENDERING_EXTENSION_NAME, VK_KHR_SYNCHRONIZATION_2_EXTENSION_NAME,
                      VK_EXT_EXTENDED_DYNAMIC_STATE_EXTENSION_NAME});
    // Dynamic rendering builds on these two, which became part of Vulkan 1.2. So a 1.1 card needs
    // six extensions in all, a 1.2 card four and a 1.3 card only the swapchain.
    if (version < VK_API_VERSION_1_2)
        names.insert(names.end(), {VK_KHR_DEPTH_STENCIL_RESOLVE_EXTENSION_NAME,
                                   VK_KHR_CREATE_RENDERPASS_2_EXTENSION_NAME});
    return names;
}

// The Vulkan features that Ivra checks for and enables.
class Features {
public:
    // Only structures that the version or an extension knows may be in the chain. Vulkan 1.3
    // always has the extended dynamic state, so there is no feature to ask for.
    Features(uint32_t version, bool has_query_reset) {
        add(rendering_);
        add(synchronization_);
        if (version < VK_API_VERSION_1_3) add(dynamic_state_);
        if (has_query_reset) add(query_reset_);
    }
    // The chain consists of pointers to this object's own members. The pointers in a copy would
    // still lead to the original.
    Features(const Features&) = delete;
    Features& operator=(const Features&) = delete;

    VkPhysicalDeviceFeatures2& all() { return all_; }
    VkPhysicalDeviceFeatures& basic() { return all_.features; }
    // False also if the structure was not put in the chain, since it starts out zeroed and no
    // query fills it.
    bool resets_queries() const { return query_reset_.hostQueryReset; }

    bool suffice(uint32_t version) const {
        const VkPhysicalDeviceFeatures& has = all_.features;
        return has.fragmentStoresAndAtomics && has.geometryShader && has.independentBlend &&
               rendering_.dynamicRendering && synchronization_.synchronization2 &&
               (version >= VK_API_VERSION_1_3 || dynamic_state_.extendedDynamicState);
    }

private:
    template <class Part>
    void add(Part& part) {
        // Adds the part at the front. After the first two calls, the chain goes from all_ to
        // synchronization_ to rendering_.
        part.pNext = all_.pNext;
        all_.pNext = &part;
    }

    VkPhysicalDeviceFeatures2 all_ = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2};
    VkPhysicalDeviceDynamicRenderingFeatures rendering_ = {
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_DYNAMIC_RENDERING_FEATURES};
    VkPhysicalDeviceSynchronization2Features synchronization_ = {
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_SYNCHRONIZATION_2_FEATURES};
    VkPhysicalDeviceExtendedDynamicStateFeaturesEXT dynamic_state_ = {
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_EXTENDED_DYNAMIC_STATE_FEATURES_EXT};
    VkPhysicalDeviceHostQueryResetFeatures query_reset_ = {
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_HOST_QUERY_RESET_FEATURES};
};

bool can_reset_queries(const Card& card) {
    // For Vulkan 1.1, the answer comes from card.extensions, so usable() must have added the
    // extension before it asks. The string_view makes the search compare texts rather than
    // pointers.
    return card.version >= VK_API_VERSION_1_2 ||
           std::ranges::count(card.extensions, std::string_view(VK_EXT_HOST_QUERY_RESET_EXTENSION_NAME));
}

std::optional<Card> usable(const Instance& instance, VkSurfaceKHR surface, const NamedCard& named) {
    const Functions& vk = instance.functions();
    Card card = {.device = named.device, .name = named.name};
    vk.vkGetPhysicalDeviceProperties(card.device, &card.properties);
    // Both sides limit the version: a 1.3 card under a 1.1 instance counts as 1.1 and needs the
    // extensions for it.
    card.version = std::min(card.properties.apiVersion, instance.version());
    // The queries for features and properties used below are part of Vulkan from 1.1 on.
    if (card.version < VK_API_VERSION_1_1) return {};

    const auto there =
        list<VkExtensionProperties>(vk.vkEnumerateDeviceExtensionProperties, card.device, nullptr);
    card.extensions = extensions_of(card.version);
    if (!std::ranges::all_of(card.extensions, [&](const char* name) { return has_extension(there, name); }))
        return {};
    // Added after the check of the required extensions, because a card without it is still usable.
    // It only loses its timestamps.
    if (card.version < VK_API_VERSION_1_2 && has_extension(there, VK_EXT_HOST_QUERY_RESET_EXTENSION_NAME))
        card.extensions.push_back(VK_EXT_HOST_QUERY_RESET_EXTENSION_NAME);

    Features features(card.version, can_reset_queries(card));
    vk.vkGetPhysicalDeviceFeatures2(card.device, &features.all());
    if (!features.suffice(card.version)) return {};
    // Software renderers are too slow for anisotropic filtering.
    const bool is_software = card.properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU;
    // Otherwise the level stays at 1, which means no anisotropic filtering.
    if (features.basic().samplerAnisotropy && !is_software)
        card.anisotropy = card.properties.limits.maxSamplerAnisotropy;

    // Some cards can bind larger buffers than they can allocate, so the smaller limit applies.
    VkPhysicalDeviceMaintenance3Properties memory = {
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_MAINTENANCE_3_PROPERTIES};
    VkPhysicalDeviceProperties2 more = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PROPERTIES_2,
                                        .pNext = &memory};
    vk.vkGetPhysicalDeviceProperties2(card.device, &more);
    // The smaller limit is found in 64 bits. It fits into 32 bits because maxStorageBufferRange is
    // itself a 32-bit number.
    card.largest_storage = static_cast<uint32_t>(
        std::min<VkDeviceSize>(card.properties.limits.maxStorageBufferRange, memory.maxMemoryAllocationSize));

    const auto families =
        list<VkQueueFamilyProperties>(vk.vkGetPhysicalDeviceQueueFamilyProperties, card.device);
    // Takes the first family that can both draw and present, since the device gets a single queue
    // for both. A card that has these only in separate families is not usable.
    for (uint32_t i = 0; i < families.size(); ++i) {
        VkBool32 presents = VK_FALSE;
        if (!(families[i].queueFlags & VK_QUEUE_GRAPHICS_BIT) ||
            vk.vkGetPhysicalDeviceSurfaceSupportKHR(card.device, i, surface, &presents) != VK_SUCCESS ||
            !presents)
            continue;
        card.queue_family = i;
        // Timestamps are used only if the host can reset queries. Otherwise stamp_bits stays 0.
        if (features.resets_queries()) card.stamp_bits = families[i].timestampValidBits;
        return card;
    }
    return {};
}

int rank(const Card& card, const std::string& wanted) {
    // The wanted name beats every type of card, but only among the cards that passed usable().
    if (card.name == wanted) return 4;
    switch (card.properties.deviceType) {
        case VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU: return 3;
        case VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU: return 2;
        default: return 1;
    }
}

}  // namespace

std::optional<Card> choose_card(const Instance& instance, VkSurfaceKHR surface, const std::string& wanted) {
    std::optional<Card> best;
    for (const NamedCard& named : instance.cards()) {
        std::optional<Card> card = usable(instance, surface, named);
        // A card must be strictly better to replace the best so far, so the first of two equal
        // cards wins.
        if (card && (!best || rank(*card, wanted) > rank(*best, wanted))) best = std::move(card);
    }
    // A wanted card that is missing or unusable is reported, but the choice still stands. The
    // result is empty only if no card is usable.
    if (!wanted.empty() && (!best || best->name != wanted))
        std::fprintf(stderr, "ERROR: vulkan: no card '%s' can draw: the best one does\n", wanted.c_str());
    return best;
}

VkResult make_device(const Instance& instance, const Card& card, VkDevice& device) {
    const Functions& vk = instance.functions();
    Features features(card.version, can_reset_queries(card));
    vk.vkGetPhysicalDeviceFeatures2(card.device, &features.all());
    // Read before the next line clears it. Anisotropic filtering is optional, so it is enabled
    // only where the card has it.
    const VkBool32 anisotropy = features.basic().samplerAnisotropy;
    // Clears only the basic features, so that just the ones named below are enabled. The chained
    // structures keep what the query found and so enable all of it.
    features.basic() = {};
    features.basic().independentBlend = VK_TRUE;
    features.basic().geometryShader = VK_TRUE;
    features.basic().samplerAnisotropy = anisotropy;
    features.basic().fragmentStoresAndAtomics = VK_TRUE;

    constexpr float priority = 1;
    const VkDeviceQueueCreateInfo queue = {.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                                           .queueFamilyIndex = card.queue_family,
                                           .queueCount = 1,
                                           .pQueuePriorities = &priority};
    // The basic features are passed in the chain as well. Vulkan then requires pEnabledFeatures to
    // be null, as it is here.
    const VkDeviceCreateInfo info = {.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                     .pNext = &features.all(),
                                     .queueCreateInfoCount = 1,
                                     .pQueueCreateInfos = &queue,
                                     .enabledExtensionCount = static_cast<uint32_t>(card.extensions.size()),
                                     .ppEnabledExtensionNames = card.extensions.data()};
    return vk.vkCreateDevice(card.device, &info, nullptr, &device);
}

}  // namespace ivra::vk
