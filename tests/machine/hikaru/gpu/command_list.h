// Writes command lists for the Hikaru's graphics chips, and runs the lists without a board.
//
//     GpuMachine machine;
//     CommandList list;
//     list.viewport().polygons(PolygonType::Opaque).diffuse(0xFF, 0, 0);
//     list.vertex({-1, -1, -5}).vertex({1, -1, -5}).vertex({0, 1, -5}, Triangle::Strip);
//     std::shared_ptr<const Scene> scene = machine.show(list);
//
// show() also ends the list. Use word() for commands that have no function of their own. If a list does not
// set a value, the value stays as in the previous list, or is 0.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "machine/hikaru/gpu/gpu.h"

namespace ivra::hikaru {

using Point = std::array<float, 3>;

enum class Triangle : uint32_t {
    None = 0,
    Strip = 7 << 9,         // a triangle of this vertex and the two before it
    Fan = 7 << 9 | 1 << 1,  // a triangle of this vertex, the one before it and the fan's first vertex
    Flipped = 7 << 9 | 1,   // as in a strip, but with its corners in reverse order
};

// Where a texture lies, and how it is read.
struct TextureSlot {
    uint32_t bank = 0;
    uint32_t x = 0, y = 0;             // multiples of 16
    uint32_t width = 16, height = 16;  // 16 to 2048, powers of two
    uint32_t format = 0;               // 0: ABGR1555, 1: ABGR4444, 2: I4, 4: LA8
    uint32_t wrap = 0;                 // bits 22 to 25 of the format word
    uint32_t filter = 0;               // the mode in the bias word
};

class CommandList {
public:
    std::vector<uint32_t> words;

    CommandList& word(std::initializer_list<uint32_t> command) {
        words.insert(words.end(), command);
        return *this;
    }

    // --- Viewports
    // This viewport covers the whole picture. `group` is from 0 to 7.
    CommandList& viewport(float focal = 640, float near = 1, uint32_t group = 0) {
        return clip_z(focal, focal, near).clip_xy(0, 640, 0, 480, 320, 240).depth(1, 0, group).use_viewport();
    }
    CommandList& clip_z(float focal_x, float focal_y, float near) {
        return word({0x021, real(focal_x), real(focal_y), real(near)});
    }
    CommandList& clip_xy(int x0, int x1, int y0, int y1, int centre_x, int centre_y) {
        return word({0x221, halves(centre_x, centre_y), halves(x0, y0), halves(x1, y1)});
    }
    CommandList& depth(float first, float second, uint32_t group) {
        return word({0x421, real(first), real(second), group << 29});
    }
    // `mask` is the colour of the fog. `p` sets how quickly the fog becomes denser, and `q` sets where the
    // fog begins.
    CommandList& depth_queue(uint32_t type, bool behind, uint32_t mask, float p, float q) {
        return word({0x621 | type << 18 | uint32_t{behind} << 17, mask, real(p), real(q)});
    }
    CommandList& viewport_ambient(uint16_t red, uint16_t green, uint16_t blue) {
        return word({0x811u | uint32_t{red} << 16, uint32_t{green} | uint32_t{blue} << 16});
    }
    CommandList& clear_colour(uint8_t red, uint8_t green, uint8_t blue, bool solid = true) {
        return word({0x991, bytes(red, green, blue) | uint32_t{solid} << 24});
    }
    CommandList& use_viewport(uint32_t number = 0) {
        return word({0x004 | number << 16, 0x003 | number << 16});
    }

    // --- Matrices: the three rotated axes and their origin.
    using Matrix = std::array<Point, 4>;
    static constexpr Matrix unmoved = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}}};
    CommandList& modelview(const Matrix& matrix = unmoved) { return rows(0x161, matrix); }
    CommandList& second_modelview(const Matrix& matrix) { return rows(0x161 | 1 << 18, matrix); }

    // --- Polygons, materials and textures
    CommandList& polygons(PolygonType type, uint8_t alpha = 0xFF) {
        return word({0x103 | static_cast<uint32_t>(type) << 9 | uint32_t{alpha} << 24});
    }
    CommandList& depth_bias(int bias) { return word({0x101 | (static_cast<uint32_t>(bias) & 0x7FF) << 16}); }
    CommandList& diffuse(uint8_t red, uint8_t green, uint8_t blue) {
        return word({0x091, bytes(red, green, blue)});
    }
    CommandList& ambient(uint8_t red, uint8_t green, uint8_t blue) {
        return word({0x291, bytes(red, green, blue)});
    }
    CommandList& specular(uint8_t red, uint8_t green, uint8_t blue, uint8_t shininess) {
        return word({0x491, bytes(red, green, blue) | uint32_t{shininess} << 24});
    }
    struct Surface {
        uint32_t mode = 0;  // the shading mode
        bool zblend = false, textured = false, alpha = false, highlight = false;
    };
    CommandList& surface(const Surface& s) {
        return word({0x881 | s.mode << 16 | uint32_t{s.zblend} << 18 | uint32_t{s.textured} << 19 |
                     uint32_t{s.alpha} << 20 | uint32_t{s.highlight} << 21});
    }
    CommandList& blending(uint32_t mode) { return word({0xA81 | mode << 16}); }
    CommandList& texture(const TextureSlot& t) {
        const uint32_t width = exponent(t.width), height = exponent(t.height);
        return word({0x0C1 | t.filter << 16,
                     0x2C1 | width << 16 | height << 19 | t.wrap << 22 | t.format << 26,
                     0x4C1 | t.bank << 12 | (0x80 + t.x / 16) << 16 | (0xC0 + t.y / 16) << 24});
    }

    // --- Lights. First describe a light, then store it under a number with commit_light(). use_lights()
    // selects four stored lights for the following meshes.
    CommandList& light_colour(uint16_t red, uint16_t green, uint16_t blue) {  // 0 to 0x3FF
        return word({0x051, uint32_t{red} | uint32_t{green} << 10 | uint32_t{blue} << 20});
    }
    // Clears the light's direction and position, so call this before setting them.
    CommandList& light_attenuation(uint32_t type, float p, float q) {
        return word({0x061 | type << 16, real(p), real(q), 0});
    }
    CommandList& light_position(const Point& p) { return vector(0x961 | 0x10000, p); }
    CommandList& light_direction(const Point& p) { return vector(0x961 | 0x8000, p); }
    CommandList& light_spot(const Point& p) { return vector(0xB61 | 0x8000, p); }
    CommandList& commit_light(uint32_t number) { return word({0x104 | number << 16}); }
    // Bit i of `off` switches off the set's light i.
    CommandList& use_lights(const std::array<uint32_t, 4>& numbers, uint32_t off = 0, uint32_t set = 0) {
        return word({0x1064 | set << 16, numbers[0] | numbers[1] << 16, numbers[2] | numbers[3] << 16, 0,
                     0x1043 | set << 16 | off << 24});
    }

    // --- Vertices: rotated and moved by the modelview. Texture coordinates are in texels.
    CommandList& vertex(const Point& p, Triangle triangle = Triangle::None, uint32_t flags = moved) {
        return word({0x1AC | static_cast<uint32_t>(triangle) | flags, real(p[0]), real(p[1]), real(p[2])});
    }
    CommandList& vertex(const Point& p, const Point& normal, std::array<float, 2> texel,
                        Triangle triangle = Triangle::None, uint32_t flags = moved) {
        return word({0x1B8 | static_cast<uint32_t>(triangle) | flags, real(p[0]), real(p[1]), real(p[2]),
                     halves(static_cast<int>(texel[0] * 16), static_cast<int>(texel[1] * 16)),
                     real(normal[0]), real(normal[1]), real(normal[2])});
    }
    static constexpr uint32_t moved = 0xFF000000 | 3 << 13;  // also sets full alpha
    static constexpr uint32_t both_faces = 1 << 23;

    // --- How the picture is combined with earlier pictures and with the layers
    CommandList& blend_pictures(uint32_t factor, bool on = true) {
        return word({0x181 | (factor & 0xFF) << 16 | uint32_t{on} << 24});
    }
    CommandList& combine_pictures(uint32_t first, uint32_t second) {
        return word({0x781 | first << 16 | second << 24});
    }
    CommandList& kill() { return word({0x1C2}); }

private:
    static uint32_t real(float value) { return std::bit_cast<uint32_t>(value); }
    static uint32_t halves(int low, int high) {
        return (static_cast<uint32_t>(low) & 0xFFFF) | static_cast<uint32_t>(high) << 16;
    }
    static uint32_t bytes(uint32_t first, uint32_t second, uint32_t third) {
        return first | second << 8 | third << 16;
    }
    static uint32_t exponent(uint32_t size) { return static_cast<uint32_t>(std::countr_zero(size)) - 4; }
    CommandList& vector(uint32_t command, const Point& p) {
        return word({command, real(p[0]), real(p[1]), real(p[2])});
    }
    CommandList& rows(uint32_t command, const Matrix& matrix) {
        for (uint32_t row = 0; row < 4; ++row) vector(command | row << 16, matrix[row]);
        return *this;
    }
};

// Begins a list whose meshes are plain and unlit.
inline CommandList plain_scene() {
    CommandList list;
    list.viewport().modelview().second_modelview(CommandList::unmoved);
    return list.surface({}).use_lights({0, 0, 0, 0}, 0b1111);
}

// The texture's header, as in a display list.
inline Texhead texhead_of(const TextureSlot& slot) {
    const std::vector<uint32_t> words = CommandList().texture(slot).words;
    return {words[0], words[1], words[2], 7};
}

// The graphics chips and their memories.
struct GpuMachine {
    static constexpr uint32_t list_address = 0x48000000, stack_address = 0x48300000;

    explicit GpuMachine(const Gpu::Traces& traces = {})
        : gpu({command, slave, {texture[0], texture[1]}, framebuffer}, traces) {}

    void start(const CommandList& list, uint32_t address = list_address, uint32_t stack = stack_address) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(list.words.data());
        std::copy_n(bytes, list.words.size() * 4, &command[address & 0x3FFFFF]);
        gpu.write(0x15000070, 4, address);
        gpu.write(0x15000074, 4, stack);
        gpu.write(0x15000058, 4, 3);
    }
    void run() {
        while (gpu.running()) {
            if (gpu.run_commands(1000).ended) gpu.finish_commands();
        }
    }
    std::shared_ptr<const Scene> end_frame() {
        gpu.end_frame(frame++);
        return gpu.scene();
    }
    std::shared_ptr<const Scene> show(CommandList list) {
        start(list.kill());
        run();
        return end_frame();
    }
    // Writes a texture and its mipmaps. Each mipmap has every second row and column of the level before it.
    // `words` are the texture's texels, row by row.
    void load_texture(const TextureSlot& slot, std::span<const uint16_t> words) {
        uint32_t bank = slot.bank, x = slot.x, y = slot.y;
        for (uint32_t step = 1; step <= std::min(slot.width, slot.height); step *= 2) {
            for (uint32_t row = 0; row < slot.height / step; ++row) {
                uint8_t* to = &texture[bank][((y + row) * 2048 + x) * 2];
                for (uint32_t column = 0; column < slot.width / step; ++column)
                    store_le<uint16_t>(to + column * 2, words[(row * slot.width + column) * step]);
            }
            bank ^= 1;
            x += (2048 - x) / 2;
            y += (1024 - y) / 2;
        }
        gpu.memories_replaced();
    }

    std::vector<uint8_t> command = std::vector<uint8_t>(4 << 20), slave = std::vector<uint8_t>(1 << 20);
    std::array<std::vector<uint8_t>, 2> texture = {std::vector<uint8_t>(4 << 20),
                                                   std::vector<uint8_t>(4 << 20)};
    std::vector<uint8_t> framebuffer = std::vector<uint8_t>(8 << 20);
    Gpu gpu;
    uint32_t frame = 0;
};

}  // namespace ivra::hikaru
