// The log file, and the filter that prints a repeated line only once.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

namespace ivra {

// From here on, everything that is printed also goes to the file. Prints an error line and returns false if
// the file cannot be written.
bool log_start(const std::string& path);

// Prints the text unless it was printed before. Each format can print at most eight different texts. Chips
// use this to report odd accesses.
[[gnu::format(printf, 2, 3)]] int log_once_printf(std::FILE* stream, const char* format, ...);

// Call this instead of log_once_printf() if you print the text yourself. Returns true if you should print it,
// and then counts it as printed. Formats are compared by address, so pass a string literal.
bool log_once_check(const char* format, std::string_view text);

// Call this before you print the same text again, and skip the text if this returns false.
// log_once_take_left_out() counts the skipped texts.
bool log_shows_repeats();

// Forgets which texts were printed. If `tell_all` is true, every text is printed from now on, however often
// it repeats.
void log_once_reset(bool tell_all);
bool log_is_verbose();

// Returns how many lines have been left out since the last call.
uint32_t log_once_take_left_out();

}  // namespace ivra
