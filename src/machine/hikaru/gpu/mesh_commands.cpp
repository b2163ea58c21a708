// Commands that set the properties of the next mesh, and commands that push vertices and texture coordinates.
#include <cmath>

#include "base/text.h"
#include "machine/hikaru/gpu/command_processor.h"

namespace ivra::hikaru {

namespace {

using Processor = CommandProcessor;
using enum CommandRow::Flag;

// --- Properties of the next mesh

int16_t depth_bias(const Command& c) {
    // Bits 16 to 26 are a signed number of 11 bits: 0x7FF gives -1 and 0x400 gives -1024.
    return static_cast<int16_t>(sign_extend(c[0] >> 16, 11));
}

void set_depth_bias(Processor& processor, const Command& c) {
    // open_mesh copies the value into the mesh, so a mesh that is already open keeps its own.
    processor.state.depth_bias = depth_bias(c);
}

void set_pattern(Processor& processor, const Command& c) {
    processor.state.pattern = c.immediate() & 0x1F;
}

float precision(const Command& c) {
    // The number is an exponent with 141 as its zero: 141 gives 1.0, 142 gives 2.0 and 135 gives
    // 1/64.
    return std::ldexp(1.0f, static_cast<int>(c.immediate() & 0xFF) - 141);
}

void set_precision(Processor& processor, const Command& c) {
    // Read when a short position is pushed, not when a mesh is opened.
    processor.state.precision = precision(c);
}

float polygon_alpha(const Command& c) {
    return static_cast<float>(c[0] >> 24) / 255;
}

void set_polygon_type(Processor& processor, const Command& c) {
    processor.state.polygon_type = bits(c[0], 9, 3);
    // add_vertex multiplies this into the alpha of each new vertex, and open_mesh stores it in the
    // mesh.
    processor.state.polygon_alpha = polygon_alpha(c);
    processor.log_polygon_type(c.address);
}

const char* polygon_type_name(const Command& c) {
    static constexpr const char* names[] = {"invalid 0",   "opaque",     "shadow A",    "shadow B",
                                            "transparent", "background", "translucent", "invalid 7"};
    // Three bits give 0 to 7, and there are eight names, so the index needs no check.
    return names[bits(c[0], 9, 3)];
}

// --- Vertices

void end_push(Processor& processor, uint32_t push) {
    // Must come last in a push, because add_triangles copies the vertices into the list as they
    // are then. With 0 the vertex just waits in its slot; 7 asks for a triangle.
    switch (bits(push, 9, 3)) {
        case 0: return;
        case 7: return processor.builder.add_triangles(push);
        default: processor.fatal("triangle bits not known", push);
    }
}

// Reads texture coordinates from a word of the command. Each axis has 16 bits, in units of 1/16 texel.
std::array<float, 2> texels(const Command& c, unsigned word) {
    // A raw value of 24 is 1.5 texels, and -8 is -0.5.
    return {static_cast<float>(c.signed_low(word)) / 16, static_cast<float>(c.signed_high(word)) / 16};
}

// Sets texture coordinates, converted from texels to fractions of the texture.
void set_texcoord(Processor& processor, uint32_t push, unsigned age, std::array<float, 2> texcoord) {
    // The size and format come from the current texhead, so it must be set before the coordinates.
    const Texhead& texhead = processor.state.current_texhead;
    const uint32_t format = texhead.word_2C1;
    const uint32_t pan = bits(push, 18, 2);
    for (unsigned axis = 0; axis < 2; ++axis) {
        float& value = texcoord[axis];
        // With bit 14 set, the raw values count whole texels, so this undoes the division by 16 in
        // texels(). Panning is added afterwards and stays in units of 1/16 texel.
        if (bit(format, 14)) value *= 16;
        // Number 0 means no panning, whatever tex_pan[0] holds.
        if (pan != 0) value += static_cast<float>(processor.state.tex_pan[pan][axis]) / 16;
        // A size field of 3 gives 1 << 7 = 128, so 64 texels become 0.5. For i4 the divisor
        // doubles on both axes, and the same 64 texels become 0.25.
        const uint32_t size_exponent = 4 + bits(format, 16 + 3 * axis, 3) + (texhead.format() == Texhead::i4);
        value /= static_cast<float>(1u << size_exponent);
    }
    processor.builder.set_texcoord(age, texcoord);
}

void push_short_position(Processor& processor, const Command& c) {
    Vertex& vertex = processor.builder.add_vertex(c[0], processor.state);
    const float scale = processor.state.precision / 64;
    for (unsigned axis = 0; axis < 3; ++axis) {
        const uint32_t word = c[1 + axis];
        // A word holds a position in its upper 22 bits and a normal in its lower 10, both signed.
        // With precision 64 the scale is 1; with precision 1.0, 0x00010100 gives position 64 / 64
        // = 1.0 and normal 256 / 256 = 1.0.
        vertex.position[axis] = static_cast<float>(static_cast<int32_t>(word) >> 10) * scale;
        vertex.normal[axis] = static_cast<float>(sign_extend(word, 10)) / 256;
    }
    end_push(processor, c[0]);
}

void push_position(Processor& processor, const Command& c) {
    processor.builder.add_vertex(c[0], processor.state).position = {c.real(1), c.real(2), c.real(3)};
    end_push(processor, c[0]);
}

void push_all(Processor& processor, const Command& c) {
    Vertex& vertex = processor.builder.add_vertex(c[0], processor.state);
    vertex.position = {c.real(1), c.real(2), c.real(3)};
    vertex.normal = {c.real(5), c.real(6), c.real(7)};
    // Word 4, between position and normal, holds the texture coordinates. They must be set before
    // end_push adds the triangle.
    set_texcoord(processor, c[0], 0, texels(c, 4));
    end_push(processor, c[0]);
}

// Adds no vertex but completes the newest one, so a position can be pushed without a triangle and
// this command can then ask for it.
void push_texcoord(Processor& processor, const Command& c) {
    set_texcoord(processor, c[0], 0, texels(c, 1));
    end_push(processor, c[0]);
}

// Sets the texture coordinates of the three newest vertices. A new texture begins a new mesh.
void push_three_texcoords(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    const uint32_t number = state.texhead_base + c.immediate();
    // If the number is too large or the texhead is the same, the open mesh simply goes on with the
    // current texhead.
    if (number < state.texheads.size() && state.texheads[number] != state.current_texhead) {
        processor.builder.close_mesh(c.address);
        // Must stand between closing and opening, because open_mesh files the current texhead. It
        // also forgets the kept vertices' indices, so they are stored again for the new mesh.
        state.current_texhead = state.texheads[number];
        processor.builder.open_mesh(c.address, state);
    }
    // The upper half is cut off, so bits 18, 19 and 23 read as 0: no panning and no back face.
    const uint32_t push = c.low(0);
    if (processor.builder.has_three_vertices()) {
        // Word 1 belongs to the newest vertex and word 3 to the oldest.
        for (unsigned age = 0; age < 3; ++age) set_texcoord(processor, push, age, texels(c, 1 + age));
    }
    end_push(processor, push);
}

constexpr uint8_t vertex = OpensMesh | KeepsMesh;

// The masks of the push rows leave out the low bits that steer the triangle: 0x1FC frees bit 0
// (winding) and bit 1 (fan), while 0x1FE frees bit 0 alone, as push_three_texcoords adds no
// vertex.
constexpr CommandRow rows[] = {
    {0x101, 0xFFF, 0, set_depth_bias, 0xF800F000,
     [](const Command& c) { return format_text("mesh: set depth bias [%d]", depth_bias(c)); }},
    {0x301, 0xFFF, 0, nullptr, 0xFF00F000,
     [](const Command& c) { return format_text("mesh: set unknown [%u]", c.immediate() & 0xFF); }},
    {0x501, 0xFFF, 0, set_pattern, 0xFFE0F000,
     [](const Command& c) { return format_text("mesh: set pattern [%X]", c.immediate() & 0x1F); }},
    {0x901, 0xFFF, 0, set_precision, 0xFF00F000,
     [](const Command& c) {
         return format_text("mesh: set precision s [%u %f]", c.immediate() & 0xFF, precision(c));
     }},
    {0x103, 0x1EF, 0, set_polygon_type, 0xFFF000,
     [](const Command& c) {
         return format_text("mesh: set poly type [%s alpha=%f]", polygon_type_name(c), polygon_alpha(c));
     }},

    {0x12C, 0x1FC, vertex, push_short_position, 0x7F0000,
     [](const Command&) { return format_text("mesh: push position s"); }},
    {0x1AC, 0x1FC, vertex, push_position, 0x7F0000,
     [](const Command&) { return format_text("mesh: push position d"); }},
    {0x1B8, 0x1F8, vertex, push_all, 0x770000,
     [](const Command&) { return format_text("mesh: push all d"); }},
    {0x158, 0x1FC, vertex, push_texcoord, 0xFF7FF000,
     [](const Command&) { return format_text("mesh: push texcoords 1"); }},
    {0x0E8, 0x1FE, vertex, push_three_texcoords, 0xF000,
     [](const Command& c) {
         return format_text("mesh: push texcoords 3 [texhead @base+%u]", c.immediate());
     }},
};

}  // namespace

std::span<const CommandRow> mesh_commands() {
    return rows;
}

}  // namespace ivra::hikaru
