// The player's settings while Ivra is running. The menu, the menu bar and the hotkeys change them through
// this class. Code that uses the settings checks version() in every frame, and reads the new options after a
// change:
//
//     choices.change({{"display", "scale", "3"}});
//     ...
//     if (choices.version() != seen) {  // in every frame
//         seen = choices.version();
//         display.set_options(choices.run());  // applies whatever can be changed now
//         ...
//     }
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>

#include "base/settings.h"
#include "options/known_settings.h"
#include "options/run_options.h"

namespace ivra {

class Choices {
public:
    // If `file` is empty, changes are lost when the program ends.
    Choices(Settings& settings, std::string file, RunOptions command_line);

    // --- The current options for all games. For the options of a particular game, use settings().
    const Settings& settings() const { return settings_; }
    const RunOptions& run() const { return run_; }
    const LibrarySettings& library() const { return library_; }
    const MenuSettings& menu() const { return menu_; }
    const NetLinkSettings& link() const { return link_; }
    const OutputSettings& outputs() const { return outputs_; }

    // Call this after the first run. The command line's options for loading and saving states only apply to
    // that run.
    void forget_states();

    // Goes up with every change.
    uint32_t version() const { return version_; }

    // Changes settings and writes them into the file.
    void change(std::initializer_list<SettingChange> changes) { change(std::span(changes)); }
    void change(std::span<const SettingChange> changes);
    // Changes a setting, but leaves the writing to save(). Use this while the player drags a slider.
    void try_out(const SettingChange& change);
    void save();
    bool is_saved() const { return file_.empty() || settings_.is_written(); }

    const std::string& file() const { return file_; }  // may be empty
    // True if the last attempt to write the file failed. The next change tries again.
    bool has_failed_to_save() const { return failed_; }

private:
    void read();
    void renew_hotkey_defaults();

    Settings& settings_;
    const std::string file_;
    RunOptions command_line_;
    RunOptions run_;
    LibrarySettings library_;
    MenuSettings menu_;
    NetLinkSettings link_;
    OutputSettings outputs_;
    uint32_t version_ = 0;
    bool failed_ = false;
};

}  // namespace ivra
