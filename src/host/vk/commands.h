// Records commands for the graphics card. While the card works on one submission, the next submission is
// recorded.
//
//     commands.use({{&from, ImageUse::CopySource}, {&to, ImageUse::CopyTarget}});
//     vk.vkCmdCopyImage(commands.buffer(), ...);
//     commands.keep(std::move(from));
//     commands.submit();
//
// Shaders can read all images by default. Before you copy an image or draw into it, pass it to use(). The
// next call of use() makes the image readable again, unless you pass it once more.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

#include "host/vk/resources.h"

namespace ivra::vk {

// Allocates any number of descriptor sets.
class SetPools {
public:
    explicit SetPools(const Context& context) : context_(&context) {}
    VkDescriptorSet take(VkDescriptorSetLayout layout);
    void reset();  // frees all sets

private:
    void add_pool();

    const Context* context_;
    std::vector<Owner<VkDescriptorPool>> pools_;
    size_t now_ = 0;  // the first pool that may have room
};

class Commands {
public:
    Commands(const Context& context, Memory& memory);
    ~Commands();
    Commands(const Commands&) = delete;
    Commands& operator=(const Commands&) = delete;

    VkCommandBuffer buffer();                           // the buffer that is being recorded
    uint64_t number() const { return submitted_ + 1; }  // the number of the submission that is being recorded
    // The card waits for `wait` before the first copy, and sets `signal` after the last command.
    void submit(VkSemaphore wait = {}, VkSemaphore signal = {});
    bool is_done(uint64_t submission);
    void wait(uint64_t submission);  // submits first if necessary

    struct Use {
        Image* image;
        ImageUse use;
        bool discards = false;  // the old contents are not needed
    };
    void use(std::span<const Use> uses);
    void use(std::initializer_list<Use> uses) { use(std::span(uses.begin(), uses.size())); }
    std::vector<uint8_t> read(Image& image);  // waits for the card; texels must have four bytes
    // Call this after a copy to shared memory. The processor can read the copy when the submission is done.
    void make_copies_visible();
    // Call this for each copy or draw that uses a storage buffer or storage image. The next use() then adds a
    // barrier, so that later commands see the results.
    void work_on_stores() { works_on_stores_ = true; }

    // --- Objects that are kept until the card has finished the current submission
    template <class Object>
    void keep(Object object) {
        current_->kept.push_back(std::make_shared<Object>(std::move(object)));
    }
    void keep(Image&& image);
    struct Upload {
        VkBuffer buffer;
        uint64_t offset;
        uint8_t* bytes;
    };
    Upload upload(uint64_t size, uint64_t alignment = 16);
    VkDescriptorSet descriptor_set(VkDescriptorSetLayout layout) { return current_->sets.take(layout); }

private:
    struct Submission {
        explicit Submission(const Context& context) : sets(context) {}

        Owner<VkCommandPool> pool;
        VkCommandBuffer buffer = nullptr;
        Owner<VkFence> fence;
        uint64_t number = 0;
        std::vector<std::shared_ptr<void>> kept;
        std::vector<Buffer> uploads;
        size_t upload = 0;    // index of the upload buffer that is being filled
        uint64_t filled = 0;  // the number of bytes used in the current upload buffer
        SetPools sets;
    };

    std::unique_ptr<Submission> new_submission();
    void finish_oldest();

    const Context& context_;
    const Functions& vk_;
    Memory& memory_;
    std::unique_ptr<Submission> current_;
    std::vector<std::unique_ptr<Submission>> running_, idle_;  // `running_` begins with the oldest
    bool recording_ = false;
    uint64_t submitted_ = 0;

    std::vector<Image*> in_use_;  // images that shaders can't read at the moment
    std::vector<VkImageMemoryBarrier2> moves_;
    bool works_on_stores_ = false;
};

}  // namespace ivra::vk
