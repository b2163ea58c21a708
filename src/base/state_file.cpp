#include "base/state_file.h"

#include <algorithm>
#include <cstdio>
#include <limits>

#include "base/bytes.h"
#include "base/files.h"

namespace ivra {

namespace {

constexpr unsigned format_version = 16;
constexpr size_t header_size = 32;

}  // namespace

StateFile::StateFile() : bytes_(header_size), position_(header_size) {
    std::snprintf(reinterpret_cast<char*>(bytes_.data()), header_size, "ivra state %08X\n", format_version);
}

std::optional<StateFile> StateFile::load(const std::string& path) {
    auto bytes = read_file(path);
    StateFile state;
    if (!bytes || bytes->size() < header_size) return {};
    if (!std::equal(state.bytes_.begin(), state.bytes_.end(), bytes->begin())) return {};
    state.bytes_ = std::move(*bytes);
    state.reading_ = true;
    return state;
}

bool StateFile::save(const std::string& path) const {
    if (replace_file(path, bytes_)) return true;
    std::fprintf(stderr, "ERROR: save state: cannot write '%s'\n", path.c_str());
    return false;
}

bool StateFile::write_item(std::span<const uint8_t> payload) {
    if (reading_ || payload.size() > std::numeric_limits<uint32_t>::max()) return false;
    const size_t at = bytes_.size();
    bytes_.resize(at + 4);
    store_le<uint32_t>(&bytes_[at], static_cast<uint32_t>(payload.size()));
    bytes_.insert(bytes_.end(), payload.begin(), payload.end());
    return true;
}

bool StateFile::read_item(std::span<uint8_t> payload) {
    if (!reading_) return false;
    if (peek_item_size() != payload.size()) return refuse_item();
    const auto stored = take_item();
    if (!stored) return refuse_item();
    std::copy(stored->begin(), stored->end(), payload.begin());
    return true;
}

bool StateFile::skip_item() {
    return take_item().has_value();
}

uint32_t StateFile::peek_item_size() const {
    return reading_ && bytes_.size() - position_ >= 4 ? load_le<uint32_t>(&bytes_[position_]) : 0;
}

std::optional<std::span<const uint8_t>> StateFile::take_item() {
    if (!reading_ || bytes_.size() - position_ < 4) return {};
    const auto rest = std::span<const uint8_t>(bytes_).subspan(position_ + 4);
    const uint32_t size = peek_item_size();
    if (size > rest.size()) return {};
    position_ += 4 + size_t{size};
    return rest.first(size);
}

bool StateFile::refuse_item() {
    std::fprintf(stderr, "ERROR: state: item of another size, made by another build?\n");
    return false;
}

}  // namespace ivra
