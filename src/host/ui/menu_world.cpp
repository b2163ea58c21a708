/*
 * Chooses where the folder dialog starts, and looks up the sound system and graphics cards on
 * first use, keeping the results.
 */
#include "host/ui/menu_world.h"

#include "base/folders.h"
#include "host/ui/setting_rows.h"
#include "host/vk/vk_graphics.h"

namespace ivra {

void MenuWorld::ask_for_folder(const std::string& setting) {
    const RunOptions& run = choices.run();
    std::string start = expand_home(SettingRows(choices, paths_section()).value(setting));
    if (setting == "roms") start = run.rom_dir;
    // Without a BIOS folder, the dialog starts at the ROM folder.
    if (setting == "bios") start = run.bios_dir.empty() ? run.rom_dir : run.bios_dir;
    dialog.ask_for_folder(display.sdl_window(), setting, start);
}

bool MenuWorld::has_sound_system() {
    if (!sound_system) sound_system = std::make_shared<SoundSystem>();
    return sound_system->runs();
}

const std::vector<std::string>& MenuWorld::graphics_cards() {
    // An empty list counts as known and isn't searched for again.
    if (!known_graphics_cards) known_graphics_cards = vk_cards();
    return *known_graphics_cards;
}

}  // namespace ivra
