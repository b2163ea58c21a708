// Draws pictures from lines and simple shapes, such as a cabinet's panel or a player's pad. They are sharp at
// any size and use the theme's colours. The caller chooses the units and draws each picture twice. The first
// pass only measures the picture, so that fit() can scale it for the second pass:
//
//     Canvas canvas(widgets);
//     for (int pass = 0; pass < 2; ++pass) {
//         canvas.shape(ellipse({0, 0}, 40), Canvas::Body);
//         canvas.label({0, 60}, "HORN");
//         if (pass == 0) canvas.fit(room);
//     }
//
// Y grows downwards. Angles are in degrees, clockwise from the right.
#pragma once

#include <imgui.h>

#include <cfloat>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "host/menu_kit/shapes.h"
#include "host/menu_kit/widgets.h"

namespace ivra {

// --- Paths. A path is a line, or the outline of a shape.

using Path = std::vector<ImVec2>;

Path ellipse(const ImVec2& middle, float x_radius, float y_radius);
Path ellipse(const ImVec2& middle, float radius);
Path rounded_box(const ImVec2& corner, const ImVec2& size, float radius);
Path arc(const ImVec2& middle, float radius, float from, float to);
Path rounded(std::span<const ImVec2> polygon, float radius);  // limits the radius to half of each edge
Path thick(std::span<const ImVec2> line, float half_width);   // the outline of a thick line
// Completes a symmetrical shape by adding the mirror image of `half`, which must begin and end on the
// vertical axis at `middle`.
Path mirrored(Path half, float middle = 0);
Path reflected(Path path, float middle = 0);  // returns only the mirror image
// Adds a Bézier curve from the path's last point to `end`, with the control points `a` and `b`.
void curve_to(Path& path, ImVec2 a, ImVec2 b, ImVec2 end, int steps = 12);
Path curve(const ImVec2& start, const ImVec2& a, const ImVec2& b, const ImVec2& end);

// Mixes two colours. An `amount` of 0 gives `colour`, and 1 gives `towards`. The alpha value stays the same.
Colour blended(Colour colour, Colour towards, float amount);

class Canvas {
public:
    // Body and Part are filled and outlined. Lit is only filled, and all other styles are only outlined.
    enum Style : uint8_t { Body, Part, Outline, Guide, Faint, Ink, Lit };
    enum Align : uint8_t { Left, Centre, Right };

    // How the next shapes look: lit if the player presses the control, or highlighted if the player has
    // chosen it. Both looks use the theme's accent colour.
    struct Look {
        bool is_lit = false, is_highlighted = false;
        bool operator==(const Look&) const = default;
    };

    explicit Canvas(const WidgetContext& widgets) : widgets_(widgets), list_(window_list()) {}

    // --- Where the picture goes. Before fit() or place(), everything is only measured.
    const Box& bounds() const { return bounds_; }  // the bounds of the measured picture
    void fit(const Box& room, float margin = 0);   // centres the picture and makes it as large as possible
    void place(const ImVec2& origin, float zoom);  // puts the point (0, 0) at the pixel `origin`
    bool is_measuring() const { return zoom_ < 0; }
    float zoom() const { return zoom_; }
    ImVec2 on_screen(const ImVec2& point) const;

    // --- Moving, turning and stretching. This affects everything that is drawn afterwards. When the object
    // from keep_place() goes out of scope, the changes are undone:
    //     const Canvas::Kept place = canvas.keep_place();
    //     canvas.turn(30, hub);
    class Kept;
    [[nodiscard]] Kept keep_place();
    void move(const ImVec2& by);
    void turn(float degrees, const ImVec2& around);
    void stretch(const ImVec2& by, const ImVec2& around);

    // --- How it looks
    void set_look(const Look& look) { look_ = look; }
    void tint(Colour colour, float amount);  // tints all later Body and Part shapes; 0 turns this off

    // --- Shapes and lines. A shape may be concave, and its points may go clockwise or anticlockwise.
    void shape(const Path& outline, Style style, float opacity = 1);  // `opacity` only affects the fill
    // If `width` is 0, the style decides how wide the line is. Ink lines then scale with the picture, but all
    // other lines keep their width.
    void line(const Path& points, Style style, float width = 0);
    void dashed_line(const ImVec2& from, const ImVec2& to);
    void ring(const ImVec2& middle, float outer_radius, float inner_radius);
    void dot(const ImVec2& middle, float radius);  // in the same colour as labels

    // --- Texts. A label's `place` is on the baseline. In large pictures, the size of the letters is a whole
    // multiple of the menu's text size. In small pictures, the letters are smaller, but still readable.
    struct LabelStyle {
        Align align = Centre;
        float size = 19;
        bool is_bright = false;
        bool is_painted = false;  // lettering on the cabinet itself, which scales exactly with the picture
        bool turns = false;       // turn() also turns the letters
        bool hangs = false;       // if letters must be enlarged to be readable, they grow downwards
    };
    void label(const ImVec2& place, std::string_view text, const LabelStyle& style);
    void label(const ImVec2& place, std::string_view text, Align align = Centre);
    float label_width(std::string_view text) const;

    // --- For pictures that don't use the theme's colours. The thickness is in pixels.
    void fill(const Path& outline, Colour colour);
    void stroke(const Path& points, bool is_closed, Colour colour, float thickness);

private:
    struct Place {
        ImVec2 x_axis{1, 0}, y_axis{0, 1}, origin{0, 0};

        ImVec2 operator()(const ImVec2& point) const;
    };

    void include(const ImVec2& placed);
    // While measuring, adds the points to the bounds and returns false. Otherwise converts them to pixels,
    // stores them in `taken_` and returns true.
    bool take(const Path& points);
    float letter_size(const LabelStyle& style) const;  // in pixels
    void close_taken();
    void fill_taken(Colour colour);
    void stroke_taken(bool is_closed, Colour colour, float thickness);
    void stroke_taken(bool is_closed, Style style, float width);

    const WidgetContext& widgets_;
    ImDrawList& list_;
    Box bounds_{{FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX}};
    ImVec2 origin_{0, 0};
    float zoom_ = -1;  // below 0 while measuring
    Place place_;
    Look look_;
    Colour tint_ = 0;
    float tint_amount_ = 0;
    Path taken_;  // in pixels
};

class Canvas::Kept {
public:
    explicit Kept(Canvas& canvas) : canvas_(canvas), place_(canvas.place_) {}
    ~Kept() { canvas_.place_ = place_; }
    Kept(const Kept&) = delete;
    Kept& operator=(const Kept&) = delete;

private:
    Canvas& canvas_;
    const Place place_;
};

inline Canvas::Kept Canvas::keep_place() {
    return Kept(*this);
}

}  // namespace ivra
