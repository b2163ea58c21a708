// Keeps five pictures on the graphics card from frame to frame. Three are the pictures of the latest display
// lists. The other two are older pictures that games can mix into new pictures.
#pragma once

#include <array>
#include <cstdint>

#include "host/render/hikaru/scene/blocks.h"
#include "host/render/owned.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

class ListPictures {
public:
    static constexpr uint32_t lists = 3, kept = 2;

    explicit ListPictures(Drawing& drawing);

    // Scales the pictures to the new size. But if `size.widen` has changed, all pictures become black.
    void set_size(const SceneSize& size);

    HostTexture list(uint32_t number) const { return pictures_[kept + number]; }
    void keep(uint32_t list, uint32_t into);
    // Draw into this picture before you call merge(). merge() mixes it with a kept picture, and writes the
    // result into list().
    HostTexture unmixed();
    void merge(uint32_t list, uint32_t kept_one, uint32_t rate);

    // Save and load all five pictures at the board's own size. The two kept pictures come first.
    void save(SavedPictures& pictures);
    void load(const SavedPictures& pictures);

private:
    Area whole() const;
    Area board_area() const;  // without the widened sides
    void blacken(HostTexture picture);
    Owned<HostTexture> make_black_picture();
    Owned<HostTexture> make_board_picture();

    Drawing& drawing_;
    const Owned<HostProgram> merge_;
    const Owned<HostBuffer> merge_block_;
    SceneSize size_;
    std::array<Owned<HostTexture>, kept + lists> pictures_;
    Owned<HostTexture> unmixed_;  // made when a game first mixes pictures
};

}  // namespace ivra::hikaru
