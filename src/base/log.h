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

// Prints a text once, and at most eight different texts of one format. Chips report odd accesses with it.
[[gnu::format(printf, 2, 3)]] int log_once_printf(std::FILE* stream, const char* format, ...);

// Like log_once_printf(), for callers that print the text themselves if this returns true. Formats are told
// apart by their addresses.
bool log_once_check(const char* format, std::string_view text);

// Returns whether a text that was already printed may be printed again. If not, this counts the text as left
// out, so the caller does not have to format it.
bool log_shows_repeats();

// Forgets what was printed. With `tell_all`, no text is left out from now on.
void log_once_reset(bool tell_all);
bool log_is_verbose();

// How many lines were left out since the last call.
uint32_t log_once_take_left_out();

}  // namespace ivra
