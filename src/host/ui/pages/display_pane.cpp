/*
 * Draws the pane that illustrates one display setting. DisplayPane::show() records the topic and
 * the time of the change, and draw() uses way() to cross-fade from the old topic to the new one.
 * For each topic on show, draw() makes a Pen: the renderer and screen topics have drawings of
 * their own, while the others go through compare(), which turns the current options into picture
 * names and texts for Pen::draw(). MenuPictures loads each picture the first time its name is
 * asked for and keeps the result, failures included, so that later draws don't go back to the
 * file.
 */
#include "host/ui/pages/display_pane.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/folders.h"
#include "base/text.h"
#include "host/render/image.h"
#include "host/ui/pages/display_choices.h"

namespace ivra {

namespace {

constexpr float fade_time = 0.15f;  // seconds

// --- Comparisons

struct Comparison {
    // The views in this struct don't own their text. compare() fills them from string literals,
    // while texts it has to build go into the std::string fields.
    std::string_view title;
    std::string cabinet;  // the file name of the cabinet's picture, without ".png"
    std::string_view cabinet_caption;
    std::string chosen;  // the file name of the picture with the player's setting; empty if there is none
    std::string choice;  // the player's setting as text for the caption, such as "2×"
    std::string_view hint = {};  // the text in place of a missing picture
    std::string_view about;      // the text below the pictures
    // Width divided by height of the right-hand picture; the cabinet's picture is always laid out
    // at 4:3. It comes last because designated initializers must follow the order of declaration.
    float chosen_shape = 4.0f / 3;
};

std::string times(int32_t number) {
    return std::to_string(number) + "×";
}

// Maps a topic and the current options to what Pen::draw() shows. An empty `chosen` makes
// draw_picture() show the hint in a dashed frame, which is how a setting equal to the cabinet's
// avoids showing the same picture twice.
Comparison compare(DisplayTopic topic, const DisplayOptions& display) {
    constexpr std::string_view finer = "pick 2× or more to see the difference";
    // Picks the text at the enum's numeric value, so the texts must stand in the order of the
    // enumerators, counted from 0. For vsync, the value 1 picks the second text, "ON". The
    // assertion stops the build if an enumerator is added without a text, but it can't notice a
    // wrong order.
    const auto of = [](auto value, auto... texts) {
        static_assert(sizeof...(texts) == static_cast<size_t>(decltype(value)::Count));
        const std::string_view all[] = {texts...};
        return std::string(all[static_cast<size_t>(value)]);
    };
    switch (topic) {
        // A scale of 3 gives the picture "resolution-3" and the caption "3×"; a scale of 1 leaves
        // the picture empty and shows the hint.
        case DisplayTopic::Resolution:
            return {.title = "INTERNAL RESOLUTION",
                    .cabinet = "resolution-1",
                    .cabinet_caption = "1× · THE CABINET",
                    .chosen = display.scale > 1 ? "resolution-" + std::to_string(display.scale) : "",
                    .choice = times(display.scale),
                    .hint = finer,
                    .about = "Captured in Ivra: Lantern River, the same picture at each scale."};
        // The mode's picture appears only above 1×, but the caption names the chosen mode at any
        // scale.
        case DisplayTopic::Upscaling:
            return {.title = "UPSCALING MODE",
                    .cabinet = "upscaling-cabinet",
                    .cabinet_caption = "1× · THE CABINET",
                    .chosen = display.scale > 1
                                  ? "upscaling-" + of(display.upscale_mode, "raw", "snap", "native")
                                  : "",
                    .choice = of(display.upscale_mode, "RAW", "SNAP 2D", "NATIVE 2D"),
                    .hint = finer,
                    .about =
                        "Captured in Ivra: the score in Lantern River at 4×. Snap 2D and Native 2D may "
                        "split a piece made of a flat part and a tilted one."};
        case DisplayTopic::Anisotropy:
            return {
                .title = "ANISOTROPIC FILTERING",
                .cabinet = "anisotropy-1",
                .cabinet_caption = "OFF · THE CABINET",
                .chosen = display.anisotropy > 1 ? "anisotropy-" + std::to_string(display.anisotropy) : "",
                .choice = display.anisotropy > 1 ? times(display.anisotropy) : "OFF",
                .hint = finer,
                .about = "Drawn in Ivra: a floor of planks, at 1×."};
        // On and Adaptive share the whole frame, so the right-hand picture differs from the
        // cabinet's only when vsync is off.
        case DisplayTopic::Vsync:
            return {.title = "VERTICAL SYNC",
                    .cabinet = "frame",
                    .cabinet_caption = "WHOLE · THE CABINET",
                    .chosen = display.vsync == Vsync::Off ? "frame-torn" : "frame",
                    .choice = of(display.vsync, "OFF", "ON", "ADAPTIVE"),
                    .about =
                        "Captured in Ivra: two frames of Proving Ground, a moment apart; when torn, the top "
                        "of one meets the bottom of the next."};
        case DisplayTopic::Crt: {
            // An empty filter name counts as "none", both for the lookup and for the caption.
            const std::string filter = display.filter.empty() ? "none" : display.filter;
            const auto screen = std::ranges::find(crt_screens, filter, &CrtScreen::filter);
            // This guards each use of `screen`, which is the end of the table, and must not be
            // dereferenced, when the filter isn't listed. An unlisted filter gets the hint in
            // place of a picture, and its own name as the caption.
            const bool is_known = screen != std::end(crt_screens);
            return {.title = "CRT SCREEN",
                    .cabinet = "crt-none",
                    .cabinet_caption = "NONE",
                    .chosen = is_known ? "crt-" + filter.substr(filter.find('/') + 1) : "",
                    .choice = upper_ascii(is_known ? screen->label : std::string_view(filter)),
                    .hint = "no close-up of this filter",
                    .about =
                        "Captured in Ivra: a close-up of Lantern River in a 2560 × 1440 window. The look "
                        "changes with the size of your display."};
        }
        case DisplayTopic::Interlace:
            return {.title = "INTERLACED PICTURE",
                    .cabinet = "fields-both",
                    .cabinet_caption = "BOTH FIELDS · THE BOARD",
                    .chosen = display.gaelco3d_board_fields ? "fields-both" : "fields-one",
                    .choice = display.gaelco3d_board_fields ? "BOTH FIELDS" : "ONE PICTURE",
                    .about =
                        "Captured in Ivra: Proving Ground, on the move. The board sends a new field about "
                        "every 17 ms; the cabinet's tube showed them one after the other."};
        case DisplayTopic::Edges:
            return {.title = "POLYGON EDGES",
                    .cabinet = "edges-board",
                    .cabinet_caption = "1× · THE BOARD",
                    .chosen = display.gaelco3d_wide_edges ? "edges-wide" : "edges-fine",
                    .choice = display.gaelco3d_wide_edges ? "WIDE" : "FINE",
                    .about = "Captured in Ivra: Proving Ground, a tree and a post, at 1× and at 4×."};
        // The shape stays 16:9 even at the standard aspect, so the dashed frame with the hint
        // already has the wide shape. Both 16:9 and Screen use the 16:9 picture.
        case DisplayTopic::Widescreen:
            return {.title = "WIDESCREEN (HACK)",
                    .cabinet = "shape-4x3",
                    .cabinet_caption = "4:3 · THE CABINET",
                    .chosen = display.aspect == Aspect::Standard ? "" : "shape-16x9",
                    .choice = of(display.aspect, "4:3", "16:9", "SCREEN"),
                    .hint = "pick 16:9 or Screen to see the difference",
                    .about =
                        "Captured in Ivra: Lantern River, the same frame; the 2D stays in the middle. "
                        "Screen opens it to the shape of your display.",
                    .chosen_shape = 16.0f / 9};
        case DisplayTopic::Renderer:
        case DisplayTopic::Screen: break;  // DisplayPane::draw() draws these topics without a comparison
    }
    return {};
}

// --- Drawing

// Draws a topic with the given opacity.
class Pen {
public:
    // A Pen takes the font size and the draw list as they are at construction and holds references
    // to its arguments, so it is made anew for each drawing and not kept.
    Pen(WidgetContext& widgets, MenuPictures& pictures, const Box& inside, float opacity)
        : widgets_(widgets), pictures_(pictures), inside_(inside), opacity_(opacity) {}

    void draw(const Comparison& comparison);
    void draw_card(std::string_view card, std::string_view api);
    void draw_screen(const DisplayFacts& facts);

private:
    struct Arrangement {
        bool is_stacked;
        float height;    // height of each picture
        float captions;  // height of a caption
    };

    Arrangement arrange(const Comparison& comparison, const std::string& caption, float room) const;
    void draw_picture(const Box& box, std::string_view name, std::string_view hint);
    void draw_title(float top, std::string_view title) const;
    // Captions are centred, with extra space between the letters. A caption that is too long for one line
    // wraps and has no extra space.
    float caption_height(std::string_view text, float width) const;
    void draw_caption(const ImVec2& top_middle, std::string_view text, float width) const;
    void draw_text_over(float top, Colour colour, std::string_view text) const;

    float scaled(float length) const { return widgets_.scaled(length); }
    // Colours must pass through here before they are drawn, or they would stay at full strength
    // during a fade. Pictures take opacity_ directly instead.
    Colour seen(Colour colour) const { return faded(colour, opacity_); }
    TextStyle spaced() const { return {.spacing = 0.12f * size_}; }

    WidgetContext& widgets_;
    MenuPictures& pictures_;
    const Box inside_;
    const float opacity_;
    const float size_ = ImGui::GetFontSize();
    // Members are initialised in order of declaration, so inside_ must stay above these sizes and
    // middle_, and size_ above any member that would use it.
    const float width_ = inside_.size().x, height_ = inside_.size().y;
    const float middle_ = std::round((inside_.min.x + inside_.max.x) / 2);
    ImDrawList& list_ = window_list();
};

// The test for one line must stay the same as in draw_caption(), or arrange() would reserve a
// different height from the one that is drawn.
float Pen::caption_height(std::string_view text, float width) const {
    return text_width(text, spaced()) <= width ? size_ : wrapped_height(text, width);
}

void Pen::draw_caption(const ImVec2& top_middle, std::string_view text, float width) const {
    const Colour colour = seen(widgets_.colours.soft_text);
    if (const float across = text_width(text, spaced()); across <= width)
        draw_text(list_, {std::round(top_middle.x - across / 2), top_middle.y}, colour, text, spaced());
    else
        draw_centred_text(list_, {top_middle.x - width / 2, top_middle.y}, colour, text, width);
}

void Pen::draw_title(float top, std::string_view title) const {
    draw_caption({middle_, top}, title, width_);
}

void Pen::draw_text_over(float top, Colour colour, std::string_view text) const {
    draw_centred_text(list_, {inside_.min.x, top}, seen(colour), text, width_);
}

void Pen::draw_picture(const Box& box, std::string_view name, std::string_view hint) {
    // A null picture, from an empty name or a file that couldn't be read, falls through to the
    // dashed frame.
    if (const auto& picture = pictures_.find(name)) {
        widgets_.draw_image(box, picture, opacity_);
        outline_box(list_, box, 0, seen(widgets_.colours.divider), widgets_.hairline());
        return;
    }
    const ImVec2 corners[] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
    draw_dashed_path(list_, corners, true, seen(widgets_.colours.outline), widgets_.hairline(), scaled(3),
                     scaled(2));
    // The text keeps a margin of 8 on each side. The lower bound of one font size keeps the
    // wrapping width positive in a very narrow box.
    const float room = std::max(box.size().x - scaled(16), size_), text = wrapped_height(hint, room);
    draw_centred_text(list_, {box.min.x + scaled(8), std::round(box.min.y + (box.size().y - text) / 2)},
                      seen(widgets_.colours.dim_text), hint, room);
}

// Places both pictures side by side or one above the other, whichever makes them larger. Captions may wrap.
Pen::Arrangement Pen::arrange(const Comparison& comparison, const std::string& caption, float room) const {
    const float shape = comparison.chosen_shape, gap = scaled(12);
    Arrangement found{};
    for (int32_t lines = 1; lines <= 3; ++lines) {
        found.captions = static_cast<float>(lines) * size_;
        const float below = found.captions + scaled(16);
        // Each candidate is the smaller of the limits set by height and by width. With two 4:3
        // pictures, width 812, room 500, font size 16 and no scaling, `beside` is min(468, 300) =
        // 300 and `stacked` is min(212, 609) = 212, so they go side by side at a height of 300.
        const float beside = std::min(room - below, (width_ - gap) / (shape + 4.0f / 3));
        const float stacked = std::min((room - 2 * below - gap) / 2, width_ / std::max(shape, 4.0f / 3));
        found.is_stacked = stacked > beside;
        // The zero keeps the height from going negative when the pane is too small for even the
        // captions.
        found.height = std::floor(std::max({beside, stacked, 0.0f}));
        // Stacked captions may use the whole width of the pane, while side by side each must stay
        // under its own picture. draw_one() in draw() passes the same widths.
        const auto across = [&](float its_shape) {
            return found.is_stacked ? width_ : found.height * its_shape;
        };
        if (std::max(caption_height(comparison.cabinet_caption, across(4.0f / 3)),
                     caption_height(caption, across(shape))) <= found.captions)
            break;
    }
    return found;
}

void Pen::draw(const Comparison& comparison) {
    const std::string caption = "YOUR CHOICE: " + comparison.choice;
    const float about = wrapped_height(comparison.about, width_), gap = scaled(12);
    const float room = height_ - size_ - scaled(10) - about - gap;
    const auto [is_stacked, height, captions] = arrange(comparison, caption, room);
    // The caption's height plus 8 above it and 8 below; it must match `below` in arrange().
    const float below = captions + scaled(16);

    const float block = size_ + scaled(10) + (is_stacked ? 2 * (height + below) + gap : height + below);
    // Centres the title and pictures in the space above the bottom text. If they are too tall for
    // it, they start at the top edge instead of above it.
    float y = std::round(inside_.min.y + std::max((height_ - about - gap - block) / 2, 0.0f));
    draw_title(y, comparison.title);
    y += size_ + scaled(10);

    const float cabinet_width = std::round(height * 4 / 3);
    const float chosen_width = std::round(height * comparison.chosen_shape);
    const float all = cabinet_width + gap + chosen_width;
    const auto draw_one = [&](float left, float top, float width, std::string_view picture,
                              std::string_view hint, std::string_view text) {
        const Box box = {{left, top}, {left + width, top + height}};
        draw_picture(box, picture, hint);
        draw_caption({left + width / 2, box.max.y + scaled(8)}, text, is_stacked ? width_ : width);
    };
    // The cabinet's picture gets no hint, so its frame would stay blank if the file were missing.
    draw_one(std::round(middle_ - (is_stacked ? cabinet_width : all) / 2), y, cabinet_width,
             comparison.cabinet, {}, comparison.cabinet_caption);
    // Side by side, the right edge lies half the total width from the middle. At a height of 300
    // and a 16:9 shape the widths are 400 and 533, which with a gap of 12 make 945, so the pair
    // reaches 472.5 to each side before rounding.
    draw_one(std::round(is_stacked ? middle_ - chosen_width / 2 : middle_ + all / 2 - chosen_width),
             is_stacked ? y + height + below + gap : y, chosen_width, comparison.chosen, comparison.hint,
             caption);
    draw_text_over(inside_.max.y - about, widgets_.colours.dim_text, comparison.about);
}

void Pen::draw_card(std::string_view card, std::string_view api) {
    const std::string_view name = card.empty() ? "not known yet" : card;
    const std::string_view needs = api == "Vulkan" ? "Ivra needs Vulkan 1.1" : "Ivra needs OpenGL 4.1";
    const float name_height = wrapped_height(name, width_);
    // The 22 is the sum of the two gaps below, 12 under the title and 10 under the name; change
    // them together.
    float y =
        std::round(inside_.min.y + std::max((height_ - 2 * size_ - name_height - scaled(22)) / 2, 0.0f));
    draw_title(y, "GRAPHICS CARD");
    y += size_ + scaled(12);
    draw_text_over(y, widgets_.colours.text, name);
    draw_text_over(y + name_height + scaled(10), widgets_.colours.soft_text, needs);
}

// The player's screen with the window on it, to scale.
void Pen::draw_screen(const DisplayFacts& facts) {
    const ThemeColours& colours = widgets_.colours;
    // A width of 0 means that the display's size isn't known; 1920 × 1080 then takes its place,
    // which also keeps the division for `ratio` away from zero.
    const WindowSize screen = facts.screen.width ? facts.screen : WindowSize{1920, 1080};
    const WindowSize window = facts.full_screen ? screen : facts.window;
    const bool is_larger = window.width > screen.width || window.height > screen.height;
    const std::string caption =
        facts.full_screen
            ? format_text("Full screen, at your display's %u × %u.", screen.width, screen.height)
            : format_text("Window of %u × %u, on your %u × %u display%s", window.width, window.height,
                          screen.width, screen.height, is_larger ? ": larger than the display." : ".");
    const float room = height_ - size_ - wrapped_height(caption, width_) - scaled(26);
    // One ratio serves both the display and the window, so their relative sizes stay true. With
    // 480 × 400 to fill and a 1920 × 1080 display, it is min(0.25, 0.37) = 0.25, and a 1280 × 720
    // window is drawn at 320 × 180.
    const float ratio = std::max(
        std::min(width_ / static_cast<float>(screen.width), room / static_cast<float>(screen.height)), 0.0f);
    const auto sized = [&](const WindowSize& size) {
        return ImVec2{std::round(static_cast<float>(size.width) * ratio),
                      std::round(static_cast<float>(size.height) * ratio)};
    };
    // Rounds the corner and adds an already rounded size, so that all four edges fall on whole
    // pixels.
    const auto around = [&](const ImVec2& centre, const ImVec2& size) {
        const ImVec2 corner = {std::round(centre.x - size.x / 2), std::round(centre.y - size.y / 2)};
        return Box{corner, {corner.x + size.x, corner.y + size.y}};
    };

    const ImVec2 screen_shown = sized(screen);
    const float top = std::round(inside_.min.y + std::max((room - screen_shown.y) / 2, 0.0f));
    draw_title(top, "SCREEN");
    const ImVec2 centre = {middle_, top + size_ + scaled(12) + screen_shown.y / 2};
    const Box shown = around(centre, screen_shown);
    list_.AddRectFilled(shown.min, shown.max, seen(0x60000000));
    // A window larger than the display is cut off at the display's edge.
    list_.PushClipRect(shown.min, shown.max, true);

    const Box frame = around(centre, sized(window));
    // The title bar is 30 of the display's pixels high, to scale, but at least 5 so that it stays
    // visible: a ratio of 0.25 gives 7.5, rounded to 8. Full screen has no bar, and the 0 also
    // skips the block that draws it.
    const float bar = facts.full_screen ? 0 : std::round(std::max(30 * ratio, scaled(5)));
    const Box contents = {{frame.min.x, frame.min.y + bar}, frame.max};
    // Black shows wherever the picture doesn't cover the window's contents.
    list_.AddRectFilled(contents.min, contents.max, seen(0xFF000000));
    const ImVec2 size = contents.size();
    // The lower bound of 1 matters for a tiny window, where the bar can be taller than the frame:
    // converting a negative float to an unsigned integer is undefined.
    const Area picture = picture_area(
        {static_cast<uint32_t>(std::max(size.x, 1.0f)), static_cast<uint32_t>(std::max(size.y, 1.0f))}, {});
    const ImVec2 corner = {contents.min.x + static_cast<float>(picture.x),
                           contents.min.y + static_cast<float>(picture.y)};
    widgets_.draw_image(
        {corner,
         {corner.x + static_cast<float>(picture.width), corner.y + static_cast<float>(picture.height)}},
        pictures_.find("window"), opacity_);
    if (bar > 0) {
        list_.AddRectFilled(frame.min, {frame.max.x, contents.min.y}, seen(colours.part));
        const std::string_view title = facts.chosen.show_speed ? "Ivra (60.0 FPS)" : "Ivra";
        const TextStyle style = {.size = std::min(std::round(0.8f * bar), size_)};
        // The title is left out when it would be too small to read or too wide for the bar. With a
        // bar of 8 and a font size of 16, the style size is 6, below the limit of 9.6, so nothing
        // is written.
        if (style.size >= 0.6f * size_ && text_width(title, style) < frame.size().x - scaled(8))
            draw_text(list_, {frame.min.x + scaled(4), std::round(frame.min.y + (bar - style.size) / 2)},
                      seen(colours.soft_text), title, style);
        outline_box(list_, frame, 0, seen(colours.outline), widgets_.hairline());
    }
    // The clip must end here, because the caption lies below the display and would be cut away.
    list_.PopClipRect();
    outline_box(list_, shown, 0, seen(colours.divider), widgets_.hairline());
    draw_text_over(shown.max.y + scaled(10), colours.soft_text, caption);
}

}  // namespace

// --- The pictures

// Enlarges each texel to a square of pixels, so that its edges stay sharp when the picture is drawn large.
static Image with_square_texels(const Image& image) {
    constexpr uint32_t wide_enough = 480;
    // Divides rounding up, so the result is at least 480 wide: a width of 100 gives a side of 5
    // and a picture 500 wide, while 480 or more gives 1 and keeps its size. The width is the
    // divisor and must not be 0.
    const uint32_t side = (wide_enough + image.width - 1) / image.width;
    Image large = {image.width * side, image.height * side, {}};
    large.pixels.reserve(size_t{4} * large.width * large.height);
    for (uint32_t y = 0; y < large.height; ++y) {
        for (uint32_t x = 0; x < large.width; ++x) {
            // Integer division maps each pixel back to its texel, at four values per texel. With a
            // side of 5 and a width of 100, pixel (12, 7) comes from texel (2, 1), which starts at
            // 4 * 102 = 408.
            const auto texel = image.pixels.begin() + 4 * ptrdiff_t{y / side * image.width + x / side};
            large.pixels.insert(large.pixels.end(), texel, texel + 4);
        }
    }
    return large;
}

// Returns a null pointer for an empty name or a picture that can't be read; callers must test it.
const std::shared_ptr<const MenuImage>& MenuPictures::find(std::string_view name) {
    const auto known = pictures_.find(name);
    if (known != pictures_.end()) return known->second;
    constexpr uint32_t largest = 1024;
    const std::string file = name.empty() ? "" : own_data("menu/" + std::string(name) + ".png");
    // The entry is added before the file is read and stays null if that fails, so a missing
    // picture is looked for once and not at every draw.
    std::shared_ptr<const MenuImage>& picture = pictures_[std::string(name)];
    if (const auto image = file.empty() ? std::nullopt : read_png(file, largest, "menu"))
        picture = std::make_shared<MenuImage>(MenuImage{with_square_texels(*image), Filter::Trilinear});
    return picture;
}

// --- The pane

float DisplayPane::way() const {
    if (topic_ == topic_before_) return 1;
    return std::min(static_cast<float>(SDL_GetTicksNS() - changed_) * 1e-9f / fade_time, 1.0f);
}

void DisplayPane::show(DisplayTopic topic, bool fades) {
    // Asking for the topic already on show must not restart its fade.
    if (topic == topic_) return;
    // Without a fade both topics become equal, which makes way() return 1 at once.
    topic_before_ = fades ? topic_ : topic;
    topic_ = topic;
    changed_ = SDL_GetTicksNS();
}

void DisplayPane::draw(WidgetContext& widgets, const Box& frame, const DisplayFacts& facts) {
    const auto draw_topic = [&](DisplayTopic topic, float opacity) {
        // The margin of 16 applies to the contents only; the clip below uses the full frame.
        Pen pen(widgets, pictures_, frame.grown(-widgets.scaled(16)), opacity);
        if (topic == DisplayTopic::Renderer)
            pen.draw_card(facts.card, facts.api);
        else if (topic == DisplayTopic::Screen)
            pen.draw_screen(facts);
        else
            pen.draw(compare(topic, facts.chosen));
    };
    const float shown = way();
    is_fading_ = shown < 1;
    window_list().PushClipRect(frame.min, frame.max, true);
    // The old topic goes first, so the new one is drawn over it. The two opacities add up to 1,
    // and once the fade is over only the new topic is drawn.
    if (is_fading_) draw_topic(topic_before_, 1 - shown);
    draw_topic(topic_, shown);
    window_list().PopClipRect();
}

}  // namespace ivra
