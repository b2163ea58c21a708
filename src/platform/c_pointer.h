// Owning pointers to objects from C libraries. Each type names the function that frees its objects:
// CPointer<udev, udev_unref>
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
