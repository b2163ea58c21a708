// What pages, the menu's bar and the library are made of. A page shows a value and changes it in place:
//
//     void draw_sound_page(WidgetContext& widgets, SoundSettings& sound) {
//         widgets.begin_panel("SOUND");
//         widgets.row_slider({.label = "Volume"}, sound.volume, {0, 100}, percent(sound.volume));
//         const RowText text = {.label = "In the background", .help = "Also behind other windows."};
//         if (widgets.row_choice(text, {"Off", "On"}, sound.background)) ...  // it was just changed
//         widgets.end_panel();
//     }
//
// Widgets are placed in the Dear ImGui window that is open: rows at its cursor, all other widgets at a
// position in pixels. Lengths that grow with the window are written scaled(8). All texts have one size,
// ImGui's own. A label may be any text, even empty or equal to another label.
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

// The names of a few choices: {"Off", "On"}, or any list of texts.
class Labels {
public:
    Labels(std::initializer_list<std::string_view> texts) : texts_(texts) {}
    template <class Texts>
    Labels(const Texts& texts) : texts_(std::begin(texts), std::end(texts)) {}

    operator std::span<const std::string_view>() const { return texts_; }

private:
    std::vector<std::string_view> texts_;
};

// What a row says beside its control. Only the label is needed.
struct RowText {
    std::string_view label;
    std::string_view help = {};           // a sentence or two, shown at "(?)" and in the page's footer
    std::string_view help_line = {};      // a few words under the label: "at the next launch"
    std::string_view override_note = {};  // a warning, in place of the help line
    std::string_view note = {};           // why the value cannot be changed: "set on the command line: -x"
    bool disabled = false;
};

// An entry of a list that opens.
struct ListItem {
    std::string label;
    std::string detail = {};  // a second line
    std::string tag = {};     // at the right end
    bool tag_pill = false;    // the tag stands in a frame
    Icon icon = Icon::None;
    std::array<Colour, 4> swatches{};  // small squares before the label; 0: none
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
    Icon icon = Icon::None;          // in the closed box
    std::string_view footnote = {};  // under the open list
    std::string_view help = {};      // shown while the box has the focus
};

// Draws widgets during one frame. MenuKit::begin_frame() returns it.
class WidgetContext {
public:
    const ThemeColours& colours;
    MenuFocus* const focus;  // null: keys and pads act on nothing here

    WidgetContext(const ThemeColours& theme, float scale, MenuFocus* its_focus,
                  std::vector<std::shared_ptr<const MenuImage>>& images)
        : colours(theme), focus(its_focus), scale_(scale), images_(images) {}

    // Scales a length to whole pixels, so that lines are sharp.
    float scaled(float length) const { return std::round(length * scale_); }
    float hairline() const { return scaled(1); }  // the thinnest line: a pixel, or more in large windows

    // --- Panels: frames around rows, with a title or without
    void panel_title(std::string_view title);
    void begin_panel(std::string_view title);
    void end_panel();
    void titled_text(std::string_view title, std::string_view text);  // a paragraph instead of rows

    // --- Rows of a panel. They return true if their value was just changed. An index of -1, or beyond the
    // choices, means that none of them is chosen.
    bool row_choice(const RowText& text, const Labels& labels, int32_t& index);           // side by side
    bool row_choice(const RowText& text, const Labels& labels, bool& second);             // a choice of two
    bool row_list(const RowText& text, std::span<const ListItem> items, int32_t& index);  // a drop-down list
    // For choices with long texts: shows `now`, the current choice, and a button that opens the list.
    bool row_long_list(const RowText& text, std::string_view now, const Labels& choices, int32_t& index);
    bool row_slider(const RowText& text, int32_t& value, const Range& range, std::string_view value_text);
    // Shows `value` and a button. True if the button was pressed.
    bool row_button(const RowText& text, std::string_view value, std::string_view button);
    // Shows `value`, and a tag after it if there is one.
    void row_value(const RowText& text, std::string_view value, std::string_view tag = {});
    // Whether the row just drawn is under the pointer or has the focus, for pages that explain it.
    bool row_is_looked_at() const { return row_has_focus_ || row_is_pointed_at_; }
    bool row_is_pointed_at() const { return row_is_pointed_at_; }  // the mouse pointer is on the row
    bool row_has_focus() const { return row_has_focus_; }

    // A row with a control of the page's own:
    //     const Row row = widgets.begin_row(text, widgets.labels_size(labels));
    //     ... draws it at row.control ...
    //     widgets.end_row(row);
    struct Row {
        Box box;
        ImVec2 control;  // the control's top left corner
        bool enabled;    // false: the control is drawn grey
        bool focused;
    };
    Row begin_row(const RowText& text, const ImVec2& control_size, bool takes_focus = true);
    void end_row(const Row& row);

    // --- Focus. Registers an item that keys and pads can reach, and draws its ring `outset` pixels around
    // its box. True while the item has the focus: focus->press and focus->right then say what the player
    // wants. Names become ImGui's IDs, so a page can use each name only once.
    bool focus_item(std::string_view name, const Box& box, float outset, std::string_view help = {});
    bool focus_item(std::string_view name, std::string_view help = {});  // draws no ring
    // Whether the pointer is on something drawn in this frame that can be clicked.
    bool is_mouse_on_item() const;

    // --- Parts that scroll, so that the focused item stays visible. The first and the last item also bring
    // the top and the bottom of the part into view. A part without items scrolls with each step up or down.
    void begin_scrolling(const char* id, const ImVec2& size);
    void end_scrolling();

    // --- Choices and lists
    ImVec2 labels_size(const Labels& labels) const;  // the size of a segmented choice
    bool segmented(const ImVec2& place, const Labels& labels, int32_t& index, bool enabled = true);
    bool combo(std::string_view id, const ImVec2& place, float width, std::span<const ListItem> items,
               int32_t& index, const ComboLook& look = {}, bool enabled = true);
    ImVec2 slider_size(std::string_view value_text, std::string_view widest_text) const;
    bool track_slider(const ImVec2& place, int32_t& value, const Range& range, std::string_view value_text,
                      bool focused, bool enabled = true);

    // --- Buttons
    ImVec2 button_size(std::string_view label, Icon icon = Icon::None) const;
    bool button(std::string_view label, const ImVec2& place, const ButtonLook& look = {});
    // Like button(), but it never gets the focus: only a click presses it.
    bool draw_button(std::string_view label, const ImVec2& place, const ButtonLook& look = {});
    bool strip_button(std::string_view id, const ImVec2& place, bool right);  // "‹" or "›" in a ring

    // --- Names of keys and of pads' buttons, and small tags
    ImVec2 keycap_size(std::string_view text) const;
    void draw_keycap(const ImVec2& place, std::string_view text);
    ImVec2 pill_size(std::string_view text) const;
    enum class Pill : uint8_t { Dim, Strong, Selected };
    void draw_pill(const ImVec2& place, std::string_view text, Pill look);

    // --- The rest
    // Fills the width with tabs in the middle and up to two key caps beside them. True if the page changed.
    bool tabs(std::span<const Tab> tabs, int32_t& page, bool only_current_label, const Labels& keycaps);
    void tooltip(std::string_view text) const;  // beside the mouse pointer
    void draw_image(const Box& box, const std::shared_ptr<const MenuImage>& image, float opacity = 1);
    // Draws a filled and outlined box with cut corners.
    void draw_box(const Box& box, float cut, Colour fill, Colour outline);

private:
    class RowLabel;
    struct ValueRow {
        Row row;
        float middle;  // the y of the text's middle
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
    std::vector<ImGuiID> ids_;                               // IDs of labels that this frame uses
    std::vector<size_t> scrolling_;  // for each open part that scrolls, the index of its first item
    Box focused_;                    // the item with the focus
    ImVec2 panel_origin_;
    Box button_box_;  // the button of the last row with a button
    bool first_row_ = true;
    bool row_has_focus_ = false, row_is_pointed_at_ = false;
};

}  // namespace ivra
