/*
 * Reads program keys from list files, has the caller build them, and appends keys that turn up
 * later. Reading and appending share the header: a file with another header yields no keys, and is
 * started afresh when it is opened for adding.
 */
#include "host/render/program_lists.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string_view>
#include <utility>

#include "base/files.h"
#include "base/folders.h"

namespace ivra {

namespace {

std::optional<std::string> read_list(const std::string& path, const std::string& header) {
    std::optional<std::string> text = read_text(path);
    if (!text || !text->starts_with(header)) return {};
    return text;
}

}  // namespace

ProgramLists program_lists(const std::string& game) {
    const std::string name = "shaders/" + game + ".txt";
    ProgramLists lists{find_data(name), path_join(cache_dir(), name)};
    // A failure here is not reported. If the folder is missing later, the list cannot be opened,
    // and add does nothing.
    std::error_code ignored;
    if (!lists.user.empty())
        std::filesystem::create_directories(std::filesystem::path(lists.user).parent_path(), ignored);
    return lists;
}

ListedPrograms::ListedPrograms(Drawing& drawing, const std::string& kind, IsKey is_key)
    : drawing_(drawing), header_("ivra " + kind + " programs 1\n"), is_key_(std::move(is_key)) {}

std::vector<uint64_t> ListedPrograms::keys_of(const std::string& path) const {
    const std::optional<std::string> text = read_list(path, header_);
    if (!text) return {};
    std::vector<uint64_t> keys;
    std::string_view rest = std::string_view(*text).substr(header_.size());
    // Takes one line per round. A last line without a line break is not read, as it may be
    // incomplete.
    for (size_t end; (end = rest.find('\n')) != std::string_view::npos; rest.remove_prefix(end + 1)) {
        uint64_t key = 0;
        const auto [parsed, error] = std::from_chars(rest.data(), rest.data() + end, key, 16);
        // The length and the end of parsing are both checked: "12" is too short, and 16 characters
        // with a stray letter stop the parser early.
        if (end == 16 && error == std::errc() && parsed == rest.data() + end && is_key_(key))
            keys.push_back(key);
    }
    return keys;
}

void ListedPrograms::prepare(std::vector<uint64_t> keys, const std::vector<std::string>& lists,
                             const BoardPicture::Progress& progress, const Build& build) {
    for (const std::string& list : lists) {
        // Skips keys that the caller or an earlier list already gave.
        for (const uint64_t key : keys_of(list))
            if (std::ranges::find(keys, key) == keys.end()) keys.push_back(key);
    }
    if (keys.empty()) return;

    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    // The counters keep running, so the report at the end shows the differences from these values.
    const uint32_t read_back = drawing_.programs_read_back(), compiled = drawing_.programs_compiled();
    const auto total = static_cast<uint32_t>(keys.size());
    uint32_t done = 0;
    // Called before each build and once more after the last: two programs report 0, 1 and 2 of 2.
    // If progress returns false, the remaining programs are not built.
    const auto goes_on = [&] { return !progress || progress(done, total); };
    while (goes_on() && done < total) build(keys[done++]);
    drawing_.check_errors("preparing the programs");
    const std::chrono::duration<double> seconds = Clock::now() - start;
    std::printf("programs: %u ready in %.1f s, %u of them read back, %u compiled\n", done, seconds.count(),
                drawing_.programs_read_back() - read_back, drawing_.programs_compiled() - compiled);
}

void ListedPrograms::open_program_list(const std::string& path) {
    const std::optional<std::string> there = read_list(path, header_);
    list_.reset(std::fopen(path.c_str(), there ? "ab" : "wb"));
    if (!list_) return;
    if (!there) std::fputs(header_.c_str(), list_.get());
    if (there && there->back() != '\n') std::fputc('\n', list_.get());  // the last line was cut off
    std::fflush(list_.get());
}

void ListedPrograms::add(uint64_t key) {
    if (!list_) return;
    std::fprintf(list_.get(), "%016llx\n", static_cast<unsigned long long>(key));
    // Written out at once, so that the key is not lost if the program ends abruptly.
    std::fflush(list_.get());
}

}  // namespace ivra
