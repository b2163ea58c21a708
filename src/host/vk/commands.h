// What the card is told to do: recorded into one submission after the other, while the card works on those
// before.
//
//     commands.use({{&from, ImageUse::CopySource}, {&to, ImageUse::CopyTarget}});
//     vk.vkCmdCopyImage(commands.buffer(), ...);
//     commands.keep(std::move(from));
//     commands.submit();
//
// An image rests as shaders read it. Whoever needs it otherwise says so with use(); it rests again when the
// next one is used.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

#include "host/vk/resources.h"

namespace ivra::vk {

// Descriptor sets, as many as are wanted.
class SetPools {
public:
    explicit SetPools(const Context& context) : context_(&context) {}
    VkDescriptorSet take(VkDescriptorSetLayout layout);
    void reset();  // all are free again

private:
    void add_pool();

    const Context* context_;
    std::vector<Owner<VkDescriptorPool>> pools_;
    size_t now_ = 0;  // where there may be room
};

class Commands {
public:
    Commands(const Context& context, Memory& memory);
    ~Commands();
    Commands(const Commands&) = delete;
    Commands& operator=(const Commands&) = delete;

    VkCommandBuffer buffer();                           // that is recorded now
    uint64_t number() const { return submitted_ + 1; }  // of the submission it belongs to
    // `wait` holds up copies and what comes after them; `signal` is told when all is done.
    void submit(VkSemaphore wait = {}, VkSemaphore signal = {});
    bool is_done(uint64_t submission);
    void wait(uint64_t submission);  // submits first where it must

    struct Use {
        Image* image;
        ImageUse use;
        bool discards = false;  // all that it holds
    };
    void use(std::span<const Use> uses);
    void use(std::initializer_list<Use> uses) { use(std::span(uses.begin(), uses.size())); }
    std::vector<uint8_t> read(Image& image);  // its texels of four bytes, when all before is done
    void show_processor();                    // what copies have left in shared memory
    // Shaders or copies work on a buffer, or shaders on an image: the next use() has it finished.
    void work_on_stores() { works_on_stores_ = true; }

    // --- Until the card has done what is recorded now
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
        size_t upload = 0;  // which one is filled, and how far
        uint64_t filled = 0;
        SetPools sets;
    };

    std::unique_ptr<Submission> new_submission();
    void finish_oldest();

    const Context& context_;
    const Functions& vk_;
    Memory& memory_;
    std::unique_ptr<Submission> current_;
    std::vector<std::unique_ptr<Submission>> running_, idle_;  // the oldest first
    bool recording_ = false;
    uint64_t submitted_ = 0;

    std::vector<Image*> in_use_;  // that do not rest
    std::vector<VkImageMemoryBarrier2> moves_;
    bool works_on_stores_ = false;
};

}  // namespace ivra::vk
