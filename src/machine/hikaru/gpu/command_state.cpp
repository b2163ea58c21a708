/*
 * Combines the two matrices into the modelview that meshes use. Points are row vectors, so
 * matrix_b applies first, then matrix_a.
 */
#include "machine/hikaru/gpu/command_state.h"

namespace ivra::hikaru {

Modelview CommandState::modelview() const {
    if (!use_product) return matrix_a;
    const auto& a = matrix_a.rows;
    const auto& b = matrix_b.rows;
    Modelview product;
    for (unsigned row = 0; row < 4; ++row) {
        for (unsigned axis = 0; axis < 3; ++axis) {
            float& sum = product.rows[row][axis];
            sum = b[row][0] * a[0][axis] + b[row][1] * a[1][axis] + b[row][2] * a[2][axis];
            // Only the origin is moved by matrix_a's origin; the axes are just rotated.
            if (row == 3) sum += a[3][axis];
        }
    }
    product.rows[3][3] = 1;
    return product;
}

}  // namespace ivra::hikaru
