#include "host/render/picture_scaler.h"

#include "base/bytes.h"
#include "host/render/whole_picture.h"

namespace ivra {

PictureScaler::PictureScaler(Drawing& drawing)
    : drawing_(drawing),
      to_window_(
          whole_picture_program(drawing, "window_picture", "scaled_picture.frag", "#define INTO_WINDOW 1\n")),
      to_picture_(whole_picture_program(drawing, "resized_picture", "scaled_picture.frag")),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(PlaceBlock))) {
    // Draw into the window once now, with an empty scissor, to avoid a delay later. Drivers finish compiling
    // a program only when it first draws, and some compile it again when it first draws into the window.
    drawing.begin_window_pass(640, 480, LoadOp::Clear);
    drawing.set_scissor(Area{});
    drawing.bind_uniform_block(0, block_, 0, sizeof(PlaceBlock));
    drawing.draw({.program = to_window_}, 0, 3);
    drawing.end_pass();
}

void PictureScaler::draw(HostProgram program, const PictureInfo& picture) {
    drawing_.bind_uniform_block(0, block_, 0, sizeof(PlaceBlock));
    drawing_.bind_texture(0, picture.texture, HostSampler::None);
    drawing_.draw({.program = program}, 0, 3);
    drawing_.end_pass();
}

void PictureScaler::show(const PictureInfo& picture, const Area& place, const WindowSize& window) {
    drawing_.write_buffer(block_, bytes_of(place_block(place)));
    drawing_.begin_window_pass(window.width, window.height, LoadOp::Clear);
    drawing_.set_viewport(place);
    draw(to_window_, picture);
}

void PictureScaler::copy(const PictureInfo& from, HostTexture to, const Area& place) {
    drawing_.write_buffer(block_, bytes_of(place_block(place)));
    drawing_.begin_pass({.colour = {to, LoadOp::Load}});
    drawing_.set_viewport(place);
    draw(to_picture_, from);
}

}  // namespace ivra
