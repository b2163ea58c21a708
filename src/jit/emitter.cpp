/*
 * Appends one piece of machine code to a CodeBuffer. The constructor starts in the buffer's free
 * room, and finish() keeps the piece by advancing the buffer's length. Jumps to bound labels or to
 * known code get their displacement at once. Jumps to unbound labels are chained through their own
 * displacement bytes until bind() fills them in.
 */
#include "jit/emitter.h"

#include <array>

#include "base/bytes.h"

namespace ivra::jit {

namespace {

constexpr std::array saved_registers{rbx, rbp, r12, r13, r14, r15};

}  // namespace

X64Emitter::X64Emitter(CodeBuffer& buffer) : X64Instructions(buffer.room()), buffer_(buffer), start_(at_) {}

const uint8_t* X64Emitter::finish() {
    if (full_) return nullptr;
    assert(open_jumps_ == 0);
    // Until this line runs, the buffer still counts the space as free, so the next emitter
    // overwrites a piece that did not fit.
    buffer_.length_ = offset(at_);
    return start_;
}

void X64Emitter::enter() {
    for (const Gp64 saved : saved_registers) push(saved);
    // The return address, six pushes and the scratch space take 8 + 48 + 40 = 96 bytes. RSP is
    // then a multiple of 16, as the System V ABI requires for calls.
    sub(rsp, scratch_bytes);
    mov(rbx, argument1);
}

void X64Emitter::leave() {
    add(rsp, scratch_bytes);
    for (size_t i = saved_registers.size(); i-- > 0;) pop(saved_registers[i]);
    ret();
}

void X64Emitter::call(const uint8_t* code) {
    const int64_t distance = code - at_ - 5;
    if (fits<int32_t>(distance)) {
        encode_alone(0xE8, {distance, 4});
    } else {
        mov(rax, code);
        call(rax);
        ++buffer_.far_calls_;
    }
}

// Until a label is bound, the jumps to it form a linked list. Instead of a displacement, each jump contains
// the distance to the previous jump. The first jump contains 0.
void X64Emitter::bind(Label& label) {
    assert(label.position_ == Label::unbound);
    label.position_ = offset(at_);
    fill_in(label.last_short_, 1);
    fill_in(label.last_near_, 4);
}

void X64Emitter::fill_in(uint32_t last, int bytes) {
    while (last != 0) {
        uint8_t* displacement = buffer_.memory_.data() + last;
        // Read the link before it is overwritten. With displacements at 10 and 30, the walk starts
        // at 30, reads 20, goes to 10, reads 0 and stops.
        const auto back = static_cast<uint32_t>(load_le_value(displacement, bytes));
        const int64_t distance = at_ - (displacement + bytes);
        assert(bytes == 4 || fits<int8_t>(distance));
        std::memcpy(displacement, &distance, bytes);
        last = back == 0 ? 0 : last - back;
        --open_jumps_;
    }
}

void X64Emitter::jmp(Label& label, Reach reach) {
    jump(0xEB, 0xE9, label, reach);
}

void X64Emitter::jcc(Cond cond, Label& label, Reach reach) {
    jump(0x70 + static_cast<int>(cond), 0x0F80 + static_cast<int>(cond), label, reach);
}

void X64Emitter::jump(Opcode short_form, Opcode near_form, Label& label, Reach reach) {
    if (label.position_ != Label::unbound) {
        const uint8_t* target = buffer_.memory_.data() + label.position_;
        // The short form has 2 bytes, and the distance counts from its end.
        const int64_t distance = target - at_ - 2;
        if (fits<int8_t>(distance))
            encode_alone(short_form, {distance, 1});
        else
            jump(near_form, target);
        return;
    }
    const int bytes = reach == Reach::Short ? 1 : 4;
    uint32_t& last = reach == Reach::Short ? label.last_short_ : label.last_near_;
    // If the buffer is full, nothing was written, and a link would land in the bytes of an earlier
    // instruction.
    if (!encode_alone(reach == Reach::Short ? short_form : near_form, {0, bytes})) return;
    const uint32_t displacement_at = offset(at_) - bytes;
    const uint32_t back = last == 0 ? 0 : displacement_at - last;
    assert(bytes == 4 || fits<int8_t>(back));
    std::memcpy(at_ - bytes, &back, bytes);
    last = displacement_at;
    ++open_jumps_;
}

JumpSite X64Emitter::jmp(const uint8_t* code) {
    return jump(0xE9, code);
}

JumpSite X64Emitter::jcc(Cond cond, const uint8_t* code) {
    return jump(0x0F80 + static_cast<int>(cond), code);
}

JumpSite X64Emitter::jump(Opcode near_form, const uint8_t* code) {
    if (!encode_alone(near_form, {0, 4})) return {};
    const JumpSite site{offset(at_) - 4};
    buffer_.send_jump(site, code);
    return site;
}

}  // namespace ivra::jit
