/*
 * Finds and reads single files inside zip and 7z archives. Opening goes by the first bytes of the
 * file, not by its name, and ends in one of two readers. Each reader lists the files at once,
 * without folders, and keeps a parallel table that turns a position in this list into the
 * library's own number. The search returns such a position, and reading takes it. Failures come
 * back as null or as an empty optional. The cache keeps the outcome for each path, failures
 * included, and collects the messages.
 */
#include "library/archive.h"

#include <7z.h>
#include <7zAlloc.h>
#include <7zCrc.h>
#include <7zFile.h>
#include <zip.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <new>

namespace ivra {

namespace {

class Zip : public Archive {
public:
    static std::unique_ptr<Archive> open(const std::string& path) {
        int error = 0;
        // On failure zip_open() returns null. The constructor then lists nothing, and the next
        // line turns this into a null result.
        std::unique_ptr<Zip> zip(new Zip(zip_open(path.c_str(), ZIP_RDONLY, &error)));
        return zip->zip_ ? std::move(zip) : nullptr;
    }

    std::optional<std::vector<uint8_t>> read(size_t entry) override {
        const std::unique_ptr<zip_file_t, CloseFile> file(zip_fopen_index(zip_.get(), index_[entry], 0));
        if (!file) return {};
        // An entry may claim any size: memory grows with the data that is really there.
        constexpr uint64_t first_step = 16 << 20;
        const uint64_t size = entries_[entry].size;
        std::vector<uint8_t> bytes;
        while (bytes.size() < size) {
            const size_t start = bytes.size();
            // An entry of 40 MiB is read in steps that end at 16, 32 and 40 MiB.
            bytes.resize(std::min(size, std::max<uint64_t>(first_step, 2 * start)));
            const size_t wanted = bytes.size() - start;
            // A short read means that the entry has less data than it claims, and -1 means an
            // error. The cast to a signed type lets both differ from the wanted count.
            if (zip_fread(file.get(), &bytes[start], wanted) != static_cast<zip_int64_t>(wanted)) return {};
        }
        // The CRC is checked where the data ends.
        uint8_t beyond;
        // Zero means a proper end. One means more data than the claimed size, and -1 an error such
        // as a wrong CRC. An empty entry skips the loop and is checked only here.
        if (zip_fread(file.get(), &beyond, 1) != 0) return {};
        return bytes;
    }

private:
    struct Close {
        // Unlike zip_close(), this never writes to the archive.
        void operator()(zip_t* zip) const { zip_discard(zip); }
    };
    struct CloseFile {
        void operator()(zip_file_t* file) const { zip_fclose(file); }
    };

    explicit Zip(zip_t* zip) : zip_(zip) {
        const zip_int64_t count = zip ? zip_get_num_entries(zip, 0) : 0;
        for (zip_int64_t i = 0; i < count; ++i) {
            zip_stat_t stat;
            // The flag asks for the name's bytes as they are stored, without conversion.
            if (zip_stat_index(zip, i, ZIP_FL_ENC_RAW, &stat) != 0) continue;
            const std::string_view name = stat.name;
            if (name.ends_with('/')) continue;
            entries_.push_back({std::string(name), stat.size, stat.crc, static_cast<uint32_t>(i)});
            // Must grow together with entries_. If the zip lists "a/" and then "a/x", entry 0 has
            // index 1.
            index_.push_back(i);
        }
    }

    std::unique_ptr<zip_t, Close> zip_;
    std::vector<uint64_t> index_;  // of each entry in the zip's own list
};

constexpr ISzAlloc seven_zip_memory = {SzAlloc, SzFree};

// Converts UTF-16 to UTF-8, up to the first zero or the end. Half of a surrogate pair on its own
// becomes U+FFFD.
std::string utf8(const std::vector<UInt16>& units) {
    std::string text;
    for (size_t i = 0; i < units.size() && units[i]; ++i) {
        uint32_t code = units[i];
        const bool pair =
            (code & 0xFC00) == 0xD800 && i + 1 < units.size() && (units[i + 1] & 0xFC00) == 0xDC00;
        // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600, which is written below as F0 9F 98
        // 80.
        if (pair)
            code = 0x10000 + ((code & 0x3FF) << 10) + (units[++i] & 0x3FF);
        else if ((code & 0xF800) == 0xD800)
            code = 0xFFFD;
        // The number of bytes after the first. 0xE9 needs one: C0 | 3, then 80 | 29, so C3 A9.
        const int more = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        constexpr uint8_t lead[] = {0x00, 0xC0, 0xE0, 0xF0};
        text += static_cast<char>(lead[more] | code >> (6 * more));
        for (int shift = 6 * (more - 1); shift >= 0; shift -= 6)
            text += static_cast<char>(0x80 | (code >> shift & 0x3F));
    }
    return text;
}

class SevenZip : public Archive {
public:
    static std::unique_ptr<Archive> open(const std::string& path) {
        std::unique_ptr<SevenZip> archive(new SevenZip);
        return archive->open_database(path) ? std::move(archive) : nullptr;
    }

    // Also runs after a failed open_database(), so the constructor must put both members into a
    // state that can be freed.
    ~SevenZip() override {
        SzArEx_Free(&database_, &seven_zip_memory);
        File_Close(&file_.file);
    }

    std::optional<std::vector<uint8_t>> read(size_t entry) override {
        const ArchiveEntry& wanted = entries_[entry];
        if (wanted.block == no_block) return std::vector<uint8_t>{};
        if (!unpack(wanted.block)) return {};
        const UInt64* position = database_.UnpackPositions;
        // Positions count through all blocks, so the position of the block's first file is
        // subtracted. With sizes 100, 50 and 30 and a block that begins at the second file, the
        // third file is at 150 - 100 = 50.
        const uint64_t offset = position[index_[entry]] - position[database_.FolderToFile[wanted.block]];
        // Compares by subtraction, because offset + size could overflow.
        if (offset > unpacked_size_ || wanted.size > unpacked_size_ - offset) return {};
        const uint8_t* start = unpacked_.get() + offset;
        if (wanted.crc && crc32_z(0, start, wanted.size) != *wanted.crc) return {};
        return std::vector<uint8_t>(start, start + wanted.size);
    }

private:
    static constexpr uint32_t no_block = 0xFFFFFFFF;  // of an empty file

    SevenZip() {
        // A static local, so that the CRC tables are made just once, before the first database is
        // opened.
        static const bool tables_ready = (CrcGenerateTable(), true);
        static_cast<void>(tables_ready);
        File_Construct(&file_.file);
        SzArEx_Init(&database_);
    }

    bool open_database(const std::string& path) {
        if (InFile_Open(&file_.file, path.c_str()) != 0) return false;
        FileInStream_CreateVTable(&file_);
        LookToRead2_CreateVTable(&stream_, False);
        // stream_ points to buffer_ and file_ from here on, also for later unpacking, so the
        // object must stay at its address.
        stream_.buf = buffer_.data();
        stream_.bufSize = buffer_.size();
        stream_.realStream = &file_.vt;
        LookToRead2_INIT(&stream_);
        if (SzArEx_Open(&database_, &stream_.vt, &seven_zip_memory, &seven_zip_memory) != SZ_OK) return false;

        for (UInt32 i = 0; i < database_.NumFiles; ++i) {
            if (SzArEx_IsDir(&database_, i)) continue;
            // The first call only returns the length, including the final zero, at which utf8()
            // stops.
            std::vector<UInt16> name(SzArEx_GetFileNameUtf16(&database_, i, nullptr));
            SzArEx_GetFileNameUtf16(&database_, i, name.data());
            ArchiveEntry entry{utf8(name), SzArEx_GetFileSize(&database_, i), {}, database_.FileToFolder[i]};
            if (SzBitWithVals_Check(&database_.CRCs, i)) entry.crc = database_.CRCs.Vals[i];
            entries_.push_back(std::move(entry));
            index_.push_back(i);
        }
        return true;
    }

    // Keeps the last block, so that its entries, read one after the other, cost one unpacking.
    bool unpack(uint32_t block) {
        // After a failure unpacked_ is null, so the same block is tried again.
        if (unpacked_ && unpacked_block_ == block) return true;
        unpacked_size_ = SzAr_GetFolderUnpackSize(&database_.db, block);
        // Not cleared: whatever size the archive claims, memory is only taken where data arrives.
        unpacked_.reset(new (std::nothrow) uint8_t[unpacked_size_]);
        unpacked_block_ = block;
        if (unpacked_ && SzAr_DecodeFolder(&database_.db, block, &stream_.vt, database_.dataPos,
                                           unpacked_.get(), unpacked_size_, &seven_zip_memory) != SZ_OK)
            unpacked_.reset();
        return unpacked_ != nullptr;
    }

    CFileInStream file_ = {};
    CLookToRead2 stream_ = {};
    std::array<uint8_t, 256 << 10> buffer_;
    CSzArEx database_;
    std::vector<uint32_t> index_;  // of each entry in the database
    std::unique_ptr<uint8_t[]> unpacked_;
    uint64_t unpacked_size_ = 0;
    uint32_t unpacked_block_ = no_block;
};

}  // namespace

// `trouble` must be empty at the start, or the last message is not set.
std::unique_ptr<Archive> Archive::open(const std::string& path, std::string& trouble) {
    std::FILE* file = std::fopen(path.c_str(), "rb");
    if (!file) {
        // A file that does not exist is no trouble: the result is null and there is no message.
        if (errno != ENOENT && errno != ENOTDIR) trouble = std::strerror(errno);
        return nullptr;
    }
    char start[6] = {};
    const std::string_view signature(start, std::fread(start, 1, sizeof start, file));
    std::fclose(file);

    std::unique_ptr<Archive> archive;
    // A zip without entries begins directly with its end record, PK 5 6.
    if (signature.starts_with("PK\3\4") || signature.starts_with("PK\5\6"))
        archive = Zip::open(path);
    else if (signature == "7z\xBC\xAF\x27\x1C")
        archive = SevenZip::open(path);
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
        // If both CRCs are known, they decide alone and the name does not matter.
        if (crc && entry.crc) return *crc == *entry.crc;
        // Only the part after the last slash counts. Without a slash, npos + 1 is 0 and the whole
        // name is kept.
        return folded == name_fold(std::string_view(entry.name).substr(entry.name.find_last_of("/\\") + 1));
    });
    if (found == entries_.end()) return {};
    return found - entries_.begin();
}

Archive* ArchiveCache::get(const std::string& path) {
    // A failed archive stays as null, so it is neither opened nor reported again.
    const auto [place, is_new] = archives_.try_emplace(path);
    if (is_new) {
        std::string trouble;
        place->second = Archive::open(path, trouble);
        if (!trouble.empty()) troubles_.push_back("'" + path + "': " + trouble);
    }
    return place->second.get();
}

// Makes names comparable: "Ab-1.BIN" becomes "ab1.bin". Only ASCII letters change, whatever the
// locale.
std::string name_fold(std::string_view text) {
    std::string folded;
    for (const char c : text)
        if (c != '-') folded += c >= 'A' && c <= 'Z' ? static_cast<char>(c + 0x20) : c;
    return folded;
}

}  // namespace ivra
