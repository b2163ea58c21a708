// The options that Ivra is started with.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "options/run_options.h"

namespace ivra {

struct CommandLine {
    enum class Outcome { Parsed, Help, Bad, Version };
    Outcome outcome = Outcome::Parsed;
    RunOptions options;
};

// `arguments` begins with the program's own path, as in main(). Prints an error line if an argument is
// invalid.
CommandLine parse_command_line(std::span<char* const> arguments);

std::string usage_text(std::string_view program);

}  // namespace ivra
