// Draws the PMX1's scenes without a graphics card, pixel by pixel. This is slow but simple. Tests use it to
// check the pictures that a graphics card draws.
//
//     PlainRenderer plain({.scale = 3}, drawing.has_fragment_lists());
//     const PlainPicture& expected = plain.draw(scene);
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <tuple>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/plain/picture.h"
#include "host/render/plain/polygon.h"
#include "host/render/plain/texels.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

class PlainRenderer {
public:
    // If `sorted` is false, sorted batches are drawn like all others.
    explicit PlainRenderer(const PictureSettings& size, bool sorted = true) : size_(size), sorted_(sorted) {
        picture_.width = size.width();
        picture_.height = size.height();
    }

    const PlainPicture& draw(const PmxScene& scene) {
        for (const uint32_t key : scene.deleted_images) images_.erase(key);
        for (const auto& image : scene.new_images) images_[image->key] = image;

        const size_t pixels = size_t{picture_.width} * picture_.height;
        picture_.pixels.assign(pixels, {0, 0, 0, 255});
        picture_.doubtful.assign(pixels, 0);
        nearest_.assign(pixels, {});
        scene_ = &scene;
        order_ = 0;
        for (const Batch& batch : scene.batches) {
            if (!is_sorted(batch)) blend_collected();
            const std::span vertices = std::span(scene.vertices).subspan(batch.first_vertex);
            for (uint32_t i = 0; i + 3 <= batch.vertex_count; i += 3, ++order_)
                draw_triangle(batch, vertices.subspan(i).first<3>());
        }
        blend_collected();
        return picture_;
    }

private:
    using Vec = plain::Vec;
    using Polygon = plain::Polygon;

    struct Point {
        double inverse_w;
        Vec texel;  // the position in the texture
        Vec colour, offset;
    };

    // Computes the triangle's depth, texture position and colours at any point of its plane, even outside the
    // triangle.
    class Triangle {
    public:
        // If `flat` is true, the whole triangle has the depth of its first corner.
        Triangle(std::span<const Vertex, 3> corners, bool flat) : corners_(corners) {
            for (size_t i = 0; i < 3; ++i) inverse_w_[i] = corners[flat ? 0 : i].inverse_w;
            const double here = at(0, 0).inverse_w;
            slope_ = std::abs(at(1, 0).inverse_w - here) + std::abs(at(0, 1).inverse_w - here);
        }

        double slope() const { return slope_; }  // how much 1/W changes from pixel to pixel

        Point at(double x, double y) const {
            const std::array weights = {weight(1, 2, x, y), weight(2, 0, x, y), weight(0, 1, x, y)};
            const double whole = weights[0] + weights[1] + weights[2];
            Point point = {};
            for (size_t i = 0; i < 3; ++i) {
                const Vertex& corner = corners_[i];
                const double share = weights[i] / whole;
                point.inverse_w += inverse_w_[i] * share;
                point.texel = point.texel + Vec{corner.u, corner.v} * (inverse_w_[i] * share);
                point.colour = point.colour + vec(corner.colour) * share;
                point.offset = point.offset + vec(corner.offset) * share;
            }
            point.texel = point.texel * (1 / point.inverse_w);
            return point;
        }

    private:
        double weight(size_t a, size_t b, double x, double y) const {
            return (corners_[a].x - x) * (corners_[b].y - y) - (corners_[b].x - x) * (corners_[a].y - y);
        }

        const std::span<const Vertex, 3> corners_;
        std::array<double, 3> inverse_w_{};
        double slope_ = 0;
    };

    struct Depth {
        float value = 0;   // 1 is the nearest depth in the scene
        double slope = 0;  // the change from pixel to pixel
    };

    // A fragment of a sorted batch.
    struct Fragment {
        uint32_t pixel;
        Depth depth;
        uint32_t order;
        plain::Pixel colour;
        const Batch* batch;
    };

    static Vec vec(const Colour& colour) {
        return Vec{double(colour.red), double(colour.green), double(colour.blue), double(colour.alpha)} *
               (1 / 255.0);
    }

    bool is_sorted(const Batch& batch) const { return sorted_ && batch.is_sorted; }
    void doubt(uint32_t pixel, bool is_doubtful) { picture_.doubtful[pixel] |= is_doubtful; }

    // --- Triangles

    // Returns the triangle's position in a picture with `scale` times the chip's resolution.
    Polygon polygon(std::span<const Vertex, 3> corners, uint32_t scale) const {
        std::vector<Polygon::Corner> places;
        for (const Vertex& corner : corners)
            places.push_back({std::llround((double{corner.x} + size_.widen) * scale * 256),
                              std::llround((480 - double{corner.y}) * scale * 256)});
        return Polygon(places);
    }

    void draw_triangle(const Batch& batch, std::span<const Vertex, 3> corners) {
        const Triangle triangle(corners, batch.is_native_2d);
        const Polygon fine = polygon(corners, size_.scale);
        const auto width = static_cast<int32_t>(picture_.width / size_.scale);
        if (!batch.is_native_2d) {
            const auto scale = static_cast<int32_t>(size_.scale);
            fine.visit_pixels({0, 0, width * scale, 480 * scale}, [&](const Polygon::Pixel& pixel) {
                doubt(pixel.y * picture_.width + pixel.x, pixel.on_edge);
                if (pixel.covered) draw_fragment(batch, triangle, pixel.x, pixel.y, false);
            });
            return;
        }
        // Draws each covered pixel of the chip as a full square of `scale` by `scale` pixels. Pixels outside
        // the triangle get the depth and colour of the square's centre.
        polygon(corners, 1).visit_pixels({0, 0, width, 480}, [&](const Polygon::Pixel& pixel) {
            if (!pixel.covered) return;
            for (uint32_t y = pixel.y * size_.scale; y < (pixel.y + 1) * size_.scale; ++y) {
                for (uint32_t x = pixel.x * size_.scale; x < (pixel.x + 1) * size_.scale; ++x) {
                    const Polygon::Pixel part = fine.at(x, y);
                    doubt(y * picture_.width + x, part.on_edge && size_.scale > 1);
                    draw_fragment(batch, triangle, x, y, !part.covered);
                }
            }
        });
    }

    // --- Fragments

    void draw_fragment(const Batch& batch, const Triangle& triangle, uint32_t column, uint32_t row,
                       bool in_the_middle) {
        const auto place = [&](uint32_t pixel) {
            return in_the_middle ? pixel / size_.scale + 0.5 : (pixel + 0.5) / size_.scale;
        };
        const double x = place(column) - size_.widen, y = 480 - place(row), step = 1.0 / size_.scale;
        const Point point = triangle.at(x, y);
        const uint32_t pixel = row * picture_.width + column;

        const Depth depth = {static_cast<float>(point.inverse_w / scene_->nearest),
                             triangle.slope() * step / scene_->nearest};
        if (!passes(batch.depth_compare, depth, pixel)) return;
        if (batch.depth_write) nearest_[pixel] = depth;

        Vec texel;
        if (batch.image != 0)
            texel = texel_at(batch, point.texel, triangle.at(x + step, y).texel - point.texel,
                             triangle.at(x, y - step).texel - point.texel, pixel);
        const Vec colour = clamp01(in_fog(batch, point, shaded(batch, point, texel), pixel));
        if (is_sorted(batch))
            collected_.push_back({pixel, depth, order_, plain::pixel_of(colour), &batch});
        else if (batch.is_blended)
            blend(batch, colour, pixel);
        else
            put(colour, pixel);
    }

    // True if two depths are so close that cards may disagree about which is nearer. Surfaces in the same
    // plane don't count, since every card computes equal depths for them.
    static bool is_close(const Depth& a, const Depth& b) {
        if (a.value == b.value && std::abs(a.slope - b.slope) < 1e-9) return false;
        return std::abs(a.value - b.value) <= 1e-6 * a.value + (a.slope + b.slope) / 64;
    }

    bool passes(DepthCompare compare, const Depth& seen, uint32_t pixel) {
        if (compare == DepthCompare::Never || compare == DepthCompare::Always)
            return compare == DepthCompare::Always;
        const float depth = seen.value, before = nearest_[pixel].value;
        doubt(pixel, is_close(seen, nearest_[pixel]));
        switch (compare) {
            case DepthCompare::Less: return depth < before;
            case DepthCompare::Equal: return depth == before;
            case DepthCompare::LessOrEqual: return depth <= before;
            case DepthCompare::Greater: return depth > before;
            case DepthCompare::NotEqual: return depth != before;
            default: return depth >= before;
        }
    }

    // --- Colours

    static Vec shaded(const Batch& batch, const Point& point, Vec texel) {
        Vec colour = point.colour;
        if (!batch.use_alpha) colour.w = 1;
        if (batch.ignore_texture_alpha) texel.w = 1;
        if (batch.image != 0) {
            const Vec product = colour * texel;
            const double alpha = colour.w;
            switch (batch.shading) {
                case Shading::Texel: colour = texel; break;
                case Shading::Product: colour = {product.x, product.y, product.z, texel.w}; break;
                case Shading::TexelOverColour:
                    colour = mix(colour, texel, texel.w);
                    colour.w = alpha;
                    break;
                case Shading::WholeProduct: colour = product; break;
            }
        }
        if (batch.add_offset)
            colour = clamp01(colour + Vec{point.offset.x, point.offset.y, point.offset.z, 0});
        return colour;
    }

    Vec in_fog(const Batch& batch, const Point& point, const Vec& colour, uint32_t pixel) {
        if (batch.fog == Fog::None) return colour;
        const bool by_vertex = batch.fog == Fog::Vertex;
        const double fog = by_vertex ? point.offset.w : table_fog(point.inverse_w);
        if (!by_vertex)
            doubt(pixel, std::abs(table_fog(point.inverse_w * 1.00001) -
                                  table_fog(point.inverse_w * 0.99999)) > 1 / 255.0);
        Vec mixed = by_vertex ? vec(scene_->vertex_fog_colour) : vec(scene_->fog_colour);
        if (batch.fog != Fog::TableAlone) mixed = mix(colour, mixed, fog);
        mixed.w = batch.fog == Fog::TableAlone ? fog : colour.w;
        return mixed;
    }

    double table_fog(double inverse_w) const {
        const double z = std::clamp(inverse_w * scene_->fog_density, 1.0, 255.9999);
        const double octave = std::floor(std::log2(z)), step = z * 16 / std::exp2(octave) - 16;
        const FogStep& entry = scene_->fog_table[static_cast<size_t>(octave * 16 + std::floor(step))];
        return std::lerp(entry.start, entry.end, step - std::floor(step)) / 255;
    }

    // --- Textures

    static Wrap wrap(TextureWrap wrap) {
        if (wrap == TextureWrap::Clamp) return Wrap::ClampToEdge;
        return wrap == TextureWrap::MirroredRepeat ? Wrap::MirroredRepeat : Wrap::Repeat;
    }

    // `place` is the position in the texture. For the next pixel on the right, the position is place + right.
    // For the pixel above, it is place + above.
    Vec texel_at(const Batch& batch, const Vec& place, const Vec& right, const Vec& above, uint32_t pixel) {
        const auto found = images_.find(batch.image);
        if (found == images_.end()) return {0, 0, 0, 1};
        const PmxImage& image = *found->second;
        const size_t number = batch.is_mipmapped ? level(batch, image, right, above, pixel) : 0;
        const uint32_t width = std::max(image.width >> number, 1U),
                       height = std::max(image.height >> number, 1U);
        const auto texel = [&](int64_t column, int64_t row) {
            const size_t at = size_t{plain::wrapped(row, height, wrap(batch.wrap_v))} * width +
                              plain::wrapped(column, width, wrap(batch.wrap_u));
            const uint8_t* const parts = &image.levels[number].at(4 * at);
            return plain::colour_of({parts[0], parts[1], parts[2], parts[3]});
        };
        const double x = place.x * width, y = place.y * height;
        if (batch.is_bilinear) return plain::linear(x, y, texel);
        doubt(pixel, plain::is_near_border(x, y));
        return plain::nearest(x, y, texel);
    }

    // Returns the mipmap level whose texels are about as large as a pixel.
    size_t level(const Batch& batch, const PmxImage& image, const Vec& right, const Vec& above,
                 uint32_t pixel) {
        const Vec size = {double(image.width), double(image.height)};
        const Vec across = right * size, up = above * size;
        const auto level_of = [&](double texels) {
            const double wanted = std::ceil(std::log2(texels) + batch.lod_bias + 0.5) - 1;
            return static_cast<size_t>(std::clamp(wanted, 0.0, static_cast<double>(image.levels.size() - 1)));
        };
        // Instead of `length`, cards may use `side`, which is simpler to compute. If the two could lead to
        // different levels, the pixel is doubtful.
        const double length = std::sqrt(std::max(dot(across, across), dot(up, up)));
        const double side =
            std::max({std::abs(across.x), std::abs(across.y), std::abs(up.x), std::abs(up.y)});
        doubt(pixel, level_of(side * 0.9) != level_of(length * 1.1));
        return level_of(length);
    }

    // --- Blending

    void put(const Vec& colour, uint32_t pixel) {
        picture_.pixels[pixel] = plain::pixel_of({colour.x, colour.y, colour.z, 1});
    }

    static Vec factor(BlendFactor factor, const Vec& other, double alpha) {
        constexpr Vec one = {1, 1, 1, 1};
        switch (factor) {
            case BlendFactor::One:
            case BlendFactor::TargetAlpha: return one;
            case BlendFactor::OtherColour: return other;
            case BlendFactor::OneMinusOtherColour: return one - other;
            case BlendFactor::SourceAlpha: return one * alpha;
            case BlendFactor::OneMinusSourceAlpha: return one * (1 - alpha);
            default: return {};
        }
    }

    void blend(const Batch& batch, const Vec& colour, uint32_t pixel) {
        const Vec below = plain::colour_of(picture_.pixels[pixel]);
        put(colour * factor(batch.source, below, colour.w) + below * factor(batch.target, colour, colour.w),
            pixel);
    }

    // Blends each pixel's fragments from far to near. Fragments at the same depth are blended in the order in
    // which the game sent them.
    void blend_collected() {
        std::ranges::sort(collected_, [](const Fragment& a, const Fragment& b) {
            if (a.pixel != b.pixel) return a.pixel < b.pixel;
            return std::tie(a.depth.value, a.order) < std::tie(b.depth.value, b.order);
        });
        const Fragment* before = nullptr;
        for (const Fragment& fragment : collected_) {
            if (before && before->pixel == fragment.pixel)
                doubt(fragment.pixel, is_close(before->depth, fragment.depth));
            before = &fragment;
            blend(*fragment.batch, plain::colour_of(fragment.colour), fragment.pixel);
        }
        collected_.clear();
    }

    const PictureSettings size_;
    const bool sorted_;
    std::map<uint32_t, std::shared_ptr<const PmxImage>> images_;
    const PmxScene* scene_ = nullptr;
    PlainPicture picture_;
    std::vector<Depth> nearest_;
    std::vector<Fragment> collected_;  // fragments of sorted batches that are not blended yet
    uint32_t order_ = 0;
};

}  // namespace ivra::pmx1
