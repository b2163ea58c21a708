/*
 * Manages the memory behind the lists and runs the two passes that fill and blend them. gather()
 * resets the counter and lets the drawn shaders fill nodes_ and heads_, then blend() runs the
 * sorting shader over one band. If the count read back exceeds the room, grow_fragment_lists()
 * first enlarges nodes_ and then raises the number of bands. The constructor makes no nodes_, so
 * set_size() must come before the first gather().
 */
#include "host/render/fragment_lists.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <utility>

#include "host/render/areas.h"
#include "host/render/whole_picture.h"
#include "machine/frame_inputs.h"

namespace ivra {

namespace {

constexpr uint32_t below_slot = 5;  // the slot of u_below in sort.glsl

}  // namespace

FragmentLists::FragmentLists(Drawing& drawing, const Kind& kind)
    : drawing_(drawing),
      node_bytes_(kind.node_bytes),
      sort_(whole_picture_program(drawing, kind.sorting, std::string(kind.sorting) + ".frag")),
      counter_(drawing, drawing.make_buffer(BufferUse::Storage, sizeof(uint32_t))),
      heads_(drawing, TexelFormat::R32U),
      below_(drawing, TexelFormat::Rgba8) {
    finish_early(drawing, sort_);
}

void FragmentLists::set_size(uint32_t width, uint32_t height) {
    heads_.set_size(width, height);
    below_.set_size(width, height);
    // A pass without draws, just for its clear: the lists must start out empty.
    drawing_.begin_pass({.colour = {heads_, LoadOp::Clear}});
    drawing_.end_pass();
    most_bands_ = height;
    constexpr uint32_t least = 4 * screen_width * screen_height;
    size_fragment_lists(std::max(width * height, least));
}

void FragmentLists::size_fragment_lists(uint32_t fragments, uint32_t most) {
    capacity_ = std::min(most, drawing_.max_storage_bytes() / node_bytes_);
    room_ = {std::min(fragments, capacity_), 1};
    nodes_.reset();  // frees the old buffer first, because the card may have no room for both
    nodes_ = Owned(drawing_, drawing_.make_buffer(BufferUse::Storage, size_t{room_.fragments} * node_bytes_));
}

bool FragmentLists::grow_fragment_lists(uint32_t wanted) {
    // Compares with half the capacity, so that doubling cannot overflow.
    const uint32_t twice = room_.fragments > capacity_ / 2 ? capacity_ : 2 * room_.fragments;
    const uint32_t next = std::min(std::max(twice, wanted), capacity_);
    if (next > room_.fragments) {
        std::printf("renderer: more room for %u translucent fragments\n", wanted);
        // Hands on capacity_, or a smaller limit set by a test would be lost. This also goes back
        // to one band: with a capacity of 3000 and 5000 wanted, the split below starts from 1 and
        // gives 1 * (5000 / 3000 + 1) = 2 bands.
        size_fragment_lists(next, capacity_);
        if (wanted <= next) return true;
    }
    // This assumes that the fragments are spread evenly over the picture. If a crowded band still has too
    // many fragments, the caller asks for more bands.
    const uint64_t bands = room_.bands * (uint64_t{wanted} / room_.fragments + 1);
    if (room_.bands < most_bands_) {
        room_.bands = static_cast<uint32_t>(std::min<uint64_t>(bands, most_bands_));
        std::printf("renderer: translucent fragments are blended in %u bands\n", room_.bands);
        return true;
    }
    if (!std::exchange(no_room_logged_, true))
        std::fprintf(stderr, "ERROR: no room for %u translucent fragments, the card takes %u\n", wanted,
                     capacity_);
    return false;
}

std::vector<Area> FragmentLists::bands_of(const Area& area) const {
    if (is_empty(area)) return {};
    const auto count = static_cast<int32_t>(room_.bands);
    // Rounded up, so there can be fewer bands than asked for: 5 rows in 4 bands become bands of 2,
    // 2 and 1 rows.
    const int32_t rows = (area.height + count - 1) / count;
    std::vector<Area> bands;
    for (int32_t row = 0; row < area.height; row += rows)
        bands.push_back({area.x, area.y + row, area.width, std::min(rows, area.height - row)});
    return bands;
}

void FragmentLists::gather(HostTexture picture, const std::function<void()>& draw) {
    constexpr std::array<uint8_t, sizeof(uint32_t)> zero{};
    drawing_.write_buffer(counter_, zero);
    drawing_.storage_barrier();  // makes sure that the last blend() has emptied the lists
    drawing_.begin_pass({.colour = {picture}});
    drawing_.bind_storage(0, nodes_);
    drawing_.bind_storage(1, counter_);
    drawing_.bind_image(0, heads_);
    draw();
    drawing_.end_pass();
    // Makes the shaders' writes visible to blend() and to the readback of the counter.
    drawing_.storage_barrier();
}

uint32_t FragmentLists::request_count() {
    return drawing_.request_readback(counter_, 0);
}

void FragmentLists::blend(HostTexture picture, const Area& area) {
    // A shader cannot reliably read the picture it draws into, so it gets a copy of the band. The
    // lists are not bound here, so blend() relies on the gather() before it.
    drawing_.copy_picture(picture, area, below_, area);
    drawing_.begin_pass({.colour = {picture}});
    drawing_.set_scissor(area);
    drawing_.bind_texture(below_slot, below_, HostSampler::None);
    drawing_.draw({.program = sort_}, 0, 3);
    drawing_.end_pass();
}

}  // namespace ivra
