#include "host/gl/program_store.h"

#include <array>
#include <optional>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/files.h"
#include "base/folders.h"

namespace ivra {

namespace {

constexpr std::string_view magic = "ivra program 1\n";
constexpr size_t header_size = magic.size() + 5 * sizeof(uint32_t);

struct Binary {
    GLenum format = 0;
    std::span<const uint8_t> bytes;
};

// What stands in a file before the binary, but for the numbers.
using Texts = std::array<std::string_view, 3>;

// The binary in a file, if it was made of these texts.
std::optional<Binary> find_binary(std::span<const uint8_t> file, const Texts& texts) {
    if (file.size() < header_size) return {};
    const std::string_view all(reinterpret_cast<const char*>(file.data()), file.size());
    if (!all.starts_with(magic)) return {};
    const auto number = [&](size_t index) { return load_le<uint32_t>(&file[magic.size() + 4 * index]); };
    size_t at = header_size;
    for (size_t i = 0; i < texts.size(); ++i) {
        if (number(1 + i) != texts[i].size() || all.substr(at, texts[i].size()) != texts[i]) return {};
        at += texts[i].size();
    }
    const std::span<const uint8_t> binary = file.subspan(at);
    if (binary.empty() || binary.size() != number(4)) return {};
    return Binary{number(0), binary};
}

// None when the driver no longer takes it.
std::optional<GlProgram> load_binary(const Binary& binary) {
    GlProgram program(glCreateProgram());
    glProgramBinary(program.name(), binary.format, binary.bytes.data(),
                    static_cast<GLsizei>(binary.bytes.size()));
    GLint linked = 0;
    glGetProgramiv(program.name(), GL_LINK_STATUS, &linked);
    if (linked) return program;
    glGetError();
    return {};
}

void save_binary(const std::string& path, const GlProgram& program, const Texts& texts) {
    GLint length = 0;
    glGetProgramiv(program.name(), GL_PROGRAM_BINARY_LENGTH, &length);
    if (length <= 0) return;
    std::vector<uint8_t> binary(static_cast<size_t>(length));
    GLenum format = 0;
    glGetProgramBinary(program.name(), length, &length, &format, binary.data());
    if (length <= 0) return;
    binary.resize(static_cast<size_t>(length));

    std::vector<uint8_t> file(magic.begin(), magic.end());
    const auto add_number = [&](size_t value) {
        file.resize(file.size() + 4);
        store_le<uint32_t>(&file[file.size() - 4], static_cast<uint32_t>(value));
    };
    add_number(format);
    for (const std::string_view text : texts) add_number(text.size());
    add_number(binary.size());
    for (const std::string_view text : texts) file.insert(file.end(), text.begin(), text.end());
    file.insert(file.end(), binary.begin(), binary.end());
    write_file_replacing(path, file);
}

}  // namespace

void GlProgramStore::set_folder(const std::string& folder) {
    folder_.clear();
    GLint formats = 0;
    glGetIntegerv(GL_NUM_PROGRAM_BINARY_FORMATS, &formats);
    if (folder.empty() || formats <= 0) return;
    folder_ = folder;
    identity_.clear();
    for (const GLenum part : {GL_VENDOR, GL_RENDERER, GL_VERSION, GL_SHADING_LANGUAGE_VERSION}) {
        if (const GLubyte* text = glGetString(part)) identity_ += reinterpret_cast<const char*>(text);
        identity_ += '\n';
    }
}

GlProgram GlProgramStore::program(const std::string& name, const GlProgramText& text) {
    if (folder_.empty()) {
        ++compiled_;
        return gl_link_program(text, false);
    }
    const std::string path = path_join(folder_, name + ".bin");
    const std::string joined = text.vertex + text.geometry;
    const Texts texts = {identity_, joined, text.fragment};
    if (const auto file = read_file(path)) {
        const auto binary = find_binary(*file, texts);
        if (auto program = binary ? load_binary(*binary) : std::nullopt) {
            ++read_back_;
            return std::move(*program);
        }
    }
    ++compiled_;
    GlProgram program = gl_link_program(text, true);
    save_binary(path, program, texts);
    return program;
}

}  // namespace ivra
