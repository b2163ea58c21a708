// How keys and pads move about in the menu.
#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace ivra {

// What they ask of a frame.
struct MenuSteps {
    int32_t down = 0;   // negative: up
    int32_t right = 0;  // negative: left
    bool press = false;
    bool back = false;
};

// The item that they act on. Items are numbered as they are drawn, so a page that shows others begins anew
// (`focus = {}`). The kit counts them, and moves the focus with the steps that a frame begins with: up and
// down to any item, left and right from a button to the next one on its line. So a line is drawn from left to
// right.
struct MenuFocus {
    int32_t item = -1;   // none
    int32_t column = 0;  // for a row with several cells; each new row begins with the first
    int32_t items = 0;   // in the last frame
    std::string help;    // of the focused item, in the last frame

    // What the focused item is asked for in this frame.
    int32_t right = 0;
    bool press = false;

    // The kit's own, while a frame is made.
    int32_t moved = 0;  // frames in which the item is brought into view: its help may take room in the second
    int32_t down = 0;   // steps, for what scrolls and has no item
    int32_t drawn = 0;
    std::string new_help;
    std::map<int32_t, float> buttons = {};  // among the items, and how far down each one stands

    void start_at(int32_t first);  // on a page that shows other items
    void bring_into_view();        // again, where the page has another size
    void begin_frame(const MenuSteps& steps);
    void end_frame();
};

}  // namespace ivra
