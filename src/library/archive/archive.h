// Zip and 7z archives, as the search for a game's files sees them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "library/read_files.h"

namespace ivra {

struct ArchiveEntry {
    std::string name;  // as stored, with its folder if it has one; a 7z may store no name
    uint64_t size = 0;
    std::optional<uint32_t> crc;  // a 7z need not store one
    uint32_t block = 0;           // entries of one block are unpacked together

    std::string_view base_name() const { return std::string_view(name).substr(name.find_last_of("/\\") + 1); }
};

class Archive {
public:
    using Bytes = std::vector<uint8_t>;

    // Null if the file cannot be opened as an archive. `trouble` then says why, unless there is no such file.
    static std::unique_ptr<Archive> open(const std::string& path, std::string& trouble);
    virtual ~Archive() = default;

    // Files only, in the archive's own order.
    const std::vector<ArchiveEntry>& entries() const { return entries_; }

    // The first entry with that size and CRC. If either CRC is unknown, the name must match instead.
    std::optional<size_t> find_entry(std::string_view name, uint64_t size, std::optional<uint32_t> crc) const;

    // Reads packed entries, all from the same block. Call the returned function to unpack them: once, on any
    // thread, while the archive exists. Entries with a wrong size or CRC are empty.
    using Unpacking = std::function<std::vector<std::optional<Bytes>>()>;
    virtual Unpacking fetch(const std::vector<size_t>& entries) = 0;

    // The entries stay known, but none can be fetched any more.
    virtual void close() = 0;

protected:
    std::vector<ArchiveEntry> entries_;
};

// Opens each path once, and remembers those that are not archives.
class ArchiveCache {
public:
    Archive* get(const std::string& path);

    // Closes all archives, but remembers their entries. After this, get() only opens archives that have
    // changed.
    void close();

    // Lines that say why existing files could not be opened. Each line is returned only once.
    std::vector<std::string> take_troubles() { return std::exchange(troubles_, {}); }

private:
    ReadFiles<std::unique_ptr<Archive>> archives_;
    std::vector<Archive*> open_;
    std::vector<std::string> troubles_;
};

// The form in which file names are compared: no "-", and A to Z in small letters.
std::string name_fold(std::string_view text);

}  // namespace ivra
