/*
 * Reads 7z archives with the 7z library, in two steps that can run on different threads.
 * open_database() lists the files once and fills entries_ and index_ side by side. fetch() then
 * reads the packed bytes of one block from the file, and the function it returns decodes them from
 * memory through a PackedBlock. That function uses the database but not the file, so it still
 * works after close(). It does need the SevenZip object, because it holds a pointer to it.
 */
#include <7z.h>
#include <7zAlloc.h>
#include <7zCrc.h>
#include <7zFile.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

#include "library/archive/formats.h"

namespace ivra {

namespace {

using Bytes = Archive::Bytes;

// The library gets its memory through this pair of functions, and SzArEx_Free() must be given the
// same pair that SzArEx_Open() used.
constexpr ISzAlloc seven_zip_memory = {SzAlloc, SzFree};

// Lets the 7z library read a part of the file from memory.
class PackedBlock : public ILookInStream {
public:
    // Keeps a view and copies nothing, so the bytes must outlive this object.
    PackedBlock(std::span<const uint8_t> bytes, uint64_t start)
        : ILookInStream{look, skip, read, seek}, bytes_(bytes), start_(start) {}

private:
    static PackedBlock& self(ILookInStreamPtr stream) {
        // The library passes the stream as a pointer to const, but reading has to move position_.
        // The casts go from the base class back to the whole object.
        return const_cast<PackedBlock&>(static_cast<const PackedBlock&>(*stream));
    }
    static SRes look(ILookInStreamPtr stream, const void** bytes, size_t* size) {
        // Offers the bytes from the current position without moving it. At the end of the block,
        // *size becomes 0, which is how the library sees the end of its input.
        const auto rest = self(stream).bytes_.subspan(self(stream).position_);
        *bytes = rest.data();
        *size = std::min(*size, rest.size());
        return SZ_OK;
    }
    static SRes skip(ILookInStreamPtr stream, size_t size) {
        // Has no range check of its own: the caller must not skip more than look() offered.
        self(stream).position_ += size;
        return SZ_OK;
    }
    static SRes read(ILookInStreamPtr stream, void* to, size_t* size) {
        const void* bytes;
        look(stream, &bytes, size);
        std::memcpy(to, bytes, *size);
        return skip(stream, *size);
    }
    static SRes seek(ILookInStreamPtr stream, Int64* position, ESzSeek) {
        PackedBlock& block = self(stream);
        // `position` counts from the start of the file, as in the database. If it lies before the
        // block, the unsigned subtraction wraps to a huge number, so the one comparison below
        // refuses both sides. With start_ 1000 and 50 bytes, 1050 is still accepted as the end,
        // while 1051 and 999 fail.
        const uint64_t wanted = static_cast<uint64_t>(*position) - block.start_;
        if (wanted > block.bytes_.size()) return SZ_ERROR_READ;
        block.position_ = wanted;
        return SZ_OK;
    }

    std::span<const uint8_t> bytes_;
    uint64_t start_;  // the offset of `bytes_` in the file
    size_t position_ = 0;
};

std::string utf8(const std::vector<UInt16>& units) {
    std::string text;
    // Stops at the first zero unit, since the library's names end with one.
    for (size_t i = 0; i < units.size() && units[i]; ++i) {
        uint32_t code = units[i];
        // Two units form one character only if a high surrogate is followed by a low one. The size
        // check keeps a high surrogate in the last place from reading past the end.
        const bool pair =
            (code & 0xFC00) == 0xD800 && i + 1 < units.size() && (units[i + 1] & 0xFC00) == 0xDC00;
        // D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. The increment consumes the
        // second unit, so the loop does not see it again. A surrogate without its partner becomes
        // the replacement character U+FFFD below.
        if (pair)
            code = 0x10000 + ((code & 0x3FF) << 10) + (units[++i] & 0x3FF);
        else if ((code & 0xF800) == 0xD800)
            code = 0xFFFD;
        // The number of bytes that follow the lead byte. For 0xE9 it is 1: the lead byte is 0xC0 |
        // 3 = 0xC3, and the loop adds 0x80 | 0x29 = 0xA9.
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
    SevenZip() {
        // A static local is initialized once, even if several threads open archives at the same
        // time. The library's CRC tables must exist before it opens an archive.
        static const bool tables_ready = (CrcGenerateTable(), true);
        static_cast<void>(tables_ready);
        // Puts the file and the database into an empty state, so that the destructor can clean up
        // even if open_database() fails early.
        File_Construct(&file_.file);
        SzArEx_Init(&database_);
    }

    ~SevenZip() override {
        SzArEx_Free(&database_, &seven_zip_memory);
        File_Close(&file_.file);
    }

    bool open_database(const std::string& path) {
        if (InFile_Open(&file_.file, path.c_str()) != 0) return false;
        FileInStream_CreateVTable(&file_);
        LookToRead2_CreateVTable(&stream_, False);
        // The stream points into this same object, to buffer_ and file_. A SevenZip must therefore
        // stay at its address after this.
        stream_.buf = buffer_.data();
        stream_.bufSize = buffer_.size();
        stream_.realStream = &file_.vt;
        LookToRead2_INIT(&stream_);
        if (SzArEx_Open(&database_, &stream_.vt, &seven_zip_memory, &seven_zip_memory) != SZ_OK) return false;

        for (UInt32 i = 0; i < database_.NumFiles; ++i) {
            // Folders get no entry, so an entry's number can be lower than its number in the
            // database. With a folder at 0 and files at 1 and 2, index_ is {1, 2}.
            if (SzArEx_IsDir(&database_, i)) continue;
            ArchiveEntry entry{
                file_name(i), SzArEx_GetFileSize(&database_, i), {}, database_.FileToFolder[i]};
            if (SzBitWithVals_Check(&database_.CRCs, i)) entry.crc = database_.CRCs.Vals[i];
            entries_.push_back(std::move(entry));
            index_.push_back(i);
        }
        return true;
    }

    Unpacking fetch(const std::vector<size_t>& entries) override {
        // All entries are in one block, so the first tells which. `entries` must not be empty.
        const uint32_t block = entries_[entries.front()].block;
        // Empty files have no packed data. They come back as present but empty contents, not as
        // missing ones.
        if (block == no_block)
            return [count = entries.size()] { return std::vector<std::optional<Bytes>>(count, Bytes()); };
        const CSzAr& packed = database_.db;
        // A block can have several packed streams, which lie one after another. If it owns streams
        // 2 and 3, its bytes go from PackPositions[2] to PackPositions[4], where the next block
        // starts.
        const uint64_t start = database_.dataPos + packed.PackPositions[packed.FoStartPackStreamIndex[block]];
        const uint64_t end =
            database_.dataPos + packed.PackPositions[packed.FoStartPackStreamIndex[block + 1]];
        Bytes bytes(end - start);
        // If the read fails, no packed bytes are left, so the decoder later runs out of input and
        // unpack() returns empty contents.
        if (LookInStream_SeekTo(&stream_.vt, start) != SZ_OK ||
            LookInStream_Read(&stream_.vt, bytes.data(), bytes.size()) != SZ_OK)
            bytes.clear();
        // The function owns the packed bytes and a copy of the entry numbers. The PackedBlock is
        // made during the call and looks at the bytes that the function holds.
        return [this, entries, start, bytes = std::move(bytes)] {
            return unpack(entries, PackedBlock(bytes, start));
        };
    }

    void close() override { File_Close(&file_.file); }

private:
    static constexpr uint32_t no_block = 0xFFFFFFFF;  // the block number of empty files

    std::string file_name(UInt32 file) const {
        if (!database_.FileNameOffsets) return {};  // an archive that was packed from a pipe has no names
        // The first call, without a buffer, only returns the length with the closing zero. The
        // second one fills the buffer.
        std::vector<UInt16> name(SzArEx_GetFileNameUtf16(&database_, file, nullptr));
        SzArEx_GetFileNameUtf16(&database_, file, name.data());
        return utf8(name);
    }

    std::vector<std::optional<Bytes>> unpack(const std::vector<size_t>& entries,
                                             const PackedBlock& packed) const {
        const uint32_t block = entries_[entries.front()].block;
        const uint64_t size = SzAr_GetFolderUnpackSize(&database_.db, block);
        // A damaged archive may claim a huge size. This does no harm: the memory is not cleared, so the
        // system only provides the part that is really used.
        const std::unique_ptr<uint8_t[]> unpacked(new (std::nothrow) uint8_t[size]);
        std::vector<std::optional<Bytes>> contents(entries.size());
        // The block is decoded as a whole, even if one entry is wanted. `contents` is still empty
        // here, so a failure reports each entry as damaged.
        if (!unpacked || SzAr_DecodeFolder(&database_.db, block, &packed, database_.dataPos, unpacked.get(),
                                           size, &seven_zip_memory) != SZ_OK)
            return contents;
        const UInt64* position = database_.UnpackPositions;
        for (size_t i = 0; i < entries.size(); ++i) {
            const ArchiveEntry& entry = entries_[entries[i]];
            // Unpacked positions run on through all blocks, so the position of the block's first
            // file is subtracted. If that file starts at 5000 and the wanted one at 5300, the
            // offset in `unpacked` is 300.
            const uint64_t offset = position[index_[entries[i]]] - position[database_.FolderToFile[block]];
            // Subtracts instead of adding, so that huge numbers from a damaged archive cannot
            // wrap. With size 1000 and offset 900, an entry of 200 bytes is skipped, because 200 >
            // 100.
            if (offset > size || entry.size > size - offset) continue;
            const std::span bytes(unpacked.get() + offset, entry.size);
            if (is_content_of(entry, bytes)) contents[i].emplace(bytes.begin(), bytes.end());
        }
        return contents;
    }

    CFileInStream file_ = {};
    CLookToRead2 stream_ = {};
    std::array<uint8_t, 256 << 10> buffer_;
    CSzArEx database_;
    std::vector<uint32_t> index_;  // each entry's index in the database
};

}  // namespace

std::unique_ptr<Archive> open_seven_zip(const std::string& path) {
    auto archive = std::make_unique<SevenZip>();
    // If the database cannot be read, the object is destroyed here, and its destructor frees what
    // was opened so far.
    return archive->open_database(path) ? std::move(archive) : nullptr;
}

}  // namespace ivra
