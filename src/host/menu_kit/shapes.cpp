/*
 * Draws texts, boxes with cut corners, faded bars and dashed paths into an ImGui draw list. Texts
 * go through set_text, which sends ordinary runs to ImGui's font and paints some symbols with
 * ShapePen. Measuring uses the same function without a draw list, so a measured width matches the
 * drawn one. Wrapped texts are split by lines_of both for their height and for drawing, so the two
 * agree if text, width and font are the same. Texts need ImGui's current font, so a frame must
 * have begun.
 */
#include "host/menu_kit/shapes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <string>
#include <vector>

namespace ivra {

namespace {

// --- Letters that are drawn as shapes

struct Shape {
    std::string_view letter;
    float width;  // width of the letter's cell, relative to the font size
};

// Each of these letters begins with the byte E2, and shape_at relies on that. A new letter also
// needs its own branch in ShapePen::draw, or it would be drawn as a number in a circle.
constexpr Shape shapes[] = {{"▲", 0.75f}, {"▼", 0.75f}, {"◀", 0.7f},  {"▶", 0.7f},  {"▾", 0.6f}, {"←", 0.9f},
                            {"→", 0.9f},  {"↑", 0.6f},  {"↓", 0.6f},  {"↔", 1.1f},  {"↕", 0.6f}, {"⏎", 0.9f},
                            {"✕", 0.85f}, {"○", 0.85f}, {"□", 0.85f}, {"△", 0.85f}, {"‹", 0.5f}, {"›", 0.5f},
                            {"−", 0.6f},  {"⌫", 1},     {"①", 1},     {"②", 1},     {"③", 1},    {"④", 1},
                            {"⑤", 1},     {"⑥", 1},     {"⑦", 1},     {"⑧", 1},     {"⑨", 1}};
constexpr size_t shape_bytes = 3;  // each of these letters has 3 bytes in UTF-8

const Shape* shape_at(std::string_view text) {
    if (text.empty() || text[0] != '\xE2') return nullptr;
    for (const Shape& shape : shapes)
        if (text.starts_with(shape.letter)) return &shape;
    return nullptr;
}

// Draws a shape in its cell. All lengths are relative to the font size, except the width of lines.
class ShapePen {
public:
    // Leaves 0.1 free at each side of the cell: in a cell of 0.9, lines reach 0.35 from the
    // centre. Lines are at least one pixel thick, so that they stay visible in small text.
    ShapePen(ImDrawList& list, const Shape& shape, const ImVec2& cell, float size, Colour colour)
        : list_(list),
          centre_{cell.x + shape.width * size / 2, cell.y + 0.52f * size},
          half_width_(shape.width / 2 - 0.1f),
          size_(size),
          line_(std::max(0.09f * size, 1.0f)),
          colour_(colour) {}

    // Places are relative to the centre, in font sizes, with y pointing down. The corners of
    // filled triangles go clockwise, because ImGui's smooth edges depend on that order.
    void draw(std::string_view letter) {
        constexpr float r = 0.26f;
        const float w = half_width_;
        if (letter == "▲") return fill({0, -r}, {1.15f * r, 0.85f * r}, {-1.15f * r, 0.85f * r});
        if (letter == "▼") return fill({-1.15f * r, -0.85f * r}, {1.15f * r, -0.85f * r}, {0, r});
        if (letter == "◀") return fill({0.85f * r, 1.15f * r}, {-r, 0}, {0.85f * r, -1.15f * r});
        if (letter == "▶") return fill({-0.85f * r, -1.15f * r}, {r, 0}, {-0.85f * r, 1.15f * r});
        if (letter == "▾") return fill({-0.216f, -0.108f}, {0.216f, -0.108f}, {0, 0.162f});
        if (letter == "←") return arrow({w, 0}, {-w, 0});
        if (letter == "→") return arrow({-w, 0}, {w, 0});
        if (letter == "↑") return arrow({0, 0.32f}, {0, -0.32f});
        if (letter == "↓") return arrow({0, -0.32f}, {0, 0.32f});
        if (letter == "↔") return arrow({-w, 0}, {w, 0}), head({-w, 0}, {-1, 0});
        if (letter == "↕") return arrow({0, 0.32f}, {0, -0.32f}), head({0, 0.32f}, {0, 1});
        if (letter == "⏎") {
            line({{w - 0.05f, -0.32f}, {w - 0.05f, 0.12f}});
            return arrow({w - 0.05f, 0.12f}, {-w + 0.05f, 0.12f});
        }
        if (letter == "✕") return cross({0, 0}, 0.27f);
        if (letter == "○") return circle(0.3f);
        if (letter == "□")
            return line({{-0.27f, -0.27f}, {0.27f, -0.27f}, {0.27f, 0.27f}, {-0.27f, 0.27f}}, true);
        if (letter == "△") return line({{0, -0.3f}, {0.32f, 0.25f}, {-0.32f, 0.25f}}, true);
        if (letter == "‹") return line({{0.1f, -0.22f}, {-0.1f, 0}, {0.1f, 0.22f}});
        if (letter == "›") return line({{-0.1f, -0.22f}, {0.1f, 0}, {-0.1f, 0.22f}});
        if (letter == "−") return line({{-w, 0}, {w, 0}});
        if (letter == "⌫") {
            const float notch = -w + 0.22f;
            line({{-w, 0}, {notch, -r}, {w, -r}, {w, r}, {notch, r}}, true);
            return cross({(notch + w) / 2 + 0.04f, 0}, 0.1f);
        }
        circle(0.42f);
        // The last UTF-8 byte counts up from A0 for ①, so ③ ends in A2 and gives '3'. The digit is
        // no shape itself, so drawing it through draw_text doesn't come back here.
        const char digit = static_cast<char>(letter[2] - '\xA0' + '1');
        const float size = 0.7f * size_, width = text_width({&digit, 1}, {size});
        draw_text(list_, {centre_.x - width / 2, centre_.y - size / 2}, colour_, {&digit, 1}, {size});
    }

private:
    ImVec2 at(const ImVec2& place) const {
        return {centre_.x + place.x * size_, centre_.y + place.y * size_};
    }
    void fill(const ImVec2& a, const ImVec2& b, const ImVec2& c) {
        list_.AddTriangleFilled(at(a), at(b), at(c), colour_);
    }
    // The points go onto the draw list's shared path, which PathStroke draws and clears, so the
    // path must be empty before this call.
    void line(std::initializer_list<ImVec2> points, bool closed = false) {
        for (const ImVec2& point : points) list_.PathLineTo(at(point));
        list_.PathStroke(colour_, closed ? ImDrawFlags_Closed : ImDrawFlags_None, line_);
    }
    // Draws an arrow's head at `tip`, pointing along a unit vector.
    void head(const ImVec2& tip, const ImVec2& along) {
        constexpr float h = 0.2f;
        const ImVec2 back = {tip.x - h * along.x, tip.y - h * along.y};
        line({{back.x + h * along.y, back.y - h * along.x},
              tip,
              {back.x - h * along.y, back.y + h * along.x}});
    }
    void arrow(const ImVec2& from, const ImVec2& tip) {
        line({from, tip});
        // The signs make a unit vector only for arrows that are level or upright, as all arrows
        // above are.
        const auto sign = [](float length) { return static_cast<float>((length > 0) - (length < 0)); };
        head(tip, {sign(tip.x - from.x), sign(tip.y - from.y)});
    }
    void cross(const ImVec2& middle, float half) {
        line({{middle.x - half, middle.y - half}, {middle.x + half, middle.y + half}});
        line({{middle.x + half, middle.y - half}, {middle.x - half, middle.y + half}});
    }
    void circle(float radius) { list_.AddCircle(centre_, radius * size_, colour_, 0, line_); }

    ImDrawList& list_;
    const ImVec2 centre_;
    const float half_width_, size_, line_;
    const Colour colour_;
};

// --- Texts

size_t next_letter(std::string_view text, size_t place) {
    // Skips the following bytes of a UTF-8 letter, which have the form 10xxxxxx. It moves by at
    // least one byte, so loops that use it come to an end even with broken text.
    do ++place;
    while (place < text.size() && (text[place] & 0xC0) == 0x80);
    return place;
}

float plain_width(std::string_view text, float size) {
    return ImGui::GetFont()->CalcTextSizeA(size, FLT_MAX, 0, text.data(), text.data() + text.size()).x;
}

float font_size(const TextStyle& style) {
    return style.size > 0 ? style.size : ImGui::GetFontSize();
}

// Draws the text, unless `list` is null. Returns the text's width.
float set_text(ImDrawList* list, const ImVec2& place, Colour colour, std::string_view text,
               const TextStyle& style) {
    const float size = font_size(style);
    if (size < 1) return 0;  // ImGui can't draw letters smaller than a pixel
    if (!is_visible(colour)) list = nullptr;
    float x = place.x;
    for (size_t start = 0; start < text.size();) {
        if (const Shape* shape = shape_at(text.substr(start))) {
            if (list) ShapePen(*list, *shape, {x, place.y}, size, colour).draw(shape->letter);
            x += shape->width * size;
            start += shape_bytes;
        } else {
            // Without spacing, all letters up to the next shape go to ImGui in one run. With
            // spacing, each letter is its own run, because the gap is added once per turn of the
            // loop.
            size_t end = next_letter(text, start);
            while (style.spacing == 0 && end < text.size() && !shape_at(text.substr(end)))
                end = next_letter(text, end);
            const std::string_view run = text.substr(start, end - start);
            if (list)
                list->AddText(ImGui::GetFont(), size, {x, place.y}, colour, run.data(),
                              run.data() + run.size());
            x += plain_width(run, size);
            start = end;
        }
        if (start < text.size()) x += style.spacing;
    }
    return x - place.x;
}

bool fits(std::string_view text, float width) {
    constexpr float rounding = 0.1f;  // allows for rounding errors in a sum of widths
    return text_width(text) <= width + rounding;
}

// Returns how many bytes from the beginning of the text fit into `width`. Never cuts a letter in half.
size_t fitting_start(std::string_view text, float width) {
    float used = 0;
    size_t end = 0;
    while (end < text.size()) {
        const size_t next = next_letter(text, end);
        used += text_width(text.substr(end, next - end));
        if (used > width) break;
        end = next;
    }
    return end;
}

// Splits a text into lines, at spaces if possible. Dear ImGui would also split after full stops and commas.
std::vector<std::string_view> lines_of(std::string_view text, float width) {
    // The lines point into `text`, so its bytes must outlive them. An empty text gives no lines,
    // but an empty paragraph counts: "a\n\nb" gives three lines, and "a\n" gives one.
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const std::string_view paragraph = text.substr(0, text.find('\n'));
        const char* const start = paragraph.data();
        const char* const end = start + paragraph.size();
        const char* const stop =
            ImGui::GetFont()->CalcWordWrapPosition(ImGui::GetFontSize(), start, end, std::max(width, 1.0f));
        // Takes at least one byte, so that the loop ends even if nothing fits. An empty paragraph
        // keeps length 0, and the line break removed below moves the loop on.
        size_t length = std::min(std::max<size_t>(static_cast<size_t>(stop - start), 1), paragraph.size());
        if (length < paragraph.size() && paragraph[length] != ' ') {
            // If ImGui stops after "v1." in "Load v1.2 now", the line goes back to the space and
            // becomes "Load". A word without a space before it stays cut where ImGui stopped.
            const size_t blank = paragraph.substr(0, length).rfind(' ');
            if (blank != paragraph.npos && blank > 0) length = blank;
        }
        lines.push_back(paragraph.substr(0, length));
        // Drops the spaces at the cut, so the next line doesn't begin with them.
        const size_t next = text.find_first_not_of(' ', length);
        text.remove_prefix(std::min(next, text.size()));
        if (text.starts_with('\n')) text.remove_prefix(1);
    }
    return lines;
}

// --- Boxes

std::array<ImVec2, 8> corners(const Box& box, float cut) {
    // Clockwise from the top left, as ImGui's filled shapes need. A cut above half the shorter
    // side would make the edges cross.
    const auto& [min, max] = box;
    return {{{min.x + cut, min.y},
             {max.x - cut, min.y},
             {max.x, min.y + cut},
             {max.x, max.y - cut},
             {max.x - cut, max.y},
             {min.x + cut, max.y},
             {min.x, max.y - cut},
             {min.x, min.y + cut}}};
}

}  // namespace

float text_width(std::string_view text, const TextStyle& style) {
    return set_text(nullptr, {0, 0}, 0, text, style);
}

float draw_text(ImDrawList& list, const ImVec2& place, Colour colour, std::string_view text,
                const TextStyle& style) {
    return set_text(&list, place, colour, text, style);
}

float wrapped_height(std::string_view text, float width) {
    return static_cast<float>(lines_of(text, width).size()) * ImGui::GetFontSize();
}

void draw_wrapped_text(ImDrawList& list, const ImVec2& place, Colour colour, std::string_view text,
                       float width) {
    float y = place.y;
    for (const std::string_view line : lines_of(text, width)) {
        draw_text(list, {place.x, y}, colour, line);
        y += ImGui::GetFontSize();
    }
}

void draw_centred_text(ImDrawList& list, const ImVec2& place, Colour colour, std::string_view text,
                       float width) {
    float y = place.y;
    for (const std::string_view line : lines_of(text, width)) {
        draw_text(list, {std::round(place.x + (width - text_width(line)) / 2), y}, colour, line);
        y += ImGui::GetFontSize();
    }
}

std::string ellipsize_text(std::string_view text, float width) {
    if (fits(text, width)) return std::string(text);
    // If even the dots don't fit, no letter is kept and the result is "...", which is then wider
    // than `width`.
    return std::string(text.substr(0, fitting_start(text, width - text_width("...")))) + "...";
}

std::string shorten_middle(std::string_view text, float width) {
    if (fits(text, width)) return std::string(text);
    const float room = width - text_width("...");
    // The start gets at most half the room, and the end gets all that is left. With a room of 90
    // and a start that fills 42 of its 45, the end may take 48.
    const std::string_view start = text.substr(0, fitting_start(text, room / 2));
    std::string_view end = text.substr(start.size());
    while (!end.empty() && text_width(end) > room - text_width(start)) end.remove_prefix(next_letter(end, 0));
    return std::string(start) + "..." + std::string(end);
}

void fill_box(ImDrawList& list, const Box& box, float cut, Colour colour) {
    if (!is_visible(colour)) return;
    const auto points = corners(box, cut);
    list.AddConvexPolyFilled(points.data(), static_cast<int>(points.size()), colour);
}

void outline_box(ImDrawList& list, const Box& box, float cut, Colour colour, float thickness) {
    if (!is_visible(colour)) return;
    const auto points = corners(box.grown(-thickness / 2), cut);  // inside the box, to avoid clipping
    list.AddPolyline(points.data(), static_cast<int>(points.size()), colour, ImDrawFlags_Closed, thickness);
}

void fill_segment(ImDrawList& list, const Box& box, float cut, bool cut_left, bool cut_right, Colour colour) {
    if (!is_visible(colour)) return;
    const auto [min, max] = box;
    const float left = cut_left ? cut : 0, right = cut_right ? cut : 0;
    // A side without a cut gives each of its corners twice. Merging the repeats leaves four points
    // if neither side is cut, and spares ImGui edges of length zero, which have no direction.
    const ImVec2 points[] = {{min.x, min.y + left},  {min.x + left, min.y},  {max.x - right, min.y},
                             {max.x, min.y + right}, {max.x, max.y - right}, {max.x - right, max.y},
                             {min.x + left, max.y},  {min.x, max.y - left}};
    for (const ImVec2& point : points) list.PathLineToMergeDuplicate(point);
    list.PathFillConvex(colour);
}

void draw_faded_bar(ImDrawList& list, const Box& bar, Colour colour, float fraction) {
    if (!is_visible(colour)) return;
    const Colour clear = faded(colour, 0);
    // The fade at each end takes `fraction` of the width: a bar of 200 with 0.25 fades over 50, is
    // solid for 100 and fades over 50. Above 0.5 the two fades would overlap.
    const float fade = fraction * bar.size().x;
    const float left = bar.min.x + fade, right = bar.max.x - fade;
    // ImGui takes the colours clockwise from the top left corner, so the left corners are clear
    // here and the right ones below.
    list.AddRectFilledMultiColor(bar.min, {left, bar.max.y}, clear, colour, colour, clear);
    list.AddRectFilled({left, bar.min.y}, {right, bar.max.y}, colour);
    list.AddRectFilledMultiColor({right, bar.min.y}, bar.max, colour, clear, clear, colour);
}

void draw_dashed_path(ImDrawList& list, std::span<const ImVec2> points, bool closed, Colour colour,
                      float thickness, float dash, float gap) {
    if (!is_visible(colour) || points.size() < 2 || dash <= 0 || gap <= 0) return;
    // The pattern's state lives outside the loop over the segments, so it runs on around corners.
    // With a dash of 6, a gap of 4 and a segment of 8, the next segment starts with the last 2 of
    // the gap.
    bool drawing = true;
    float left = dash;  // the remaining length of the current dash or gap
    // `closed` adds one more turn, from the last point back to the first: with 4 points, i = 4
    // gives points[3] and points[0].
    for (size_t i = 1; i < points.size() + closed; ++i) {
        const ImVec2 from = points[i - 1], to = points[i % points.size()];
        const float length = std::hypot(to.x - from.x, to.y - from.y);
        // Divides by `length`, but is not called for two equal points, as the loop below doesn't
        // run for length 0.
        const auto at = [&](float walked) {
            return ImVec2{from.x + (to.x - from.x) * walked / length,
                          from.y + (to.y - from.y) * walked / length};
        };
        for (float walked = 0; walked < length;) {
            const float step = std::min(length - walked, left);
            if (drawing) list.AddLine(at(walked), at(walked + step), colour, thickness);
            if (walked + step == walked) break;  // too short to change `walked`
            walked += step;
            left -= step;
            if (left > 0) continue;
            drawing = !drawing;
            left = drawing ? dash : gap;
        }
    }
}

}  // namespace ivra
