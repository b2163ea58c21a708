// A game's first frames don't wait for anything that could have been prepared earlier.
#include <gtest/gtest.h>

#include "host/gl/window_fixture.h"
#include "host/render/hikaru/picture.h"
#include "host/render/picture_scaler.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra {
namespace {

// The number of pipelines that draw whole pictures. Pipelines for polygons are not counted. They depend on
// the game's display lists, so Ivra cannot prepare them.
uint32_t pipelines = 0;

void count_pipelines(vk::Functions& functions) {
    static PFN_vkCreateGraphicsPipelines create;
    if (!functions.vkCreateGraphicsPipelines) return;
    create = functions.vkCreateGraphicsPipelines;
    functions.vkCreateGraphicsPipelines = [](VkDevice device, VkPipelineCache cache, uint32_t count,
                                             const VkGraphicsPipelineCreateInfo* infos,
                                             const VkAllocationCallbacks*, VkPipeline* made) {
        pipelines += infos->pVertexInputState->vertexBindingDescriptionCount == 0;
        return create(device, cache, count, infos, nullptr, made);
    };
}

TEST(FirstFrames, FindTheirPipelines) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    more_changes() = count_pipelines;
    CardWindow window(validated_vulkan());
    more_changes() = {};
    ASSERT_TRUE(window);
    Drawing& drawing = window.drawing();
    PictureScaler in_window(drawing);
    hikaru::Picture picture;
    picture.prepare(drawing, [](uint32_t, uint32_t) { return true; });
    const uint32_t prepared = pipelines;
    EXPECT_GT(prepared, 0U);

    hikaru::GpuMachine machine;
    for (int frame = 0; frame < 4; ++frame) {
        hikaru::CommandList list = hikaru::plain_scene();
        list.polygons(hikaru::PolygonType::Translucent, 0x80).diffuse(1, 2, 3);
        list.vertex({-2, -2, -4}).vertex({2, -2, -4}).vertex({0, 2, -4}, hikaru::Triangle::Strip);
        list.blend_pictures(128).combine_pictures(1, 0);
        picture.take(machine.show(list));
        in_window.show(picture.draw(drawing, {}), {0, 0, 640, 480}, {640, 480});
    }
    picture.release(drawing);
    EXPECT_EQ(pipelines, prepared);
}

}  // namespace
}  // namespace ivra
