/*
 * Builds programs, and uses a binary from the cache folder where one fits. set_folder() decides
 * whether the cache is on and records the driver's identity. program() then tries the file first;
 * if there is none or the driver refuses it, the program is compiled and its binary is written for
 * the next time.
 */
#include "host/gl/program_store.h"

#include <optional>
#include <vector>

#include "base/folders.h"
#include "host/render/program_file.h"

namespace ivra {

namespace {

// Empty if the driver no longer accepts the binary.
std::optional<GlProgram> load_binary(const ProgramBinary& binary) {
    GlProgram program(glCreateProgram());
    glProgramBinary(program.name(), binary.format, binary.bytes.data(),
                    static_cast<GLsizei>(binary.bytes.size()));
    GLint linked = 0;
    glGetProgramiv(program.name(), GL_LINK_STATUS, &linked);
    if (linked) return program;
    // A refused binary can leave an OpenGL error behind. Taking it here keeps a later
    // gl_check_error() from blaming another step.
    glGetError();
    return {};
}

// Writes nothing if the driver offers no binary. The program must have been linked with
// `retrievable` set.
void save_binary(const std::string& path, const GlProgram& program, const ProgramTexts& texts) {
    GLint length = 0;
    glGetProgramiv(program.name(), GL_PROGRAM_BINARY_LENGTH, &length);
    if (length <= 0) return;
    std::vector<uint8_t> binary(static_cast<size_t>(length));
    GLenum format = 0;
    // `length` goes in as the room in the buffer and comes back as the bytes written, which the
    // resize below relies on.
    glGetProgramBinary(program.name(), length, &length, &format, binary.data());
    if (length <= 0) return;
    binary.resize(static_cast<size_t>(length));
    write_program_file(path, texts, format, binary);
}

}  // namespace

void GlProgramStore::set_folder(const std::string& folder) {
    // Cleared first, so that the early return leaves the cache off. That also happens if the
    // driver supports no binary formats.
    folder_.clear();
    GLint formats = 0;
    glGetIntegerv(GL_NUM_PROGRAM_BINARY_FORMATS, &formats);
    if (folder.empty() || formats <= 0) return;
    folder_ = folder;
    identity_.clear();
    for (const GLenum part : {GL_VENDOR, GL_RENDERER, GL_VERSION, GL_SHADING_LANGUAGE_VERSION}) {
        if (const GLubyte* text = glGetString(part)) identity_ += reinterpret_cast<const char*>(text);
        // Added even when a string is missing, so that the four parts stay on lines of their own.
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
    const ProgramTexts texts = {identity_, joined, text.fragment};
    const std::optional<ProgramBinary> binary = read_program_file(path, texts);
    if (auto program = binary ? load_binary(*binary) : std::nullopt) {
        ++from_cache_;
        return std::move(*program);
    }
    ++compiled_;
    // Asks for a retrievable program, because save_binary() fetches its binary right afterwards.
    // Without a folder, the branch above does not ask for this.
    GlProgram program = gl_link_program(text, true);
    save_binary(path, program, texts);
    return program;
}

}  // namespace ivra
