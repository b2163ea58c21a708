// The widgets of the menu's pages, the menu bar and the library. A widget shows a value and changes it in
// place:
//
//     void draw_sound_page(WidgetContext& widgets, SoundSettings& sound) {
//         widgets.begin_panel("SOUND");
//         widgets.row_slider({.label = "Volume"}, sound.volume, {0, 100}, percent(sound.volume));
//         const RowText text = {.label = "In the background", .help = "Also behind other windows."};
//         if (widgets.row_choice(text, {"Off", "On"}, sound.background)) ...  // it has just changed
//         widgets.end_panel();
//     }
//
// Widgets are drawn in the current Dear ImGui window. Rows are drawn at ImGui's cursor, and all other widgets
// at a position in pixels. Use scaled() for lengths that grow with the window. All texts have ImGui's font
// size. A label can be any text. It can be empty, and several widgets can have the same label.
#pragma once

#include <imgui.h>

#include <array>
#include <cmath>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/menu_kit/focus.h"
#include "host/menu_kit/icons.h"
#include "host/menu_kit/shapes.h"
#include "host/menu_kit/theme.h"
#include "host/render/menu_picture.h"

namespace ivra {

// The names of several choices, such as {"Off", "On"}. Any list of texts is converted automatically.
class Labels {
public:
    Labels(std::initializer_list<std::string_view> texts) : texts_(texts) {}
    template <class Texts>
    Labels(const Texts& texts) : texts_(std::begin(texts), std::end(texts)) {}

    operator std::span<const std::string_view>() const { return texts_; }

private:
    std::vector<std::string_view> texts_;
};

// The texts of a row. Only the label is required.
struct RowText {
    std::string_view label;
    std::string_view help = {};           // a sentence or two, shown at "(?)" and in the page's footer
    std::string_view help_line = {};      // a few words under the label, such as "at the next launch"
    std::string_view override_note = {};  // a warning that replaces the help line
    std::string_view note = {};  // why the value cannot be changed, such as "set on the command line: -x"
    bool disabled = false;
};

// An entry in a drop-down list.
struct ListItem {
    std::string label;
    std::string detail = {};  // a second line
    std::string tag = {};     // a short text at the right end
    bool tag_pill = false;    // draws a frame around the tag
    Icon icon = Icon::None;
    std::array<Colour, 4> swatches{};  // small coloured squares before the label; 0 for none
    bool disabled = false;
};
std::vector<ListItem> list_items(const Labels& labels);

struct Range {
    int32_t min, max;
};

struct Tab {
    std::string_view label;
    Icon icon;
};

enum class ButtonKind : uint8_t { Normal, Quiet, Danger };
struct ButtonLook {
    Icon icon = Icon::None;
    bool highlighted = false;
    ButtonKind kind = ButtonKind::Normal;
    std::string_view id = {};  // keeps the focus on the button if its label changes
};

struct ComboLook {
    Icon icon = Icon::None;          // icon in the closed box
    std::string_view footnote = {};  // text under the open list
    std::string_view help = {};      // help text while the box has the focus
};

// Draws the widgets of one frame. MenuKit::begin_frame() creates this object.
class WidgetContext {
public:
    const ThemeColours& colours;
    MenuFocus* const focus;  // null if keys and pads can't reach these widgets

    WidgetContext(const ThemeColours& theme, float scale, MenuFocus* its_focus,
                  std::vector<std::shared_ptr<const MenuImage>>& images)
        : colours(theme), focus(its_focus), scale_(scale), images_(images) {}

    // Scales a length and rounds it to whole pixels, so that lines are sharp.
    float scaled(float length) const { return std::round(length * scale_); }
    float hairline() const { return scaled(1); }  // width of a thin line; 1 pixel, or more in large windows

    // --- Panels are frames around rows. A title is optional.
    void panel_title(std::string_view title);
    void begin_panel(std::string_view title);
    void end_panel();
    void titled_text(std::string_view title, std::string_view text);  // a paragraph under a title

    // --- Rows of a panel. These functions return true if the player has just changed the value. If `index`
    // is out of range, such as -1, no choice is selected.
    bool row_choice(const RowText& text, const Labels& labels, int32_t& index);           // side by side
    bool row_choice(const RowText& text, const Labels& labels, bool& second);             // for two choices
    bool row_list(const RowText& text, std::span<const ListItem> items, int32_t& index);  // a drop-down list
    // For choices with long names. Shows the current choice, `now`, and a button that opens the list.
    bool row_long_list(const RowText& text, std::string_view now, const Labels& choices, int32_t& index);
    bool row_slider(const RowText& text, int32_t& value, const Range& range, std::string_view value_text);
    // Shows `value` and a button. True if the button was pressed.
    bool row_button(const RowText& text, std::string_view value, std::string_view button);
    // Shows `value` and an optional tag.
    void row_value(const RowText& text, std::string_view value, std::string_view tag = {});
    // True if the row that was just drawn is under the mouse pointer or has the focus. Pages use this to show
    // an explanation of the row.
    bool row_is_looked_at() const { return row_has_focus_ || row_is_pointed_at_; }
    bool row_is_pointed_at() const { return row_is_pointed_at_; }  // the mouse pointer is on the row
    bool row_has_focus() const { return row_has_focus_; }

    // Use begin_row() and end_row() for a row whose control the page draws itself:
    //     const Row row = widgets.begin_row(text, widgets.labels_size(labels));
    //     widgets.segmented(row.control, labels, index, row.enabled);
    //     widgets.end_row(row);
    struct Row {
        Box box;
        ImVec2 control;  // the control's top left corner
        bool enabled;    // if false, draw the control greyed out
        bool focused;
    };
    Row begin_row(const RowText& text, const ImVec2& control_size, bool takes_focus = true);
    void end_row(const Row& row);

    // --- Focus. Registers an item that keys and pads can reach. Names must be unique on a page, because they
    // become ImGui IDs. Returns true if the item has the focus. The player's input for the item is then in
    // focus->press and focus->right.

    // Also draws a ring around the item if it has the focus. The ring is `outset` pixels larger than `box` on
    // each side.
    bool focus_item(std::string_view name, const Box& box, float outset, std::string_view help = {});
    bool focus_item(std::string_view name, std::string_view help = {});  // draws no ring
    // True if the mouse pointer is on a widget that can be clicked. Only widgets that were already drawn in
    // this frame count.
    bool is_mouse_on_item() const;

    // --- Areas that scroll to keep the focused item visible. If the first item has the focus, the area
    // scrolls up as far as possible. If the last item has the focus, it scrolls down as far as possible. An
    // area without items scrolls with each step up or down.
    void begin_scrolling(const char* id, const ImVec2& size);
    void end_scrolling();

    // --- Choices and lists
    ImVec2 labels_size(const Labels& labels) const;  // the size of a segmented() widget
    bool segmented(const ImVec2& place, const Labels& labels, int32_t& index, bool enabled = true);
    bool combo(std::string_view id, const ImVec2& place, float width, std::span<const ListItem> items,
               int32_t& index, const ComboLook& look = {}, bool enabled = true);
    ImVec2 slider_size(std::string_view value_text, std::string_view widest_text) const;
    bool track_slider(const ImVec2& place, int32_t& value, const Range& range, std::string_view value_text,
                      bool focused, bool enabled = true);

    // --- Buttons
    ImVec2 button_size(std::string_view label, Icon icon = Icon::None) const;
    bool button(std::string_view label, const ImVec2& place, const ButtonLook& look = {});
    // Like button(), but this button never gets the focus. The player has to click it.
    bool draw_button(std::string_view label, const ImVec2& place, const ButtonLook& look = {});
    bool strip_button(std::string_view id, const ImVec2& place, bool right);  // a round "‹" or "›" button

    // --- Labels for keys and pad buttons, and small tags
    ImVec2 keycap_size(std::string_view text) const;
    void draw_keycap(const ImVec2& place, std::string_view text);
    ImVec2 pill_size(std::string_view text) const;
    enum class Pill : uint8_t { Dim, Strong, Selected };
    void draw_pill(const ImVec2& place, std::string_view text, Pill look);

    // --- The rest
    // Draws a line of centred tabs, with up to two key caps beside them. True if the page changed.
    bool tabs(std::span<const Tab> tabs, int32_t& page, bool only_current_label, const Labels& keycaps);
    void tooltip(std::string_view text) const;  // appears next to the mouse pointer
    void draw_image(const Box& box, const std::shared_ptr<const MenuImage>& image, float opacity = 1);
    // Draws a filled and outlined box with cut corners.
    void draw_box(const Box& box, float cut, Colour fill, Colour outline);

private:
    class RowLabel;
    struct ValueRow {
        Row row;
        float middle;  // y position of the text's middle
    };

    void push_id(std::string_view label);
    void pop_id();
    void draw_ring(const Box& box);
    // Begins a row and draws its value. `side` is the size of the button or tag that the caller draws to the
    // right of the value.
    ValueRow begin_value_row(const RowText& text, std::string_view value, const ImVec2& side,
                             bool takes_focus);
    float combo_width(std::span<const ListItem> items) const;
    void open_list(const ImVec2& place, float min_width, float flip_bottom, std::span<const ListItem> items,
                   int32_t& index, std::string_view footnote);
    void draw_list_item(const Box& box, const ListItem& item, bool is_current);
    float swatches_width(const ListItem& item) const;
    void draw_swatches(const ImVec2& place, const ListItem& item);

    const float scale_;
    std::vector<std::shared_ptr<const MenuImage>>& images_;  // images that this frame shows
    std::vector<ImGuiID> ids_;                               // IDs of the labels in this frame
    std::vector<size_t> scrolling_;  // index of the first item in each open scrolling area
    Box focused_;                    // box of the focused item
    ImVec2 panel_origin_;
    Box button_box_;  // the button of the last row with a button
    bool first_row_ = true;
    bool row_has_focus_ = false, row_is_pointed_at_ = false;
};

}  // namespace ivra
