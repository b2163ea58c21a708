/*
 * Calculates in software: operands become a sign, an exponent and normalized 64-bit digits, these
 * are combined as integers, and the result is rounded once at the end. Apart from products that
 * stay integers, an operation settles NaNs, infinities and zeros first, and round() then decides
 * rounding, overflow and underflow for finite results. If bits don't fit into the digits, the
 * lowest bit is set instead, so that rounding still notices them. Operations only ever add to
 * `flags`, so a caller who wants the flags of one operation has to clear them before it.
 */
#include "machine/chips/c82/soft_float.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace ivra {

namespace {

struct Format {
    int32_t fraction_bits;
    int32_t bias;  // also the largest exponent

    uint64_t hidden_one() const { return uint64_t{1} << fraction_bits; }
    uint64_t exponent_mask() const { return static_cast<uint64_t>(2 * bias + 1); }
    // One more than the exponent mask is the bit above the exponent. With singles, that is 256 <<
    // 23, or bit 31.
    uint64_t sign(bool negative) const { return (negative ? exponent_mask() + 1 : 0) << fraction_bits; }
    uint64_t infinity() const { return exponent_mask() << fraction_bits; }
    uint64_t largest() const { return infinity() - 1; }
    uint64_t ones() const { return sign(true) | infinity() | (hidden_one() - 1); }
    int32_t smallest_exponent() const { return 1 - bias; }
};
constexpr Format formats[] = {{23, 127}, {52, 1023}};  // singles and doubles

// The leading 1 of a finite number's digits. In a NaN's left-aligned fraction, the same bit tells
// quiet from signalling.
constexpr uint64_t first_digit = uint64_t{1} << 63;

// Relies on the order of SoftFloat::Type. The integer types come last, and have no entry in
// `formats`.
bool is_whole(SoftFloat::Type type) {
    return type >= SoftFloat::Signed;
}

}  // namespace

SoftFloat::Number SoftFloat::unpack(Operand x) const {
    if (is_whole(x.type)) {
        const bool negative = x.type == Signed && static_cast<int32_t>(x.bits) < 0;
        // Negating the unsigned bits and keeping 32 of them also works for 0x80000000, whose size
        // 2^31 doesn't fit into an int32_t.
        const uint64_t size = static_cast<uint32_t>(negative ? -x.bits : x.bits);
        if (size == 0) return {Kind::Zero, false, 0, 0};
        const int shift = std::countl_zero(size);
        // For 5, the shift is 61: the exponent becomes 2, and the digits are 101 in binary,
        // followed by zeros.
        return {Kind::Finite, negative, 63 - shift, size << shift};
    }
    const Format& format = formats[x.type];
    const bool negative = x.bits & format.sign(true);
    const uint64_t exponent = x.bits >> format.fraction_bits & format.exponent_mask();
    const uint64_t fraction = (x.bits & (format.hidden_one() - 1)) << (64 - format.fraction_bits);
    if (exponent == format.exponent_mask()) {
        if (fraction == 0) return {Kind::Infinity, negative, 0, 0};
        return {fraction & first_digit ? Kind::QuietNan : Kind::SignallingNan, negative, 0, fraction};
    }
    if (exponent != 0)
        return {Kind::Finite, negative, static_cast<int32_t>(exponent) - format.bias,
                first_digit | fraction >> 1};
    // With `flush`, a denormal operand turns into a zero of the same sign, and no flag records it.
    if (fraction == 0 || flush) return {Kind::Zero, negative, 0, 0};
    // A denormal has no hidden one, so its highest 1 is moved to bit 63 and the exponent lowered
    // to match. The smallest single has 22 zeros before its only 1, which gives -126 - 1 - 22 =
    // -149.
    const int shift = std::countl_zero(fraction);
    return {Kind::Finite, negative, format.smallest_exponent() - 1 - shift, fraction << shift};
}

uint64_t SoftFloat::invalid_result(Type result) {
    flags |= invalid;
    return is_whole(result) ? limit(false, result) : formats[result].ones();
}

uint64_t SoftFloat::limit(bool negative, Type result) {
    flags |= invalid;
    if (result == Signed) return negative ? 0x80000000 : 0x7FFFFFFF;
    return negative ? 0 : 0xFFFFFFFF;
}

// Digits move to the upper half, so that bit 127 is worth 2^exponent, as round() expects. Integers
// can't hold infinities or NaNs: infinities are clamped by sign, and NaNs give the largest
// integer.
uint64_t SoftFloat::pack(const Number& x, Type result, Origin origin) {
    switch (x.kind) {
        case Kind::Zero: return is_whole(result) ? 0 : formats[result].sign(x.negative);
        case Kind::Finite: return round(x.negative, x.exponent, Digits{x.digits} << 64, result, origin);
        case Kind::Infinity:
            if (is_whole(result)) return limit(x.negative, result);
            return formats[result].sign(x.negative) | formats[result].infinity();
        // Narrowing a NaN cuts off the low end of its fraction. The quiet bit is at the top and
        // survives, so the result can't turn into an infinity.
        case Kind::QuietNan:
            if (is_whole(result)) return limit(false, result);
            return formats[result].sign(x.negative) | formats[result].infinity() |
                   x.digits >> (64 - formats[result].fraction_bits);
        case Kind::SignallingNan: break;
    }
    return invalid_result(result);
}

// Drops the lowest `count` bits and rounds the rest. Sets `lost` if any of the dropped bits was 1.
uint64_t SoftFloat::shift(Digits digits, int32_t count, bool negative, bool& lost) const {
    // Shifting 128 bits by 128 or more is undefined, so that case is handled separately:
    // everything is dropped.
    const bool all = count >= 128;
    const Digits rest = all ? digits : digits & ((Digits{1} << count) - 1);
    const uint64_t value = all ? 0 : static_cast<uint64_t>(digits >> count);
    lost = rest != 0;
    if (rounding == TowardZero) return value;
    // Up and Down move away from zero only if the sign points the same way: Up for positive
    // numbers, Down for negative ones.
    if (rounding != Nearest) return value + (lost && negative == (rounding == Down));
    // Above 128, the dropped part is less than half, even with bit 127 set. A count of 0 drops
    // nothing, and would make the shift below negative.
    if (count > 128 || count == 0) return value;
    const Digits half = Digits{1} << (count - 1);
    // Ties go to the even value: 2.5 becomes 2, and 3.5 becomes 4.
    return value + (rest > half || (rest == half && (value & 1)));
}

uint64_t SoftFloat::round_whole(bool negative, int32_t exponent, Digits digits, Type result) {
    const uint64_t largest = result == Signed ? 0x7FFFFFFF + uint64_t{negative} : negative ? 0 : 0xFFFFFFFF;
    bool lost = false;
    // Bit 127 is worth 2^exponent, so dropping 127 - exponent bits leaves the whole part. Above
    // 32, the number is too large anyway and the value might not fit into 64 bits, so any size
    // over the limit will do.
    const uint64_t size = exponent > 32 ? first_digit : shift(digits, 127 - exponent, negative, lost);
    // The check comes after rounding, so 2147483647.5 is too large for a signed integer if it is
    // rounded to nearest. A negative number is out of range for an unsigned one even if it would
    // round to 0. Clamped results don't set `inexact`.
    if (size > largest || (negative && result == Unsigned)) {
        limited = true;
        return limit(negative, result);
    }
    if (lost) flags |= inexact;
    return static_cast<uint32_t>(negative ? -size : size);
}

// Needs bit 127 of the digits to be set. The first rounding assumes an unlimited exponent, and the
// exponent after it decides between overflow, a normal number and a tiny one.
uint64_t SoftFloat::round(bool negative, int32_t exponent, Digits digits, Type result, Origin origin) {
    if (is_whole(result)) return round_whole(negative, exponent, digits, result);
    const Format& format = formats[result];
    const uint64_t sign = format.sign(negative);
    const int32_t spare = 127 - format.fraction_bits;

    bool lost = false;
    uint64_t value = shift(digits, spare, negative, lost);
    int32_t rounded_exponent = exponent;
    // Rounding 1.11...1 up carries into a new digit. The value is then a power of two, so halving
    // it loses nothing.
    if (value == format.hidden_one() << 1) {
        value >>= 1;
        ++rounded_exponent;
    }
    // The mask makes an exponent that is out of range wrap around: for a single, 257 becomes 1.
    const auto with_exponent = [&](uint64_t biased) {
        return sign | (biased & format.exponent_mask()) << format.fraction_bits |
               (value & (format.hidden_one() - 1));
    };
    const auto wrapped = [&] {
        if (lost) flags |= inexact;
        if (origin != Origin::NarrowedDouble)
            return with_exponent(static_cast<uint64_t>(rounded_exponent + format.bias));
        // Here the exponent is biased as in a double. For 2^-200 that is 823, or 0x337: the single
        // gets 0x37, and the extension gets 3.
        const auto biased = static_cast<uint64_t>(rounded_exponent + formats[Double].bias);
        exponent_extension = biased >> 8 & 3;
        return with_exponent(biased);
    };

    if (rounded_exponent > format.bias) {
        flags |= overflow;
        if (wrap_overflow) return wrapped();
        flags |= inexact;
        // Rounding toward zero, or against the sign, stops at the largest finite number instead of
        // infinity.
        const bool outward = rounding == Nearest || rounding == (negative ? Down : Up);
        return sign | (outward ? format.infinity() : format.largest());
    }
    if (rounded_exponent >= format.smallest_exponent()) {
        if (lost) flags |= inexact;
        return with_exponent(static_cast<uint64_t>(rounded_exponent + format.bias));
    }

    if (wrap_underflow && origin != Origin::Sum) {
        flags |= underflow;
        return wrapped();
    }
    // Reached by tiny results whose exponent doesn't wrap. With `wrap_underflow` these are sums,
    // which stay denormal even if `flush` is set.
    if (flush && !keep_tiny && !wrap_underflow) {
        flags |= underflow | inexact;
        return sign;
    }
    // The result is a denormal, unless rounding turns it into the smallest normal number.
    value = shift(digits, spare + format.smallest_exponent() - exponent, negative, lost);
    // The value was rounded again from the original digits, as rounding twice could give a
    // different result. If it reaches the hidden one, that bit lands in the exponent field and
    // makes it 1, which is the smallest normal number.
    if (wrap_underflow || lost) flags |= underflow;
    if (lost || (flush && keep_tiny && value < format.hidden_one())) flags |= inexact;
    return sign | value;
}

// If both operands are quiet NaNs, x wins, so the order of the arguments matters. With
// `no_tiny_single`, which accumulate() uses for singles, tiny sums become zeros whatever `flush`
// and `keep_tiny` say.
uint64_t SoftFloat::sum(const Number& x, const Number& y, Type result, bool no_tiny_single) {
    if (x.kind == Kind::SignallingNan || y.kind == Kind::SignallingNan) return invalid_result(result);
    if (x.kind == Kind::QuietNan) return pack(x, result, Origin::Sum);
    if (y.kind == Kind::QuietNan) return pack(y, result, Origin::Sum);
    if (x.kind == Kind::Infinity && y.kind == Kind::Infinity && x.negative != y.negative)
        return invalid_result(result);
    if (x.kind == Kind::Infinity) return pack(x, result, Origin::Sum);
    if (y.kind == Kind::Infinity) return pack(y, result, Origin::Sum);

    const auto zero = [&](bool negative) { return pack({Kind::Zero, negative, 0, 0}, result, Origin::Sum); };
    if (x.kind == Kind::Zero && y.kind == Kind::Zero)
        return zero(x.negative == y.negative ? x.negative : rounding == Down);

    const auto is_tiny = [&](int32_t exponent) {
        const bool tiny = no_tiny_single && exponent < formats[Single].smallest_exponent();
        if (tiny) flags |= underflow | inexact;
        return tiny;
    };
    if (x.kind == Kind::Zero || y.kind == Kind::Zero) {
        const Number& other = x.kind == Kind::Zero ? y : x;
        return is_tiny(other.exponent) ? zero(other.negative) : pack(other, result, Origin::Sum);
    }

    // The top bit stays free for a carry. If the smaller number loses bits, its lowest bit is set, so that
    // the sum is still rounded correctly.
    const bool y_larger = std::pair(y.exponent, y.digits) > std::pair(x.exponent, x.digits);
    const Number& large = y_larger ? y : x;
    const Number& small = y_larger ? x : y;
    // At a distance of 127, the smaller number is already shifted out completely and only its
    // lowest-bit marker remains. A larger distance changes nothing, but would make the shift
    // undefined.
    const int32_t distance = std::min(large.exponent - small.exponent, 127);
    const Digits shifted = Digits{small.digits} << 63;
    const Digits addend = shifted >> distance | ((shifted & ((Digits{1} << distance) - 1)) != 0);
    const Digits base = Digits{large.digits} << 63;
    const Digits total = large.negative == small.negative ? base + addend : base - addend;
    // Numbers that cancel out exactly give +0, or -0 when rounding down.
    if (total == 0) return zero(rounding == Down);
    const auto high = static_cast<uint64_t>(total >> 64);
    const int left = high != 0 ? std::countl_zero(high) : 64 + std::countl_zero(static_cast<uint64_t>(total));
    // Bit 126 was worth 2^large.exponent, hence the + 1. For 1.5 - 1, `left` is 2 and the exponent
    // becomes 0 + 1 - 2 = -1.
    const int32_t exponent = large.exponent + 1 - left;
    if (is_tiny(exponent)) return zero(large.negative);
    return round(large.negative, exponent, total << left, result, Origin::Sum);
}

uint64_t SoftFloat::add(Operand x, Operand y, Type result) {
    return sum(unpack(x), unpack(y), result, false);
}

uint64_t SoftFloat::subtract(Operand x, Operand y, Type result) {
    Number other = unpack(y);
    // NaNs keep their sign. The comparison relies on both NaN kinds coming last in Kind.
    if (other.kind < Kind::QuietNan) other.negative = !other.negative;
    return sum(unpack(x), other, result, false);
}

// Only if both operands and the result have the same integer type is the low half of the product
// returned. Other combinations are rounded, and clamped if the result is an integer.
uint64_t SoftFloat::multiply(Operand x, Operand y, Type result) {
    if (is_whole(result) && x.type == result && y.type == result) {
        const uint64_t product =
            result == Signed
                ? static_cast<uint64_t>(int64_t{static_cast<int32_t>(x.bits)} * static_cast<int32_t>(y.bits))
                : uint64_t{static_cast<uint32_t>(x.bits)} * static_cast<uint32_t>(y.bits);
        const auto low = static_cast<uint32_t>(product);
        const uint64_t fits =
            result == Signed ? static_cast<uint64_t>(int64_t{static_cast<int32_t>(low)}) : low;
        // Set or cleared by each such product, unlike the flags. 0x10000 * 0x8000 = 0x80000000
        // fits if unsigned, but not if signed.
        product_too_large = product != fits;
        return low;
    }
    const Number a = unpack(x), b = unpack(y);
    const bool negative = a.negative != b.negative;
    if (a.kind == Kind::SignallingNan || b.kind == Kind::SignallingNan) return invalid_result(result);
    if (a.kind == Kind::QuietNan) return pack(a, result, Origin::Product);
    if (b.kind == Kind::QuietNan) return pack(b, result, Origin::Product);
    const bool infinite = a.kind == Kind::Infinity || b.kind == Kind::Infinity;
    const bool zero = a.kind == Kind::Zero || b.kind == Kind::Zero;
    if (infinite && zero) return invalid_result(result);
    if (infinite) return pack({Kind::Infinity, negative, 0, 0}, result, Origin::Product);
    if (zero) return pack({Kind::Zero, negative, 0, 0}, result, Origin::Product);
    const Digits product = Digits{a.digits} * b.digits;
    // Two numbers from 1 up to 2 have a product below 4. 1.5 * 1.5 = 2.25 reaches bit 127 and
    // raises the exponent by one; smaller products are shifted up instead.
    const bool carried = product >> 127;
    return round(negative, a.exponent + b.exponent + carried, carried ? product : product << 1, result,
                 Origin::Product);
}

uint64_t SoftFloat::divide(Operand x, Operand y, Type result) {
    const Number a = unpack(x), b = unpack(y);
    const bool negative = a.negative != b.negative;
    if (a.kind == Kind::SignallingNan || b.kind == Kind::SignallingNan) return invalid_result(result);
    if (a.kind == Kind::QuietNan) return pack(a, result, Origin::Product);
    if (b.kind == Kind::QuietNan) return pack(b, result, Origin::Product);
    // 0 / 0 and infinity / infinity are invalid. NaNs are already dealt with here.
    if (a.kind == b.kind && a.kind != Kind::Finite) return invalid_result(result);
    if (a.kind == Kind::Zero || b.kind == Kind::Infinity)
        return pack({Kind::Zero, negative, 0, 0}, result, Origin::Product);
    if (b.kind == Kind::Zero && a.kind == Kind::Finite) flags |= zero_divisor;
    if (b.kind == Kind::Zero || a.kind == Kind::Infinity)
        return pack({Kind::Infinity, negative, 0, 0}, result, Origin::Product);
    // Bit 63 is set in both numbers, so the quotient has 64 or 65 bits.
    const Digits dividend = Digits{a.digits} << 64;
    const Digits quotient = dividend / b.digits;
    const bool long_one = quotient >> 64;
    // Moves the leading 1 to bit 127, and marks a remainder in the lowest bit. 1 / 1.5 has the
    // short quotient, so its exponent is -1 and its digits stand for 1.33.
    const Digits digits = quotient << (long_one ? 63 : 64) | (dividend % b.digits != 0);
    return round(negative, a.exponent - b.exponent - !long_one, digits, result, Origin::Product);
}

uint64_t SoftFloat::square_root(Operand x, Type result) {
    const Number a = unpack(x);
    // Comes before the check of the sign, so the root of -0 is -0.
    if (a.kind == Kind::Zero || a.kind == Kind::QuietNan) return pack(a, result, Origin::Product);
    if (a.kind == Kind::SignallingNan || a.negative) return invalid_result(result);
    if (a.kind == Kind::Infinity) return pack(a, result, Origin::Product);
    // Calculates the root bit by bit. This needs an even exponent, so a number with an odd exponent is
    // shifted.
    Digits rest = Digits{a.digits} << (a.exponent & 1 ? 64 : 63);
    Digits root = 0;
    // Each step tries the next lower binary digit of the root, and subtracts from `rest` what that
    // digit adds to the square. After 64 steps, `root` has its leading 1 in bit 63, and `rest` is
    // 0 only if the root is exact.
    for (Digits digit = Digits{1} << 126; digit != 0; digit >>= 2) {
        const bool fits = rest >= root + digit;
        if (fits) rest -= root + digit;
        root = (root >> 1) + (fits ? digit : 0);
    }
    // The shift rounds a negative odd exponent down, which matches the doubled digits: for 0.5,
    // the exponent -1 stays -1, and the root's digits stand for 1.41.
    return round(false, a.exponent >> 1, root << 64 | (rest != 0), result, Origin::Product);
}

uint64_t SoftFloat::convert(Operand x, Type result) {
    const bool narrowed = x.type == Double && result == Single;
    return pack(unpack(x), result, narrowed ? Origin::NarrowedDouble : Origin::Sum);
}

uint64_t SoftFloat::accumulate(uint32_t x, uint32_t y, uint64_t sum_bits, Accumulate how, Type result) {
    // This changes the unit's own mode, so later operations round toward zero too, until the
    // caller sets it again.
    if (result == Single) rounding = TowardZero;
    const Number a = unpack({x, Single}), b = unpack({y, Single});
    Number product{Kind::Finite, a.negative != b.negative, 0, 0};
    const bool infinite = a.kind == Kind::Infinity || b.kind == Kind::Infinity;
    const bool zero = a.kind == Kind::Zero || b.kind == Kind::Zero;
    if (a.kind == Kind::SignallingNan || b.kind == Kind::SignallingNan) {
        flags |= invalid;
        // An invalid product goes on as a quiet NaN with all bits set, because sum() still has to
        // look at the other operand.
        product = {Kind::QuietNan, true, 0, ~uint64_t{0}};
    } else if (a.kind == Kind::QuietNan || b.kind == Kind::QuietNan) {
        product = a.kind == Kind::QuietNan ? a : b;
    } else if (infinite && zero) {
        flags |= invalid;
        product = {Kind::QuietNan, true, 0, ~uint64_t{0}};
    } else if (infinite || zero) {
        product.kind = infinite ? Kind::Infinity : Kind::Zero;
    } else {
        // The product of two singles has at most 48 bits.
        const uint64_t digits = (a.digits >> 32) * (b.digits >> 32);
        // The digits of a single fill at most the top 24 bits, so the upper halves hold all of
        // them and the product is exact. Its leading 1 is in bit 63 or 62, so the shift is 0 or 1.
        const int shift = std::countl_zero(digits);
        product.exponent = a.exponent + b.exponent + 1 - shift;
        product.digits = digits << shift;
    }
    Number other = unpack({sum_bits, Double});
    Number& subtracted = how == Accumulate::SubtractFrom ? other : product;
    if (how != Accumulate::Add && subtracted.kind < Kind::QuietNan)
        subtracted.negative = !subtracted.negative;
    // The order only matters for NaNs: sum() prefers its first argument, which is the product here
    // and the old sum otherwise.
    if (how == Accumulate::SubtractFrom) return sum(product, other, result, result == Single);
    return sum(other, product, result, result == Single);
}

}  // namespace ivra
