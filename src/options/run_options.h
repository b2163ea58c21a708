// The options for one run of Ivra, from the command line and the settings.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ivra {

// `Count` is not a choice, but the number of choices. Tables with a text for each choice have this size.
enum class Vsync : uint8_t { Off, On, Adaptive, Count };
enum class Bezel : uint8_t { Off, Blur, Image };
enum class UpscaleMode : uint8_t { Raw, Snap, Native, Count };
enum class Aspect : uint8_t { Standard, Wide, Screen, Count };  // 4:3, 16:9 or the display's shape

// Which sound boards the player hears. `Mix` plays both boards on two channels, and `Quad` on four.
enum class SoundMode : uint8_t { Main, Optional, Mix, Quad };

struct DisplayOptions {
    int32_t scale = 1;  // the resolution of 3D graphics, as a multiple of 640 by 480
    int32_t anisotropy = 1;
    int32_t window_scale = 0;    // the window's size, as a multiple of 640 by 480; 0: the desktop's scale
    uint32_t window_width = 0;   // pixels; 0: `window_scale` decides
    uint32_t window_height = 0;  // pixels; 0: `window_scale` decides
    bool fullscreen = false;
    bool show_speed = true;
    std::string filter;  // empty: none
    bool vulkan = false;
    std::string gpu;  // empty: the system's choice
    UpscaleMode upscale_mode = UpscaleMode::Raw;
    bool gaelco3d_board_fields = true;
    bool gaelco3d_wide_edges = false;
    Aspect aspect = Aspect::Standard;
    Vsync vsync = Vsync::Off;
    Bezel bezel = Bezel::Image;
    bool operator==(const DisplayOptions&) const = default;
};

struct RunOptions {
    std::string game;           // empty: the player chooses a game in the library
    std::string settings_file;  // from the command line; empty: the default file
    std::string log_file;       // the log file that Ivra writes; empty: none

    std::string rom_dir;
    std::string bios_dir;
    std::string opened_dir;  // the folder of the archive that the player opened; empty: none
    std::string saves_dir;   // from the settings; empty: the default folder
    std::string states_dir;  // from the settings; empty: the default folder
    std::string artwork_dir;
    std::string log_dir;

    int32_t stop_frame = 0;  // the run ends after this frame; 0: no limit
    std::string load_state;
    std::vector<int32_t> save_frames;
    bool unthrottled = false;
    bool verbose = false;

    std::string sound_device;  // empty: the system's choice
    int32_t volume = 100;      // percent
    bool sound_in_background = true;

    DisplayOptions display;

    // True if the command line has the option, which then overrides the setting.
    bool rom_dir_given = false;
    bool bios_dir_given = false;
    bool scale_given = false;
    bool anisotropy_given = false;
    bool window_given = false;
    bool fullscreen_given = false;
    bool unthrottled_given = false;
    bool verbose_given = false;
    bool sound_mode_given = false;
    std::optional<SoundMode> sound_mode = SoundMode::Main;  // empty: no sound
    bool operator==(const RunOptions&) const = default;
};

}  // namespace ivra
