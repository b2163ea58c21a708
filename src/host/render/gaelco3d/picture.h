// The finished picture of a Gaelco 3D.
#pragma once

#include "host/render/board_or_card_picture.h"
#include "host/render/gaelco3d/scene_renderer.h"

namespace ivra::gaelco3d {

using Picture = BoardOrCardPicture<Scene, SceneRenderer>;

}  // namespace ivra::gaelco3d
