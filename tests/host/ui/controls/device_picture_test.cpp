/*
 * Draws pictures of pads and light guns and checks their parts, their extent and their highlights.
 * accents() renders one frame and counts the vertices in the accent colour, which shows whether a
 * part lights up without comparing images. The first test takes each picture in a table, compares
 * its parts and outlines with the expected ones, then lights its parts one at a time. The second
 * compares the letters on the buttons with pad_button_label().
 */
#include "host/ui/controls/devices/device_picture.h"

#include <set>

#include "host/input/devices/list.h"
#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

class DevicePictureTest : public MenuTest {
protected:
    // The number of vertices depends on how the shapes are drawn, so the tests compare it only
    // with zero.
    size_t accents(const PlacedDevice& device, const DeviceState& state, const DeviceParts& chosen = {}) {
        size_t count = 0;
        frame([&](WidgetContext& widgets) {
            draw_device(widgets, device, state, chosen);
            // The shift drops the top byte, where ImGui keeps the alpha by default, so a faded
            // accent still counts: 0x80112233 against 0xff112233 leaves 0x7f000000, which shifts
            // to 0.
            for (const ImDrawVert& vertex : window_list().VtxBuffer)
                count += is_visible(vertex.col) && (vertex.col ^ widgets.colours.accent) << 8 == 0;
        });
        return count;
    }
};

using Parts = std::set<std::pair<DevicePart::Kind, uint8_t>>;

// Checks which parts each device has, and the bounds of its picture.
TEST_F(DevicePictureTest, HaveAllTheirPartsWithinTheirBounds) {
    Parts pad;
    // 7 and 8 are left out because they are the presses of the two sticks, which light the Stick
    // parts instead.
    for (const uint8_t button : {0, 1, 2, 3, 4, 5, 6, 9, 10, 11, 12, 13, 14})
        pad.insert({DevicePart::Button, button});
    for (const uint8_t trigger : {4, 5}) pad.insert({DevicePart::Trigger, trigger});
    for (const uint8_t stick : {0, 1}) pad.insert({DevicePart::Stick, stick});
    // A ring is a part of its own: it answers to the stick's axes, while the stick answers to its
    // press.
    Parts pad_with_rings = pad;
    for (const uint8_t stick : {0, 1}) pad_with_rings.insert({DevicePart::StickRing, stick});
    const auto gun = [](std::initializer_list<uint8_t> buttons) {
        Parts parts;
        for (const uint8_t button : buttons) parts.insert({DevicePart::Button, button});
        return parts;
    };
    const struct {
        const char* name;
        const DevicePicture& picture;
        Parts parts;
        Box bounds;
    } cases[] = {
        {"generic",
         pad_picture(SDL_GAMEPAD_TYPE_UNKNOWN),
         pad_with_rings,
         {{31.71f, -24}, {608.29f, 399.81f}}},
        {"Xbox 360", pad_picture(SDL_GAMEPAD_TYPE_XBOX360), pad, {{1.25f, -51}, {998.77f, 617.21f}}},
        {"Xbox One", pad_picture(SDL_GAMEPAD_TYPE_XBOXONE), pad, {{1.67f, -51}, {998.36f, 619.96f}}},
        {"PS3", pad_picture(SDL_GAMEPAD_TYPE_PS3), pad_with_rings, {{76.5f, -18}, {563.97f, 407.82f}}},
        {"PS4", pad_picture(SDL_GAMEPAD_TYPE_PS4), pad, {{0.02f, -51}, {999.98f, 534.1f}}},
        {"PS5", pad_picture(SDL_GAMEPAD_TYPE_PS5), pad, {{0, -51}, {999.88f, 556.13f}}},
        {"Switch",
         pad_picture(SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO),
         pad,
         {{0.02f, -48.38f}, {999.91f, 726.61f}}},
        {"touch pads", pad_picture(touch_pad_kind), pad, {{0.08f, -47.99f}, {999.92f, 715.61f}}},
        {"gun", gun_picture(LightGunKind::Other), gun({0, 1, 2}), {{23.25f, 98.05f}, {491.27f, 774.76f}}},
        {"Aimtrak",
         gun_picture(LightGunKind::Aimtrak),
         gun({0, 1, 2}),
         {{23.25f, 98.05f}, {491.27f, 774.76f}}},
        {"GunCon 2",
         gun_picture(LightGunKind::GunCon2),
         gun({0, 1, 2, 3, 4, 5, 7, 8, 9, 10}),
         {{65.49f, 9.78f}, {963.83f, 548.81f}}},
        {"GunCon 3",
         gun_picture(LightGunKind::GunCon3),
         gun({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}),
         {{53.16f, 60.59f}, {918.27f, 497.91f}}},
        {"Sinden",
         gun_picture(LightGunKind::Sinden),
         gun({0, 1, 2, 3, 4, 7, 8, 9, 10}),
         {{19.05f, 82.59f}, {491.23f, 701.25f}}},
        {"AE",
         gun_picture(LightGunKind::AeLightgun),
         gun({0, 1, 2, 3, 4, 5, 6, 7, 8}),
         {{184.42f, 79.71f}, {805.69f, 486.82f}}},
        {"XGunner",
         gun_picture(LightGunKind::XGunner),
         gun({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}),
         {{20.41f, 88.1f}, {490.64f, 845.68f}}}};
    for (const auto& [name, picture, parts, bounds] : cases) {
        Parts found;
        for (const DevicePart& part : picture.parts) found.insert({part.kind, part.index});
        EXPECT_EQ(found, parts) << name;
        // The set hides duplicates, so it takes the size to catch a part that is listed twice.
        EXPECT_EQ(picture.parts.size(), parts.size()) << name;

        // Starts inside out, so that the first point replaces both corners.
        Box drawn = {{1e9f, 1e9f}, {-1e9f, -1e9f}};
        for (const DeviceOutline& outline : picture.outlines)
            for (const auto& [x, y] : outline.points)
                drawn = {{std::min(drawn.min.x, x), std::min(drawn.min.y, y)},
                         {std::max(drawn.max.x, x), std::max(drawn.max.y, y)}};
        // The tolerance is in the picture's own units, before it is placed: a left edge of 31.71
        // passes from 24.71 to 38.71.
        const float far = 7;
        EXPECT_NEAR(drawn.min.x, bounds.min.x, far) << name;
        EXPECT_NEAR(drawn.min.y, bounds.min.y, far) << name;
        EXPECT_NEAR(drawn.max.x, bounds.max.x, far) << name;
        EXPECT_NEAR(drawn.max.y, bounds.max.y, far) << name;

        const PlacedDevice device = place_device(picture, {{0, 0}, {640, 480}});
        // At rest nothing may be lit, or the checks below would pass without the part reacting.
        EXPECT_EQ(accents(device, {}), 0u) << name;
        for (size_t i = 0; i < picture.parts.size(); ++i) {
            const DevicePart& part = picture.parts[i];
            // A new state for each part keeps the parts tried before from adding to the count.
            DeviceState state;
            if (part.kind == DevicePart::Button) state.held[part.index] = true;
            if (part.kind == DevicePart::Trigger) state.axes[part.index] = 9000;
            if (part.kind == DevicePart::Stick) state.held[7u + part.index] = true;
            // Ring 0 is moved through axis 0 and ring 1 through axis 2.
            if (part.kind == DevicePart::StickRing) state.axes[2u * part.index] = -12000;
            EXPECT_GT(accents(device, state), 0u) << name << ", part " << i;
            // Chosen parts are bits by position in picture.parts, not by the part's own index, so
            // the third part is 1 << 2 = 4. The state is empty, so only the choice can light it.
            EXPECT_GT(accents(device, {}, DeviceParts(1u << i)), 0u) << name << ", part " << i;
        }
    }
}

// Pads of the same shape may have different letters on their buttons.
TEST_F(DevicePictureTest, ShowTheLettersThatStandOnThem) {
    for (const int kind : {SDL_GAMEPAD_TYPE_STANDARD, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT,
                           SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO, SDL_GAMEPAD_TYPE_PS5}) {
        const DevicePicture& picture = pad_picture(kind);
        for (const uint8_t button : {0, 1, 2, 3}) {
            // Marks refer to parts by position, so the button is first turned into one. value()
            // throws if the picture lacks that button.
            const auto part = static_cast<int8_t>(picture.part(DevicePart::Button, button).value());
            const auto mark = std::ranges::find(picture.marks, part, &DeviceMark::part);
            ASSERT_NE(mark, picture.marks.end());
            EXPECT_EQ(mark->text, pad_button_label(kind, button)) << kind;
        }
    }
    // A fixed letter is needed too, since the loop would also pass if the picture and
    // pad_button_label() were wrong in the same way.
    EXPECT_EQ(pad_picture(SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT).marks.front().text, "B");
}

}  // namespace
}  // namespace ivra
