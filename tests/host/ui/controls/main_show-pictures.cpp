// Saves pictures of all panels, pads and light guns in a folder, for a developer to look at:
//     build/tests/show-pictures FOLDER
// It also prints how long a picture takes on the main thread.
//
// Pads and guns are drawn at rest and with everything pressed. Panels are drawn at rest, with all controls
// moved to the left, and with all controls moved to the right.
#include <SDL3/SDL.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <vector>

#include "host/gl/gl_graphics.h"
#include "host/gl/x_display.h"
#include "host/input/devices/list.h"
#include "host/menu_kit/menu_kit.h"
#include "host/render/menu_painter.h"
#include "host/screen/captures.h"
#include "host/ui/controls/devices/device_picture.h"
#include "host/ui/controls/panels/panel_picture.h"
#include "library/game_list.h"

using namespace ivra;

namespace {

using Picture = std::function<void(WidgetContext&, const Box&)>;

// A grid of pictures. `room` is the size of each cell.
struct Sheet {
    const char* name;
    float scale;
    ImVec2 room;
    int columns, rows;
};

double milliseconds_since(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Draws the pictures into a window of exactly columns x rows cells, and stores the last of 20
// frames in `file`. It needs at least one picture, because an empty list has no slowest time to
// print, and at most one for each cell, because later ones would lie below the window's lower
// edge.
void draw_sheet(const Sheet& sheet, const MenuTheme& theme, std::span<const Picture> pictures,
                const std::string& file) {
    const ImVec2 size = {sheet.room.x * static_cast<float>(sheet.columns),
                         sheet.room.y * static_cast<float>(sheet.rows)};
    const GraphicsInterface gl = open_gl();
    gl.set_window_attributes();
    SDL_Window* const window =
        SDL_CreateWindow("Pictures", static_cast<int>(size.x), static_cast<int>(size.y), gl.window_flags);
    const std::unique_ptr<HostGraphics> graphics = gl.make(window);
    const std::unique_ptr<Drawing> drawing = graphics->make_drawing();
    {
        MenuKit kit(window);
        MenuPainter painter(*drawing);
        // Each picture keeps its shortest time of 20 frames, so a frame that was disturbed or had
        // to prepare something first does not count. 1e9 is larger than any real time, so the
        // first frame replaces it.
        std::vector<double> fastest(pictures.size(), 1e9);
        for (int frame = 0; frame < 20; ++frame) {
            WidgetContext made = kit.begin_frame({.theme = &theme});
            std::vector<std::shared_ptr<const MenuImage>> images;
            // The context from begin_frame() is not used for drawing: this one carries the sheet's
            // own scale.
            WidgetContext widgets(theme.colours, sheet.scale, nullptr, images);
            ImGui::SetNextWindowPos({0, 0});
            ImGui::SetNextWindowSize(size);
            ImGui::Begin("sheet", nullptr, ImGuiWindowFlags_NoDecoration);
            ImGui::PushFont(nullptr, std::round(15 * sheet.scale));
            window_list().AddRectFilled({0, 0}, size, theme.colours.background);
            for (size_t i = 0; i < pictures.size(); ++i) {
                // Cells are filled row by row. With 3 columns of 620x250, picture 7 is in column 7
                // % 3 = 1 and row 7 / 3 = 2, so its corner is at (620, 500).
                const ImVec2 corner = {
                    sheet.room.x * static_cast<float>(i % static_cast<size_t>(sheet.columns)),
                    sheet.room.y * static_cast<float>(i / static_cast<size_t>(sheet.columns))};
                const auto start = std::chrono::steady_clock::now();
                pictures[i](widgets, {corner, {corner.x + sheet.room.x, corner.y + sheet.room.y}});
                fastest[i] = std::min(fastest[i], milliseconds_since(start));
            }
            ImGui::PopFont();
            ImGui::End();
            painter.take(kit.end_frame());
        }
        ScreenSwitches switches;
        switches.screenshots = file;
        Captures(switches).take_picture(*drawing, painter.draw_into_picture().info(), 0);
        std::printf("%s: a picture takes up to %.2f ms\n", file.c_str(), std::ranges::max(fastest));
    }
    SDL_DestroyWindow(window);
}

// Splits the pictures over as many sheets as they need, numbered from 1. With 18 cells, 40
// pictures give sheets of 18, 18 and 4. `folder` is the start of a file name here:
// "out/panels-rest" leads to "out/panels-rest-640x480-", then the theme's key and the number.
void draw_sheets(const Sheet& sheet, const MenuTheme& theme, std::span<const Picture> pictures,
                 const std::string& folder) {
    const auto room = static_cast<size_t>(sheet.columns * sheet.rows);
    for (size_t first = 0; first < pictures.size(); first += room)
        draw_sheet(sheet, theme, pictures.subspan(first, std::min(room, pictures.size() - first)),
                   folder + "-" + sheet.name + "-" + std::string(theme.key) + "-" +
                       std::to_string(first / room + 1));
}

enum class Pushed : uint8_t { No, Left, Right };

// The pictures refer to the elements of `games`, so that list must outlive them and must not grow
// or move. Each picture has its own copy of the values.
std::vector<Picture> panels(std::span<const Game> games, Pushed pushed) {
    const bool is_pressed = pushed != Pushed::No, is_right = pushed == Pushed::Right;
    std::vector<Picture> pictures;
    for (const Game& game : games) {
        std::vector<ControlValue> values(game.controls.size());
        // At rest the loop does not run, and the values keep their defaults. Otherwise a pedal
        // gets axis 1 in both directions, while other controls get -1 on the left.
        for (size_t i = 0; is_pressed && i < values.size(); ++i)
            values[i] = {.is_on = true,
                         .axis = is_right || game.controls[i].is_pedal() ? 1.0f : -1.0f,
                         .position = is_right ? 4u : 1u,
                         .is_down = !is_right,
                         .is_up = is_right};
        pictures.push_back([&game, values, is_pressed](WidgetContext& widgets, const Box& room) {
            const PanelState state = {
                .values = values, .coin = is_pressed, .service = is_pressed, .test = is_pressed};
            draw_panel_picture(widgets, room.grown(-widgets.scaled(2)), game, state);
        });
    }
    return pictures;
}

// The pictures keep a reference to each DevicePicture and a copy of the state. What is passed to
// add() must therefore still exist when the sheets are drawn.
std::vector<Picture> devices(bool is_pressed) {
    DeviceState state;
    if (is_pressed) state = {.axes = {-23000, 23000, 23000, -12000, 16000, 32767}, .held = ~0u};
    std::vector<Picture> pictures;
    const auto add = [&](const DevicePicture& picture) {
        pictures.push_back([&picture, state](WidgetContext& widgets, const Box& room) {
            draw_device(widgets, place_device(picture, room.grown(-widgets.scaled(10))), state);
        });
    };
    for (const int kind :
         {SDL_GAMEPAD_TYPE_STANDARD, SDL_GAMEPAD_TYPE_XBOX360, SDL_GAMEPAD_TYPE_XBOXONE, SDL_GAMEPAD_TYPE_PS3,
          SDL_GAMEPAD_TYPE_PS4, SDL_GAMEPAD_TYPE_PS5, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO,
          SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT})
        add(pad_picture(kind));
    add(pad_picture(touch_pad_kind));
    for (const LightGunKind kind : {LightGunKind::Other, LightGunKind::GunCon2, LightGunKind::GunCon3,
                                    LightGunKind::Sinden, LightGunKind::AeLightgun, LightGunKind::XGunner})
        add(gun_picture(kind));
    return pictures;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2 || !XDisplay::is_there() || !SDL_Init(SDL_INIT_VIDEO)) return 1;
    GameList list;
    if (!list.load(IVRA_SOURCE_DIR "/tests/host/ui/controls/panels/ivra-games.json") ||
        !list.add(IVRA_SOURCE_DIR "/data/ivra-games.json"))
        return 1;
    // Holds each game as described, followed by one copy for each of its cabinets: two cabinets
    // give three entries. It has to be complete before panels() takes references to its elements.
    std::vector<Game> games;
    for (const GameList::Row& row : list.rows()) {
        games.push_back(game_description(list, row.name).value());
        // The loop runs over a copy, because push_back() may move the elements and leave
        // games.back().cabinets dangling. The copy lives until the loop ends, since the loop binds
        // to a member of it.
        for (const GameCabinet& cabinet : Game(games.back()).cabinets) {
            games.push_back(game_description(list, row.name).value());
            cabinet_choose(games.back(), cabinet.id);
        }
    }

    const std::string folder = argv[1];
    // The names are sizes of the menu's window, for which the scale and cell are meant. The sheet
    // is larger: 3 * 620 = 1860 by 6 * 250 = 1500 pixels.
    const Sheet small = {"640x480", 1, {620, 250}, 3, 6};
    const Sheet middle = {"1280x720", 1.17f, {450, 420}, 4, 5};
    const Sheet large = {"3840x2160", 3.52f, {1370, 1260}, 3, 2};
    // The order must match `names`, since both are read with the same index.
    const std::vector<Picture> shown[] = {panels(games, Pushed::No), panels(games, Pushed::Left),
                                          panels(games, Pushed::Right), devices(false), devices(true)};
    const std::string names[] = {"panels-rest", "panels-left", "panels-right", "devices-rest",
                                 "devices-pressed"};
    for (size_t i = 0; i < std::size(shown); ++i) {
        const std::string file = folder + "/" + names[i];
        for (const MenuTheme& theme : menu_themes()) draw_sheets(middle, theme, shown[i], file);
        draw_sheets(small, menu_themes()[0], shown[i], file);
        draw_sheets(large, menu_themes()[0], shown[i], file);
    }
}
