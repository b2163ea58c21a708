// The system's Vulkan, before a graphics card is chosen.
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
    std::string name;  // identical cards are numbered, for example "NAME (2)"
};

class Instance {
public:
    // Null if Vulkan is missing or too old. `why` then has the reason. SDL must have loaded its Vulkan
    // library first. With IVRA_VK_VALIDATION=1, Vulkan checks every call and prints mistakes to standard
    // error.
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
