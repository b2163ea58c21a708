// Builds programs, and keeps what the driver made of them in a folder for the next start.
//
// A file holds "ivra program 1\n", five little-endian numbers of 32 bits (the binary's format, then the
// lengths of all that follows), the driver's identity, the vertex and geometry shaders' texts, the fragment
// shader's text and the binary. It counts only while identity and texts are the same as now.
#pragma once

#include <cstdint>
#include <string>

#include "host/gl/shaders.h"

namespace ivra {

class GlProgramStore {
public:
    void set_folder(const std::string& folder);  // empty: nothing is kept
    GlProgram program(const std::string& name, const GlProgramText& text);

    uint32_t read_back() const { return read_back_; }
    uint32_t compiled() const { return compiled_; }

private:
    std::string folder_;
    std::string identity_;  // of the driver
    uint32_t read_back_ = 0, compiled_ = 0;
};

}  // namespace ivra
