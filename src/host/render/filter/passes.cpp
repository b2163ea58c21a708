/*
 * Runs a preset's shaders in a chain on the graphics card. Picture 0 is a copy of the game's
 * picture, pass i reads picture i and draws picture i + 1, and the last pass draws into the
 * window. What depends only on the preset is set up once in make(). What depends on the window is
 * rebuilt by fit(), which show() calls before each frame and which returns at once if no size has
 * changed. Failures end in refuse(), which prints the reason, and its false travels up to the
 * caller.
 */
#include "host/render/filter/passes.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdio>
#include <utility>

#include "base/bytes.h"
#include "host/render/filter/source.h"

namespace ivra {

namespace {

struct Corner {
    float x, y, u, v;
};
// A Float2 that starts at x also covers y, and one that starts at u also covers v, so the order of
// Corner's members matters.
constexpr VertexAttribute corner_attributes[] = {{0, VertexFormat::Float2, offsetof(Corner, x)},
                                                 {1, VertexFormat::Float2, offsetof(Corner, u)}};
constexpr VertexLayout corner_layout = {sizeof(Corner), corner_attributes};

constexpr std::array<float, 4> black = {0, 0, 0, 1};

// Returns the pictures that a pass may read, beginning with the pass's input. For example, {"Orig", 0} stands
// for `pictures_[0]`. The names of this picture's uniforms begin with "Orig", such as OrigTexture.
std::vector<std::pair<std::string, size_t>> pictures_before(size_t pass) {
    // For pass 2 this gives {"", 2}, {"Orig", 0}, {"Pass1", 1}, {"Pass2", 2}. A pass's input can
    // thus have two names, and both must be set, since a shader may use either.
    std::vector<std::pair<std::string, size_t>> pictures = {{"", pass}, {"Orig", 0}};
    for (size_t i = 1; i <= pass; ++i) pictures.emplace_back("Pass" + std::to_string(i), i);
    return pictures;
}

}  // namespace

// --- What stays the same from frame to frame

FilterPasses::FilterPasses(Drawing& drawing, PictureScaler& copier, FilterPreset preset)
    : drawing_(drawing),
      copier_(copier),
      preset_(std::move(preset)),
      corners_(drawing, drawing.make_buffer(BufferUse::Vertices, preset_.passes.size() * 4 * sizeof(Corner))),
      passes_(preset_.passes.size()),
      pictures_(preset_.passes.size()) {}

// Compiles every pass, but makes no textures: their sizes are unknown until the first show(). If
// one pass fails, the programs made so far are freed together with the object.
std::unique_ptr<FilterPasses> FilterPasses::make(Drawing& drawing, PictureScaler& copier,
                                                 FilterPreset preset) {
    std::unique_ptr<FilterPasses> made(new FilterPasses(drawing, copier, std::move(preset)));
    for (size_t i = 0; i < made->passes_.size(); ++i)
        if (!made->make_pass(i)) return nullptr;
    return made;
}

// Builds the program of one pass, gives a texture slot to each picture that its shader reads, and
// sets the uniforms that keep their value for the life of the program.
bool FilterPasses::make_pass(size_t number) {
    Pass& pass = passes_[number];
    const FilterPass& wanted = preset_.passes[number];
    const std::string source = filter_inline_parameters(wanted.source, preset_.parameters);
    pass.program =
        Owned(drawing_, drawing_.make_filter_program(wanted.path, filter_prepare_source(source, "VERTEX"),
                                                     filter_prepare_source(source, "FRAGMENT")));
    if (pass.program == HostProgram::None) return false;

    // The last pass reads its input with linear filtering, whatever the preset says.
    const bool is_last = number + 1 == passes_.size();
    for (const auto& [name, picture] : pictures_before(number)) {
        // Slot 0 always holds the pass's input, because samplers with unknown names read that slot.
        const std::string texture = name + "Texture";
        // A picture that the shader does not read takes no slot. This keeps the slots consecutive,
        // and their number within the limit.
        if (!name.empty() && !drawing_.has_uniform(pass.program, texture)) continue;
        // The slot is the index that the new reading will have in `readings`. draw() relies on
        // this when it binds the textures.
        const size_t slot = pass.readings.size();
        if (slot == Drawing::texture_slots) return refuse("a pass reads too many pictures");
        if (!set(number, texture, static_cast<int32_t>(slot))) return false;
        // Picture n is drawn by pass n - 1, so that pass's settings say how it is read: picture 2
        // follows passes[1]. Picture 0 has no such pass and is read with linear filtering.
        const bool linear = picture == 0 || preset_.passes[picture - 1].linear;
        pass.readings.push_back({picture, sampler(picture, linear || (is_last && picture == number))});
    }

    // The corners are already in clip space, so the matrix must leave them as they are.
    constexpr std::array<float, 16> identity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    if (!set(number, "MVPMatrix", identity) || !set(number, "FrameDirection", 1)) return false;
    // filter_inline_parameters() has already turned declarations spelled exactly "uniform float
    // NAME;" into constants. A declaration with other spacing stays a uniform and gets its value
    // here.
    return std::ranges::all_of(preset_.parameters, [&](const FilterParameter& parameter) {
        return set(number, parameter.name, std::array{parameter.value});
    });
}

// Pictures with the same wrapping and filtering share one sampler. `samplers_` owns it, and a
// Reading holds only the handle.
HostSampler FilterPasses::sampler(size_t picture, bool linear) {
    const Wrap wrap = picture == 0 ? Wrap::ClampToBorder : preset_.passes[picture - 1].wrap;
    const SamplerDesc desc = {
        .wrap_s = wrap, .wrap_t = wrap, .filter = linear ? Filter::Linear : Filter::Nearest};
    const auto known = std::ranges::find(samplers_, desc, &std::pair<SamplerDesc, Owned<HostSampler>>::first);
    if (known != samplers_.end()) return known->second;
    return samplers_.emplace_back(desc, Owned(drawing_, drawing_.make_sampler(desc))).second;
}

template <class Value>
bool FilterPasses::set(size_t pass, const std::string& uniform, const Value& value) {
    return drawing_.set_uniform(passes_[pass].program, uniform, value) ||
           refuse(uniform + " is declared as something else");
}

// Returns false in every case, so that callers can write `return refuse(...)` or `|| refuse(...)`.
bool FilterPasses::refuse(const std::string& why) const {
    std::fprintf(stderr, "ERROR: filter: '%s' is not taken: %s\n", preset_.path.c_str(), why.c_str());
    return false;
}

// --- What changes with the window

bool FilterPasses::fit(uint32_t base_width, const WindowSize& viewport) {
    // The textures, corners and size uniforms of the previous call still hold.
    if (base_width == base_width_ && viewport == viewport_) return true;
    const auto sizes =
        filter_picture_sizes(preset_.passes, base_width, viewport, drawing_.max_texture_size());
    if (!sizes) return refuse("a pass has an empty picture, or one that the card has no room for");

    for (size_t i = 0; i < pictures_.size(); ++i) {
        Picture& picture = pictures_[i];
        const FilterPictureSize& size = (*sizes)[i];
        // Sides are powers of two, so many changes of the window keep the texture: widths of 600
        // and 768 both need 1024. The format needs no check, because it depends only on the
        // preset.
        if (size.texture_width != picture.size.texture_width ||
            size.texture_height != picture.size.texture_height) {
            picture.texture.reset();  // frees the old texture first: the card may have no room for two
            const bool floats = i > 0 && preset_.passes[i - 1].float_framebuffer;
            const TexelFormat format = floats ? TexelFormat::Rgba32F : TexelFormat::Rgba8;
            picture.texture = Owned(
                drawing_, drawing_.make_filter_picture(format, size.texture_width, size.texture_height));
            if (picture.texture == HostTexture::None) return refuse("the card has no room for its pictures");
        }
        picture.size = size;
        // Clears kept textures too. show() draws only within the picture's size, so after a change
        // to a smaller size, old pixels would remain around the picture.
        drawing_.begin_pass({.colour = {picture.texture, LoadOp::Clear, black}});
        drawing_.end_pass();
    }
    if (drawing_.take_errors()) return refuse("the card has no room for its pictures");
    // Stored only after the textures are made, so that a failed size does not pass for a finished
    // one. set_sizes() reads `viewport_`, so it must come later.
    base_width_ = base_width;
    viewport_ = viewport;
    write_corners();
    return set_sizes();
}

// Writes a rectangle for each pass that covers its whole target and shows only the used part of
// its input. For a picture 768 wide in a texture 1024 wide, u ends at 0.75. The order of the
// corners suits a triangle strip.
void FilterPasses::write_corners() {
    std::vector<Corner> corners;
    for (const auto& [texture, size] : pictures_) {
        const float u = size.width / static_cast<float>(size.texture_width);
        const float v = size.height / static_cast<float>(size.texture_height);
        corners.insert(corners.end(), {{-1, -1, 0, 0}, {-1, 1, 0, v}, {1, -1, u, 0}, {1, 1, u, v}});
    }
    drawing_.write_buffer(corners_, bytes_of(corners));
}

// Every pass gets the size in the window as OutputSize, even one that draws into a texture of
// another size.
bool FilterPasses::set_sizes() {
    const std::array output = {static_cast<float>(viewport_.width), static_cast<float>(viewport_.height)};
    for (size_t pass = 0; pass < passes_.size(); ++pass) {
        if (!set(pass, "OutputSize", output)) return false;
        for (const auto& [name, picture] : pictures_before(pass)) {
            const FilterPictureSize& size = pictures_[picture].size;
            const std::array input = {size.width, size.height};
            const std::array texture = {static_cast<float>(size.texture_width),
                                        static_cast<float>(size.texture_height)};
            if (!set(pass, name + "InputSize", input) || !set(pass, name + "TextureSize", texture))
                return false;
        }
    }
    return true;
}

// --- A frame

bool FilterPasses::show(const PictureInfo& picture, const Area& place, const WindowSize& window) {
    // Keeps the picture's proportions at the filter's fixed height: a picture with twice that many
    // rows and 960 columns becomes 480 wide. The multiplication comes first, so that the division
    // loses less than one pixel. The height must not be 0.
    const uint32_t base_width = picture.width * filter_base_height / picture.height;
    const WindowSize viewport = {static_cast<uint32_t>(place.width), static_cast<uint32_t>(place.height)};
    drawing_.check_errors("a picture");  // after this, all errors come from the filter
    // Must come before the copy, because it may replace or clear the texture of picture 0.
    if (!fit(base_width, viewport)) return false;
    copier_.copy(picture, pictures_[0].texture,
                 {0, 0, static_cast<int32_t>(base_width), static_cast<int32_t>(filter_base_height)});
    drawing_.bind_vertices(corners_, HostBuffer::None);
    for (size_t i = 0; i < passes_.size(); ++i) {
        if (!set(i, "FrameCount", frame_count_)) return false;
        if (i + 1 < passes_.size()) {
            const Picture& target = pictures_[i + 1];
            drawing_.begin_pass({.colour = {target.texture}});
            // Sizes may have fractions, and the viewport drops them: 300.5 becomes 300.
            drawing_.set_viewport(
                {0, 0, static_cast<int32_t>(target.size.width), static_cast<int32_t>(target.size.height)});
        } else {
            drawing_.begin_window_pass(window.width, window.height, LoadOp::Clear);
            drawing_.set_viewport(place);
        }
        draw(i);
        drawing_.end_pass();
    }
    ++frame_count_;
    return !drawing_.take_errors() || refuse("the card cannot draw it");
}

// Binds the textures again for each pass, because all passes use the same slots from 0 up. Pass 2
// draws corners 8 to 11, as write_corners() has stored them.
void FilterPasses::draw(size_t number) {
    const Pass& pass = passes_[number];
    for (uint32_t slot = 0; slot < pass.readings.size(); ++slot)
        drawing_.bind_texture(slot, pictures_[pass.readings[slot].picture].texture,
                              pass.readings[slot].sampler);
    drawing_.draw({.program = pass.program,
                   .vertices = &corner_layout,
                   .strip = true,
                   .write_alpha = number + 1 == passes_.size()},
                  static_cast<uint32_t>(4 * number), 4);
}

}  // namespace ivra
