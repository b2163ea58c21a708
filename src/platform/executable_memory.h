// Memory for translated code.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

namespace ivra {

// Memory that is writable and executable at the same time. If possible, it is within 2 GiB of the program's
// own code, so that direct calls work between the two. data() is null if the system does not allow such
// memory. The caller then works without translated code.
class ExecutableMemory {
public:
    ExecutableMemory() = default;
    explicit ExecutableMemory(size_t bytes);
    ~ExecutableMemory();
    ExecutableMemory(ExecutableMemory&& other) noexcept { swap(other); }
    ExecutableMemory& operator=(ExecutableMemory other) noexcept {
        swap(other);
        return *this;
    }

    uint8_t* data() const { return data_; }
    size_t size() const { return size_; }  // 0 if data() is null

private:
    void swap(ExecutableMemory& other) noexcept {
        std::swap(data_, other.data_);
        std::swap(size_, other.size_);
    }

    uint8_t* data_ = nullptr;
    size_t size_ = 0;
};

}  // namespace ivra
