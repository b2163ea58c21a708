// Calculates with singles, doubles and 32-bit integers exactly as a TMS320C82's master processor does. It
// follows IEEE 754, except that
// - an invalid operation or a signalling NaN gives a NaN whose bits are all 1;
// - denormal operands and results may become zeros;
// - after an overflow or underflow, the exponent wraps around if `wrap_overflow` or `wrap_underflow` is set;
// - accumulate() always rounds toward zero if its result is a single.
//
//     SoftFloat unit{.rounding = SoftFloat::Up};
//     const uint64_t sum = unit.add({x, SoftFloat::Single}, {y, SoftFloat::Double}, SoftFloat::Double);
//     if (unit.flags & SoftFloat::inexact) ...
#pragma once

#include <cstdint>

namespace ivra {

struct SoftFloat {
    enum Type : uint8_t { Single, Double, Signed, Unsigned };
    enum Rounding : uint8_t { Nearest, TowardZero, Up, Down };
    struct Operand {
        uint64_t bits;
        Type type;
    };
    static constexpr uint32_t inexact = 0x01;
    static constexpr uint32_t underflow = 0x02;
    static constexpr uint32_t overflow = 0x04;
    static constexpr uint32_t zero_divisor = 0x08;
    static constexpr uint32_t invalid = 0x10;

    // --- Modes
    Rounding rounding = Nearest;
    bool flush = false;          // denormal operands and tiny results become 0
    bool keep_tiny = false;      // tiny results stay denormal, even with `flush`
    bool wrap_overflow = false;  // results that are too large get a wrapped exponent
    // Tiny products and quotients get a wrapped exponent, and so do tiny singles that were converted from
    // doubles. Tiny sums and differences stay denormal.
    bool wrap_underflow = false;

    // --- What operations report
    uint32_t flags = 0;
    bool limited = false;            // a result was out of range for an integer, and was clamped
    bool product_too_large = false;  // an integer product didn't fit into 32 bits, and lost its high half
    // If a double is converted to a single and gets a wrapped exponent, the single only contains bits 0 to 7
    // of this exponent. Bits 8 and 9 are here.
    uint8_t exponent_extension = 0;

    uint64_t add(Operand x, Operand y, Type result);
    uint64_t subtract(Operand x, Operand y, Type result);
    uint64_t multiply(Operand x, Operand y, Type result);
    uint64_t divide(Operand x, Operand y, Type result);
    uint64_t square_root(Operand x, Type result);
    uint64_t convert(Operand x, Type result);

    // Calculates sum + x * y, sum - x * y, or x * y - sum, and rounds only once. x and y are singles, `sum`
    // is a double.
    enum class Accumulate : uint8_t { Add, Subtract, SubtractFrom };
    uint64_t accumulate(uint32_t x, uint32_t y, uint64_t sum, Accumulate how, Type result);

private:
    enum class Kind : uint8_t { Zero, Finite, Infinity, QuietNan, SignallingNan };
    struct Number {
        Kind kind;
        bool negative;
        int32_t exponent;
        // A finite number is digits * 2^(exponent - 63), and bit 63 of its digits is always set. A NaN has
        // its fraction here, in the highest bits.
        uint64_t digits;
    };
    using Digits = unsigned __int128;  // like Number::digits, but bit 127 is worth 2^exponent
    enum class Origin : uint8_t { Sum, Product, NarrowedDouble };

    Number unpack(Operand x) const;
    uint64_t pack(const Number& x, Type result, Origin origin);
    uint64_t sum(const Number& x, const Number& y, Type result, bool no_tiny_single);
    uint64_t invalid_result(Type result);
    uint64_t round(bool negative, int32_t exponent, Digits digits, Type result, Origin origin);
    uint64_t round_whole(bool negative, int32_t exponent, Digits digits, Type result);
    uint64_t limit(bool negative, Type result);
    uint64_t shift(Digits digits, int32_t count, bool negative, bool& lost) const;
};

}  // namespace ivra
