/*
 * Finds the aligned free space for the next piece of code, and redirects jumps in code that is
 * already written.
 */
#include "jit/code_buffer.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra::jit {

std::span<uint8_t> CodeBuffer::room() const {
    constexpr size_t alignment = 16;  // processors fetch code in blocks of this size
    const size_t start = (length_ + alignment - 1) & ~(alignment - 1);
    // If rounding up passes the end of the memory, the span is empty instead of starting outside
    // it.
    return {memory_.data() + std::min(start, memory_.size()), memory_.data() + memory_.size()};
}

void CodeBuffer::send_jump(JumpSite site, const uint8_t* target) {
    uint8_t* displacement = memory_.data() + site.displacement_at;
    // The processor counts from the end of the 4-byte displacement: from 50 to a target at 100,
    // the distance is 46.
    store_le<int32_t>(displacement, static_cast<int32_t>(target - displacement - 4));
}

void CodeBuffer::replace_by_jump(const uint8_t* code, const uint8_t* target) {
    const auto at = static_cast<uint32_t>(code - memory_.data());
    memory_.data()[at] = 0xE9;
    send_jump({at + 1}, target);
}

}  // namespace ivra::jit
