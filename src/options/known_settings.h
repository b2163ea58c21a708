// Reads Ivra's settings, checks them, and lists their defaults.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/settings.h"
#include "library/game.h"
#include "library/game_list.h"
#include "options/bindings.h"
#include "options/net_link_settings.h"
#include "options/run_options.h"
#include "options/setting_values.h"

namespace ivra {

// Returns the defaults of all settings that Ivra writes into the player's file, in the file's order. The
// default hotkeys depend on `hotkey_button`, which is a pad button.
std::vector<SettingDefault> default_settings(const GameList& games, uint8_t hotkey_button);

// Checks all sections that are not for a single game. Logs each invalid line, and what the setting accepts.
// Call this when Ivra starts.
void report_settings(const Settings& settings);
// Like report_settings(), but checks the sections of a single game. Call this when the game starts. Variants
// of a game share their sections, so a line is valid if any variant can use it.
void report_game_settings(const Settings& settings, const Game& game, const GameList& games);

// The text of OPTIONS.md.
std::string options_document();

// The functions below read settings and never print anything. If a setting has several lines, the last valid
// value counts.

// Combines the settings with the options from the command line, which take precedence.
RunOptions with_settings(const RunOptions& command_line, const Settings& settings);

struct GameSound {
    std::optional<SoundMode> mode = SoundMode::Main;  // empty: no sound
    double level_db = 0;                              // volume of the optional sound board or the woofer
    double woofer_cutoff = 0;                         // the woofer's highest frequency in Hz; 0: no limit
    int32_t start_volume = 75;                        // percent; only used if the board has a volume dial
    bool operator==(const GameSound&) const = default;
};
// Reads the settings for a game's sound. If the chosen cabinet lacks the game's woofer or does not connect
// the optional sound board, the mode is SoundMode::Main. Only the command line can then choose another mode.
GameSound game_sound_settings(const RunOptions& options, const Game& game, const Settings& settings);

enum class LibrarySize : uint8_t { Auto, Large, Huge };
struct LibrarySettings {
    bool owned_only = false;
    bool variants = true;
    std::vector<std::string> systems;
    LibrarySize size = LibrarySize::Auto;
    bool operator==(const LibrarySettings&) const = default;
};
LibrarySettings library_settings(const Settings& settings);

// What a player can do in the menu. The section "menu" has a setting for each step, in this order.
enum class MenuStep : uint8_t {
    Up,
    Down,
    Left,
    Right,
    Press,
    Back,
    Clear,
    Default,
    PageBefore,
    PageAfter,
    GameBefore,
    GameAfter
};
struct MenuSettings {
    static constexpr size_t steps = static_cast<size_t>(MenuStep::GameAfter) + 1;

    bool classic = false;  // controls are shown in a list, not on a picture
    bool animations = true;
    std::string theme = "granite";
    std::array<BindingList, steps> bindings;  // one list for each MenuStep
    bool operator==(const MenuSettings&) const = default;
};
MenuSettings menu_settings(const Settings& settings);

NetLinkSettings read_net_link_settings(const Settings& settings);

enum class DeviceKind : uint8_t { Keyboard, Pad, Joystick };

// The white frame that a Sinden light gun looks for.
struct SindenBorder {
    bool enabled = false;
    bool window_style = false;  // true: around the window; false: around the game's picture
    int32_t size = 2;           // pixels
    bool operator==(const SindenBorder&) const = default;
};

// The devices that one player has chosen. `pad` and `joystick` are GUIDs as text. An empty member means
// whatever is plugged in.
struct ChosenDevices {
    std::optional<DeviceKind> kind;
    std::string pad;
    std::string pad_path;
    std::string joystick;
    std::string joystick_path;
    std::string gun;  // the light gun's id, such as "vidpid:1209:0001"; empty: no gun
    bool operator==(const ChosenDevices&) const = default;
};

// The settings in a game's section [players.GAME].
struct PlayerSettings {
    std::array<ChosenDevices, 2> devices;
    std::optional<bool> hide_cursor;     // empty: hidden only if the game is played with the mouse
    std::optional<bool> light_gun_mode;  // the old name of `hide_cursor`; used if `hide_cursor` is empty
    bool vibration = true;
    int32_t vibration_force = 100;  // percent
    int32_t wheel_force = 100;      // percent
    // How many degrees of a 900° wheel the game uses. With 270, for example, the player steers fully to the
    // left by turning the wheel 135° to the left. 0: all 900°.
    int32_t wheel_rotation = 0;
    bool keep_calibration = false;
    SindenBorder sinden_border;
    std::optional<std::string> cabinet;
    bool operator==(const PlayerSettings&) const = default;

    double steering_factor() const;  // for the position of the player's wheel
};
PlayerSettings player_settings(const Settings& settings, std::string_view game);
SindenBorder light_gun_border(const Settings& settings, const Game& game);  // off if the game has no gun

// How far a pad's sticks and triggers must move to have an effect, in percent.
struct PadTuning {
    int32_t dead_zone = 3;
    int32_t trigger_threshold = 3;
    bool operator==(const PadTuning&) const = default;
};
class PadTunings {
public:
    explicit PadTunings(const Settings& settings);
    PadTuning of(std::string_view guid) const;

private:
    PadTuning common_;
    std::map<std::string, PadTuning, std::less<>> own_;  // by GUID text
};

// Whether other programs can read the cabinet's outputs.
struct OutputSettings {
    bool network = false;
};
OutputSettings output_settings(const Settings& settings);

// What each rumble output of the cabinet does to the players' light guns. The keys are the outputs' ids.
using OutputRoutes = std::map<std::string, OutputRoute, std::less<>>;
OutputRoutes output_routes(const Settings& settings, const Game& game);

// The default folder for save states. Empty if there is no settings folder.
std::string states_folder();

}  // namespace ivra
