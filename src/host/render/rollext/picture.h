// The finished picture of a Rolling Extreme.
#pragma once

#include "host/render/board_or_card_picture.h"
#include "host/render/rollext/scene_renderer.h"

namespace ivra::rollext {

using Picture = BoardOrCardPicture<Scene, SceneRenderer>;

}  // namespace ivra::rollext
