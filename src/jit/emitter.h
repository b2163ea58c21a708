// Writes x86-64 code. Each instruction has a function, with operands in the order of Intel's manuals.
//
//     X64Emitter e(buffer);
//     Label slow;
//     e.mov(eax, dword[rbx + 16]);
//     e.test(eax, 3);
//     e.jcc(Cond::NotZero, slow);
//     ...
//     const uint8_t* code = e.finish();  // null if the buffer is full
#pragma once

#include <cstdint>

#include "jit/code_buffer.h"
#include "jit/instructions.h"

namespace ivra::jit {

// A target for jumps. X64Emitter::bind() sets its position, before or after the jumps are written.
class Label {
public:
    Label() = default;
    Label(Label&&) = default;
    Label& operator=(Label&&) = default;

private:
    friend class X64Emitter;
    static constexpr uint32_t unbound = UINT32_MAX;

    uint32_t position_ = unbound;
    // Where the displacement of the latest near jump is in the buffer. 0 if no near jump waits for bind().
    uint32_t last_near_ = 0;
    uint32_t last_short_ = 0;  // the same for short jumps
};

// Reach::Short promises that the label follows within 127 bytes. Backward jumps ignore it.
enum class Reach : bool { Near, Short };

// A buffer can only have one emitter at a time, and keeps the emitter's code only after finish().
class X64Emitter : public X64Instructions {
public:
    explicit X64Emitter(CodeBuffer& buffer);

    // Returns the address of the code, or null if the buffer is full. Bind all labels first.
    [[nodiscard]] const uint8_t* finish();

    const uint8_t* here() const { return at_; }

    // enter() begins a host function `R entry(context, ...)`. It copies the context to RBX and leaves the
    // other arguments in place. leave() returns to the caller, with RAX as the result. In between, the code
    // can use RBP, R12 to R15, and `scratch_bytes` bytes from [rsp] for its own values. These values survive
    // calls of other functions.
    static constexpr int scratch_bytes = 40;
    void enter();
    void leave();

    // Calls a host function, or code in this buffer. Uses RAX if the function is more than 2 GiB away.
    void call(const uint8_t* code);
    template <class R, class... Arguments>
    void call(R (*function)(Arguments...)) {
        call(reinterpret_cast<const uint8_t*>(function));
    }
    void call(GpOrMem<64> target) { encode(0xFF, 2, target); }

    void bind(Label& label);
    void jmp(Label& label, Reach reach = Reach::Near);
    void jcc(Cond cond, Label& label, Reach reach = Reach::Near);

    // Writes a jump to code in this buffer. CodeBuffer::send_jump() can redirect the jump later.
    JumpSite jmp(const uint8_t* code);
    JumpSite jcc(Cond cond, const uint8_t* code);
    void jmp(GpOrMem<64> target) { encode(0xFF, 4, target); }
    // Call this right after a near jump to a label, so that CodeBuffer::send_jump() can redirect it later.
    JumpSite last_jump() const { return {offset(at_) - 4}; }

private:
    void jump(Opcode short_form, Opcode near_form, Label& label, Reach reach);
    JumpSite jump(Opcode near_form, const uint8_t* code);
    void fill_in(uint32_t last, int bytes);
    uint32_t offset(const uint8_t* at) const { return static_cast<uint32_t>(at - buffer_.memory_.data()); }

    CodeBuffer& buffer_;
    const uint8_t* start_;
    uint32_t open_jumps_ = 0;
};

}  // namespace ivra::jit
