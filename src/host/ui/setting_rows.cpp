/*
 * Shows the settings of one section as menu rows and passes the player's changes to Choices. Rows
 * get the current value and lock from shown(), which keeps them until the version of the choices
 * changes. A changed choice or list goes through put(), while a slider tries out each number and
 * saves afterwards. Every key that a row uses must exist in the section, or index() ends in
 * fatal().
 */
#include "host/ui/setting_rows.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "base/fatal.h"

namespace ivra {

namespace {

using Texts = std::vector<std::string_view>;

Texts texts_of(const Labels& labels, const std::vector<std::string>& otherwise) {
    const std::span<const std::string_view> texts = labels;
    return texts.empty() ? Texts(otherwise.begin(), otherwise.end()) : Texts(texts.begin(), texts.end());
}

int32_t place_in(const Texts& texts, std::string_view text) {
    const auto found = std::ranges::find(texts, text);
    return found == texts.end() ? -1 : static_cast<int32_t>(found - texts.begin());
}

}  // namespace

std::string percent(int32_t number) {
    return std::to_string(number) + " %";
}

std::string decibels(int32_t number) {
    // 3 becomes "+3 dB", 0 becomes "0 dB" and -3 becomes "-3 dB", because std::to_string() writes
    // the minus itself.
    return (number > 0 ? "+" : "") + std::to_string(number) + " dB";
}

SettingRows::SettingRows(Choices& choices, KnownSection section)
    : choices_(choices), section_(std::move(section)) {}

// --- Current values

size_t SettingRows::index(std::string_view key) const {
    const auto known = std::ranges::find(section_.settings, key, &KnownSetting::key);
    if (known == section_.settings.end())
        fatal("the menu shows a setting that does not exist: [%s] %s", section_.name.c_str(),
              std::string(key).c_str());
    return static_cast<size_t>(known - section_.settings.begin());
}

const KnownSetting& SettingRows::setting(std::string_view key) const {
    return section_.settings[index(key)];
}

const SettingRows::Shown& SettingRows::shown(std::string_view key) {
    if (version_ != choices_.version()) {
        version_ = choices_.version();
        SettingRecords records(choices_.run());
        // The defaults go in first, and read_section() then puts the stored settings over them. In
        // the opposite order, the defaults would replace what the player chose.
        for (const KnownSetting& known : section_.settings) {
            if (known.value.read) known.value.read(records, known.value.standard);
        }
        read_section(section_, choices_.settings(), records);

        shown_.clear();
        for (const KnownSetting& known : section_.settings) {
            Shown& now = shown_.emplace_back();
            if (known.value.write) {
                now.value = known.value.write(records);
            } else {
                // Without a writer, the text comes straight from the stored settings. If a key
                // occurs twice, the last entry wins.
                now.value = known.value.standard;
                for (const auto& [name, value] : choices_.settings().section(section_.name)) {
                    if (name == known.key) now.value = value;
                }
            }
            // Usually, an empty text means that nothing is set, so show the default. But for a setting with a
            // list of choices, it means that the current value is not in the list.
            if (now.value.empty() && known.value.choices.empty()) now.value = known.value.standard;
            if (known.value.given && records.run.*known.value.given)
                now.lock = std::string("set on the command line: -") + known.value.option;
        }
    }
    // `shown_` has one entry per setting, in the order of the section, so the same index fits
    // both. The reference is valid only until the next rebuild.
    return shown_[index(key)];
}

const std::string& SettingRows::value(std::string_view key) {
    return shown(key).value;
}

const std::string& SettingRows::lock(std::string_view key) {
    return shown(key).lock;
}

SettingChange SettingRows::change_to(const KnownSetting& known, std::string_view value) const {
    SettingChange change = {section_.name, known.key, std::string(value)};
    // A value equal to the default is sent as a change without a value. For a section from
    // pad_section(), the default is the value common to all pads.
    if (value == known.value.standard) change.value.reset();
    return change;
}

void SettingRows::put(std::string_view key, std::string_view value) {
    choices_.change({change_to(setting(key), value)});
}

void SettingRows::try_out(std::string_view key, std::string_view value) {
    choices_.try_out(change_to(setting(key), value));
}

// --- Rows

RowText SettingRows::locked(std::string_view key, RowText text) {
    if (!lock(key).empty()) text.note = lock(key);
    return text;
}

bool SettingRows::choice(WidgetContext& widgets, std::string_view key, RowText text, const Labels& labels,
                         const Labels& values) {
    const Texts texts = texts_of(values, setting(key).value.choices);
    // -1 if the current value is not among the texts. Labels and texts must have the same order,
    // because the index of the chosen label selects the text to store.
    int32_t chosen = place_in(texts, value(key));
    if (!widgets.row_choice(locked(key, text), labels, chosen)) return false;
    put(key, texts[static_cast<size_t>(chosen)]);
    return true;
}

bool SettingRows::list(WidgetContext& widgets, std::string_view key, RowText text, const Labels& labels,
                       const Labels& values) {
    Texts texts = texts_of(values, setting(key).value.choices);
    std::vector<ListItem> items = list_items(labels);
    // This is a copy because `texts` may keep a view of it, and a rebuild in shown() would destroy
    // the original.
    const std::string now = value(key);
    int32_t chosen = place_in(texts, now);
    // A value that is not in the list gets an item of its own at the end. With three choices, it
    // becomes the item with index 3.
    if (chosen < 0) {
        chosen = static_cast<int32_t>(texts.size());
        texts.push_back(now);
        items.push_back({.label = now});
    }
    if (!widgets.row_list(locked(key, text), items, chosen)) return false;
    put(key, texts[static_cast<size_t>(chosen)]);
    return true;
}

bool SettingRows::slider(WidgetContext& widgets, std::string_view key, RowText text, NumberText text_of) {
    const KnownSetting& known = setting(key);
    // The setting must have a range, otherwise value() throws.
    const auto [low, high] = known.value.range.value();
    // Text that is not a number gives 0, and "2.5" is rounded to 3.
    auto number = static_cast<int32_t>(std::lround(std::strtod(value(key).c_str(), nullptr)));
    const bool is_changed = widgets.row_slider(locked(key, text), number, {low, high}, text_of(number));
    // While the player drags the slider, each change applies at once. The settings file is written when the
    // player releases the mouse button.
    if (is_changed) try_out(key, std::to_string(number));
    // If the number changes while the mouse button is up, it is saved in this same call.
    is_dragged_ |= is_changed;
    if (is_dragged_ && !ImGui::IsMouseDown(ImGuiMouseButton_Left)) {
        is_dragged_ = false;
        choices_.save();
    }
    return is_changed;
}

KnownSection pad_section(Choices& choices, const std::string& guid) {
    KnownSection section = gamepads_section();
    SettingRows common(choices, section);
    // `common` has its own copy of the section, so it still reads the common values while the
    // defaults change here. If the common value is "20", a pad without its own value shows 20. The
    // defaults are fixed at this call and do not follow later changes to the common section.
    for (KnownSetting& setting : section.settings) setting.value.standard = common.value(setting.key);
    section.name = "gamepad." + guid;
    return section;
}

}  // namespace ivra
