// In verbose mode, this logs accesses to addresses that the board does not have. Each kind of access is
// logged once per address. All processors share the log. The sound board uses it from its own thread.
#pragma once

#include <cstdint>
#include <mutex>
#include <set>
#include <string>
#include <utility>

namespace ivra::gaelco3d {

class AccessLog {
public:
    explicit AccessLog(bool on) : on_(on) {}

    void tell(const char* kind, uint32_t address, uint32_t value = 0) {
        if (on_) log_once(kind, address, value);
    }

private:
    static constexpr size_t most_logged = 10'000;
    void log_once(const char* kind, uint32_t address, uint32_t value);

    const bool on_;
    std::mutex lock_;  // guards logged_
    std::set<std::pair<std::string, uint32_t>> logged_;
};

}  // namespace ivra::gaelco3d
