// A game as a player installs it: its chips in a folder, and its entry in a games list.
#pragma once

#include <filesystem>
#include <string>

#include "base/temporary_folder.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {

// Installs a Hikaru game called "scripted". Its master processor makes the accesses in `master`. `cabinet`
// holds more JSON members for the game's entry in the games list.
inline void install_game(const TemporaryFolder& here, const Script& master, const std::string& cabinet) {
    const auto write = [&](const std::string& name, const std::vector<uint8_t>& bytes) {
        here.write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    };
    std::filesystem::create_directory(here / "scripted");
    write("scripted/boot", scripted_boot_rom(master, {}));
    write("scripted/mie", mie_rom({}));
    here.write("ivra-games.json", R"({"version": 2, "roms": [{
        "name": "scripted", "title": "Scripted", "mach": "hikaru",
        "sections": [
            {"name": "bootrom", "type": "concatenate", "data": [{"name": "boot", "size": 2097152}]},
            {"name": "mie", "type": "concatenate", "data": [{"name": "mie", "size": 2048}]}],
        )" + cabinet + "}]}");
}

}  // namespace ivra::hikaru
