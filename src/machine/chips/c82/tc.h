// The transfer controller of a TMS320C82. It moves packets of data, which lists in RAM describe, for the
// processors and for the board. A packet moves as a whole, at the time at which it would have arrived.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/c82/c82.h"

namespace ivra {

class C82::Tc {
public:
    enum Requester : uint8_t { for_mp, for_pp0, for_pp1, for_board };

    explicit Tc(C82& chip) : chip_(chip) {}

    void reset();
    uint64_t next_event() const { return event_; }  // when a packet arrives
    void run_until(uint64_t time);

    // --- What processors ask for
    bool request(Requester who, uint64_t time);  // false when a request of theirs is queued already
    bool queued(Requester who) const { return queued_[who]; }
    void drop(Requester who);  // its processor was halted

    // A processor's access found no memory. Bits of the fault register: 24 and 25 for PP0 and PP1.
    void report_fault(unsigned bit);

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(event_, queued_);
    }

private:
    C82& chip_;
    uint64_t event_ = never;
    std::array<bool, 3> queued_{};
};

}  // namespace ivra
