// Measures how long this computer's processor needs to prepare a frame's new textures: 100 textures of 256 by
// 256 texels. The aim is 2 ms.
#include <algorithm>
#include <chrono>
#include <cstdio>

#include "host/render/counting_drawing.h"
#include "host/render/hikaru/scene/texture_cache.h"
#include "machine/hikaru/gpu/command_list.h"

using namespace ivra;
using namespace ivra::hikaru;

int main() {
    CountingDrawing drawing;
    TextureCache cache(drawing);
    for (const uint32_t format : {0, 2}) {  // 16-bit texels, then 4-bit texels that must be expanded
        double fastest = 1e9;
        for (int frame = 0; frame < 200; ++frame) {
            const auto start = std::chrono::steady_clock::now();
            for (uint32_t i = 0; i < 100; ++i) {
                const uint32_t side = format == 2 ? 128 : 256;
                cache.upload(texhead_of({.bank = i & 1,
                                         .x = i / 2 % 10 * 128,
                                         .y = i / 20 * 128,
                                         .width = side,
                                         .height = side,
                                         .format = format}));
            }
            const auto end = std::chrono::steady_clock::now();
            fastest = std::min(fastest, std::chrono::duration<double, std::milli>(end - start).count());
            for (const uint32_t bank : {0, 1}) cache.drop_bank(bank);
            cache.delete_dropped();
        }
        std::printf("format %u: %.2f ms\n", format, fastest);
    }
}
