#include "platform/processor.h"

namespace ivra {

bool processor_has_x86_64_v2() {
    __builtin_cpu_init();  // the C++ runtime may not have called this yet
    return __builtin_cpu_supports("x86-64-v2");
}

}  // namespace ivra
