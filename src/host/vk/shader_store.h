// Compiles shaders, and saves them in a folder for the next start. Each program has a file NAME.spv there.
// host/render/program_file.h describes the file's format.
#pragma once

#include <cstdint>
#include <string>

#include "host/vk/compiler.h"

namespace ivra::vk {

class ShaderStore {
public:
    void set_folder(const std::string& folder) { folder_ = folder; }  // an empty `folder` turns saving off
    Shaders shaders(const std::string& name, const StageTexts& texts);

    uint32_t from_cache() const { return from_cache_; }
    uint32_t compiled() const { return compiled_; }

private:
    std::string folder_;
    uint32_t from_cache_ = 0, compiled_ = 0;
};

}  // namespace ivra::vk
