// Makes programs whose fragment shader runs for every pixel of the viewport:
//
//     const Owned<HostProgram> program = whole_picture_program(drawing, "bezel", "bezel.frag");
//     drawing.draw({.program = program}, 0, 3);
#pragma once

#include "host/render/owned.h"

namespace ivra {

inline Owned<HostProgram> whole_picture_program(Drawing& drawing, const std::string& name,
                                                const std::string& fragment,
                                                const std::string& defines = "") {
    return {drawing,
            drawing.make_program(
                {.name = name, .defines = defines, .vertex = "whole_picture.vert", .fragment = fragment})};
}

// Draws into a hidden picture, so that the driver finishes compiling the program now. Otherwise, the
// program's first draw in the game would be slow.
inline void finish_early(Drawing& drawing, HostProgram whole_picture_program) {
    constexpr size_t largest_block = 16384;
    const Owned unseen(drawing, drawing.make_picture(TexelFormat::Rgba8, 1, 1));
    const Owned block(drawing, drawing.make_buffer(BufferUse::Blocks, largest_block));
    drawing.begin_pass({.colour = {unseen, LoadOp::Clear}});
    drawing.bind_uniform_block(0, block, 0, largest_block);  // some drivers fail without a block
    drawing.set_scissor(Area{});
    drawing.draw({.program = whole_picture_program}, 0, 3);
    drawing.end_pass();
}

}  // namespace ivra
