// Sums of products for the FPU. A multiplication and the addition after it are only rounded once, as in an
// FMA instruction. For computers without FMA, there are slower functions with the same results.
#pragma once

#include <array>

namespace ivra::sh4 {

using Vector = std::array<float, 4>;
using Matrix = std::array<Vector, 4>;  // four columns

inline constexpr unsigned order_of_products[] = {1, 0, 2, 3};  // the order in which a sum adds its products

struct ProductSums {
    float (*fmac)(float a, float b, float c);  // a * b + c
    float (*fipr)(const Vector& x, const Vector& y);
    void (*ftrv)(Vector& vector, const Matrix& matrix);
};
extern const ProductSums fused_sums;  // only for a host with FMA
extern const ProductSums exact_sums;

extern const bool use_fma;  // true if the host has FMA and IVRA_SH4_NO_FMA is not on
inline const ProductSums& product_sums() {
    return use_fma ? fused_sums : exact_sums;
}

}  // namespace ivra::sh4
