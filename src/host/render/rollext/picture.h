// Draws the pictures of the Rolling Extreme board.
#pragma once

#include "host/render/board_or_card_picture.h"
#include "host/render/rollext/scene_renderer.h"

namespace ivra::rollext {

using Picture = BoardOrCardPicture<Scene, SceneRenderer>;

}  // namespace ivra::rollext
