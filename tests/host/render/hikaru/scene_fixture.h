// Draws command lists' scenes with a real graphics card, at OpenGL 4.3 and 4.1:
//
//     TEST_P(SceneTest, DrawsSomething) {
//         CommandList list;
//         ...
//         EXPECT_EQ(draw(list).at(320, 240), 0xFF0000FF);
//     }
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "base/bytes.h"
#include "host/gl/window_fixture.h"
#include "host/render/hikaru/scene_renderer.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra {

// Pixels as 0xAABBGGRR, rows from the top as the player sees them.
struct ScenePicture {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // rows from the bottom

    uint32_t at(uint32_t x, uint32_t y) const {
        return load_le<uint32_t>(&pixels.at(4 * (size_t{height - 1 - y} * width + x)));
    }
    bool operator==(const ScenePicture&) const = default;
};

class SceneTest : public OpenGlTest {
protected:
    void SetUp() override {
        OpenGlTest::SetUp();
        if (IsSkipped() || HasFatalFailure()) return;
        times_ = std::make_unique<StageTimes>(drawing(), false);
        scenes_ = std::make_unique<SceneRenderer>(drawing(), *times_);
        textures_ = std::make_unique<HikaruTextureCache>(drawing());
        set_size({});
    }
    void TearDown() override {
        textures_.reset();
        scenes_.reset();
        times_.reset();
        OpenGlTest::TearDown();
    }

    SceneRenderer& scenes() { return *scenes_; }
    void set_size(const SceneSize& size) {
        scenes_->set_size(size);
        drawing().forget_textures(std::array{picture_});
        picture_ = drawing().make_picture(TexelFormat::Rgba8, size.width(), size.height());
    }

    // With all of its translucent polygons, as it is in the end.
    ScenePicture draw(const CommandList& list) {
        const std::shared_ptr<const HikaruScene> shown = machine.show(list);
        textures_->take(shown->texels);
        scenes_->draw(scene_, shown->list, *textures_, picture_);
        if (scenes_->lacks_fragments(scene_)) scenes_->draw_again(scene_, picture_);
        return picture();
    }
    ScenePicture picture() {
        return {scenes_->size().width(), scenes_->size().height(), drawing().read_picture(picture_)};
    }

    GpuMachine machine;

private:
    std::unique_ptr<StageTimes> times_;
    std::unique_ptr<SceneRenderer> scenes_;
    std::unique_ptr<HikaruTextureCache> textures_;
    DrawnScene scene_;
    HostTexture picture_ = HostTexture::None;
};

}  // namespace ivra
