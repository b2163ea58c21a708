/*
 * Turns a PipelineKey and its program into a Vulkan pipeline and keeps it in pipelines_ for later
 * draws. pipeline() looks the key up and calls make_pipeline only the first time. Viewport,
 * scissor, culling, front face and depth state are left dynamic, so they have no part in the key.
 * Players' filters take a different path in two places: their vertex inputs are mapped by
 * location, and a refusal by the driver is reported through filter_failed_ instead of going to
 * Context::check.
 */
#include <algorithm>
#include <vector>

#include "base/fingerprint.h"
#include "host/vk/vk_drawing.h"

namespace ivra {

namespace {

VkBlendFactor factor(Factor factor) {
    switch (factor) {
        case Factor::Zero: return VK_BLEND_FACTOR_ZERO;
        case Factor::One: return VK_BLEND_FACTOR_ONE;
        case Factor::SourceColour: return VK_BLEND_FACTOR_SRC_COLOR;
        case Factor::OneMinusSourceColour: return VK_BLEND_FACTOR_ONE_MINUS_SRC_COLOR;
        case Factor::SourceAlpha: return VK_BLEND_FACTOR_SRC_ALPHA;
        case Factor::OneMinusSourceAlpha: return VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA;
        case Factor::TargetColour: return VK_BLEND_FACTOR_DST_COLOR;
        case Factor::OneMinusTargetColour: return VK_BLEND_FACTOR_ONE_MINUS_DST_COLOR;
        case Factor::TargetAlpha: return VK_BLEND_FACTOR_DST_ALPHA;
        case Factor::OneMinusTargetAlpha: return VK_BLEND_FACTOR_ONE_MINUS_DST_ALPHA;
    }
    return VK_BLEND_FACTOR_ZERO;
}

VkFormat corner_format(VertexFormat format) {
    switch (format) {
        case VertexFormat::Float2: return VK_FORMAT_R32G32_SFLOAT;
        case VertexFormat::Float3: return VK_FORMAT_R32G32B32_SFLOAT;
        case VertexFormat::Float4: return VK_FORMAT_R32G32B32A32_SFLOAT;
        case VertexFormat::UInt2: return VK_FORMAT_R32G32_UINT;
        case VertexFormat::Byte4Normalized: return VK_FORMAT_R8G8B8A8_UNORM;
    }
    return VK_FORMAT_UNDEFINED;
}

constexpr VkColorComponentFlags colours =
    VK_COLOR_COMPONENT_R_BIT | VK_COLOR_COMPONENT_G_BIT | VK_COLOR_COMPONENT_B_BIT;

VkPipelineColorBlendAttachmentState first_target(const Blending& blending, bool write_colour,
                                                 bool write_alpha) {
    // Blending is turned on only if it differs from the default Blending. The mask is built from
    // two parts: write_alpha without write_colour leaves just the alpha bit.
    return {.blendEnable = blending != Blending{},
            .srcColorBlendFactor = factor(blending.source),
            .dstColorBlendFactor = factor(blending.target),
            .srcAlphaBlendFactor = factor(blending.source_alpha),
            .dstAlphaBlendFactor = factor(blending.target_alpha),
            .colorWriteMask = (write_colour ? colours : 0u) |
                              (write_alpha ? VkColorComponentFlags{VK_COLOR_COMPONENT_A_BIT} : 0u)};
}

}  // namespace

// Covers the fields that set_pipeline fills in the key. A field that equality compares but the
// hash leaves out would only cause more collisions, but one hashed and not compared would break
// the lookup.
size_t VkDrawing::PipelineKey::Hash::operator()(const PipelineKey& key) const {
    return Fingerprint(key.program, key.vertices, key.blending, key.strip, key.write_colour, key.write_alpha,
                       key.targets)
        .value();
}

// Null if the driver refuses a player's filter.
VkPipeline VkDrawing::pipeline(const PipelineKey& key, const Program& program) {
    // A null pipeline is stored and found like any other, so a filter the driver has refused is
    // not compiled again at each draw.
    const auto found = pipelines_.find(key);
    if (found != pipelines_.end()) return found->second.get();
    return pipelines_.emplace(key, make_pipeline(key, program)).first->second.get();
}

vk::Owner<VkPipeline> VkDrawing::make_pipeline(const PipelineKey& key, const Program& program) {
    // The order must match that of program.stages: vertex, fragment, geometry. A stage without a
    // module is left out below.
    constexpr VkShaderStageFlagBits stage_bits[] = {VK_SHADER_STAGE_VERTEX_BIT, VK_SHADER_STAGE_FRAGMENT_BIT,
                                                    VK_SHADER_STAGE_GEOMETRY_BIT};
    std::vector<VkPipelineShaderStageCreateInfo> stages;
    for (size_t i = 0; i < program.stages.size(); ++i)
        if (program.stages[i])
            stages.push_back({.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
                              .stage = stage_bits[i],
                              .module = program.stages[i].get(),
                              .pName = "main"});

    std::vector<VkVertexInputAttributeDescription> attributes;
    const FilterProgram* const filter = program.filter.get();
    if (key.vertices)
        for (const VertexAttribute& attribute : key.vertices->attributes) {
            // A filter's compiler chooses its own locations. Attribute 0 goes to where the filter
            // has VertexCoord and attribute 1 to where it has TexCoord, as make_filter_program
            // recorded them. If the filter lacks that input, the location is empty and the
            // attribute is dropped. Other programs use the attribute's location as it is.
            const std::optional<uint32_t> location =
                filter ? filter->corners.at(attribute.location) : std::optional<uint32_t>(attribute.location);
            if (location)
                attributes.push_back({*location, 0, corner_format(attribute.format), attribute.offset});
        }
    // Vulkan needs a source for each input the vertex shader reads. These inputs have none among
    // the corners, so they read from buffer 1, whose stride of 0 gives every vertex the same four
    // floats.
    if (filter)
        for (const uint32_t location : filter->other_inputs)
            attributes.push_back({location, 1, VK_FORMAT_R32G32B32A32_SFLOAT, 0});
    const VkVertexInputBindingDescription buffers[] = {
        {0, key.vertices ? key.vertices->stride : 0, VK_VERTEX_INPUT_RATE_VERTEX},
        {1, 0, VK_VERTEX_INPUT_RATE_VERTEX}};
    // Buffer 1 is declared only for filters, so a filter's draws need it bound. A program without
    // vertices declares no buffer and must work out its corners itself.
    const VkPipelineVertexInputStateCreateInfo vertices = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
        .vertexBindingDescriptionCount = filter         ? 2u
                                         : key.vertices ? 1u
                                                        : 0u,
        .pVertexBindingDescriptions = buffers,
        .vertexAttributeDescriptionCount = static_cast<uint32_t>(attributes.size()),
        .pVertexAttributeDescriptions = attributes.data()};
    const VkPipelineInputAssemblyStateCreateInfo shape = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
        .topology = key.strip ? VK_PRIMITIVE_TOPOLOGY_TRIANGLE_STRIP : VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST};
    // Only the counts are given; the viewport and scissor themselves are dynamic.
    constexpr VkPipelineViewportStateCreateInfo viewport = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO,
        .viewportCount = 1,
        .scissorCount = 1};
    // The zeros left here mean filled triangles. The line width must be 1 even though no lines are
    // drawn, because other widths need an optional feature.
    constexpr VkPipelineRasterizationStateCreateInfo rasterization = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO, .lineWidth = 1};
    constexpr VkPipelineMultisampleStateCreateInfo samples = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
        .rasterizationSamples = VK_SAMPLE_COUNT_1_BIT};
    // The depth test, depth writing and comparison are dynamic, so the zeros only turn off stencil
    // and depth bounds.
    constexpr VkPipelineDepthStencilStateCreateInfo depth = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO};

    // Turns off writing to pictures for which the shader has no output.
    VkPipelineColorBlendAttachmentState targets[] = {
        first_target(key.blending, key.write_colour, key.write_alpha), first_target({}, true, true)};
    // An empty state has a write mask of 0 and no blending. If slots.targets is 1, bit 0 keeps the
    // first target as it is, while 1 >> 1 & 1 is 0 and empties the second. The second target is
    // never blended.
    for (uint32_t i = 0; i < std::size(targets); ++i)
        if (!(program.slots.targets >> i & 1)) targets[i] = {};
    // The highest colour place in use decides the count, as in begin_drawing. The two must agree,
    // or the pipeline would not fit the pass.
    const uint32_t target_count = key.targets[1] ? 2 : key.targets[0] ? 1 : 0;
    const VkPipelineColorBlendStateCreateInfo blending = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO,
        .attachmentCount = target_count,
        .pAttachments = targets};
    // Each state listed must be sent before a draw: the first two by set_viewport and set_scissor,
    // the rest by set_pipeline. A state added here needs a command there as well.
    constexpr VkDynamicState told_while_drawing[] = {
        VK_DYNAMIC_STATE_VIEWPORT,          VK_DYNAMIC_STATE_SCISSOR,
        VK_DYNAMIC_STATE_CULL_MODE,         VK_DYNAMIC_STATE_FRONT_FACE,
        VK_DYNAMIC_STATE_DEPTH_TEST_ENABLE, VK_DYNAMIC_STATE_DEPTH_WRITE_ENABLE,
        VK_DYNAMIC_STATE_DEPTH_COMPARE_OP};
    const VkPipelineDynamicStateCreateInfo dynamic = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO,
        .dynamicStateCount = std::size(told_while_drawing),
        .pDynamicStates = told_while_drawing};
    // Takes the place of a render pass object. The formats come from the key, so the same program
    // drawn to pictures of other formats gets another pipeline.
    const VkPipelineRenderingCreateInfo rendering = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO,
        .colorAttachmentCount = target_count,
        .pColorAttachmentFormats = key.targets.data(),
        .depthAttachmentFormat = key.targets[2]};
    // All pipelines share layout_, whatever their program.
    const VkGraphicsPipelineCreateInfo info = {.sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
                                               .pNext = &rendering,
                                               .stageCount = static_cast<uint32_t>(stages.size()),
                                               .pStages = stages.data(),
                                               .pVertexInputState = &vertices,
                                               .pInputAssemblyState = &shape,
                                               .pViewportState = &viewport,
                                               .pRasterizationState = &rasterization,
                                               .pMultisampleState = &samples,
                                               .pDepthStencilState = &depth,
                                               .pColorBlendState = &blending,
                                               .pDynamicState = &dynamic,
                                               .layout = layout_.get()};
    VkPipeline made{};
    const VkResult result =
        vk_.vkCreateGraphicsPipelines(context_.device, pipeline_cache_.get(), 1, &info, nullptr, &made);
    if (result == VK_SUCCESS) return {context_.device, made, vk_.vkDestroyPipeline};
    // A failure goes to the check unless it comes from a filter, since a player's shader may be
    // one the driver cannot compile. A lost device is checked even then, because it is not the
    // filter's doing.
    if (!filter || result == VK_ERROR_DEVICE_LOST) vk::Context::check(result, "a pipeline");
    filter_failed_ = true;
    return {};
}

}  // namespace ivra
