// The library of games, which Ivra shows when no game is running.
//
//     const ChosenGame chosen = Library(world, last_game, failed_game).run();
//     if (chosen.name.empty()) ... the player has quit ...
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/ui/library/games.h"
#include "host/ui/menus.h"
#include "host/ui/opened_game.h"

namespace ivra {

class Library {
public:
    // `selected`: the last game played. `failed`: a game that did not start. Both may be empty.
    Library(const MenuWorld& world, std::string selected, std::string failed);

    ChosenGame run();

private:
    static constexpr int32_t frames_to_settle = 3;  // ImGui must measure the list before it can scroll
    enum class FolderButton : uint8_t { Games, Bios };

    // --- library.cpp
    void carry_out(const Request& request);
    void rest();
    void take_step(MenuStep step);
    void open_menu(std::optional<MenuTab> tab = {});
    void pick_folder(FolderButton folder);
    void look_for_games();
    void choose_shown();
    void play();
    std::vector<FolderButton> folder_buttons() const;
    const LibraryGame* selected() const;

    // --- screen.cpp
    void draw();
    void draw_games(WidgetContext& widgets, const Box& area);
    void draw_tile(WidgetContext& widgets, const Box& box, const LibraryGame& game);
    void draw_details(WidgetContext& widgets, const Box& area);
    float draw_folders(WidgetContext& widgets, const Box& area);

    Menus menus_;
    MenuWorld& world_;
    std::optional<LibraryGames> games_;
    std::vector<const LibraryGame*> shown_;
    std::string selected_, failed_;

    // Index of the folder button with the focus. Empty if the focus is on the games. While a dialog is open,
    // the buttons are hidden. But the pressed button keeps the focus until the player comes back to this
    // window or presses another key. So if the dialog is slow to appear, a second press of Return starts no
    // game.
    std::optional<size_t> button_;
    size_t columns_ = 1;                           // games per row in the last frame
    int32_t frames_to_scroll_ = frames_to_settle;  // frames left to scroll to the selected game

    // The value of menus_.returns() at the last search. When the player returns to this window again, the
    // folders are searched again.
    uint32_t returns_ = 0;
    std::optional<ChosenGame> chosen_;
};

}  // namespace ivra
