#include "host/render/hikaru/composer.h"

#include <array>

#include "base/bytes.h"

namespace ivra::hikaru {

Composer::Composer(Drawing& drawing)
    : drawing_(drawing),
      program_(drawing.make_program(
          {.name = "composition", .vertex = "whole_picture.vert", .fragment = "compose.frag"})),
      block_(drawing.make_buffer(BufferUse::Blocks, 0)) {}

Composer::~Composer() {
    drawing_.forget_textures({&finished_.texture, 1});
    drawing_.forget_buffer(block_);
    drawing_.forget_program(program_);
}

PictureInfo Composer::compose(const Composition& composition, HostTexture list, const Layers& layers) {
    const SceneSize size = {composition.scale, composition.widen};
    if (finished_.width != size.width() || finished_.height != size.height()) {
        drawing_.forget_textures({&finished_.texture, 1});
        finished_ = {drawing_.make_picture(TexelFormat::Rgba8, size.width(), size.height()), size.width(),
                     size.height()};
    }
    drawing_.write_buffer(block_, bytes_of(std::array{composition}));
    drawing_.begin_pass({.colour = {finished_.texture, Begin::Anything}});
    drawing_.bind_block(0, block_, 0, sizeof composition);
    drawing_.bind_texture(0, list, HostSampler::None);
    drawing_.bind_texture(1, layers.texture(0), HostSampler::None);
    drawing_.bind_texture(2, layers.texture(1), HostSampler::None);
    drawing_.draw({.program = program_}, 0, 3);
    drawing_.end_pass();
    return finished_;
}

}  // namespace ivra::hikaru
