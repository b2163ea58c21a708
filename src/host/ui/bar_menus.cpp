/*
 * Draws the file, debug and about menus from the current state in BarContext, and provides the
 * helpers that they are built from. A clicked item usually hands a request to bar.ask(), but the
 * log item changes the run options directly. begin_bar_menu() stores the room for text in the new
 * menu's own ImGui storage, from which bar_text_room() and fitted_name() read it while that menu
 * is being filled.
 */
#include "host/ui/bar_menus.h"

#include <algorithm>

#include "base/version.h"
#include "machine/hikaru/cabinet/card/reader.h"

namespace ivra {

namespace {

using What = Request::What;

// Adds an invisible space after each "#". Otherwise, ImGui would cut off the name at the first "##".
std::string shown_name(std::string_view label) {
    std::string name;
    for (const char c : label) {
        name += c;
        if (c == '#') name += "\u200B";
    }
    return name;
}
// `number` makes the name unique if the label is empty or repeated.
std::string item_name(std::string_view label, int number) {
    // ImGui shows only what comes before "###" and builds the item's ID from the rest. The ID
    // therefore uses the unchanged label: "A" with number 2 becomes "A###A2".
    return shown_name(label) + "###" + std::string(label) + std::to_string(number);
}

}  // namespace

// --- Menus and their items

bool bar_item(std::string_view label, const BarItem& look, int number) {
    // ImGui needs text that ends with a null character, which a view does not promise, hence the
    // copy.
    const std::string shortcut(look.shortcut);
    return ImGui::MenuItem(item_name(label, number).c_str(), shortcut.c_str(), look.ticked, look.enabled);
}

bool bar_item(const BarContext& bar, Hotkey hotkey, std::string_view label, BarItem look) {
    // The hotkey's text replaces any shortcut that the caller has put into `look`.
    const std::string shortcut = first_key_text(bar.hotkeys[hotkey]);
    look.shortcut = shortcut;
    return bar_item(label, look);
}

static constexpr ImGuiID text_room = 1;  // each menu stores its bar_text_room() under this key

// Returns the maximum width of a text in a menu. `left` and `width` are the position and size of the menu's
// parent, which is the bar or another menu.
static float measure_text_room(float left, float width) {
    const float window = ImGui::GetIO().DisplaySize.x;
    if (width >= window) return window / 2;  // the parent is the bar, which is as wide as the window
    const ImGuiStyle& style = ImGui::GetStyle();
    const float tick = 1.2f * ImGui::GetFontSize() + style.ItemSpacing.x;
    // A menu can open on either side of its parent, so the wider side counts. With a window of
    // 1000, a parent at 100 and a width of 200, the sides have 100 and 700, so 700 is used before
    // the margins, scrollbar and tick are taken off.
    return std::max(left, window - left - width) - 2 * style.WindowPadding.x - style.ScrollbarSize - tick;
}

bool begin_bar_menu(const BarContext& bar, std::string_view label, bool enabled) {
    // Must be read before BeginMenu(), which makes the new menu the current window. Afterwards,
    // these calls would describe the menu instead of its parent.
    const float left = ImGui::GetWindowPos().x, width = ImGui::GetWindowWidth();
    if (!ImGui::BeginMenu(shown_name(label).c_str(), enabled)) return false;
    // BeginMenu() has made the menu the current window, so the value lands in this menu's storage,
    // and nested menus don't overwrite it.
    ImGui::GetStateStorage()->SetFloat(text_room, measure_text_room(left, width));
    const ImVec2 corner = ImGui::GetWindowPos(), size = ImGui::GetWindowSize();
    bar.widgets.draw_box({corner, {corner.x + size.x, corner.y + size.y}}, bar.widgets.scaled(6),
                         bar.widgets.colours.background, bar.widgets.colours.outline);
    return true;
}

// Call this only if begin_bar_menu() returned true, because ImGui allows EndMenu() only for an
// open menu.
void end_bar_menu() {
    ImGui::EndMenu();
}

// Gives 0 in a window for which begin_bar_menu() has stored nothing.
float bar_text_room() {
    return ImGui::GetStateStorage()->GetFloat(text_room);
}

std::string fitted_name(std::string_view name, float taken) {
    return shorten_middle(name, bar_text_room() - taken);
}

// --- FILE

static void draw_card_items(const BarContext& bar, const CardReader& reader) {
    using Position = CardReader::Position;
    const Position position = reader.position();
    if (position == Position::AtSlot) {
        if (bar_item(bar, Hotkey::Card, "Remove card")) bar.ask(What::MoveCard);
    } else {
        // Inserting needs an empty reader, a card in hand and an open slot. At any other position
        // than AtSlot, the item stays visible but grey.
        const bool goes_in = position == Position::NoCard && reader.card_in_hand() && reader.is_slot_open();
        if (bar_item(bar, Hotkey::Card, "Insert card", {.enabled = goes_in})) bar.ask(What::MoveCard);
    }
    // The card in hand can be exchanged only while the reader holds no card.
    if (begin_bar_menu(bar, "Card in hand", position == Position::NoCard)) {
        const std::string in_hand = reader.card_in_hand() ? card_name(reader.card_file()) : "";
        // The number -1 keeps this item's ID apart from a card that is itself named "None", since
        // cards count from 0. The request carries no card name, unlike those of the cards below.
        if (bar_item("None", {.ticked = !reader.card_in_hand()}, -1)) bar.ask(What::HoldCard);
        const std::vector<std::string> cards = card_names(reader.card_folder());
        // A disabled item cannot be clicked, so it serves as a line of text and its result is
        // ignored.
        if (cards.empty()) bar_item("The game dispenses new cards", {.enabled = false});
        // Numbers the cards, because fitted_name() may shorten two long names to the same text,
        // and equal IDs would make ImGui confuse the items.
        int number = 0;
        for (const std::string& card : cards)
            if (bar_item(fitted_name(card), {.ticked = card == in_hand}, number++))
                bar.ask(What::HoldCard, card);
        end_bar_menu();
    }
    ImGui::Separator();
}

void draw_file_menu(const BarContext& bar) {
    const bool plays = bar.world.game != nullptr;
    if (bar_item("Open game...")) bar.ask(What::OpenGame);
    if (bar_item(bar, Hotkey::CloseGame, "Close game", {.enabled = plays})) bar.ask(What::CloseGame);
    if (bar_item(bar, Hotkey::Reset, "Reset", {.enabled = plays})) bar.ask(What::Reset);
    ImGui::Separator();
    if (bar_item(bar, Hotkey::SaveState, "Save state", {.enabled = plays})) bar.ask(What::SaveState);
    if (bar_item(bar, Hotkey::LoadState, "Load state", {.enabled = plays && bar.status.has_state}))
        bar.ask(What::LoadState);
    ImGui::Separator();
    // Not every board has a card reader. draw_card_items() ends with its own separator, so without
    // a reader no second line appears here.
    if (bar.world.board && bar.world.board->card_reader())
        draw_card_items(bar, *bar.world.board->card_reader());
    if (bar_item(bar, Hotkey::Menu, "Settings...")) bar.ask(What::Settings);
    ImGui::Separator();
    if (bar_item(bar, Hotkey::Quit, "Quit")) bar.ask(What::Quit);
}

// --- DEBUG and ABOUT

void draw_debug_menu(const BarContext& bar) {
    if (bar_item(bar, Hotkey::Pause, "Pause",
                 {.ticked = bar.status.paused, .enabled = bar.world.game != nullptr}))
        bar.ask(What::Pause);
    const RunOptions& run = bar.world.choices.run();
    // Switching on stores "on", while switching off passes std::nullopt instead of a text. The
    // item is grey while verbose_given is set.
    if (bar_item("Detailed log (next launch)", {.ticked = run.verbose, .enabled = !run.verbose_given}))
        bar.world.choices.change(
            {{"log", "verbose", run.verbose ? std::nullopt : std::optional<std::string>("on")}});
}

void draw_about_menu(const BarContext& bar) {
    if (bar_item("About Ivra...")) bar.ask(What::About);
    ImGui::Separator();
    ImGui::Text("v%s", version);
}

}  // namespace ivra
