// Which shaders are compiled with which defines, besides once without any. Whoever writes a shader with
// variants adds the ones here that between them reach all of its lines.
#pragma once

#include <string>
#include <vector>

namespace ivra {

struct ShaderVariant {
    std::string file, defines;
};

inline const std::vector<ShaderVariant> shader_variants = {};

}  // namespace ivra
