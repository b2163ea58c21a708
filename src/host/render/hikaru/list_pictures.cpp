/*
 * Owns the kept pictures and the display lists' pictures in one array, with the kept ones first,
 * and does all copying, mixing and saving between them. A list that needs no mixing is drawn
 * straight into list(). For a mixture, the caller draws into unmixed() and then calls merge(),
 * which writes list(). Everything follows size_, so set_size() replaces the textures, and handles
 * fetched before it must be fetched again.
 */
#include "host/render/hikaru/list_pictures.h"

#include <utility>

#include "base/bytes.h"
#include "host/render/areas.h"
#include "host/render/renderer_fatal.h"
#include "host/render/whole_picture.h"

namespace ivra::hikaru {

namespace {

constexpr Area board = {0, 0, screen_width, screen_height};

}  // namespace

ListPictures::ListPictures(Drawing& drawing)
    : drawing_(drawing),
      merge_(whole_picture_program(drawing, "merged_pictures", "merge.frag")),
      merge_block_(drawing, drawing.make_buffer(BufferUse::Blocks, 0)) {
    // The pictures start black, so a game can mix in a kept picture before anything was copied
    // there.
    for (auto& picture : pictures_) picture = make_black_picture();
    finish_early(drawing, merge_);
}

// --- Size

Area ListPictures::whole() const {
    return whole_area(size_.width(), size_.height());
}

Area ListPictures::board_area() const {
    // `widen` counts board pixels on the left side, so it is scaled too: with a scale of 2 and a
    // widen of 50, the board's part starts at x = 100.
    const auto scale = static_cast<int32_t>(size_.scale), widen = static_cast<int32_t>(size_.widen);
    return {widen * scale, 0, board.width * scale, board.height * scale};
}

void ListPictures::blacken(HostTexture picture) {
    drawing_.begin_pass({.colour = {picture, LoadOp::Clear, {0, 0, 0, 1}}});
    drawing_.end_pass();
}

Owned<HostTexture> ListPictures::make_black_picture() {
    Owned picture(drawing_, drawing_.make_picture(TexelFormat::Rgba8, size_.width(), size_.height()));
    blacken(picture);
    return picture;
}

void ListPictures::set_size(const SceneSize& size) {
    if (size == size_) return;
    // The old area must be taken before size_ changes, because whole() is computed from size_.
    const Area old_area = whole();
    const bool same_view = size.widen == size_.widen;
    size_ = size;
    // The unmixed picture has the old size. It is only dropped here, and unmixed() makes a new one
    // when it is needed.
    unmixed_.reset();
    for (auto& picture : pictures_) {
        Owned<HostTexture> resized = make_black_picture();
        if (same_view) drawing_.copy_picture(picture, old_area, resized, whole());
        picture = std::move(resized);
    }
}

// --- Kept pictures

void ListPictures::keep(uint32_t number, uint32_t into) {
    drawing_.copy_picture(list(number), whole(), pictures_[into], whole());
}

HostTexture ListPictures::unmixed() {
    // Only a new picture is black. Later calls return it with whatever was last drawn into it.
    if (unmixed_ == HostTexture::None) unmixed_ = make_black_picture();
    return unmixed_;
}

void ListPictures::merge(uint32_t number, uint32_t kept_one, uint32_t rate) {
    // The block has four words because uniform blocks are laid out in units of 16 bytes; only the
    // first carries the rate.
    const std::array<uint32_t, 4> block = {rate};
    drawing_.write_buffer(merge_block_, bytes_of(block));
    // The list's old contents need not be loaded, since the draw covers the whole picture. merge()
    // reads unmixed_ directly, so unmixed() must have been called since the last change of size.
    drawing_.begin_pass({.colour = {list(number), LoadOp::DontCare}});
    drawing_.bind_uniform_block(0, merge_block_, 0, sizeof block);
    drawing_.bind_texture(0, unmixed_, HostSampler::None);
    drawing_.bind_texture(1, pictures_[kept_one], HostSampler::None);
    drawing_.draw({.program = merge_}, 0, 3);
    drawing_.end_pass();
}

// --- States

Owned<HostTexture> ListPictures::make_board_picture() {
    return {drawing_, drawing_.make_picture(TexelFormat::Rgba8, screen_width, screen_height)};
}

void ListPictures::save(SavedPictures& saved) {
    // One small picture serves for all five, as each is read back before the next is copied into
    // it.
    const Owned<HostTexture> small = make_board_picture();
    for (size_t i = 0; i < pictures_.size(); ++i) {
        // Copying only the board's area cuts off the widened sides and scales the rest to the
        // board's size, so a state does not depend on the player's settings.
        drawing_.copy_picture(pictures_[i], board_area(), small, board);
        saved.pictures[i] = drawing_.read_picture(small);
    }
}

void ListPictures::load(const SavedPictures& saved) {
    const Owned<HostTexture> small = make_board_picture();
    for (size_t i = 0; i < pictures_.size(); ++i) {
        // The size is checked first because write_texture() gets a bare pointer and cannot tell
        // how many bytes are there.
        if (saved.pictures[i].size() != SavedPictures::picture_bytes)
            renderer_fatal("a save state of another size");
        drawing_.write_texture(small, saved.pictures[i].data());
        blacken(pictures_[i]);  // saved states have no widened sides
        drawing_.copy_picture(small, board, pictures_[i], board_area());
    }
}

}  // namespace ivra::hikaru
