/*
 * Builds the shader programs for meshes and keeps each under a 64-bit key packed from its
 * description. program() builds what is missing at the moment of drawing and notes the key in a
 * text file. In a later run, prepare() reads such files and builds the programs ahead of time.
 * Keys that prepare() builds are not noted again, so the open list grows only by programs that it
 * did not cover.
 */
#include "host/render/hikaru/mesh_programs.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <optional>
#include <string_view>

#include "base/files.h"
#include "base/text.h"

namespace ivra::hikaru {

namespace {

constexpr std::string_view header = "ivra mesh programs 1\n";

// Returns nothing if the file cannot be read or does not start with the expected header; callers
// treat both cases alike.
std::optional<std::string> read_list(const std::string& path) {
    std::optional<std::string> text = read_text(path);
    if (!text || !text->starts_with(header)) return {};
    return text;
}

std::vector<uint64_t> keys_of(const std::string& path) {
    const std::optional<std::string> text = read_list(path);
    if (!text) return {};
    std::vector<uint64_t> keys;
    std::string_view rest = std::string_view(*text).substr(header.size());
    // Only lines that end in a newline are read, so a last line that was cut off is ignored.
    for (size_t end; (end = rest.find('\n')) != std::string_view::npos; rest.remove_prefix(end + 1)) {
        uint64_t key = 0;
        const auto [parsed, error] = std::from_chars(rest.data(), rest.data() + end, key, 16);
        // from_chars() would also accept fewer digits or stop early, so the length and the end are
        // checked as well: "ff" is skipped, while sixteen digits ending in ff parse as 255. Keys
        // that no longer unpack are dropped.
        if (end == 16 && error == std::errc() && parsed == rest.data() + end && unpack_mesh_program_key(key))
            keys.push_back(key);
    }
    return keys;
}

std::string key_name(uint64_t key) {
    return format_text("%016llx", static_cast<unsigned long long>(key));
}

}  // namespace

MeshPrograms::~MeshPrograms() {
    for (const auto& [key, program] : programs_) drawing_.forget_program(program);
}

void MeshPrograms::prepare(const std::vector<std::string>& lists, const BoardPicture::Progress& progress,
                           const WarmUp& warm_up) {
    std::vector<uint64_t> wanted;
    for (const std::string& list : lists) {
        // Lists may overlap, so a key is taken only if it is neither built nor already wanted.
        for (const uint64_t key : keys_of(list))
            if (!programs_.contains(key) && std::ranges::find(wanted, key) == wanted.end())
                wanted.push_back(key);
    }
    if (wanted.empty()) return;

    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    // The card's counters run on, so their values from before the loop are subtracted in the
    // report.
    const uint32_t read_back = drawing_.programs_read_back(), compiled = drawing_.programs_compiled();
    const auto total = static_cast<uint32_t>(wanted.size());
    uint32_t done = 0;
    // For two programs, progress gets (0, 2), (1, 2) and (2, 2), so it also hears of the end. If
    // it returns false, the rest is left for program() to build on demand.
    while (progress(done, total) && done < total) {
        // keys_of() kept only keys that unpack, so there is a value here.
        const MeshProgramDesc desc = *unpack_mesh_program_key(wanted[done]);
        warm_up(desc, build(wanted[done], desc));
        ++done;
    }
    drawing_.check_errors("preparing the programs");
    const std::chrono::duration<double> seconds = Clock::now() - start;
    std::printf("programs: %u ready in %.1f s, %u of them read back, %u compiled\n", done, seconds.count(),
                drawing_.programs_read_back() - read_back, drawing_.programs_compiled() - compiled);
}

void MeshPrograms::open_program_list(const std::string& path) {
    const std::optional<std::string> there = read_list(path);
    // A file with the right header is extended. Any other file is emptied and gets a new header.
    list_.reset(std::fopen(path.c_str(), there ? "ab" : "wb"));
    // Without a list, programs are still built, but their keys are not noted.
    if (!list_) return;
    if (!there) std::fputs(header.data(), list_.get());
    if (there && there->back() != '\n') std::fputc('\n', list_.get());  // the last line was cut off
    std::fflush(list_.get());
}

HostProgram MeshPrograms::program(const MeshProgramDesc& desc) {
    const uint64_t key = pack_mesh_program_key(desc);
    // Draws in a row often share a program, and this spares them the search. The test for None is
    // needed because before the first call last_key_ belongs to no program.
    if (last_program_ != HostProgram::None && key == last_key_) return last_program_;
    const auto found = programs_.find(key);
    last_key_ = key;
    if (found != programs_.end()) return last_program_ = found->second;
    if (list_) {
        // The key is written and flushed before the build, so it is in the list even if the build
        // ends the process.
        std::fprintf(list_.get(), "%s\n", key_name(key).c_str());
        std::fflush(list_.get());
    }
    return last_program_ = build(key, desc);
}

HostProgram MeshPrograms::build(uint64_t key, const MeshProgramDesc& desc) {
    const HostProgram program = drawing_.make_program({.name = key_name(key),
                                                       .defines = mesh_program_defines(desc),
                                                       .vertex = "mesh.vert",
                                                       .fragment = "mesh.frag",
                                                       .geometry = desc.native_2d ? "mesh.geom" : ""});
    // The key must not be in the map yet. emplace() would keep the old entry, and the destructor
    // would never forget the new program.
    programs_.emplace(key, program);
    return program;
}

}  // namespace ivra::hikaru
