#include "host/render/hikaru/list_pictures.h"

#include <algorithm>

#include "base/bytes.h"
#include "host/render/renderer_fatal.h"

namespace ivra::hikaru {

namespace {

constexpr Area board = {0, 0, screen_width, screen_height};

}  // namespace

ListPictures::ListPictures(Drawing& drawing)
    : drawing_(drawing),
      merge_(drawing.make_program(
          {.name = "merged_pictures", .vertex = "whole_picture.vert", .fragment = "merge.frag"})),
      merge_block_(drawing.make_buffer(BufferUse::Blocks, 0)) {
    std::ranges::generate(pictures_, [&] { return make_black_picture(); });
}

ListPictures::~ListPictures() {
    drawing_.forget_textures(pictures_);
    drawing_.forget_textures({&unmixed_, 1});
    drawing_.forget_buffer(merge_block_);
    drawing_.forget_program(merge_);
}

// --- Size

Area ListPictures::whole() const {
    return {0, 0, static_cast<int32_t>(size_.width()), static_cast<int32_t>(size_.height())};
}

Area ListPictures::board_area() const {
    const auto scale = static_cast<int32_t>(size_.scale), widen = static_cast<int32_t>(size_.widen);
    return {widen * scale, 0, board.width * scale, board.height * scale};
}

HostTexture ListPictures::make_black_picture() {
    const HostTexture picture = drawing_.make_picture(TexelFormat::Rgba8, size_.width(), size_.height());
    drawing_.begin_pass({.colour = {picture, Begin::Clear, {0, 0, 0, 1}}});
    drawing_.end_pass();
    return picture;
}

void ListPictures::set_size(const SceneSize& size) {
    if (size == size_) return;
    const Area old_area = whole();
    const bool same_view = size.widen == size_.widen;
    size_ = size;
    for (HostTexture& picture : pictures_) {
        const HostTexture old = picture;
        picture = make_black_picture();
        if (same_view) drawing_.copy_picture(old, old_area, picture, whole());
        drawing_.forget_textures({&old, 1});
    }
    drawing_.forget_textures({&unmixed_, 1});
    unmixed_ = HostTexture::None;
}

// --- Kept pictures

void ListPictures::keep(uint32_t number, uint32_t into) {
    drawing_.copy_picture(list(number), whole(), pictures_[into], whole());
}

HostTexture ListPictures::unmixed() {
    if (unmixed_ == HostTexture::None) unmixed_ = make_black_picture();
    return unmixed_;
}

void ListPictures::merge(uint32_t number, uint32_t kept_one, uint32_t rate) {
    const std::array<uint32_t, 4> block = {rate};
    drawing_.write_buffer(merge_block_, bytes_of(block));
    drawing_.begin_pass({.colour = {list(number), Begin::Anything}});
    drawing_.bind_block(0, merge_block_, 0, sizeof block);
    drawing_.bind_texture(0, unmixed_, HostSampler::None);
    drawing_.bind_texture(1, pictures_[kept_one], HostSampler::None);
    drawing_.draw({.program = merge_}, 0, 3);
    drawing_.end_pass();
}

// --- States

void ListPictures::save(SavedPictures& saved) {
    const HostTexture small = drawing_.make_picture(TexelFormat::Rgba8, screen_width, screen_height);
    for (size_t i = 0; i < pictures_.size(); ++i) {
        drawing_.copy_picture(pictures_[i], board_area(), small, board);
        saved.pictures[i] = drawing_.read_picture(small);
    }
    drawing_.forget_textures({&small, 1});
}

void ListPictures::load(const SavedPictures& saved) {
    const HostTexture small = drawing_.make_picture(TexelFormat::Rgba8, screen_width, screen_height);
    for (size_t i = 0; i < pictures_.size(); ++i) {
        if (saved.pictures[i].size() != SavedPictures::picture_bytes)
            renderer_fatal("a save state of another size");
        drawing_.write_texture(small, saved.pictures[i].data());
        drawing_.copy_picture(small, board, pictures_[i], board_area());
    }
    drawing_.forget_textures({&small, 1});
}

}  // namespace ivra::hikaru
