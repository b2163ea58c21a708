/*
 * Reads and changes program variables at fixed addresses in the board's big-endian RAM. Each value
 * is checked for plausibility, because another program may keep something else there.
 * wheel_range() also compares instructions in RAM with known ones. set_wheel_range() checks
 * nothing, so call it only after wheel_range() has returned a range.
 */
#include "machine/rollext/known_program.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <initializer_list>

#include "base/bytes.h"

namespace ivra::rollext {

namespace {

// --- Addresses in the TMS320C82's memory map

constexpr uint32_t picture_width = 0x400406A8;  // a float

// Three floats that say how hard the game shakes the vehicle. jolt() calculates the force from them.
constexpr uint32_t jolt_tens = 0x400D3878, jolt_ones = 0x400D390C, jolt_share = 0x400D38A4;

constexpr uint32_t wheel_lowest = 0x400D3EDC, wheel_middle = 0x400D3EE0, wheel_highest = 0x400D3EE4;
// The wheel's range is set up if one of these words is not 0.
constexpr uint32_t wheel_is_set_up[] = {0x400D3EE0, 0x400D3EF0, 0x400D3F00, 0x400D3F10};

// Instructions that write the wheel's range. The wheel's addresses above are only valid for programs that
// contain these instructions.
struct Signature {
    uint32_t address;
    std::initializer_list<uint32_t> words;
};
const Signature wheel_program[] = {
    {0x40003134,
     {0x1032F000, 0x400D3EDC, 0x180B8072, 0x18990000, 0x180B8080, 0x18990004, 0x180B808E, 0x18990008}},
    {0x40003338, {0xB032F000, 0x400D3EDC}},
    {0x40003478, {0x1D910004, 0x15910000, 0x20EC8005, 0x213A0002, 0x41258004, 0x10ACFFFF, 0x15990000}},
};

// --- Memory

uint32_t word_at(std::span<const uint8_t> ram, uint32_t address) {
    // The mask turns an address into an offset, which requires a RAM size that is a power of two.
    // With 1 MiB, 0x400D3EDC becomes 0xD3EDC.
    return load_be<uint32_t>(&ram[address & (ram.size() - 1)]);
}
float float_at(std::span<const uint8_t> ram, uint32_t address) {
    return std::bit_cast<float>(word_at(ram, address));
}
void set_word(std::span<uint8_t> ram, uint32_t address, uint32_t value) {
    store_be<uint32_t>(&ram[address & (ram.size() - 1)], value);
}

bool has_wheel_program(std::span<const uint8_t> ram) {
    return std::ranges::all_of(wheel_program, [&](const Signature& signature) {
        // Starts one word early, because the address is advanced before each read.
        uint32_t address = signature.address - 4;
        return std::ranges::all_of(signature.words,
                                   [&](uint32_t word) { return word_at(ram, address += 4) == word; });
    });
}

}  // namespace

void set_picture_width(std::span<uint8_t> ram, uint32_t columns) {
    const float width = float_at(ram, picture_width);
    // NaN fails these comparisons, too. `columns` must itself be from 512 to 4096, or later calls
    // would no longer recognize the width and leave it unchanged.
    if (width >= 512 && width <= 4096 && width == std::floor(width))
        set_word(ram, picture_width, std::bit_cast<uint32_t>(static_cast<float>(columns)));
}

double jolt(std::span<const uint8_t> ram) {
    // For example, tens 1, ones 2 and share 0.0625 give 12 * 0.0625 * 63.5 = 47.625. If the RAM
    // holds infinity or NaN, the result is 0.
    const double sum = double{float_at(ram, jolt_tens)} * 10 + float_at(ram, jolt_ones);
    const double value = sum * float_at(ram, jolt_share) * 63.5;
    return std::isfinite(value) ? value : 0;
}

std::optional<ControlRange> wheel_range(std::span<const uint8_t> ram) {
    const auto is_set = [&](uint32_t address) { return word_at(ram, address) != 0; };
    if (!has_wheel_program(ram) || !std::ranges::any_of(wheel_is_set_up, is_set)) return {};
    const ControlRange range = {static_cast<int32_t>(word_at(ram, wheel_lowest)),
                                static_cast<int32_t>(word_at(ram, wheel_highest))};
    // The range must include 114 to 142 and stay within 0 to 255. A word with its top bit set
    // becomes negative in the cast, so it fails. The middle is compared unsigned and needs only an
    // upper limit.
    const bool is_valid = range.lowest >= 0 && range.lowest <= 114 && range.highest >= 142 &&
                          range.highest <= 0xFF && word_at(ram, wheel_middle) <= 0xFF;
    return is_valid ? std::optional(range) : std::nullopt;
}

// Leaves the middle position as the game set it.
void set_wheel_range(std::span<uint8_t> ram, const ControlRange& range) {
    set_word(ram, wheel_lowest, static_cast<uint32_t>(range.lowest));
    set_word(ram, wheel_highest, static_cast<uint32_t>(range.highest));
}

}  // namespace ivra::rollext
