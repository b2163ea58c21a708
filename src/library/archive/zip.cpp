/*
 * Reads zip archives, using libzip for the directory and the packed bytes, and zlib for unpacking.
 * open_zip() passes the file from owner to owner until a Zip holds it, and the constructor lists
 * the entries. fetch() reads one entry's packed bytes at once and returns a function that inflates
 * and checks them without libzip, so this work can move to another thread. Damage shows up in that
 * last check: the steps before it just return too few bytes.
 */
#include <zip.h>
#include <zlib.h>

#include <filesystem>
#include <limits>

#include "library/archive/formats.h"
#include "platform/c_pointer.h"
#include "platform/slow_file.h"

namespace ivra {

namespace {

using Bytes = Archive::Bytes;

Bytes inflate_all(Bytes packed, uint64_t size) {
    // A damaged zip may claim a huge size, but deflate never unpacks one byte to more than 1032 bytes.
    constexpr uint64_t most = 1032;
    // With 100 packed bytes, sizes up to 104231 pass, since 104231 / 1032 is 100. The second limit
    // is there because zlib counts the output space in a uInt.
    if (size / most > packed.size() || size > std::numeric_limits<uInt>::max()) return {};
    Bytes bytes(size);
    z_stream stream = {};
    stream.next_in = packed.data();
    stream.avail_in = static_cast<uInt>(packed.size());
    stream.next_out = bytes.data();
    stream.avail_out = static_cast<uInt>(bytes.size());
    // Negative window bits select raw deflate data, which is how a zip stores it, without a zlib
    // header.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return {};
    // The result is not looked at. If the data is damaged or cut short, total_out shortens
    // `bytes`, or the CRC differs, and is_content_of() refuses them.
    inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    bytes.resize(stream.total_out);
    return bytes;
}

class Zip : public Archive {
public:
    // Each entry is a block of its own. The block's number is the entry's index in the zip.
    Zip(const std::string& path, zip_t* zip) : zip_(zip) {
        std::error_code ignored;
        file_size_ = std::filesystem::file_size(path, ignored);
        const zip_int64_t count = zip_get_num_entries(zip, 0);
        for (zip_int64_t i = 0; i < count; ++i) {
            zip_stat_t stat;
            // Takes names as the raw bytes in the zip, without conversion. A name that ends in a
            // slash is a folder.
            if (zip_stat_index(zip, i, ZIP_FL_ENC_RAW, &stat) != 0 ||
                std::string_view(stat.name).ends_with('/'))
                continue;
            entries_.push_back({stat.name, stat.size, stat.crc, static_cast<uint32_t>(i)});
        }
    }

    Unpacking fetch(const std::vector<size_t>& entries) override {
        const ArchiveEntry& entry = entries_[entries.front()];
        zip_stat_t stat = {};
        zip_stat_index(zip_.get(), entry.block, 0, &stat);
        // `entry` is held by reference, which works because entries_ does not change after the
        // constructor. `packed` is moved out during the call, so the function is mutable and good
        // for one call.
        return [&entry, count = entries.size(), method = stat.comp_method,
                packed = read_packed(entry.block, stat.comp_size)]() mutable {
            // Data with another method than deflate is passed on as it is. This fits stored files,
            // and the check below decides about the rest.
            Bytes bytes =
                method == ZIP_CM_DEFLATE ? inflate_all(std::move(packed), entry.size) : std::move(packed);
            if (!is_content_of(entry, bytes)) return std::vector<std::optional<Bytes>>(count);
            // A block is a single file here, so several requested entries are the same one and get
            // copies.
            std::vector<std::optional<Bytes>> contents(count - 1, bytes);
            contents.push_back(std::move(bytes));
            return contents;
        };
    }

    void close() override { zip_.reset(); }

private:
    Bytes read_packed(uint64_t index, uint64_t size) {
        const CPointer<zip_file_t, zip_fclose> file(zip_fopen_index(zip_.get(), index, ZIP_FL_COMPRESSED));
        // Checks the claimed size before memory is reserved: packed data cannot be larger than the
        // whole zip.
        if (!file || size > file_size_) return {};
        Bytes packed(size);
        if (zip_fread(file.get(), packed.data(), size) != static_cast<zip_int64_t>(size)) return {};
        return packed;
    }

    CPointer<zip_t, zip_discard> zip_;
    uint64_t file_size_;
};

}  // namespace

std::unique_ptr<Archive> open_zip(const std::string& path) {
    SlowFile file = open_slow_file(path);
    if (!file) return nullptr;
    CPointer<zip_source_t, zip_source_free> source(zip_source_filep_create(file.get(), 0, 0, nullptr));
    if (!source) return nullptr;
    file.release();  // the source closes the file
    zip_t* const zip = zip_open_from_source(source.get(), ZIP_RDONLY, nullptr);
    if (!zip) return nullptr;
    source.release();  // the archive frees the source
    return std::make_unique<Zip>(path, zip);
}

}  // namespace ivra
