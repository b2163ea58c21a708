#include "machine/chips/c82/mp.h"

namespace ivra {

void C82::Mp::reset() {
    pending_ = 0;
}

void C82::Mp::run_until(uint64_t time) {
    time_ = time;
}

}  // namespace ivra
