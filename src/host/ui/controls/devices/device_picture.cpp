/*
 * Scales a picture of a device into a box and draws it with the device's current state on it.
 * place_device() chooses zoom and origin, and draw_device() hands them to a short-lived pen. The
 * pen turns axes and held bits into a pressure or a lean, which moves, fills and colours the
 * parts. It draws the outlines first, then the marks, then the arcs of leaning sticks and the
 * trigger percentages, so that texts end up on top of the shapes.
 */
#include "host/ui/controls/devices/device_picture.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

namespace ivra {

namespace {

using Role = DeviceOutline::Role;

// The range of int16_t is not symmetrical: -32768 / 32767 is slightly below -1, so it is cut off
// there.
float axis(const DeviceState& state, size_t number) {
    return std::max(static_cast<float>(state.axes[number]) / 32767, -1.0f);
}
// Index 0 reads axes 0 and 1, index 1 reads axes 2 and 3. A ring shares its stick's index, so this
// works for both.
ImVec2 lean(const DeviceState& state, const DevicePart& stick) {
    return {axis(state, 2u * stick.index), axis(state, 2u * stick.index + 1u)};
}
float length(const ImVec2& way) {
    return std::hypot(way.x, way.y);
}

// How far a part is pressed, from 0 to 1.
float pressure(const DeviceState& state, const DevicePart& part) {
    // In SDL's numbering, the left stick's button is 7 and the right stick's button is 8.
    constexpr uint8_t first_stick_button = 7;
    switch (part.kind) {
        case DevicePart::Button: return state.held[part.index] ? 1 : 0;
        case DevicePart::Trigger: return std::max(axis(state, part.index), 0.0f);
        case DevicePart::Stick: return state.held[first_stick_button + part.index] ? 0.9f : 0;
        case DevicePart::StickRing: return 0;
    }
    return 0;
}

ImVec2 middle_of(const Box& box) {
    return {(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2};
}

class DevicePen {
public:
    DevicePen(const WidgetContext& widgets, const PlacedDevice& device, const DeviceState& state,
              const DeviceParts& highlighted)
        : widgets_(widgets),
          colours_(widgets.colours),
          picture_(device.picture),
          state_(state),
          highlighted_(highlighted),
          canvas_(widgets) {
        canvas_.place(device.origin, device.zoom);
    }

    void draw() {
        for (const DeviceOutline& outline : picture_.outlines) {
            // move() changes the canvas, so the place is kept for one outline at a time. Otherwise
            // one part's movement would carry over to the next outline.
            const Canvas::Kept place = canvas_.keep_place();
            if (const DevicePart* const part = find(outline.part)) {
                move(*part);
                draw_on_part(outline, *part);
            } else {
                draw_outline(outline);
            }
        }
        for (const DeviceMark& mark : picture_.marks) {
            const Canvas::Kept place = canvas_.keep_place();
            const DevicePart* const part = find(mark.part);
            if (part) move(*part);
            write(mark.middle, mark.text, mark.size,
                  part && pressure(state_, *part) > 0.5f ? colours_.on_accent : colours_.soft_text);
        }
        for (const DevicePart& part : picture_.parts) {
            if (part.kind == DevicePart::StickRing) draw_lean(part);
            if (part.kind == DevicePart::Trigger) write_percentage(part);
        }
    }

private:
    const DevicePart* find(int8_t part) const {
        return part == no_part ? nullptr : &picture_.parts[static_cast<size_t>(part)];
    }

    // A stick follows its two axes and is not shifted by its own button. Other parts go down by
    // pressure times travel. With `shrinks`, a full press also scales the part to 0.93 around the
    // middle of its box.
    void move(const DevicePart& part) {
        if (part.kind == DevicePart::Stick) {
            const auto [x, y] = lean(state_, part);
            return canvas_.move({x * part.travel, y * part.travel});
        }
        const float pressed = pressure(state_, part);
        canvas_.move({0, pressed * part.travel});
        if (part.shrinks) canvas_.stretch({1 - 0.07f * pressed, 1 - 0.07f * pressed}, middle_of(part.box));
    }

    void draw_outline(const DeviceOutline& outline) {
        // Indexed by DeviceOutline::Role, so the order must match the enum.
        const Colour fills[] = {colours_.body, colours_.background, colours_.part, 0};
        if (outline.is_closed) canvas_.fill(outline.points, fills[outline.role]);
        const Colour line = outline.role == Role::Detail ? colours_.outline : colours_.strong_outline;
        canvas_.stroke(outline.points, outline.is_closed, line,
                       widgets_.scaled(outline.role == Role::Body ? 1.6f : 1.1f));
    }

    void draw_on_part(const DeviceOutline& outline, const DevicePart& part) {
        const float pressed = pressure(state_, part);
        if (outline.role != Role::Surface) {
            const Colour line = pressed > 0.5f ? colours_.on_accent : colours_.faint_text;
            return canvas_.stroke(outline.points, outline.is_closed, line, widgets_.hairline());
        }
        draw_outline(outline);
        if (part.kind == DevicePart::Trigger)
            fill_from_below(outline.points, part.box, pressed);
        else
            canvas_.fill(outline.points, faded(colours_.accent, pressed));

        // The index comes from the address, so `part` must be an element of picture_.parts, as
        // those from find() are. It must also be below 32, the size of the highlight set.
        const size_t number = static_cast<size_t>(&part - picture_.parts.data());
        // Without a ring there is no arc to show the lean, so the stick itself gets a coloured
        // edge.
        const bool is_leaning = part.kind == DevicePart::Stick && length(lean(state_, part)) > 0.3f &&
                                !picture_.part(DevicePart::StickRing, part.index);
        if (highlighted_[number] || is_leaning)
            canvas_.stroke(outline.points, true, colours_.accent, widgets_.scaled(2.2f));
    }

    // Clips the accent colour to the lower part of the shape. With a box from y = 10 to 50 and an
    // amount of 0.25, the clip begins at 50 - 0.25 * 40 = 40. The extra pixel at the sides and
    // below keeps the shape's edge from being cut off.
    void fill_from_below(const Path& points, const Box& box, float amount) {
        if (amount <= 0) return;
        const ImVec2 min = canvas_.on_screen({box.min.x, box.max.y - amount * box.size().y});
        const ImVec2 max = canvas_.on_screen(box.max);
        window_list().PushClipRect({min.x - 1, min.y}, {max.x + 1, max.y + 1}, true);
        canvas_.fill(points, colours_.accent);
        window_list().PopClipRect();
    }

    void draw_lean(const DevicePart& ring) {
        const ImVec2 way = lean(state_, ring);
        const float far = std::min(length(way), 1.0f);
        if (far <= 0.04f) return;
        constexpr float degree = std::numbers::pi_v<float> / 180;
        // The arc grows with the lean. Dividing by `degree` turns radians into degrees: at full
        // lean, `half` is 1.15 radians, or about 66 degrees to either side.
        const float angle = std::atan2(way.y, way.x) / degree, half = (0.9f * far + 0.25f) / degree;
        canvas_.stroke(arc(middle_of(ring.box), ring.box.size().x / 2 - 2, angle - half, angle + half), false,
                       faded(colours_.accent, 0.7f * far + 0.3f), 4 * canvas_.zoom());
    }

    // Writes how far the trigger is pressed. On the filled part of the trigger, the text has a contrasting
    // colour.
    void write_percentage(const DevicePart& trigger) {
        const float pressed = pressure(state_, trigger);
        // Above this limit, the rounded number is at least 1, so "0 %" is not written.
        if (pressed <= 0.005f) return;
        const Canvas::Kept place = canvas_.keep_place();
        move(trigger);
        const auto& [min, max] = trigger.box;
        const std::string text = std::to_string(std::lround(100 * pressed)) + " %";
        // With a box from y = 10 to 50 and a pressure of 0.25, the level is 40 and the size 12.
        // The same text is then written twice in one place, clipped above and below the level, so
        // that a digit can change colour halfway.
        const float level = max.y - pressed * (max.y - min.y), size = 0.3f * (max.y - min.y);
        const auto write_between = [&](float top, float bottom, Colour colour) {
            window_list().PushClipRect(canvas_.on_screen({min.x, top}), canvas_.on_screen({max.x, bottom}),
                                       true);
            write(middle_of(trigger.box), text, size, colour);
            window_list().PopClipRect();
        };
        write_between(min.y, level, colours_.accent);
        write_between(level, max.y, colours_.on_accent);
    }

    // Writes a text. Small texts are enlarged, so that they stay readable.
    void write(const ImVec2& middle, std::string_view text, float size, Colour colour) {
        if (canvas_.zoom() <= 0) return;  // no room for the picture
        const TextStyle style = {.size = std::max(size * canvas_.zoom(), 0.6f * ImGui::GetFontSize())};
        const ImVec2 at = canvas_.on_screen(middle);
        draw_text(window_list(), {at.x - text_width(text, style) / 2, at.y - style.size / 2}, colour, text,
                  style);
    }

    const WidgetContext& widgets_;
    const ThemeColours& colours_;
    const DevicePicture& picture_;
    const DeviceState& state_;
    const DeviceParts highlighted_;
    Canvas canvas_;
};

}  // namespace

std::optional<size_t> DevicePicture::part(DevicePart::Kind kind, uint8_t index) const {
    for (size_t i = 0; i < parts.size(); ++i)
        if (parts[i].kind == kind && parts[i].index == index) return i;
    return {};
}

// This is the box of the part at rest. It stays the same while the part moves.
Box PlacedDevice::part_box(size_t part) const {
    const auto& [min, max] = picture.parts[part].box;
    return {{min.x * zoom + origin.x, min.y * zoom + origin.y},
            {max.x * zoom + origin.x, max.y * zoom + origin.y}};
}

PlacedDevice place_device(const DevicePicture& picture, const Box& room) {
    const ImVec2 size = picture.bounds.size(), space = room.size();
    const ImVec2 middle = middle_of(picture.bounds), there = middle_of(room);
    // The tighter direction decides: bounds of 400 x 200 in a room of 200 x 200 give min(0.5, 1) =
    // 0.5. A room of negative size gives 0. The bounds must not be empty, since they are divisors.
    const float zoom = std::max(std::min(space.x / size.x, space.y / size.y), 0.0f);
    // The result refers to `picture`, which must therefore outlive it.
    return {picture, {there.x - middle.x * zoom, there.y - middle.y * zoom}, zoom};
}

void draw_device(const WidgetContext& widgets, const PlacedDevice& device, const DeviceState& state,
                 const DeviceParts& highlighted) {
    DevicePen(widgets, device, state, highlighted).draw();
}

}  // namespace ivra
