// Saves, loads and compares the state of emulated parts. A part needs only one function for this:
//
//     template <class Visitor> void visit_state(Visitor& v) {
//         v(counter_, pins_, fifo_);              // numbers, bools, arrays and smaller parts
//         v.index(head_, fifo_.size());           // a number from 0 to fifo_.size() - 1
//         v.range(mode_, Mode::Off, Mode::Fast);  // an enumeration or number with its limits
//         v.list(queue_, 64);                     // a vector with up to 64 elements
//         v.rest(frames_, 64);                    // a vector that fills the rest of the state
//         v.memory(ram_);                         // a vector or span of numbers whose size never changes
//         v.gap(3);                               // three unused bytes, free for new fields
//         if (v.keeps()) decode_program();        // only when loading, after the fields above
//     }
//
// All values are checked before any value is loaded, so an invalid state leaves the part unchanged. Always
// visit the same fields. For example, `if (is_on_) v(volume_);` would be a mistake, because `is_on_` still
// has its old value during the check.
//
// state_file.h shows how to save a whole machine.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <ranges>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace ivra {

namespace state_detail {

template <class T>
concept Number = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <class T, class Visitor>
concept Part = requires(T& part, Visitor& v) {
    part.visit_state(v);
};

template <class T>
inline constexpr bool is_vector = false;
template <class T>
inline constexpr bool is_vector<std::vector<T>> = true;

// Lists of numbers are copied as a block of bytes. Bools are read one by one, because a damaged file may hold
// bytes other than 0 and 1.
template <class T>
concept Memory = std::ranges::contiguous_range<T> && std::is_arithmetic_v<std::ranges::range_value_t<T>> &&
    !std::is_same_v<std::ranges::range_value_t<T>, bool>;

template <Number T>
T number_from(const uint8_t* bytes) {
    if constexpr (std::is_same_v<T, bool>) {
        return *bytes != 0;
    } else {
        T value;
        std::memcpy(&value, bytes, sizeof value);
        return value;
    }
}

// The base of StateWriter and StateReader: splits each field into numbers and lists of numbers.
template <class Self>
class Visitor {
public:
    template <class... Fields>
    void operator()(Fields&... fields) {
        (field(fields), ...);
    }

private:
    template <class T>
    void field(T& value) {
        static_assert(!std::is_enum_v<T>, "a file may hold any number: use v.range(value, First, Last)");
        static_assert(!is_vector<T>, "use v.list(values, most), or v.memory(values) for a fixed size");
        if constexpr (std::is_arithmetic_v<T>) {
            self().number(value);
        } else if constexpr (Part<T, Self>) {
            value.visit_state(self());
        } else if constexpr (Memory<T>) {
            self().memory(value);
        } else {
            for (auto& element : value) field(element);
        }
    }
    Self& self() { return static_cast<Self&>(*this); }
};

}  // namespace state_detail

class StateWriter : public state_detail::Visitor<StateWriter> {
public:
    std::vector<uint8_t> bytes;

    bool keeps() const { return false; }

    template <state_detail::Number T>
    void number(T& value) {
        const size_t at = bytes.size();
        bytes.resize(at + sizeof value);
        std::memcpy(&bytes[at], &value, sizeof value);
    }
    template <state_detail::Memory T>
    void memory(T&& numbers) {
        const auto from = writable_bytes_of(numbers);
        bytes.insert(bytes.end(), from.begin(), from.end());
    }
    template <class T>
    void index(T& value, size_t) {
        number(value);
    }
    template <class T, class U, class V>
    void range(T& value, U, V) {
        number(value);
    }
    template <class T>
    void list(std::vector<T>& values, size_t most) {
        auto count = static_cast<uint32_t>(values.size());
        number(count);
        rest(values, most);
    }
    template <class T>
    void rest(std::vector<T>& values, size_t) {
        for (T& value : values) (*this)(value);
    }
    void gap(size_t count) { bytes.resize(bytes.size() + count); }
};

// Reads values from a state. Without `keep`, it only checks them. With `keep`, it also stores them in the
// machine. The whole state is checked before any value is stored.
class StateReader : public state_detail::Visitor<StateReader> {
public:
    explicit StateReader(std::span<const uint8_t> bytes, bool keep) : rest_(bytes), keep_(keep) {}

    bool keeps() const { return keep_; }
    bool is_valid() const { return is_valid_; }                 // false if a value was invalid
    bool fits() const { return !too_short_ && rest_.empty(); }  // the state has the right length

    template <state_detail::Number T>
    void number(T& value) {
        const T read = take<T>();
        if (keep_) value = read;
    }
    template <state_detail::Memory T>
    void memory(T&& numbers) {
        const auto to = writable_bytes_of(numbers);
        const uint8_t* from = rest_.data();
        if (skip(to.size()) && keep_ && !to.empty()) std::memcpy(to.data(), from, to.size());
    }
    template <class T>
    void index(T& value, size_t size) {
        const T read = take<T>();
        if constexpr (std::is_signed_v<T>) is_valid_ &= read >= 0;
        is_valid_ &= static_cast<size_t>(read) < size;
        if (keep_) value = read;
    }
    template <class T, class U, class V>
    void range(T& value, U low, V high) {
        const T read = take<T>();
        is_valid_ &= read >= static_cast<T>(low) && read <= static_cast<T>(high);
        if (keep_) value = read;
    }
    template <class T>
    void list(std::vector<T>& values, size_t most) {
        const auto count = take<uint32_t>();
        is_valid_ &= count <= most;
        if (keep_) values.clear();
        for (size_t i = 0; i < count && i < most && !too_short_; ++i) element(values);
    }
    template <class T>
    void rest(std::vector<T>& values, size_t most) {
        if (keep_) values.clear();
        for (size_t i = 0; i < most && !rest_.empty(); ++i) element(values);
    }
    void gap(size_t count) { skip(count); }

private:
    template <class T>
    void element(std::vector<T>& values) {
        T value{};
        (*this)(value);
        if (keep_) values.push_back(std::move(value));
    }
    template <class T>
    T take() {
        const uint8_t* from = rest_.data();
        return skip(sizeof(T)) ? state_detail::number_from<T>(from) : T{};
    }
    bool skip(size_t count) {
        too_short_ |= count > rest_.size();
        rest_ = too_short_ ? std::span<const uint8_t>() : rest_.subspan(count);
        return !too_short_;
    }

    std::span<const uint8_t> rest_;
    bool keep_;
    bool is_valid_ = true;
    bool too_short_ = false;
};

template <class T>
std::vector<uint8_t> state_of(T& part) {
    StateWriter writer;
    writer(part);
    return std::move(writer.bytes);
}

template <class T>
StateReader check_state(T& part, std::span<const uint8_t> bytes) {
    StateReader check(bytes, false);
    check(part);
    return check;
}

// Loads a state into the part. If the state is incomplete or invalid, returns false and leaves the part
// unchanged.
template <class T>
[[nodiscard]] bool restore_state(T& part, std::span<const uint8_t> bytes) {
    const StateReader check = check_state(part, bytes);
    if (!check.fits() || !check.is_valid()) return false;
    StateReader(bytes, true)(part);
    return true;
}

// Loads `bytes` into the part, calls the function, and restores the part. Returns the function's result.
// `bytes` must be a valid state.
template <class T, class Function>
auto with_state(T& part, std::span<const uint8_t> bytes, Function function) {
    const std::vector<uint8_t> own = state_of(part);
    StateReader(bytes, true)(part);
    const auto answer = function();
    StateReader(own, true)(part);
    return answer;
}

}  // namespace ivra
