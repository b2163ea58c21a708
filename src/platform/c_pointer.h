// Owning pointers to objects of C libraries, which free them with functions of their own.
#pragma once

#include <memory>

namespace ivra {

template <auto release>
struct Release {
    template <class T>
    void operator()(T* object) const {
        release(object);
    }
};

template <class T, auto release>
using CPointer = std::unique_ptr<T, Release<release>>;

}  // namespace ivra
