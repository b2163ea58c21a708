#pragma once

namespace ivra {

extern const char* const version;  // such as "0.1.0"

}  // namespace ivra
