// What the disk really holds.
#pragma once

#include <cstdio>

namespace ivra {

// True when all that was written to the file would survive a power cut.
bool flush_to_disk(std::FILE* file);

}  // namespace ivra
