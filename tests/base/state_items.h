// The position and size of each item's bytes in a saved state.
#pragma once

#include <utility>
#include <vector>

#include "base/bytes.h"

namespace ivra {

inline std::vector<std::pair<size_t, size_t>> state_items(const std::vector<uint8_t>& state) {
    std::vector<std::pair<size_t, size_t>> found;
    for (size_t at = 32; at < state.size();) {
        const size_t size = load_le<uint32_t>(&state[at]);
        found.emplace_back(at + 4, size);
        at += 4 + size;
    }
    return found;
}

}  // namespace ivra
