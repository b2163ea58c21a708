/*
 * Turns a preset file and the shader files it names into one FilterPreset. Keys splits the preset
 * into names and values, and read_filter_preset() then reads the shaders in order and collects the
 * parameters they declare. Only after that can the preset's own values replace the declared
 * defaults. A file that cannot be read, a preset without passes or a scaled last pass makes the
 * whole preset fail, while a malformed value just falls back to a default or 0.
 */
#include "host/render/filter/preset.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <map>
#include <string_view>

#include "base/files.h"
#include "base/text.h"

namespace ivra {

namespace {

// --- Values. Malformed values are not errors. For example, a word in place of a number is read as 0.

// Removes leading blanks and a plus sign, because from_chars() does not accept them.
std::string_view digits_of(std::string_view text) {
    // If the text is all blanks, the search returns npos, and min() turns that into "remove
    // everything".
    text.remove_prefix(std::min(text.find_first_not_of("\t\r "), text.size()));
    // "+-5" keeps its plus sign, so that it is malformed and read as 0, not as -5.
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    return text;
}

// Reads as far as the digits go: "2.5" gives 2. If there are no digits or the number does not fit
// an int, from_chars() leaves the 0 in place.
int whole_number(std::string_view text) {
    text = digits_of(text);
    int number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// Expects a decimal point, whatever the player's language.
float decimal_number(std::string_view text) {
    text = digits_of(text);
    double number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    if (!std::isfinite(number)) return 0;  // "inf" or "nan"
    // A double can hold 1e39, but a float cannot, and converting it unclamped would be undefined.
    constexpr double largest = std::numeric_limits<float>::max();
    return static_cast<float>(std::clamp(number, -largest, largest));
}

// Apart from the exact word "true", only a whole number other than 0 counts: "1" is true, "yes" is
// false.
bool is_true(std::string_view text) {
    return text == "true" || whole_number(text) != 0;
}

// Any other word, and also a missing key, means Source.
FilterScaleType scale_type(std::string_view text) {
    if (text == "viewport") return FilterScaleType::Viewport;
    if (text == "absolute") return FilterScaleType::Absolute;
    return FilterScaleType::Source;
}

Wrap wrap_mode(std::string_view text) {
    if (text == "clamp_to_edge") return Wrap::ClampToEdge;
    if (text == "repeat") return Wrap::Repeat;
    if (text == "mirrored_repeat") return Wrap::MirroredRepeat;
    return Wrap::ClampToBorder;
}

// --- The lines of a preset

// Reads 0.5 from `= "0.5" # half`.
std::string_view value_in(std::string_view text) {
    // In the example, this step leaves `"0.5" # half`, the next one `"0.5" `, and the last two
    // remove the quotes and the blank.
    text.remove_prefix(std::min(text.find_first_not_of("= "), text.size()));
    text = text.substr(0, text.find('#'));
    if (text.starts_with('"')) text.remove_prefix(1);
    return trim_blanks(text.substr(0, text.find('"')));
}

// The names and values of a preset, copied out of its text. The views that value() finds here stay
// valid as long as this object.
class Keys {
public:
    explicit Keys(std::string_view text) {
        while (!text.empty()) {
            const size_t end = std::min(text.find('\n'), text.size());
            const std::string_view line = trim_blanks(text.substr(0, end));
            // A section heading ends the reading, and the lines after it are ignored.
            if (line.starts_with('[')) return;
            text.remove_prefix(std::min(end + 1, text.size()));
            const size_t key = line.find_first_of(" =");
            if (key == line.npos || line.starts_with('#') || line.starts_with(';')) continue;
            // An empty value is not stored, so `scale0 =` acts like a missing key and gives the
            // default.
            const std::string_view value = value_in(line.substr(key));
            // If a key appears twice, its first value is used.
            if (!value.empty()) values_.emplace(line.substr(0, key), value);
        }
    }

    std::string_view value(std::string_view key, std::string_view otherwise = "") const {
        const auto found = values_.find(key);
        return found == values_.end() ? otherwise : found->second;
    }

    // "scale1" sets both axes, and overrides "scale_x1".
    FilterScale scale(const char* axis, const std::string& pass) const {
        // The inner lookup is the default of the outer one. For axis "_x" and pass "1", the factor
        // comes from "scale1", else from "scale_x1", else it is 1. The type is looked up
        // separately, so a preset may give just one of the two.
        return {scale_type(value("scale_type" + pass, value("scale_type" + (axis + pass)))),
                decimal_number(value("scale" + pass, value("scale" + (axis + pass), "1.0")))};
    }

private:
    // With std::less<>, find() accepts a string_view without making a string of it.
    std::map<std::string, std::string, std::less<>> values_;
};

// --- Files

std::optional<std::string> read_part(const std::string& path) {
    if (auto text = read_text(path)) return text;
    std::fprintf(stderr, "ERROR: filter: cannot read '%s'\n", path.c_str());
    return {};
}

// Reads what follows "#pragma parameter": a name, a description in quotes and the default.
std::optional<FilterParameter> parameter_in(std::string_view line) {
    // Longer names or descriptions, and also empty ones, make the line count as no declaration.
    constexpr size_t longest = 63;
    line.remove_prefix(std::min(line.find_first_not_of("\t "), line.size()));
    const std::string_view name = line.substr(0, line.find_first_of("\t "));
    const size_t opening = line.find('"', name.size());
    const size_t closing = opening == line.npos ? line.npos : line.find('"', opening + 1);
    if (closing == line.npos || name.empty() || name.size() > longest) return {};
    const size_t description = closing - opening - 1;
    if (description == 0 || description > longest) return {};
    // decimal_number() stops after the first number, so anything that follows the default is
    // ignored.
    return FilterParameter{std::string(name), decimal_number(line.substr(closing + 1))};
}

// If several shaders declare the same parameter, the first declaration gives the default, and all
// passes share one value.
void collect_parameters(std::string_view source, std::vector<FilterParameter>& parameters) {
    constexpr std::string_view mark = "#pragma parameter";
    for (size_t at = 0; (at = source.find(mark, at)) != source.npos;) {
        at += mark.size();
        const auto found = parameter_in(source.substr(at, source.find('\n', at) - at));
        if (found && std::ranges::find(parameters, found->name, &FilterParameter::name) == parameters.end())
            parameters.push_back(*found);
    }
}

// The last pass draws straight into the window, whose size is already fixed, so it must keep the
// default scale. Writing out a factor of 1 is allowed.
bool is_whole(const FilterScale& scale) {
    return scale.type == FilterScaleType::Source && scale.factor == 1;
}

}  // namespace

std::optional<FilterPreset> read_filter_preset(const std::string& path) {
    const std::optional<std::string> text = read_part(path);
    if (!text) return {};
    const Keys keys(*text);
    const int passes = whole_number(keys.value("shaders"));
    if (passes < 1) {
        std::fprintf(stderr, "ERROR: filter: '%s' has no passes\n", path.c_str());
        return {};
    }

    FilterPreset preset{.path = path, .passes = {}, .parameters = {}};
    // Shader names are relative to the preset's own folder, not to the working directory.
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    for (int i = 0; i < passes; ++i) {
        const std::string number = std::to_string(i);
        const std::string file = (folder / keys.value("shader" + number)).string();
        std::optional<std::string> source = read_part(file);
        if (!source) return {};
        // Must come before the source is moved into the pass below.
        collect_parameters(*source, preset.parameters);
        // A picture's filtering is stored with the pass that draws it, but the preset gives it
        // under the number of the pass that reads it. So pass 0 takes "filter_linear1".
        preset.passes.push_back({.path = file,
                                 .source = std::move(*source),
                                 .x = keys.scale("_x", number),
                                 .y = keys.scale("_y", number),
                                 .linear = is_true(keys.value("filter_linear" + std::to_string(i + 1))),
                                 .wrap = wrap_mode(keys.value("wrap_mode" + number)),
                                 .float_framebuffer = is_true(keys.value("float_framebuffer" + number))});
    }
    if (!is_whole(preset.passes.back().x) || !is_whole(preset.passes.back().y)) {
        std::fprintf(stderr, "ERROR: filter: the last pass of '%s' has a scale: not taken\n", path.c_str());
        return {};
    }

    // Only names in this list are set, and names that no shader declares are skipped. With "DEPTH"
    // listed and `DEPTH = 0.4`, a declared default of 0.3 becomes 0.4.
    for (std::string_view names = keys.value("parameters"); !names.empty();) {
        const std::string_view name = names.substr(0, names.find(';'));
        // Also removes the semicolon, which the last name may lack.
        names.remove_prefix(std::min(name.size() + 1, names.size()));
        const auto set = std::ranges::find(preset.parameters, name, &FilterParameter::name);
        if (set != preset.parameters.end()) set->value = decimal_number(keys.value(name));
    }
    return preset;
}

}  // namespace ivra
