// Keys that remove parts of the Hikaru's picture, to see what it is made of. Pressing a key again brings its
// part back:
//
//     1, 2  a layer
//     3     the display lists
//     t     textures
//     u     the smaller levels of textures
//     y     all polygons except one type (each press selects the next type)
//     l     lighting
//     a     the viewports' ambient light
//     d     the lights' colours
//     g     fog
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

    PictureSwitches read(const IsHeld& is_held);  // call this once per frame
    std::string values() const;                   // "0|0|1|...": one value for each key

private:
    static constexpr size_t count = 10;

    std::array<int32_t, count> steps_{};
    std::array<bool, count> held_{};
};

}  // namespace ivra::hikaru
