// The operands of x86-64 instructions, in assembler notation: eax, xmm3, dword[rbx + rcx * 4 + 16].
#pragma once

#include <cassert>
#include <cstdint>
#include <optional>

namespace ivra::jit {

// A general-purpose register, or its lowest 8, 16 or 32 bits. Gp64(ecx) is rcx, Gp8(ecx) is cl.
template <int Bits>
struct Gp {
    static constexpr int bits = Bits;
    uint8_t number;

    explicit constexpr Gp(int register_number) : number(static_cast<uint8_t>(register_number)) {}
    template <int Other>
    explicit constexpr Gp(Gp<Other> other) : number(other.number) {}
    constexpr bool operator==(const Gp&) const = default;
};
using Gp8 = Gp<8>;
using Gp16 = Gp<16>;
using Gp32 = Gp<32>;
using Gp64 = Gp<64>;

struct Xmm {
    uint8_t number;

    explicit constexpr Xmm(int register_number) : number(static_cast<uint8_t>(register_number)) {}
    constexpr bool operator==(const Xmm&) const = default;
};

// clang-format off
inline constexpr Gp64 rax{0}, rcx{1}, rdx{2}, rbx{3}, rsp{4}, rbp{5}, rsi{6}, rdi{7},
                      r8{8}, r9{9}, r10{10}, r11{11}, r12{12}, r13{13}, r14{14}, r15{15};
inline constexpr Gp32 eax{0}, ecx{1}, edx{2}, ebx{3}, esp{4}, ebp{5}, esi{6}, edi{7},
                      r8d{8}, r9d{9}, r10d{10}, r11d{11}, r12d{12}, r13d{13}, r14d{14}, r15d{15};
inline constexpr Gp16 ax{0}, cx{1}, dx{2}, bx{3}, sp{4}, bp{5}, si{6}, di{7},
                      r8w{8}, r9w{9}, r10w{10}, r11w{11}, r12w{12}, r13w{13}, r14w{14}, r15w{15};
inline constexpr Gp8  al{0}, cl{1}, dl{2}, bl{3}, spl{4}, bpl{5}, sil{6}, dil{7},
                      r8b{8}, r9b{9}, r10b{10}, r11b{11}, r12b{12}, r13b{13}, r14b{14}, r15b{15};
inline constexpr Xmm  xmm0{0}, xmm1{1}, xmm2{2}, xmm3{3}, xmm4{4}, xmm5{5}, xmm6{6}, xmm7{7},
                      xmm8{8}, xmm9{9}, xmm10{10}, xmm11{11}, xmm12{12}, xmm13{13}, xmm14{14}, xmm15{15};
// clang-format on

// A host function receives its first six integers or pointers in these registers. It preserves RBX, RBP, RSP
// and R12 to R15, and may change all other registers.
inline constexpr Gp64 argument1 = rdi, argument2 = rsi, argument3 = rdx, argument4 = rcx, argument5 = r8,
                      argument6 = r9, result = rax;

struct ScaledIndex {
    Gp64 index;
    int scale;  // 1, 2, 4 or 8
};

// base + index * scale + displacement. Either the base or the index can be left out.
struct Address {
    static constexpr uint8_t none = 0xFF;

    uint8_t base = none;
    uint8_t index = none;
    uint8_t scale = 1;
    int32_t displacement = 0;

    constexpr Address(Gp64 base_register) : base(base_register.number) {}
    constexpr Address(ScaledIndex scaled)
        : index(scaled.index.number), scale(static_cast<uint8_t>(scaled.scale)) {
        assert(scaled.index != rsp && (scale == 1 || scale == 2 || scale == 4 || scale == 8));
    }
};

constexpr ScaledIndex operator*(Gp64 index, int scale) {
    return {index, scale};
}
constexpr Address operator+(Gp64 base, ScaledIndex scaled) {
    Address sum = scaled;
    sum.base = base.number;
    return sum;
}
constexpr Address operator+(Gp64 base, Gp64 index) {
    return base + index * 1;
}
constexpr Address operator+(Address address, int64_t displacement) {
    const int64_t sum = address.displacement + displacement;
    assert(sum == static_cast<int32_t>(sum));
    address.displacement = static_cast<int32_t>(sum);
    return address;
}
constexpr Address operator-(Address address, int64_t displacement) {
    return address + -displacement;
}

template <int Bits>
struct Mem {
    static constexpr int bits = Bits;
    Address address;
};

template <int Bits>
struct MemAt {
    constexpr Mem<Bits> operator[](Address address) const { return {address}; }
};
inline constexpr MemAt<8> byte;
inline constexpr MemAt<16> word;
inline constexpr MemAt<32> dword;
inline constexpr MemAt<64> qword;
inline constexpr MemAt<128> xmmword;

// A register or an address in memory. Most instructions accept either for one of their operands.
struct RegisterOrMemory {
    bool in_memory;
    bool is_byte_register;
    uint8_t number;
    Address address;
};
template <int Bits>
struct GpOrMem : RegisterOrMemory {
    static constexpr int bits = Bits;
    constexpr GpOrMem(Gp<Bits> gp) : RegisterOrMemory{false, Bits == 8, gp.number, rax} {}
    constexpr GpOrMem(Mem<Bits> mem) : RegisterOrMemory{true, false, 0, mem.address} {}
};
template <int Bits>
struct XmmOrMem : RegisterOrMemory {
    constexpr XmmOrMem(Xmm xmm) : RegisterOrMemory{false, false, xmm.number, rax} {}
    constexpr XmmOrMem(Mem<Bits> mem) : RegisterOrMemory{true, false, 0, mem.address} {}
};

// A number for translated code. If the number is already known when the code is written, it is in `number`.
// Otherwise, it is in `place` when the code runs.
struct Value {
    std::optional<uint32_t> number;
    GpOrMem<32> place = eax;
};

// A condition and its opposite differ only in the lowest bit.
enum class Cond : uint8_t {
    Overflow,
    NoOverflow,
    Below,
    AboveEqual,
    Equal,
    NotEqual,
    BelowEqual,
    Above,
    Sign,
    NoSign,
    Parity,
    NoParity,
    Less,
    GreaterEqual,
    LessEqual,
    Greater,
    Carry = Below,
    NoCarry = AboveEqual,
    Zero = Equal,
    NotZero = NotEqual,
};
constexpr Cond operator!(Cond cond) {
    return static_cast<Cond>(static_cast<uint8_t>(cond) ^ 1);
}

// Pass these to alu(), shift() and so on if the operation is chosen at run time. Otherwise, call add(), shl()
// and so on.
enum class Alu : uint8_t { Add, Or, Adc, Sbb, And, Sub, Xor, Cmp };
enum class Shift : uint8_t { Rol, Ror, Rcl, Rcr, Shl, Shr, Sar = 7 };
enum class FloatAlu : uint8_t { Add = 0x58, Mul, Sub = 0x5C, Div = 0x5E };

// Comparisons for cmpss() and cmpsd().
enum class Compare : uint8_t { Equal, Less, LessEqual, Unordered, NotEqual, NotLess, NotLessEqual, Ordered };

}  // namespace ivra::jit
