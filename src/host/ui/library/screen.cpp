// Draws the library: the games as tiles, and below them the details of the selected game.
#include <algorithm>
#include <cmath>
#include <utility>

#include "host/ui/library/library.h"
#include "host/ui/player_pad.h"
#include "library/machines.h"

namespace ivra {

namespace {

constexpr float tile_shape = 0.75f;  // height divided by width

// The layout of the games' tiles. The grid is centred, but an incomplete last row begins at the left.
struct Tiles {
    size_t columns;
    float width, height, gap;
    float left;

    // Rounds up to whole rows: 10 games in 4 columns give 13 / 4 = 3 rows. The last row counts its
    // gap too.
    float total_height(size_t games) const {
        return static_cast<float>((games + columns - 1) / columns) * (height + gap);
    }
};

// Arranges the tiles in `columns` columns. The tiles are as wide as the room allows, up to a maximum width.
Tiles tiles_in(float columns, const WidgetContext& widgets, float room, size_t games) {
    // `columns` must be at least 1. A row has one gap fewer than it has tiles, so one gap is added
    // to the room before dividing. With a room of 1000, a gap of 12 and 4 columns, the width is
    // 1012 / 4 - 12 = 241, and 4 * 241 + 3 * 12 is 1000 again.
    const float gap = widgets.scaled(12);
    const float width = std::min(std::floor((room + gap) / columns - gap), widgets.scaled(480));
    // If there are fewer games than columns, only the games are centred, not the empty places
    // beside them. The height returned below adds a line of text and a small space under the
    // picture, which draw_tile() takes off again for its frame.
    const float used = std::min(static_cast<float>(games), columns) * (width + gap) - gap;
    return {static_cast<size_t>(columns), width,
            std::round(width * tile_shape) + ImGui::GetFontSize() + widgets.scaled(6), gap,
            std::floor((room - used) / 2)};
}

// LibrarySize::Auto makes the tiles as large as possible without scrolling. If there are too many games for
// this, the tiles have their smallest size.
Tiles tiles_for(LibrarySize size, const WidgetContext& widgets, const ImVec2& room, size_t games) {
    const auto columns_of = [&](float width) {
        const float gap = widgets.scaled(12);
        // At least one column, even in a very narrow window, because tiles_in(), total_height()
        // and Library::take_step() divide by the number of columns.
        return std::max(std::floor((room.x + gap) / (widgets.scaled(width) + gap)), 1.0f);
    };
    const float most = columns_of(140);
    if (size == LibrarySize::Large) return tiles_in(columns_of(200), widgets, room.x, games);
    if (size == LibrarySize::Huge) return tiles_in(columns_of(290), widgets, room.x, games);
    // Fewer columns never give smaller tiles, so the first arrangement that fits is as good as any
    // later one. The largest number of columns is not tested, as it is used in any case if the
    // others fail.
    for (float columns = 1; columns < most; ++columns) {
        const Tiles tiles = tiles_in(columns, widgets, room.x, games);
        if (tiles.total_height(games) <= room.y) return tiles;
    }
    return tiles_in(most, widgets, room.x, games);
}

// Centres the picture in the box, as large as possible.
Box fitted(const Image& image, const Box& box) {
    const ImVec2 room = box.size();
    // The smaller ratio keeps the whole picture inside the box. A picture of 400 x 300 in a box of
    // 200 x 200 gets the scale 0.5, so it becomes 200 x 150 with 25 free above and below. Small
    // pictures are enlarged in the same way.
    const float scale =
        std::min(room.x / static_cast<float>(image.width), room.y / static_cast<float>(image.height));
    const ImVec2 half = {scale * static_cast<float>(image.width) / 2,
                         scale * static_cast<float>(image.height) / 2};
    const ImVec2 middle = {(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2};
    return {{middle.x - half.x, middle.y - half.y}, {middle.x + half.x, middle.y + half.y}};
}

// Lists the missing chips, or as many of them as there is room for.
std::string missing_text(const std::vector<std::string>& chips, float width, float height) {
    // `chips` must not be empty. The first chip is named without a check of the height.
    std::string text = "Missing: " + chips.front();
    for (size_t i = 1; i < chips.size(); ++i) {
        const std::string longer = text + ", " + chips[i];
        // Measures with the dots included. So when a later chip no longer fits, the text so far
        // has already been measured together with the dots that now end it, unless it names only
        // the first chip.
        if (wrapped_height(longer + ", ...", width) > height) return text + ", ...";
        text = longer;
    }
    return text;
}

// Names the folders in at most two lines. If they don't fit, each folder gets a line and is shortened in the
// middle.
std::string folders_text(const std::string& roms, const std::string& bios,
                         const std::vector<std::string>& missing, float width) {
    const auto start_of = [&](const std::string& folder) -> std::string {
        return std::ranges::count(missing, folder) ? "Not found: " : "Searched in ";
    };
    // If both folders have the same state, they share one beginning, as in "Searched in roms and
    // bios". Otherwise the BIOS folder begins a new line with its own state.
    const std::string start = start_of(roms);
    const bool are_alike = start == start_of(bios);
    const std::string more = are_alike ? "and " : start_of(bios);
    const std::string text = start + roms + (bios.empty() ? "" : (are_alike ? " " : "\n") + more + bios);
    if (wrapped_height(text, width) <= 2 * ImGui::GetFontSize()) return text;
    // The words before the folder are kept whole, so their width is taken off the room for the
    // path.
    const auto line = [&](const std::string& before, const std::string& folder) {
        return before + shorten_middle(folder, width - text_width(before));
    };
    return line(start, roms) + (bios.empty() ? "" : "\n" + line(more, bios));
}

}  // namespace

void Library::draw() {
    // The settings may have changed since the last picture, so the filter and the selection are
    // brought up to date before anything is laid out.
    choose_shown();
    WidgetContext widgets = menus_.begin_picture();
    const ImVec2 size = ImGui::GetIO().DisplaySize;
    ImGui::SetNextWindowPos({0, 0});
    ImGui::SetNextWindowSize(size);
    ImGui::Begin("Library", nullptr,
                 ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoBackground |
                     ImGuiWindowFlags_NoBringToFrontOnFocus | ImGuiWindowFlags_NoSavedSettings);
    // The window itself has no background, so this rectangle provides it. The added bits set the
    // alpha to its maximum, whatever the theme's colour contains.
    window_list().AddRectFilled({0, 0}, size, widgets.colours.background | 0xFF000000);

    const float line = ImGui::GetFontSize(), margin = widgets.scaled(14);
    const float top = line + widgets.scaled(16), bottom = size.y - margin;
    // The layout goes from the bottom up. The height of the folder text depends on how it wraps,
    // so it is drawn first, and the details and then the games get the room above it.
    const float folders =
        draw_folders(widgets, {{margin, bottom - line - widgets.scaled(10)}, {size.x - margin, bottom}});
    // Room for three lines of details and the space around them: the title, then either two lines
    // of missing chips, or the note about a failed start and one line of chips.
    const float details = folders - 3 * line - widgets.scaled(24);
    draw_games(widgets, {{margin, top}, {size.x - margin, details}});
    window_list().AddRectFilled({0, details}, {size.x, details + widgets.hairline()},
                                widgets.colours.divider);
    draw_details(widgets,
                 {{margin, details + widgets.scaled(8)}, {size.x - margin, folders - widgets.scaled(8)}});
    ImGui::End();
    menus_.end_picture(widgets);
}

void Library::draw_games(WidgetContext& widgets, const Box& area) {
    ImGui::SetCursorScreenPos(area.min);
    ImGui::BeginChild("games", area.size());
    if (shown_.empty()) {
        draw_wrapped_text(window_list(), area.min, widgets.colours.soft_text,
                          games_->all().empty() ? "The games list is empty." : "The filter hides every game.",
                          area.size().x);
        // ImGui needs EndChild() for every BeginChild(), so this early return must call it too.
        ImGui::EndChild();
        return;
    }
    const ImVec2 origin = ImGui::GetCursorScreenPos(), room = ImGui::GetContentRegionAvail();
    const float inset = widgets.scaled(4);  // room for the ring around the selected game
    const Tiles tiles = tiles_for(world_.choices.library().size, widgets,
                                  {room.x - 2 * inset, room.y - 2 * inset}, shown_.size());
    // Kept for take_step(), which moves up and down by this number of games.
    columns_ = tiles.columns;
    for (size_t i = 0; i < shown_.size(); ++i) {
        const ImVec2 corner = {
            origin.x + inset + tiles.left + static_cast<float>(i % tiles.columns) * (tiles.width + tiles.gap),
            origin.y + inset + static_cast<float>(i / tiles.columns) * (tiles.height + tiles.gap)};
        draw_tile(widgets, {corner, {corner.x + tiles.width, corner.y + tiles.height}}, *shown_[i]);
    }
    // Counts down only after the tiles are drawn, so that with a value of 3, draw_tile() scrolls
    // to the selected game in three drawn frames, this one included.
    if (frames_to_scroll_ > 0) --frames_to_scroll_;
    // The tiles were placed at absolute positions. This empty item covers the whole grid, so that
    // ImGui knows how far the list can scroll.
    ImGui::SetCursorScreenPos(origin);
    ImGui::Dummy({room.x, tiles.total_height(shown_.size()) + inset});
    ImGui::EndChild();
}

void Library::draw_tile(WidgetContext& widgets, const Box& box, const LibraryGame& game) {
    const ThemeColours& colours = widgets.colours;
    const bool is_selected = game.name == selected_;
    // All tiles use the label "tile", so the game's address makes their ImGui ids differ.
    ImGui::PushID(&game);
    ImGui::SetCursorScreenPos(box.min);
    // is_selected dates from before the click. So the first click on a tile only selects the game,
    // and a click on the selected tile plays it. Either way the focus leaves the folder buttons.
    if (ImGui::InvisibleButton("tile", box.size())) {
        if (is_selected) play();
        selected_ = game.name;
        button_.reset();
    }
    // This call and SetScrollHereY() refer to the last item, so no other item may come between
    // them and the invisible button.
    const bool is_hovered = ImGui::IsItemHovered();
    if (is_selected && frames_to_scroll_ > 0) ImGui::SetScrollHereY();
    ImGui::PopID();

    ImDrawList& list = window_list();
    const float line = ImGui::GetFontSize();
    const Box frame = {box.min, {box.max.x, box.max.y - line - widgets.scaled(6)}};
    // A game that the search has not checked yet is drawn like a complete one. Only a known
    // missing chip makes it fainter.
    const bool lacks_chips = game.missing && !game.missing->empty();
    const float opacity = lacks_chips ? 0.4f : 1;
    widgets.draw_box(frame, widgets.scaled(6), is_hovered ? colours.hover : colours.window, colours.outline);
    if (game.picture) {
        widgets.draw_image(fitted(game.picture->image, frame.grown(-widgets.scaled(4))), game.picture,
                           opacity);
    } else {
        const float width = frame.size().x - widgets.scaled(16);
        // A title taller than the frame starts at the top margin instead of above the frame, and
        // the clip rectangle cuts off the rest.
        const float height = std::min(wrapped_height(game.title, width), frame.size().y - widgets.scaled(8));
        list.PushClipRect(frame.min, frame.max, true);
        draw_centred_text(list,
                          {frame.min.x + widgets.scaled(8), frame.min.y + (frame.size().y - height) / 2},
                          faded(colours.title, opacity), game.title, width);
        list.PopClipRect();
    }
    if (is_selected && !button_)
        outline_box(list, frame.grown(widgets.scaled(2)), widgets.scaled(7), colours.accent,
                    2 * widgets.hairline());
    if (game.has_failed) {
        draw_icon(list, Icon::Close, {frame.max.x - widgets.scaled(24), frame.min.y + widgets.scaled(6)},
                  widgets.scaled(18), colours.warning);
    }
    if (!game.picture) return;  // without a picture, the tile already shows the title
    const std::string title = ellipsize_text(game.title, box.size().x);
    draw_text(list, {box.min.x + (box.size().x - text_width(title)) / 2, frame.max.y + widgets.scaled(4)},
              is_selected   ? colours.text
              : lacks_chips ? colours.dim_text
                            : colours.soft_text,
              title);
}

void Library::draw_details(WidgetContext& widgets, const Box& area) {
    const ThemeColours& colours = widgets.colours;
    ImDrawList& list = window_list();
    const LibraryGame* const game = selected();
    // The hint for the Press step is left out when that step would not play a game or choose a
    // folder: nothing has the focus, a popup is open, or a dialog hides the focused button.
    const bool are_in_bar = menus_.menu().kit().has_popup();
    const bool is_button_hidden = button_ && world_.dialog.is_open();
    const bool has_effect = (game || button_) && !are_in_bar && !is_button_hidden;
    std::string keys = has_effect ? step_keys(world_, MenuStep::Press) : "";
    if (!keys.empty()) keys += button_ ? ": choose a folder" : ": play";
    const float keys_left = area.max.x - text_width(keys);
    draw_text(list, {keys_left, area.min.y}, colours.dim_text, keys);
    // Returns only after the hint is drawn, because a folder button can have the focus even if no
    // game is shown.
    if (!game) return;

    const float line = ImGui::GetFontSize() + widgets.scaled(2), width = area.size().x;
    draw_text(list, area.min, colours.title,
              ellipsize_text(game->title + "  ·  " + std::string(machine_traits(game->system).title),
                             keys_left - area.min.x - widgets.scaled(14)));

    float y = area.min.y + line;
    if (game->has_failed) {
        draw_text(list, {area.min.x, y}, colours.warning, "It failed to start: see ivra.log for why.");
        y += line;
    }
    if (game->missing && !game->missing->empty())
        draw_wrapped_text(list, {area.min.x, y}, colours.soft_text,
                          missing_text(*game->missing, width, area.max.y - y), width);
}

// Draws the folder buttons, with a text to their left. If the text is taller than `area`, it sticks out at
// the top. Everything else in the window belongs above the returned y.
float Library::draw_folders(WidgetContext& widgets, const Box& area) {
    const RunOptions& run = world_.choices.run();
    float right = area.max.x;
    const std::vector<FolderButton> buttons = folder_buttons();
    // Drops a focus whose button no longer exists. While a dialog is open the list is empty, so
    // any index would be out of range. The focus is kept then, as button_ requires.
    if (button_ && *button_ >= buttons.size() && !world_.dialog.is_open()) button_.reset();
    // Places the buttons from right to left. Afterwards `right` is the limit for the text. The
    // test comes before the decrement takes effect in the body, so the unsigned index runs down to
    // 0 and the loop ends there.
    for (size_t i = buttons.size(); i-- > 0;) {
        const char* const label = buttons[i] == FolderButton::Games ? "Games folder..." : "BIOS folder...";
        const ImVec2 size = widgets.button_size(label, Icon::Folder);
        right -= size.x;
        const ImVec2 place = {right, area.min.y + (area.size().y - size.y) / 2};
        if (widgets.draw_button(label, place, {.icon = Icon::Folder})) pick_folder(buttons[i]);
        if (button_ == i)
            outline_box(window_list(),
                        Box{place, {place.x + size.x, place.y + size.y}}.grown(widgets.scaled(3)),
                        widgets.scaled(5), widgets.colours.accent, 2 * widgets.hairline());
        right -= widgets.scaled(10);
    }
    const float width = right - area.min.x;
    std::string text = run.rom_dir.empty()
                           ? "Choose your games folder: one folder, zip or 7z per game, named as in MAME."
                           : folders_text(run.rom_dir, run.bios_dir, games_->missing_folders(), width);
    if (!run.rom_dir.empty() && !world_.games.has_players_list())
        text += "\nGames of your own also need a list: see GAMES.md.";
    // The text stands on the bottom edge and grows upwards. If the area runs from 700 to 730 and
    // the text is 40 high, it starts at 690, and 690 is returned instead of 700.
    const float text_top = area.max.y - wrapped_height(text, width);
    draw_wrapped_text(window_list(), {area.min.x, text_top}, widgets.colours.dim_text, text, width);
    return std::min(area.min.y, text_top);
}

}  // namespace ivra
