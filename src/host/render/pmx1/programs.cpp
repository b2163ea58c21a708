/*
 * Reduces a batch to a key of nine bits and turns batches into pipelines. prepare() has its caller
 * draw one batch for each known key, and pipeline() builds a program when it is first wanted. Both
 * mark keys in seen_, so that pipeline() adds just those keys to the list that are new.
 */
#include "host/render/pmx1/programs.h"

#include <cstddef>

#include "base/bytes.h"

namespace ivra::pmx1 {

namespace {

// The offsets follow the fields of Vertex, but the formats must be kept in step with the fields'
// types by hand.
constexpr VertexAttribute attributes[] = {{0, VertexFormat::Float3, offsetof(Vertex, x)},
                                          {1, VertexFormat::Float2, offsetof(Vertex, u)},
                                          {2, VertexFormat::Byte4Normalized, offsetof(Vertex, colour)},
                                          {3, VertexFormat::Byte4Normalized, offsetof(Vertex, offset)}};
constexpr VertexLayout layout = {sizeof(Vertex), attributes};

// The key shifted right by 7 leaves just these two bits, which index programs_ and the program
// names.
constexpr uint64_t native_2d = 1 << 7, sorted = 1 << 8;

// Indexed by the chip's codes.
constexpr DepthTest depth_tests[] = {DepthTest::Never,          DepthTest::Less,    DepthTest::Equal,
                                     DepthTest::LessOrEqual,    DepthTest::Greater, DepthTest::NotEqual,
                                     DepthTest::GreaterOrEqual, DepthTest::Always};
// Differs from the targets below only at codes 2 and 3, where each side reads the other's colour.
constexpr Factor sources[] = {Factor::Zero,         Factor::One,
                              Factor::TargetColour, Factor::OneMinusTargetColour,
                              Factor::SourceAlpha,  Factor::OneMinusSourceAlpha,
                              Factor::TargetAlpha,  Factor::OneMinusTargetAlpha};
constexpr Factor targets[] = {Factor::Zero,         Factor::One,
                              Factor::SourceColour, Factor::OneMinusSourceColour,
                              Factor::SourceAlpha,  Factor::OneMinusSourceAlpha,
                              Factor::TargetAlpha,  Factor::OneMinusTargetAlpha};

}  // namespace

uint64_t program_key(const Batch& batch) {
    uint64_t key = (batch.is_native_2d ? native_2d : 0) | (batch.is_sorted ? sorted : 0);
    // Factors that have no effect on the pipeline stay out of the key, so that such batches share
    // one. Source code 4 and target code 5 give 1 + 8 + 80 = 89. Sorted batches get their factors
    // through sorted_mode() instead.
    if (batch.is_blended && !batch.is_sorted)
        key |= 1 | static_cast<uint64_t>(batch.source) << 1 | static_cast<uint64_t>(batch.target) << 4;
    return key;
}

Batch batch_with_key(uint64_t key) {
    return {.is_blended = bit(key, 0),
            .source = static_cast<BlendFactor>(bits(key, 1, 3)),
            .target = static_cast<BlendFactor>(bits(key, 4, 3)),
            .is_native_2d = (key & native_2d) != 0,
            .is_sorted = (key & sorted) != 0};
}

// Accepts a key only if it survives the way to a batch and back. Key 2 has a source factor without
// the blended bit, so it comes back as 0 and is refused.
bool is_program_key(uint64_t key) {
    return key >> key_bits == 0 && program_key(batch_with_key(key)) == key;
}

Programs::Programs(Drawing& drawing)
    : drawing_(drawing), listed_(drawing, "pmx", [this](uint64_t key) { return can_have(key); }) {}

// Without fragment lists, sorted keys are left out, and the scene renderer draws sorted batches as
// unsorted ones.
bool Programs::can_have(uint64_t key) const {
    return is_program_key(key) && ((key & sorted) == 0 || drawing_.has_fragment_lists());
}

void Programs::prepare(const ProgramLists& lists, const BoardPicture::Progress& progress,
                       const std::function<void(const Batch& batch)>& draw) {
    // These keys, 0, 128, 256 and 384, lead to the four entries of programs_, so even empty lists
    // cover each program that the card can have.
    std::vector<uint64_t> always = {0, native_2d, sorted, native_2d | sorted};
    std::erase_if(always, [this](uint64_t key) { return !can_have(key); });
    listed_.prepare(always, {lists.shipped, lists.user}, progress, [&](uint64_t key) {
        // Marked before drawing, because drawing calls pipeline(), which would otherwise add the
        // key to the list.
        seen_.set(key);
        draw(batch_with_key(key));
    });
    if (!lists.user.empty()) listed_.open_program_list(lists.user);
}

Pipeline Programs::pipeline(const Batch& batch) {
    const uint64_t key = program_key(batch);
    if (!seen_.test(key)) {
        seen_.set(key);
        listed_.add(key);
    }
    // Keys that differ only in blending share a program, since blending is part of the pipeline
    // and not of the shader text.
    Owned<HostProgram>& program = programs_[key >> 7];
    if (program == HostProgram::None) {
        static constexpr const char* names[] = {"pmx1", "pmx1_native", "pmx1_sorted", "pmx1_native_sorted"};
        const ProgramText text = {.name = names[key >> 7],
                                  .defines = std::string(batch.is_sorted ? "#define SORTED 1\n" : "") +
                                             (batch.is_native_2d ? "#define NATIVE_2D 1\n" : ""),
                                  .vertex = "pmx1.vert",
                                  .fragment = "pmx1.frag",
                                  .geometry = batch.is_native_2d ? "pmx1.geom" : ""};
        program = {drawing_, drawing_.make_program(text)};
    }
    // Sorted fragments are gathered and blended later, so nothing may reach the picture or the
    // depths here. Their depth test and blending travel in the batch's uniform block.
    if (batch.is_sorted)
        return {.program = program, .vertices = &layout, .write_colour = false, .write_alpha = false};
    Pipeline pipeline = {.program = program,
                         .vertices = &layout,
                         .depth_test = depth_tests[static_cast<size_t>(batch.depth_compare)],
                         .depth_write = batch.depth_write,
                         .write_alpha = false};
    if (batch.is_blended)
        pipeline.blending = {.source = sources[static_cast<size_t>(batch.source)],
                             .target = targets[static_cast<size_t>(batch.target)]};
    return pipeline;
}

}  // namespace ivra::pmx1
