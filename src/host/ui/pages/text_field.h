// A row of a page with a line that the player types in.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "host/menu_kit/widgets.h"

namespace ivra {

class TextField {
public:
    // `shown`: while nothing is typed. `example`: in place of an empty text. True when the player has ended
    // typing something else: take text().
    bool draw(WidgetContext& widgets, const RowText& row, std::string_view shown, const char* example);
    std::string_view text() const { return text_.data(); }
    bool is_typed_in() const { return is_active_; }

    // The page leaves, so typing ends. True when something else was typed: take text().
    bool leave();
    // Ends typing as Escape does: what was typed is dropped. False if nobody was typing.
    bool step_back();

private:
    std::array<char, 64> text_{};
    bool is_active_ = false, is_edited_ = false;
};

}  // namespace ivra
