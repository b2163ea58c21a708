#include "options/choices.h"

#include <utility>

namespace ivra {

Choices::Choices(Settings& settings, std::string file, RunOptions command_line)
    : settings_(settings), file_(std::move(file)), command_line_(std::move(command_line)) {
    read();
}

void Choices::change(std::span<const SettingChange> changes) {
    settings_.change(changes);
    if (file_.empty())
        read();
    else
        save();
}

void Choices::try_out(const SettingChange& change) {
    settings_.change({&change, 1});
    read();
}

void Choices::save() {
    if (is_saved()) return;
    settings_.write(file_);
    read();  // also what somebody else wrote into the file
}

void Choices::read() {
    run_ = make_game_settings(command_line_, settings_);
    library_ = library_settings(settings_);
    menu_ = menu_settings(settings_);
    link_ = read_net_link_settings(settings_);
    outputs_ = output_settings(settings_);
    ++version_;
}

}  // namespace ivra
