// The settings window's pages, a file each.
#pragma once

#include <memory>

#include "host/ui/menu_page.h"
#include "host/ui/menu_world.h"

namespace ivra {

std::unique_ptr<MenuPage> make_input_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_display_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_audio_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_hotkeys_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_outputs_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_link_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_paths_page(MenuWorld& world);
std::unique_ptr<MenuPage> make_about_page(MenuWorld& world);

}  // namespace ivra
