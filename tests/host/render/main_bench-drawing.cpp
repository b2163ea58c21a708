// Measures how much processor time the drawing thread needs for a full frame of the Hikaru. Prints the time
// without a graphics driver, and how much OpenGL and Vulkan add. Vulkan should add at most 0.5 ms.
#include <SDL3/SDL.h>
#include <time.h>

#include <algorithm>
#include <cstdio>

#include "host/gl/gl_graphics.h"
#include "host/render/counting_drawing.h"
#include "host/render/hikaru/scene/renderer.h"
#include "host/vk/vk_graphics.h"
#include "machine/hikaru/gpu/full_frame.h"

namespace ivra::hikaru {
namespace {

double thread_milliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// The time of the fastest of several frames, in ms.
template <class EndFrame>
double frame_time(Drawing& drawing, const Scene& scene, HostTexture picture, const EndFrame& end_frame) {
    StageTimes times(drawing, false);
    SceneRenderer scenes(drawing, times);
    DrawnScene drawn;
    TextureCache textures(drawing);
    textures.take(scene.texels);
    double fastest = 1e9;
    for (int frame = 0; frame < 40; ++frame) {
        const double start = thread_milliseconds();
        scenes.draw(drawn, scene.list, textures, picture);
        fastest = std::min(fastest, thread_milliseconds() - start);
        end_frame();
    }
    return fastest;
}

void measure() {
    GpuMachine machine;
    const std::shared_ptr<const Scene> scene = machine.show(full_frame());
    CountingDrawing counting;
    const double without_card = frame_time(counting, *scene, HostTexture{1}, [] {});
    std::printf("%u meshes: the renderer takes %.2f ms", scene->list->mesh_count, without_card);
    for (const GraphicsInterface& graphics : {open_gl(), open_vulkan("")}) {
        graphics.set_window_attributes();
        SDL_Window* const window = SDL_CreateWindow("", 640, 480, graphics.window_flags);
        const std::unique_ptr<HostGraphics> card = window ? graphics.make(window) : nullptr;
        if (!card) continue;
        const std::unique_ptr<Drawing> drawing = card->make_drawing();
        const HostTexture picture = drawing->make_picture(TexelFormat::Rgba8, 640, 480);
        const double time = frame_time(*drawing, *scene, picture, [&] {
            drawing->begin_window_pass(640, 480, LoadOp::Clear);
            drawing->end_pass();
            card->present(false);
        });
        std::printf(", %s %.2f ms more", graphics.name, time - without_card);
    }
    std::printf("\n");
}

}  // namespace
}  // namespace ivra::hikaru

int main() {
    SDL_Init(SDL_INIT_VIDEO);
    ivra::hikaru::measure();
}
