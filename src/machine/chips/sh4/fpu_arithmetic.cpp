#include "machine/chips/sh4/fpu_arithmetic.h"

#include <xmmintrin.h>

#include <bit>
#include <cmath>
#include <cstdint>

#include "base/environment.h"

namespace ivra::sh4 {

namespace {

template <auto fmac>
float fipr(const Vector& x, const Vector& y) {
    float sum = -0.0f;  // a sum that starts at +0 would turn a product of -0 into +0
    for (const unsigned i : order_of_products) sum = fmac(x[i], y[i], sum);
    return sum;
}

// --- With FMA

// If several operands are NaNs, the result must be the first of them, in the order a, b, c. This form of the
// instruction guarantees that. The compiler might choose a different form.
float fused_fmac(float a, float b, float c) {
    asm("vfmadd231ss %2, %1, %0" : "+x"(c) : "x"(a), "x"(b));
    return c;
}

void fused_ftrv(Vector& vector, const Matrix& matrix) {
    __m128 sums = _mm_set1_ps(-0.0f);
    for (const unsigned i : order_of_products) {
        const __m128 element = _mm_set1_ps(vector[i]), column = _mm_loadu_ps(matrix[i].data());
        asm("vfmadd231ps %2, %1, %0" : "+x"(sums) : "x"(element), "x"(column));
    }
    _mm_storeu_ps(vector.data(), sums);
}

// --- Without FMA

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
    // Rounding the sum to a double and then to a float can give a wrong result. Rounding to odd prevents
    // this: if the double isn't exact, its last bit becomes 1.
    const double added = sum - product;
    const double lost = (product - (sum - added)) + (c - added);
    auto bits = std::bit_cast<uint64_t>(sum);
    if (lost != 0 && bits % 2 == 0) bits += (lost > 0) == (sum > 0) ? 1 : -1;
    return static_cast<float>(std::bit_cast<double>(bits));
}

void exact_ftrv(Vector& vector, const Matrix& matrix) {
    Vector sums;
    for (unsigned row = 0; row < 4; ++row) {
        sums[row] =
            fipr<exact_fmac>(vector, {matrix[0][row], matrix[1][row], matrix[2][row], matrix[3][row]});
    }
    vector = sums;
}

}  // namespace

const ProductSums fused_sums = {fused_fmac, fipr<fused_fmac>, fused_ftrv};
const ProductSums exact_sums = {exact_fmac, fipr<exact_fmac>, exact_ftrv};

const bool use_fma = __builtin_cpu_supports("fma") && !env_flag("IVRA_SH4_NO_FMA");

}  // namespace ivra::sh4
