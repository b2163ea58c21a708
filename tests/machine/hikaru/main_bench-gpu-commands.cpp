// Measures how long the emulated graphics chips take to run a full frame's command list. The aim is 2 ms.
#include <algorithm>
#include <chrono>
#include <cstdio>

#include "machine/hikaru/gpu/full_frame.h"

using namespace ivra;
using namespace ivra::hikaru;

int main() {
    GpuMachine machine;
    const CommandList list = full_frame();
    double fastest = 1e9;
    std::shared_ptr<const Scene> scene;
    for (int frame = 0; frame < 300; ++frame) {
        const auto start = std::chrono::steady_clock::now();
        machine.start(list);
        machine.run();
        const auto end = std::chrono::steady_clock::now();
        fastest = std::min(fastest, std::chrono::duration<double, std::milli>(end - start).count());
        scene = machine.end_frame();
    }
    std::printf("%u meshes, %zu triangles, %zu commands' words: %.2f ms\n", scene->list->mesh_count,
                scene->list->indices.size() / 3, list.words.size(), fastest);
}
