/*
 * Tells zip from 7z by the first bytes of a file, hands the path to the matching reader and looks
 * up entries in the list that the reader made. ArchiveCache::get() runs Archive::open() through a
 * callback, which notes the trouble text and keeps a plain pointer to the new archive. close()
 * goes through these pointers, while archives_ still owns the objects.
 */
#include "library/archive/archive.h"

#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "base/text.h"
#include "library/archive/formats.h"
#include "platform/slow_file.h"

namespace ivra {

std::unique_ptr<Archive> Archive::open(const std::string& path, std::string& trouble) {
    std::error_code ignored;
    const std::filesystem::file_status status = std::filesystem::status(path, ignored);
    if (std::filesystem::exists(status) && !std::filesystem::is_regular_file(status)) {
        trouble = "not a file";  // a pipe would keep the search waiting for ever
        return nullptr;
    }
    SlowFile file = open_slow_file(path);
    if (!file) {
        // ENOENT and ENOTDIR mean that there is no such file, so `trouble` stays empty and the
        // caller can tell this from a file that would not open.
        if (errno != ENOENT && errno != ENOTDIR) trouble = std::strerror(errno);
        return nullptr;
    }
    char start[6] = {};
    const std::string_view signature(start, std::fread(start, 1, sizeof start, file.get()));
    file.reset();

    std::unique_ptr<Archive> archive;
    // A zip without entries starts with its end record, PK\5\6. An empty file gives an empty
    // signature, which matches neither format.
    if (signature.starts_with("PK\3\4") || signature.starts_with("PK\5\6"))
        archive = open_zip(path);
    else if (signature == "7z\xBC\xAF\x27\x1C")
        archive = open_seven_zip(path);
    else
        trouble = "not a zip or 7z archive";
    if (!archive && trouble.empty()) trouble = "damaged or cut short";
    return archive;
}

std::optional<size_t> Archive::find_entry(std::string_view name, uint64_t size,
                                          std::optional<uint32_t> crc) const {
    const std::string folded = name_fold(name);
    const auto found = std::find_if(entries_.begin(), entries_.end(), [&](const ArchiveEntry& entry) {
        if (entry.size != size) return false;
        // When both CRCs are known, they decide alone: a renamed file is still found, and a file
        // with the right name but another CRC is not.
        if (crc && entry.crc) return *crc == *entry.crc;
        return folded == name_fold(entry.base_name());
    });
    if (found == entries_.end()) return {};
    return found - entries_.begin();
}

bool is_content_of(const ArchiveEntry& entry, std::span<const uint8_t> bytes) {
    return bytes.size() == entry.size && (!entry.crc || crc32_z(0, bytes.data(), bytes.size()) == *entry.crc);
}

Archive* ArchiveCache::get(const std::string& path) {
    const auto open = [&] {
        std::string trouble;
        auto archive = Archive::open(path, trouble);
        if (!trouble.empty()) troubles_.push_back("'" + path + "': " + trouble);
        if (archive) open_.push_back(archive.get());
        return archive;
    };
    return archives_.get(path, open).get();
}

void ArchiveCache::close() {
    // std::exchange empties the list first, so a second close() does not go through the same
    // archives again.
    for (Archive* archive : std::exchange(open_, {})) archive->close();
    archives_.look_again();
}

std::string name_fold(std::string_view text) {
    std::string folded = lower_ascii(text);
    // For example, "EPR-12.IC7" becomes "epr12.ic7".
    std::erase(folded, '-');
    return folded;
}

}  // namespace ivra
