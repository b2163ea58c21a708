// Labels for the display settings, on the Display page and in the bar. `scales` and `anisotropies` are the
// settings' values, in the same order as `scale_labels` and `anisotropy_labels`.
#pragma once

#include <array>
#include <string_view>

namespace ivra {

struct MenuWorld;

// A note for a setting that does nothing in widescreen, for example "not in widescreen". Empty if the setting
// has an effect.
std::string_view widescreen_note(const MenuWorld& world, std::string_view setting);

inline constexpr std::array<std::string_view, 2> api_labels = {"OpenGL", "Vulkan"};
inline constexpr std::array<std::string_view, 6> scale_labels = {"1×", "2×", "3×", "4×", "5×", "6×"};
inline constexpr std::array<std::string_view, 6> scales = {"1", "2", "3", "4", "5", "6"};
inline constexpr std::array<std::string_view, 3> upscale_mode_labels = {"Raw", "Snap 2D", "Native 2D"};
inline constexpr std::array<std::string_view, 5> anisotropy_labels = {"Off", "2×", "4×", "8×", "16×"};
inline constexpr std::array<std::string_view, 5> anisotropies = {"1", "2", "4", "8", "16"};
inline constexpr std::array<std::string_view, 2> gaelco3d_field_labels = {"One picture", "Both fields"};
inline constexpr std::array<std::string_view, 2> gaelco3d_edge_labels = {"Fine", "Wide"};
inline constexpr std::array<std::string_view, 3> aspect_labels = {"4:3", "16:9", "Screen"};
inline constexpr std::array<std::string_view, 3> vsync_labels = {"Off", "On", "Adaptive"};
inline constexpr std::array<std::string_view, 3> bezel_labels = {"Off", "Blur", "Bezel"};
inline constexpr std::array<std::string_view, 2> speed_limit_labels = {"60 fps (cabinet)", "Unlimited"};

// A cabinet's screen that Ivra can imitate. `filter` is the value for the setting of the same name.
struct CrtScreen {
    std::string_view filter, label;
};
inline constexpr CrtScreen crt_screens[] = {{"none", "None"},
                                            {"tube/sega-monitor-29", "Sega monitor 29\""},
                                            {"tube/sega-projector-50", "Sega projector 50\""},
                                            {"tube/gaelco-monitor-28", "Gaelco monitor 28\""},
                                            {"tube/gaelco-monitor-34", "Gaelco monitor 34\""}};

}  // namespace ivra
