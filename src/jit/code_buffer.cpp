#include "jit/code_buffer.h"

#include "base/bytes.h"

namespace ivra::jit {

void CodeBuffer::send_jump(JumpSite site, const uint8_t* target) {
    uint8_t* displacement = memory_.data() + site.displacement_at;
    store_le<int32_t>(displacement, static_cast<int32_t>(target - displacement - 4));
}

}  // namespace ivra::jit
