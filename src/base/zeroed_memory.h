// Vectors of numbers that start as zeros. The operating system provides zeroed memory when it is first used,
// so unused parts of a large vector cost nothing.
#pragma once

#include <cstddef>
#include <cstdlib>
#include <new>
#include <vector>

namespace ivra {

template <class Number>
struct ZeroedMemory {
    using value_type = Number;

    Number* allocate(size_t count) {
        if (void* const memory = std::calloc(count, sizeof(Number))) return static_cast<Number*>(memory);
        throw std::bad_alloc();
    }
    void deallocate(Number* memory, size_t) { std::free(memory); }
    void construct(Number*) {}
    bool operator==(const ZeroedMemory&) const = default;
};

template <class Number>
using ZeroedVector = std::vector<Number, ZeroedMemory<Number>>;

}  // namespace ivra
