/*
 * Builds the menu page for the display settings, along with a pane that illustrates the current
 * row. In each frame the page draws its panels of rows, and each row that has a topic reports it
 * if it is pointed at or focused. Only after the rows does the page pass that topic and the
 * display's present state to the pane, so this order matters. Most rows read and write their
 * setting through shared row helpers. Rows for the window also act on the display at once, and
 * take their state from it, since it can change outside the menu.
 */
#include <algorithm>
#include <optional>
#include <vector>

#include "base/text.h"
#include "host/ui/pages/display_choices.h"
#include "host/ui/pages/display_pane.h"
#include "host/ui/pages/page_columns.h"
#include "host/ui/pages/pages.h"
#include "host/ui/setting_rows.h"
#include "library/machines.h"
#include "options/hotkeys.h"

namespace ivra {

namespace {

// Shared by the renderer's rows, whose changes apply only after a restart.
constexpr std::string_view next_start = "when Ivra starts again";
constexpr std::string_view no_effect = "no effect on this game";

// Positions in the window size row: 0 to 3 are the presets, and 4 is Custom. The labels in
// draw_window_size() must keep this order.
constexpr int32_t window_presets = 4, custom_window = window_presets;
// `times` counts from 1, so callers add 1 to a position in the row.
WindowSize preset_size(int32_t times) {
    return {screen_width * static_cast<uint32_t>(times), screen_height * static_cast<uint32_t>(times)};
}

// Help texts, by upscaling mode and then by kind of picture.
constexpr std::string_view upscaling_help[3][3] = {
    {"The HUD and text are upscaled like the 3D: thin seams may show between their pieces.",
     "The HUD and text are upscaled like the 3D.",
     "The HUD and text are drawn finer, like the 3D: they may sit half a board pixel from their place on "
     "the cabinet."},
    {"The corners of flat pieces (HUD, text) snap to the cabinet's pixels: no seams, and slanted edges stay "
     "smooth.",
     "Same as Raw: this board's corners are already whole pixels.",
     "Same as Raw on this board: its flat pieces follow their texture planes, not their corners."},
    {"Flat pieces cover the same pixels as on the cabinet, with finer textures: no seams, and edges look as "
     "on the cabinet.",
     "Flat pieces (HUD, text) are drawn on the board's pixels, as on the cabinet.",
     "Flat pieces (HUD, text, the far backdrop) are drawn on the board's pixels, as on the cabinet."}};
// The table is indexed directly with both enums, so a new mode needs a new row here, at the
// position of its value.
static_assert(std::size(upscaling_help) == static_cast<size_t>(UpscaleMode::Count));
// Checking one row is enough, since all rows of the array have the same length. A shorter list
// would compile with empty texts at its end, though.
static_assert(std::size(upscaling_help[0]) == static_cast<size_t>(PictureKind::Count));

// `world_` gives the present state, `display_` and `menu_` change the settings in their sections,
// and the two topics carry what the rows found to the pane at the end of draw().
class DisplayPage : public MenuPage {
public:
    explicit DisplayPage(MenuWorld& world)
        : world_(world), display_(world.choices, display_section()), menu_(world.choices, menu_section()) {}

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override {
        return ended_hint("These settings apply to every game", world_.choices);
    }
    // Asks for further frames while the pane changes from one topic to another.
    bool needs_frame() override { return pane_.is_fading(); }

private:
    void draw_renderer(WidgetContext& widgets);
    void draw_quality(WidgetContext& widgets);
    void draw_gaelco3d(WidgetContext& widgets);
    void draw_screen(WidgetContext& widgets);
    void draw_window_size(WidgetContext& widgets);
    void draw_vsync(WidgetContext& widgets);
    void draw_others(WidgetContext& widgets);
    void draw_theme(WidgetContext& widgets);

    // Shows this topic if the row just drawn is under the pointer or has the focus.
    void explain(const WidgetContext& widgets, DisplayTopic topic);

    PictureKind pictures() const;
    uint32_t widening() const { return world_.display.picture_inputs().widen; }  // extra columns on each side
    bool is_as_on_cabinet() const;
    std::string resolution_help() const;
    std::string display_mode_help() const;
    // The position to mark in the window size row, or -1 for none.
    int32_t chosen_window() const;

    // Only a reference, so the world must outlive the page.
    MenuWorld& world_;
    SettingRows display_, menu_;
    DisplayPane pane_;

    // The topic of the row under the pointer, and the topic of the row with the focus. Updated in every
    // frame.
    std::optional<DisplayTopic> pointed_at_, focused_;
};

// The rows must come before the pane, because they find the topic that it shows.
void DisplayPage::draw(WidgetContext& widgets, const PageSteps&) {
    // Without these resets, a row that was left would keep its topic.
    pointed_at_.reset();
    focused_.reset();
    const PageColumns columns(widgets);
    columns.begin_rows();
    draw_renderer(widgets);
    draw_quality(widgets);
    draw_screen(widgets);
    draw_others(widgets);
    draw_theme(widgets);
    columns.end_rows();

    // The pointer wins over the focus. If neither is on a row with a topic, show() is not called
    // and the pane gets no new topic.
    if (const auto topic = pointed_at_ ? pointed_at_ : focused_)
        pane_.show(*topic, world_.choices.menu().animations);
    Display& display = world_.display;
    pane_.draw(widgets, columns.frame(),
               {.chosen = world_.choices.run().display,
                .card = display.card_name(),
                .api = display.api_name(),
                .screen = display.screen_size().value_or(WindowSize{}),
                .window = display.wanted_size(),
                .full_screen = display.is_full_screen()});
}

// Must directly follow the row it belongs to, since `widgets` answers for the last row. A row that
// is both pointed at and focused counts as pointed at.
void DisplayPage::explain(const WidgetContext& widgets, DisplayTopic topic) {
    if (widgets.row_is_pointed_at())
        pointed_at_ = topic;
    else if (widgets.row_is_looked_at())
        focused_ = topic;
}

// The running game's kind of picture, or PictureKind::Usual if no game is running.
PictureKind DisplayPage::pictures() const {
    // Callers that must tell "no game" from a usual game have to check world_.game themselves.
    return world_.game ? machine_traits(world_.game->mach).picture : PictureKind::Usual;
}

// True if the internal resolution is 1× and the picture is not widened.
bool DisplayPage::is_as_on_cabinet() const {
    // Both conditions are needed: at 1× a widened picture still differs from the cabinet's.
    return world_.choices.run().display.scale == 1 && widening() == 0;
}

// --- The renderer

void DisplayPage::draw_renderer(WidgetContext& widgets) {
    widgets.begin_panel("RENDERER");
    display_.choice(widgets, "api",
                    {.label = "Graphics API",
                     .help = "What draws the picture. If Vulkan cannot start on this computer, OpenGL draws "
                             "instead.",
                     .help_line = next_start},
                    api_labels);
    explain(widgets, DisplayTopic::Renderer);

    const bool wants_vulkan = world_.choices.run().display.vulkan;
    // Choosing a card makes sense only with Vulkan and at least two cards. This follows the chosen
    // API, which may differ from the one drawing now.
    const bool has_choice = wants_vulkan && world_.graphics_cards().size() >= 2;
    if (has_choice) {
        std::vector<std::string> names = {"Automatic"};
        names.insert(names.end(), world_.graphics_cards().begin(), world_.graphics_cards().end());
        const std::string card = display_.value("gpu");
        // An empty setting means Automatic, at position 0. The search starts behind it, so that a
        // card's name is never compared with that label.
        auto found = card.empty() ? names.begin() : std::find(names.begin() + 1, names.end(), card);
        // insert() can move the list's contents, so `found` must take its result. With cards A and
        // B and a stored C, the list becomes Automatic, A, B, C, and C is at position 3.
        if (found == names.end()) found = names.insert(found, card);  // the card is not plugged in now
        // Taken only after the insertion, when `found` is final.
        auto chosen = static_cast<int32_t>(found - names.begin());
        if (widgets.row_long_list({.label = "Graphics card",
                                   .help = "The card that draws. Automatic takes the fastest kind.",
                                   .help_line = next_start},
                                  *found, names, chosen))
            display_.put("gpu", chosen == 0 ? "" : names[static_cast<size_t>(chosen)]);
        explain(widgets, DisplayTopic::Renderer);
    }
    // This row shows the card in use now, which can differ from the choice above until the next
    // start. Without a choice above, it takes over the label "Graphics card".
    widgets.row_value({.label = has_choice ? "In use" : "Graphics card",
                       .help = has_choice ? "The card drawing now." : "Chosen by the system, not by Ivra."},
                      world_.display.card_name());
    explain(widgets, DisplayTopic::Renderer);
    widgets.end_panel();
}

// --- The game's picture

std::string DisplayPage::resolution_help() const {
    // The extra columns count on both sides and are scaled too. For a board picture of 640 × 480,
    // a scale of 2 and 100 extra columns on each side give 1680 × 960.
    const auto scale = static_cast<uint32_t>(world_.choices.run().display.scale);
    const bool is_own = is_as_on_cabinet();
    std::string help = format_text("The 3D is drawn at %u × %u%s.", scale * (screen_width + 2 * widening()),
                                   scale * screen_height, is_own ? ", as on the cabinet" : "");
    // The board's own picture is shown only at 1× without widening, so `is_own` decides which
    // sentence is true.
    if (pictures() == PictureKind::RollingExtreme)
        help += is_own ? " Rolling Extreme's board shows its own exact 512 × 384 picture, enlarged."
                       : " The graphics card redraws Rolling Extreme's scenes, close to the board.";
    if (pictures() == PictureKind::Gaelco3d)
        help += is_own ? " A Gaelco 3D board shows its own exact 576 × 432 picture."
                       : " The graphics card redraws a Gaelco 3D board's scenes, close to the board.";
    return help;
}

void DisplayPage::draw_quality(WidgetContext& widgets) {
    const DisplayOptions& options = world_.choices.run().display;
    widgets.begin_panel("3D QUALITY");
    const std::string help = resolution_help();
    // The labels and the stored values are matched by position: "3×" is stored as "3".
    display_.choice(widgets, "scale", {.label = "Internal resolution", .help = help}, scale_labels, scales);
    explain(widgets, DisplayTopic::Resolution);

    // The row of the help table. Its column is the running game's kind of picture, so the text
    // changes with the game as well as with the mode.
    const auto mode = static_cast<size_t>(options.upscale_mode);
    // This reason and "no effect at 1×" never apply together: the first needs a widened picture,
    // the second one that is not widened.
    const std::string_view idle = widescreen_note(world_, "upscale_mode");
    display_.choice(widgets, "upscale_mode",
                    {.label = "Upscaling mode",
                     .help = upscaling_help[mode][static_cast<size_t>(pictures())],
                     .help_line = !idle.empty()        ? idle
                                  : is_as_on_cabinet() ? "no effect at 1×"
                                                       : ""},
                    upscale_mode_labels);
    explain(widgets, DisplayTopic::Upscaling);

    // "Off" is stored as "1" and "2×" as "2", so the values are not the positions in the row.
    display_.choice(widgets, "anisotropy",
                    {.label = "Anisotropic filtering",
                     .help = "Sharpens distant textures, such as roads and floors (NASCAR, Virtual-On). The "
                             "cabinet has none.",
                     .help_line = pictures() == PictureKind::Usual ? "" : no_effect},
                    anisotropy_labels, anisotropies);
    explain(widgets, DisplayTopic::Anisotropy);
    draw_gaelco3d(widgets);

    // The note appears only if a game is running and it has no widescreen. With no game the
    // setting stays unmarked, since it may matter to the next one.
    display_.choice(
        widgets, "aspect",
        {.label = "Widescreen (hack)",
         .help = "A hack: the main view opens to the sides, nothing stretched; the 2D stays in the "
                 "middle, as on the cabinet. Screen: the shape of your display. No bezel nor CRT "
                 "screen then. Air Trix, ATV Track, Brave Firefighters (its nozzle aims in the "
                 "middle), Football Power, Gaelco Football, NASCAR, Planet Harriers, Radikal "
                 "Bikers, Rolling Extreme, Smashing Drive, Speed Up, Star Wars Racer, Surf "
                 "Planet, Virtual-On.",
         .help_line = world_.game && !world_.game->widescreen ? no_effect : ""},
        aspect_labels);
    explain(widgets, DisplayTopic::Widescreen);
    widgets.end_panel();
}

// These rows are shown for every game, and even without one, because the settings are shared. They
// are only marked when they do nothing.
void DisplayPage::draw_gaelco3d(WidgetContext& widgets) {
    const DisplayOptions& options = world_.choices.run().display;
    // pictures() also returns Usual when no game is running, so the check for a game keeps the
    // note away in that case.
    const bool is_another = world_.game && pictures() != PictureKind::Gaelco3d;
    display_.choice(
        widgets, "gaelco3d_fields",
        {.label = "Interlaced picture (Gaelco 3D)",
         .help =
             options.gaelco3d_board_fields
                 ? "Speed Up, Surf Planet, Radikal Bikers, Football Power: both fields as the board keeps "
                   "them, about 17 ms apart. On a flat screen, what moves is seen twice."
                 : "Speed Up, Surf Planet, Radikal Bikers, Football Power: the new field, with the older "
                   "one where nothing moved, as the eye saw it on the cabinet's tube. Experimental.",
         .help_line = is_another ? no_effect : ""},
        gaelco3d_field_labels);
    explain(widgets, DisplayTopic::Interlace);

    // Being another kind of game is the stronger reason and comes first, since a higher resolution
    // would not help there. The note about 1× can also appear without a game.
    display_.choice(
        widgets, "gaelco3d_edges",
        {.label = "Polygon edges (Gaelco 3D)",
         .help =
             options.gaelco3d_wide_edges
                 ? "Speed Up, Surf Planet, Radikal Bikers, Football Power, above 1× or in widescreen: each "
                   "polygon is half a board pixel wider on every side, as the board draws it. Fewer seams, "
                   "but a thin rim of the texture beside a piece may show."
                 : "Speed Up, Surf Planet, Radikal Bikers, Football Power, above 1× or in widescreen: each "
                   "polygon fills its own outline, by the board's rule on the finer grid. Where two pieces "
                   "do not quite meet, a thin seam may show.",
         .help_line = is_another           ? no_effect
                      : is_as_on_cabinet() ? "no effect at 1×"
                                           : ""},
        gaelco3d_edge_labels);
    explain(widgets, DisplayTopic::Edges);
}

// --- The window. These rows show the window's current size, since F11 and the mouse also change it.

std::string DisplayPage::display_mode_help() const {
    // If the size of the screen is unknown, the text shows 0 × 0.
    const WindowSize screen = world_.display.screen_size().value_or(WindowSize{});
    std::string help =
        format_text("Full screen uses your display's size, %u × %u.", screen.width, screen.height);
    std::string keys;
    // A key of 0 is an empty slot. The first key found starts the sentence and later ones are
    // joined to it: two keys give " Shortcut: F11 or F12", to which the return adds the full stop.
    for (const HotkeyKey& key : world_.controls.hotkeys()[Hotkey::FullScreen].keys)
        if (key.key != 0) keys += (keys.empty() ? " Shortcut: " : " or ") + hotkey_key_text(key);
    return keys.empty() ? help : help + keys + ".";
}

void DisplayPage::draw_screen(WidgetContext& widgets) {
    widgets.begin_panel("SCREEN");
    const std::string help = display_mode_help();
    // Read from the window and not from the setting, so that a switch made with the shortcut shows
    // here as well.
    bool is_full = world_.display.is_full_screen();
    if (widgets.row_choice({.label = "Display mode", .help = help, .note = display_.lock("fullscreen")},
                           {"Window", "Full screen"}, is_full)) {
        // Toggling is enough, because `is_full` held the window's real state just before the row
        // changed it. The setting is stored too, so that the window and the saved choice agree.
        world_.display.toggle_full_screen();
        display_.put("fullscreen", is_full ? "on" : "off");
    }
    explain(widgets, DisplayTopic::Screen);
    draw_window_size(widgets);
    draw_vsync(widgets);
    display_.choice(widgets, "bezel",
                    {.label = "Bezel",
                     .help = "What fills the sides of a wide window: Off (black), Blur (the game's edges "
                             "blurred) or Bezel (its bezel from the Artwork folder, Paths page).",
                     .help_line = widescreen_note(world_, "bezel")},
                    bezel_labels);
    explain(widgets, DisplayTopic::Screen);
    widgets.end_panel();
}

// Compares the window's wanted size with the known sizes. The order of the checks decides between
// sizes that are equal.
int32_t DisplayPage::chosen_window() const {
    if (world_.display.is_maximised()) return -1;  // no size is marked, so the player can choose any
    const DisplayOptions& options = world_.choices.run().display;
    const WindowSize size = world_.display.wanted_size();
    // Checked before the presets, so that a size stored as Custom stays Custom even if it equals a
    // preset.
    if (size == WindowSize{options.window_width, options.window_height}) return custom_window;
    // Positions start at 0 and multiples at 1, so a window of twice the board's size gives 1.
    for (int32_t times = 1; times <= window_presets; ++times)
        if (size == preset_size(times)) return times - 1;
    // No preset fits here. The size that the options lead to marks nothing, while a different one
    // means that the window was resized, and so counts as Custom.
    return size == chosen_window_size(options) ? -1 : custom_window;
}

void DisplayPage::draw_window_size(WidgetContext& widgets) {
    const WindowSize window = world_.display.wanted_size();
    int32_t chosen = chosen_window();
    // Default options give the default size for the help text.
    const WindowSize usual = chosen_window_size({});
    const std::string help =
        chosen == custom_window
            ? format_text("Custom: %u × %u, the size you gave the window by resizing it.", window.width,
                          window.height)
            : format_text("%u × %u by default. Custom keeps the size you give the window by resizing it.",
                          usual.width, usual.height);
    // A lock on the setting is named before full screen, since leaving full screen would not lift
    // it.
    const std::string& lock = display_.lock("window");
    const std::string_view note = !lock.empty()                     ? std::string_view(lock)
                                  : world_.display.is_full_screen() ? "not in full screen"
                                                                    : "";
    // Below 560 scaled units the full sizes do not fit, so the labels show only the widths. Both
    // lists need the same order, as the position decides what is stored.
    const bool is_narrow = widgets.scaled(560) > ImGui::GetContentRegionAvail().x;
    const Labels labels = is_narrow
                              ? Labels{"640", "1280", "1920", "2560", "Custom"}
                              : Labels{"640 × 480", "1280 × 960", "1920 × 1440", "2560 × 1920", "Custom"};
    if (widgets.row_choice({.label = "Window size", .help = help, .note = note}, labels, chosen)) {
        // Custom only stores the size that the window already has, as width and height such as
        // "800x600", so the window is not resized.
        if (chosen == custom_window) {
            display_.put("window", format_text("%ux%u", window.width, window.height));
        } else {
            // A preset is stored as its multiple, so position 1 becomes "2". The window takes the
            // new size at once.
            display_.put("window", std::to_string(chosen + 1));
            world_.display.set_windowed_size(preset_size(chosen + 1));
        }
    }
    explain(widgets, DisplayTopic::Screen);
}

void DisplayPage::draw_vsync(WidgetContext& widgets) {
    // A little below 60, so that a display of 59.94 Hz does not count as slow, while one of 50 Hz
    // does.
    constexpr float cabinet_rate = 59.92f;
    constexpr std::string_view texts[] = {
        "Frames do not wait for the display: the picture may tear.",
        "Each frame waits for the display: no tearing, but a late frame slows the game.",
        "Frames on time wait for the display; a late frame shows at once and may tear."};
    // The texts are picked by the value of the setting, so they must follow the order of Vsync.
    static_assert(std::size(texts) == static_cast<size_t>(Vsync::Count));
    const Vsync vsync = world_.choices.run().display.vsync;
    const std::optional<float> rate = world_.display.refresh_rate();
    std::string help(texts[static_cast<size_t>(vsync)]);
    if (rate) help += format_text(" This display runs at %.2f Hz.", static_cast<double>(*rate));
    // An unknown rate does not count as slow, so no warning appears without a reason.
    const bool is_slow = rate && *rate < cabinet_rate;
    // Looks at the options from the start, because a new speed limit applies only at the next
    // launch. Until then the old limit decides whether vertical sync can work.
    const bool is_unlimited = world_.started_with && world_.started_with->unthrottled;
    // The warning about a slow display is left out at unlimited speed, where the other note
    // already says that the setting is off.
    display_.choice(widgets, "vsync",
                    {.label = "Vertical sync",
                     .help = help,
                     .help_line = vsync == Vsync::On && is_slow && !is_unlimited
                                      ? "off: this display runs below the cabinet's 60 Hz"
                                      : "",
                     .note = is_unlimited ? "off at unlimited speed" : ""},
                    vsync_labels);
    explain(widgets, DisplayTopic::Vsync);
}

// --- Filter, speed and theme

void DisplayPage::draw_others(WidgetContext& widgets) {
    widgets.begin_panel("FILTER");
    std::vector<std::string_view> labels, filters;
    // Both lists are filled in the same loop, so a label and its stored filter share a position.
    for (const CrtScreen& screen : crt_screens) {
        labels.push_back(screen.label);
        filters.push_back(screen.filter);
    }
    display_.list(
        widgets, "filter",
        {.label = "CRT screen",
         .help = "Imitates a screen (Ivra's own tube filters): Sega's monitor for Planet Harriers and "
                 "NASCAR and projector for the other Hikaru games, Gaelco's 28-inch monitor for "
                 "Smashing Drive and Gaelco Football and 34-inch for ATV Track (none yet for the 15 "
                 "kHz screens of the Gaelco 3D games). Demanding on the graphics card.",
         .help_line = widescreen_note(world_, "filter")},
        labels, filters);
    explain(widgets, DisplayTopic::Crt);
    widgets.end_panel();

    widgets.begin_panel("SPEED");
    // The note stays the same whatever is chosen, since it describes both the cost of "Unlimited"
    // and when a change applies.
    display_.choice(widgets, "unthrottled",
                    {.label = "Speed limit",
                     .help = "Unlimited runs as fast as the computer can.",
                     .help_line = "unlimited: no sound · at the next launch"},
                    speed_limit_labels);
    explain(widgets, DisplayTopic::Screen);
    display_.choice(widgets, "show_speed",
                    {.label = "Show FPS", .help = "Shows frames per second in the window title and the bar."},
                    {"Off", "On"});
    explain(widgets, DisplayTopic::Screen);
    widgets.end_panel();
}

// This row calls no explain(), so pointing at it gives the pane no topic.
void DisplayPage::draw_theme(WidgetContext& widgets) {
    std::vector<ListItem> items;
    for (const MenuTheme& theme : menu_themes())
        items.push_back({.label = std::string(theme.label),
                         .detail = std::string(theme.description),
                         .tag = std::string(theme.kind),
                         .swatches = {theme.colours.background, theme.colours.part, theme.colours.text,
                                      theme.colours.accent}});
    // The items were added in the order of menu_themes(), so a position there is also the position
    // in the list, and the new choice can be looked up the same way.
    const auto now = std::ranges::find(menu_themes(), menu_.value("theme"), &MenuTheme::key);
    auto chosen = static_cast<int32_t>(now - menu_themes().begin());
    widgets.begin_panel("THEME");
    if (widgets.row_list({.label = "Menu theme", .help = "The colours of the menu, the bar and the library."},
                         items, chosen))
        menu_.put("theme", menu_themes()[static_cast<size_t>(chosen)].key);
    widgets.end_panel();
}

}  // namespace

// The class is private to these lines, so pages are made only here. `world` must outlive the
// returned page.
std::unique_ptr<MenuPage> make_display_page(MenuWorld& world) {
    return std::make_unique<DisplayPage>(world);
}

}  // namespace ivra
