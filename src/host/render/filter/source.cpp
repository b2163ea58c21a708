#include "host/render/filter/source.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace ivra {

namespace {

// The number as GLSL spells it, whatever the player's language.
std::string glsl_float(float value) {
    std::array<char, 32> digits;
    const auto end = std::to_chars(digits.data(), digits.data() + digits.size(), value);
    std::string text(digits.data(), end.ptr);
    if (text.find_first_of(".e") == text.npos) text += ".0";
    return text;
}

void blank(std::string& text, size_t from, size_t to) {
    std::fill(text.begin() + static_cast<ptrdiff_t>(from), text.begin() + static_cast<ptrdiff_t>(to), ' ');
}

void blank_lines_from(std::string& text, std::string_view beginning) {
    for (size_t at = 0; (at = text.find(beginning, at)) != text.npos;)
        blank(text, at, std::min(text.find('\n', at), text.size()));
}

// Removes a line such as "#version 330 core" from the text, and returns it.
std::string take_version(std::string& text) {
    const size_t start = text.find("#version");
    if (start == text.npos) return {};
    const size_t end = std::min(text.find_first_of("\r\n", start), text.size());
    std::string version = text.substr(start, end - start);
    blank(text, start, end);
    return version;
}

// Returns the number to write after "#line", so that error messages count the lines of the player's shader
// from 1. The number is 1 from GLSL 3.30 on and in GLSL ES 3, and 0 in older versions.
std::string before_first_line(std::string_view version) {
    constexpr int oldest = 110, changed = 330;
    int number = oldest;
    const size_t digits = std::min(version.find_first_of("123456789"), version.size());
    std::from_chars(version.data() + digits, version.data() + version.size(), number);
    return number < changed && version.find("es") == version.npos ? "0" : "1";
}

// Turns "layout(location = 1) in" into "in", because Ivra itself chooses the locations of vertex attributes.
void free_inputs(std::string& text) {
    constexpr std::string_view word = "layout", spaces = " \t\r\n";
    for (size_t at = 0; (at = text.find(word, at)) != text.npos; at += word.size()) {
        const size_t end = text.find(')', at);
        const size_t next = end == text.npos ? end : text.find_first_not_of(spaces, end + 1);
        if (next == text.npos) return;
        const std::string_view what =
            std::string_view(text).substr(next, text.find_first_of(spaces, next) - next);
        if (what == "in" || what == "attribute" || what == "COMPAT_ATTRIBUTE") blank(text, at, end + 1);
    }
}

}  // namespace

std::string filter_inline_parameters(std::string source, const std::vector<FilterParameter>& parameters) {
    for (const FilterParameter& parameter : parameters) {
        const std::string uniform = "uniform float " + parameter.name + ";";
        const std::string constant =
            "const float " + parameter.name + " = " + glsl_float(parameter.value) + ";";
        for (size_t at = 0; (at = source.find(uniform, at)) != source.npos; at += constant.size())
            source.replace(at, uniform.size(), constant);
    }
    return source;
}

std::string filter_prepare_source(std::string source, std::string_view stage) {
    blank_lines_from(source, "#pragma parameter");
    blank_lines_from(source, "#define texture");  // would hide GLSL's own function texture()
    if (stage == "VERTEX") free_inputs(source);
    std::string text = take_version(source);
    const std::string first_line = before_first_line(text);
    text += "\n\n#extension GL_ARB_shading_language_420pack : enable\n#define ";
    text += stage;
    text += "\n#define PARAMETER_UNIFORM\n\n#line " + first_line + "\n";
    return text + source;
}

std::string filter_first_error(const std::string& log) {
    const size_t error = std::min(log.find("error"), log.find("ERROR"));
    size_t start = error == log.npos ? 0 : log.rfind('\n', error) + 1;
    constexpr std::string_view heading = "ERROR: ";
    if (log.compare(start, heading.size(), heading) == 0) start += heading.size();
    size_t end = std::min(log.find('\n', start), log.size());
    std::string told = log.substr(start, end - start);
    // Some compilers describe the error only on the next line.
    for (; told.ends_with(':') && end < log.size(); end = std::min(log.find('\n', end + 1), log.size())) {
        const size_t next = std::min(log.find_first_not_of(" \t\n", end), log.size());
        told += " " + log.substr(next, std::min(log.find('\n', next), log.size()) - next);
    }
    told.resize(told.find_last_not_of(' ') + 1);
    return told;
}

}  // namespace ivra
