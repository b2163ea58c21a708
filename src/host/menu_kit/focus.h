// How keys and pads move about in the menu.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ivra {

// The steps that keys and pads made during a frame.
struct MenuSteps {
    int32_t down = 0;   // negative: up
    int32_t right = 0;  // negative: left
    bool press = false;
    bool back = false;
};

// Remembers which item has the focus, so that keys and pads act on it. Other items can be added or removed.
// If the focused item itself is removed, the next step selects the item in its place. Left and right move
// along a line of buttons, so draw these buttons from left to right.
struct MenuFocus {
    uint32_t item = 0;   // the item's ImGui ID; 0: none
    int32_t column = 0;  // the chosen cell in a row with several cells; 0 after a step to another row
    std::string help;    // the focused item's help text, from the last frame

    // The player's steps for the focused item in this frame.
    int32_t right = 0;
    bool press = false;

    // Used only by the kit, while it makes a frame.
    struct Item {
        uint32_t id;
        std::optional<float> button;  // only for buttons: the y of their line
    };
    uint32_t item_before_steps = 0;  // `item` at the beginning of the frame
    std::vector<Item> drawn;         // the items that have been drawn so far, in order
    size_t place = 0;                // index of the focused item; unchanged if the item disappears
    std::optional<size_t> start;     // index of the item that gets the focus when it is drawn
    std::optional<uint32_t> before;  // the item that had the focus before the page was covered
    bool is_covered = false;         // cover() was called in this frame
    // How many more frames the page scrolls to the item. One frame is not enough: the item's help text, which
    // takes up room, may appear only in the next one.
    int32_t moved = 0;
    int32_t down = 0;  // the player's steps down in this frame, to scroll pages without items
    std::string new_help;

    void start_at(size_t first);  // call this when the page shows other items
    void bring_into_view();       // call this when the page's size has changed
    // While something covers a part of the page, make each frame in this order: draw the items that are not
    // covered, call cover(), draw the cover's own items. Do not draw covered items. The focus moves from a
    // covered item to the cover, and back when the cover closes.
    void cover();
    bool is_drawn() const;  // true if the focused item was already drawn in this frame
    void begin_frame(const MenuSteps& steps);
    void end_frame();

private:
    bool move(const std::vector<Item>& items, const MenuSteps& steps);
};

}  // namespace ivra
