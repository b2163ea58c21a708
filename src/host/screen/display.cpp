/*
 * Runs the window and the thread that draws into it. The main thread owns the settings and copies
 * them into a WindowFrame for each job, while the painter is used only by jobs on the worker.
 * show() waits for the previous frame, hands over the new scene and normally returns while it is
 * being drawn. run() posts a job and waits for it, so that job may use the caller's local
 * variables and the display's members. Code that touches the board's picture must first wait for
 * the worker, or run on it.
 */
#include "host/screen/display.h"

#include <SDL3/SDL.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <future>
#include <utility>
#include <vector>

#include "base/folders.h"
#include "base/text.h"
#include "host/gl/gl_graphics.h"
#include "host/screen/vsync.h"
#include "host/vk/vk_graphics.h"
#include "platform/signals.h"

namespace ivra {

namespace {

uint64_t now() {
    return SDL_GetTicksNS();
}

// Measures how long it exists, and adds this time to `total`.
class Stopwatch {
public:
    explicit Stopwatch(uint64_t& total) : total_(total) {}
    ~Stopwatch() { total_ += now() - start_; }
    // A copy would add the same stretch of time to the total a second time.
    Stopwatch(const Stopwatch&) = delete;
    Stopwatch& operator=(const Stopwatch&) = delete;

private:
    uint64_t& total_;
    const uint64_t start_ = now();
};

// Returns the path of a filter's preset file, or an empty text if `name` is empty or unknown. Prints an error
// line for an unknown name.
std::string filter_preset_path(const std::string& name) {
    if (name.empty()) return {};
    std::string path = find_data("filters/" + name + ".glslp");
    if (!path.empty()) return path;
    // For a path such as '/tmp/soft.glslp', the message suggests the name 'soft'.
    if (expand_home(name).starts_with('/') || name.ends_with(".glslp"))
        std::fprintf(stderr,
                     "ERROR: filter: '%s' is a file, not a filter's name: put it and its shaders into "
                     "~/.local/share/ivra/filters, and choose '%s'\n",
                     name.c_str(), std::filesystem::path(name).stem().c_str());
    else
        std::fprintf(stderr, "ERROR: filter: '%s' not found (filters/%s.glslp)\n", name.c_str(),
                     name.c_str());
    return {};
}

// Starts SDL's video, which every graphics interface needs for a window.
bool start_video() {
    // SDL counts the initialisations of a subsystem, so video that already runs is not started
    // again.
    if (SDL_WasInit(SDL_INIT_VIDEO) || SDL_InitSubSystem(SDL_INIT_VIDEO)) return true;
    std::fprintf(stderr,
                 "ERROR: could not initialize SDL: '%s'\n"
                 "Ivra needs a display that it may use: start it from your own desktop\n",
                 SDL_GetError());
    return false;
}

}  // namespace

WindowSize chosen_window_size(const DisplayOptions& options) {
    if (options.window_width && options.window_height) return {options.window_width, options.window_height};
    const float of_desktop = SDL_GetDisplayContentScale(SDL_GetPrimaryDisplay());  // 0: unknown
    const long wanted = options.window_scale != 0 ? options.window_scale : std::lround(of_desktop);
    // A desktop scale of 1.5 rounds to 2, and an unknown scale of 0 is raised to 1. The upper
    // limit keeps the multiplied width and height within 32 bits.
    const auto scale = static_cast<uint32_t>(std::clamp(wanted, 1L, 1L << 20));
    return {screen_width * scale, screen_height * scale};
}

// --- Opening and closing the window

std::unique_ptr<Display> make_display(const RunOptions& options, const ScreenSwitches& switches) {
    std::vector<GraphicsInterface> interfaces;
    if (options.display.vulkan) interfaces.push_back(open_vulkan(options.display.gpu));
    interfaces.push_back(open_gl());
    return make_display(interfaces, options, switches);
}

std::unique_ptr<Display> make_display(std::span<const GraphicsInterface> interfaces,
                                      const RunOptions& options, const ScreenSwitches& switches) {
    if (!start_video()) return nullptr;
    for (size_t i = 0; i < interfaces.size(); ++i) {
        if (i > 0)
            std::fprintf(stderr, "ERROR: %s does not work on this computer: using %s\n",
                         interfaces[i - 1].name, interfaces[i].name);
        // A window works only with the interface that it was made for.
        std::unique_ptr<Window> window = Window::open(interfaces[i]);
        // If this gives null, the window is closed at the end of this turn, before the next
        // interface opens its own.
        std::unique_ptr<HostGraphics> graphics = window ? interfaces[i].make(window->sdl()) : nullptr;
        if (graphics)
            return std::make_unique<Display>(std::move(window), std::move(graphics), options, switches);
    }
    return nullptr;
}

Display::Display(std::unique_ptr<Window> window, std::unique_ptr<HostGraphics> graphics,
                 const RunOptions& options, const ScreenSwitches& switches)
    : switches_(switches),
      options_(options.display),
      filter_(filter_preset_path(options.display.filter)),
      unthrottled_(options.unthrottled),
      window_(std::move(window)),
      graphics_(std::move(graphics)),
      worker_(std::make_unique<Worker>()) {
    // An OpenGL context can be current on only one thread at a time, so this thread must give it
    // up before the worker takes it.
    graphics_->release_current();
    worker_->post([this] {
        graphics_->make_current();
        painter_ = std::make_unique<WindowPainter>(*graphics_, switches_);
        largest_texture_ = painter_->drawing().max_texture_size();
    });
    // The worker writes painter_ and largest_texture_, so the main thread must not go on before
    // both are set.
    worker_->wait_idle();
    if (const WindowSize size = chosen_window_size(options_);
        size != WindowSize{screen_width, screen_height} || options_.fullscreen)
        window_->resize(size, options_.fullscreen);
    run([frame = next_frame()](WindowPainter& painter) { painter.paint_black(frame); });
}

Display::~Display() {
    // The picture and the painter are released where the context is current. The worker then ends,
    // and this thread takes the context back, because graphics_ and window_ are destroyed here
    // after the body.
    run([this](WindowPainter&) {
        if (board_.picture) board_.picture->release(painter_->drawing());
        board_.picture.reset();
        painter_.reset();
        graphics_->release_current();
    });
    worker_.reset();
    graphics_->make_current();
    if (switches_.times) {
        const auto seconds = [](uint64_t nanoseconds) { return static_cast<double>(nanoseconds) / 1e9; };
        std::fprintf(stderr,
                     "screen: %u frames drawn in %.3f s on their thread; the board waited for them %.3f s "
                     "at the end of its frames and %.3f s before it wrote what they read\n",
                     times_.frames, seconds(times_.drawing), seconds(times_.waiting_for_frames),
                     seconds(times_.waiting_otherwise));
    }
}

// --- The drawing thread

void Display::wait_drawn() {
    const Stopwatch stopwatch(times_.waiting_otherwise);
    // A held-back frame is posted now, or waiting for the worker would leave it undrawn. The
    // exchange empties the member, so the frame is posted only once.
    if (held_back_) worker_->post(std::exchange(held_back_, nullptr));
    worker_->wait_idle();
}

// The first wait lets an earlier frame finish and counts the time. The second keeps `job`, which
// is captured by reference, alive until the worker has run it.
void Display::run(const std::function<void(WindowPainter&)>& job) {
    wait_drawn();
    worker_->post([&] { job(*painter_); });
    worker_->wait_idle();
}

// Reads only members that jobs on the worker do not change, so it may be called while a frame is
// still being drawn.
WindowFrame Display::next_frame() const {
    return {.number = frame_,
            .late = false,
            .window = window_->pixels(),
            .picture = {.scale = static_cast<uint32_t>(options_.scale),
                        .widen = placement_.widen,
                        .anisotropy = static_cast<uint32_t>(options_.anisotropy),
                        .upscale_mode = options_.upscale_mode,
                        .wide_edges = options_.gaelco3d_wide_edges},
            .placement = placement_,
            .filter = filter_,
            .glow = glow_,
            .border = border_,
            .menu = overlay_};
}

// --- A game

void Display::show_loading(const std::string& title) {
    run([&, frame = next_frame()](WindowPainter& painter) { painter.paint_loading(frame, title, 0, 1); });
}

void Display::attach(AttachedBoard board) {
    if (board_.picture) detach();
    board_ = std::move(board);
    title_ = "Ivra - " + board_.title + " [" + graphics_->api_name() + "]";
    // This must be set before prepare_programs(), which copies the placement into the frame for
    // its loading pictures.
    placement_.widen = widening_here();
    frame_ = 0;
    speed_.restart();
    show_title();
    prepare_programs();
    apply_vsync();
}

void Display::detach() {
    if (!board_.picture) return;
    // The settings are reset first, because the black frame below gets a copy of them. Setting
    // bezel_ to Off also makes set_bezel() load the next game's bezel instead of taking it for
    // unchanged.
    placement_ = {};
    set_overlay(nullptr);
    bezel_ = Bezel::Off;
    bezel_file_.clear();
    glow_ = false;
    border_ = {};
    last_rate_ = 0;
    run([this, frame = next_frame()](WindowPainter& painter) {
        // The picture gives back what it holds on the graphics card before `board_ = {}` destroys
        // it, and both happen on the drawing thread.
        board_.picture->release(painter.drawing());
        board_ = {};
        painter.forget_picture();
        painter.set_bezel({});
        painter.paint_black(frame);
    });
    title_ = "Ivra";
    set_paused(false);
}

uint32_t Display::widening_here() const {
    if (options_.aspect == Aspect::Standard) return 0;
    if (options_.aspect == Aspect::Wide) return widening(board_.wide_columns, 16.0 / 9);
    const std::optional<WindowSize> display = window_->display_size();
    // The cast keeps the fraction: 1920 by 1080 gives 1.78, where whole numbers would give 1. An
    // unknown display means no widening.
    return display ? widening(board_.wide_columns, static_cast<double>(display->width) / display->height) : 0;
}

// Prepares the board's shader programs on the drawing thread. Meanwhile, the main thread handles the window's
// events, and keeps `size` up to date for the loading picture.
void Display::prepare_programs() {
    using namespace std::chrono_literals;
    constexpr uint64_t between_pictures = 16'666'666;
    wait_drawn();
    std::atomic<WindowSize> size = window_->pixels();
    std::atomic<bool> is_closed = false;
    std::packaged_task<void()> prepare([&, frame = next_frame(), last = uint64_t{0}]() mutable {
        board_.picture->prepare(painter_->drawing(), [&](uint32_t ready, uint32_t total) {
            // The first and last steps are always painted. Steps between them are painted at most
            // about 60 times a second, so a step that comes 3 ms after a painted one shows
            // nothing.
            if (ready == 0 || ready == total || now() - last >= between_pictures) {
                last = now();
                frame.window = size;
                painter_->paint_loading(frame, board_.title, ready, total);
            }
            return !is_closed;
        });
    });
    std::future<void> prepared = prepare.get_future();
    // A packaged task cannot be copied, so the job refers to the local one.
    worker_->post([&] { prepare(); });
    while (prepared.wait_for(16ms) != std::future_status::ready) {
        SDL_PumpEvents();
        size = window_->pixels();
        // SDL_HasEvent() leaves the quit event in the queue, so it can still be handled after the
        // loading has ended.
        is_closed = SDL_HasEvent(SDL_EVENT_QUIT) || end_asked();
    }
    // The future becomes ready shortly before the job returns. This wait keeps `prepare` and the
    // other local variables alive until the worker has left them.
    worker_->wait_idle();
    prepared.get();  // rethrows an exception from the drawing thread
}

// --- The game's frames

PictureInputs Display::picture_inputs() const {
    return {.scale = static_cast<uint32_t>(options_.scale),
            .widen = placement_.widen,
            .largest_texture = largest_texture_,
            .both_fields = options_.gaelco3d_board_fields};
}

void Display::show(std::shared_ptr<const BoardScene> scene, uint32_t frame, bool late) {
    const uint64_t waited_before = times_.waiting_otherwise;
    wait_drawn();
    // Moves the time of this wait from one total to the other: if waiting_otherwise rose from 5 to
    // 8, waiting_for_frames gets 3 and waiting_otherwise goes back to 5.
    times_.waiting_for_frames += times_.waiting_otherwise - waited_before;
    times_.waiting_otherwise = waited_before;

    // The worker is idle here, so the picture can take the new scene without changing one that is
    // being drawn.
    board_.picture->take(std::move(scene));
    note_ = board_.picture->note();
    const bool is_traced = board_.picture->is_traced();
    frame_ = frame;
    WindowFrame settings = next_frame();
    settings.late = late;
    drawn_widen_ = placement_.widen;
    // The settings are captured by value, so later changes on the main thread affect only later
    // frames.
    std::function<void()> job = [this, settings] {
        const Stopwatch stopwatch(times_.drawing);
        painter_->paint(settings, *board_.picture);
        ++times_.frames;
    };
    // The held-back job runs at the next wait_drawn(), at the latest when the next frame is shown.
    if (switches_.late_draw)
        held_back_ = std::move(job);
    else
        worker_->post(std::move(job));
    if (is_traced) wait_drawn();
    if (!paused_) count_frame();  // a paused game shows a frame only when a state is loaded
}

void Display::show_again() {
    if (!board_.picture) return;
    WindowFrame frame = next_frame();
    // The options may have changed the widening since the last scene was drawn, so the old picture
    // is placed with the value it was drawn with.
    frame.placement.widen = drawn_widen_;
    run([&](WindowPainter& painter) { painter.paint_again(frame); });
}

std::unique_ptr<ScreenPictures> Display::pictures() {
    std::unique_ptr<ScreenPictures> pictures;
    // Runs after the newest frame has been drawn, so the pictures include it.
    run([&](WindowPainter& painter) { pictures = board_.picture->pictures(painter.drawing()); });
    return pictures;
}

void Display::restore(const ScreenPictures* pictures) {
    run([&, settings = next_frame().picture](WindowPainter& painter) {
        board_.picture->restore(painter.drawing(), settings, pictures);
    });
}

// --- Around the picture

void Display::set_bezel(Bezel mode, const std::string& file) {
    if (mode == bezel_ && file == bezel_file_) return;
    bezel_ = mode;
    bezel_file_ = file;
    glow_ = mode == Bezel::Blur;
    std::optional<BezelPicture> bezel;
    if (mode == Bezel::Image && !file.empty()) bezel = load_bezel(file, largest_texture_);
    // Without a loaded bezel, the hole is cleared too, and the picture is placed as if there were
    // no bezel.
    placement_.bezel = bezel ? std::optional(bezel->hole) : std::nullopt;
    run([&](WindowPainter& painter) { painter.set_bezel(bezel); });
}

// --- The menu

void Display::begin_menu() {
    in_menu_ = true;
    run([&](WindowPainter& painter) {
        if (board_.picture)
            painter.set_backdrop_to_game();
        else
            painter.set_backdrop_to_menu();
    });
    show_title();
}

void Display::show_menu(std::shared_ptr<const MenuPicture> picture) {
    WindowFrame frame = next_frame();
    // Only this copy gets the menu, so the overlay for the game's frames stays as it was.
    frame.menu = std::move(picture);
    run([&](WindowPainter& painter) { painter.paint_menu(frame, in_menu_ ? "menu" : "library"); });
}

void Display::end_menu() {
    in_menu_ = false;
    run([](WindowPainter& painter) { painter.clear_backdrop(); });
    show_title();
}

// --- The player's options

void Display::set_options(const RunOptions& options) {
    // The new options are stored first, because the functions called below read options_. The old
    // ones are kept to find out what changed.
    const DisplayOptions before = std::exchange(options_, options.display);
    if (options_.filter != before.filter) filter_ = filter_preset_path(options_.filter);
    if (!board_.picture) {
        // Taken over only without a game, which keeps the value constant while one runs.
        unthrottled_ = options.unthrottled;
        return;
    }
    placement_.widen = widening_here();
    if (options_.vsync != before.vsync) apply_vsync();
    // Compares with the bezel in use, not with the old option, because detach() and direct calls
    // of set_bezel() change it as well.
    if (options_.bezel != bezel_) set_bezel(options_.bezel, std::string(bezel_file_));
    if (options_.show_speed != before.show_speed) show_title();
}

// --- The window

void Display::toggle_full_screen() {
    // The worker must not be drawing into the window while its size changes.
    wait_drawn();
    window_->toggle_full_screen();
}

void Display::set_windowed_size(const WindowSize& size) {
    wait_drawn();
    window_->set_windowed_size(size);
}

void Display::follow_window() {
    if (board_.picture && window_->display() != vsync_display_) apply_vsync();
}

void Display::apply_vsync() {
    // Remembered even if the wait is refused below, so follow_window() does not try again until
    // the window changes its display.
    vsync_display_ = window_->display();
    const Vsync vsync = unthrottled_ ? Vsync::Off : options_.vsync;
    const std::optional<float> rate = window_->refresh_rate();
    const DisplayWait wait = display_wait(vsync, rate);
    bool accepted = false;
    run([&](WindowPainter& painter) { accepted = painter.set_wait(wait); });
    if (vsync == Vsync::Off || !accepted) return;
    if (!wait.on_time) {
        std::printf("screen: no vsync, the display shows %.2f frames a second\n", rate.value_or(0));
        return;
    }
    std::printf("screen: the frames%s wait for the display (%.2f Hz)\n", wait.late ? "" : " on time",
                rate.value_or(0));
}

void Display::set_paused(bool paused) {
    paused_ = paused;
    show_title();
}

void Display::show_title() {
    // Starts a new measurement, so time spent paused or in a menu does not lower the next frame
    // rate.
    rate_.restart();
    // A menu counts as a pause only if there is a game behind it.
    const bool stands_still = paused_ || (in_menu_ && board_.picture);
    window_->set_title(stands_still ? title_ + " (paused)" : title_);
}

void Display::count_frame() {
    const uint64_t time = now();
    if (switches_.speed_lines) speed_.count(frame_, time);
    const std::optional<double> rate = rate_.count(time);
    if (!rate) return;
    // Stored before the option is checked, so frame_rate() works even when the title does not show
    // the speed.
    last_rate_ = *rate;
    if (!options_.show_speed) return;
    window_->set_title(title_ + format_text(" (%4.1f FPS)", *rate) +
                       (note_.empty() ? "" : " [" + note_ + "]"));
}

}  // namespace ivra
