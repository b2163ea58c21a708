// The master processor of a TMS320C82.
#pragma once

#include <cstdint>

#include "machine/chips/c82/c82.h"

namespace ivra {

class C82::Mp {
public:
    explicit Mp(C82& chip) : chip_(chip) {}

    void reset();
    void run_until(uint64_t time);  // the last instruction may end later

    // Sets a bit of INTPEN: 14 for a fault, 16 and 17 for a command of PP0 and PP1, 31 for their illegal
    // instructions.
    void interrupt(unsigned number) { pending_ |= 1u << number; }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(time_, pending_);
    }

private:
    C82& chip_;
    uint64_t time_ = 0;
    uint32_t pending_ = 0;
};

}  // namespace ivra
