/*
 * Draws the player's pad or light gun with the names of the bound controls beside its parts. The
 * bindings first become callouts, which point to parts of the picture, and a list of controls that
 * the picture can't show. CalloutColumns measures the labels to find the room for the picture, and
 * arranges and draws the callouts once the picture is placed. That order is needed because the
 * positions of the parts depend on the width of the columns. A click on a label starts a capture
 * if its row is mappable.
 */
#include <SDL3/SDL_gamepad.h>

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "host/input/devices/pad_families.h"
#include "host/input/pointing/light_guns.h"
#include "host/ui/controls/devices/device_picture.h"
#include "host/ui/controls/page_parts.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

// The text beside a part of the picture. It names the controls that are bound to the part.
struct Callout {
    DevicePart::Kind kind;  // a stick has separate callouts for its directions and its click
    size_t part;
    std::vector<size_t> rows;
    std::vector<std::string> labels;  // one for each row
    bool is_marked = false;
    bool is_active = false;  // the part is being used
    std::vector<std::string> lines = {};
    float y = 0;  // the middle of the lines
};

struct Callouts {
    std::vector<Callout> callouts;
    UnseenControls unseen;

    // A part that already has a callout gets another label instead of a second callout. The kind
    // is compared too, so a stick's directions and its click stay apart even if the picture has
    // one part for both.
    void add(const InputContext& input, size_t row, DevicePart::Kind kind, size_t part, std::string label,
             bool is_active) {
        const bool is_marked = input.marked == input.rows[row].place;
        for (Callout& known : callouts) {
            if (known.kind != kind || known.part != part) continue;
            known.rows.push_back(row);
            known.labels.push_back(std::move(label));
            known.is_marked |= is_marked;
            known.is_active |= is_active;
            return;
        }
        callouts.push_back({kind, part, {row}, {std::move(label)}, is_marked, is_active});
    }
};

// --- Pads

constexpr uint32_t first_trigger = SDL_GAMEPAD_AXIS_LEFT_TRIGGER;

// The part of a pad that a binding uses.
std::pair<DevicePart::Kind, uint8_t> part_of(const Binding& binding) {
    const auto number = static_cast<uint8_t>(binding.number);
    // The stick axes come in pairs, so halving the number gives the stick: axes 2 and 3 both give
    // 1, the right stick. A trigger keeps its axis number.
    if (binding.part != Part::Button)
        return binding.number >= first_trigger ? std::pair(DevicePart::Trigger, number)
                                               : std::pair(DevicePart::StickRing, uint8_t(number / 2));
    if (number == SDL_GAMEPAD_BUTTON_LEFT_STICK) return {DevicePart::Stick, 0};
    if (number == SDL_GAMEPAD_BUTTON_RIGHT_STICK) return {DevicePart::Stick, 1};
    return {DevicePart::Button, number};
}

bool is_used(const PlayerDevices& devices, const Binding& binding) {
    constexpr int a_little = 6554;
    constexpr double off_middle = 0.3 * 32767;
    if (binding.part == Part::Button) return is_pressed(devices, binding);
    // The pad is read without a check, so the player must have one.
    const PadState& pad = *devices.pad;
    if (binding.number >= first_trigger) return pad.axes[binding.number] > a_little;
    // Rounds down to the stick's first axis, so a binding for either axis lights up when the stick
    // moves in any direction. With both axes at 7000 the distance is about 9899, which is above
    // the limit of 9830, though neither axis would pass alone.
    const size_t x = binding.number / 2 * 2;
    return std::hypot(pad.axes[x], pad.axes[x + 1]) > off_middle;
}

Callouts pad_callouts(const InputContext& input, const DevicePicture& picture) {
    Callouts found;
    const EditedPlayer& player = input.plays();
    const PlayerDevices devices = input.players.devices(input.player);
    for (size_t i = 0; i < input.rows.size(); ++i) {
        const ControlRow& row = input.rows[i];
        if (row.bindings.empty() && !row.is_optional) found.unseen.unmapped.push_back(i);
        for (const Binding& binding : row.bindings) {
            const auto [kind, index] = part_of(binding);
            auto part = picture.part(kind, index);
            // A picture without rings uses the stick itself. `kind` stays StickRing, which keeps
            // the directions apart from the click in Callouts::add().
            if (!part && kind == DevicePart::StickRing) part = picture.part(DevicePart::Stick, index);
            std::string label = row.label;
            if (binding.held) {
                const uint8_t held = held_button(player.pad->device().id, *binding.held);
                label += " + " + upper_ascii(pad_button_label(player.pad_kind, held));
            }
            if (part)
                found.add(input, i, kind, *part, std::move(label), is_used(devices, binding));
            else
                found.unseen.lines.push_back({i, label + " · " + binding_label(binding, input.naming())});
        }
    }
    return found;
}

DeviceState pad_state(const PadState& pad) {
    DeviceState state = {.axes = pad.axes, .held = {}};
    for (uint32_t button = 0; button < state.held.size(); ++button)
        state.held[button] = pad.buttons.is_held(button);
    return state;
}

// --- Light guns

DeviceState gun_state(const PlayerDevices& devices, const LightGunBindings& bindings) {
    DeviceState state;
    // The index into the gun's bindings is also the index into `held`. gun_callouts() looks up the
    // same index, and finds the picture's part by it.
    for (size_t i = 0; i < bindings.size(); ++i)
        state.held[i] = bindings[i] && is_pressed(devices, *bindings[i]);
    return state;
}

Callouts gun_callouts(const InputContext& input, const DevicePicture& picture, const LightGunBindings& parts,
                      const DeviceState& state) {
    Callouts found;
    std::vector<std::string> aimed;
    size_t first_aimed = 0;
    for (size_t i = 0; i < input.rows.size(); ++i) {
        const ControlRow& row = input.rows[i];
        const BoundControl& bound = input.table[row.place.control];
        // The rows for the two ends of an analog control are left out completely, so they aren't
        // reported as unmapped either.
        if (bound.control.kind == ControlKind::Analog && row.place.list != MainList) continue;
        bool is_shown = false;
        for (const Binding& binding : row.bindings) {
            // `own` equals parts.size() if the gun has no such binding. The order of the branches
            // matters: a default binding is ignored only after it was found to be neither aiming
            // nor a part of the picture.
            const auto own = static_cast<size_t>(std::ranges::find(parts, binding) - parts.begin());
            const auto part = std::ranges::find(picture.parts, own, &DevicePart::index);
            const bool is_usual = std::ranges::count(bound.defaults[row.place.list], binding) != 0;
            if (binding.kind == Kind::Mouse && binding.part == Part::Axis) {
                if (aimed.empty()) first_aimed = i;
                aimed.push_back(row.label);
            } else if (own < parts.size() && part != picture.parts.end()) {
                found.add(input, i, part->kind, static_cast<size_t>(part - picture.parts.begin()), row.label,
                          state.held[own]);
            } else if (is_usual && binding.kind != Kind::Mouse) {
                // This also skips is_shown, so a row with nothing but such bindings is reported as
                // unmapped.
                continue;  // a default binding that is not meant for the gun
            } else {
                found.unseen.lines.push_back({i, row.label + " · " + binding_label(binding, input.naming())});
            }
            is_shown = true;
        }
        if (!is_shown) found.unseen.unmapped.push_back(i);
    }
    // All aiming rows share one line at the top. A line belongs to one row, so it gets the first
    // of them.
    if (!aimed.empty())
        found.unseen.lines.insert(found.unseen.lines.begin(), {first_aimed, joined_labels(aimed) + " · aim"});
    return found;
}

// --- On the screen

class CalloutColumns {
public:
    CalloutColumns(WidgetContext& widgets, const InputContext& input, Callouts& found, const Box& area)
        : widgets_(widgets), input_(input), area_(area), pitch_(ImGui::GetFontSize() + widgets.scaled(5)) {
        float widest = 0;
        for (const Callout& callout : found.callouts) {
            // A callout can be written as one joined line or with one line for each label, so it
            // needs only the narrower of the two widths.
            float label_width = 0;
            for (const std::string& label : callout.labels)
                label_width = std::max(label_width, text_width(label));
            widest = std::max(widest, std::min(label_width, text_width(joined_labels(callout.labels))));
        }
        // At scale 1 in an area 400 wide, a widest text of 120 asks for 136, but the limit cuts
        // this to 120. The limit leaves the picture at least 0.4 of the width.
        side_ = std::min(0.3f * area.size().x, std::max(widgets.scaled(90), widgets.scaled(16) + widest));
    }

    Box picture_room() const {
        return {{area_.min.x + side_, area_.min.y}, {area_.max.x - side_, area_.max.y}};
    }

    void draw(std::vector<Callout>& callouts, const PlacedDevice& placed) {
        std::vector<Callout*> left, right;
        for (Callout& callout : callouts) {
            const Box box = placed.part_box(callout.part);
            // Both sides are twice a middle, so they can be compared without halving. A part
            // exactly in the middle goes to the right.
            const bool is_left = box.min.x + box.max.x < area_.min.x + area_.max.x;
            callout.y = (box.min.y + box.max.y) / 2;
            (is_left ? left : right).push_back(&callout);
        }
        for (auto* const column : {&left, &right}) {
            // The number of lines decides how high a callout is, so the lines must be written
            // before spread() runs.
            write_lines(*column);
            spread(*column);
            for (const Callout* const callout : *column)
                draw_callout(*callout, placed.part_box(callout->part), column == &left);
        }
    }

private:
    float half_height(const Callout& callout) const {
        // Needs at least one line, because the unsigned size would wrap around at 0. With a font
        // size of 16 and a pitch of 21, three lines give (21 + 32) / 2 = 26.5.
        return (pitch_ + static_cast<float>(callout.lines.size() - 1) * ImGui::GetFontSize()) / 2;
    }

    // If a callout's labels don't fit on one line, each label gets its own line, unless the column is full.
    void write_lines(std::vector<Callout*>& column) const {
        const float width = side_ - widgets_.scaled(10);
        float height = 0;
        for (Callout* const callout : column) {
            const std::string joined = joined_labels(callout->labels);
            callout->lines = text_width(joined) > width ? callout->labels : std::vector{joined};
            height += 2 * half_height(*callout);
        }
        for (Callout* const callout : column) {
            // The total height is known only after the first loop. If it is too much, all callouts
            // of the column go back to one line.
            if (height > area_.size().y) callout->lines = {joined_labels(callout->labels)};
            for (std::string& line : callout->lines) line = ellipsize_text(line, width);
        }
    }

    // Places each callout as close to its part as possible, but without overlaps.
    void spread(std::vector<Callout*>& column) const {
        std::ranges::stable_sort(column, {}, &Callout::y);
        // The first pass pushes callouts down, and the second pushes them up from the bottom edge.
        // With half heights of 10 in an area from 0 to 100, two callouts at 95 move to 95 and 115,
        // then to 70 and 90. If the column is too full, the second pass wins and the top callouts
        // leave the area.
        float free = area_.min.y;
        for (Callout* const callout : column) {
            callout->y = std::max(callout->y, free + half_height(*callout));
            free = callout->y + half_height(*callout);
        }
        free = area_.max.y;
        for (size_t i = column.size(); i-- > 0;) {
            column[i]->y = std::min(column[i]->y, free - half_height(*column[i]));
            free = column[i]->y - half_height(*column[i]);
        }
    }

    void draw_callout(const Callout& callout, const Box& part, bool is_left) {
        const ThemeColours& colours = widgets_.colours;
        ImDrawList& list = window_list();
        const float size = ImGui::GetFontSize(), gap = widgets_.scaled(6);
        const float edge = is_left ? area_.min.x + side_ - gap : area_.max.x - side_ + gap;
        const bool stands_out = callout.is_active || callout.is_marked;
        bool is_hovered = false;
        float y = std::round(callout.y - static_cast<float>(callout.lines.size()) * size / 2);
        for (size_t i = 0; i < callout.lines.size(); ++i, y += size) {
            const float width = text_width(callout.lines[i]);
            const ImVec2 place = {is_left ? edge - width : edge, y};
            // Line i belongs to row i. If the labels were joined into one line, a click on it
            // reaches only the first row.
            const ControlRow& row = input_.rows[callout.rows[i]];
            // A row can stand beside several parts, so its index alone isn't a unique ID. The sum
            // is unique as long as parts stay below 64 and kinds below 4.
            ImGui::PushID(static_cast<int>(callout.rows[i] * 256 + callout.part * 4 + callout.kind));
            ImGui::SetCursorScreenPos(place);
            const bool clicked = ImGui::InvisibleButton("label", {std::max(width, 1.0f), size});
            const bool hovered = ImGui::IsItemHovered();
            ImGui::PopID();
            if (clicked && row.is_mappable) input_.start_capture({row.place});
            is_hovered |= hovered;
            draw_text(list, place,
                      stands_out ? colours.accent
                      : hovered  ? colours.control
                                 : colours.text,
                      callout.lines[i]);
            if (callout.is_active)
                list.AddRectFilled({place.x, y + size}, {place.x + width, y + size + widgets_.hairline()},
                                   colours.accent);
        }

        const float end = is_left ? edge + gap / 2 : edge - gap / 2;
        const ImVec2 target = {is_left ? part.min.x : part.max.x, (part.min.y + part.max.y) / 2};
        // The line runs level from the label to the elbow, then slants to the part. For a left
        // callout 40 above its part, the bend is 20 to the left of the part. The elbow is limited
        // to `end`, so that the line never runs back into the label.
        const float bend = target.x + (is_left ? -1.0f : 1.0f) * std::abs(target.y - callout.y) / 2;
        const Colour line = stands_out   ? colours.accent
                            : is_hovered ? colours.control
                                         : faded(colours.soft_text, 0.5f);
        const ImVec2 elbow = {is_left ? std::max(bend, end) : std::min(bend, end), callout.y};
        list.AddLine({end, callout.y}, elbow, line, widgets_.hairline());
        list.AddLine(elbow, target, line, widgets_.hairline());
    }

    WidgetContext& widgets_;
    const InputContext& input_;
    const Box area_;
    const float pitch_;
    float side_ = 0;
};

}  // namespace

void draw_device_view(WidgetContext& widgets, const InputContext& input, const Box& area) {
    const EditedPlayer& player = input.plays();
    const DevicePicture* picture = nullptr;
    DeviceState state;
    Callouts found;
    if (player.plays_with == DeviceKind::Pad) {
        picture = &pad_picture(player.pad_kind);
        state = pad_state(player.pad->state());
        found = pad_callouts(input, *picture);
    } else {
        // Any device other than a pad is treated as a light gun here, so player.gun must be set.
        const std::string name = player.gun->display_name, key = player.gun->model_name();
        const LightGunKind kind = light_gun_kind(name, key);
        const LightGunBindings bindings = light_gun_bindings(kind, name, key);
        picture = &gun_picture(kind);
        state = gun_state(input.players.devices(input.player), bindings);
        found = gun_callouts(input, *picture, bindings, state);
    }

    // The unseen controls get their space first, and the picture and columns share the rest. If
    // nothing is left, the room has a height of 0, not a negative one.
    const float below = unseen_height(widgets, input, found.unseen, area.size());
    const Box room = {area.min, {area.max.x, std::max(area.max.y - below - widgets.scaled(8), area.min.y)}};
    CalloutColumns columns(widgets, input, found, room);
    const PlacedDevice placed = place_device(*picture, columns.picture_room());
    DeviceParts marked;
    for (const Callout& callout : found.callouts)
        if (callout.is_marked) marked.set(callout.part);
    draw_device(widgets, placed, state, marked);
    columns.draw(found.callouts, placed);
    draw_unseen(widgets, input, found.unseen, area);
}

}  // namespace ivra
