/*
 * Stores a compiled program together with the texts it was made from, and returns it only if these
 * texts match byte for byte. Reader and writer must agree on the five numbers: 0 is the format, 1
 * to 3 are the lengths of the texts, and 4 is the length of the binary.
 */
#include "host/render/program_file.h"

#include "base/bytes.h"
#include "base/files.h"

namespace ivra {

namespace {

constexpr std::string_view magic = "ivra program 1\n";
constexpr size_t header_size = magic.size() + 5 * sizeof(uint32_t);

}  // namespace

std::optional<ProgramBinary> read_program_file(const std::string& path, const ProgramTexts& texts) {
    std::optional<std::vector<uint8_t>> file = read_file(path);
    if (!file || file->size() < header_size) return {};
    const std::string_view all(reinterpret_cast<const char*>(file->data()), file->size());
    if (!all.starts_with(magic)) return {};
    const auto number = [&](size_t index) {
        return load_le<uint32_t>(&(*file)[magic.size() + sizeof(uint32_t) * index]);
    };
    size_t at = header_size;
    for (size_t i = 0; i < texts.size(); ++i) {
        // A text that matches lies wholly inside the file, so `at` never passes the file's end,
        // and substr cannot throw.
        if (number(1 + i) != texts[i].size() || all.substr(at, texts[i].size()) != texts[i]) return {};
        at += texts[i].size();
    }
    // Rejects an empty binary, and a file that was cut short or has extra bytes at its end.
    if (at == file->size() || file->size() - at != number(4)) return {};
    return ProgramBinary{number(0), {file->begin() + static_cast<ptrdiff_t>(at), file->end()}};
}

void write_program_file(const std::string& path, const ProgramTexts& texts, uint32_t format,
                        std::span<const uint8_t> binary) {
    std::vector<uint8_t> file(magic.begin(), magic.end());
    const auto add_number = [&](size_t value) {
        file.resize(file.size() + sizeof(uint32_t));
        store_le<uint32_t>(&file[file.size() - sizeof(uint32_t)], static_cast<uint32_t>(value));
    };
    add_number(format);
    for (const std::string_view text : texts) add_number(text.size());
    add_number(binary.size());
    for (const std::string_view text : texts) file.insert(file.end(), text.begin(), text.end());
    file.insert(file.end(), binary.begin(), binary.end());
    write_file_replacing(path, file);
}

}  // namespace ivra
