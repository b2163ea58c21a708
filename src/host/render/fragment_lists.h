// Draws translucent polygons on cards whose shaders can write to memory. The shaders first gather all
// fragments in a list for each pixel, and then blend each list in order.
//
//     for (const Area& band : lists.bands_of(area)) {
//         lists.gather(picture, [&] { draw what is in the band });
//         counts.push_back(lists.request_count());
//         lists.blend(picture, band);
//     }
//
// host/shaders/fragment_lists.glsl declares the lists, and sort.glsl blends them.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "host/render/owned.h"
#include "host/render/resizable_picture.h"

namespace ivra {

// How many translucent fragments the lists can hold at a time. A picture with more fragments is drawn in
// several bands.
struct FragmentRoom {
    uint32_t fragments = 0, bands = 1;

    bool operator==(const FragmentRoom&) const = default;
};

class FragmentLists {
public:
    struct Kind {
        const char* sorting;  // the shader that blends a pixel's fragments, without ".frag"
        uint32_t node_bytes;  // memory for each fragment
    };

    FragmentLists(Drawing& drawing, const Kind& kind);

    void set_size(uint32_t width, uint32_t height);

    const FragmentRoom& room() const { return room_; }
    // Goes back to a single band, and makes room for this many fragments, or for as many as fit into the
    // card's memory. Tests use `most` to simulate a card that only has room for this many fragments.
    void size_fragment_lists(uint32_t fragments, uint32_t most = 0xFFFFFFFF);
    // Call this if a band has `wanted` fragments, but the lists cannot hold that many. Enlarges the lists, or
    // divides the picture into more bands. Returns false if neither is possible.
    bool grow_fragment_lists(uint32_t wanted);

    std::vector<Area> bands_of(const Area& area) const;
    // Calls `draw` in a pass for `picture`, and gathers the drawn fragments in the lists.
    void gather(HostTexture picture, const std::function<void()>& draw);
    // Asks the card how many fragments the last gather() had. This includes fragments that did not fit into
    // the lists. Returns an id for Drawing::readback_result().
    uint32_t request_count();
    void blend(HostTexture picture, const Area& area);

private:
    Drawing& drawing_;
    const uint32_t node_bytes_;
    const Owned<HostProgram> sort_;
    Owned<HostBuffer> nodes_;
    const Owned<HostBuffer> counter_;
    ResizablePicture heads_, below_;
    uint32_t most_bands_ = 1;  // the picture's height, because each band has at least one row
    FragmentRoom room_;
    uint32_t capacity_ = 0;  // the most fragments that the card has room for
    bool no_room_logged_ = false;
};

}  // namespace ivra
