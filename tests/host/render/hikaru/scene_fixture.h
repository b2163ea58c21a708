// Draws the scenes of command lists on a real graphics card, with OpenGL 4.3, OpenGL 4.1 and Vulkan:
//
//     TEST_P(SceneTest, DrawsSomething) {
//         CommandList list;
//         ...
//         EXPECT_EQ(draw(list).at(320, 240), 0xFF0000FF);
//     }
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "host/gl/window_fixture.h"
#include "host/render/hikaru/scene/renderer.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {

// A drawn scene. at() counts rows from the top, as the player sees them, and returns 0xAABBGGRR.
struct ScenePicture {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // starting with the bottom row

    uint32_t at(uint32_t x, uint32_t y) const {
        return load_le<uint32_t>(&pixels.at(4 * (size_t{height - 1 - y} * width + x)));
    }
    bool operator==(const ScenePicture&) const = default;
};

// Draws one scene after another on a graphics card.
class ScenePainter {
public:
    explicit ScenePainter(Drawing& drawing) : drawing_(drawing) { set_size({}); }

    SceneRenderer& scenes() { return scenes_; }
    void set_size(const SceneSize& size) {
        scenes_.set_size(size);
        picture_.set_size(size.width(), size.height());
    }

    // The final picture, with all of the scene's translucent polygons.
    ScenePicture draw(const Scene& scene) {
        textures_.take(scene.texels);
        scenes_.draw(drawn_, scene.list, textures_, picture_);
        if (scenes_.lacks_fragments(drawn_)) scenes_.draw_again(drawn_, picture_);
        return {scenes_.size().width(), scenes_.size().height(), drawing_.read_picture(picture_)};
    }

private:
    Drawing& drawing_;
    StageTimes times_{drawing_, false};
    SceneRenderer scenes_{drawing_, times_};
    TextureCache textures_{drawing_};
    DrawnScene drawn_;
    ResizablePicture picture_{drawing_, TexelFormat::Rgba8};
};

class SceneTest : public GraphicsCardTest {
protected:
    void SetUp() override {
        GraphicsCardTest::SetUp();
        if (!IsSkipped() && !HasFatalFailure()) painter_.emplace(drawing());
    }
    void TearDown() override {
        painter_.reset();
        GraphicsCardTest::TearDown();
    }

    SceneRenderer& scenes() { return painter_->scenes(); }
    void set_size(const SceneSize& size) { painter_->set_size(size); }
    ScenePicture draw(const CommandList& list) { return painter_->draw(*machine.show(list)); }

    GpuMachine machine;

private:
    std::optional<ScenePainter> painter_;
};

}  // namespace ivra::hikaru
