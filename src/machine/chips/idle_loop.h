// Skips the rounds of an idle loop, in which a program only waits. Skipping begins after two rounds of equal
// length. The last round before the end of the wait is run as usual.
#pragma once

#include <cstdint>

namespace ivra {

class IdleLoop {
public:
    void forget() { last_visit_ = last_period_ = 0; }

    // Call this whenever the program reaches the first instruction of its idle loop. You must be sure that
    // the program will keep waiting until `end`. Returns the new time, after any skipped rounds.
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
    uint64_t last_visit_ = 0, last_period_ = 0;  // 0: not known yet
};

}  // namespace ivra
