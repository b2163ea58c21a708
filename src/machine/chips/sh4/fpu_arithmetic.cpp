#include "machine/chips/sh4/fpu_arithmetic.h"

#include <xmmintrin.h>

#include <bit>
#include <cmath>
#include <cstdint>

#include "base/folders.h"

namespace ivra::sh4 {

namespace {

// Of several NaNs a's goes on, then b's, then c's. Written as an instruction because that depends on its
// form.
float fused_fmac(float a, float b, float c) {
    asm("vfmadd231ss %2, %1, %0" : "+x"(c) : "x"(a), "x"(b));
    return c;
}

float nan_of(float a, float b, float c) {
    constexpr uint32_t quiet = 0x00400000, invalid_operation = 0xFFC00000;
    for (const float operand : {a, b, c}) {
        if (std::isnan(operand)) return std::bit_cast<float>(std::bit_cast<uint32_t>(operand) | quiet);
    }
    return std::bit_cast<float>(invalid_operation);
}

float exact_fmac(float a, float b, float c) {
    const double product = double{a} * b;  // exact
    const double sum = product + c;
    if (std::isnan(sum)) return nan_of(a, b, c);
    if (std::isinf(sum)) return static_cast<float>(sum);
    // What the sum lost by rounding decides a tie of the second rounding: an odd last bit keeps it in mind.
    const double added = sum - product;
    const double lost = (product - (sum - added)) + (c - added);
    auto bits = std::bit_cast<uint64_t>(sum);
    if (lost != 0 && bits % 2 == 0) bits += (lost > 0) == (sum > 0) ? 1 : -1;
    return static_cast<float>(std::bit_cast<double>(bits));
}

// The second product comes first.
constexpr unsigned order[] = {1, 0, 2, 3};

template <auto fmac>
float fipr(const Vector& x, const Vector& y) {
    float sum = -0.0f;  // which leaves the first product as it is, a zero's sign too
    for (const unsigned i : order) sum = fmac(x[i], y[i], sum);
    return sum;
}

template <auto fmac>
Vector ftrv(const Vector& vector, const Matrix& matrix) {
    Vector sums = {-0.0f, -0.0f, -0.0f, -0.0f};
    for (const unsigned i : order) {
        for (unsigned row = 0; row < 4; ++row) sums[row] = fmac(vector[i], matrix[i][row], sums[row]);
    }
    return sums;
}

}  // namespace

const ProductSums fused_sums = {fused_fmac, fipr<fused_fmac>, ftrv<fused_fmac>};
const ProductSums exact_sums = {exact_fmac, fipr<exact_fmac>, ftrv<exact_fmac>};

const bool use_fma = __builtin_cpu_supports("fma") && !env_flag("IVRA_SH4_NO_FMA");

}  // namespace ivra::sh4
