// Drawing in a window through each graphics interface.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <thread>

#include "base/shell.h"
#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class GraphicsTest : public GraphicsCardTest {};
INSTANTIATE_TEST_SUITE_P(Cards, GraphicsTest, each_card, tested_card_name);

TEST_P(GraphicsTest, DrawsOnAnotherThread) {
    HostGraphics& graphics = window().graphics();
    EXPECT_EQ(graphics.api_name(), std::string(GetParam().graphics().name));
    EXPECT_NE(graphics.card_name(), "");
    std::vector<uint8_t> pixels;
    graphics.release_current();
    std::thread([&] {
        graphics.make_current();
        drawing().begin_window_pass(640, 480, LoadOp::Clear);
        drawing().clear({639, 0, 1, 1}, {1, 0.2f, 0, 1});
        drawing().end_pass();
        pixels = graphics.read_window(640, 480);
        graphics.present(false);
        graphics.release_current();
    }).join();
    graphics.make_current();
    EXPECT_EQ(std::vector(pixels.end() - 6, pixels.end()), (std::vector<uint8_t>{0, 0, 0, 255, 51, 0}));
}

// In a context without deprecated features, some drivers reject players' filters that use deprecated GLSL.
TEST(GlContext, KeepsWhatIsDeprecated) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const CardWindow window;
    ASSERT_TRUE(window);
    GLint flags = 0;
    glGetIntegerv(GL_CONTEXT_FLAGS, &flags);
    EXPECT_FALSE(flags & GL_CONTEXT_FLAG_FORWARD_COMPATIBLE_BIT);
}

// Runs the tests on a card that supports only OpenGL 4.1. Mesa pretends to be such a card. Asking a newer
// card for OpenGL 4.1 is not enough, because its newer features still work.
TEST(OldCard, DrawsTheSame) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const std::string program = shell_word(std::filesystem::read_symlink("/proc/self/exe"));
    EXPECT_EQ(std::system(("MESA_GL_VERSION_OVERRIDE=4.1 MESA_GLSL_VERSION_OVERRIDE=410 " + program +
                           " --gtest_filter='*/OpenGl_4_3' --gtest_brief=1")
                              .c_str()),
              0);
}

}  // namespace
}  // namespace ivra
