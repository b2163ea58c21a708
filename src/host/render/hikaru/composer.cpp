/*
 * Combines a display list's picture and both layers into one finished picture with a single draw,
 * whose settings travel in a uniform block.
 */
#include "host/render/hikaru/composer.h"

#include <array>

#include "base/bytes.h"
#include "host/render/whole_picture.h"

namespace ivra::hikaru {

Composer::Composer(Drawing& drawing)
    : drawing_(drawing),
      program_(whole_picture_program(drawing, "composition", "compose.frag")),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, 0)),
      finished_(drawing, TexelFormat::Rgba8) {
    finish_early(drawing, program_);
}

PictureInfo Composer::compose(const Composition& composition, HostTexture list, const Layers& layers) {
    const SceneSize size = {composition.scale, composition.widen};
    // The finished picture belongs to this object and is reused, so a later call draws over the
    // picture returned earlier.
    finished_.set_size(size.width(), size.height());
    drawing_.write_buffer(block_, bytes_of(std::array{composition}));
    drawing_.begin_pass({.colour = {finished_, LoadOp::DontCare}});
    drawing_.bind_uniform_block(0, block_, 0, sizeof composition);
    drawing_.bind_texture(0, list, HostSampler::None);
    // Both layers are bound even if they are hidden or unused, because the factors in the block
    // decide what they add.
    drawing_.bind_texture(1, layers.texture(0), HostSampler::None);
    drawing_.bind_texture(2, layers.texture(1), HostSampler::None);
    drawing_.draw({.program = program_}, 0, 3);
    drawing_.end_pass();
    return finished_.info();
}

}  // namespace ivra::hikaru
