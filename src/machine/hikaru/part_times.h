// Where the host's time goes while the Hikaru runs.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>

namespace ivra::hikaru {

class PartTimes {
public:
    enum Part : uint8_t { Master, Slave, GraphicsChips, Cabinet, Sound, Rest, Parts };
    static constexpr std::array<const char*, Parts> names = {"master", "slave", "chips",
                                                             "mie",    "sound", "rest"};

    explicit PartTimes(bool on) : on_(on), last_(on ? Clock::now() : Clock::time_point()) {}

    // Counts the time since the last call as spent on a part.
    void spent_on(Part part) {
        if (!on_) return;
        const Clock::time_point now = Clock::now();
        spent_[part] += now - last_;
        last_ = now;
    }
    double total() const {
        double seconds_spent = 0;
        for (unsigned part = 0; part < Parts; ++part) seconds_spent += seconds(static_cast<Part>(part));
        return seconds_spent;
    }
    double seconds(Part part) const { return std::chrono::duration<double>(spent_[part]).count(); }

private:
    using Clock = std::chrono::steady_clock;

    bool on_;
    Clock::time_point last_;
    std::array<Clock::duration, Parts> spent_{};
};

}  // namespace ivra::hikaru
