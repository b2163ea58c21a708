// Encodes x86-64 instructions. instructions.h has a function for each instruction.
#pragma once

#include <cassert>
#include <cstdint>
#include <span>

#include "jit/operands.h"

namespace ivra::jit {

class X64Encoder {
protected:
    explicit X64Encoder(std::span<uint8_t> room) : at_(room.data()), end_(at_ + room.size()) {}

    // An opcode is written as in Intel's manuals, with a mandatory prefix first. For example, F3 0F 10 is
    // 0xF30F10.
    struct Opcode {
        uint8_t prefix;
        uint8_t map;  // the bytes before `last`: 0 for none, 1 for 0F, 2 for 0F 38, 3 for 0F 3A
        uint8_t last;
        bool wide = false;  // REX.W

        constexpr Opcode(uint32_t bytes) : last(static_cast<uint8_t>(bytes)) {
            bytes >>= 8;
            const bool three_bytes = (bytes & 0xFFFF) == 0x0F38 || (bytes & 0xFFFF) == 0x0F3A;
            map = three_bytes ? 2 + (bytes >> 1 & 1) : (bytes & 0xFF) == 0x0F;
            prefix = static_cast<uint8_t>(bytes >> (three_bytes ? 16 : map * 8));
        }
    };
    static constexpr Opcode wide(Opcode opcode) {
        opcode.wide = true;
        return opcode;
    }
    static constexpr Opcode sized(int bits, Opcode opcode) {
        assert(bits != 16 || opcode.prefix == 0);
        if (bits == 16) opcode.prefix = 0x66;
        return bits == 64 ? wide(opcode) : opcode;
    }
    // For instructions that also have a form for bytes. The opcode's lowest bit is 0 in that form, and 1 in
    // all others.
    static constexpr Opcode any_size(int bits, Opcode opcode) {
        opcode.last |= bits != 8;
        return sized(bits, opcode);
    }

    struct Constant {
        int64_t value = 0;
        int bytes = 0;
    };
    static constexpr Constant constant(int bits, auto written) {
        const auto value = static_cast<int64_t>(written);
        const int kept = bits == 64 ? 32 : bits;
        assert(value >= -(int64_t{1} << (kept - 1)) && value < int64_t{1} << (bits == 64 ? 31 : kept));
        return {value << (64 - kept) >> (64 - kept), kept / 8};
    }
    static constexpr Constant imm8(auto value) { return {static_cast<int64_t>(value), 1}; }

    // The middle bits of a ModRM byte. They hold a register's number, or a digit that belongs to the opcode.
    struct Field {
        uint8_t number;
        bool is_byte_register = false;

        constexpr Field(int digit) : number(static_cast<uint8_t>(digit)) {}
        constexpr Field(Xmm xmm) : number(xmm.number) {}
        template <int Bits>
        constexpr Field(Gp<Bits> gp) : number(gp.number), is_byte_register(Bits == 8) {}
    };

    template <class T>
    static constexpr bool fits(int64_t value) {
        return value == static_cast<T>(value);
    }

    void encode(Opcode opcode, Field field, const RegisterOrMemory& operand, Constant constant = {0, 0});
    // If the constant fits into a byte, sets bit 1 of the opcode, which selects the short form.
    void encode_shortest(Opcode opcode, Field field, const RegisterOrMemory& operand, Constant constant);
    void encode_vex(Opcode opcode, Field field, Field second, const RegisterOrMemory& operand);
    void encode_in_opcode(Opcode opcode, Field low_bits, Constant constant = {0, 0});
    bool encode_alone(Opcode opcode, Constant constant = {0, 0});  // false if the buffer is full
    void mov_constant(Gp64 to, int64_t value);

    uint8_t* at_;
    uint8_t* end_;
    bool full_ = false;  // true if an instruction did not fit

private:
    bool has_room();
};

}  // namespace ivra::jit
