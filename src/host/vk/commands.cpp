/*
 * Records commands for the card and sends them in numbered submissions. A submission is recorded
 * as the current one, waits among the running ones until its fence is signalled, and is then
 * emptied and reused. It owns whatever its commands need: the command pool, upload buffers,
 * descriptor sets, and images and buffers that were given up while still in use. Images change
 * their use through one function, which remembers each image's last use and records the barriers.
 * Submissions finish in the order of their numbers, and all waiting relies on that.
 */
#include "host/vk/commands.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace ivra::vk {

namespace {

constexpr uint64_t upload_size = 4 << 20;  // bytes in an upload buffer; larger buffers are freed after use
// Limits how far the host can get ahead of the card. Beyond this, submit() waits for the oldest
// submission.
constexpr size_t most_running = 8;

struct Access {
    VkImageLayout layout;
    VkPipelineStageFlags2 stages;
    VkAccessFlags2 access;
};

// What a barrier needs to know about a use. move() asks twice, for the use that ends and for the
// one that begins.
Access access_of(const Image& image, ImageUse use) {
    constexpr VkPipelineStageFlags2 depth_tests =
        VK_PIPELINE_STAGE_2_EARLY_FRAGMENT_TESTS_BIT | VK_PIPELINE_STAGE_2_LATE_FRAGMENT_TESTS_BIT;
    switch (use) {
        case ImageUse::None: return {VK_IMAGE_LAYOUT_UNDEFINED, VK_PIPELINE_STAGE_2_NONE, VK_ACCESS_2_NONE};
        case ImageUse::Shaders:
            // Shaders other than filters read images only in the fragment stage, so vertex shaders
            // need not wait. Images that shaders store into also need storage access.
            return {image.layout_for_shaders(),
                    VK_PIPELINE_STAGE_2_FRAGMENT_SHADER_BIT |
                        (image.desc.is_of_filter ? VK_PIPELINE_STAGE_2_VERTEX_SHADER_BIT
                                                 : VK_PIPELINE_STAGE_2_NONE),
                    VK_ACCESS_2_SHADER_SAMPLED_READ_BIT |
                        (image.is_stored_into()
                             ? VK_ACCESS_2_SHADER_STORAGE_READ_BIT | VK_ACCESS_2_SHADER_STORAGE_WRITE_BIT
                             : VK_ACCESS_2_NONE)};
        case ImageUse::ColourTarget:
            return {VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL, VK_PIPELINE_STAGE_2_COLOR_ATTACHMENT_OUTPUT_BIT,
                    VK_ACCESS_2_COLOR_ATTACHMENT_READ_BIT | VK_ACCESS_2_COLOR_ATTACHMENT_WRITE_BIT};
        case ImageUse::DepthTarget:
            return {VK_IMAGE_LAYOUT_DEPTH_STENCIL_ATTACHMENT_OPTIMAL, depth_tests,
                    VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_READ_BIT |
                        VK_ACCESS_2_DEPTH_STENCIL_ATTACHMENT_WRITE_BIT};
        case ImageUse::CopySource:
            return {VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
                    VK_ACCESS_2_TRANSFER_READ_BIT};
        case ImageUse::CopyTarget:
            return {VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
                    VK_ACCESS_2_TRANSFER_WRITE_BIT};
    }
    return {};
}

VkImageMemoryBarrier2 move(Image& image, ImageUse use, bool discards) {
    // Both sides must be looked up before image.use changes. That field describes the image after
    // all commands recorded so far, not what the card is doing now.
    const Access from = access_of(image, image.use), to = access_of(image, use);
    image.use = use;
    return {.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
            .srcStageMask = from.stages,
            .srcAccessMask = from.access,
            .dstStageMask = to.stages,
            .dstAccessMask = to.access,
            .oldLayout = discards ? VK_IMAGE_LAYOUT_UNDEFINED : from.layout,
            .newLayout = to.layout,
            .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
            .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
            .image = image.get(),
            .subresourceRange = {image.aspect(), 0, image.desc.levels, 0, 1}};
}

constexpr VkPipelineStageFlags2 working =
    VK_PIPELINE_STAGE_2_FRAGMENT_SHADER_BIT | VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT;
constexpr VkAccessFlags2 written = VK_ACCESS_2_SHADER_STORAGE_WRITE_BIT | VK_ACCESS_2_TRANSFER_WRITE_BIT;
// Makes new work wait until earlier work has written all its results to buffers and storage images. "Work"
// means fragment shaders and copies.
constexpr VkMemoryBarrier2 finish_work = {.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                                          .srcStageMask = working,
                                          .srcAccessMask = written,
                                          .dstStageMask = working,
                                          .dstAccessMask = written | VK_ACCESS_2_SHADER_STORAGE_READ_BIT |
                                                           VK_ACCESS_2_SHADER_SAMPLED_READ_BIT |
                                                           VK_ACCESS_2_TRANSFER_READ_BIT};

}  // namespace

// new_submission() uses the context and its functions, so those members have to be set before
// current_.
Commands::Commands(const Context& context, Memory& memory)
    : context_(context), vk_(context.vk), memory_(memory), current_(new_submission()) {}

Commands::~Commands() {
    // The card may still be using pools, buffers and kept images, which are destroyed right after
    // this. Commands that were recorded but not sent are dropped.
    vk_.vkDeviceWaitIdle(context_.device);
}

// --- Submissions

std::unique_ptr<Commands::Submission> Commands::new_submission() {
    auto made = std::make_unique<Submission>(context_);
    // Each submission has its own pool, so its commands can be reset while other submissions are
    // still running.
    const VkCommandPoolCreateInfo pool = {.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                          .flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT,
                                          .queueFamilyIndex = context_.card.queue_family};
    made->pool = context_.make<VkCommandPool>(vk_.vkCreateCommandPool, pool, vk_.vkDestroyCommandPool,
                                              "a command pool");
    const VkCommandBufferAllocateInfo buffer = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                                .commandPool = made->pool.get(),
                                                .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                                .commandBufferCount = 1};
    Context::check(vk_.vkAllocateCommandBuffers(context_.device, &buffer, &made->buffer), "a command buffer");
    // The fence starts unsignalled, as vkQueueSubmit2 requires. For later rounds, finish_oldest()
    // resets it.
    constexpr VkFenceCreateInfo fence = {.sType = VK_STRUCTURE_TYPE_FENCE_CREATE_INFO};
    made->fence = context_.make<VkFence>(vk_.vkCreateFence, fence, vk_.vkDestroyFence, "a fence");
    return made;
}

VkCommandBuffer Commands::buffer() {
    // Recording begins with the first command that asks for the buffer, so a stretch without
    // commands leaves nothing to send.
    if (recording_) return current_->buffer;
    constexpr VkCommandBufferBeginInfo begin = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                                .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
    // The current submission is either new or came from idle_, so the card no longer uses this
    // pool.
    Context::check(vk_.vkResetCommandPool(context_.device, current_->pool.get(), 0), "a command pool");
    Context::check(vk_.vkBeginCommandBuffer(current_->buffer, &begin), "a command buffer");
    recording_ = true;
    return current_->buffer;
}

void Commands::submit(VkSemaphore wait, VkSemaphore signal) {
    // With nothing to send and nobody to signal, the number does not advance either.
    if (!recording_ && !wait && !signal) return;
    // If only semaphores were given, this call begins an empty command buffer, so that there is
    // one to end and send below.
    const VkCommandBufferSubmitInfo commands = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO,
                                                .commandBuffer = buffer()};
    // Only copies wait for this semaphore, and earlier drawing may already run. What the semaphore
    // guards must therefore first be touched by a copy.
    const VkSemaphoreSubmitInfo before = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                                          .semaphore = wait,
                                          .stageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT};
    const VkSemaphoreSubmitInfo after = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                                         .semaphore = signal,
                                         .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT};
    const VkSubmitInfo2 info = {.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO_2,
                                .waitSemaphoreInfoCount = wait ? 1u : 0u,
                                .pWaitSemaphoreInfos = &before,
                                .commandBufferInfoCount = 1,
                                .pCommandBufferInfos = &commands,
                                .signalSemaphoreInfoCount = signal ? 1u : 0u,
                                .pSignalSemaphoreInfos = &after};
    Context::check(vk_.vkEndCommandBuffer(current_->buffer), "a command buffer");
    Context::check(vk_.vkQueueSubmit2(context_.queue, 1, &info, current_->fence.get()), "sending commands");
    recording_ = false;
    // Numbers rise by one and submissions join at the back, so running_ is sorted with the oldest
    // in front. is_done() and wait() look only at the front and depend on this.
    current_->number = ++submitted_;
    running_.push_back(std::move(current_));

    // Called for its side effect: it moves finished submissions to idle_, where one can be reused
    // below.
    is_done(submitted_);
    // With nine running, this blocks until the oldest is finished, which leaves eight.
    if (running_.size() > most_running) finish_oldest();
    if (idle_.empty()) idle_.push_back(new_submission());
    current_ = std::move(idle_.back());
    idle_.pop_back();
}

bool Commands::is_done(uint64_t submission) {
    // Stops at the first submission that is still running, so this never blocks.
    while (!running_.empty() &&
           vk_.vkGetFenceStatus(context_.device, running_.front()->fence.get()) == VK_SUCCESS)
        finish_oldest();
    // If 7 was the last one sent and 5 is the oldest still running, 4 is done, but 5 is not. 8 is
    // not done either, since it has not been sent.
    return submission <= submitted_ && (running_.empty() || submission < running_.front()->number);
}

void Commands::wait(uint64_t submission) {
    // The submission may still be recording. Without sending it first, its fence would never be
    // signalled.
    if (submission > submitted_) submit();
    while (!running_.empty() && running_.front()->number <= submission) finish_oldest();
}

void Commands::finish_oldest() {
    std::unique_ptr<Submission> oldest = std::move(running_.front());
    running_.erase(running_.begin());
    const VkFence fence = oldest->fence.get();
    constexpr uint64_t for_ever = std::numeric_limits<uint64_t>::max();
    // Returns at once if is_done() has already seen the fence signalled. From wait() and submit(),
    // it can block.
    Context::check(vk_.vkWaitForFences(context_.device, 1, &fence, VK_TRUE, for_ever), "waiting for a frame");
    Context::check(vk_.vkResetFences(context_.device, 1, &fence), "a fence");
    // Only now can the kept images and buffers be freed, as no command of this submission can use
    // them any more.
    oldest->kept.clear();
    // Buffers of the usual size stay for the next round, including those of exactly 4 MiB. Only
    // those made for a single large upload are freed.
    std::erase_if(oldest->uploads, [](const Buffer& upload) { return upload.size > upload_size; });
    oldest->upload = oldest->filled = 0;
    oldest->sets.reset();
    idle_.push_back(std::move(oldest));
}

// --- Images

void Commands::use(std::span<const Use> uses) {
    // `uses` names every image that the next commands need in a special way. Images from the
    // previous call that are not named go back to the shaders, so callers don't have to undo a
    // use. Barriers for images are not allowed during rendering, so this has to be called before
    // it begins.
    moves_.clear();
    for (Image* const image : in_use_) {
        if (std::ranges::find(uses, image, &Use::image) == uses.end())
            moves_.push_back(move(*image, ImageUse::Shaders, false));
    }
    in_use_.clear();
    for (const Use& use : uses) {
        // An image that stays with the shaders needs no barrier of its own. If shaders have stored
        // into it, finish_work takes care of the order.
        if (use.use == ImageUse::Shaders && use.image->use == ImageUse::Shaders) continue;
        // An image that is named again for the same special use still gets a barrier, so that its
        // new writes wait for the earlier ones.
        moves_.push_back(move(*use.image, use.use, use.discards));
        if (use.use != ImageUse::Shaders) in_use_.push_back(use.image);
    }
    // Reads the mark and clears it, so one barrier covers all the work marked since the last one.
    const bool finishes = std::exchange(works_on_stores_, false);
    if (moves_.empty() && !finishes) return;
    const VkDependencyInfo info = {.sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO,
                                   .memoryBarrierCount = finishes ? 1u : 0u,
                                   .pMemoryBarriers = &finish_work,
                                   .imageMemoryBarrierCount = static_cast<uint32_t>(moves_.size()),
                                   .pImageMemoryBarriers = moves_.data()};
    vk_.vkCmdPipelineBarrier2(buffer(), &info);
}

std::vector<uint8_t> Commands::read(Image& image) {
    // Four bytes for each pixel of the largest level: 1920×1080 gives 8,294,400 bytes. Starting
    // with a 64-bit factor keeps the product from overflowing.
    const uint64_t bytes = uint64_t{4} * image.desc.width * image.desc.height;
    const Buffer copied =
        make_buffer(context_, memory_, bytes, VK_BUFFER_USAGE_TRANSFER_DST_BIT, MemoryUse::Shared);
    const VkBufferImageCopy copy = {.imageSubresource = {image.aspect(), 0, 0, 1},
                                    .imageExtent = {image.desc.width, image.desc.height, 1}};
    use({{&image, ImageUse::CopySource}});
    vk_.vkCmdCopyImageToBuffer(buffer(), image.get(), VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, copied.get(), 1,
                               &copy);
    // This records a command, so it has to come before the wait, which sends the commands.
    make_copies_visible();
    wait(number());
    // The bytes are copied out before `copied` is freed at the end of the function.
    return {copied.shared(), copied.shared() + bytes};
}

// A signalled fence alone does not make the card's writes visible to the host. Reading shared
// memory after a copy needs this barrier in the same submission or a later one that is also waited
// for.
void Commands::make_copies_visible() {
    constexpr VkMemoryBarrier2 barrier = {.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                                          .srcStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
                                          .srcAccessMask = VK_ACCESS_2_TRANSFER_WRITE_BIT,
                                          .dstStageMask = VK_PIPELINE_STAGE_2_HOST_BIT,
                                          .dstAccessMask = VK_ACCESS_2_HOST_READ_BIT};
    const VkDependencyInfo info = {
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &barrier};
    vk_.vkCmdPipelineBarrier2(buffer(), &info);
}

void Commands::keep(Image&& image) {
    // in_use_ holds addresses. The address must be removed before the image is moved away, or the
    // next use() would record a barrier for an emptied object.
    std::erase(in_use_, &image);
    // Held by the submission being recorded, even if only earlier ones used the image. That is
    // late enough, since submissions finish in order.
    current_->kept.push_back(std::make_shared<Image>(std::move(image)));
}

// --- Uploads

Commands::Upload Commands::upload(uint64_t size, uint64_t alignment) {
    Submission& now = *current_;
    while (now.upload < now.uploads.size()) {
        const Buffer& buffer = now.uploads[now.upload];
        // Rounds up to the next multiple: 100 bytes filled and an alignment of 64 give 128. The
        // alignment must be at least 1.
        const uint64_t offset = (now.filled + alignment - 1) / alignment * alignment;
        if (offset + size <= buffer.size) {
            now.filled = offset + size;
            return {buffer.get(), offset, buffer.shared() + offset};
        }
        // The rest of this buffer stays unused until the submission is recycled, even if a later,
        // smaller upload would fit there.
        ++now.upload;
        now.filled = 0;
    }
    // The loop has passed the last buffer, so `upload` is already the index of the one added here.
    // The returned offset of 0 suits every alignment.
    now.uploads.push_back(make_buffer(context_, memory_, std::max(size, upload_size),
                                      VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT,
                                      MemoryUse::Shared));
    now.filled = size;
    return {now.uploads.back().get(), 0, now.uploads.back().shared()};
}

// --- Sets

VkDescriptorSet SetPools::take(VkDescriptorSetLayout layout) {
    // Tries the current pool and moves on when it is full. Pools that were added in earlier rounds
    // are used again before a new one is made.
    while (true) {
        const bool is_new = now_ == pools_.size();
        if (is_new) add_pool();
        const VkDescriptorSetAllocateInfo info = {.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
                                                  .descriptorPool = pools_[now_].get(),
                                                  .descriptorSetCount = 1,
                                                  .pSetLayouts = &layout};
        VkDescriptorSet set{};
        const VkResult result = context_->vk.vkAllocateDescriptorSets(context_->device, &info, &set);
        if (result == VK_SUCCESS) return set;
        // If even an empty pool cannot supply the set, another pool would not help. The error is
        // reported here instead of adding pools without end.
        if (is_new) Context::check(result, "a descriptor set");
        ++now_;
    }
}

void SetPools::reset() {
    // Resetting a pool frees all its sets at once. finish_oldest() does this only after the fence,
    // when the card has stopped using them.
    for (const Owner<VkDescriptorPool>& pool : pools_)
        Context::check(context_->vk.vkResetDescriptorPool(context_->device, pool.get(), 0),
                       "a descriptor pool");
    now_ = 0;
}

void SetPools::add_pool() {
    // The textures are enough for 256 sets with 16 each, 4096 in all. The other kinds are shared:
    // 512 uniform buffers are two per set on average, and 128 storage buffers one for every two
    // sets. So a pool can be full before it has given out 256 sets, and take() then goes on to the
    // next.
    constexpr uint32_t sets = 256, most_textures = 16;
    constexpr VkDescriptorPoolSize sizes[] = {
        {VK_DESCRIPTOR_TYPE_COMBINED_IMAGE_SAMPLER, sets * most_textures},
        {VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, 512},
        {VK_DESCRIPTOR_TYPE_STORAGE_BUFFER, 128},
        {VK_DESCRIPTOR_TYPE_STORAGE_IMAGE, 128},
    };
    const VkDescriptorPoolCreateInfo info = {.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                             .maxSets = sets,
                                             .poolSizeCount = std::size(sizes),
                                             .pPoolSizes = sizes};
    pools_.push_back(context_->make<VkDescriptorPool>(context_->vk.vkCreateDescriptorPool, info,
                                                      context_->vk.vkDestroyDescriptorPool,
                                                      "a descriptor pool"));
}

}  // namespace ivra::vk
