// A save state as it lies on the disk: a header that names the format, then items that know their length.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/state.h"

namespace ivra {

// Built whole in memory, and read the same way, so that a file is never half written.
class StateFile {
public:
    StateFile();  // an empty state, to write to
    // A state to read. Nothing, and no message, when the file is missing or is not a state of this format.
    static std::optional<StateFile> load(const std::string& path);

    // Takes the place of an older state. False, after one error line, when it cannot be written.
    [[nodiscard]] bool save(const std::string& path) const;

    // Every call is false, and changes nothing, on a state that goes the other way.
    [[nodiscard]] bool write_item(std::span<const uint8_t> payload);
    [[nodiscard]] bool read_item(std::span<uint8_t> payload);  // prints a line when the sizes differ
    [[nodiscard]] bool skip_item();
    uint32_t peek_item_size() const;  // 0 at the end

    // The part's item is written or read back, so that one list of parts serves saving and loading.
    template <class T>
    [[nodiscard]] bool part(T& part) {
        if (!reading_) return write_item(state_of(part));
        const auto payload = take_item();
        return (payload && restore_state(part, *payload)) || refuse_item();
    }

private:
    std::optional<std::span<const uint8_t>> take_item();
    static bool refuse_item();

    std::vector<uint8_t> bytes_;
    size_t position_ = 0;
    bool reading_ = false;
};

}  // namespace ivra
