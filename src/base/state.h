// Saving, loading and comparing emulated parts. A part has one function for all three:
//
//     template <class Visitor> void visit_state(Visitor& v) {
//         v(counter_, pins_, fifo_);              // numbers, bools, enums, arrays, and parts of their own
//         v.index(head_, fifo_.size());           // refused when a file holds fifo_.size() or more
//         v.range(period_, 1, 4096);              // refused outside 1 to 4096
//         v.list(queue_, 64);                     // a vector of at most 64 elements
//         v.gap(3);                               // zero bytes
//     }
//
// Nothing is changed in a part whose state is refused. What a visit does must not depend on the values
// visited, but for the length of a list.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

namespace ivra {

namespace state_detail {

template <class T>
concept Number = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <class T, class Visitor>
concept Part = requires(T& part, Visitor& v) {
    part.visit_state(v);
};

// Numbers are stored as they lie in memory; a bool is a byte that is 0 or not.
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

// What the visitors share: taking a field apart until only numbers are left.
template <class Self>
class Visitor {
public:
    template <class... Fields>
    void operator()(Fields&... fields) {
        (field(fields), ...);
    }

private:
    // Numbers in a row are stored as one block; bools are not, since a file may hold any byte.
    template <class T>
    static constexpr bool plain_array =
        Number<std::remove_cvref_t<decltype(*std::begin(std::declval<T&>()))>> &&
        !std::is_same_v<std::remove_cvref_t<decltype(*std::begin(std::declval<T&>()))>, bool>;

    template <class T>
    void field(T& value) {
        if constexpr (Number<T>) {
            self().number(value);
        } else if constexpr (Part<T, Self>) {
            value.visit_state(self());
        } else if constexpr (plain_array<T>) {
            self().block(std::data(value), sizeof value);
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

    template <state_detail::Number T>
    void number(T& value) {
        const size_t at = bytes.size();
        bytes.resize(at + sizeof value);
        std::memcpy(&bytes[at], &value, sizeof value);
    }
    void block(const void* data, size_t size) {
        const auto* from = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), from, from + size);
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
    void list(std::vector<T>& values, size_t) {
        auto count = static_cast<uint32_t>(values.size());
        number(count);
        for (T& value : values) (*this)(value);
    }
    void gap(size_t count) { bytes.resize(bytes.size() + count); }
};

// Reads a state twice: first to check all of it, then to take it over.
class StateReader : public state_detail::Visitor<StateReader> {
public:
    explicit StateReader(std::span<const uint8_t> bytes, bool keep) : rest_(bytes), keep_(keep) {}

    bool good() const { return good_; }
    bool at_end() const { return rest_.empty(); }

    template <state_detail::Number T>
    void number(T& value) {
        const T read = take<T>();
        if (keep_) value = read;
    }
    void block(void* data, size_t size) {
        const uint8_t* from = rest_.data();
        if (skip(size) && keep_) std::memcpy(data, from, size);
    }
    template <class T>
    void index(T& value, size_t size) {
        const T read = take<T>();
        if constexpr (std::is_signed_v<T>) good_ &= read >= 0;
        good_ &= static_cast<size_t>(read) < size;
        if (keep_) value = read;
    }
    template <class T, class U, class V>
    void range(T& value, U low, V high) {
        const T read = take<T>();
        good_ &= read >= static_cast<T>(low) && read <= static_cast<T>(high);
        if (keep_) value = read;
    }
    template <class T>
    void list(std::vector<T>& values, size_t most) {
        const auto count = take<uint32_t>();
        good_ &= count <= most;
        if (!good_) return;
        if (keep_) values.assign(count, T{});
        T passed_over{};
        for (uint32_t i = 0; i < count && good_; ++i) (*this)(keep_ ? values[i] : passed_over);
    }
    void gap(size_t count) { skip(count); }

private:
    template <class T>
    T take() {
        const uint8_t* from = rest_.data();
        return skip(sizeof(T)) ? state_detail::number_from<T>(from) : T{};
    }
    bool skip(size_t count) {
        good_ &= count <= rest_.size();
        if (good_) rest_ = rest_.subspan(count);
        return good_;
    }

    std::span<const uint8_t> rest_;
    bool keep_;
    bool good_ = true;
};

template <class T>
std::vector<uint8_t> state_of(T& part) {
    StateWriter writer;
    writer(part);
    return std::move(writer.bytes);
}

// False, with the part as it was, when the bytes are not a whole and sound state of it.
template <class T>
[[nodiscard]] bool restore_state(T& part, std::span<const uint8_t> bytes) {
    StateReader check(bytes, false);
    check(part);
    if (!check.good() || !check.at_end()) return false;
    StateReader load(bytes, true);
    load(part);
    return true;
}

}  // namespace ivra
