// Builds programs, and caches the driver's binaries in a folder for the next start.
#pragma once

#include <cstdint>
#include <string>

#include "host/gl/shaders.h"

namespace ivra {

class GlProgramStore {
public:
    void set_folder(const std::string& folder);  // an empty path turns the cache off
    GlProgram program(const std::string& name, const GlProgramText& text);

    uint32_t from_cache() const { return from_cache_; }
    uint32_t compiled() const { return compiled_; }

private:
    std::string folder_;
    std::string identity_;  // the driver's name and version
    uint32_t from_cache_ = 0, compiled_ = 0;
};

}  // namespace ivra
