// Rows of a page, and items of the bar, that show and change settings. A row gives its setting's key and the
// texts to show. The choices or the range come from options/setting_table.cpp:
//
//     SettingRows display_{world.choices, display_section()};
//     ...
//     display_.choice(widgets, "vsync", {.label = "Vertical sync"}, {"Off", "On", "Adaptive"});
//     display_.choice(widgets, "anisotropy", {.label = "Filtering"}, {"Off", "2×", "16×"}, {"1", "2", "16"});
//     display_.slider(widgets, "volume", {.label = "Volume"}, percent);
//
// Settings given on the command line are shown, but cannot be changed.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "host/menu_kit/widgets.h"
#include "options/choices.h"
#include "options/setting_table.h"

namespace ivra {

std::string percent(int32_t number);   // "75 %"
std::string decibels(int32_t number);  // "+3 dB"

// Shown under a setting while the running game still uses its old value.
inline constexpr std::string_view reset_to_apply = "Reset the game to apply";

class SettingRows {
public:
    SettingRows(Choices& choices, KnownSection section);

    // A row for choosing a value. True if the player has just chosen another value. choice() shows all values
    // side by side, and list() opens a list.
    //     labels  the names that the player sees, in the order of `values`
    //     values  the values to choose from; if empty, all choices of the setting
    // If the current value is not among these values, list() adds it.
    bool choice(WidgetContext& widgets, std::string_view key, RowText text, const Labels& labels,
                const Labels& values = {});
    bool list(WidgetContext& widgets, std::string_view key, RowText text, const Labels& labels,
              const Labels& values = {});
    using NumberText = std::string (*)(int32_t);
    bool slider(WidgetContext& widgets, std::string_view key, RowText text, NumberText text_of);

    // --- For all other rows
    // The current value. Empty for a folder that is not set, for example. Also empty if the command line has
    // set a value that is not among the setting's choices.
    const std::string& value(std::string_view key);
    // Changes the setting. If `value` is the default, the setting's line is removed from the file.
    void put(std::string_view key, std::string_view value);
    void try_out(std::string_view key, std::string_view value);  // not written until the choices are saved
    const KnownSetting& setting(std::string_view key) const;
    // Why the player can't change the setting: "set on the command line: -x". Empty if it can be changed.
    const std::string& lock(std::string_view key);

private:
    struct Shown {
        std::string value, lock;
    };

    size_t index(std::string_view key) const;
    const Shown& shown(std::string_view key);
    SettingChange change_to(const KnownSetting& known, std::string_view value) const;
    RowText locked(std::string_view key, RowText text);

    Choices& choices_;
    const KnownSection section_;
    std::vector<Shown> shown_;  // in the order of the section's settings
    uint32_t version_ = 0;
    bool is_dragged_ = false;
};

// The settings of a single pad. Their defaults are the values that the player has set for all pads.
KnownSection pad_section(Choices& choices, const std::string& guid);

}  // namespace ivra
