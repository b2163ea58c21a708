/*
 * Draws a row of games around the one that is being edited, and switches to another when the
 * player steps, clicks or moves the focus. GameStrip::draw() first brings the edited game into the
 * strip and reads its place once as `now`, so what the player picks after that shows in the next
 * frame. Layout computes where each game goes for a given middle game. During a slide there are
 * two layouts, for the old and the new middle game, and draw() blends positions, sizes and opacity
 * between them. shown_, shown_before_ and changed_ carry the slide from frame to frame.
 */
#include "host/ui/pages/game_strip.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"
#include "host/ui/player_pad.h"

namespace ivra {

namespace {

constexpr float slide_time = 0.18f;  // s

// The positions of all games in the strip. The game in the middle and its neighbours are shown by name.
class Layout {
public:
    Layout(const WidgetContext& widgets, const std::vector<std::string>& titles, size_t centre, float room)
        : gap_(widgets.scaled(14)),
          dot_(widgets.scaled(9)),
          padding_(2 * widgets.scaled(5)),
          spacing_(0.1f * ImGui::GetFontSize()),
          centre_(centre) {
        const float least = 6 * ImGui::GetFontSize();  // the minimum width for a neighbour's name
        const bool has_left = centre > 0, has_right = centre + 1 < titles.size();
        // A missing neighbour returns 0 before `titles` is read, so the index `centre - 1`, which
        // wraps when `centre` is 0, is not used.
        const auto reserved = [&](bool is_there, size_t game) {
            return is_there ? gap_ + std::min(least, full_width(titles[game])) : 0;
        };
        // The larger reserve is taken off both sides, which keeps the middle name centred. With a
        // room of 600, a gap of 14, a least width of 96 and neighbours of 200 and 50, the reserves
        // are 110 and 64, so the middle name gets 600 - 220 = 380.
        const float beside = std::max(reserved(has_left, centre - 1), reserved(has_right, centre + 1));
        middle_ = fit(titles[centre], room - 2 * beside);

        const float side = (room - middle_.width) / 2 - gap_;
        const auto neighbour = [&](size_t game, size_t dots) {
            // The dots further out are paid for first, and the name gets the rest of its side.
            // Many dots can leave too little, so the name keeps at least the smaller of `least`
            // and its full width. draw() leaves out dots that then fall outside the room.
            const float for_dots = dots > 0 ? static_cast<float>(dots) * dot_ + gap_ : 0;
            return fit(titles[game], std::max(std::min(least, full_width(titles[game])), side - for_dots));
        };
        if (has_left) left_ = neighbour(centre - 1, centre - 1);
        if (has_right) right_ = neighbour(centre + 1, titles.size() - centre - 2);
    }

    // Adding 1 to `game` avoids `centre_ - 1`, which would wrap when `centre_` is 0.
    bool is_named(size_t game) const { return game + 1 >= centre_ && game <= centre_ + 1; }
    const std::string& name(size_t game) const {
        return game == centre_ ? middle_.text : game < centre_ ? left_.text : right_.text;
    }
    // The offset from the middle of the strip, negative on the left.
    float place(size_t game) const {
        if (game == centre_) return 0;
        const bool is_left = game < centre_;
        const float beside = middle_.width / 2 + gap_, name = is_left ? left_.width : right_.width;
        const size_t away = is_left ? centre_ - game : game - centre_;
        // Names and dots are placed by their centres. With a middle name of 100, a gap of 14, a
        // neighbour of 60 and dots of 9, the neighbour is at 50 + 14 + 30 = 94, the first dot at
        // 64 + 60 + 14 + 4.5 = 142.5 and the next at 151.5.
        const float distance = away == 1
                                   ? beside + name / 2
                                   : beside + name + gap_ + (static_cast<float>(away - 1) - 0.5f) * dot_;
        return is_left ? -distance : distance;
    }

private:
    struct Name {
        std::string text;
        float width = 0;
    };
    float full_width(const std::string& text) const {
        return text_width(text, {.spacing = spacing_}) + padding_;
    }
    Name fit(const std::string& text, float room) const {
        if (full_width(text) <= room) return {text, full_width(text)};
        // ellipsize_text() is not told about the letter spacing, so the spacing is taken off the
        // room first. It is counted in bytes, which in UTF-8 is at least the number of letters.
        const float letters = static_cast<float>(text.size()) * spacing_;
        const std::string cut = ellipsize_text(text, std::max(room - padding_ - letters, 0.0f));
        return {cut, std::min(std::max(room, 0.0f), full_width(cut))};
    }

    const float gap_, dot_, padding_, spacing_;
    const size_t centre_;
    Name left_, middle_, right_;
};

}  // namespace

void GameStrip::draw(WidgetContext& widgets, MenuWorld& world, const PageSteps& steps) {
    const auto& all = world.edited.all();
    std::vector<size_t> games;  // the games in the strip, as indexes into `all`
    for (size_t i = 0; i < all.size(); ++i)
        if (!shows_linking_ || all[i].links) games.push_back(i);
    if (games.empty()) return;
    const auto find = [&](size_t game) {
        const auto found = std::ranges::find(games, game);
        return found == games.end() ? std::nullopt
                                    : std::optional(static_cast<size_t>(found - games.begin()));
    };
    // This must come before the next line, which dereferences the result of find() and so needs
    // the edited game to be in `games`.
    world.edited.show_one_of(games);
    const size_t now = *find(world.edited.place()), count = games.size();
    const auto go_to = [&](size_t place) {
        if (place != now) world.edited.choose(games[place]);
    };
    const auto go_by = [&](int32_t by) {
        const auto total = static_cast<int32_t>(count);
        // In C++ the remainder of a negative number is not positive, hence the second `% total`.
        // From the first of 5 games, -1 gives (-1 + 5) % 5 = 4, the last game. Each call counts
        // from `now`, so two steps in one frame do not add up.
        go_to(static_cast<size_t>(((static_cast<int32_t>(now) + by) % total + total) % total));
    };
    if (steps.game) go_by(steps.game);

    const ThemeColours& colours = widgets.colours;
    ImDrawList& list = window_list();
    const float size = ImGui::GetFontSize(), height = size + widgets.scaled(8), gap = widgets.scaled(14);
    const float arrow = widgets.scaled(22), spacing = 0.1f * size;
    const ImVec2 corner = ImGui::GetCursorScreenPos();
    const float width = ImGui::GetContentRegionAvail().x, line = corner.y + height / 2;
    if (takes_focus_ &&
        widgets.focus_item("games", {corner, {corner.x + width, corner.y + height}}, widgets.scaled(3)) &&
        widgets.focus->right)
        go_by(widgets.focus->right);

    // --- The arrows at both ends of the strip, next to the names of the pad buttons for the previous and the
    // next game
    float left = corner.x, right = corner.x + width;
    if (!takes_focus_) {
        const std::string before = step_label(world, MenuStep::GameBefore);
        const std::string after = step_label(world, MenuStep::GameAfter);
        if (!before.empty()) {
            widgets.draw_keycap({left, line - widgets.keycap_size(before).y / 2}, before);
            left += widgets.keycap_size(before).x + gap;
        }
        if (!after.empty()) {
            right -= widgets.keycap_size(after).x;
            widgets.draw_keycap({right, line - widgets.keycap_size(after).y / 2}, after);
            right -= gap;
        }
    }
    ImGui::PushID("games");
    if (widgets.strip_button("before", {left, corner.y}, false)) go_by(-1);
    if (widgets.strip_button("after", {right - arrow, corner.y}, true)) go_by(1);
    left += arrow + gap;
    right -= arrow + gap;

    // --- The games. They slide when another game is chosen.
    const size_t game = games[now];
    if (shown_ != game) {
        // On the first draw shown_before_ stays empty, so `old` equals `now` and nothing slides.
        // The same happens if the previous game is no longer in the strip.
        shown_before_ = std::exchange(shown_, game);
        changed_ = SDL_GetTicksNS();
    }
    const size_t old = shown_before_ ? find(*shown_before_).value_or(now) : now;
    const float passed = static_cast<float>(SDL_GetTicksNS() - changed_) * 1e-9f / slide_time;
    is_moving_ = world.choices.menu().animations && old != now && passed < 1;
    // The slide starts fast and ends gently: after 0.09 s `passed` is 0.5 and `way` is already 1 -
    // 0.125 = 0.875.
    const float way = is_moving_ ? 1 - std::pow(1 - passed, 3.0f) : 1;  // progress of the slide, from 0 to 1

    std::vector<std::string> titles;
    for (const size_t i : games) titles.push_back(upper_ascii(all[i].title));
    const float room = std::max(right - left, 0.0f), middle = (left + right) / 2;
    const Layout layout(widgets, titles, now, room);
    const Layout before(widgets, titles, is_moving_ ? old : now, room);
    for (size_t i = 0; i < count; ++i) {
        const bool is_named = layout.is_named(i), was_named = before.is_named(i);
        // How much of the game is a name; the rest is a dot. When `way` is 0.875, a game that is
        // becoming a name has 0.875 of its name and 0.125 of its dot.
        const float shows = is_named && was_named ? 1 : is_named ? way : was_named ? 1 - way : 0;
        const float x = middle + before.place(i) + (layout.place(i) - before.place(i)) * way;
        const bool is_own = games[i] == world.edited.own_place();
        ImGui::PushID(static_cast<int>(i));
        if (shows < 1 && std::abs(x - middle) <= room / 2) {
            const float radius = widgets.scaled(5) / 2;
            if (is_own)
                list.AddCircle({x, line}, radius, faded(colours.soft_text, 1 - shows), 0, widgets.hairline());
            else
                list.AddCircleFilled({x, line}, radius, faded(colours.outline, 1 - shows));
            if (!is_named) {
                const float half = widgets.scaled(9) / 2;
                ImGui::SetCursorScreenPos({x - half, corner.y});
                if (ImGui::InvisibleButton("dot", {2 * half, height})) go_to(i);
                if (ImGui::IsItemHovered()) widgets.tooltip(all[games[i]].title);
            }
        }
        if (shows > 0) {
            const float scale = 0.3f + 0.7f * shows;
            const TextStyle style = {.size = size * scale, .spacing = spacing * scale};
            const std::string& name = is_named ? layout.name(i) : before.name(i);
            const float name_width = text_width(name, style), start = std::round(x - name_width / 2);
            const Colour colour = faded(i == now ? colours.control : colours.soft_text, shows * shows);
            draw_text(list, {start, std::round(line - style.size / 2)}, colour, name, style);
            if (i == now) {
                const float under = std::round(line + style.size / 2 + widgets.scaled(2));
                list.AddRectFilled({start, under}, {start + name_width, under + widgets.hairline()}, colour);
            }
            if (is_own) {  // a triangle marks the game that the menu was opened for
                const float half = widgets.scaled(4) * scale, tip = start - widgets.scaled(8) + half;
                list.AddTriangleFilled({tip - 1.8f * half, line - half}, {tip, line},
                                       {tip - 1.8f * half, line + half}, faded(colour, 0.9f));
            }
            if (is_named && i != now) {
                ImGui::SetCursorScreenPos({start, corner.y});
                // ImGui does not accept an invisible button of zero width, which a name cut down
                // to nothing could give.
                if (ImGui::InvisibleButton("name", {std::max(name_width, 1.0f), height})) go_to(i);
            }
        }
        ImGui::PopID();
    }
    ImGui::PopID();
    // The buttons above have moved ImGui's cursor. Resetting it and adding a dummy of the strip's
    // full size lets the page go on below the strip.
    ImGui::SetCursorScreenPos(corner);
    ImGui::Dummy({width, height + widgets.scaled(6)});
}

}  // namespace ivra
