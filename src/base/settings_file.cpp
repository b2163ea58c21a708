/*
 * Reads the text of a settings file and makes new text from it, keeping the player's other lines.
 * Parsing, completing, editing and checking all rely on read_line(), so they agree on what a line
 * means. To change a text, it is split into views, some of these are replaced or dropped, and the
 * rest is joined again. The views point into the text or into new strings, which must live until
 * the joining is done. Sections with the same name count as one, and lines before the first
 * heading belong to the section with the empty name.
 */
#include "base/settings_file.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <map>
#include <unordered_map>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"

namespace ivra {

namespace {

// add_header() looks only for the first of these lines. If that line changes, files with the old
// header get the new one on top of it.
constexpr std::array<std::string_view, 3> header = {
    "# The settings of Ivra. A line that starts with # is a setting at its value",
    "# by default: take the # away and change the value to change it. OPTIONS",
    "# tells what each one does.",
};

struct Line {
    enum class Kind { Blank, Comment, Section, Setting, ShownDefault, Other };
    Kind kind = Kind::Other;
    std::string_view name;  // the section's name, or the key
    std::string_view value;
};

// The first "=" ends the key, so "a = b=c" has the key "a" and the value "b=c". A "#" after the
// "=" belongs to the value and starts no comment. The result points into `text`, which must live
// longer.
Line read_line(std::string_view text) {
    text = trim_blanks(text);
    if (text.empty()) return {Line::Kind::Blank, {}, {}};
    if (text.front() == ';') return {Line::Kind::Comment, {}, {}};
    if (text.size() >= 3 && text.front() == '[' && text.back() == ']') {
        return {Line::Kind::Section, trim_blanks(text.substr(1, text.size() - 2)), {}};
    }
    const bool is_comment = text.front() == '#';
    if (is_comment) text.remove_prefix(1);

    const size_t equals = text.find('=');
    const std::string_view key = trim_blanks(text.substr(0, equals));
    // "# key = value" shows a default. With several words before the "=", the line is only a comment.
    const auto is_between_words = [](char c) { return c == '\t' || c == ' ' || c == '#'; };
    // "##a = b" is also prose, because only one "#" was removed and the key still has the other.
    const bool is_prose = is_comment && std::ranges::any_of(key, is_between_words);
    if (equals == text.npos || key.empty() || is_prose) {
        return {is_comment ? Line::Kind::Comment : Line::Kind::Other, {}, {}};
    }
    return {is_comment ? Line::Kind::ShownDefault : Line::Kind::Setting, key,
            trim_blanks(text.substr(equals + 1))};
}

// "a\n" and "a" both give one line, so the result does not tell whether the text ended with a line
// break. A "\r" stays at the end of its line.
std::vector<std::string_view> split_lines(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        lines.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

// "\r" if the file's first line ends with "\r\n", otherwise empty. New lines get the same ending.
std::string_view carriage_return(const std::vector<std::string_view>& lines) {
    return !lines.empty() && lines.front().ends_with('\r') ? "\r" : "";
}

std::string section_line(std::string_view name) {
    return "[" + std::string(name) + "]";
}

std::string default_line(std::string_view key, std::string_view value) {
    std::string line = "# " + std::string(key) + " =";
    if (!value.empty()) line.append(" ").append(value);
    return line;
}

std::string add_header(std::string_view text) {
    const std::vector<std::string_view> lines = split_lines(text);
    if (std::ranges::find(lines, header.front(), trim_blanks) != lines.end()) return std::string(text);
    std::string whole;
    for (const std::string_view line : header) whole.append(line).append(carriage_return(lines)).append("\n");
    return whole.append(carriage_return(lines)).append("\n").append(text);
}

bool has_control_character(std::string_view text) {
    // The unsigned type matters: as a signed char, the bytes of UTF-8 letters beyond ASCII would
    // be negative, and so less than a space.
    return std::ranges::any_of(text, [](unsigned char c) { return c < ' ' || c == 0x7f; });
}

// True if the comment "# key = value" can show this default in the file. This is impossible if the key
// contains a blank, for example. Ivra would not recognise such a comment, and would add it again at each
// start.
bool can_show(const SettingDefault& known) {
    // read_line() takes a comment with such a key for prose. Tabs need no test here, because
    // setting_reads_back() refuses control characters.
    return known.key.find_first_of(" #") == std::string::npos &&
           setting_reads_back(known.section, known.key, known.value);
}

struct Known {
    const SettingDefault* setting;
    bool present = false;  // true if the file has the setting, or a comment with its default
};
// What settings_render() knows about one section: its defaults by key, and the index of its last
// line that is not blank, after which missing settings go. The keys point into the list of
// defaults.
struct Section {
    std::unordered_map<std::string_view, Known> keys;
    std::optional<size_t> last_line;  // empty if the file lacks the section
};
using Sections = std::unordered_map<std::string_view, Section>;

// Adds the defaults to `sections`. Returns pointers to them, in the order of `defaults`.
std::vector<const Known*> place_defaults(const std::vector<SettingDefault>& defaults, Sections& sections) {
    std::vector<const Known*> places;
    places.reserve(defaults.size());
    std::string_view name;
    Section* section = &sections[name];
    for (const SettingDefault& known : defaults) {
        if (known.section != name) section = &sections[name = known.section];
        places.push_back(&section->keys.try_emplace(known.key, Known{&known}).first->second);
    }
    return places;
}

// Replaces comments in `lines` that show an outdated default, and sets `present` for each setting that the
// file mentions. Don't delete the returned texts before `lines`, which points to them.
std::deque<std::string> renew_defaults(std::vector<std::string_view>& lines, Sections& sections) {
    // A deque, because it does not move its strings when it grows at its end. `lines` points into
    // them.
    std::deque<std::string> renewed;
    const std::string_view line_end = carriage_return(lines);
    Section* section = &sections[""];
    for (size_t i = 0; i < lines.size(); ++i) {
        const Line line = read_line(lines[i]);
        if (line.kind == Line::Kind::Blank) continue;
        if (line.kind == Line::Kind::Section) section = &sections[line.name];
        // A heading counts too, so an empty section has a place for new lines. Blank lines do not,
        // so new lines come before the gap at the section's end.
        section->last_line = i;
        if (line.kind != Line::Kind::Setting && line.kind != Line::Kind::ShownDefault) continue;

        const auto known = section->keys.find(line.name);
        if (known == section->keys.end()) continue;
        known->second.present = true;
        const SettingDefault& setting = *known->second.setting;
        // The player's own settings stay as they are. If a default goes from 50 to 70, "# volume =
        // 50" becomes "# volume = 70".
        if (line.kind == Line::Kind::ShownDefault && line.value != setting.value && can_show(setting)) {
            lines[i] = renewed.emplace_back(default_line(setting.key, setting.value).append(line_end));
        }
    }
    return renewed;
}

}  // namespace

std::optional<std::string> settings_read_text(const std::string& path) {
    std::error_code error;
    const bool exists = std::filesystem::exists(path, error);
    // A missing file counts as empty text. If the check itself fails, `error` is set and the
    // message below follows.
    if (!exists && !error) return "";
    auto text = error ? std::nullopt : read_text(path);
    if (!text) {
        std::fprintf(stderr, "ERROR: settings: cannot read '%s'\n", path.c_str());
        return {};
    }
    // A file with a 0 byte is not a settings file. The player has probably given the wrong path, so Ivra must
    // not write to this file.
    if (text->find('\0') != text->npos) {
        std::fprintf(stderr, "ERROR: settings: '%s' is no text file\n", path.c_str());
        return {};
    }
    return text;
}

// Needs no Settings object, and does not look in the parent's section for a clone. The last value
// that is not empty wins. Empty if the file cannot be read or lacks the setting.
std::string peek_setting(const std::string& path, std::string_view section, std::string_view key) {
    const auto text = read_text(path);
    if (!text) return {};
    std::string_view place;
    std::string_view value;
    for (const std::string_view text_line : split_lines(*text)) {
        const Line line = read_line(text_line);
        if (line.kind == Line::Kind::Section) place = line.name;
        const bool is_it = line.kind == Line::Kind::Setting && place == section && line.name == key;
        if (is_it && !line.value.empty()) value = line.value;
    }
    return std::string(value);
}

// Adds to what `sections` already has. A repeated key gets another pair, in the order of the
// lines.
void settings_parse(SettingSections& sections, std::string_view text, const std::string& path) {
    SettingPairs* section = &sections[""];
    unsigned number = 0;
    for (const std::string_view line : split_lines(text)) {
        ++number;
        const Line read = read_line(line);
        if (read.kind == Line::Kind::Section) {
            section = &sections[std::string(read.name)];
        } else if (read.kind == Line::Kind::Setting) {
            section->emplace_back(read.name, read.value);
        } else if (read.kind == Line::Kind::Other) {
            constexpr size_t longest_shown = 200;  // enough for any line that a player typed
            const std::string shown(trim_blanks(line).substr(0, longest_shown));
            log_once_printf(stderr, "ERROR: settings: %s:%u: not a setting: %s\n", path.c_str(), number,
                            shown.c_str());
        }
    }
}

// Notes where each default belongs, marks those that the file already mentions, and then adds a
// comment for each of the others that a comment can show. These go after the last line of their
// section, or into new sections at the end of the file.
std::string settings_render(std::string_view text, const std::vector<SettingDefault>& defaults) {
    const std::string with_header = add_header(text);
    std::vector<std::string_view> lines = split_lines(with_header);
    const std::string line_end = std::string(carriage_return(lines)) + "\n";
    Sections sections;
    const std::vector<const Known*> places = place_defaults(defaults, sections);
    const std::deque<std::string> renewed = renew_defaults(lines, sections);

    std::map<size_t, std::string> added;  // maps a line's index to the new lines that follow it
    std::string new_sections;
    std::string_view newest;
    bool needs_blank = !trim_blanks(lines.back()).empty();
    for (size_t i = 0; i < defaults.size(); ++i) {
        const SettingDefault& known = defaults[i];
        if (places[i]->present || !can_show(known)) continue;
        const std::string line = default_line(known.key, known.value) + line_end;
        if (const auto last_line = sections[known.section].last_line) {
            added[*last_line] += line;
            continue;
        }
        // The defaults of a missing section get one heading if they are next to each other. For
        // the order a, b, a, the heading [a] is written twice, and settings_parse() joins both.
        if (newest != known.section) {
            if (needs_blank) new_sections += line_end;
            new_sections += section_line(known.section) + line_end;
            newest = known.section;
            needs_blank = true;
        }
        new_sections += line;
    }

    std::string whole;
    whole.reserve(with_header.size() + new_sections.size());
    auto addition = added.begin();
    for (size_t i = 0; i < lines.size(); ++i) {
        whole.append(lines[i]).append("\n");
        if (addition != added.end() && addition->first == i) whole += (addition++)->second;
    }
    return whole + new_sections;
}

std::string settings_edit_text(std::string_view text, std::string_view section, std::string_view key,
                               const std::optional<std::string>& value,
                               const std::optional<std::string>& standard) {
    std::vector<std::string_view> lines = split_lines(text);
    // The section with the empty name has no heading. If the file starts with a heading,
    // `section_end` stays 0 and a new line goes to the top.
    bool inside = section.empty();
    bool has_section = inside;
    size_t section_end = 0;
    std::vector<size_t> matching;
    for (size_t i = 0; i < lines.size(); ++i) {
        const Line line = read_line(lines[i]);
        if (line.kind == Line::Kind::Blank) continue;
        if (line.kind == Line::Kind::Section) inside = line.name == section;
        if (!inside) continue;
        has_section = true;
        section_end = i + 1;
        // A commented default counts as a line of this key only if the caller gives `standard`.
        // Without it, such comments stay.
        const bool shows_key =
            line.kind == Line::Kind::Setting || (standard && line.kind == Line::Kind::ShownDefault);
        if (shows_key && line.name == key) matching.push_back(i);
    }

    const std::string_view end = carriage_return(lines);
    // Stays empty if there is neither a value nor a default. All matching lines are then dropped.
    std::optional<std::string> changed;
    if (value) {
        changed = std::string(key).append(" = ").append(*value).append(end);
    } else if (standard) {
        changed = default_line(key, *standard).append(end);
    }
    const std::string new_section = section_line(section).append(end);
    if (changed && !matching.empty()) {
        // One line remains for the key. If `standard` is given and "# volume = 50" comes before
        // "volume = 60", a change to 70 replaces the second line and drops the first.
        lines[matching.back()] = *changed;
        matching.pop_back();
    } else if (changed) {
        if (!has_section) {
            if (!lines.empty() && !trim_blanks(lines.back()).empty()) lines.push_back(end);
            lines.push_back(new_section);
            section_end = lines.size();
        }
        lines.insert(lines.begin() + static_cast<ptrdiff_t>(section_end), *changed);
    }

    std::string edited;
    auto dropped = matching.begin();
    for (size_t i = 0; i < lines.size(); ++i) {
        if (dropped != matching.end() && *dropped == i)
            ++dropped;
        else
            edited.append(lines[i]).append("\n");
    }
    // The loop ends each line with "\n". This takes the last one back, so that removing a key that
    // is not there returns the text unchanged.
    if (!changed && !text.ends_with('\n') && !edited.empty()) edited.pop_back();
    return edited;
}

bool setting_reads_back(std::string_view section, std::string_view key, std::string_view value) {
    // A line break would split the setting: the value "1\nmute = 1" would add a second one.
    for (const std::string_view text : {section, key, value}) {
        if (has_control_character(text)) return false;
    }
    const std::string header_line = section_line(section);
    const Line place = read_line(header_line);
    const std::string setting_line = std::string(key).append(" = ").append(value);
    const Line setting = read_line(setting_line);
    // Refuses keys that read_line() takes for something else: "#a" gives a shown default, and
    // "a=b" gives the key "a".
    return (section.empty() || (place.kind == Line::Kind::Section && place.name == section)) &&
           setting.kind == Line::Kind::Setting && setting.name == key;
}

}  // namespace ivra
