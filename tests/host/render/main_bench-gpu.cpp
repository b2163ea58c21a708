// Measures how long the Hikaru's renderer takes for a full frame, without the graphics card and its driver.
// The aim is 2 ms.
#include <algorithm>
#include <chrono>
#include <cstdio>

#include "host/render/counting_drawing.h"
#include "host/render/hikaru/scene/renderer.h"
#include "machine/hikaru/gpu/full_frame.h"

using namespace ivra::hikaru;

// Draws one full scene 300 times into a drawing that merely counts calls, and prints the fastest
// time by the steady clock. The texels are taken before the loop, and the renderer, DrawnScene and
// texture cache live through it, so their setup is not timed. The counts are cleared before each
// frame, so those printed belong to the last frame, which need not be the fastest.
int main() {
    GpuMachine machine;
    const std::shared_ptr<const Scene> scene = machine.show(full_frame());
    const DisplayList& list = *scene->list;
    ivra::CountingDrawing drawing;
    StageTimes times(drawing, false);
    SceneRenderer scenes(drawing, times);
    DrawnScene drawn;
    TextureCache textures(drawing);
    textures.take(scene->texels);
    double fastest = 1e9;
    for (int frame = 0; frame < 300; ++frame) {
        drawing.counts = {};
        const auto start = std::chrono::steady_clock::now();
        scenes.draw(drawn, scene->list, textures, ivra::HostTexture{1});
        const auto end = std::chrono::steady_clock::now();
        fastest = std::min(fastest, std::chrono::duration<double, std::milli>(end - start).count());
    }
    const ivra::CountingDrawing::Counts& counts = drawing.counts;
    std::printf("%u meshes, %zu triangles: %.2f ms, %u draws, %u binds, %u passes, %llu bytes\n",
                list.mesh_count, list.indices.size() / 3, fastest, counts.draws, counts.binds, counts.passes,
                static_cast<unsigned long long>(counts.bytes));
}
