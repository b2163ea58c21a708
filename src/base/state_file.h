// Reads and writes save states. The file has a header with the version of the format, and then items. Each
// item begins with its length.
//
// Each part of a machine has its own item. The same function lists the parts for saving and for loading:
//
//     bool MyBoard::list_state(StateFile& file) {
//         return file.of_game(game_.name) && file.part(ram_) && file.part(clock_) && file.part(cpu_);
//     }
//     bool MyBoard::save_state(StateFile& file, const ScreenPictures*) { return list_state(file); }
//     bool MyBoard::load_state(StateFile& file, std::unique_ptr<ScreenPictures>*) {
//         if (!file.restore([&] { return list_state(file); })) return false;
//         map_pages();  // updates what depends on several parts
//         return true;
//     }
//
// restore() calls list_state() twice. The first call only checks the parts, and must not change the machine.
// If all parts are valid, the second call loads them. file.keeps() is true only in the second call.
//
// The check can also compare parts with each other:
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

// Collects the whole state in memory before writing the file, so that the file is always complete.
class StateFile {
public:
    // Allocates memory for a state of about this size. Do this in advance to make saving faster.
    static std::vector<uint8_t> make_memory(size_t bytes);
    // Starts an empty state for saving. This is faster if you pass memory from make_memory(), or from an
    // older state's take_memory(). The same applies to load().
    explicit StateFile(std::vector<uint8_t> memory = {});
    // Opens a state for loading. Empty if the file is missing or has another format. Prints no error line.
    static std::optional<StateFile> load(const std::string& path, std::vector<uint8_t> memory = {});
    std::vector<uint8_t> take_memory() && { return std::move(bytes_); }
    const std::string& path() const { return path_; }  // the path from load()

    // Adds the checksum and writes the file, replacing any older file. Prints error lines and returns false
    // if that fails.
    [[nodiscard]] bool save(const std::string& path);

    // Loads the parts that the function lists. If a part is invalid, returns false and leaves the machine
    // unchanged.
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

    // --- Each call writes, checks or loads the next item. Prints an error line and returns false if the item
    // is missing or invalid.

    // The part can be a number, a vector or span of numbers, or anything with a visit_state(). The size of
    // a vector or span must never change.
    template <class T>
    [[nodiscard]] bool part(T&& part);
    // Also checks the loaded values with `is_valid`. During this call, the part already has these values. If
    // they are invalid, `is_valid` must print the reason and return false. Saving a state calls `is_valid`,
    // too, and it must then return true.
    template <class T, class IsValid>
    [[nodiscard]] bool part(T& part, IsValid is_valid);

    // Saves or checks the game's name. Only the first 31 characters count. If the state belongs to a
    // different game, returns false without an error line, and game() returns the name of that game.
    [[nodiscard]] bool of_game(const std::string& name);
    const std::string& game() const { return game_; }

    // Returns the size of the next item. To find out whether the state contains an optional part, compare
    // this size with the part's size.
    uint32_t peek_item_size() const;  // 0 at the end, and when writing
    [[nodiscard]] bool skip_item();   // false if there is no next item; prints no error line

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
    if (!check.is_valid()) return refuse_values();
    if (keeps()) visit(StateReader(*item, true));
    return true;
}

template <class T, class IsValid>
bool StateFile::part(T& part, IsValid is_valid) {
    const size_t start = position_ + 4;
    if (!this->part(part)) return false;
    if (pass_ != Pass::Check) return is_valid();
    return with_state(part, std::span(bytes_).subspan(start, position_ - start), is_valid);
}

}  // namespace ivra
