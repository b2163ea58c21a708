// Helpers for text in settings and lists. Blanks are spaces, tabs and carriage returns.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

std::string_view trim_blanks(std::string_view text);

// Splits a list at its commas, and trims the items. For example, "a, , b," has the items "a", "" and "b".
std::vector<std::string_view> split_list(std::string_view text);

// Change only the letters A to Z, so that the result does not depend on the system's language.
std::string lower_ascii(std::string_view text);
std::string upper_ascii(std::string_view text);

// The text that printf would print.
[[gnu::format(printf, 1, 2)]] std::string format_text(const char* format, ...);

// Tells things with the same name apart. Number 1 stays "Pad", and number 2 becomes "Pad (2)".
std::string with_number(const std::string& name, int64_t number);

// For example, hex(0x1F, 4) is "0x001f".
std::string hex(uint32_t value, int digits = 1);

}  // namespace ivra
