// The source of a program for one of our small assemblers, line by line:
//
//     .set    tones, 0x0004           ; gives a number a name
//     next:   ar = ax0 + ay0          ; gives the address of this instruction a name
#pragma once

#include <cstdio>
#include <exception>
#include <fstream>
#include <map>
#include <regex>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/text.h"

namespace ivra {

struct AssemblerSource {
    struct Line {
        std::string label, text;  // either may be empty
    };
    std::vector<Line> lines;  // with single blanks and no comments
    std::map<std::string, std::string> names;

    explicit AssemblerSource(std::istream& source) {
        static const std::regex comment(" *;.*"), blanks("\\s+"), label("(\\w+): *"),
            set("\\.set (\\w+), (\\w+)");
        for (std::string text; std::getline(source, text);) {
            text = std::regex_replace(text, blanks, " ");
            Line line{"", std::string(trim_blanks(std::regex_replace(text, comment, "")))};
            std::smatch found;
            if (std::regex_search(line.text, found, label, std::regex_constants::match_continuous))
                line = {found[1], found.suffix()};
            if (std::regex_match(line.text, found, set)) {
                names[found[1]] = found[2];
                line.text.clear();
            }
            if (!line.label.empty() || !line.text.empty()) lines.push_back(line);
        }
    }

    std::string with_numbers(const std::string& text) const {
        static const std::regex word("\\w+");
        std::string result;
        auto rest = text.begin();
        for (std::sregex_iterator found(text.begin(), text.end(), word), end; found != end; ++found) {
            const auto name = names.find(found->str());
            result.append(rest, text.begin() + found->position());
            result += name == names.end() ? found->str() : name->second;
            rest = text.begin() + found->position() + found->length();
        }
        return result.append(rest, text.end());
    }
};

// The main function of an assembler: assemble-NAME SOURCE OUTPUT. `assemble` returns the bytes, or throws an
// exception that says what is wrong.
template <class Assemble>
int run_assembler(int count, char** arguments, Assemble assemble) try {
    if (count != 3) throw std::runtime_error("usage: " + std::string(arguments[0]) + " SOURCE OUTPUT");
    std::ifstream source(arguments[1]);
    if (!source) throw std::runtime_error(std::string(arguments[1]) + " cannot be read");
    const std::vector<uint8_t> bytes = assemble(AssemblerSource(source));
    std::ofstream output(arguments[2], std::ios::binary);
    output.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return output.flush() ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}

}  // namespace ivra
