/*
 * Draws the menu page that links cabinets over the network: the ring as a picture on the left, and
 * the link's settings, cable states and instructions on the right. For each drawing, the game
 * comes from the world and the settings from link(), which reads the saved choices or, if
 * IVRA_NETBD is set, one fixed set of values. An address typed by the player goes through
 * take_next, whether it was entered in its row or the field was left. The cable states last drawn
 * are kept, so that needs_frame can ask for a new frame when they change.
 */
#include <algorithm>
#include <cstdlib>

#include "host/ui/pages/game_strip.h"
#include "host/ui/pages/link_choices.h"
#include "host/ui/pages/page_columns.h"
#include "host/ui/pages/pages.h"
#include "host/ui/pages/text_field.h"
#include "host/ui/setting_rows.h"
#include "library/machines.h"
#include "options/cabinet_link.h"

namespace ivra {

namespace {

// Returns the game's own name for the cabinet. If the game has no name for it, returns the cabinet's role,
// such as "slave, seat 2".
std::string part_in_link(const Game& game, uint32_t cabinet, const char* before_seat) {
    // Cabinets count from 1 and link_names from 0. The lower bound also keeps cabinet - 1 from
    // wrapping round for cabinet 0.
    if (cabinet >= 1 && cabinet <= game.link_names.size()) return game.link_names[cabinet - 1];
    std::string text = cabinet == 1 ? "master" : "slave";
    if (game.link_seat.in == SeatStore::None) return text;
    const std::string number = std::to_string(cabinet);
    // Cabinet 3 gives 'A' + 3 - 1 = 'C', so a game that letters its seats shows "slave, seat C"
    // and one that numbers them "slave, seat 3".
    const std::string letter(1, static_cast<char>('A' + cabinet - 1));
    return text + before_seat + "seat " + (game.link_seat.letter ? letter : number);
}

// The order of the checks matters. A link that is not a ring counts as off, whatever its number.
// Then come numbers below 1 and numbers above what the game can link, so that part_in_link gets a
// number from 1 to link_cabinets. In a game for 4 cabinets, number 5 gives the request to choose 1
// to 4.
std::string summary(const Game& game, const NetLinkSettings& link) {
    const std::string most = std::to_string(game.link_cabinets);
    if (link.board != NetBoardMode::Ring)
        return "The link is off: Ivra sets " + (game.link_off.empty() ? "NO LINK" : game.link_off) + ".";
    if (link.cabinet < 1) return "This Ivra: as it is.";
    if (link.cabinet > game.link_cabinets)
        return "This game links up to " + most + " cabinets: choose 1 to " + most + ".";
    return "This Ivra: " + part_in_link(game, link.cabinet, ", ") + ".";
}

class LinkPage : public MenuPage {
public:
    explicit LinkPage(MenuWorld& world) : world_(world), network_(world.choices, network_section()) {
        // The variable only has to exist: an empty value locks the settings too.
        if (std::getenv("IVRA_NETBD")) lock_ = "set by IVRA_NETBD";
    }

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override {
        return next_field_.is_typed_in()
                   ? "Enter takes the address, Escape leaves it as it was"
                   : ended_hint("These settings apply when a game starts", world_.choices);
    }
    bool fills_footer() const override { return next_field_.is_typed_in(); }
    bool needs_frame() override { return strip_.is_moving() || cables() != shown_cables_; }
    bool step_back() override { return next_field_.step_back(); }
    void leave() override {
        // Text that the field still hands over when the page is left goes through the same check
        // as text entered in its row.
        if (next_field_.leave()) take_next();
    }

private:
    NetLinkSettings link(const Game& game);
    bool waits_for_reset(const Game& game);
    std::vector<std::pair<std::string, std::string>> cables() const;

    void draw_ring(const WidgetContext& widgets, const PageColumns& columns, const Game& game);
    void draw_link(WidgetContext& widgets, const Game& game);
    void draw_cables(WidgetContext& widgets);
    void take_next();

    MenuWorld& world_;
    GameStrip strip_{StripGames::Linking};
    SettingRows network_;
    TextField next_field_;
    std::string wrong_next_;  // the last address typed, if it was wrong
    // Empty if the settings can be changed here. Otherwise it is the note shown on the locked
    // rows, and it tells link() to use the fixed settings.
    std::string lock_;
    std::optional<NetLinkSettings> locked_;  // the link settings from IVRA_NETBD
    std::vector<std::pair<std::string, std::string>> shown_cables_;
};

// The settings from IVRA_NETBD are the same for every game. They are read only once, so that an error is
// logged only once.
NetLinkSettings LinkPage::link(const Game& game) {
    // Without the lock, the choices are read anew at each call, so a change shows at the next one.
    if (lock_.empty()) return world_.choices.link();
    if (!locked_) locked_ = choose_link(world_.choices.link(), game);
    return *locked_;
}

// True if a reset would change how the running game is linked.
bool LinkPage::waits_for_reset(const Game& game) {
    // There is nothing to reset without a board, if the edited game is not running, or if it links
    // no cabinets.
    if (!world_.board || !world_.edited.runs() || game.link_cabinets == 0) return false;
    const auto now = world_.board->link_settings();
    const NetLinkSettings next = link(game);
    // A difference counts only if there is a link before or after the reset. With None on both
    // sides, another port or address has no effect yet, so it gives no note. A change from None to
    // Ring does.
    const bool links = now && (now->board != NetBoardMode::None || next.board != NetBoardMode::None);
    return links && *now != next;
}

// The strip is drawn before the game is read, so that the picture and the settings show the game
// that is current after it. PageColumns then measures the space left below the strip, so it cannot
// be made earlier.
void LinkPage::draw(WidgetContext& widgets, const PageSteps& steps) {
    strip_.draw(widgets, world_, steps);
    const Game& game = world_.edited.game();
    const PageColumns columns(widgets);
    draw_ring(widgets, columns, game);

    columns.begin_rows();
    // This notice is about the running game, which can be another one than the game edited on this
    // page.
    const Game* const running = world_.game;
    if (running && !machine_traits(running->mach).has_network_board && running->link_cabinets == 0)
        widgets.titled_text("NO LINK",
                            "The game that runs does not link cabinets: it plays alone. These settings are "
                            "for the games that link.");
    draw_link(widgets, game);
    draw_cables(widgets);
    // Taken before the text is drawn, because drawing moves the cursor down. This position and the
    // one afterwards are the top and bottom of the box that can get the focus.
    const ImVec2 top = ImGui::GetCursorScreenPos();
    const float width = ImGui::GetContentRegionAvail().x, gap = widgets.scaled(4);
    widgets.titled_text(
        "HOW TO LINK",
        std::string("1. One computer per cabinet, all on the same wired network: Wi-Fi is too slow.\n"
                    "2. On each one, set Link cabinets to On and give it its own number: 1, 2, 3...\n"
                    "3. In Next cabinet, type the address of the next number; on the last one, the address "
                    "of cabinet 1.\n"
                    "4. Start the same game on all of them. ") +
            (machine_traits(game.mach).has_network_board
                 ? "Ivra sets the master, the slaves and the seats; a game run for the first time restarts "
                   "once by itself to take its seat."
                 : "Ivra gives each cabinet its place in the game; a game run for the first time takes it "
                   "only at its next start: start it once more.") +
            "\nTo find a computer's own address, type hostname -I (a capital i) in a terminal there. A "
            "firewall must let in the port, which is 13404. If another port is set, the previous cabinet "
            "adds it to the address: 192.168.1.20:13405.");
    // The instructions can get the focus, so that keys and pads can scroll down to them.
    if (ImGui::GetScrollMaxY() > 0)
        widgets.focus_item("how to link",
                           {{top.x - gap, top.y}, {top.x + width + gap, ImGui::GetCursorScreenPos().y}}, 0);
    columns.end_rows();
}

// --- The ring of cabinets

void LinkPage::draw_ring(const WidgetContext& widgets, const PageColumns& columns, const Game& game) {
    const ThemeColours& colours = widgets.colours;
    const float size = ImGui::GetFontSize(), width = columns.picture_width(), gap = widgets.scaled(8);
    // A game that cannot link gets a sentence in place of the ring. Returning here also keeps a
    // count of 0 from the sums below, where it would give 0 lines and then a division by zero.
    if (game.link_cabinets == 0) {
        const std::string text =
            (game.title.empty() ? "This game" : game.title) + " cannot be linked: it has no network board.";
        columns.draw_picture(wrapped_height(text, width), [&](const ImVec2& place) {
            draw_centred_text(window_list(), place, colours.soft_text, text, width);
        });
        return;
    }
    const size_t count = game.link_cabinets, most = PictureTiles::most_per_line(widgets, width);
    // Both divisions round up. With 4 cabinets and room for 3 per line, there are (4 + 2) / 3 = 2
    // lines, and each gets (4 + 1) / 2 = 2 tiles instead of 3 and then 1.
    const size_t lines = (count + most - 1) / most;
    const PictureTiles tiles(widgets, width, (count + lines - 1) / lines);  // fills the lines evenly
    // Room for three lines of text: the number, the part in the link and "this Ivra". All tiles
    // get this height, although at most one uses the third line, so that they stay equal.
    const float line = std::round(1.3f * size), cell_height = 2 * gap + size + 2 * line;
    const float grid = tiles.height(count, cell_height);

    // The local variable hides the method of the same name, so the call needs this->.
    const NetLinkSettings link = this->link(game);
    const bool is_linked = link.board == NetBoardMode::Ring;
    const std::string text = summary(game, link);
    const std::string_view flow = "Each cabinet sends its data to the next, and the last one to cabinet 1.";
    const float text_height = wrapped_height(text, width);
    // Called inside draw_picture below, while the captured locals still exist. What it draws must
    // add up to the height passed there: the grid, the text and the flow line.
    const auto draw = [&](const ImVec2& place) {
        ImDrawList& list = window_list();
        for (uint32_t i = 0; i < count; ++i) {
            const Box box = tiles.tile(i, place, cell_height);
            // Tiles count from 0 and cabinets from 1. With cabinet number 0, no tile is marked.
            const bool is_this = is_linked && link.cabinet == i + 1;
            if (is_this) fill_box(list, box, widgets.scaled(5), colours.hover);
            outline_box(list, box, widgets.scaled(5), is_this ? colours.control : colours.divider,
                        widgets.hairline());
            const auto write = [&](float down, Colour colour, std::string_view words) {
                // Words that are too wide are shortened before they are centred, so that half a
                // gap stays free on each side of the tile.
                const std::string shown = ellipsize_text(words, tiles.width() - gap);
                const float left = box.min.x + (tiles.width() - text_width(shown)) / 2;
                draw_text(list, {std::round(left), box.min.y + gap + down}, colour, shown);
            };
            write(0,
                  is_this     ? colours.control
                  : is_linked ? colours.text
                              : colours.dim_text,
                  "Cabinet " + std::to_string(i + 1));
            write(line, is_linked ? colours.soft_text : colours.dim_text, part_in_link(game, i + 1, " · "));
            if (is_this) write(2 * line, colours.control, "this Ivra");
        }
        // The grid's height already includes a gap below its last line, so the text needs no
        // other.
        const float below = place.y + grid;
        draw_centred_text(list, {place.x, below}, is_linked ? colours.text : colours.soft_text, text, width);
        draw_centred_text(list, {place.x, below + text_height}, colours.dim_text, flow, width);
    };
    columns.draw_picture(grid + text_height + wrapped_height(flow, width), draw);
}

// --- The link's settings

void LinkPage::draw_link(WidgetContext& widgets, const Game& game) {
    const NetLinkSettings link = this->link(game);
    const std::string_view override_note = waits_for_reset(game) ? reset_to_apply : "";
    widgets.begin_panel("LINK");
    if (lock_.empty()) {
        // The choice below knows only none and ring. A loop is neither, so the help line has to
        // name it.
        const bool loops = link.board == NetBoardMode::Loop;
        network_.choice(widgets, "board",
                        {.label = "Link cabinets",
                         .help = "Each cabinet is an Ivra on its own computer.",
                         .help_line = loops ? "alone: its cable is looped back (ivra.ini: board = loop)" : "",
                         .override_note = override_note},
                        {"Off", "On"}, {"none", "ring"});
    } else {
        // Off is 0 and On is 1. A loop gives -1, which is neither. For the rest, the comparison
        // itself gives 1 for a ring and 0 otherwise. The row works on this local copy, so nothing
        // is saved from it.
        int32_t is_on = link.board == NetBoardMode::Loop ? -1 : link.board == NetBoardMode::Ring;
        widgets.row_choice({.label = "Link cabinets", .override_note = override_note, .note = lock_},
                           {"Off", "On"}, is_on);
    }
    if (link.board == NetBoardMode::Ring) {
        // Cabinet 3 takes the label at index 2. Numbers below 1 are caught first, and the number
        // must not be above 8, the size of the table.
        const std::string_view number = link.cabinet < 1 ? "as it is" : cabinet_labels[link.cabinet - 1u];
        // The help quotes the first two names, so both must exist.
        const std::string names = game.link_names.size() < 2
                                      ? "Cabinet 1 is the master: it leads the others."
                                      : "The game calls cabinet 1 " + game.link_names[0] + ", cabinet 2 " +
                                            game.link_names[1] + "...";
        if (!lock_.empty())
            widgets.row_value({.label = "This cabinet", .note = lock_}, number);
        else
            network_.list(widgets, "cabinet", {.label = "This cabinet", .help = names}, cabinet_labels,
                          cabinet_numbers);

        // The ring closes at the last cabinet: the highest number on offer or the most that the
        // game links. In a game for 4, cabinet 4 asks for the address of cabinet 1. Cabinet 2 asks
        // for that of cabinet 3 or, since fewer than 4 may be linked, of cabinet 1.
        const bool is_last = link.cabinet == cabinet_numbers.size() || link.cabinet == game.link_cabinets;
        std::string whose = "the address of cabinet " + std::to_string(link.cabinet + 1);
        if (is_last)
            whose = "the address of cabinet 1, as this one is the last";
        else if (link.cabinet > 1)
            whose += ", or of cabinet 1 if this is the last";
        // A wrong address stays in the field in place of the saved one, so that the player can
        // correct it instead of typing it again. The saved address remains the setting meanwhile.
        if (next_field_.draw(
                widgets,
                {.label = "Next cabinet",
                 .help_line = whose,
                 .override_note = wrong_next_.empty() ? "" : "not a valid address or address:port: not saved",
                 .note = lock_},
                wrong_next_.empty() ? link.next : wrong_next_, "192.168.1.20"))
            take_next();

        if (!lock_.empty())
            widgets.row_value({.label = "Port", .note = lock_}, std::to_string(link.port));
        else
            network_.list(widgets, "port",
                          {.label = "Port", .help = "Change it only to run two Ivras on one computer."},
                          usual_ports, usual_ports);
    } else if (next_field_.leave()) {
        // The address row is not drawn without a ring. If the link is switched off while an
        // address is being typed, the field is left here and its text is still taken.
        take_next();
    }
    widgets.end_panel();
}

// Saves the text exactly as typed: the standard port helps to parse an address but is not added to
// it. A right address also clears an earlier wrong one. A wrong one leaves the saved setting
// untouched.
void LinkPage::take_next() {
    const std::string_view text = next_field_.text();
    const bool is_right = parse_host_port(text, standard_link_port).has_value();
    wrong_next_ = is_right ? "" : text;
    if (is_right) network_.put("next", text);
}

// --- The link's cables

std::vector<std::pair<std::string, std::string>> LinkPage::cables() const {
    if (!world_.board || !world_.edited.runs()) return {};
    const LinkStatus status = world_.board->link_status();
    const auto state = [](bool connected) { return connected ? "connected" : "waiting"; };
    // A port that failed to open hides every other state. After that, a link that is wanted but
    // not open can be reported as looped back.
    if (status.failed) return {{"Port", "in use by another program"}};
    if (!status.wanted) return {};
    if (!status.open) return {{"Cable", "looped back on this cabinet"}};
    // Begins with the plain state, which a more telling one replaces. Two cabinets on the same
    // cable come first, even if one is connected. Another game counts only while the previous
    // cabinet is not connected. A shared number comes last: 3 gives "has number 3, too".
    std::string previous = state(status.previous_connected);
    if (status.previous_is_contested)
        previous = "two cabinets: each needs its own next one";
    else if (!status.previous_connected && status.previous_runs_another_game)
        previous = "runs another game";
    else if (status.shared_number != 0)
        previous = "has number " + std::to_string(status.shared_number) + ", too";
    return {{"Previous cabinet", previous}, {"Next cabinet", state(status.next_connected)}};
}

void LinkPage::draw_cables(WidgetContext& widgets) {
    // Read once for this drawing, because a second call could give another state. The rows and the
    // later comparison in needs_frame must use the same one.
    shown_cables_ = cables();
    if (shown_cables_.empty()) return;
    widgets.begin_panel("CABLES");
    for (const auto& [cable, state] : shown_cables_)
        widgets.row_value({.label = cable, .help_line = cable == "Port" ? "this cabinet is not linked" : ""},
                          state);
    widgets.end_panel();
}

}  // namespace

// The page keeps a reference to the world, so the world must outlive it.
std::unique_ptr<MenuPage> make_link_page(MenuWorld& world) {
    return std::make_unique<LinkPage>(world);
}

}  // namespace ivra
