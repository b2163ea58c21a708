// The window that shows the game, and the thread that draws its contents.
//
//     const auto display = make_display(options);
//     display->attach({.title = game.title, .picture = std::move(picture)});
//     while (...) {
//         board.run_frame({cabinet, display->picture_inputs()});
//         display->show(board.scene(), board.frame_count(), late);
//     }
//     display->detach();
//
// The menu's pictures come from host/menu_kit. An overlay is drawn over the game's next frames:
//
//     display->set_overlay(kit.end_frame());
//
// A menu that fills the window is shown at once, with the game behind it:
//
//     display->begin_menu();
//     display->show_menu(kit.end_frame());  // whenever the menu changes
//     display->end_menu();
//
// Call all functions on the main thread, at any time. Each frame is drawn on another thread while the main
// thread emulates the next frame. For this, the drawing thread gets the scene and a copy of all settings.
#pragma once

#include <SDL3/SDL_video.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "base/worker.h"
#include "host/render/board_picture.h"
#include "host/render/host_graphics.h"
#include "host/render/placement.h"
#include "host/screen/speed.h"
#include "host/screen/switches.h"
#include "host/screen/window.h"
#include "host/screen/window_painter.h"
#include "machine/board.h"
#include "machine/frame_inputs.h"
#include "options/known_settings.h"
#include "options/run_options.h"

namespace ivra {

// What the screen needs to know about a game's board.
struct AttachedBoard {
    std::string title;  // the game's title
    std::unique_ptr<BoardPicture> picture;
    uint32_t wide_columns = 0;  // columns of the board's normal picture; 0: it cannot be widened
};

class Display {
public:
    Display(std::unique_ptr<Window> window, std::unique_ptr<HostGraphics> graphics, const RunOptions& options,
            const ScreenSwitches& switches);
    ~Display();
    Display(const Display&) = delete;
    Display& operator=(const Display&) = delete;

    // --- A game
    void show_loading(const std::string& title);  // shows the loading picture while there is no board yet
    void attach(AttachedBoard board);  // shows the loading picture until the board's shaders are ready
    void detach();                     // leaves a black window

    // --- The game's frames
    PictureInputs picture_inputs() const;  // the inputs for the board's next frame
    // `late` is true if the frame is late by more than the length of one frame.
    void show(std::shared_ptr<const BoardScene> scene, uint32_t frame, bool late);
    void show_again();  // redraws the last picture, for example after the window was resized
    // The pictures that belong in a saved state. Null if the board needs none.
    std::unique_ptr<ScreenPictures> pictures();
    void restore(const ScreenPictures* pictures);

    // --- Around the picture. detach() resets these settings.
    void set_bezel(Bezel mode, const std::string& file);  // `file`: the game's bezel; empty if there is none
    void set_border(const SindenBorder& border) { border_ = border; }

    // --- The menu
    void set_overlay(std::shared_ptr<const MenuPicture> picture) { overlay_ = std::move(picture); }
    // Uses the window's current picture as the menu's background.
    void begin_menu();
    // Fills the window with the menu or the library. The background is black unless begin_menu() was called.
    void show_menu(std::shared_ptr<const MenuPicture> picture);
    void end_menu();

    // --- The player's options
    // Applies all options that can change while a game runs, except the window's size and full screen.
    void set_options(const RunOptions& options);

    // --- The window
    bool is_full_screen() const { return window_->is_full_screen(); }
    void toggle_full_screen();
    bool is_maximised() const { return window_->is_maximised(); }
    WindowSize windowed_size() { return window_->windowed_size(); }  // the window's size outside full screen
    // The size that was last set, even if it did not fit the display. After the player has resized the
    // window, this is the window's current size.
    WindowSize wanted_size() { return window_->wanted_size(); }
    void set_windowed_size(const WindowSize& size);
    void follow_window();          // call this when the window may have moved to another display
    void set_paused(bool paused);  // shows in the window's title whether the game is paused
    double frame_rate() const { return last_rate_; }  // frames in the last second; 0: not known yet
    const std::string& card_name() const { return graphics_->card_name(); }
    std::string_view api_name() const { return graphics_->api_name(); }
    // The size and refresh rate of the display that the window is on. Empty if unknown.
    std::optional<WindowSize> screen_size() const { return window_->display_size(); }
    std::optional<float> refresh_rate() const { return window_->refresh_rate(); }
    WindowSize window_pixels() const { return window_->pixels(); }
    Area picture_place() const { return picture_area(window_pixels(), placement_); }
    SDL_Window* sdl_window() const { return window_->sdl(); }

private:
    struct Times {  // nanoseconds
        uint32_t frames = 0;
        uint64_t drawing = 0;
        uint64_t waiting_for_frames = 0, waiting_otherwise = 0;
    };

    void wait_drawn();
    void run(const std::function<void(WindowPainter&)>& job);  // waits until the job has run
    void prepare_programs();
    WindowFrame next_frame() const;
    uint32_t widening_here() const;
    void apply_vsync();
    void show_title();
    void count_frame();

    const ScreenSwitches switches_;
    DisplayOptions options_;
    std::string filter_;               // the path of the filter's preset
    SDL_DisplayID vsync_display_ = 0;  // the display that apply_vsync() was last called for
    bool unthrottled_;                 // does not change while a game runs

    // Keep this order. The last member is destroyed first, and the window must outlive everything that draws
    // into it.
    const std::unique_ptr<Window> window_;
    const std::unique_ptr<HostGraphics> graphics_;
    std::unique_ptr<WindowPainter> painter_;  // used only by the drawing thread
    std::unique_ptr<Worker> worker_;

    AttachedBoard board_;
    uint32_t frame_ = 0;
    uint32_t largest_texture_ = 0;
    std::function<void()> held_back_;  // draws the newest frame; empty unless switches_.late_draw is set

    Placement placement_;
    uint32_t drawn_widen_ = 0;  // the widening of the last picture that was drawn
    bool glow_ = false;
    SindenBorder border_;
    Bezel bezel_ = Bezel::Off;
    std::string bezel_file_;
    std::shared_ptr<const MenuPicture> overlay_;
    bool in_menu_ = false;

    std::string title_ = "Ivra";  // the window's title without the frame rate
    std::string note_;            // about the board's picture, shown after the frame rate
    bool paused_ = false;
    FrameRate rate_;
    double last_rate_ = 0;
    SpeedLines speed_;
    Times times_;
};

// The window's size from the settings or the command line. Defaults to 640 by 480, multiplied by the
// desktop's scale.
WindowSize chosen_window_size(const DisplayOptions& options);

// Prints error lines and returns null if no window can be opened.
std::unique_ptr<Display> make_display(const RunOptions& options,
                                      const ScreenSwitches& switches = screen_switches());
// Uses the first interface that works on this computer.
std::unique_ptr<Display> make_display(std::span<const GraphicsInterface> interfaces,
                                      const RunOptions& options, const ScreenSwitches& switches);

}  // namespace ivra
