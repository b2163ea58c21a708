#include "base/state_file.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "base/bytes.h"
#include "base/files.h"

namespace ivra {

namespace {

constexpr unsigned format_version = 16;

// Room for any machine's, so that no byte is copied twice. What stays empty costs nothing.
constexpr size_t largest_state = 128 << 20;

}  // namespace

StateFile::StateFile() {
    bytes_.reserve(largest_state);
    bytes_.resize(header_size);
    std::snprintf(reinterpret_cast<char*>(bytes_.data()), header_size, "ivra state %08X\n", format_version);
}

std::optional<StateFile> StateFile::load(const std::string& path) {
    auto bytes = read_file(path);
    StateFile state;
    if (!bytes || bytes->size() < header_size) return {};
    if (!std::equal(state.bytes_.begin(), state.bytes_.end(), bytes->begin())) return {};
    state.bytes_ = std::move(*bytes);
    state.pass_ = Pass::Check;
    return state;
}

bool StateFile::save(const std::string& path) const {
    if (replace_file(path, bytes_)) return true;
    std::fprintf(stderr, "ERROR: save state: cannot write '%s'\n", path.c_str());
    return false;
}

bool StateFile::of_game(const std::string& name) {
    std::array<char, 32> own{};
    name.copy(own.data(), own.size() - 1);
    if (writes()) return part(own);
    const auto item = take_item();
    if (!item || item->size() != own.size()) return refuse_size();
    game_.assign(item->begin(), std::find(item->begin(), item->end(), 0));
    return game_ == own.data();
}

uint32_t StateFile::peek_item_size() const {
    return !writes() && bytes_.size() - position_ >= 4 ? load_le<uint32_t>(&bytes_[position_]) : 0;
}

bool StateFile::skip_item() {
    return take_item().has_value();
}

std::optional<std::span<const uint8_t>> StateFile::take_item() {
    if (writes() || bytes_.size() - position_ < 4) return {};
    const auto rest = std::span<const uint8_t>(bytes_).subspan(position_ + 4);
    const uint32_t size = peek_item_size();
    if (size > rest.size()) return {};
    position_ += 4 + size_t{size};
    return rest.first(size);
}

bool StateFile::refuse_size() {
    std::fprintf(stderr, "ERROR: state: item of another size, made by another build?\n");
    return false;
}

bool StateFile::refuse_values() {
    std::fprintf(stderr, "ERROR: state: item with values that no machine has\n");
    return false;
}

}  // namespace ivra
