/*
 * Trims, splits, converts and formats short texts. trim_blanks() and split_list() return views
 * into the caller's text, which must outlive them, while the other functions return new strings.
 */
#include "base/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace ivra {

std::string_view trim_blanks(std::string_view text) {
    constexpr std::string_view blanks = "\t\r ";
    const size_t first = text.find_first_not_of(blanks);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

std::vector<std::string_view> split_list(std::string_view text) {
    std::vector<std::string_view> pieces;
    // Stops when only blanks remain, so "a,," gives "a" and "", but nothing after the last comma.
    while (!trim_blanks(text).empty()) {
        // Without another comma, the piece reaches to the end, and the limit below keeps
        // remove_prefix() inside the text.
        const size_t comma = std::min(text.find(','), text.size());
        pieces.push_back(trim_blanks(text.substr(0, comma)));
        text.remove_prefix(std::min(comma + 1, text.size()));
    }
    return pieces;
}

std::string lower_ascii(std::string_view text) {
    std::string lowered(text);
    for (char& c : lowered) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    return lowered;
}

std::string upper_ascii(std::string_view text) {
    std::string raised(text);
    for (char& c : raised) {
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    }
    return raised;
}

std::string format_text(const char* format, ...) {
    std::va_list arguments, again;
    va_start(arguments, format);
    // The first vsnprintf only measures the length but uses up its arguments, so the second needs
    // a copy.
    va_copy(again, arguments);
    std::string text(static_cast<size_t>(std::vsnprintf(nullptr, 0, format, arguments)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    va_end(arguments);
    return text;
}

std::string with_number(const std::string& name, int64_t number) {
    return number == 1 ? name : name + " (" + std::to_string(number) + ")";
}

std::string hex(uint32_t value, int digits) {
    return format_text("0x%0*x", digits, value);
}

}  // namespace ivra
