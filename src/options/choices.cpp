#include "options/choices.h"

#include <algorithm>
#include <utility>

#include "options/hotkeys.h"

namespace ivra {

Choices::Choices(Settings& settings, std::string file, RunOptions command_line)
    : settings_(settings), file_(std::move(file)), command_line_(std::move(command_line)) {
    read();
}

void Choices::change(std::span<const SettingChange> changes) {
    settings_.change(changes);
    if (std::ranges::count(changes, "hotkeys", &SettingChange::section) != 0) renew_hotkey_defaults();
    if (file_.empty())
        read();
    else
        save();
}

// Updates the default hotkeys, which the settings file shows in comments. Some of these defaults depend on
// the hotkey button, which the player may have changed.
void Choices::renew_hotkey_defaults() {
    for (const auto& [key, value] : hotkey_defaults(Hotkeys::load(settings_).pad_button)) {
        for (SettingDefault& known : settings_.defaults)
            if (known.section == "hotkeys" && known.key == key) known.value = value;
    }
}

void Choices::try_out(const SettingChange& change) {
    settings_.change({&change, 1});
    read();
}

void Choices::save() {
    if (is_saved()) return;
    failed_ = !settings_.write(file_);
    read();  // also reads changes that other programs made to the file
}

void Choices::forget_states() {
    command_line_.load_state.clear();
    command_line_.save_frames.clear();
    read();
}

void Choices::read() {
    run_ = with_settings(command_line_, settings_);
    library_ = library_settings(settings_);
    menu_ = menu_settings(settings_);
    link_ = read_net_link_settings(settings_);
    outputs_ = output_settings(settings_);
    ++version_;
}

}  // namespace ivra
