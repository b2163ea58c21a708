// Draws the PMX1's newest scene with the graphics card.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/pmx1/scene_renderer.h"
#include "host/render/program_lists.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

class Picture : public BoardPicture {
public:
    explicit Picture(ProgramLists programs = {});

    void take(std::shared_ptr<const BoardScene> scene) override;
    void prepare(Drawing& drawing, const Progress& progress) override;
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override;
    void release(Drawing& drawing) override;

private:
    const ProgramLists programs_;
    std::vector<std::shared_ptr<const PmxScene>> taken_;  // new scenes since the last picture
    std::shared_ptr<const PmxScene> shown_;
    std::optional<SceneRenderer> renderer_;
};

}  // namespace ivra::pmx1
