// Finds and unpacks ROM files in zip and 7z archives.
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
    std::string name;  // the path in the archive; empty if a 7z stores no names
    uint64_t size = 0;
    std::optional<uint32_t> crc;  // empty if a 7z stores no CRC
    uint32_t block = 0;           // entries with the same number are unpacked together

    std::string_view base_name() const { return std::string_view(name).substr(name.find_last_of("/\\") + 1); }
};

class Archive {
public:
    using Bytes = std::vector<uint8_t>;

    // Null if there is no such file, or if it is not a readable archive. Only in the second case, `trouble`
    // contains the reason.
    static std::unique_ptr<Archive> open(const std::string& path, std::string& trouble);
    virtual ~Archive() = default;

    // The archive's files, without its folders.
    const std::vector<ArchiveEntry>& entries() const { return entries_; }

    // Finds the first entry with this size and CRC. If `crc` or the entry's CRC is empty, the size and the
    // file name must match instead.
    std::optional<size_t> find_entry(std::string_view name, uint64_t size, std::optional<uint32_t> crc) const;

    // Unpacks the entries that fetch() has read. Call this function only once, on any thread, while the
    // archive exists. Entries with a wrong size or CRC come back empty.
    using Unpacking = std::function<std::vector<std::optional<Bytes>>()>;
    // Reads the packed data of some entries, which must all be in the same block.
    virtual Unpacking fetch(const std::vector<size_t>& entries) = 0;

    // Closes the file. After this, entries() and find_entry() still work, but fetch() does not.
    virtual void close() = 0;

protected:
    std::vector<ArchiveEntry> entries_;
};

// Opens each archive only once. Also remembers which files are not archives.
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

// Prepares a file name for comparisons: removes each "-" and changes A to Z to lower case.
std::string name_fold(std::string_view text);

}  // namespace ivra
