/*
 * Makes, fills and deletes buffers on the card, builds vertex arrays on top of them, and fetches
 * single numbers back from the card. Most calls first select a buffer with state_.edit_buffer()
 * and then work on it through GL_COPY_WRITE_BUFFER. A readback takes two steps: request_readback()
 * queues a copy and a fence, and readback_result() waits for that fence and reads the number.
 * Deleting a buffer also removes the vertex arrays that were built from it, so the caches never
 * point to a dead buffer.
 */
#include <bit>

#include "host/gl/gl_drawing.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

namespace {

// Works on the buffer that state_.edit_buffer() selected last. With null `contents`, the new
// memory is undefined until something writes it.
void allocate(size_t bytes, const void* contents, GLenum use) {
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(bytes), contents, use);
}

// The format arguments for glVertexAttribPointer(). With `normalized`, the bytes 0 to 255 reach
// the shader as 0.0 to 1.0, so 51 becomes 0.2.
struct AttributeShape {
    GLint numbers;
    GLenum type;
    GLboolean normalized;
};

AttributeShape shape_of(VertexFormat format) {
    switch (format) {
        case VertexFormat::Float2: return {2, GL_FLOAT, GL_FALSE};
        case VertexFormat::Float3: return {3, GL_FLOAT, GL_FALSE};
        case VertexFormat::Float4: return {4, GL_FLOAT, GL_FALSE};
        case VertexFormat::UInt2: return {2, GL_UNSIGNED_INT, GL_FALSE};
        case VertexFormat::Byte4Normalized: return {4, GL_UNSIGNED_BYTE, GL_TRUE};
    }
    return {};
}

}  // namespace

// A vertex array remembers its buffers and attributes, so each combination is set up only once. A
// known one is returned without being bound here.
GLuint GlDrawing::vertex_array(const Vertices& vertices) {
    const auto [entry, is_new] = vertex_arrays_.try_emplace(vertices);
    const GLuint name = entry->second.name();
    if (!is_new) return name;
    state_.bind_vertices(name);
    // The index buffer's binding is stored in the bound vertex array, so this must come after
    // bind_vertices().
    if (vertices.indices) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, vertices.indices);
    if (!vertices.layout) return name;
    // Each attribute call below records the buffer that is bound here. The binding itself is not
    // part of the vertex array.
    glBindBuffer(GL_ARRAY_BUFFER, vertices.vertices);
    for (const VertexAttribute& attribute : vertices.layout->attributes) {
        const AttributeShape shape = shape_of(attribute.format);
        glEnableVertexAttribArray(attribute.location);
        const auto stride = static_cast<GLsizei>(vertices.layout->stride);
        // While a buffer is bound, OpenGL takes this pointer as a distance in bytes from the
        // buffer's start.
        const auto* const offset = reinterpret_cast<const void*>(uintptr_t{attribute.offset});
        // Integers need the call with the I. The other call would convert them to floats, and an
        // integer input in the shader would get undefined values.
        if (shape.type == GL_UNSIGNED_INT)
            glVertexAttribIPointer(attribute.location, shape.numbers, shape.type, stride, offset);
        else
            glVertexAttribPointer(attribute.location, shape.numbers, shape.type, shape.normalized, stride,
                                  offset);
    }
    return name;
}

HostBuffer GlDrawing::make_buffer(BufferUse use, size_t bytes) {
    between_passes("making a buffer");
    Buffer made = {{}, use, bytes};
    const GLuint name = made.object.name();
    state_.edit_buffer(name);
    allocate(bytes, nullptr, use == BufferUse::Storage ? GL_DYNAMIC_COPY : GL_STREAM_DRAW);
    buffers_.emplace(name, std::move(made));
    gl_check_error("making a buffer");
    return static_cast<HostBuffer>(name);
}

void GlDrawing::write_buffer(HostBuffer handle, std::span<const uint8_t> bytes) {
    between_passes("writing a buffer");
    Buffer& buffer = buffers_.at(static_cast<GLuint>(handle));
    state_.edit_buffer(buffer.object.name());
    // Shaders can read the length of a storage buffer, so its size must be exact.
    if (buffer.use == BufferUse::Storage) {
        buffer.bytes = bytes.size();
        allocate(bytes.size(), bytes.data(), GL_DYNAMIC_COPY);
        return;
    }
    // All other buffers keep their size or grow. As long as the size stays the same, the driver can reuse the
    // old memory.
    if (bytes.size() > buffer.bytes) buffer.bytes = std::bit_ceil(bytes.size());
    // Fresh memory lets earlier draws keep reading the old contents, so the write need not wait
    // for them. For example, 5000 bytes make a buffer of 4096 grow to 8192, and a later write of
    // 6000 keeps 8192.
    allocate(buffer.bytes, nullptr, GL_STREAM_DRAW);
    glBufferSubData(GL_COPY_WRITE_BUFFER, 0, static_cast<GLsizeiptr>(bytes.size()), bytes.data());
}

void GlDrawing::forget_buffer(HostBuffer handle) {
    between_passes("deleting a buffer");
    const auto name = static_cast<GLuint>(handle);
    if (!name) return;
    // OpenGL may give the number of a deleted buffer to a new one. An old entry would then match
    // the new buffer by mistake.
    std::erase_if(vertex_arrays_, [&](const auto& entry) {
        const bool has_it = entry.first.vertices == name || entry.first.indices == name;
        if (has_it) state_.forget(GlKind::VertexArray, entry.second.name());
        return has_it;
    });
    // The vertex array of the last draw may be among those just erased, so the shortcut to it is
    // dropped in any case.
    last_vertices_ = {};
    last_vertex_array_ = 0;
    if (vertices_ == name) vertices_ = 0;
    if (indices_ == name) indices_ = 0;
    state_.forget(GlKind::Buffer, name);
    buffers_.erase(name);
}

void GlDrawing::storage_barrier() {
    between_passes("finishing what shaders store");
    // Without fragment lists there are no storage buffers or images, so shaders have stored
    // nothing to wait for.
    if (card_.fragment_lists) glMemoryBarrier(GL_ALL_BARRIER_BITS);
}

uint32_t GlDrawing::request_readback(HostBuffer buffer, size_t offset) {
    between_passes("fetching a number");
    uint32_t id = 0;
    if (free_readbacks_.empty()) {
        // The id is an index and not a pointer, because emplace_back() may move the elements.
        id = static_cast<uint32_t>(readbacks_.size());
        Readback& readback = readbacks_.emplace_back();
        state_.edit_buffer(readback.copy.name());
        if (card_.mapped_reading) {
            // The memory stays mapped while the card writes to it. Because it is coherent, the
            // fence alone tells when the number can be read.
            constexpr GLbitfield mapping = GL_MAP_READ_BIT | GL_MAP_PERSISTENT_BIT | GL_MAP_COHERENT_BIT;
            glBufferStorage(GL_COPY_WRITE_BUFFER, sizeof(uint32_t), nullptr, mapping);
            readback.mapped = static_cast<const uint32_t*>(
                glMapBufferRange(GL_COPY_WRITE_BUFFER, 0, sizeof(uint32_t), mapping));
        } else {
            allocate(sizeof(uint32_t), nullptr, GL_STREAM_READ);
        }
    } else {
        id = free_readbacks_.back();
        free_readbacks_.pop_back();
    }
    Readback& readback = readbacks_[id];
    state_.edit_buffer(readback.copy.name());
    glBindBuffer(GL_COPY_READ_BUFFER, static_cast<GLuint>(buffer));
    glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(offset), 0,
                        sizeof(uint32_t));
    // Passed once the card has finished the copy above.
    readback.done = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    return id;
}

// Takes each request once: afterwards the fence is gone and the id may be given out again.
uint32_t GlDrawing::readback_result(uint32_t id) {
    constexpr GLuint64 second = 1'000'000'000;
    Readback& readback = readbacks_.at(id);
    GLenum waited = GL_TIMEOUT_EXPIRED;
    // A timeout only starts another wait. The flush bit sends the fence to the card; without it,
    // the wait might never end.
    while (waited == GL_TIMEOUT_EXPIRED)
        waited = glClientWaitSync(readback.done, GL_SYNC_FLUSH_COMMANDS_BIT, second);
    if (waited == GL_WAIT_FAILED) renderer_fatal("waiting for the count of the translucent fragments");
    glDeleteSync(readback.done);
    readback.done = nullptr;
    free_readbacks_.push_back(id);
    if (readback.mapped) return *readback.mapped;
    uint32_t value = 0;
    state_.edit_buffer(readback.copy.name());
    glGetBufferSubData(GL_COPY_WRITE_BUFFER, 0, sizeof value, &value);
    return value;
}

}  // namespace ivra
