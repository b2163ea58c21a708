/*
 * Records samples to a file whose header is brought up to date after each write. The constructor
 * starts with a header for zero bytes of sound, and write() appends samples and then has
 * write_header() store the new sizes. The first failure closes the file, and from then on write()
 * returns at once.
 */
#include "host/sound/wav_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>

#include "base/bytes.h"
#include "base/environment.h"

namespace ivra {

namespace {

using Name = std::array<char, 4>;

// Goes to the file exactly as it lies in memory, so the order and size of the fields are the file
// format. WAV numbers are little-endian, so the computer must be too.
struct Header {
    Name riff = {'R', 'I', 'F', 'F'};
    uint32_t riff_bytes;  // number of bytes that follow
    Name wave = {'W', 'A', 'V', 'E'};
    Name format = {'f', 'm', 't', ' '};
    uint32_t format_bytes = 16;
    uint16_t pcm = 1;
    uint16_t channels = 2;
    uint32_t rate;
    uint32_t bytes_a_second;
    uint16_t bytes_a_pair = 4;
    uint16_t sample_bits = 16;
    Name data = {'d', 'a', 't', 'a'};
    uint32_t sample_bytes;  // number of bytes that follow
};

}  // namespace

WavFile::WavFile(const std::string& path, uint32_t rate, uint32_t most_bytes)
    : path_(path), rate_(rate), most_bytes_(most_bytes), file_(std::fopen(path.c_str(), "wb")) {
    // Unbuffered, so that fwrite() returns how many bytes really reached the file.
    if (file_) std::setvbuf(file_.get(), nullptr, _IONBF, 0);
    if (file_ && write_header()) return;
    std::fprintf(stderr, "ERROR: IVRA_WAV: cannot write '%s'\n", path.c_str());
    file_.reset();
}

void WavFile::write(std::span<const int16_t> samples) {
    if (!file_ || samples.empty()) return;
    const std::span<const uint8_t> bytes = bytes_of(samples);
    // bytes_ never exceeds most_bytes_, so this subtraction cannot wrap around.
    const size_t room = std::min<size_t>(bytes.size(), most_bytes_ - bytes_);
    const size_t written = std::fwrite(bytes.data(), 1, room, file_.get());
    // Chosen before write_header() runs, because its file calls can change errno.
    const char* reason = written < room ? std::strerror(errno) : "a WAV file cannot be longer";
    // Only whole pairs count: after 10 written bytes, bytes_ grows by 8.
    bytes_ += static_cast<uint32_t>(written / pair_bytes * pair_bytes);
    if (write_header() && written == bytes.size()) return;
    std::fprintf(stderr, "ERROR: IVRA_WAV: '%s' ends after %u bytes of sound: %s\n", path_.c_str(), bytes_,
                 reason);
    file_.reset();
}

bool WavFile::write_header() {
    static_assert(sizeof(Header) == header_bytes);
    // riff_bytes leaves out the first two fields, which take 8 bytes: 400 bytes of sound give 436.
    const Header header{.riff_bytes = bytes_ + header_bytes - 8,
                        .rate = rate_,
                        .bytes_a_second = rate_ * pair_bytes,
                        .sample_bytes = bytes_};
    // The last seek returns to the end. Without it, the next samples would overwrite the sound
    // after the header.
    return std::fseek(file_.get(), 0, SEEK_SET) == 0 &&
           std::fwrite(&header, sizeof header, 1, file_.get()) == 1 &&
           std::fseek(file_.get(), 0, SEEK_END) == 0;
}

std::unique_ptr<WavFile> sound_capture(uint32_t rate) {
    const std::string path = env_text("IVRA_WAV");
    return path.empty() ? nullptr : std::make_unique<WavFile>(path, rate);
}

}  // namespace ivra
