// Skips the rounds of an idle loop, in which a program only waits.
#pragma once

#include <cstdint>

namespace ivra {

class IdleLoop {
public:
    void forget() { last_visit_ = last_period_ = 0; }

    // Call this at the start of each round if the program is sure to wait until `end`. Returns the new time.
    uint64_t visit(uint64_t now, uint64_t end) {
        const uint64_t period = last_visit_ != 0 ? now - last_visit_ : 0;
        if (period != 0 && period == last_period_ && now < end) {
            const uint64_t left = end - 1 - now;
            now += left - left % period;  // the last round runs as usual
        }
        last_period_ = period;
        last_visit_ = now;
        return now;
    }

private:
    uint64_t last_visit_ = 0, last_period_ = 0;  // 0: not known yet
};

}  // namespace ivra
