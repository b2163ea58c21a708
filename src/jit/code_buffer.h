// The memory that one translator writes its code to.
#pragma once

#include <cstdint>
#include <span>

#include "platform/executable_memory.h"

namespace ivra::jit {

// A jump in finished code that can be redirected, as when two blocks are linked.
struct JumpSite {
    uint32_t displacement_at = 0;  // offset in the buffer
};

// Pieces of code are appended by an X64Emitter and stay where they are until reset() drops all of them.
class CodeBuffer {
public:
    explicit CodeBuffer(uint32_t bytes) : memory_(bytes) {}

    // False if the system gives no executable memory: the emulated processor's program is then interpreted.
    explicit operator bool() const { return memory_.data() != nullptr; }

    void reset() { length_ = 0; }

    // `target` must be in this buffer.
    void send_jump(JumpSite site, const uint8_t* target);
    // Overwrites the start of `code` with a jump to `target`. The old code must no longer be needed.
    void replace_by_jump(const uint8_t* code, const uint8_t* target);

    uint32_t length() const { return length_; }
    std::span<uint8_t> room() const;  // where the next piece goes
    // The number of calls to functions more than 2 GiB away. Also counts calls in code that was dropped.
    uint64_t far_calls() const { return far_calls_; }

private:
    friend class X64Emitter;

    ExecutableMemory memory_;
    uint32_t length_ = 0;
    uint64_t far_calls_ = 0;
};

}  // namespace ivra::jit
