// Draws the PMX1's scenes, batch after batch. Consecutive sorted batches are drawn together: their fragments
// are gathered first, and then blended from far to near (see host/render/fragment_lists.h).
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/fragment_lists.h"
#include "host/render/owned.h"
#include "host/render/pmx1/programs.h"
#include "host/render/pmx1/scene_blocks.h"
#include "host/render/pmx1/sorted_pixels.h"
#include "host/render/pmx1/textures.h"
#include "host/render/resizable_picture.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

class SceneRenderer {
public:
    explicit SceneRenderer(Drawing& drawing);

    void prepare_programs(const ProgramLists& lists, const BoardPicture::Progress& progress);
    // Call this for every scene, even if it is never drawn.
    void take_images(const PmxScene& scene) { textures_.take(scene); }
    PictureInfo draw(const PmxScene& scene, const PictureSettings& settings);

private:
    struct Draw {
        Pipeline pipeline;
        HostTexture texture;
        HostSampler sampler;
        uint32_t block;  // the offset of the batch's uniform block in block_bytes_
        uint32_t first_vertex, vertices;
    };
    // Successive batches that are all sorted, or all unsorted.
    struct Run {
        size_t first = 0, count = 0;
        bool is_sorted = false;
        bool writes_depth = false;  // at least one batch writes depths
    };

    void set_size(const PictureSettings& settings);

    // --- Scenes
    std::vector<Run> runs_of(std::span<const Batch> batches) const;
    void prepare_draws(const PmxScene& scene, const PictureSettings& settings, std::span<const Run> runs);

    // --- Passes
    void draw_batches(const Run& run);
    void draw_sorted(const Run& run, const SortedPixels& pixels);
    void make_room(const SortedPixels& pixels);
    void write_depth(const Area& area);

    Drawing& drawing_;
    Programs programs_;
    Textures textures_;
    std::optional<FragmentLists> lists_;
    Owned<HostProgram> depth_program_;
    const Owned<HostBuffer> vertices_, blocks_;

    FogTable fog_table_{};
    const Owned<HostTexture> fog_texture_;

    std::vector<Draw> draws_;
    std::vector<uint8_t> block_bytes_;

    ResizablePicture picture_, depth_, depth_before_;
};

}  // namespace ivra::pmx1
