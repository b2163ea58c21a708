// Lets players move through the menu with keys and pads.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ivra {

// The steps that keys and pads made during a frame.
struct MenuSteps {
    int32_t down = 0;   // steps down, or up if negative
    int32_t right = 0;  // steps to the right, or to the left if negative
    bool press = false;
    bool back = false;
};

// Remembers which item has the focus, even if other items are added or removed. If the focused item itself is
// removed, the player's next step selects the item that is now at the same position. Steps to the left and
// right move the focus along a line of buttons, so draw these buttons from left to right.
struct MenuFocus {
    uint32_t item = 0;   // the focused item's ImGui ID, or 0
    int32_t column = 0;  // the chosen cell in a row with several cells; 0 after a step to another row
    std::string help;    // the focused item's help text, from the last frame

    // The player's input for the focused item in this frame. The values are the same as in MenuSteps.
    int32_t right = 0;
    bool press = false;

    // The menu kit uses these fields while it draws a frame.
    struct Item {
        uint32_t id;
        std::optional<float> button;  // a button's y position; empty if the item is not a button
    };
    uint32_t item_before_steps = 0;  // `item` at the beginning of the frame
    std::vector<Item> drawn;         // the items that have been drawn so far, in order
    size_t place = 0;                // index of the focused item; unchanged if the item disappears
    std::optional<size_t> start;     // index of the item that gets the focus when it is drawn
    std::optional<uint32_t> before;  // the item that had the focus before the page was covered
    bool is_covered = false;         // cover() was called in this frame
    // How many more frames the page scrolls to the focused item. One frame is not enough, because the item's
    // help text may only appear in the next frame and move the item.
    int32_t frames_to_scroll = 0;
    // How many steps down the player made in this frame. Negative for steps up. Areas without items scroll by
    // this many steps.
    int32_t down = 0;
    std::string new_help;

    void start_at(size_t first);  // call this for a new page, with the index of the item to focus
    void bring_into_view();       // call this when the page's size has changed
    // Call this in every frame in which an overlay covers part of the page. First draw the items that are not
    // covered, then call this, and then draw the overlay's items. Do not draw covered items. If a covered
    // item has the focus, the overlay gets the focus until it closes.
    void cover();
    bool is_drawn() const;  // true if the focused item was already drawn in this frame
    void begin_frame(const MenuSteps& steps);
    void end_frame();

private:
    bool move(const std::vector<Item>& items, const MenuSteps& steps);
};

}  // namespace ivra
