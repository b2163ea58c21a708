// Translucent polygons where shaders can store what they like: all fragments are gathered, a list for each
// pixel, and then blended in order.
#pragma once

#include <cstdint>
#include <functional>

#include "host/render/drawing.h"
#include "host/render/hikaru/scene_blocks.h"

namespace ivra::hikaru {

class FragmentLists {
public:
    explicit FragmentLists(Drawing& drawing);
    ~FragmentLists();
    FragmentLists(const FragmentLists&) = delete;
    FragmentLists& operator=(const FragmentLists&) = delete;

    void set_size(const SceneSize& size);

    // How many fragments there is room for.
    uint32_t room() const { return room_; }
    void size_fragment_lists(uint32_t fragments);
    bool grow_fragment_lists(uint32_t wanted);  // false when the card has no room for more

    // What `draw` draws, in a pass of the picture's size.
    void gather(HostTexture picture, const std::function<void()>& draw);
    uint32_t fetch_count();  // how many fragments there were, room or not: an id for Drawing::fetched
    void blend(HostTexture picture);

private:
    static constexpr uint32_t node_bytes = 32;

    void forget_pictures();

    Drawing& drawing_;
    HostProgram sort_ = HostProgram::None;
    HostBuffer nodes_ = HostBuffer::None, counter_ = HostBuffer::None;
    HostTexture heads_ = HostTexture::None, below_ = HostTexture::None;
    Area whole_;
    uint32_t room_ = 0;
    bool no_room_told_ = false;
};

}  // namespace ivra::hikaru
