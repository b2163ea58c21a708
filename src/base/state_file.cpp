/*
 * Builds a save state in one byte buffer, and walks through that buffer again when loading. A
 * fixed header comes first, then the items, each behind a four-byte length, and the checksum item
 * comes last. load() compares the header and takes the checksum item off the end, so that the item
 * functions only see what the machine listed. These functions share position_, which take_item()
 * moves forward, so items must be read in the order in which they were written.
 */
#include "base/state_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <string_view>
#include <system_error>

#include "base/bytes.h"
#include "base/checksum.h"
#include "base/files.h"

namespace ivra {

namespace {

// Part of the header that load() compares byte by byte, so a state with any other number is not
// opened.
constexpr unsigned format_version = 16;

// Enough for the state of any machine, so that the buffer never has to grow. Memory that is never used costs
// nothing.
constexpr size_t largest_state = 128 << 20;

// The last item in a state. States from older versions of Ivra don't have it.
struct Checksum {
    static constexpr std::string_view mark = "checksum";

    std::array<char, mark.size()> name{};
    uint32_t value = 0;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(name, value);
    }
};
// The mark has 8 characters, so this is 16, and the length field itself holds 12.
constexpr size_t checksum_size = 4 + Checksum::mark.size() + 4;  // the item's length field, name and value

}  // namespace

std::vector<uint8_t> StateFile::make_memory(size_t bytes) {
    std::vector<uint8_t> memory;
    memory.reserve(largest_state);
    memory.resize(bytes);  // touches the memory, so that the system provides it now
    memory.clear();
    return memory;
}

StateFile::StateFile(std::vector<uint8_t> memory) : bytes_(std::move(memory)) {
    // Memory from an older state may still hold its bytes. Clearing keeps the capacity, so
    // reserve() only allocates if there is too little.
    bytes_.clear();
    bytes_.reserve(largest_state);
    const auto header = format_header();
    bytes_.assign(header.begin(), header.end());
}

std::array<uint8_t, StateFile::header_size> StateFile::format_header() {
    std::array<uint8_t, header_size> header{};
    // The text has 20 characters, and the other 12 bytes of the header stay zero.
    std::snprintf(reinterpret_cast<char*>(header.data()), header.size(), "ivra state %08X\n", format_version);
    return header;
}

std::optional<StateFile> StateFile::load(const std::string& path, std::vector<uint8_t> memory) {
    StateFile state(std::move(memory));
    const auto header = format_header();
    // The size must be checked first, because the comparison below reads a whole header from the
    // state.
    if (!read_file_into(path, state.bytes_) || state.bytes_.size() < header.size()) return {};
    if (!std::equal(header.begin(), header.end(), state.bytes_.begin())) return {};
    state.path_ = path;
    state.pass_ = Pass::Check;
    state.take_checksum();
    return state;
}

bool StateFile::save(const std::string& path) {
    // Covers the header and all items so far, so it must be calculated before part() appends the
    // checksum's own item.
    Checksum checksum{.value = crc32c(bytes_)};
    std::ranges::copy(Checksum::mark, checksum.name.begin());
    if (part(checksum) && replace_file(path, bytes_)) return true;
    // Kept before printing, because fprintf may change errno.
    const int reason = errno;
    std::fprintf(stderr, "ERROR: save state: cannot write '%s'\n", path.c_str());
    std::fprintf(stderr, "ERROR: save state: %s\n", std::generic_category().message(reason).c_str());
    return false;
}

void StateFile::take_checksum() {
    if (bytes_.size() < header_size + checksum_size) return;
    const auto last = std::span(bytes_).last<checksum_size>();
    const auto content = std::span(bytes_).first(bytes_.size() - checksum_size);
    Checksum checksum;
    // The item is recognized by its length, 12, and then by its mark. Without them, the bytes stay
    // as they are.
    if (load_le<uint32_t>(last.data()) != checksum_size - 4 || !restore_state(checksum, last.subspan(4)))
        return;
    if (std::string_view(checksum.name.data(), checksum.name.size()) != Checksum::mark) return;
    // Only noted here: load() still succeeds, and restore() then refuses the state.
    is_damaged_ = checksum.value != crc32c(content);
    bytes_.resize(content.size());
}

bool StateFile::of_game(const std::string& name) {
    std::array<char, 32> own{};
    // Copies at most 31 characters, so a zero always remains at the end.
    name.copy(own.data(), own.size() - 1);
    if (writes()) return part(own);
    const auto item = take_item();
    if (!item || item->size() != own.size()) return refuse_size();
    game_.assign(item->begin(), std::find(item->begin(), item->end(), 0));
    return game_ == own.data();
}

uint32_t StateFile::peek_item_size() const {
    // position_ never passes the end, so the subtraction cannot wrap around.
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
    // Moves only after the size check, so a failed call leaves the position alone. An item of 12
    // bytes at 32 moves it to 48.
    position_ += 4 + size_t{size};
    return rest.first(size);
}

bool StateFile::refuse_damaged() {
    std::fprintf(stderr, "ERROR: state: the file is damaged\n");
    return false;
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
