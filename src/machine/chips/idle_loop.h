// An idle loop, in which a program only waits, as a processor skips it: once two rounds in a row took equally
// long, only the last one before the end of the wait is run.
#pragma once

#include <cstdint>

namespace ivra {

class IdleLoop {
public:
    void forget() { last_visit_ = last_period_ = 0; }

    // To be called at the loop's first instruction, while the board says that the program waits. Gives the
    // time at which that instruction runs: now, or after whole rounds but still before `end`.
    uint64_t visit(uint64_t now, uint64_t end) {
        const uint64_t period = last_visit_ != 0 ? now - last_visit_ : 0;
        if (period != 0 && period == last_period_ && now < end) {
            const uint64_t left = end - 1 - now;
            now += left - left % period;
        }
        last_period_ = period;
        last_visit_ = now;
        return now;
    }

private:
    uint64_t last_visit_ = 0, last_period_ = 0;  // 0: none
};

}  // namespace ivra
