// Vectors for the tests' plain renderers: positions, directions and colours.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace ivra::plain {

// Products work component by component, so multiplying two colours tints one with the other.
struct Vec {
    double x = 0, y = 0, z = 0, w = 0;

    Vec operator+(const Vec& v) const { return {x + v.x, y + v.y, z + v.z, w + v.w}; }
    Vec operator-(const Vec& v) const { return {x - v.x, y - v.y, z - v.z, w - v.w}; }
    Vec operator*(const Vec& v) const { return {x * v.x, y * v.y, z * v.z, w * v.w}; }
    Vec operator*(double factor) const { return {x * factor, y * factor, z * factor, w * factor}; }
};

// Leaves out w, so a fourth component never affects lengths or angles.
inline double dot(const Vec& a, const Vec& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vec cross(const Vec& a, const Vec& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// The length must not be zero, or the result is not a number. w is scaled along although it
// doesn't count towards the length.
inline Vec normalized(const Vec& v) {
    return v * (1 / std::sqrt(dot(v, v)));
}
// `share` is not limited: 0 gives `a`, 1 gives `b`, and values beyond extrapolate.
inline Vec mix(const Vec& a, const Vec& b, double share) {
    return a + (b - a) * share;
}
inline Vec mix(const Vec& a, const Vec& b, const Vec& share) {
    return a + (b - a) * share;
}
inline double clamp01(double value) {
    return std::clamp(value, 0.0, 1.0);
}
inline Vec clamp01(const Vec& v) {
    return {clamp01(v.x), clamp01(v.y), clamp01(v.z), clamp01(v.w)};
}

// `unit` is the number that becomes 1: with 255, a part of 51 becomes 0.2. w stays 0.
template <class Number>
Vec vec(const std::array<Number, 3>& parts, double unit = 1) {
    return Vec{static_cast<double>(parts[0]), static_cast<double>(parts[1]), static_cast<double>(parts[2])} *
           (1 / unit);
}

// Red, green, blue and alpha, with 8 bits each.
using Pixel = std::array<uint8_t, 4>;

// Clamping comes first because converting an out-of-range double to uint8_t is undefined. Adding
// 0.5 rounds to the nearest step: 0.5 becomes 127.5 and then 128.
inline Pixel pixel_of(const Vec& colour) {
    const auto part = [](double value) { return static_cast<uint8_t>(clamp01(value) * 255 + 0.5); };
    return {part(colour.x), part(colour.y), part(colour.z), part(colour.w)};
}
inline Vec colour_of(const Pixel& pixel) {
    return Vec{double(pixel[0]), double(pixel[1]), double(pixel[2]), double(pixel[3])} * (1 / 255.0);
}

}  // namespace ivra::plain
