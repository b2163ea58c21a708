// File descriptors, for the few places that work below the C++ library's streams.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace ivra {

constexpr int standard_output = 1;
constexpr int standard_error = 2;

// Owns a descriptor, or none. Child processes do not inherit it.
class Descriptor {
public:
    Descriptor() = default;
    // Takes over one that was just made. In a program started without a terminal that may be 0 to 2, which
    // others print to, so it moves up.
    explicit Descriptor(int number);
    Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~Descriptor();

    static Descriptor create_file(const std::string& path);  // emptied, and open to its owner alone
    static Descriptor duplicate(int number);

    explicit operator bool() const { return number_ >= 0; }
    int number() const { return number_; }

    // Waits for some bytes; nothing at the end and after an error.
    std::string_view read(char* buffer, size_t size) const;
    // False when not all of the bytes could be written.
    bool write(std::string_view bytes) const;

    // From here on the other number means what this descriptor does: nothing, when this is none.
    bool duplicate_onto(int other) const;

private:
    int number_ = -1;
};

struct Pipe {
    Descriptor read_end;
    Descriptor write_end;
};
Pipe make_pipe();  // both ends are none when the system refuses

}  // namespace ivra
