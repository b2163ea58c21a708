/*
 * Draws a finished menu picture as clipped runs of indexed triangles, each with one image. take()
 * does the uploading: it brings the buffers, the textures and the list of bindings in line with a
 * new picture. The draw functions then only read that state, so one picture can be drawn many
 * times. The window and the separate picture share the same private draw(), and differ in how they
 * place the clip areas.
 */
#include "host/render/menu_painter.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "base/bytes.h"
#include "host/render/areas.h"

namespace ivra {

namespace {

constexpr VertexAttribute attributes[] = {{0, VertexFormat::Float2, offsetof(MenuVertex, place)},
                                          {1, VertexFormat::Float2, offsetof(MenuVertex, texel)},
                                          {2, VertexFormat::Byte4Normalized, offsetof(MenuVertex, colour)}};
// Pipelines receive a pointer to this layout, so it must outlive them, as a constant of the
// namespace does.
constexpr VertexLayout layout = {sizeof(MenuVertex), attributes};

// Alpha has its own factors, so that an opaque background stays opaque: 0.5 over 1 gives 0.5 + 1 *
// 0.5 = 1.
constexpr Blending over = {Factor::SourceAlpha, Factor::OneMinusSourceAlpha, Factor::One,
                           Factor::OneMinusSourceAlpha};

}  // namespace

MenuPainter::MenuPainter(Drawing& drawing)
    : drawing_(drawing),
      program_(drawing,
               drawing.make_program({.name = "menu", .vertex = "menu.vert", .fragment = "menu.frag"})),
      vertices_(drawing, drawing.make_buffer(BufferUse::Vertices, 0)),
      indices_(drawing, drawing.make_buffer(BufferUse::Indices, 0)),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(std::array<float, 4>))),
      samplers_{{drawing, drawing.make_sampler({.filter = Filter::Nearest})},
                {drawing, drawing.make_sampler({.filter = Filter::Linear})},
                {drawing, drawing.make_sampler({.filter = Filter::Trilinear})}} {}

void MenuPainter::take(std::shared_ptr<const MenuPicture> picture) {
    // Comparing the pointers is enough, because a picture never changes after it is made.
    if (picture == picture_) return;
    picture_ = std::move(picture);
    // The bindings are plain handles that own nothing, so they must go before their textures are
    // freed below.
    bindings_.clear();
    // A count of 1 means that only textures_ still holds the image. This must come after picture_
    // is replaced, or the old picture would keep its images alive here.
    std::erase_if(textures_, [](const KeptTexture& texture) { return texture.image.use_count() == 1; });
    // The buffers keep their old contents in this case, but the draw functions also stop when
    // there are no draws.
    if (!picture_ || picture_->draws.empty()) return;
    for (const auto& image : picture_->images)
        bindings_.push_back({texture(image), samplers_[static_cast<size_t>(image->filter)]});
    drawing_.write_buffer(vertices_, bytes_of(picture_->vertices));
    drawing_.write_buffer(indices_, bytes_of(picture_->indices));
    const WindowSize& window = picture_->window;
    // The vertices are in pixels, so the shader needs the window's size. The last two numbers are
    // 0 and fill the block to 16 bytes.
    const std::array<float, 4> block = {static_cast<float>(window.width), static_cast<float>(window.height)};
    drawing_.write_buffer(block_, bytes_of(block));
}

HostTexture MenuPainter::texture(const std::shared_ptr<const MenuImage>& image) {
    // Looks for the same pointer, not the same pixels: an equal image in a new MenuImage gets its
    // own texture.
    const auto known = std::ranges::find(textures_, image, &KeptTexture::image);
    if (known != textures_.end()) return known->texture;
    Image smaller;  // used if the image is too large for the card
    const Image* shown = &image->image;
    // With a limit of 4096, a width of 10000 is halved to 5000 and then 2500. half_size() finishes
    // its copy before the assignment, so `shown` may point to `smaller` itself. Texel positions
    // run from 0 to 1 and still fit.
    while (std::max(shown->width, shown->height) > drawing_.max_texture_size())
        shown = &(smaller = half_size(*shown));
    const HostTexture made =
        image->filter == Filter::Trilinear
            ? make_texture(drawing_, *shown)
            : drawing_.make_texture(TexelFormat::Rgba8, shown->width, shown->height, shown->pixels.data());
    // Holding the image also keeps its address from being reused, so the search above cannot
    // mistake a new image for this one.
    textures_.push_back({image, {drawing_, made}});
    return made;
}

void MenuPainter::draw() {
    if (!picture_) return;
    // If the window was resized, the menu stays in its top left corner until take() gets a new picture.
    draw(whole_area(picture_->window.width, picture_->window.height), std::identity());
}

ResizablePicture MenuPainter::draw_into_picture() {
    ResizablePicture picture(drawing_, TexelFormat::Rgba8);
    // Returns before set_size(), so the picture has no texture.
    if (!picture_ || !picture_->window.width || !picture_->window.height) return picture;
    const Area window = whole_area(picture_->window.width, picture_->window.height);
    picture.set_size(picture_->window.width, picture_->window.height);
    drawing_.begin_pass({.colour = {picture, LoadOp::Clear, {0, 0, 0, 1}}});
    draw(window, [&](Area area) {
        // In a window 480 high, a clip at 10 with a height of 100 moves to 480 - 10 - 100 = 370.
        area.y = window.height - area.y - area.height;  // pictures count rows from the bottom
        return area;
    });
    drawing_.end_pass();
    return picture;
}

// Needs a picture and an open pass. `place` turns a clip, counted from the window's top, into the
// rows of the target.
void MenuPainter::draw(const Area& viewport, const std::function<Area(const Area&)>& place) {
    if (picture_->draws.empty()) return;
    drawing_.set_viewport(viewport);
    drawing_.bind_uniform_block(0, block_, 0, sizeof(std::array<float, 4>));
    drawing_.bind_vertices(vertices_, indices_);
    const Pipeline pipeline = {.program = program_, .vertices = &layout, .blending = over};
    for (const MenuDraw& menu_draw : picture_->draws) {
        // take() fills bindings_ in the order of the picture's images, so the draw's image number
        // fits both.
        const auto& [texture, sampler] = bindings_[menu_draw.image];
        drawing_.set_scissor(place(menu_draw.clip));
        drawing_.bind_texture(0, texture, sampler);
        drawing_.draw_indexed(pipeline, menu_draw.first_index, menu_draw.index_count);
    }
    // Otherwise the last draw's clip would also cut off what is drawn next.
    drawing_.set_scissor({});
}

}  // namespace ivra
