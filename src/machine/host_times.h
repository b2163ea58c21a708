// Measures how much time this computer spends on each part of an emulated board. Each board lists its parts:
//
//     struct Parts {
//         enum Part : uint8_t { Processor, Sound, Rest, Count };
//         static constexpr std::array<const char*, Count> names = {"processor", "sound", "rest"};
//     };
//     HostTimes<Parts> times(true);
//     times.spent_on(Parts::Sound);
#pragma once

#include <array>
#include <chrono>
#include <cstdint>

namespace ivra {

template <class Parts>
class HostTimes : public Parts {
public:
    using Part = typename Parts::Part;

    explicit HostTimes(bool on) : on_(on), last_(on ? Clock::now() : Clock::time_point()) {}

    // Adds the time since the last call to the total of `part`.
    void spent_on(Part part) {
        if (!on_) return;
        const Clock::time_point now = Clock::now();
        spent_[part] += now - last_;
        last_ = now;
    }
    double seconds(Part part) const { return std::chrono::duration<double>(spent_[part]).count(); }
    double total() const {
        double all = 0;
        for (unsigned part = 0; part < Parts::Count; ++part) all += seconds(static_cast<Part>(part));
        return all;
    }

private:
    using Clock = std::chrono::steady_clock;

    bool on_;
    Clock::time_point last_;
    std::array<Clock::duration, Parts::Count> spent_{};
};

}  // namespace ivra
