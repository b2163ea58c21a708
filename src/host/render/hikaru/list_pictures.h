// The pictures that stay on the graphics card from frame to frame: those of the last three display lists, and
// the two that a game keeps, to mix them with later ones.
#pragma once

#include <array>
#include <cstdint>

#include "host/render/drawing.h"
#include "host/render/hikaru/scene_blocks.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

class ListPictures {
public:
    static constexpr uint32_t lists = 3, kept = 2;

    explicit ListPictures(Drawing& drawing);
    ~ListPictures();
    ListPictures(const ListPictures&) = delete;
    ListPictures& operator=(const ListPictures&) = delete;

    // The pictures take on the new size. They become black when they are widened.
    void set_size(const SceneSize& size);

    HostTexture list(uint32_t number) const { return pictures_[kept + number]; }
    void keep(uint32_t list, uint32_t into);
    // For a display list that is to be mixed with a kept picture: it is drawn here first.
    HostTexture unmixed();
    void merge(uint32_t list, uint32_t kept_one, uint32_t rate);

    // A state's, in the board's own size: first the kept ones.
    void save(SavedPictures& pictures);
    void load(const SavedPictures& pictures);

private:
    Area whole() const;
    Area board_area() const;  // without the widened sides
    HostTexture make_black_picture();

    Drawing& drawing_;
    const HostProgram merge_;
    const HostBuffer merge_block_;
    SceneSize size_;
    std::array<HostTexture, kept + lists> pictures_;
    HostTexture unmixed_ = HostTexture::None;  // made when a game first mixes pictures
};

}  // namespace ivra::hikaru
