// File descriptors, for the few places that can't use C++ streams.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace ivra {

constexpr int standard_output = 1;
constexpr int standard_error = 2;

// Owns a descriptor, or is empty. Child processes do not inherit it.
class Descriptor {
public:
    Descriptor() = default;
    // Takes ownership of a newly opened descriptor. If the program was started without a terminal, `number`
    // may be 0, 1 or 2. Other code prints to those numbers, so the descriptor then gets a higher number.
    explicit Descriptor(int number);
    Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~Descriptor();

    // Creates a file that only its owner may read, or empties an existing file.
    static Descriptor create_file(const std::string& path);
    static Descriptor duplicate(int number);

    explicit operator bool() const { return number_ >= 0; }
    int number() const { return number_; }

    // Reads at least one byte, waiting if necessary. Empty at the end of the file and after an error.
    std::string_view read(char* buffer, size_t size) const;
    // False if not all of the bytes could be written.
    bool write(std::string_view bytes) const;

    // Makes `other` a duplicate of this descriptor, or closes `other` if this descriptor is empty. False on
    // failure.
    bool duplicate_onto(int other) const;

private:
    int number_ = -1;
};

struct Pipe {
    Descriptor read_end;
    Descriptor write_end;
};
Pipe make_pipe();  // both ends are empty if the system refuses

}  // namespace ivra
