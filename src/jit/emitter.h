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

// A target for jumps. X64Emitter::bind() puts the label at the current position in the code. You can write
// jumps to the label before or after calling bind().
class Label {
public:
    Label() = default;
    Label(Label&&) = default;
    Label& operator=(Label&&) = default;

private:
    friend class X64Emitter;
    static constexpr uint32_t unbound = UINT32_MAX;

    uint32_t position_ = unbound;
    // The position of the latest near jump's displacement in the buffer. 0 if there is no near jump yet.
    // After bind(), this position is no longer used.
    uint32_t last_near_ = 0;
    uint32_t last_short_ = 0;  // the same for short jumps
};

// Reach::Short promises that the label follows within 127 bytes. For backward jumps, the emitter itself
// chooses the length.
enum class Reach : bool { Near, Short };

// Call finish() to keep the emitted code in the buffer. A buffer can only have one emitter at a time. If the
// buffer is full, the emitter writes no more code, and finish() returns null.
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

    // Calls a host function, or code in this buffer. A function further than 2 GiB away is called through
    // RAX.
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
    // Call this directly after you have written a near jump to a label. CodeBuffer::send_jump() can redirect
    // this jump later.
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
