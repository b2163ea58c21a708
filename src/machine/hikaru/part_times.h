// How long this computer spends on each part of the Hikaru.
#pragma once

#include <array>
#include <cstdint>

#include "machine/host_times.h"

namespace ivra::hikaru {

struct TimedParts {
    enum Part : uint8_t { Master, Slave, GraphicsChips, Cabinet, Sound, Rest, Count };
    static constexpr std::array<const char*, Count> names = {"master", "slave", "chips",
                                                             "mie",    "sound", "rest"};
};
using PartTimes = HostTimes<TimedParts>;

}  // namespace ivra::hikaru
