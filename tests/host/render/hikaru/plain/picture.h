// Computes the Hikaru's finished picture for each frame, with the plain renderer. The steps are described in
// host/render/hikaru/picture.h.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "host/render/hikaru/plain/renderer.h"

namespace ivra::hikaru {

// Call show() once for every frame, including frames without a list, because the pictures move on
// with each call. A list is drawn into one of three pictures, is next in line after the following
// list, and is on show one list later. Its picture is also copied into one of two kept pictures,
// with which later lists can be mixed. An alpha of 255 means that the background shows through in
// full, and 0 that it is covered.
class PlainHikaru {
public:
    explicit PlainHikaru(const SceneSize& size = {}) : size_(size), renderer_(size) {
        finished_.width = size.width();
        finished_.height = size.height();
        const size_t pixels = size_t{finished_.width} * finished_.height;
        finished_.pixels.resize(pixels);
        for (PlainPicture* picture : {&lists_[0], &lists_[1], &lists_[2], &kept_[0], &kept_[1]}) {
            picture->pixels.assign(pixels, {0, 0, 0, 255});
            picture->doubtful.assign(pixels, 0);
        }
    }

    const PlainPicture& show(const Scene& scene) {
        renderer_.take(scene.texels);
        // The newest picture is kept before the next list is drawn, since that list may be mixed
        // with it. `keep_into_` still holds the choice of the list that made the picture. The
        // reset stops a frame without a list from copying it again.
        if (newest_) kept_[keep_into_] = lists_[*newest_];
        newest_.reset();
        // This must come before draw_list(), which sets `next_` anew. List 0 is next in line after
        // list 1, and is shown when list 2 arrives. List 3 may then reuse its place, because list
        // 1 has taken over by that time.
        if (next_) shown_ = *next_;
        next_.reset();
        if (scene.list) draw_list(scene);
        compose(scene);
        return finished_;
    }

private:
    using Vec = plain::Vec;

    static uint32_t front(const Scene& scene) { return bits(scene.fb_combiner, 16, 2); }
    static uint32_t back(const Scene& scene) { return bits(scene.fb_combiner, 24, 2); }
    static uint32_t factor(const Scene& scene) {
        return bit(scene.fb_blending, 24) ? bits(scene.fb_blending, 16, 8) : 0;
    }

    void draw_list(const Scene& scene) {
        newest_ = drawn_ % 3;
        // This copies the picture, because the renderer overwrites its own with the next list.
        PlainPicture& picture = lists_[*newest_] = renderer_.draw(*scene.list);
        // `first` and `second` are the two pictures to mix:
        //     0 and 1  a display list's picture
        //     2 and 3  a layer
        const uint32_t first = front(scene), second = back(scene), share = factor(scene);
        if (first < 2 && second < 2 && share != 0) {
            const uint32_t whole = share + share / 128;  // from 0 to 256, while `share` is from 0 to 255
            for (size_t i = 0; i < picture.pixels.size(); ++i) {
                for (size_t part = 0; part < 4; ++part) {
                    uint8_t& value = picture.pixels[i][part];
                    // Both products are rounded down separately, so even equal values can lose 1:
                    // with a share of 128, 255 and 255 give 128 + 126 = 254.
                    value = static_cast<uint8_t>(kept_[second].pixels[i][part] * whole / 256 +
                                                 value * (256 - whole) / 256);
                }
                picture.doubtful[i] |= kept_[second].doubtful[i];
            }
        }
        // The first choice that names a list's picture decides where this one is kept. If both
        // choices are layers, it goes to picture 0.
        keep_into_ = first < 2 ? first : second < 2 ? second : 0;
        if (drawn_ > 0) next_ = (drawn_ - 1) % 3;
        ++drawn_;
    }

    struct LayerPixel {
        Vec colour;  // black outside the board's own picture
        bool shown = false, covers = false, above = false;
    };

    LayerPixel layer_at(const Scene& scene, uint32_t number, uint32_t x, uint32_t y) const {
        const Layer& layer = scene.layers[number];
        const auto& words = scene.layer_words[number];
        // A layer without a key covers the whole width, so it also turns the widened sides black.
        LayerPixel at = {
            .colour = {}, .shown = words != nullptr, .covers = !layer.keyed, .above = layer.above != 0};
        const uint32_t left = size_.widen * size_.scale;
        if (!at.shown || x < left || x >= left + 640 * size_.scale) return at;
        // Rows are counted from the bottom in the picture, but from the top in the layer's words.
        const uint32_t column = (x - left) / size_.scale, row = 479 - y / size_.scale;
        if (layer.format == 8) {
            const uint32_t word = (*words)[row * 640 + column];
            at.colour = {double(bits(word, 0, 10)), double(bits(word, 10, 10)), double(bits(word, 20, 10)),
                         (word >> 30) * 341.0};
            at.colour = at.colour * (1 / 1023.0);
            at.covers |= at.colour.w >= 0.1;
            // Colours in this format reach full brightness at about a quarter of their range: 256
            // / 1023 * 4 is 1.001.
            at.colour = at.colour * 4;
        } else {
            // Two pixels share a word, the left one in the upper half. Rows still start 640 words
            // apart, although only 320 words of each are read.
            const uint32_t pair = (*words)[row * 640 + column / 2],
                           texel = column % 2 ? pair & 0xFFFF : pair >> 16;
            at.colour = {double(bits(texel, 0, 5)), double(bits(texel, 5, 5)), double(bits(texel, 10, 5))};
            at.colour = at.colour * (1 / 31.0);
            at.covers |= bit(texel, 15);
        }
        at.colour.w = 0;
        return at;
    }

    void compose(const Scene& scene) {
        const PlainPicture& list = lists_[shown_];
        finished_.doubtful = list.doubtful;
        const bool layers_chosen = front(scene) >= 2 || back(scene) >= 2;
        // Two list pictures were already mixed in draw_list(), so the share counts here only if a
        // layer takes part.
        const double share = layers_chosen ? factor(scene) / 255.0 : 0;
        const Vec clear =
            plain::vec(std::array{scene.clear_colour[0], scene.clear_colour[1], scene.clear_colour[2]}, 255);
        for (uint32_t i = 0; i < list.pixels.size(); ++i) {
            const uint32_t x = i % finished_.width, y = i / finished_.width;
            const std::array layers = {layer_at(scene, 0, x, y), layer_at(scene, 1, x, y)};
            const auto chosen = [&](uint32_t number) {
                return number < 2 ? plain::colour_of(list.pixels[i]) : layers[number - 2].colour;
            };
            Vec colour = mix(chosen(front(scene)), chosen(back(scene)), share);
            const double through = colour.w * (1 - scene.clear_colour[3] / 255.0);
            colour = colour + clear * colour.w;

            const bool behind_shows = scene.keyed_3d && through >= 0.999;
            // Later layers overwrite earlier ones: those behind come first, and layer 0 comes
            // after layer 1 so that it wins. A layer that was chosen for mixing is left out, as it
            // is already part of the colour.
            for (const bool above : {false, true}) {
                if (!above && !behind_shows) continue;
                for (const uint32_t number : {1U, 0U}) {
                    const LayerPixel& layer = layers[number];
                    const bool taken = front(scene) == number + 2 || back(scene) == number + 2;
                    if (layer.shown && !taken && layer.covers && layer.above == above) colour = layer.colour;
                }
            }
            // A covering layer replaces all four parts of the colour, so the scene's own alpha is
            // put back at the end.
            colour.w = through;
            finished_.pixels[i] = plain::pixel_of(colour);
        }
    }

    const SceneSize size_;
    PlainRenderer renderer_;
    PlainPicture finished_;
    std::array<PlainPicture, 3> lists_;
    std::array<PlainPicture, 2> kept_;
    uint32_t drawn_ = 0, shown_ = 2, keep_into_ = 0;
    std::optional<uint32_t> newest_, next_;
};

}  // namespace ivra::hikaru
