// Vulkan as the system has it, before a graphics card is chosen.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "host/vk/functions.h"

namespace ivra::vk {

const char* result_text(VkResult result);

struct NamedCard {
    VkPhysicalDevice device;
    std::string name;  // of the second of two alike: "NAME (2)"
};

class Instance {
public:
    // SDL has loaded its Vulkan library. None, and why, where Vulkan is missing or too old.
    // IVRA_VK_VALIDATION=1 has all that is asked of Vulkan checked, and told on the standard error.
    static std::unique_ptr<Instance> make(const ChangeFunctions& change, std::string& why);
    ~Instance();
    Instance(const Instance&) = delete;
    Instance& operator=(const Instance&) = delete;

    VkInstance handle() const { return instance_; }
    const Functions& functions() const { return vk_; }
    uint32_t version() const { return version_; }  // 1.1 to 1.3
    std::vector<NamedCard> cards() const;

private:
    Instance() = default;
    bool start(const ChangeFunctions& change, std::string& why);
    bool has_validation() const;
    void listen();

    Functions vk_;
    VkInstance instance_ = nullptr;
    VkDebugUtilsMessengerEXT messenger_ = nullptr;
    uint32_t version_ = 0;
};

}  // namespace ivra::vk
