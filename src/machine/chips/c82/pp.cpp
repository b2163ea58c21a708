/*
 * Keeps time for a parallel processor that executes nothing: commands are ignored and errors()
 * always reports it halted.
 */
#include "machine/chips/c82/pp.h"

#include "machine/chips/c82/mp.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

void C82::Pp::reset() {
    time_ = 0;
}

void C82::Pp::run_until(uint64_t time) {
    time_ = time;
}

void C82::Pp::command(uint32_t, uint64_t) {}

uint32_t C82::Pp::errors(uint64_t) {
    return 1u << 16;
}

}  // namespace ivra
