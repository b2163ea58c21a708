// The pages of the settings window, each in its own file. MenuTab and `page_kinds` are in the order of the
// tabs.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_page.h"
#include "host/ui/menu_world.h"

namespace ivra {

enum class MenuTab : uint8_t { Input, Display, Audio, Hotkeys, Outputs, Link, Paths, About };
inline constexpr int32_t menu_tabs = static_cast<int32_t>(MenuTab::About) + 1;

struct PageKind {
    Tab tab;
    std::unique_ptr<MenuPage> (*make)(MenuWorld& world);
};
extern const std::span<const PageKind, menu_tabs> page_kinds;

std::unique_ptr<MenuPage> make_input_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_display_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_audio_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_hotkeys_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_outputs_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_link_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_paths_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_about_page(MenuWorld& world);

}  // namespace ivra
