// Writes a board's sound to a WAV file.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <string>

#include "platform/c_pointer.h"

namespace ivra {

class WavFile {
public:
    // 16-bit stereo, with `rate` pairs a second. Prints an error line if the file cannot be written.
    WavFile(const std::string& path, uint32_t rate, uint32_t most_bytes = longest);

    // The file is valid after each call. If the file cannot grow any further, this prints an error line and
    // ignores all later samples.
    void write(std::span<const int16_t> samples);

private:
    static constexpr uint32_t header_bytes = 44, pair_bytes = 4;
    static constexpr uint32_t longest = (0xFFFFFFFF - header_bytes) / pair_bytes * pair_bytes;

    bool write_header();

    std::string path_;
    uint32_t rate_;
    uint32_t most_bytes_;  // how many bytes of samples the file may hold
    uint32_t bytes_ = 0;
    CPointer<std::FILE, std::fclose> file_;  // null after an error, or if the file is full
};

// Opens the file that the environment variable IVRA_WAV names. Null if the variable is not set.
std::unique_ptr<WavFile> sound_capture(uint32_t rate);

}  // namespace ivra
