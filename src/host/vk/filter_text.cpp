/*
 * Turns old OpenGL shader source into GLSL for Vulkan by scanning the text, without parsing it.
 * with_new_words() walks once through the source and builds a new copy: lines that start with #
 * and declarations of uniforms go to their own rewriting functions, and other words are looked up
 * one at a time. It also remembers these words, because the declarations that replace built-in
 * variables depend on the whole shader and can be put in only at the end. with_new_version() is
 * independent of this walk and deals with the version number.
 */
#include "host/vk/filter_text.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <set>
#include <string_view>
#include <vector>

namespace ivra::vk {

namespace {

constexpr int oldest_version = 140;
constexpr std::string_view version_word = "#version";
constexpr std::string_view colour = "ivra_colour", colours = "ivra_colours", place = "ivra_place";
constexpr std::string_view derivatives[] = {"dFdy", "dFdyFine", "dFdyCoarse"};

bool is_of_word(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_';
}

size_t word_end(std::string_view text, size_t at) {
    while (at < text.size() && is_of_word(text[at])) ++at;
    return at;
}

std::string new_word(std::string_view word, bool is_vertex) {
    if (word == "attribute") return "in";
    if (word == "varying") return is_vertex ? "out" : "in";
    if (word == "texture2D") return "texture";
    if (word == "texture2DProj") return "textureProj";
    if (word == "texture2DLod") return "textureLod";
    if (word == "gl_FragColor") return std::string(colour);
    if (word == "gl_FragData") return std::string(colours);
    if (word == "gl_FragCoord") return std::string(place);
    if (std::ranges::count(derivatives, word)) return "ivra_" + std::string(word);
    return std::string(word);
}

// Splits a list at the commas outside brackets.
std::vector<std::string_view> split(std::string_view list) {
    std::vector<std::string_view> parts;
    size_t start = 0;
    // Commas inside brackets belong to a value: " a, b = vec2(1.0, 2.0)" gives " a" and " b =
    // vec2(1.0, 2.0)".
    int depth = 0;
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i] == '(' || list[i] == '[' || list[i] == '{') ++depth;
        if (list[i] == ')' || list[i] == ']' || list[i] == '}') --depth;
        if (list[i] != ',' || depth != 0) continue;
        parts.push_back(list.substr(start, i - start));
        start = i + 1;
    }
    parts.push_back(list.substr(start));
    return parts;
}

// Declares a uniform for Vulkan, as in the example in filter_text.h. `declaration` is the text after the
// type: "glow" or "glow = 0.5".
std::string declare(const std::string& type, std::string_view declaration) {
    const size_t start = std::min(declaration.find_first_not_of(" \t\n"), declaration.size());
    const std::string name(declaration.substr(start, word_end(declaration, start) - start));
    const size_t equals = declaration.find('=');
    if (equals == declaration.npos) return "uniform " + type + std::string(declaration) + "; ";
    // Ivra never sets uniforms that are arrays, so a plain variable can replace such a uniform.
    if (declaration.find('[') < equals) return type + std::string(declaration) + "; ";
    const std::string set = filter_set_prefix + name, has = filter_has_prefix + name;
    // The rest of the shader keeps using the old name, which is now a global variable that picks
    // one of the two values.
    return "uniform " + type + " " + set + "; uniform int " + has + "; " + type + " " + name + " = " + has +
           " != 0 ? " + set + " : (" + std::string(declaration.substr(equals + 1)) + "); ";
}

// Rewrites a declaration of uniforms. `declaration` is the text between "uniform" and the semicolon.
std::string uniforms(std::string_view declaration) {
    // A uniform without an initial value stays as it is. For a block, the text ends at the first
    // semicolon inside the braces, and the rest of the block then passes through with_new_words()
    // as ordinary words.
    if (declaration.find('=') == declaration.npos || declaration.find('{') < declaration.find('='))
        return "uniform" + std::string(declaration) + ";";
    std::string type;
    size_t at = 0;
    // Skips precision words until it finds the type, so " mediump float a, b = 1.0" gives the type
    // float and the list " a, b = 1.0". Each name then gets its own declaration, since b needs two
    // extra uniforms and a does not.
    for (bool is_precision = true; is_precision;) {
        at = std::min(declaration.find_first_not_of(" \t\n", at), declaration.size());
        const size_t end = word_end(declaration, at);
        const std::string_view word = declaration.substr(at, end - at);
        is_precision = word == "lowp" || word == "mediump" || word == "highp";
        if (!is_precision) type = word;
        at = end;
    }
    std::string text;
    for (const std::string_view part : split(declaration.substr(at))) text += declare(type, part);
    return text;
}

// Changes a #version line from GLSL ES to a desktop version with the same features, since Vulkan does not
// support GLSL ES before version 310.
std::string directive(std::string_view line) {
    if (!line.starts_with(version_word) || line.find(" es") == line.npos) return std::string(line);
    // Version 300 es becomes 330, and other ES versions become 450. The line break is added here
    // because the old line is dropped together with its own.
    return std::string(version_word) + (line.find("300") == line.npos ? " 450\n" : " 330\n");
}

// Declares the outputs, variables and functions that new_word() uses in a fragment shader, such as
// `ivra_place`. `seen` contains the original shader's words.
std::string declarations(const std::set<std::string_view>& seen) {
    const std::string rows = filter_window_rows;
    std::string needs_rows;
    // With 600 rows, y = 0.5 becomes 599.5. In a picture the rows are 0, so abs() turns -0.5 back
    // into 0.5 and nothing is flipped.
    if (seen.contains("gl_FragCoord"))
        needs_rows += "vec4 " + std::string(place) + " = vec4(gl_FragCoord.x, abs(" + rows +
                      " - gl_FragCoord.y), gl_FragCoord.zw); ";
    // GLSL functions can be overloaded, so each derivative gets one function for each type it
    // accepts. When the rows are flipped, y grows the other way and the sign must change.
    for (const std::string_view word : derivatives)
        for (const char* const type : {"float", "vec2", "vec3", "vec4"})
            if (const std::string name(word); seen.contains(word))
                needs_rows += std::string(type) + " ivra_" + name + "(" + type + " value) { return (" + rows +
                              " > 0.0 ? -1.0 : 1.0) * " + name + "(value); } ";
    std::string text;
    // This text has no line breaks, so the lines after it keep their numbers in the compiler's
    // messages.
    if (seen.contains("gl_FragColor")) text += "out vec4 " + std::string(colour) + "; ";
    if (seen.contains("gl_FragData")) text += "out vec4 " + std::string(colours) + "[4]; ";
    if (!needs_rows.empty()) text += "uniform float " + rows + "; " + needs_rows;
    return text;
}

}  // namespace

std::string with_new_version(std::string text) {
    const std::string wanted = std::string(version_word) + " " + std::to_string(oldest_version);
    const size_t start = text.find(version_word);
    if (start == text.npos) return wanted + text;
    const size_t number = std::min(text.find_first_not_of(" \t", start + version_word.size()), text.size());
    int version = 0;
    const auto [end, error] = std::from_chars(text.data() + number, text.data() + text.size(), version);
    // Text without a readable number stays unchanged, and so does 300 es, which is not below 140.
    if (error != std::errc() || version >= oldest_version) return text;
    return text.replace(start, static_cast<size_t>(end - text.data()) - start, wanted);
}

std::string with_new_words(const std::string& text, bool is_vertex) {
    std::string made;
    // The place for the new declarations, as an index into made. GLSL wants #version first and
    // #extension before other code, so they cannot go at the very start.
    size_t after_directives = 0;
    // These views point into text and not into made, whose buffer moves as it grows.
    std::set<std::string_view> seen;
    bool is_line_start = true, is_beginning = true;
    for (size_t at = 0; at < text.size();) {
        if (is_line_start && text[at] == '#') {
            const size_t end = std::min(text.find('\n', at), text.size() - 1) + 1;
            made += directive(std::string_view(text).substr(at, end - at));
            if (is_beginning) after_directives = made.size();
            at = end;
            continue;
        }
        is_line_start = text[at] == '\n' || (is_line_start && text[at] == ' ');
        is_beginning = is_beginning && is_line_start;
        if (!is_of_word(text[at])) {
            made += text[at++];
            continue;
        }
        const size_t end = word_end(text, at);
        const std::string_view word(&text[at], end - at);
        if (word == "uniform") {
            // The whole declaration is consumed here, so its words are neither replaced nor
            // recorded in seen.
            const size_t semicolon = std::min(text.find(';', end), text.size());
            made += uniforms(std::string_view(text).substr(end, semicolon - end));
            at = std::min(semicolon + 1, text.size());
            continue;
        }
        seen.insert(word);
        made += new_word(word, is_vertex);
        at = end;
    }
    return made.insert(after_directives, is_vertex ? "" : declarations(seen));
}

}  // namespace ivra::vk
