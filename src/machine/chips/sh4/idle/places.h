// Remembers the addresses where a program was recently found in an idle loop.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class Sh4IdlePlaces {
public:
    bool has(uint32_t pc) const { return at(pc).pc == pc && at(pc).trust > 0; }
    void add(uint32_t pc) { at(pc) = {pc, full_trust}; }
    void doubt(uint32_t pc) {  // called if no idle loop was found at this PC
        if (has(pc)) --at(pc).trust;
    }

private:
    static constexpr uint8_t full_trust = 8;
    struct Place {
        uint32_t pc = 0;
        uint8_t trust = 0;
    };
    Place& at(uint32_t pc) { return places_[pc / 2 % places_.size()]; }
    const Place& at(uint32_t pc) const { return places_[pc / 2 % places_.size()]; }

    std::array<Place, 1024> places_{};
};

}  // namespace ivra
