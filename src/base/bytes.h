// Helpers for numbers in emulated memory: byte order, bits and signs.
#pragma once

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

namespace ivra {

static_assert(std::endian::native == std::endian::little);

template <std::integral T>
constexpr T swap_bytes(T value) {
    if constexpr (sizeof(T) == 1) return value;
    if constexpr (sizeof(T) == 2) return static_cast<T>(__builtin_bswap16(static_cast<uint16_t>(value)));
    if constexpr (sizeof(T) == 4) return static_cast<T>(__builtin_bswap32(static_cast<uint32_t>(value)));
    if constexpr (sizeof(T) == 8) return static_cast<T>(__builtin_bswap64(static_cast<uint64_t>(value)));
}

// Load and store little-endian and big-endian numbers at any alignment.
template <class T>
T load_le(const void* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
template <class T>
void store_le(void* to, std::type_identity_t<T> value) {
    std::memcpy(to, &value, sizeof value);
}
template <class T>
T load_be(const void* from) {
    return swap_bytes(load_le<T>(from));
}
template <class T>
void store_be(void* to, std::type_identity_t<T> value) {
    store_le<T>(to, swap_bytes(value));
}

// Loads an unsigned little-endian number of 1 to 8 bytes.
inline uint64_t load_le_value(const void* from, unsigned bytes) {
    uint64_t value = 0;
    std::memcpy(&value, from, bytes);
    return value;
}

// The bytes of a list of numbers or records.
template <class Records>
std::span<const uint8_t> bytes_of(const Records& records) {
    const std::span bytes = std::as_bytes(std::span(records));
    return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

template <class Records>
std::span<uint8_t> writable_bytes_of(Records&& records) {
    const std::span bytes = std::as_writable_bytes(std::span(records));
    return {reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()};
}

// Bits `low` to `low + count - 1` of a word.
template <std::unsigned_integral T>
constexpr T bits(T value, unsigned low, unsigned count) {
    return static_cast<T>((value >> low) & ((T{1} << count) - 1));
}
template <std::unsigned_integral T>
constexpr bool bit(T value, unsigned number) {
    return (value >> number) & 1;
}

// The lowest `width` bits as a signed number.
constexpr int32_t sign_extend(uint32_t value, unsigned width) {
    return static_cast<int32_t>(value << (32 - width)) >> (32 - width);
}

// Clamps a number to 16 bits. For example, this clips samples that are too loud.
template <class Number>
constexpr int16_t limit_16(Number value) {
    return static_cast<int16_t>(std::clamp<Number>(value, -32768, 32767));
}

}  // namespace ivra
