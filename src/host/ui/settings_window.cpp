/*
 * Draws one frame of the settings window: tabs at the top, the page in a scrolling area, help and
 * exit hints in a footer. The footer is measured first and placed from the bottom edge upwards,
 * and the page gets the height that is left. The same measuring function serves both the layout
 * and the drawing of the footer. A click on a tab takes effect at the end of the frame, while a
 * clicked exit hint is returned to the caller as a hotkey. The hint texts are built separately and
 * come in through the window's texts.
 */
#include "host/ui/settings_window.h"

#include <algorithm>
#include <cmath>

#include "host/input/devices/pad_families.h"
#include "host/menu_kit/menu_kit.h"

namespace ivra {

namespace {

// The box is centred, with its corner rounded to whole pixels: a display 1280 wide and a window
// 1001 wide give 139.5, so the left edge is at 140.
Box window_box(const ImVec2& display) {
    const MenuSize size = menu_size(display.x, display.y);
    const ImVec2 corner = {std::round((display.x - size.width) / 2),
                           std::round((display.y - size.height) / 2)};
    return {corner, {corner.x + size.width, corner.y + size.height}};
}

// Both the measuring and the drawing of the hints use this gap. They have to agree, or the row
// would not end at the footer's right edge.
constexpr std::string_view between_ways = "    ";

// Gaps count only between hints: widths of 50 and 70 with a gap of 12 give 132. An empty list
// gives 0.
float ways_width(const std::vector<ExitHint>& ways) {
    float width = 0;
    for (const ExitHint& way : ways)
        width += (width > 0 ? text_width(between_ways) : 0) + text_width(way.text);
    return width;
}

// If the player has clicked an exit hint, returns its hotkey.
std::optional<Hotkey> draw_ways_out(const WidgetContext& widgets, ImVec2 place,
                                    const std::vector<ExitHint>& ways) {
    std::optional<Hotkey> clicked;
    for (const ExitHint& way : ways) {
        const ImVec2 size = {text_width(way.text), ImGui::GetFontSize()};
        ImGui::SetCursorScreenPos(place);
        // The button only takes the mouse, and the text is drawn over it afterwards, because
        // IsItemHovered() asks about the last item. The text is also the button's ID, so two hints
        // need different texts.
        if (ImGui::InvisibleButton(way.text.c_str(), size)) clicked = way.hotkey;
        draw_text(window_list(), place,
                  ImGui::IsItemHovered() ? widgets.colours.text : widgets.colours.dim_text, way.text);
        place.x += size.x + text_width(between_ways);
    }
    return clicked;
}

// The space for the help text. Usually, the help text is to the left of the exit hints. If it would need more
// than three lines there, it is above the exit hints.
struct HelpRoom {
    float width;
    float below;  // the height of the exit hints if they are below the help text, otherwise 0
};

HelpRoom help_room(const WidgetContext& widgets, float width, const std::string& help,
                   const std::vector<ExitHint>& ways) {
    if (ways.empty()) return {width, 0};
    const float line = ImGui::GetFontSize(), beside = width - widgets.scaled(10) - ways_width(ways);
    // With a font size of 20, help up to 60 high stays beside the hints. Help of 80 gets the full
    // width, and the hints take a line of 20 below it.
    return wrapped_height(help, beside) <= 3 * line ? HelpRoom{beside, 0} : HelpRoom{width, line};
}

std::optional<Hotkey> draw_footer(WidgetContext& widgets, const Box& footer, MenuPage& page,
                                  const std::string& help, const std::vector<ExitHint>& ways) {
    const auto [width, below] = help_room(widgets, footer.size().x, help, ways);
    const Box room = {footer.min, {footer.min.x + width, footer.max.y - below}};
    const float help_top = room.min.y + (room.size().y - wrapped_height(help, width)) / 2;
    // A page that draws the footer itself returns true, and the help text is then left out.
    if (!page.draw_footer(widgets, room))
        draw_wrapped_text(window_list(), {room.min.x, help_top}, widgets.colours.soft_text, help, width);
    // Hints beside the help are centred in the whole footer: in a height of 60 with a font size of
    // 20, they start 40 above the bottom. Below the help, they fill just the last line.
    const float ways_height = below > 0 ? below : footer.size().y;
    return draw_ways_out(
        widgets, {footer.max.x - ways_width(ways), footer.max.y - (ways_height + ImGui::GetFontSize()) / 2},
        ways);
}

}  // namespace

std::optional<Hotkey> draw_settings_window(WidgetContext& widgets, MenuTab& tab, MenuPage& page,
                                           const PageSteps& steps, const WindowTexts& texts) {
    const ImVec2 display = ImGui::GetIO().DisplaySize;
    const Box window = window_box(display);
    const ImVec2 size = window.size();
    ImGui::SetNextWindowPos(window.min);
    ImGui::SetNextWindowSize(size);
    ImGui::Begin("Ivra", nullptr,
                 ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoBackground |
                     ImGuiWindowFlags_NoScrollWithMouse | ImGuiWindowFlags_NoSavedSettings);
    widgets.draw_box(window, widgets.scaled(8), widgets.colours.window, widgets.colours.outline);

    // The tabs change this copy. `page` still belongs to the old tab, so `tab` must keep its value
    // until the page has been drawn under its own ID.
    auto chosen = static_cast<int32_t>(tab);
    // 1024×768 is tall, since 1024 is less than 1152. 1280×800 is not.
    const bool is_tall = display.x < 1.5f * display.y;
    std::vector<std::string_view> keycaps;
    if (!page.watches_pads()) keycaps = {texts.page_before, texts.page_after};
    std::vector<Tab> tabs;
    // `chosen` is a MenuTab number and also a place in this list, so page_kinds has to be in the
    // order of MenuTab.
    for (const PageKind& kind : page_kinds) tabs.push_back(kind.tab);
    widgets.tabs(tabs, chosen, is_tall, keycaps);
    const ImVec2 below_tabs = ImGui::GetCursorScreenPos();
    const float line_top = below_tabs.y + widgets.scaled(2);
    draw_faded_bar(window_list(),
                   {{window.min.x + 0.04f * size.x, line_top},
                    {window.max.x - 0.04f * size.x, line_top + widgets.hairline()}},
                   faded(widgets.colours.accent, 0.85f), 0.08f);
    // Drawing into the window's list does not move the cursor, so this makes room for the line
    // above.
    ImGui::Dummy({0, widgets.scaled(9)});

    const std::string help = texts.help.empty() || page.fills_footer() ? page.hint() : texts.help;
    const float margin = widgets.scaled(10);
    // Measured with the exit hints even if this frame hides them, so that hiding them does not
    // wrap the help differently here.
    const HelpRoom room = help_room(widgets, size.x - 2 * margin, help, texts.exit_hints);
    const float footer_height = std::max(
        {ImGui::GetFontSize(), wrapped_height(help, room.width) + room.below, page.footer_height(widgets)});
    const Box footer = {{window.min.x + margin, window.max.y - widgets.scaled(6) - footer_height},
                        {window.max.x - margin, window.max.y - widgets.scaled(6)}};
    const float rule = footer.min.y - widgets.scaled(6);

    // A click that answers a question in the footer must not also click an exit hint. The exit hints appear
    // under the mouse as soon as the question is gone.
    const bool clicked_while_full = page.fills_footer() && ImGui::IsMouseClicked(ImGuiMouseButton_Left);

    // Each page keeps its own scroll position.
    ImGui::PushID(static_cast<int>(tab));
    // The height stays positive even if the tabs and the footer leave no room. For a child window,
    // ImGui takes zero or less to mean the remaining space.
    widgets.begin_scrolling("page", {0, std::max(rule - ImGui::GetCursorScreenPos().y, 1.0f)});
    page.draw(widgets, steps);
    ImGui::Dummy({0, widgets.scaled(4)});
    widgets.end_scrolling();
    ImGui::PopID();

    window_list().AddRectFilled({window.min.x, rule}, {window.max.x, rule + widgets.hairline()},
                                widgets.colours.divider);
    // The page is asked again after it was drawn, because drawing it can change the answer. Either
    // answer is enough to hide the hints for this frame.
    const bool has_ways = !clicked_while_full && !page.fills_footer();
    const auto left_by =
        draw_footer(widgets, footer, page, help, has_ways ? texts.exit_hints : std::vector<ExitHint>());
    ImGui::End();
    tab = static_cast<MenuTab>(chosen);
    return left_by;
}

std::vector<ExitHint> exit_hints(const Hotkeys& hotkeys, const MenuPage& page, bool plays,
                                 std::optional<int> pad_kind) {
    const auto name = [&](const HotkeySlot& slot) -> std::string {
        if (!pad_kind) return first_key_text(slot);
        // An empty name makes add() leave the hint out, so actions without a pad button are not
        // offered to a pad player.
        if (!slot.pad) return "";
        const std::string held = pad_button_label(*pad_kind, hotkeys.pad_button);
        // Other pad hotkeys are pressed together with the held button, so both labels are shown,
        // joined by a plus. The guide slot stands for the held button alone.
        return slot.pad == Hotkeys::guide_button ? held
                                                 : held + " + " + pad_button_label(*pad_kind, *slot.pad);
    };
    std::vector<ExitHint> ways;
    const auto add = [&](Hotkey hotkey, const std::string& what) {
        const std::string pressed = name(hotkeys[hotkey]);
        if (!pressed.empty()) ways.push_back({hotkey, pressed + ": " + what});
    };
    const std::string closes = page.back_does();
    add(Hotkey::Menu, !closes.empty() ? closes : plays ? "back to the game" : "back to the library");
    // During a test, only the hint for the menu key is given.
    if (page.is_testing()) return ways;
    if (plays) add(Hotkey::CloseGame, "close game");
    add(Hotkey::Quit, "quit");
    return ways;
}

}  // namespace ivra
