/*
 * Builds outlines as lists of points and draws them, along with labels, into an ImGui draw list.
 * Shapes go through take(): while zoom_ is negative, it only widens bounds_, and once fit() or
 * place() has set the zoom, it fills taken_ with pixel positions for fill_taken() and
 * stroke_taken(). Labels make the same distinction themselves. A point first passes through
 * place_, which move(), turn() and stretch() change, and then through zoom_ and origin_. Both
 * passes need the same drawing calls, or the bounds won't match the picture.
 */
#include "host/menu_kit/canvas.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace ivra {

namespace {

constexpr float degree = std::numbers::pi_v<float> / 180;

ImVec2 operator+(const ImVec2& a, const ImVec2& b) {
    return {a.x + b.x, a.y + b.y};
}
ImVec2 operator-(const ImVec2& a, const ImVec2& b) {
    return {a.x - b.x, a.y - b.y};
}
ImVec2 operator*(const ImVec2& a, float factor) {
    return {a.x * factor, a.y * factor};
}
// The result is at least 0.001, so callers can divide by it even if two points coincide.
float length(const ImVec2& a) {
    return std::max(std::hypot(a.x, a.y), 0.001f);
}

// Adds steps + 1 points, since both ends are included. `steps` is a divisor and must be above 0.
// As y grows downwards, rising angles run clockwise: 0 is on the right and 90 at the bottom.
void add_arc(Path& path, const ImVec2& middle, const ImVec2& radius, float from, float to, int steps) {
    for (int i = 0; i <= steps; ++i) {
        const float angle = (from + (to - from) * static_cast<float>(i) / static_cast<float>(steps)) * degree;
        path.push_back({middle.x + radius.x * std::cos(angle), middle.y + radius.y * std::sin(angle)});
    }
}

bool is_same(const ImVec2& a, const ImVec2& b) {
    return std::abs(a.x - b.x) + std::abs(a.y - b.y) < 0.01f;
}

// Uses the shoelace formula, beginning with the edge from the last point to the first. The sign
// tells the direction: the square (0, 0), (1, 0), (1, 1), (0, 1) is clockwise on the screen and
// gives 1, and the reverse order gives -1.
float area(const Path& path) {
    float sum = 0;
    for (size_t i = 0, before = path.size() - 1; i < path.size(); before = i++)
        sum += path[before].x * path[i].y - path[i].x * path[before].y;
    return sum / 2;
}

}  // namespace

// --- Outlines

Path ellipse(const ImVec2& middle, float x_radius, float y_radius) {
    // A radius of 10 gives 24 steps, 40 gives 40 and 100 gives 64. The radius is in picture units,
    // so the zoom doesn't change the number.
    const int steps = static_cast<int>(std::clamp(std::max(x_radius, y_radius), 24.0f, 64.0f));
    Path path;
    add_arc(path, middle, {x_radius, y_radius}, 0, 360, steps);
    // The point at 360 degrees repeats the one at 0.
    path.pop_back();
    return path;
}

Path ellipse(const ImVec2& middle, float radius) {
    return ellipse(middle, radius, radius);
}

// The arcs run clockwise from the top right, and the straight edges arise between the end of one
// arc and the start of the next. The radius isn't limited here, so it must be at most half of the
// shorter side.
Path rounded_box(const ImVec2& corner, const ImVec2& size, float radius) {
    const float left = corner.x + radius, right = corner.x + size.x - radius;
    const float top = corner.y + radius, bottom = corner.y + size.y - radius;
    const int steps = static_cast<int>(std::clamp(radius / 4, 6.0f, 24.0f));
    Path path;
    add_arc(path, {right, top}, {radius, radius}, -90, 0, steps);
    add_arc(path, {right, bottom}, {radius, radius}, 0, 90, steps);
    add_arc(path, {left, bottom}, {radius, radius}, 90, 180, steps);
    add_arc(path, {left, top}, {radius, radius}, 180, 270, steps);
    return path;
}

Path arc(const ImVec2& middle, float radius, float from, float to) {
    Path path;
    add_arc(path, middle, {radius, radius}, from, to, 16);
    return path;
}

Path rounded(std::span<const ImVec2> polygon, float radius) {
    Path path;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const ImVec2 corner = polygon[i];
        const ImVec2 before = polygon[(i + polygon.size() - 1) % polygon.size()] - corner;
        const ImVec2 after = polygon[(i + 1) % polygon.size()] - corner;
        // On an edge of length 10, a radius of 8 gives min(0.5, 0.8), so the curve starts in the
        // middle of the edge, where the next corner's curve ends at the latest.
        const ImVec2 start = corner + before * std::min(0.5f, radius / length(before));
        const ImVec2 end = corner + after * std::min(0.5f, radius / length(after));
        path.push_back(start);
        // This is a quadratic curve with the corner as its control point, written as a cubic one:
        // each control point lies two thirds of the way from an end of the curve to the corner.
        curve_to(path, (corner * 2 + start) * (1 / 3.0f), (corner * 2 + end) * (1 / 3.0f), end, 10);
    }
    return path;
}

Path thick(std::span<const ImVec2> line, float half_width) {
    Path left, right;
    for (size_t i = 0; i < line.size(); ++i) {
        // The direction runs from the previous point to the next, which averages the two edges at
        // a bend. The first and last points use themselves in place of the missing neighbour.
        const ImVec2 along = line[std::min(i + 1, line.size() - 1)] - line[i - (i > 0)];
        const ImVec2 aside = ImVec2{-along.y, along.x} * (half_width / length(along));
        left.push_back(line[i] + aside);
        right.push_back(line[i] - aside);
    }
    // The right side is added backwards, so that both sides form one outline that doesn't cross
    // over at the end.
    left.insert(left.end(), right.rbegin(), right.rend());
    return left;
}

Path mirrored(Path half, float middle) {
    // Going backwards continues the outline from the end of `half` to its start. The size is read
    // only once, so added points aren't mirrored again. Points within 0.5 of the axis are skipped,
    // as they would nearly repeat: (0, -10), (5, 0), (0, 10) only gains (-5, 0).
    for (size_t i = half.size(); i-- > 0;)
        if (std::abs(half[i].x - middle) > 0.5f) half.push_back({2 * middle - half[i].x, half[i].y});
    return half;
}

// The points keep their order, so a clockwise outline becomes anticlockwise. fill_taken() copes
// with that.
Path reflected(Path path, float middle) {
    for (ImVec2& point : path) point.x = 2 * middle - point.x;
    return path;
}

void curve_to(Path& path, ImVec2 a, ImVec2 b, ImVec2 end, int steps) {
    // The path must not be empty. This is a copy because push_back() may move the path's points in
    // memory.
    const ImVec2 start = path.back();
    for (int i = 1; i <= steps; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(steps), u = 1 - t;
        path.push_back(start * (u * u * u) + a * (3 * u * u * t) + b * (3 * u * t * t) + end * (t * t * t));
    }
}

Path curve(const ImVec2& start, const ImVec2& a, const ImVec2& b, const ImVec2& end) {
    Path path = {start};
    curve_to(path, a, b, end, 16);
    return path;
}

// Mixes each of the three lower bytes on its own: 100 towards 200 with an amount of 0.25 gives
// 125. The amount must stay between 0 and 1, or a result could spill into the neighbouring byte.
Colour blended(Colour colour, Colour towards, float amount) {
    Colour result = colour & 0xFF000000;
    for (const int shift : {0, 8, 16}) {
        const auto from = static_cast<float>(colour >> shift & 0xFF);
        const auto to = static_cast<float>(towards >> shift & 0xFF);
        result |= static_cast<Colour>(std::lround(from + (to - from) * amount)) << shift;
    }
    return result;
}

// --- Where the picture goes

ImVec2 Canvas::Place::operator()(const ImVec2& point) const {
    return x_axis * point.x + y_axis * point.y + origin;
}

void Canvas::fit(const Box& room, float margin) {
    // The bounds start out inverted and stay so until include() is called. A zoom of 0 still ends
    // the measuring.
    if (bounds_.min.x > bounds_.max.x) return place(room.min, 0);  // nothing was drawn
    const Box box = bounds_.grown(margin);
    const ImVec2 size = box.size(), space = room.size();
    // The tighter direction decides: a picture of 100 x 50 in a room of 300 x 100 gets min(3, 2) =
    // 2. A room with a negative size gives 0, because a negative zoom would mean measuring.
    const float zoom = std::max(std::min(space.x / size.x, space.y / size.y), 0.0f);
    // Puts the middle of the box on the middle of the room. For a box from 0 to 100, a room from 0
    // to 300 and a zoom of 2, the origin is (300 - 200) / 2 = 50.
    place((room.min + room.max - (box.min + box.max) * zoom) * 0.5f, zoom);
}

void Canvas::place(const ImVec2& origin, float zoom) {
    origin_ = origin;
    zoom_ = zoom;
}

ImVec2 Canvas::on_screen(const ImVec2& point) const {
    return place_(point) * zoom_ + origin_;
}

// The step follows the current axes: after a turn by 90 degrees, moving to the right goes down on
// the screen.
void Canvas::move(const ImVec2& by) {
    place_.origin = place_(by);
}

void Canvas::turn(float degrees, const ImVec2& around) {
    const float c = std::cos(degrees * degree), s = std::sin(degrees * degree);
    const auto [x_axis, y_axis, origin] = place_;
    // This must be found before the axes change. The new axes are then tried with an origin of 0,
    // and the difference becomes the origin that keeps `around` where it was.
    const ImVec2 fixed = place_(around);
    place_ = {x_axis * c + y_axis * s, y_axis * c - x_axis * s, {0, 0}};
    place_.origin = fixed - place_(around);
}

// Keeps `around` in place in the same way as turn(). Line widths and letter sizes depend on zoom_
// alone, so they aren't stretched.
void Canvas::stretch(const ImVec2& by, const ImVec2& around) {
    const ImVec2 fixed = place_(around);
    place_ = {place_.x_axis * by.x, place_.y_axis * by.y, {0, 0}};
    place_.origin = fixed - place_(around);
}

void Canvas::include(const ImVec2& placed) {
    auto& [min, max] = bounds_;
    min = {std::min(min.x, placed.x), std::min(min.y, placed.y)};
    max = {std::max(max.x, placed.x), std::max(max.y, placed.y)};
}

// --- Shapes

void Canvas::tint(Colour colour, float amount) {
    tint_ = colour;
    tint_amount_ = amount;
}

// Measuring counts the points but not the thickness of lines, so a caller can leave room for those
// with the margin of fit().
bool Canvas::take(const Path& points) {
    if (is_measuring()) {
        for (const ImVec2& point : points) include(place_(point));
        return false;
    }
    taken_.clear();
    for (const ImVec2& point : points) {
        const ImVec2 seen = on_screen(point);
        // Compares with the last point that was kept, not the last one seen, so many tiny steps
        // still add up to a new point.
        if (taken_.empty() || !is_same(seen, taken_.back()))
            taken_.push_back(seen);  // ImGui draws spikes at repeated points
    }
    return true;
}

void Canvas::close_taken() {
    while (taken_.size() > 1 && is_same(taken_.front(), taken_.back())) taken_.pop_back();
}

void Canvas::fill_taken(Colour colour) {
    // This comes before the count, as it may remove points. ImGui joins the last point to the
    // first by itself.
    close_taken();
    if (taken_.size() < 3 || !is_visible(colour)) return;
    if (area(taken_) < 0) std::ranges::reverse(taken_);  // ImGui fills only clockwise paths
    list_.AddConcavePolyFilled(taken_.data(), static_cast<int>(taken_.size()), colour);
}

void Canvas::stroke_taken(bool is_closed, Colour colour, float thickness) {
    if (is_closed) close_taken();
    if (taken_.size() < 2 || !is_visible(colour)) return;
    list_.AddPolyline(taken_.data(), static_cast<int>(taken_.size()), colour,
                      is_closed ? ImDrawFlags_Closed : ImDrawFlags_None, std::max(thickness, 1.0f));
}

void Canvas::stroke_taken(bool is_closed, Style style, float width) {
    const ThemeColours& colours = widgets_.colours;
    Colour colour = colours.stroke;
    float thickness = widgets_.scaled(look_.is_lit ? 1.7f : 1.1f);
    if (style == Guide || style == Faint) {
        colour = colours.thin_stroke;
        thickness = widgets_.scaled(0.8f);
    } else if (style == Ink) {
        colour = colours.text;
        thickness = 1.8f * zoom_;
    }
    // A given width is in picture units: 2 at a zoom of 3 gives 6 pixels. It replaces the
    // thickness from the style, but not the colour.
    if (width > 0) thickness = width * zoom_;
    if (style == Lit || look_ != Look{}) colour = colours.accent;
    stroke_taken(is_closed, colour, thickness);
}

void Canvas::shape(const Path& outline, Style style, float opacity) {
    if (!take(outline)) return;
    const ThemeColours& colours = widgets_.colours;
    if (style == Lit) return fill_taken(faded(colours.accent, opacity));
    if (style == Body || style == Part) {
        const Colour fill = style == Body ? colours.body : colours.part;
        // Tinting keeps the alpha value, so the opacity can be applied afterwards. The outline
        // below then reuses the points in taken_.
        fill_taken(faded(blended(fill, tint_, tint_amount_), opacity));
    }
    stroke_taken(true, style, 0);
}

void Canvas::line(const Path& points, Style style, float width) {
    if (take(points)) stroke_taken(false, style, width);
}

void Canvas::dashed_line(const ImVec2& from, const ImVec2& to) {
    if (!take({from, to})) return;
    const Colour colour = look_ == Look{} ? widgets_.colours.thin_stroke : widgets_.colours.accent;
    draw_dashed_path(list_, taken_, false, colour, widgets_.hairline(), 3 * zoom_, 6 * zoom_);
}

// The band is a thick line halfway between both circles: radii of 50 and 30 give a circle of
// radius 40 with a width of 20. The outlines come last, so that they cover its edges.
void Canvas::ring(const ImVec2& middle, float outer_radius, float inner_radius) {
    if (take(ellipse(middle, (outer_radius + inner_radius) / 2)))
        stroke_taken(true, widgets_.colours.body, (outer_radius - inner_radius) * zoom_);
    shape(ellipse(middle, outer_radius), Outline);
    shape(ellipse(middle, inner_radius), Outline);
}

void Canvas::dot(const ImVec2& middle, float radius) {
    if (take(ellipse(middle, radius)))
        fill_taken(look_ == Look{} ? widgets_.colours.title : widgets_.colours.accent);
}

void Canvas::fill(const Path& outline, Colour colour) {
    if (take(outline)) fill_taken(colour);
}

void Canvas::stroke(const Path& points, bool is_closed, Colour colour, float thickness) {
    if (take(points)) stroke_taken(is_closed, colour, thickness);
}

// --- Texts

float Canvas::letter_size(const LabelStyle& style) const {
    constexpr float least = 0.68f;  // smaller letters would be hard to read
    const float menu_size = ImGui::GetFontSize(), factor = style.size * zoom_ / menu_size;
    if (style.is_painted) return factor * menu_size;
    // With menu text of 20 pixels, a wanted size of 50 is a factor of 2.5 and becomes 40. A wanted
    // 16 stays 16, and a wanted 10 is raised to 0.68 * 20, rounded to 14.
    return std::round((factor < 1 ? std::max(factor, least) : std::floor(factor)) * menu_size);
}

// The width is in picture units. It can differ between the passes, because measuring uses the
// plain label size and drawing uses the size from letter_size().
float Canvas::label_width(std::string_view text) const {
    if (is_measuring()) return text_width(text, {LabelStyle{}.size});
    return zoom_ > 0 ? text_width(text, {letter_size({})}) / zoom_ : 0;
}

void Canvas::label(const ImVec2& place, std::string_view text, Align align) {
    label(place, text, {.align = align});
}

void Canvas::label(const ImVec2& place, std::string_view text, const LabelStyle& style) {
    // Align counts half widths: Left moves the text by 0, Centre by half of its width and Right by
    // all of it. The baseline is taken to be 0.8 of the height below the top.
    const auto corner = [&](const ImVec2& base, float width, float height) {
        return ImVec2{base.x - width * static_cast<float>(style.align) / 2, base.y - 0.8f * height};
    };
    if (is_measuring()) {
        const ImVec2 size = {text_width(text, {style.size}), style.size};
        // A label that turns is laid out in the picture's own units, and its corners are placed
        // afterwards. Any other label stays upright, so only its base point is placed.
        const ImVec2 min = corner(style.turns ? place : place_(place), size.x, size.y);
        for (const ImVec2& point : {min, min + size}) include(style.turns ? place_(point) : point);
        return;
    }
    if (zoom_ <= 0) return;  // no room for the picture
    const float size = letter_size(style);
    const ThemeColours& colours = widgets_.colours;
    const Colour colour = look_ != Look{} ? colours.accent : style.is_bright ? colours.text : colours.title;
    const ImVec2 base = on_screen(place);
    ImVec2 start = corner(base, text_width(text, {size}), size);
    // Starts where letters of the exact size would start, so any extra height goes below.
    if (style.hangs) start.y = corner(base, 0, style.size * zoom_).y;
    if (!style.turns) {
        draw_text(list_, start, colour, text, {size});
        return;
    }
    list_.PushClipRectFullScreen();  // otherwise letters would be clipped before they are turned
    // Only the vertices that draw_text() adds after this point may be turned, as the list also
    // holds earlier drawings.
    const int first = list_.VtxBuffer.Size;
    draw_text(list_, start, colour, text, {size});
    // Only the direction of the axis matters here. Its length would also stretch the letters.
    const ImVec2 along = place_.x_axis * (1 / length(place_.x_axis));
    for (int i = first; i < list_.VtxBuffer.Size; ++i) {
        const ImVec2 from_base = list_.VtxBuffer[i].pos - base;
        // `along` holds the cosine and sine of the turn. At 90 degrees it is (0, 1), and a vertex
        // 10 to the right of the base moves to 10 below it.
        list_.VtxBuffer[i].pos = base + ImVec2{from_base.x * along.x - from_base.y * along.y,
                                               from_base.x * along.y + from_base.y * along.x};
    }
    list_.PopClipRect();
}

}  // namespace ivra
