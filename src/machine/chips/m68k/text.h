// An instruction of the 68000 or the 68020 as text.
#pragma once

#include <cstddef>
#include <string>

namespace ivra {

struct M68kText {
    std::string text;
    size_t length;  // in bytes
};

}  // namespace ivra
