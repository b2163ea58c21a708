// How keys and pads move about in the menu.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ivra {

// What they ask of a frame.
struct MenuSteps {
    int32_t down = 0;   // negative: up
    int32_t right = 0;  // negative: left
    bool press = false;
    bool back = false;
};

// The item that they act on, remembered by what it is: it keeps the focus whatever comes or goes beside it.
// While it is gone itself nothing has the focus, and the next step leads to what stands in its place. The kit
// moves the focus with the steps that a frame begins with: up and down to any item, left and right from a
// button to the next one on its line. So a line is drawn from left to right.
struct MenuFocus {
    uint32_t item = 0;   // its ImGui ID; 0: none
    int32_t column = 0;  // for a row with several cells; each new row begins with the first
    std::string help;    // of the focused item, in the last frame

    // What the focused item is asked for in this frame.
    int32_t right = 0;
    bool press = false;

    // The kit's own, while a frame is made.
    struct Item {
        uint32_t id;
        std::optional<float> button;  // how far down it stands
    };
    uint32_t item_before_steps = 0;  // `item`, as the frame began
    std::vector<Item> drawn;         // up to now, in their order
    size_t place = 0;                // of the focused item among them, or where it was
    std::optional<size_t> start;     // the place whose item gets the focus as soon as it is drawn
    std::optional<uint32_t> before;  // something covered the page: the item that had the focus then
    bool is_covered = false;         // in this frame
    int32_t moved = 0;  // frames in which the item is brought into view: its help may take room in the second
    int32_t down = 0;   // steps, for what scrolls and has no item
    std::string new_help;

    void start_at(size_t first);  // on a page that shows other items
    void bring_into_view();       // again, where the page has another size
    // Called in each frame in which something stands over a part of the page, whose items are not drawn:
    // behind all others, and before its own. It takes the focus from an item that it covers, until it closes.
    void cover();
    bool is_drawn() const;  // the focused item, up to now
    void begin_frame(const MenuSteps& steps);
    void end_frame();

private:
    bool move(const std::vector<Item>& items, const MenuSteps& steps);
};

}  // namespace ivra
