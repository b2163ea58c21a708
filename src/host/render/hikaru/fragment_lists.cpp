/*
 * Collects translucent fragments in a storage buffer and then blends them into the picture with
 * one sorting draw. For each frame, gather() comes first and blend() second, and both need the
 * pictures that set_size() makes. The count from fetch_count() arrives later, and a caller can
 * pass it to grow_fragment_lists() if it is more than room().
 */
#include "host/render/hikaru/fragment_lists.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <utility>

namespace ivra::hikaru {

FragmentLists::FragmentLists(Drawing& drawing)
    : drawing_(drawing),
      sort_(drawing.make_program({.name = "sort", .vertex = "whole_picture.vert", .fragment = "sort.frag"})),
      counter_(drawing.make_buffer(BufferUse::Storage, sizeof(uint32_t))) {}

FragmentLists::~FragmentLists() {
    forget_pictures();
    drawing_.forget_buffer(nodes_);
    drawing_.forget_buffer(counter_);
    drawing_.forget_program(sort_);
}

void FragmentLists::forget_pictures() {
    drawing_.forget_textures(std::array{heads_, below_});
}

void FragmentLists::set_size(const SceneSize& size) {
    forget_pictures();
    heads_ = drawing_.make_picture(TexelFormat::R32U, size.width(), size.height());
    below_ = drawing_.make_picture(TexelFormat::Rgba8, size.width(), size.height());
    whole_ = {0, 0, static_cast<int32_t>(size.width()), static_cast<int32_t>(size.height())};
    constexpr uint32_t least = 4 * screen_width * screen_height;
    // There is room for one fragment per pixel, but at least for four per pixel of the board's own
    // picture. Any room gained by growing is given up here.
    size_fragment_lists(std::max(size.width() * size.height(), least));
}

void FragmentLists::size_fragment_lists(uint32_t fragments) {
    // A node takes 32 bytes, so the card's limit on storage may leave less room than was asked
    // for. The old fragments are not copied.
    room_ = std::min(fragments, drawing_.max_storage_bytes() / node_bytes);
    drawing_.forget_buffer(nodes_);
    nodes_ = drawing_.make_buffer(BufferUse::Storage, size_t{room_} * node_bytes);
}

bool FragmentLists::grow_fragment_lists(uint32_t wanted) {
    const uint32_t capacity = drawing_.max_storage_bytes() / node_bytes;
    // Comparing with half the capacity keeps the doubling from overflowing. With a capacity of
    // 1000, a room of 300 and 700 wanted, twice is 600 and next is 700; a room of 600 goes
    // straight to 1000.
    const uint32_t twice = room_ > capacity / 2 ? capacity : 2 * room_;
    const uint32_t next = std::min(std::max(twice, wanted), capacity);
    if (next <= room_) {
        if (!std::exchange(no_room_told_, true))
            std::fprintf(stderr, "ERROR: no room for %u translucent fragments, the card takes %u\n", wanted,
                         capacity);
        return false;
    }
    std::printf("renderer: more room for %u translucent fragments\n", wanted);
    size_fragment_lists(next);
    return true;
}

void FragmentLists::gather(HostTexture picture, const std::function<void()>& draw) {
    constexpr std::array<uint8_t, sizeof(uint32_t)> zero{};
    drawing_.write_buffer(counter_, zero);
    // The list heads are cleared in a pass of their own, because the next pass has them bound as
    // an image and draws into the picture. Old heads would lead into the last frame's nodes.
    drawing_.begin_pass({.colour = {heads_, Begin::Clear}});
    drawing_.end_pass();
    drawing_.begin_pass({.colour = {picture}});
    drawing_.bind_storage(0, nodes_);
    drawing_.bind_storage(1, counter_);
    drawing_.bind_image(0, heads_);
    draw();
    drawing_.end_pass();
    // The stores must be complete before blend() or fetch_count() uses their results.
    drawing_.finish_stores();
}

uint32_t FragmentLists::fetch_count() {
    return drawing_.fetch_later(counter_, 0);
}

void FragmentLists::blend(HostTexture picture) {
    // The shader needs the colours under the fragments, but it cannot reliably read the picture
    // that it draws into, so it reads a copy.
    drawing_.copy_picture(picture, whole_, below_, whole_);
    drawing_.begin_pass({.colour = {picture}});
    drawing_.bind_texture(place::below, below_, HostSampler::None);
    drawing_.draw({.program = sort_}, 0, 3);
    drawing_.end_pass();
}

}  // namespace ivra::hikaru
