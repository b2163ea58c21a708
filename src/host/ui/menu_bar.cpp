/*
 * Draws the bar with ImGui and decides which events belong to it and which go on to the game. Over
 * a game, draw() first makes or drops pointer_, whose existence means that the bar is visible, and
 * then draws the bar and a message. Each frame notes whether a menu is open, whether the pointer
 * is over the bar, and where the bar ends. handle_event() judges clicks, wheel turns and keys by
 * this state, so it relies on the frame before. In the library, the caller owns the frame and
 * draw_in() only adds to it.
 */
#include "host/ui/menu_bar.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "base/text.h"
#include "host/ui/navigation.h"

namespace ivra {

namespace {

// The fade is part of the message time: a message is opaque for 3500 ms and fades during the last
// 500.
constexpr uint64_t shown_after_movement = 2500, message_time = 4000, message_fade = 500;  // ms

struct BarMenu {
    const char* title;
    void (*draw)(const BarContext& bar);
};
// The order matters beyond the layout: the number given to MenuBar::show() is an index into this
// array, so 0 opens FILE and 6 opens ABOUT.
constexpr std::array bar_menus = {BarMenu{"FILE", draw_file_menu},       BarMenu{"INPUT", draw_input_menu},
                                  BarMenu{"DISPLAY", draw_display_menu}, BarMenu{"AUDIO", draw_audio_menu},
                                  BarMenu{"LINK", draw_link_menu},       BarMenu{"DEBUG", draw_debug_menu},
                                  BarMenu{"ABOUT", draw_about_menu}};

// Sets the style of the whole bar while this object exists.
class BarStyle {
public:
    // Pushes onto ImGui's style stacks, so the object must be made after the frame has begun and
    // destroyed before it ends. As a local variable in draw_bar(), it also restores the style on
    // an early return.
    explicit BarStyle(const WidgetContext& widgets) {
        const ThemeColours& c = widgets.colours;
        const std::pair<ImGuiCol, Colour> colours[] = {{ImGuiCol_WindowBg, 0},
                                                       {ImGuiCol_PopupBg, 0},
                                                       {ImGuiCol_Border, 0},
                                                       {ImGuiCol_NavCursor, 0},
                                                       {ImGuiCol_MenuBarBg, faded(c.background, 0.96f)},
                                                       {ImGuiCol_Text, c.text},
                                                       {ImGuiCol_TextDisabled, c.dim_text},
                                                       {ImGuiCol_Separator, c.divider},
                                                       {ImGuiCol_Header, c.hover},
                                                       {ImGuiCol_HeaderHovered, c.hover},
                                                       {ImGuiCol_HeaderActive, c.hover},
                                                       {ImGuiCol_FrameBg, c.hover},
                                                       {ImGuiCol_FrameBgHovered, c.hover},
                                                       {ImGuiCol_FrameBgActive, c.hover},
                                                       {ImGuiCol_CheckMark, c.accent},
                                                       {ImGuiCol_SliderGrab, c.accent},
                                                       {ImGuiCol_SliderGrabActive, c.accent}};
        for (const auto& [which, colour] : colours) ImGui::PushStyleColor(which, colour);
        colours_ = static_cast<int>(std::size(colours));

        const float padding = std::round(widgets.scaled(5));
        ImGui::PushStyleVar(ImGuiStyleVar_FramePadding, {widgets.scaled(7), widgets.scaled(5)});
        ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {widgets.scaled(10), widgets.scaled(3)});
        ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {padding, padding});
        for (const ImGuiStyleVar flat :
             {ImGuiStyleVar_WindowBorderSize, ImGuiStyleVar_PopupBorderSize, ImGuiStyleVar_PopupRounding,
              ImGuiStyleVar_FrameRounding, ImGuiStyleVar_GrabRounding})
            ImGui::PushStyleVar(flat, 0);
    }
    ~BarStyle() {
        // The constructor pushes three variables with two values and five flat ones, 3 + 5 = 8.
        // This number must change together with those pushes, or ImGui's stack is left unbalanced.
        ImGui::PopStyleVar(8);
        ImGui::PopStyleColor(colours_);
    }
    BarStyle(const BarStyle&) = delete;
    BarStyle& operator=(const BarStyle&) = delete;

private:
    int colours_;
};

// "Paused" takes precedence over the speed. The speed is left out until there is a positive rate;
// 59.94 is shown as "60 fps".
std::string status_text(const BarContext& bar) {
    if (bar.status.paused) return bar.status.title + "  ·  paused";
    const double rate = bar.world.display.frame_rate();
    if (!bar.world.choices.run().display.show_speed || rate <= 0) return bar.status.title;
    return bar.status.title + format_text("  ·  %.0f fps", rate);
}

}  // namespace

// --- When it shows

void MenuBar::show(std::optional<int32_t> open_menu) {
    // Only sets the time. The bar itself appears when draw() next calls show_or_hide(). A call
    // without a menu keeps a menu that was already asked for.
    shown_until_ = SDL_GetTicks() + shown_after_movement;
    if (open_menu) open_menu_ = open_menu;
}

// Also clears what is_in_use() looks at. With the pressed buttons forgotten, the release of a
// button that was pressed on the bar is no longer claimed by it. A message stays visible.
void MenuBar::hide() {
    shown_until_ = 0;
    pointer_.reset();
    is_open_ = is_over_ = false;
    pressed_buttons_ = 0;
}

void MenuBar::show_or_hide() {
    // is_in_use() is false without a pointer, so it can keep the bar visible beyond its time, but
    // can't make it appear.
    const bool is_wanted = SDL_GetTicks() < shown_until_ || is_in_use();
    if (is_wanted && !pointer_)
        pointer_.emplace(world_.display.sdl_window());
    else if (!is_wanted && pointer_)
        hide();
}

// --- Events

// True while one of the bar's menus is open, wherever the pointer is.
bool MenuBar::hears_keys() const {
    return (!world_.game || pointer_) && menu_.kit().has_popup();
}

bool MenuBar::handle_event(const SDL_Event& event) {
    const bool is_in_library = !world_.game;
    const auto give = [&] {
        if (pointer_ || is_in_library) menu_.kit().handle_event(event);
    };
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN: {
            // Decided at the first press and kept for the repeats. If Escape is held and closes
            // the menu, its repeats still stay here and don't reach the game.
            if (!event.key.repeat) hears_key_ = hears_keys();
            if (!hears_key_) return false;
            const auto hotkey = world_.hotkeys.match({event.key.key, event.key.mod});
            const bool types = menu_.kit().takes_text();
            // These hotkeys work even while a menu is open. The one that closes the game gives way
            // to typing, since its key may be part of the text.
            if (!event.key.repeat && (hotkey == Hotkey::Quit || hotkey == Hotkey::FullScreen ||
                                      (hotkey == Hotkey::CloseGame && !types)))
                return false;
            // Escape closes the menu together with its submenus. ImGui would close only the submenu, which
            // would open again at once under the mouse.
            if (event.key.key == SDLK_ESCAPE && is_open_ && !types)
                menu_.kit().close_popups();
            else
                give();
            return true;
        }
        case SDL_EVENT_KEY_UP:  // the menu kit needs the release even if the bar is gone
            if (hears_key_ || pointer_ || is_in_library) menu_.kit().handle_event(event);
            // The release goes on to the caller too. Otherwise, a key pressed before the menu
            // opened would seem to be held forever.
            return false;
        default: break;
    }
    if (is_in_library) {  // the kit needs these events, because it also draws the library
        give();
        return false;
    }
    switch (event.type) {
        case SDL_EVENT_MOUSE_MOTION:
            if ((event.motion.xrel != 0 || event.motion.yrel != 0) && !world_.controls.is_cursor_hidden())
                show();
            give();
            return false;
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
            // An open menu takes clicks anywhere, so that a click beside it doesn't reach the
            // game. The height is compared as well because is_over_ is only as recent as the last
            // frame.
            if (!pointer_ || (!is_open_ && !is_over_ && event.button.y >= height_)) return false;
            pressed_buttons_ |= 1u << event.button.button;
            give();
            return true;
        case SDL_EVENT_MOUSE_BUTTON_UP: {
            const uint32_t button = 1u << event.button.button;
            // A release belongs to whoever got the press, even if the pointer has left the bar in
            // between.
            const bool was_pressed_here = (pressed_buttons_ & button) != 0;
            pressed_buttons_ &= ~button;
            give();
            return was_pressed_here;
        }
        case SDL_EVENT_MOUSE_WHEEL: give(); return is_open_;
        case SDL_EVENT_WINDOW_MOUSE_LEAVE:
            // The bar goes at the next draw(), unless it is still in use.
            shown_until_ = 0;
            give();
            return false;
        case SDL_EVENT_TEXT_INPUT:
        case SDL_EVENT_TEXT_EDITING:
        case SDL_EVENT_WINDOW_MOUSE_ENTER:
        case SDL_EVENT_WINDOW_FOCUS_GAINED:
        case SDL_EVENT_WINDOW_FOCUS_LOST: give(); return false;
        default: return false;
    }
}

// --- Frames

void MenuBar::say(std::string message) {
    message_ = std::move(message);
    message_end_ = SDL_GetTicks() + message_time;
}

bool MenuBar::take_step(MenuStep step) {
    // During a game, pad steps are refused even if a menu is open. In the library, they are
    // collected until take_steps() hands them to the next frame.
    if (world_.game || !menu_.kit().has_popup()) return false;
    if (step == MenuStep::Back)
        menu_.kit().close_popups();
    else
        add_step(steps_, step);
    return true;
}

void MenuBar::draw_in(WidgetContext& widgets, const BarStatus& status) {
    if (SDL_GetTicks() >= message_end_) message_.clear();
    draw_bar(widgets, status);
    if (!message_.empty()) draw_message(widgets, message_, message_opacity());
}

std::shared_ptr<const MenuPicture> MenuBar::draw(const BarStatus& status) {
    // Must come first, since everything below depends on whether pointer_ exists.
    show_or_hide();
    if (SDL_GetTicks() >= message_end_) message_.clear();
    // In full screen, there is no window title to say that the game is paused.
    const bool looks_frozen = status.paused && world_.display.is_full_screen();
    if (!shows() && !looks_frozen) return {};
    MenuKit& kit = menu_.kit();
    WidgetContext widgets = kit.begin_frame(
        {.theme = &menu_theme(world_.choices.menu().theme), .ignores_input = !pointer_.has_value()});
    if (pointer_) draw_bar(widgets, status);
    if (!message_.empty())
        draw_message(widgets, message_, message_opacity());
    else if (looks_frozen)
        draw_message(widgets, "Paused", 1);
    auto picture = kit.end_frame();
    if (pointer_) is_over_ = kit.wants_mouse();
    return picture;
}

void MenuBar::draw_bar(WidgetContext& widgets, const BarStatus& status) {
    std::string notice;
    const BarContext bar = {widgets, world_, world_.controls.hotkeys(), status, notice};
    const ThemeColours& colours = widgets.colours;
    const BarStyle style(widgets);
    // Found anew in each frame. It is cleared before the early return, so that a bar that isn't
    // drawn never counts as open.
    is_open_ = false;
    if (!ImGui::BeginMainMenuBar()) return;
    // Taken while the bar is the current window, so that the line under an open title is drawn
    // into the bar and not into the menu.
    ImDrawList& list = window_list();
    const ImVec2 corner = ImGui::GetWindowPos(), size = ImGui::GetWindowSize();
    const float bottom = corner.y + size.y;
    list.AddRectFilled({corner.x, bottom - widgets.hairline()}, {corner.x + size.x, bottom}, colours.divider);

    // The wish lasts for one frame. If it stayed, the menu would open again each time the player
    // closed it.
    const auto open_menu = std::exchange(open_menu_, {});
    for (size_t i = 0; i < bar_menus.size(); ++i) {
        const BarMenu& menu = bar_menus[i];
        if (open_menu == static_cast<int32_t>(i)) ImGui::OpenPopup(menu.title);
        const float spacing = ImGui::GetStyle().ItemSpacing.x;
        // Measured before the title moves the cursor. With a spacing of 10, the cursor at 100 and
        // a title 40 wide, the accent line runs from 95 to 155.
        const float left = ImGui::GetCursorScreenPos().x - spacing / 2;
        ImGui::PushStyleColor(ImGuiCol_Text, colours.soft_text);
        const bool is_open = begin_bar_menu(bar, menu.title);
        // Ends the softer colour before the menu's contents are drawn, and also for closed menus.
        ImGui::PopStyleColor();
        if (!is_open) continue;
        is_open_ = true;
        const float middle = bottom - widgets.scaled(1);
        list.AddRectFilled({left, middle - widgets.scaled(1)},
                           {left + text_width(menu.title) + 2 * spacing, middle + widgets.scaled(1)},
                           colours.accent);
        menu.draw(bar);
        end_bar_menu();
    }

    const float right = corner.x + size.x - widgets.scaled(7);
    // The titles may leave no room in a narrow window; the width is then 0 rather than negative.
    const std::string text =
        ellipsize_text(status_text(bar), std::max(right - ImGui::GetCursorScreenPos().x, 0.0f));
    draw_text(list, {right - text_width(text), corner.y + (size.y - ImGui::GetFontSize()) / 2},
              colours.dim_text, text);
    height_ = bottom;
    ImGui::EndMainMenuBar();
    // Both callers draw the message after the bar, so a notice from a menu appears in the same
    // frame.
    if (!notice.empty()) say(notice);
}

float MenuBar::message_opacity() const {
    // The times are unsigned, so the clock is capped at the end; a late call gives 0, not a huge
    // number. With 250 ms left, the opacity is 0.5.
    const auto left = static_cast<float>(message_end_ - std::min(SDL_GetTicks(), message_end_));
    return std::min(left / static_cast<float>(message_fade), 1.0f);
}

void MenuBar::draw_message(const WidgetContext& widgets, const std::string& message, float opacity) {
    const ImVec2 display = ImGui::GetIO().DisplaySize;
    // All measures follow the text size. At a height of 1080, the text is 26 high, the margin 24,
    // the padding 20 and the rest 12, so the box reaches from 1006 to 1056.
    const float size = std::max(std::round(0.024f * display.y), 13.0f);
    const float margin = std::round(0.92f * size), padding = std::round(0.77f * size);
    const float rest = std::round(0.46f * size);
    ImDrawList& list = *ImGui::GetForegroundDrawList();

    // Must precede the measuring below, which uses the current font size.
    ImGui::PushFont(nullptr, size);
    const std::string text = ellipsize_text(message, display.x - 2 * (margin + padding));
    const float width = std::round(text_width(text));
    const Box box = {{margin, display.y - margin - size - 2 * rest},
                     {margin + 2 * padding + width, display.y - margin}};
    fill_box(list, box, rest, faded(widgets.colours.background, opacity));
    outline_box(list, box, rest, faded(widgets.colours.outline, opacity), widgets.hairline());
    draw_text(list, {box.min.x + padding, box.min.y + rest}, faded(widgets.colours.text, opacity), text);
    ImGui::PopFont();
}

}  // namespace ivra
