#include "machine/chips/c82/tc.h"

#include <utility>

#include "machine/chips/c82/mp.h"

namespace ivra {

void C82::Tc::reset() {
    event_ = never;
    queued_ = {};
}

void C82::Tc::run_until(uint64_t) {}

bool C82::Tc::request(Requester who, uint64_t) {
    return !std::exchange(queued_[who], true);
}

void C82::Tc::drop(Requester who) {
    queued_[who] = false;
}

void C82::Tc::report_fault(unsigned) {
    chip_.mp().interrupt(14);
}

}  // namespace ivra
