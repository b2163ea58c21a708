#include "base/version.h"

namespace ivra {

const char* const version = IVRA_VERSION;

}  // namespace ivra
