// A parallel processor of a TMS320C82.
//
// It reaches memory through C82 (ram_at with shared_reach, or code_reach for instructions; read and write
// from board_address up), asks the TC for packets, and interrupts the MP and the other PP through their
// interrupt().
#pragma once

#include <cstdint>

#include "machine/chips/c82/c82.h"

namespace ivra {

class C82::Pp {
public:
    Pp(C82& chip, unsigned number) : chip_(chip), number_(number) {}

    void reset();                   // of the whole chip: halted, at time 0
    void run_until(uint64_t time);  // the last instruction may end later

    // --- What others do to it
    void command(uint32_t word, uint64_t time);                       // the MP's CMND
    void interrupt(unsigned number) { interrupts_ |= 1u << number; }  // sets a bit of INTFLG
    bool packets_first() const { return false; }                      // the priority of its packets
    uint32_t errors(uint64_t time);  // of PPERROR, as for PP0: 16 halted, 8 illegal instruction, 0 data fault

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(time_, interrupts_);
    }

private:
    C82& chip_;
    unsigned number_;
    uint64_t time_ = 0;
    uint32_t interrupts_ = 0;
};

}  // namespace ivra
