// The memory that one translator writes its code to.
#pragma once

#include <cstdint>
#include <span>

#include "platform/executable_memory.h"

namespace ivra::jit {

// A jump that can be redirected after its code is finished, for example when two blocks are linked.
struct JumpSite {
    uint32_t displacement_at = 0;  // offset in the buffer
};

// An X64Emitter appends pieces of code. Each piece stays at its address until reset() drops them all.
class CodeBuffer {
public:
    explicit CodeBuffer(uint32_t bytes) : memory_(bytes) {}

    // False if the system allows no executable memory. The emulated program is then interpreted.
    explicit operator bool() const { return memory_.data() != nullptr; }

    void reset() { length_ = 0; }

    // `target` must be in this buffer.
    void send_jump(JumpSite site, const uint8_t* target);
    // Overwrites the first five bytes of `code` with a jump to `target`. Call this only if the old code is no
    // longer needed.
    void replace_by_jump(const uint8_t* code, const uint8_t* target);

    uint32_t length() const { return length_; }
    std::span<uint8_t> room() const;  // the space for the next piece of code
    // The number of calls to functions more than 2 GiB away. Also counts calls in code that was dropped.
    uint64_t far_calls() const { return far_calls_; }

private:
    friend class X64Emitter;

    ExecutableMemory memory_;
    uint32_t length_ = 0;
    uint64_t far_calls_ = 0;
};

}  // namespace ivra::jit
