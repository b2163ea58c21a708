/*
 * Records rendering passes into the current command buffer with Vulkan's dynamic rendering.
 * begin_pass and begin_window_pass both lead to begin_drawing, which fills pass_ with the
 * pictures' formats, the size and whether the target is the window. Until end_pass clears it,
 * pass_ also remembers the scissor and pipeline last sent, so that repeated state is not recorded
 * again. A draw goes through prepare_draw, which finds a pipeline for the pass's formats and then
 * binds the slots. Viewports, scissors, clears and draws therefore belong between a begin and
 * end_pass.
 */
#include <algorithm>

#include "host/render/renderer_fatal.h"
#include "host/vk/vk_drawing.h"

namespace ivra {

using vk::ImageUse;

namespace {

// Off needs an operation too, because set_pipeline sends one whenever the depth test changes. It
// has no effect then, since the test itself is disabled.
VkCompareOp comparison(DepthTest test) {
    switch (test) {
        case DepthTest::Never: return VK_COMPARE_OP_NEVER;
        case DepthTest::Less: return VK_COMPARE_OP_LESS;
        case DepthTest::Equal: return VK_COMPARE_OP_EQUAL;
        case DepthTest::LessOrEqual: return VK_COMPARE_OP_LESS_OR_EQUAL;
        case DepthTest::Greater: return VK_COMPARE_OP_GREATER;
        case DepthTest::NotEqual: return VK_COMPARE_OP_NOT_EQUAL;
        case DepthTest::GreaterOrEqual: return VK_COMPARE_OP_GREATER_OR_EQUAL;
        case DepthTest::Off:
        case DepthTest::Always: return VK_COMPARE_OP_ALWAYS;
    }
    return VK_COMPARE_OP_ALWAYS;
}

bool holds_numbers(VkFormat format) {
    return format == VK_FORMAT_R32_UINT || format == VK_FORMAT_R32G32_UINT;
}

VkClearValue clear_value(VkFormat format, const std::array<float, 4>& colour) {
    VkClearValue value{};
    // The clear value is a union that Vulkan reads according to the picture's format. A part of 5
    // for an R32_UINT picture must be stored as the integer 5; stored as a float, its bits would
    // be read as 1084227584. Parts of -1 or less must not get here, because converting them to
    // unsigned is undefined.
    if (holds_numbers(format))
        std::ranges::transform(colour, value.color.uint32,
                               [](float part) { return static_cast<uint32_t>(part); });
    else
        std::ranges::copy(colour, value.color.float32);
    return value;
}

// The size must not be negative, or the casts would wrap to huge numbers. Callers here pass areas
// from within_pass or whole_pass, which cannot be negative.
VkRect2D rectangle(const Area& area) {
    return {{area.x, area.y}, {static_cast<uint32_t>(area.width), static_cast<uint32_t>(area.height)}};
}

VkAttachmentLoadOp load_operation(LoadOp load_op) {
    switch (load_op) {
        case LoadOp::Load: return VK_ATTACHMENT_LOAD_OP_LOAD;
        case LoadOp::Clear: return VK_ATTACHMENT_LOAD_OP_CLEAR;
        case LoadOp::DontCare: break;
    }
    return VK_ATTACHMENT_LOAD_OP_DONT_CARE;
}

}  // namespace

void VkDrawing::between_passes(const char* step) const {
    if (pass_.open) renderer_fatal("%s within a pass", step);
}

// --- Begin and end

void VkDrawing::begin_pass(const Pass& pass) {
    between_passes("beginning a pass");
    // The places are fixed: 0 and 1 are colour, 2 is depth. An absent picture leaves its place
    // empty instead of moving the others up, because begin_drawing and pass_.formats count by
    // place.
    std::array<Attachment, 3> attachments;
    const auto target = [this](const Target& given) {
        if (given.picture == HostTexture::None) return Attachment{};
        vk::Image& picture = image(given.picture);
        return Attachment{&picture, given.load_op, clear_value(picture.desc.format, given.clear)};
    };
    attachments[0] = target(pass.colour);
    attachments[1] = target(pass.second_colour);
    if (pass.depth.picture != HostTexture::None)
        attachments[2] = {&image(pass.depth.picture),
                          pass.depth.load_op,
                          {.depthStencil = {.depth = pass.depth.clear}},
                          pass.depth.keep};
    begin_drawing(attachments, false);
    // This must follow begin_drawing, which replaces the whole of pass_.
    pass_.pictures = {pass.colour.picture, pass.second_colour.picture, pass.depth.picture};
}

void VkDrawing::begin_window_pass(uint32_t width, uint32_t height, LoadOp load_op) {
    between_passes("beginning a pass");
    constexpr VkClearValue black = {.color = {.float32 = {0, 0, 0, 1}}};
    vk::Image& picture = window_.picture(width, height);
    // A picture that has not been used yet has no contents to load, so a wish to load it becomes a
    // clear to black. Clear and DontCare pass through unchanged.
    const bool is_new = picture.use == ImageUse::None;
    begin_drawing({Attachment{&picture, is_new && load_op == LoadOp::Load ? LoadOp::Clear : load_op, black}},
                  true);
}

void VkDrawing::begin_drawing(const std::array<Attachment, 3>& attachments, bool window) {
    // Forgets all that was remembered of an earlier pass. The first draw then finds no last
    // pipeline and sends every dynamic state again.
    pass_ = {.open = true, .window = window};
    std::array<VkRenderingAttachmentInfo, 3> infos{};
    std::array<vk::Commands::Use, 3> uses;
    size_t used = 0;
    for (size_t i = 0; i < attachments.size(); ++i) {
        const Attachment& attachment = attachments[i];
        // Set even for an empty place, because a pass with only a second colour picture still
        // hands Vulkan the first entry. Its null view means that output 0 is discarded.
        infos[i].sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO;
        if (!attachment.image) continue;
        const vk::Image& target = *attachment.image;
        const bool is_depth = target.is_depth();
        // The last value is true if the pass does not load the old contents, so they need not
        // survive the change of use.
        uses[used++] = {attachment.image, is_depth ? ImageUse::DepthTarget : ImageUse::ColourTarget,
                        attachment.load_op != LoadOp::Load};
        infos[i].imageView = target.view.get();
        infos[i].imageLayout = is_depth ? VK_IMAGE_LAYOUT_DEPTH_STENCIL_ATTACHMENT_OPTIMAL
                                        : VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL;
        infos[i].loadOp = load_operation(attachment.load_op);
        infos[i].storeOp = attachment.keep ? VK_ATTACHMENT_STORE_OP_STORE : VK_ATTACHMENT_STORE_OP_DONT_CARE;
        infos[i].clearValue = attachment.clear;
        pass_.formats[i] = target.desc.format;
        // The last picture present sets the size of the pass. The others must be at least as
        // large, since Vulkan wants the render area to fit within each of them.
        pass_.width = target.desc.width;
        pass_.height = target.desc.height;
    }
    // The pictures must be in the layouts named above before rendering begins, so this cannot move
    // below vkCmdBeginRendering.
    commands_.use(std::span(uses).first(used));
    // An unused place has the format 0, VK_FORMAT_UNDEFINED, which serves as the test for presence
    // here. The second colour picture makes the count 2 even if the first is absent.
    const VkRenderingInfo info = {.sType = VK_STRUCTURE_TYPE_RENDERING_INFO,
                                  .renderArea = {{}, {pass_.width, pass_.height}},
                                  .layerCount = 1,
                                  .colorAttachmentCount = pass_.formats[1]   ? 2u
                                                          : pass_.formats[0] ? 1u
                                                                             : 0u,
                                  .pColorAttachments = infos.data(),
                                  .pDepthAttachment = pass_.formats[2] ? &infos[2] : nullptr};
    vk_.vkCmdBeginRendering(commands_.buffer(), &info);
    // Viewport and scissor are dynamic in every pipeline made here, so both need a value before
    // the first draw.
    set_viewport(whole_pass());
    set_scissor({});
    refresh_bound_buffers();
}

void VkDrawing::end_pass() {
    vk_.vkCmdEndRendering(commands_.buffer());
    pass_ = {};
}

// --- Areas. An area's `y` counts from the bottom in pictures, but from the top in the window.

Area VkDrawing::whole_pass() const {
    return {0, 0, static_cast<int32_t>(pass_.width), static_cast<int32_t>(pass_.height)};
}

Area VkDrawing::within_pass(const Area& area) const {
    const auto limit = [](int32_t value, uint32_t most) {
        return std::clamp(value, 0, static_cast<int32_t>(most));
    };
    const int32_t x = limit(area.x, pass_.width), y = limit(area.y, pass_.height);
    // Both edges are limited, not the size, so that the part outside is cut off. In a pass 640
    // wide, x = -10 and width = 100 give x = 0 and right = 90, so the width is 90. An area wholly
    // outside, or one with a negative width, ends up with width 0.
    const int32_t right = limit(area.x + area.width, pass_.width);
    const int32_t end = limit(area.y + area.height, pass_.height);
    return {x, y, std::max(right - x, 0), std::max(end - y, 0)};
}

void VkDrawing::set_viewport(const Area& area) {
    // Vulkan does not accept a viewport without width. Such an area only sets a flag that makes
    // prepare_draw skip draws, and the viewport sent before stays until a usable area arrives.
    pass_.draws_nothing = area.width <= 0 || area.height <= 0;
    if (pass_.draws_nothing) return;
    // Shaders and pictures count rows from the bottom, as OpenGL does. The window counts them from the top,
    // so its viewport is flipped.
    const auto x = static_cast<float>(area.x), y = static_cast<float>(area.y);
    const auto width = static_cast<float>(area.width), height = static_cast<float>(area.height);
    // The flip starts at the lower edge and goes up: y = 10 and height = 480 become y = 490 and
    // height = -480. The area is not cut to the pass, unlike a scissor, because that would change
    // the scale of the drawing.
    const VkViewport viewport = pass_.window ? VkViewport{x, y + height, width, -height, 0, 1}
                                             : VkViewport{x, y, width, height, 0, 1};
    vk_.vkCmdSetViewport(commands_.buffer(), 0, 1, &viewport);
}

void VkDrawing::set_scissor(const std::optional<Area>& area) {
    // No area means the whole pass. An area outside the pass gives an empty scissor, which Vulkan
    // allows and which lets no pixel through.
    const Area wanted = area ? within_pass(*area) : whole_pass();
    if (pass_.scissor == wanted) return;
    pass_.scissor = wanted;
    const VkRect2D scissor = rectangle(wanted);
    vk_.vkCmdSetScissor(commands_.buffer(), 0, 1, &scissor);
}

void VkDrawing::clear(const Area& area, const std::array<float, 4>& colour) {
    const Area within = within_pass(area);
    // Vulkan requires a clear rectangle to have some width and height, so an empty one must not be
    // sent.
    if (within.width == 0 || within.height == 0) return;
    // Only the first colour picture is cleared, and its format decides how the colour is stored.
    // Neither the remembered scissor nor draws_nothing limits this.
    const VkClearAttachment attachment = {.aspectMask = VK_IMAGE_ASPECT_COLOR_BIT,
                                          .colorAttachment = 0,
                                          .clearValue = clear_value(pass_.formats[0], colour)};
    const VkClearRect where = {.rect = rectangle(within), .baseArrayLayer = 0, .layerCount = 1};
    vk_.vkCmdClearAttachments(commands_.buffer(), 1, &attachment, 1, &where);
}

// --- Draws

// True if there is something to draw.
bool VkDrawing::prepare_draw(const Pipeline& pipeline) {
    if (pass_.draws_nothing) return false;
    // A draw with the same pipeline as the last one skips straight to the slots. If set_pipeline
    // fails, the draw is dropped.
    if (pass_.pipeline != pipeline && !set_pipeline(pipeline, programs_.at(pipeline.program))) return false;
    bind_slots(*pass_.program);
    return true;
}

bool VkDrawing::set_pipeline(const Pipeline& pipeline, const Program& program) {
    // Only what is compiled into a Vulkan pipeline goes into the key, along with the formats of
    // this pass. Culling, front face and depth are left out and sent as dynamic state below, so
    // changing them compiles nothing.
    const VkPipeline wanted = this->pipeline({.program = pipeline.program,
                                              .vertices = pipeline.vertices,
                                              .blending = pipeline.blending,
                                              .strip = pipeline.strip,
                                              .write_colour = pipeline.write_colour,
                                              .write_alpha = pipeline.write_alpha,
                                              .targets = pass_.formats},
                                             program);
    // Nothing in pass_ has changed at this point, so it still describes what is really bound.
    if (!wanted) return false;
    const VkCommandBuffer buffer = commands_.buffer();
    const Pipeline* const last = pass_.pipeline ? &*pass_.pipeline : nullptr;
    // Without a last pipeline everything counts as changed, which gives each dynamic state its
    // first value in the pass.
    const auto changes = [&](auto part) { return !last || last->*part != pipeline.*part; };
    // Two descriptions that differ only in dynamic state, such as cull_back, share one Vulkan
    // pipeline, which then stays bound.
    if (wanted != pass_.bound_pipeline)
        vk_.vkCmdBindPipeline(buffer, VK_PIPELINE_BIND_POINT_GRAPHICS, wanted);
    if (changes(&Pipeline::cull_back))
        vk_.vkCmdSetCullMode(buffer, pipeline.cull_back ? VK_CULL_MODE_BACK_BIT : VK_CULL_MODE_NONE);
    // Pictures begin with the bottom row, but Vulkan expects the top row first. Vulkan therefore sees the
    // triangles upside down, and clockwise becomes counter-clockwise. In the window, clockwise stays
    // clockwise.
    if (changes(&Pipeline::front_clockwise))
        vk_.vkCmdSetFrontFace(buffer, pipeline.front_clockwise == pass_.window
                                          ? VK_FRONT_FACE_CLOCKWISE
                                          : VK_FRONT_FACE_COUNTER_CLOCKWISE);
    if (changes(&Pipeline::depth_test)) {
        // With the test disabled Vulkan writes no depth either, whatever depth_write says.
        vk_.vkCmdSetDepthTestEnable(buffer, pipeline.depth_test != DepthTest::Off);
        vk_.vkCmdSetDepthCompareOp(buffer, comparison(pipeline.depth_test));
    }
    if (changes(&Pipeline::depth_write)) vk_.vkCmdSetDepthWriteEnable(buffer, pipeline.depth_write);
    // Recorded only after the comparisons above, because `last` points into pass_.pipeline and
    // would otherwise see the new values.
    pass_.bound_pipeline = wanted;
    pass_.pipeline = pipeline;
    pass_.program = &program;
    return true;
}

void VkDrawing::draw(const Pipeline& pipeline, uint32_t first, uint32_t count) {
    if (prepare_draw(pipeline)) vk_.vkCmdDraw(commands_.buffer(), count, 1, first, 0);
}

void VkDrawing::draw_indexed(const Pipeline& pipeline, uint32_t first_index, uint32_t count,
                             uint32_t instances) {
    if (prepare_draw(pipeline)) vk_.vkCmdDrawIndexed(commands_.buffer(), count, instances, first_index, 0, 0);
}

}  // namespace ivra
