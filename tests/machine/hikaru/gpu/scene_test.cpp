// Tests the scenes that the graphics chips pass to the renderer.
#include "machine/hikaru/gpu/scene.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

constexpr uint32_t nop = 0;

// A list that draws two meshes with the depth bias `mark`. To make the list longer, it also has `commands`
// commands without effect.
CommandList marked_list(int mark, uint32_t commands = 0) {
    // The first vertex comes before the padding and the clear colour after it, so a run that stops
    // in the padding has met a mesh but not the new colour. The last vertex makes a second mesh,
    // which is why a finished list gives its mark twice.
    CommandList list;
    list.polygons(PolygonType::Opaque).depth_bias(mark).vertex({});
    for (uint32_t i = 0; i < commands; ++i) list.word({nop});
    return list.clear_colour(static_cast<uint8_t>(mark), 0, 0).vertex({}).kill();
}

std::vector<int> marks(const Scene& scene) {
    std::vector<int> found;
    // A scene has no list when no picture was finished in its frame. That gives the same empty
    // result as a list without opaque meshes.
    if (!scene.list) return found;
    for (const Mesh& mesh : scene.list->meshes_of(0, PolygonType::Opaque))
        found.push_back(static_cast<int>(mesh.depth_bias));
    return found;
}

using Marks = std::vector<int>;

TEST(Scene, APictureIsShownWhenItsListHasEnded) {
    GpuMachine machine;
    machine.start(marked_list(1, 100));
    machine.gpu.run_commands(50);
    EXPECT_EQ(marks(*machine.end_frame()), Marks());
    EXPECT_EQ(machine.gpu.scene()->clear_colour[0], 0);
    machine.run();
    EXPECT_EQ(marks(*machine.end_frame()), (Marks{1, 1}));
    EXPECT_EQ(machine.gpu.scene()->clear_colour[0], 1);

    // The next list has set another clear colour, but has not ended. The old picture and its colour stay.
    machine.start(marked_list(2, 100));
    machine.gpu.run_commands(104);
    EXPECT_EQ(marks(*machine.end_frame()), Marks());
    EXPECT_EQ(machine.gpu.scene()->clear_colour[0], 1);
}

// The second list starts before the frame ends, so it joins the first one's picture. That picture
// is held back although the first list is complete, and comes out as 1, 1, 2, 2 when both have
// ended. The third list starts after a frame's end, so it stays out.
TEST(Scene, ListsOfAFrameMakeOnePicture) {
    GpuMachine machine;
    machine.start(marked_list(1));
    machine.run();
    machine.start(marked_list(2, 100));
    machine.gpu.run_commands(50);
    EXPECT_EQ(marks(*machine.end_frame()), Marks());
    machine.run();

    // The next frame's lists make the next picture. Until it is finished, the previous picture is shown.
    machine.start(marked_list(3, 100));
    machine.gpu.run_commands(50);
    EXPECT_EQ(marks(*machine.end_frame()), (Marks{1, 1, 2, 2}));
    EXPECT_EQ(machine.gpu.scene()->clear_colour[0], 2);
    machine.run();
    EXPECT_EQ(marks(*machine.end_frame()), (Marks{3, 3}));
}

TEST(Scene, ListsAreUsedAgainWhenNobodyHoldsThem) {
    GpuMachine machine;
    const auto held = machine.show(marked_list(1));
    const DisplayList* first = held->list.get();
    // These addresses are compared but never followed, because each round lets go of its scene at
    // once. Six rounds may use at most three lists, and none of them may be the held one.
    std::vector<const DisplayList*> others;
    for (int frame = 2; frame < 8; ++frame) others.push_back(machine.show(marked_list(frame))->list.get());
    EXPECT_EQ(marks(*held), (Marks{1, 1}));
    EXPECT_EQ(std::ranges::count(others, first), 0);
    // `std::unique` only drops equal neighbours, so the addresses must be sorted first.
    std::ranges::sort(others);
    EXPECT_LE(std::unique(others.begin(), others.end()) - others.begin(), 3);
}

// --- Layers

struct Layers : GpuMachine {
    void enable(bool first, bool second) {
        gpu.write(0x1A0001B4, 4, uint32_t{first} | uint32_t{second} << 1);
    }
};

TEST(Scene, LayersAreCopiedWhenTheyChange) {
    Layers machine;
    // The row starts at bit 9 and the column is below it. Both layers get a 5 there, but it means
    // column 10 in the first and column 20 in the second, so the layer decides how the number is
    // scaled.
    machine.gpu.write(0x1A000190, 4, 5 | 7 << 9);    // first corner: column 10, row 7
    machine.gpu.write(0x1A000198, 4, 5 | 300 << 9);  // the second layer's first corner: column 20, row 300
    machine.gpu.write(0x1A0001B0, 4, 1 << 2);
    EXPECT_FALSE(machine.end_frame()->layer_words[0]);

    machine.enable(true, true);
    // A row has 1024 pixels of 4 bytes, so the corner is at byte (7168 + 10) * 4 = 28712. The last
    // pixel of a layer of 640 by 480 is 479 rows and 639 pixels further on, at byte 1993252.
    const uint32_t corner = (7 * 1024 + 10) * 4, last = corner + 479 * 4096 + 639 * 4;
    store_le<uint32_t>(&machine.framebuffer[last], 0x12345678);
    const auto first = machine.end_frame();
    EXPECT_EQ(first->layers[1].x0, 20u);
    EXPECT_EQ(first->layers[1].format, 8u);
    EXPECT_EQ(first->layer_words[0]->back(), 0x12345678u);

    machine.framebuffer[corner + 640 * 4] = 1;  // outside the layer
    // This compares pointers, not pixels: an unchanged layer must be handed on without a new copy.
    EXPECT_EQ(machine.end_frame()->layer_words, first->layer_words);
    machine.framebuffer[corner] = 1;
    const auto changed = machine.end_frame();
    EXPECT_EQ(changed->layer_words[0]->front(), 1u);
    // A change makes a new copy, so a scene that somebody still holds keeps its old pixels.
    EXPECT_EQ(first->layer_words[0]->front(), 0u);
    EXPECT_EQ(changed->layer_words[1], first->layer_words[1]);

    // The picture may ask for a layer that is off.
    machine.enable(false, false);
    const auto scene = machine.show(CommandList().combine_pictures(0, 3));
    EXPECT_FALSE(scene->layer_words[0]);
    EXPECT_TRUE(scene->layer_words[1]);
}

TEST(SceneDeathTest, ALayerMustLieInTheFramebuffer) {
    Layers machine;
    // Row 1600 gives 1600 << 9 = 0xC8000, the value in the message. The first frame ends normally
    // because the layer is still off, so its corner is not checked until it is enabled.
    machine.gpu.write(0x1A000190, 4, 1600 << 9);
    machine.end_frame();
    machine.enable(true, false);
    EXPECT_DEATH(machine.end_frame(), "eurasia: a layer outside the framebuffer RAM .1A000190 = 000C8000.");
}

// --- Texels

// Copies the changes from each scene into another memory, which must then equal texture memory.
TEST(Scene, CopiesKeepUpWithTextureMemory) {
    GpuMachine machine;
    std::array<std::vector<uint8_t>, 2> follower = {std::vector<uint8_t>(4 << 20),
                                                    std::vector<uint8_t>(4 << 20)};
    size_t copied = 0;
    // Applies one frame's copies and counts their texels. The rows of a copy are packed without
    // gaps, while a bank has 2048 texels of 2 bytes in each row, so each row is copied separately.
    const auto follow = [&] {
        copied = 0;
        for (const Texels::Copy& copy : machine.end_frame()->texels.copies) {
            copied += copy.texels.size();
            for (uint32_t y = 0; y < copy.area.height; ++y)
                std::memcpy(&follower[copy.area.bank][((copy.area.y + y) * 2048 + copy.area.x) * 2],
                            &copy.texels[y * copy.area.width], copy.area.width * 2);
        }
        return follower == machine.texture;
    };
    std::mt19937 random(1);
    for (auto& bank : machine.texture)
        std::ranges::generate(bank, [&] { return static_cast<uint8_t>(random()); });
    // The first scene must bring both banks completely, even though they were filled without
    // `write_texels`. The second must bring nothing.
    EXPECT_TRUE(follow());
    EXPECT_EQ(copied, 2u * 2048 * 1024);
    EXPECT_TRUE(follow());
    EXPECT_EQ(copied, 0u);

    for (int frame = 0; frame < 50; ++frame) {
        machine.gpu.write(0x1500008C, 4, frame % 2 ? 0x01010101 : 0x02020202);
        for (int i = 0; i < 100; ++i)
            machine.gpu.write_texels(random() % 2, (random() % (4 << 20)) & ~3u, 4, random());
        ASSERT_TRUE(follow());
        // A write of 4 bytes may cost at most 32 * 32 texels. For 100 writes that is 102400, far
        // below the 4194304 of a full copy.
        EXPECT_LE(copied, 100u * 32 * 32);
    }
}

TEST(Scene, WrittenAreasAreTold) {
    GpuMachine machine;
    machine.end_frame();
    EXPECT_TRUE(machine.end_frame()->texels.written.empty());
    // The written area is much coarser than the copies: 4 bytes are enough to report the whole
    // bank.
    machine.gpu.write_texels(1, 0, 4, 0);
    const auto written = machine.end_frame()->texels.written;
    ASSERT_EQ(written.size(), 1u);
    EXPECT_EQ(written[0].bank, 1u);
    EXPECT_EQ(written[0].width, 2048u);
    EXPECT_EQ(written[0].height, 1024u);
}

}  // namespace
}  // namespace ivra::hikaru
