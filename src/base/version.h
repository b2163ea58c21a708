#pragma once

namespace ivra {

extern const char* const version;  // "0.1.0"

}  // namespace ivra
