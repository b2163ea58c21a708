// A save state on the disk: a header that names the format, then items that begin with their length.
//
// A machine's state has an item for each of its parts. One function lists them, for saving and for loading:
//
//     bool MyBoard::list_state(StateFile& file) {
//         return file.of_game(game_.name) && file.part(ram_) && file.part(clock_) && file.part(cpu_);
//     }
//     bool MyBoard::save_state(StateFile& file, const ScreenPictures*) { return list_state(file); }
//     bool MyBoard::load_state(StateFile& file, std::unique_ptr<ScreenPictures>*) {
//         if (!file.restore([&] { return list_state(file); })) return false;
//         map_pages();  // and whatever else follows from several parts
//         return true;
//     }
//
// Loading goes through the list twice: first everything is checked, then everything is loaded. A state
// that is refused leaves the machine as it was. If the function has to change anything else, it must do so
// only while file.keeps() is true. Parts can be compared with each other while they are checked:
//
//     uint64_t time = 0;
//     return file.part(clock_, [&] { time = clock_.time; return true; }) &&
//            file.part(cpu_, [&] { return cpu_.time() - time < longest_step; });
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/state.h"

namespace ivra {

// A state is always complete in memory before it is written, so that a file is never half written.
class StateFile {
public:
    // Takes memory for a state of about this size from the system in advance, so that saving is faster.
    static std::vector<uint8_t> make_memory(size_t bytes);
    // An empty state, to write to. Reusing an older state's memory saves time, here and in load().
    explicit StateFile(std::vector<uint8_t> memory = {});
    // A state to read. Empty, without a message, if the file is missing or is not a state of this format.
    static std::optional<StateFile> load(const std::string& path, std::vector<uint8_t> memory = {});
    std::vector<uint8_t> take_memory() && { return std::move(bytes_); }
    const std::string& path() const { return path_; }  // of the state that was read

    // Adds the checksum and writes the file, over an older one if there is one. False, after error lines that
    // say why, if that fails.
    [[nodiscard]] bool save(const std::string& path);

    // False, with the machine unchanged, if one of the listed parts cannot be loaded.
    template <class List>
    [[nodiscard]] bool restore(List list) {
        if (is_damaged_) return refuse_damaged();
        pass_ = Pass::Check;
        position_ = header_size;
        if (!list()) return false;
        pass_ = Pass::Keep;
        position_ = header_size;
        return list();
    }

    bool writes() const { return pass_ == Pass::Write; }
    bool keeps() const { return pass_ == Pass::Keep; }

    // --- Each call writes, checks or loads the next item. False, after one error line, if the state
    // lacks the item or the item is refused.

    // The part can be a number, a vector or span of numbers, or anything with a visit_state(). The size of
    // a vector or span must never change.
    template <class T>
    [[nodiscard]] bool part(T&& part);
    // The function `sound` returns true if the part's values are valid, and otherwise prints why not. While
    // it runs, the part holds the values from the state. `sound` is also called when saving, so it must
    // accept the values that are being saved.
    template <class T, class Sound>
    [[nodiscard]] bool part(T& part, Sound sound);

    // An item with the first 31 characters of the game's name. False, without an error line, if the state
    // belongs to another game. game() then returns the name of that other game.
    [[nodiscard]] bool of_game(const std::string& name);
    const std::string& game() const { return game_; }

    // For parts that not every machine has: the next item's size tells whether the state has such a part.
    uint32_t peek_item_size() const;  // 0 at the end, and when writing
    [[nodiscard]] bool skip_item();   // false, without an error line, if there is no next item

private:
    enum class Pass : uint8_t { Write, Check, Keep };
    static constexpr size_t header_size = 32;

    std::optional<std::span<const uint8_t>> take_item();
    static std::array<uint8_t, header_size> format_header();
    void take_checksum();
    static bool refuse_damaged();
    static bool refuse_size();
    static bool refuse_values();

    std::string path_;
    std::vector<uint8_t> bytes_;
    size_t position_ = header_size;
    Pass pass_ = Pass::Write;
    bool is_damaged_ = false;
    std::string game_;
};

template <class T>
bool StateFile::part(T&& part) {
    const auto visit = [&](auto visitor) {
        if constexpr (state_detail::Memory<T>)
            visitor.memory(part);
        else
            visitor(part);
        return visitor;
    };
    if (writes()) {
        const size_t start = bytes_.size();
        StateWriter writer;
        writer.bytes = std::move(bytes_);
        writer.gap(4);
        bytes_ = visit(std::move(writer)).bytes;
        store_le<uint32_t>(&bytes_[start], static_cast<uint32_t>(bytes_.size() - start - 4));
        return true;
    }
    const auto item = take_item();
    if (!item) return refuse_size();
    const StateReader check = visit(StateReader(*item, false));
    if (!check.fits()) return refuse_size();
    if (!check.sound()) return refuse_values();
    if (keeps()) visit(StateReader(*item, true));
    return true;
}

template <class T, class Sound>
bool StateFile::part(T& part, Sound sound) {
    const size_t start = position_ + 4;
    if (!this->part(part)) return false;
    if (pass_ != Pass::Check) return sound();
    return with_state(part, std::span(bytes_).subspan(start, position_ - start), sound);
}

}  // namespace ivra
