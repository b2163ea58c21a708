#include "app/loading.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <optional>
#include <utility>

#include "host/ui/menus.h"
#include "library/game_loading.h"
#include "library/json.h"
#include "library/machines.h"

namespace ivra {

namespace {

using namespace std::chrono_literals;

// The loading picture is shown only if loading takes longer than this.
constexpr auto until_picture = 300ms;

class LoadingScreen {
public:
    LoadingScreen(const Host& host, std::string title)
        : host_(host),
          title_(std::move(title)),
          no_game_(nothing_after(host.gamepads.game)),
          controls_(host.keyboard, host.gamepads, no_game_, host.choices.settings()),
          menus_({host.games, host.choices, host.display, host.keyboard, controls_, host.dialog, &no_game_}) {
    }

    // Handles the player's input, and waits a moment. Empty if loading should go on.
    std::optional<RunEnd> rest() {
        using What = Request::What;
        for (Request request; (request = menus_.next()).what != What::Frame;) {
            if (request.what == What::Quit) return RunEnd::Quit;
            const bool is_menu_key = request.what == What::Settings;  // a loading game has no menu yet
            if (is_menu_key || request.what == What::CloseGame) return RunEnd::Closed;
            if (request.what == What::PlayGame) {
                host_.next_game = {request.text, request.folder};
                return RunEnd::OtherGame;
            }
        }
        if (menus_.take_redraw()) host_.display.show_loading(title_);
        menus_.rest();
        return {};
    }

private:
    // While the new game is loading, `controls_` gets this empty game. It has the last game's name, because
    // the players may lose their pads when the name changes.
    static Game nothing_after(const std::string& last) {
        Game game;
        game.name = last;
        game.is_played = false;
        return game;
    }

    const Host& host_;
    const std::string title_;
    const Game no_game_;
    Controls controls_;
    Menus menus_;
};

// Logs ROM sections that the board does not use. Their names may be misspelt.
void tell_unknown_sections(const Game& game) {
    const auto memories = machine_traits(game.mach).memories;
    for (const auto& [section, bytes] : game.roms) {
        if (memories.empty() || std::ranges::count(memories, section)) continue;
        std::fprintf(stderr,
                     "game '%s': its board has no memory '%s', so that section is left out; it can be %s\n",
                     game.name.c_str(), section.c_str(), name_choices(memories).c_str());
    }
}

}  // namespace

std::variant<Game, RunEnd> load_game(const Host& host, const RunOptions& options, const std::string& name) {
    const auto fail = [&](const char* reason) {
        std::fprintf(stderr, "ERROR: failed to load '%s': %s\n", name.c_str(), reason);
        return RunEnd::NotStarted;
    };
    if (!host.games.find(name)) return fail("game name not in game list");
    GameLoading loading(host.games, name, {options.rom_dir, options.bios_dir, options.opened_dir});
    if (!loading.has_ended(until_picture)) {
        const auto description = game_description(host.games, name);
        LoadingScreen screen(host, description ? description->title : name);
        while (!loading.has_ended(0ms))
            if (const auto end = screen.rest()) return *end;
    }
    auto game = loading.take();
    if (!game) return fail("can't load game files");
    tell_unknown_sections(*game);
    return std::move(*game);
}

}  // namespace ivra
