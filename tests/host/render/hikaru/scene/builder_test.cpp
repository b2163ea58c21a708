// Tests how scenes are prepared and drawn, with a graphics card that only counts calls.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/render/counting_drawing.h"
#include "host/render/hikaru/scene/renderer.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

using testing::HasSubstr;

// Members are made in the order of their declaration, and `scenes` and `textures` are built from
// `card` and `times`, so these two have to stay above them.
class SceneBuilderTest : public testing::Test {
protected:
    // The texel changes go into the cache before the scene is drawn, so that the draw finds the
    // textures as this list left them.
    void draw(const CommandList& list) {
        const std::shared_ptr<const Scene> shown = machine.show(list);
        textures.take(shown->texels);
        scenes.draw(scene, shown->list, textures, HostTexture{1});
    }
    static CommandList& triangle(CommandList& list) {
        return list.vertex({0, 0, -5}).vertex({1, 0, -5}).vertex({0, 1, -5}, Triangle::Strip);
    }

    GpuMachine machine;
    CountingDrawing card;
    StageTimes times{card, false};
    SceneRenderer scenes{card, times};
    TextureCache textures{card};
    DrawnScene scene;
};

// The second viewport has its left side at 200 and its right side at 100. It is reported and its
// mesh is still drawn, but with the scissor of the viewport before it.
TEST_F(SceneBuilderTest, UnusableViewportsLeaveTheClippingAsItWas) {
    CommandList list;
    list.viewport().modelview().clip_xy(100, 200, 50, 150, 320, 240).use_viewport();
    triangle(list.polygons(PolygonType::Opaque));
    list.clip_xy(200, 100, 50, 150, 320, 240).use_viewport();
    triangle(list.polygons(PolygonType::Opaque));
    testing::internal::CaptureStderr();
    draw(list);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("ERROR: a viewport with its sides swapped: clip=("));
    ASSERT_EQ(scene.draws.size(), 2u);
    // Rows count from the bottom here: the clip's lowest row 150 becomes 480 - 150 = 330. The size
    // is 200 - 100 by 150 - 50.
    EXPECT_EQ(scene.draws[0].scissor, (Area{100, 330, 100, 100}));
    EXPECT_EQ(scene.draws[1].scissor, scene.draws[0].scissor);
}

TEST_F(SceneBuilderTest, FragmentListsTakeNoMoreThanTheCardAllows) {
    CommandList list;
    list.viewport().modelview();
    triangle(list.polygons(PolygonType::Translucent, 0x80));
    // Looks at the latest storage that the card was asked for, so a call that makes no new storage
    // leaves the result unchanged.
    const auto room = [&] { return card.storage_sizes.back() / 32; };
    scenes.set_size({.scale = 2});
    // One fragment for each pixel: 1280 * 960 = 1,228,800. The smaller size after it, 854 by 480,
    // keeps this room.
    EXPECT_EQ(room(), 1'228'800u);
    scenes.set_size({.scale = 1, .widen = 107});
    EXPECT_EQ(room(), 1'228'800u);

    // A count equal to the room still fits. One more doubles the room, and 3,000,000 would double
    // it again to 4,915,200, which is cut to the card's limit of 4,194,304.
    const struct {
        uint32_t wanted, room;
        bool again;
    } steps[] = {
        {1'228'800, 1'228'800, false},
        {1'228'801, 2'457'600, true},
        {3'000'000, 4'194'304, true},
        {9'000'000, 4'194'304, true},  // drawn in bands
    };
    testing::internal::CaptureStderr();
    for (const auto& step : steps) {
        draw(list);
        card.next_readback_result = step.wanted;
        EXPECT_EQ(scenes.lacks_fragments(scene), step.again) << step.wanted;
        EXPECT_EQ(room(), step.room) << step.wanted;
    }
    do {
        draw(list);
    } while (scenes.lacks_fragments(scene));  // until each band is a single row
    draw(list);
    EXPECT_FALSE(scenes.lacks_fragments(scene));
    // The message is expected once, although several draws ran out of room.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: no room for 9000000 translucent fragments, the card takes 4194304\n");
    scenes.set_size({.scale = 4});  // this size would need room for 4,915,200 fragments
    EXPECT_EQ(room(), 4'194'304u);
}

TEST_F(SceneBuilderTest, TracesWhatItDraws) {
    CommandList list;
    list.viewport().modelview().surface({.mode = 1}).use_lights({0, 0, 0, 0});
    triangle(list.polygons(PolygonType::Opaque).diffuse(1, 2, 3));
    triangle(list.polygons(PolygonType::Background));
    // With `only_type` 1, the background mesh is still counted in the trace but not drawn: it has
    // no DRAWING line, and `draws` holds a single entry.
    scenes.set_switches({.trace = true, .only_type = 1});
    testing::internal::CaptureStdout();
    draw(list);
    const std::string trace = testing::internal::GetCapturedStdout();
    for (const char* line :
         {"\tdraw: POLYTYPE 5: 1 meshes\n", "\tdraw:  ==== DRAWING VP 0, POLYTYPE 1 ====\n",
          " (#vertices=3 #instances=1 103alpha=1.000 addr=", "\tdraw: MESH 0 mat: #010203 #",
          "\tdraw: MESH 0 mv:  |1.000000 0.000000 0.000000 0.000000| |", "\tdraw: lights 0, mask 0: 0 ("})
        EXPECT_THAT(trace, HasSubstr(line));
    EXPECT_THAT(trace, testing::Not(HasSubstr("POLYTYPE 5 ====")));
    EXPECT_EQ(scene.draws.size(), 1u);
}

}  // namespace
}  // namespace ivra::hikaru
