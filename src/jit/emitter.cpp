#include "jit/emitter.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"

namespace ivra::jit {

namespace {

constexpr int room_for_an_instruction = 32;  // 15 bytes, and what append() writes past them
constexpr uint32_t block_alignment = 16;     // the processor fetches code in such pieces

constexpr std::array saved_registers{rbx, rbp, r12, r13, r14, r15};

template <class T>
bool fits(int64_t value) {
    return value == static_cast<T>(value);
}

uint8_t* append(uint8_t* at, int64_t value, int bytes) {
    store_le<int64_t>(at, value);
    return at + bytes;
}

// The fourth bits of the registers that an operand names, as a REX prefix holds them.
int high_bits(const RegisterOrMemory& operand) {
    if (!operand.in_memory) return operand.number >> 3;
    const Address& address = operand.address;
    const bool high_base = address.base != Address::none && address.base >= 8;
    const bool high_index = address.index != Address::none && address.index >= 8;
    return high_index << 1 | high_base;
}

// The ModRM byte, and what follows it to find an operand in memory.
uint8_t* append_operand(uint8_t* at, int field, const RegisterOrMemory& operand) {
    const auto modrm = [&](int mode, int low) {
        return static_cast<uint8_t>(mode << 6 | (field & 7) << 3 | low);
    };
    if (!operand.in_memory) {
        *at++ = modrm(3, operand.number & 7);
        return at;
    }

    const Address& address = operand.address;
    const bool has_base = address.base != Address::none;
    const bool has_index = address.index != Address::none;
    const int base = has_base ? address.base & 7 : 5;
    int mode = 2;
    int displacement_bytes = 4;
    if (!has_base) {
        mode = 0;
    } else if (address.displacement == 0 && base != 5) {  // RBP and R13 without one would mean "no base"
        mode = 0;
        displacement_bytes = 0;
    } else if (fits<int8_t>(address.displacement)) {
        mode = 1;
        displacement_bytes = 1;
    }

    if (has_base && !has_index && base != 4) {
        *at++ = modrm(mode, base);
    } else {  // a second byte for the index, which RSP and R12 as a base need too
        const int index = has_index ? address.index & 7 : 4;
        *at++ = modrm(mode, 4);
        *at++ = static_cast<uint8_t>(std::countr_zero(address.scale) << 6 | index << 3 | base);
    }
    return append(at, address.displacement, displacement_bytes);
}

uint8_t* append_opcode(uint8_t* at, int map, int last) {
    if (map != 0) *at++ = 0x0F;
    if (map >= 2) *at++ = map == 2 ? 0x38 : 0x3A;
    *at++ = static_cast<uint8_t>(last);
    return at;
}

}  // namespace

X64Emitter::X64Emitter(CodeBuffer& buffer) : buffer_(buffer) {
    const auto size = static_cast<uint32_t>(buffer.memory_.size());
    const uint32_t start = (buffer.length_ + block_alignment - 1) & ~(block_alignment - 1);
    start_ = at_ = buffer.memory_.data() + std::min(start, size);
    end_ = buffer.memory_.data() + size;
}

const uint8_t* X64Emitter::finish() {
    if (full_) return nullptr;
    assert(open_jumps_ == 0);
    buffer_.length_ = offset(at_);
    return start_;
}

void X64Emitter::enter() {
    for (const Gp64 saved : saved_registers) push(saved);
    sub(rsp, scratch_bytes);
    mov(rbx, argument1);
}

void X64Emitter::leave() {
    add(rsp, scratch_bytes);
    for (size_t i = saved_registers.size(); i-- > 0;) pop(saved_registers[i]);
    ret();
}

void X64Emitter::call(const uint8_t* code) {
    const int64_t distance = code - (at_ + 5);
    if (fits<int32_t>(distance)) {
        encode_alone(0xE8, {distance, 4});
    } else {
        mov(rax, code);
        call(rax);
        ++buffer_.far_calls_;
    }
}

// The displacement of a jump to a label that is not yet bound holds the distance back to the one before it, 0
// in the first.
void X64Emitter::bind(Label& label) {
    assert(label.position_ == Label::unbound);
    label.position_ = offset(at_);
    fill_in(label.last_short_, 1);
    fill_in(label.last_near_, 4);
}

void X64Emitter::fill_in(uint32_t last, int bytes) {
    while (last != 0) {
        uint8_t* displacement = buffer_.memory_.data() + last;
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
        const int64_t distance = target - (at_ + 2);
        if (fits<int8_t>(distance)) {
            encode_alone(short_form, {distance, 1});
        } else {
            jump(near_form, target);
        }
        return;
    }
    const int bytes = reach == Reach::Short ? 1 : 4;
    uint32_t& last = reach == Reach::Short ? label.last_short_ : label.last_near_;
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

bool X64Emitter::has_room() {
    if (end_ - at_ < room_for_an_instruction) full_ = true;
    return !full_;
}

void X64Emitter::encode(Opcode opcode, Field field, const RegisterOrMemory& operand, Constant constant) {
    if (!has_room()) return;
    const int rex = opcode.wide << 3 | field.number >> 3 << 2 | high_bits(operand);
    // Without a prefix, the byte registers 4 to 7 are AH to BH.
    const bool low_byte =
        (field.is_byte_register && field.number >= 4) || (operand.is_byte_register && operand.number >= 4);
    uint8_t* at = at_;
    if (opcode.prefix != 0) *at++ = opcode.prefix;
    if (rex != 0 || low_byte) *at++ = static_cast<uint8_t>(0x40 | rex);
    at = append_opcode(at, opcode.map, opcode.last);
    at = append_operand(at, field.number, operand);
    at_ = append(at, constant.value, constant.bytes);
}

void X64Emitter::encode_shortest(Opcode opcode, Field field, const RegisterOrMemory& operand,
                                 Constant constant) {
    if (constant.bytes > 1 && fits<int8_t>(constant.value)) {
        opcode.last |= 2;
        constant.bytes = 1;
    }
    encode(opcode, field, operand, constant);
}

void X64Emitter::encode_vex(Opcode opcode, Field field, Field second, const RegisterOrMemory& operand,
                            Constant constant) {
    if (!has_room()) return;
    // The prefix holds the high bits and the second register inverted.
    const int high = field.number >> 3 << 2 | high_bits(operand);
    const int prefix = opcode.prefix == 0x66 ? 1 : opcode.prefix == 0xF3 ? 2 : opcode.prefix == 0xF2 ? 3 : 0;
    uint8_t* at = at_;
    *at++ = 0xC4;
    *at++ = static_cast<uint8_t>((~high & 7) << 5 | opcode.map);
    *at++ = static_cast<uint8_t>(opcode.wide << 7 | (~second.number & 15) << 3 | prefix);
    *at++ = opcode.last;
    at = append_operand(at, field.number, operand);
    at_ = append(at, constant.value, constant.bytes);
}

void X64Emitter::encode_in_opcode(Opcode opcode, Field field, Constant constant) {
    if (!has_room()) return;
    const int rex = opcode.wide << 3 | field.number >> 3;
    uint8_t* at = at_;
    if (rex != 0) *at++ = static_cast<uint8_t>(0x40 | rex);
    at = append_opcode(at, opcode.map, opcode.last | (field.number & 7));
    at_ = append(at, constant.value, constant.bytes);
}

bool X64Emitter::encode_alone(Opcode opcode, Constant constant) {
    if (!has_room()) return false;
    uint8_t* at = at_;
    if (opcode.wide) *at++ = 0x48;
    at = append_opcode(at, opcode.map, opcode.last);
    at_ = append(at, constant.value, constant.bytes);
    return true;
}

void X64Emitter::mov_constant(Gp64 to, int64_t value) {
    if (fits<uint32_t>(value)) {
        encode_in_opcode(0xB8, to, {value, 4});
    } else if (fits<int32_t>(value)) {
        encode(wide(0xC7), 0, GpOrMem(to), {value, 4});
    } else {
        encode_in_opcode(wide(0xB8), to, {value, 8});
    }
}

}  // namespace ivra::jit
