// Draws a floor of planks that reaches to the horizon, for tools/make-menu-pictures. The menu offers several
// levels of anisotropic filtering. For each level, this program writes a picture of 80 by 60 pixels:
// NAME-1.ppm, NAME-2.ppm, NAME-4.ppm, NAME-8.ppm and NAME-16.ppm.
#include <SDL3/SDL.h>

#include <cmath>
#include <cstdio>
#include <fstream>
#include <string>

#include "host/gl/gl_graphics.h"
#include "host/render/hikaru/scene/renderer.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

constexpr TextureSlot planks = {
    .width = 128, .height = 128, .wrap = 3, .filter = 1};  // repeated, and smoothly filtered

// Four planks side by side, with nails and dark gaps between them.
uint16_t plank_texel(uint32_t x, uint32_t y) {
    const uint32_t plank = x / 32, along = (y + plank * 48) % 128;
    const bool is_gap = x % 32 < 3 || along < 3;
    const double grain = std::sin(x * 1.9 + std::sin(y * 0.1 + plank) * 2) * 0.08;
    const double light = is_gap ? 0.15 : 0.72 + 0.07 * (plank % 3) + grain;
    const auto part = [&](double most) { return static_cast<uint16_t>(std::lround(31 * most * light)); };
    return static_cast<uint16_t>(0x8000 | part(0.55) << 10 | part(0.75) << 5 | part(1));
}

// Writes the texture and its smaller mip levels. A texel of a smaller level is the average of the full-size
// texels that it replaces. The levels alternate between the two texture banks.
void load_planks(GpuMachine& machine) {
    TextureSlot slot = planks;
    for (uint32_t step = 1; slot.width >= 1; step *= 2) {
        for (uint32_t y = 0; y < slot.height; ++y) {
            for (uint32_t x = 0; x < slot.width; ++x) {
                uint32_t red = 0, green = 0, blue = 0;
                for (uint32_t i = 0; i < step * step; ++i) {
                    const uint16_t texel = plank_texel(x * step + i % step, y * step + i / step);
                    red += texel & 31, green += texel >> 5 & 31, blue += texel >> 10 & 31;
                }
                const uint32_t all = step * step, mean = red / all | green / all << 5 | blue / all << 10;
                store_le<uint16_t>(&machine.texture[slot.bank][((slot.y + y) * 2048 + slot.x + x) * 2],
                                   static_cast<uint16_t>(0x8000 | mean));
            }
        }
        slot = {.bank = slot.bank ^ 1,
                .x = slot.x + (2048 - slot.x) / 2,
                .y = slot.y + (1024 - slot.y) / 2,
                .width = slot.width / 2,
                .height = slot.height / 2};
    }
    machine.gpu.memories_replaced();
}

CommandList floor_to_horizon() {
    // `texels` is the number of texels per unit of length.
    constexpr float far = 400, near = 2, side = 120, texels = 24;
    CommandList list = plain_scene();
    list.clear_colour(150, 180, 215).surface({.textured = true}).texture(planks);
    list.polygons(PolygonType::Opaque).diffuse(255, 255, 255);
    // The floor is made of many small rectangles, because texture coordinates reach no further than 2048
    // texels.
    for (float z = near; z < far; z += 40) {
        for (float x = -side; x < side; x += 80) {
            const auto corner = [&](float right, float back, Triangle triangle) {
                list.vertex({x + right, -2, -z - back}, {0, 1, 0}, {right * texels, back * texels}, triangle,
                            CommandList::moved | CommandList::both_faces);
            };
            corner(0, 0, Triangle::None);
            corner(80, 0, Triangle::None);
            corner(0, 40, Triangle::Strip);
            corner(80, 40, Triangle::Flipped);
        }
    }
    return list;
}

// Each written pixel is the mean of `scale` by `scale` pixels.
void write_middle(const std::string& file, const std::vector<uint8_t>& pixels, uint32_t scale) {
    constexpr uint32_t width = 80, height = 60, left = 280, top = 245;
    std::ofstream stream(file, std::ios::binary);
    stream << "P6\n" << width << ' ' << height << "\n255\n";
    for (uint32_t y = top; y < top + height; ++y) {
        for (uint32_t x = left; x < left + width; ++x) {
            for (uint32_t part = 0; part < 3; ++part) {
                uint32_t sum = 0;
                for (uint32_t i = 0; i < scale * scale; ++i) {
                    const uint32_t row = (479 - y) * scale + i / scale, column = x * scale + i % scale;
                    sum += pixels[4 * (size_t{row} * 640 * scale + column) + part];
                }
                stream.put(static_cast<char>(sum / (scale * scale)));
            }
        }
    }
}

bool draw_floors(const std::string& name) {
    const GraphicsInterface graphics = open_gl();
    graphics.set_window_attributes();
    SDL_Window* const window = SDL_CreateWindow("", 640, 480, graphics.window_flags);
    const std::unique_ptr<HostGraphics> card = window ? graphics.make(window) : nullptr;
    if (!card) return false;
    const std::unique_ptr<Drawing> drawing = card->make_drawing();
    StageTimes times(*drawing, false);
    SceneRenderer scenes(*drawing, times);
    DrawnScene drawn;
    TextureCache textures(*drawing);

    GpuMachine machine;
    load_planks(machine);
    const std::shared_ptr<const Scene> scene = machine.show(floor_to_horizon());
    textures.take(scene->texels);
    // Software renderers lack anisotropic filtering. Instead, the floor is drawn at finer scales, and
    // write_middle() averages its pixels.
    for (const uint32_t scale : {1, 2, 4, 8, 16}) {
        scenes.set_size({.scale = scale});
        const Owned picture(*drawing, drawing->make_picture(TexelFormat::Rgba8, 640 * scale, 480 * scale));
        scenes.draw(drawn, scene->list, textures, picture);
        write_middle(name + "-" + std::to_string(scale) + ".ppm", drawing->read_picture(picture), scale);
    }
    return true;
}

}  // namespace
}  // namespace ivra::hikaru

int main(int count, char** arguments) {
    SDL_Init(SDL_INIT_VIDEO);
    if (count == 2 && ivra::hikaru::draw_floors(arguments[1])) return 0;
    std::fprintf(stderr, "draw-floor NAME: needs a display and OpenGL\n");
    return 1;
}
