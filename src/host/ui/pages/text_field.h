// A settings row with a text that the player can edit.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "base/text.h"
#include "host/menu_kit/widgets.h"

namespace ivra {

class TextField {
public:
    // Until the player types, the field contains `shown`. While the field is empty, it displays `example`.
    // Returns true when the player has finished typing a new text. text() then returns the new text, without
    // blanks at its ends.
    bool draw(WidgetContext& widgets, const RowText& row, std::string_view shown, const char* example);
    std::string_view text() const { return trim_blanks(text_.data()); }
    bool is_typed_in() const { return is_active_; }

    // Call this when the player leaves the page, to end typing. True if the player has typed a new text.
    bool leave();
    // Ends typing and drops what was typed, as Escape does. False if the player was not typing.
    bool step_back();

private:
    std::array<char, 64> text_{};
    bool is_active_ = false, is_edited_ = false;
};

}  // namespace ivra
