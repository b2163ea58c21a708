/*
 * Measures time on the card with stamps, while the occlusion queries have no working form here.
 * make_stamp records a timestamp and notes the number of the commands it belongs to; stamp_ready
 * and stamp_time use that number to ask or wait for the result. Stamps count from 1, so stamp 1 is
 * query 0, and 0 means no stamp.
 */
#include <algorithm>

#include "host/render/renderer_fatal.h"
#include "host/vk/vk_drawing.h"

namespace ivra {

// --- Occlusion queries are not implemented, because only cards without fragment lists need them.

void VkDrawing::begin_occlusion_query() {
    renderer_fatal("samples are not counted on Vulkan");
}

uint32_t VkDrawing::end_occlusion_query() {
    return 0;
}

bool VkDrawing::any_samples_passed(uint32_t) {
    return false;
}

void VkDrawing::draw_only_if_passed(std::optional<uint32_t>) {}

// --- Stamps

uint32_t VkDrawing::make_stamp() {
    if (!stamps_) {
        constexpr uint32_t most = 4096;
        constexpr VkQueryPoolCreateInfo info = {.sType = VK_STRUCTURE_TYPE_QUERY_POOL_CREATE_INFO,
                                                .queryType = VK_QUERY_TYPE_TIMESTAMP,
                                                .queryCount = most};
        stamps_ =
            context_.make<VkQueryPool>(vk_.vkCreateQueryPool, info, vk_.vkDestroyQueryPool, "the stamps");
        stamped_by_.resize(most);
        // Pushed from high to low, so that the search from the back hands out 1 first.
        for (uint32_t stamp = most; stamp > 0; --stamp) free_stamps_.push_back(stamp);
    }
    // A freed stamp cannot be used again until the card has written its time.
    const auto free = std::find_if(free_stamps_.rbegin(), free_stamps_.rend(),
                                   [this](uint32_t number) { return stamp_ready(number); });
    // With no stamp ready the caller gets 0, which the other methods accept.
    if (free == free_stamps_.rend()) return 0;
    const uint32_t stamp = *free;
    // The base of a reverse iterator is one element further on, so the next one's base is the
    // element found.
    free_stamps_.erase(std::next(free).base());
    // A query must be reset before it is written again.
    vk_.vkResetQueryPool(context_.device, stamps_.get(), stamp - 1, 1);
    vk_.vkCmdWriteTimestamp2(commands_.buffer(), VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT, stamps_.get(),
                             stamp - 1);
    stamped_by_[stamp - 1] = commands_.number();
    return stamp;
}

bool VkDrawing::stamp_ready(uint32_t stamp) {
    return stamp != 0 && commands_.is_done(stamped_by_.at(stamp - 1));
}

uint64_t VkDrawing::stamp_time(uint32_t stamp) {
    if (stamp == 0) return 0;
    commands_.wait(stamped_by_.at(stamp - 1));
    uint64_t ticks = 0;
    vk_.vkGetQueryPoolResults(context_.device, stamps_.get(), stamp - 1, 1, sizeof ticks, &ticks,
                              sizeof ticks, VK_QUERY_RESULT_64_BIT | VK_QUERY_RESULT_WAIT_BIT);
    const uint32_t bits = context_.card.stamp_bits;
    // Bits above the card's count carry no time. With 36 bits the mask is 2^36 - 1; 64 bits need
    // none, and shifting by 64 would be undefined.
    if (bits < 64) ticks &= (uint64_t{1} << bits) - 1;
    // The period is in nanoseconds per tick: 1000 ticks at 40 give 40000.
    return static_cast<uint64_t>(static_cast<double>(ticks) * static_cast<double>(limits_.timestampPeriod));
}

void VkDrawing::forget_stamp(uint32_t stamp) {
    if (stamp != 0) free_stamps_.push_back(stamp);
}

}  // namespace ivra
