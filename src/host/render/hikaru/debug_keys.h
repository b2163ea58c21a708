// Keys that remove parts of the Hikaru's picture, to see what it is made of. Each press selects the key's
// next value.
//
//     1, 2  a layer             t  textures         a  the viewports' ambient light
//     3     the display lists   u  smaller levels   d  the lights' colours
//     y     all polygons except those of one type   l  lighting     g  fog
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>

#include "host/render/hikaru/composition.h"
#include "host/render/hikaru/scene/mesh_state.h"

namespace ivra::hikaru {

struct PictureSwitches {
    SceneSwitches scene;
    LayersShown layers = {true, true};
    bool lists = true;
    bool mip_levels = true;
};

class DebugKeys {
public:
    using IsHeld = std::function<bool(char key)>;

    PictureSwitches read(const IsHeld& is_held);  // call this once a frame
    std::string values() const;                   // "0|0|1|...": one value for each key

private:
    static constexpr size_t count = 10;

    std::array<int32_t, count> steps_{};
    std::array<bool, count> held_{};
};

}  // namespace ivra::hikaru
