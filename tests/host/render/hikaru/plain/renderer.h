// Draws the Hikaru's display lists without a graphics card, pixel by pixel. This is slow but simple. Tests
// use it to check the pictures that a graphics card draws.
//
//     PlainRenderer plain({.scale = 3});
//     plain.take(scene.texels);
//     const PlainPicture& expected = plain.draw(*scene.list);
//
// Text and gauges are drawn at full resolution, as in UpscaleMode::Raw.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "host/render/hikaru/plain/surface.h"
#include "host/render/hikaru/plain/texture.h"
#include "host/render/hikaru/scene/blocks.h"
#include "host/render/hikaru/scene/touched_area.h"
#include "host/render/plain/picture.h"
#include "host/render/plain/polygon.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

// take() must supply the texels before draw() needs them. For each of eight groups, draw() goes
// through the meshes kind by kind: corners are transformed, triangles are clipped and turned into
// pixels, and each fragment passes the pattern, depth, alpha and fog steps. Solid fragments go
// straight into the picture, while translucent ones are collected and blended when the group is
// complete. Pixels whose result may depend on rounding are marked as doubtful along the way. The
// alpha of a pixel is the share of the background that still shows through.
class PlainRenderer {
public:
    explicit PlainRenderer(const SceneSize& size = {}) : size_(size) {
        picture_.width = size.width();
        picture_.height = size.height();
    }

    void take(const Texels& texels) { memory_.take(texels); }

    // The result is the renderer's own picture, which the next call overwrites. The list must stay
    // alive during the call.
    const PlainPicture& draw(const DisplayList& list) {
        list_ = &list;
        const size_t pixels = size_t{picture_.width} * picture_.height;
        picture_.pixels.assign(pixels, {0, 0, 0, 255});
        picture_.doubtful.assign(pixels, 0);
        // The scissor starts as the whole picture, and is then carried over from mesh to mesh and
        // from group to group wherever a viewport has no usable clip area.
        scissor_ = {0, 0, static_cast<int32_t>(picture_.width), static_cast<int32_t>(picture_.height)};
        for (uint32_t group = 0; group < 8; ++group) draw_group(group);
        return picture_;
    }

private:
    using Vec = plain::Vec;
    using Point = plain::Point;
    using Triangle = std::array<Point, 3>;

    // `type` selects the list's meshes. A fragment is dropped if its alpha is not above
    // `alpha_ref`, so -1 lets all of them pass.
    struct Kind {
        uint32_t type;
        bool writes_depth, biased;
        double alpha_ref;
    };
    // The order matters. Type 5 comes first and leaves no depth, so solid meshes can cover it
    // whatever its distance. Type 6 comes last, because its fragments are tested against the
    // finished depths of the solid ones.
    static constexpr Kind kinds[] = {{5, false, false, 1 / 255.0}, {4, true, true, 0.5},
                                     {1, true, true, -1},          {2, true, true, -1},
                                     {3, true, true, -1},          {6, false, true, 1 / 255.0}};

    // The nearest solid fragment of a depth family.
    struct Nearest {
        // `depth` includes the bias of the mesh, but `eye` does not. `scale` is the factor that
        // leads from `eye` to the biased distance.
        uint32_t depth = farthest;
        double eye = 0, scale = 0;  // 0 if there is no solid fragment
    };
    static constexpr uint32_t farthest = (1 << 24) - 1;

    // A translucent fragment.
    struct Fragment {
        uint32_t pixel;
        // This depth only sorts the fragments. It comes from collect() and differs from the depth
        // that is tested against solid fragments.
        float depth;
        double depth_tolerance;
        uint32_t order, mode;
        Vec colour;
    };

    // What all fragments of a mesh have in common.
    struct Drawn {
        const Mesh& mesh;
        const Kind& kind;
        const plain::Surface surface;
        const int32_t bias;
        const uint32_t family;  // the depth family (see depth_code()); 0: plain, 1: flagged
        // Multiplies the distance from the eye, so a larger bias brings a mesh nearer. The lower
        // ten bits count: the largest value, 1023, gives 1 - 1023 * 0.35 / 4096 = 0.913.
        const double depth_scale;
    };

    // --- Meshes

    void draw_group(uint32_t group) {
        // Each group starts with empty depths, so a later group is drawn over an earlier one,
        // whatever their distances.
        for (auto& family : nearest_) family.assign(picture_.pixels.size(), {});
        translucent_.clear();
        order_ = 0;
        // All meshes of the group must be searched before the first is drawn, because draw_mesh()
        // uses the result to choose the depth family. Without a flagged mesh, everything is in
        // family 0.
        families_ = false;
        for (const Kind& kind : kinds)
            for (const Mesh& mesh : meshes(group, kind))
                families_ |= kind.biased && (static_cast<int32_t>(mesh.depth_bias) & 0x400);
        for (const Kind& kind : kinds)
            for (const Mesh& mesh : meshes(group, kind)) draw_mesh(mesh, kind);
        blend_translucent();
    }

    const std::vector<Mesh>& meshes(uint32_t group, const Kind& kind) const {
        return list_->meshes[group * 8 + kind.type];
    }

    void draw_mesh(const Mesh& mesh, const Kind& kind) {
        const int32_t bias = kind.biased ? static_cast<int32_t>(mesh.depth_bias) : 0;
        const Drawn drawn = {mesh,
                             kind,
                             {*list_, mesh, memory_},
                             bias,
                             families_ && (bias & 0x400) ? 1U : 0U,
                             1 - (bias & 0x3FF) * (0.35 / 4096)};
        set_scissor(list_->viewports[mesh.viewport]);
        for (uint32_t instance = 0; instance < mesh.instances; ++instance) {
            // `order_` counts triangles through the whole group and is not reset for a mesh or an
            // instance. It therefore settles the order of translucent fragments at equal depth.
            for (uint32_t i = 0; i < mesh.triangles; ++i, ++order_) {
                Triangle triangle;
                for (uint32_t corner = 0; corner < 3; ++corner) {
                    const uint32_t index = list_->indices[mesh.first_index + 3 * i + corner];
                    triangle[corner] = transformed(list_->vertices[index], drawn, instance);
                }
                draw_triangle(triangle, drawn);
            }
        }
    }

    void set_scissor(const Viewport& viewport) {
        const auto [left, right, top, bottom] = viewport.clip;
        // The negated test also catches values that are not numbers. The previous scissor then
        // stays in force.
        if (!(left <= right && top <= bottom)) return;
        const auto scale = static_cast<int32_t>(size_.scale), widen = static_cast<int32_t>(size_.widen);
        const auto whole = [](float value) { return static_cast<int32_t>(value); };
        scissor_ = {0, scale * (480 - whole(bottom)), static_cast<int32_t>(picture_.width),
                    scale * whole(bottom - top)};
        // A clip area as wide as the game's own picture leaves the widened sides open. A narrower
        // one is moved by the widening: with scale 2 and widen 20, the columns from 100 to 300
        // start at 2 * 120 = 240 and are 400 wide.
        if (left <= 0 && right >= 640) return;
        scissor_.x = scale * (widen + whole(left));
        scissor_.width = scale * (whole(right) - whole(left));
    }

    // --- Corners

    static Vec turned(const Modelview& m, const Vec& v) {
        // The rows of the matrix are the directions of the turned axes, and row 3 is the shift
        // that transformed() adds separately.
        return row(m, 0) * v.x + row(m, 1) * v.y + row(m, 2) * v.z;
    }
    static Vec row(const Modelview& m, size_t number) {
        return plain::vec(std::array{m.rows[number][0], m.rows[number][1], m.rows[number][2]});
    }

    // Three bits of the vertex change its path: 1 selects the matrix at the mesh's `projection`
    // index, which is the same for all instances, 0x40 skips the turning and 0x80 skips the shift.
    Point transformed(const Vertex& vertex, const Drawn& drawn, uint32_t instance) const {
        const bool second = vertex.bits & 1, stays_turned = vertex.bits & 0x40,
                   stays_there = vertex.bits & 0x80;
        const Modelview& modelview =
            list_->modelviews[second ? drawn.mesh.projection : drawn.mesh.modelview + instance];
        Point point;
        point.eye = plain::vec(vertex.position);
        point.normal = plain::vec(vertex.normal);
        if (!stays_turned) {
            point.eye = turned(modelview, point.eye);
            point.normal = turned(modelview, point.normal);
        }
        if (!stays_there) point.eye = point.eye + row(modelview, 3);
        // Scaling the whole position moves it along the line to the eye. Its place in the picture
        // stays the same and only its depth changes. `point.eye` itself stays unscaled.
        point.clip = projected(list_->viewports[drawn.mesh.viewport], point.eye * drawn.depth_scale);
        point.texel = {vertex.texcoord[0], vertex.texcoord[1]};
        point.diffuse = plain::vec(vertex.diffuse, 255);
        point.diffuse.w = vertex.alpha / 255.0;
        point.specular = plain::vec(vertex.specular, 255);
        point.specular.w = vertex.shininess / 255.0;
        point.second = plain::vec(vertex.ambient, 255);
        point.extra = plain::vec(vertex.extra);
        return point;
    }

    // The game looks along negative z, so w is the distance from the eye. z / w runs from -1 at
    // the near plane to 1 at the far plane. Widening enlarges `half_width` and the picture's width
    // alike, so objects keep their size in pixels.
    Vec projected(const Viewport& v, const Vec& eye) const {
        const double half_width = 320.0 + size_.widen, half_height = 240, far = 100000, near = v.clip_n;
        return {(v.clip_f * eye.x - (v.offset[0] - 320) * eye.z) / half_width,
                (v.clip_f2 * eye.y - (240 - v.offset[1]) * eye.z) / half_height,
                -(far + near) / (far - near) * eye.z - 2 * far * near / (far - near), -eye.z};
    }

    // --- Triangles

    // Cuts off the parts of a triangle that are in front of the near plane, behind the far plane or far
    // outside the picture.
    static std::vector<Vec> clipped(const Triangle& triangle) {
        // Cuts the polygon by one plane after another. Where an edge crosses a plane, a new corner
        // is added: values of 3 and -1 at its ends put it 3 / 4 of the way along. The result may
        // be empty. The two depth planes together leave no corner with a negative w, which matters
        // because place() divides by w.
        std::vector<Vec> corners = {triangle[0].clip, triangle[1].clip, triangle[2].clip};
        constexpr double around = 8;
        constexpr Vec planes[] = {{0, 0, 1, 1},       {0, 0, -1, 1},     {1, 0, 0, around},
                                  {-1, 0, 0, around}, {0, 1, 0, around}, {0, -1, 0, around}};
        for (const Vec& plane : planes) {
            const auto inside = [&](const Vec& v) { return dot(plane, v) + plane.w * v.w; };
            std::vector<Vec> left;
            for (size_t i = 0; i < corners.size(); ++i) {
                const Vec &a = corners[i], &b = corners[(i + 1) % corners.size()];
                const double at_a = inside(a), at_b = inside(b);
                if (at_a >= 0) left.push_back(a);
                if ((at_a >= 0) != (at_b >= 0)) left.push_back(mix(a, b, at_a / (at_a - at_b)));
            }
            corners = std::move(left);
        }
        return corners;
    }

    // Returns a corner's position in the picture, in units of 1/256 pixel.
    plain::Polygon::Corner place(const Vec& clip) const {
        // Corners are rounded to whole units here, so that coverage is decided in whole numbers.
        // The centre of a picture 640 pixels wide is at 0.5 * 640 * 256 = 81920.
        const auto pixels = [](double part, uint32_t size) {
            return std::llround((part * 0.5 + 0.5) * size * 256);
        };
        return {pixels(clip.x / clip.w, picture_.width), pixels(clip.y / clip.w, picture_.height)};
    }

    void draw_triangle(const Triangle& triangle, const Drawn& drawn) {
        std::vector<plain::Polygon::Corner> corners;
        for (const Vec& corner : clipped(triangle)) corners.push_back(place(corner));
        const plain::Polygon polygon(corners);
        const Viewport& viewport = list_->viewports[drawn.mesh.viewport];
        const bool mirrored = viewport.clip_f * viewport.clip_f2 < 0;
        // Triangles that face away or have no area are dropped. A viewport that flips just one
        // axis reverses the direction of all corners, so the sign is then read the other way
        // round.
        if (mirrored ? polygon.area() >= 0 : polygon.area() <= 0) return;

        const SeenTriangle seen(triangle, picture_);
        const Area all = {0, 0, static_cast<int32_t>(picture_.width), static_cast<int32_t>(picture_.height)};
        // The scissor can reach beyond the picture. Without the common area, pixels outside would
        // be used as indices into the picture.
        polygon.visit_pixels(common_area(scissor_, all), [&](const plain::Polygon::Pixel& pixel) {
            doubt(pixel.y * picture_.width + pixel.x, pixel.on_edge);
            if (pixel.covered) draw_fragment(seen, pixel.x, pixel.y, drawn);
        });
    }

    // Interpolates a triangle's values at the centre of a pixel. The pixel may lie outside the triangle.
    class SeenTriangle {
    public:
        // Uses the triangle as it was before clipping, which works even if a corner lies behind
        // the eye. Each cross product stands for the edge opposite a corner, and its product with
        // a pixel's position is that corner's weight. The object refers to the triangle and must
        // not outlive it.
        SeenTriangle(const Triangle& triangle, const PlainPicture& picture)
            : triangle_(triangle), width_(picture.width), height_(picture.height) {
            const auto flat = [&](size_t i) {
                const Vec& clip = triangle[i].clip;
                return Vec{clip.x, clip.y, clip.w};
            };
            for (size_t i = 0; i < 3; ++i) opposite_[i] = cross(flat((i + 1) % 3), flat((i + 2) % 3));
        }
        Vec at(uint32_t x, uint32_t y, Vec Point::*part) const {
            const Vec place = {(2 * x + 1) / width_ - 1, (2 * y + 1) / height_ - 1, 1};
            const double a = dot(opposite_[0], place), b = dot(opposite_[1], place),
                         c = dot(opposite_[2], place);
            // The weights have a common factor, which the division by their sum removes. As they
            // are made from x, y and w, the result is correct in perspective.
            return (triangle_[0].*part * a + triangle_[1].*part * b + triangle_[2].*part * c) *
                   (1 / (a + b + c));
        }
        Point at(uint32_t x, uint32_t y) const {
            Point point;
            for (Vec Point::*const part : Point::parts) point.*part = at(x, y, part);
            return point;
        }

    private:
        const Triangle& triangle_;
        const double width_, height_;
        std::array<Vec, 3> opposite_;
    };

    // --- Fragments

    static double logarithmic(double depth) { return std::log2(1 + depth) / 24; }

    struct Place {
        uint32_t pixel;
        double depth, eye;       // depth buffer value, and distance from the eye in the game's own unit
        double depth_tolerance;  // smaller differences in depth may be rounding errors
    };

    void doubt(uint32_t pixel, bool is_doubtful) { picture_.doubtful[pixel] |= is_doubtful; }

    // A fragment that the pattern, the alpha limit or the fog removes must not leave a depth
    // behind, so writing comes last.
    void draw_fragment(const SeenTriangle& seen, uint32_t x, uint32_t y, const Drawn& drawn) {
        if (!pattern_shows(x, y, drawn.mesh.pattern)) return;
        const auto near = [&](uint32_t column, uint32_t row) { return seen.at(column, row, &Point::clip).w; };
        const double depth = logarithmic(near(x, y));
        const double slope =
            std::abs(logarithmic(near(x + 1, y)) - depth) + std::abs(logarithmic(near(x, y + 1)) - depth);
        // The division takes the bias out of the distance again. The tolerance is about four steps
        // of the 24-bit depth, plus a part that grows with the slope of the triangle, where a
        // small shift changes the depth more.
        const Place place = {y * picture_.width + x, depth, near(x, y) / drawn.depth_scale,
                             2.5e-7 + slope / 128};
        const bool translucent = drawn.kind.type == 6;
        if (translucent ? depth >= 1 || is_behind_solid(place, drawn) : is_hidden(place, drawn)) return;

        const Point point = seen.at(x, y);
        const Vec texel = drawn.surface.is_textured() ? texel_at(seen, x, y, drawn) : Vec{};
        const Vec lit = drawn.surface.lit_colour(point, texel);
        // An alpha this close to the limit could fall on the other side of it on a graphics card.
        doubt(place.pixel, std::abs(lit.w - drawn.kind.alpha_ref) < 1e-4);
        if (lit.w <= drawn.kind.alpha_ref) return;
        const std::optional<Vec> colour = drawn.surface.in_fog(lit, point);
        if (!colour) return;
        if (translucent)
            collect(place, *colour, drawn);
        else
            draw_solid(place, *colour, drawn);
    }

    Vec texel_at(const SeenTriangle& seen, uint32_t x, uint32_t y, const Drawn& drawn) {
        const plain::Texture& texture = drawn.surface.texture();
        const Vec size = {static_cast<double>(texture.width(0)), static_cast<double>(texture.height(0))};
        const Vec at = seen.at(x, y, &Point::texel);
        // Neighbouring pixels give the size of a pixel's footprint in texels, and the longer side
        // counts: 2 texels across and 3 up give 3. The neighbours may lie outside the triangle,
        // which at() allows.
        const Vec across = (seen.at(x + 1, y, &Point::texel) - at) * size;
        const Vec up = (seen.at(x, y + 1, &Point::texel) - at) * size;
        bool is_doubtful = false;
        const Vec texel =
            texture.sample(at.x, at.y, std::sqrt(std::max(dot(across, across), dot(up, up))), is_doubtful);
        doubt(y * picture_.width + x, is_doubtful);
        return texel;
    }

    void collect(const Place& place, const Vec& colour, const Drawn& drawn) {
        // The whole bias counts for sorting, including its flag: a bias of 0x400 multiplies the
        // distance by 1 - 1024 / 65536 = 0.984. A larger bias makes a fragment sort as nearer, so
        // it is blended later.
        const double sorted = logarithmic(place.eye * (1 - drawn.bias / 65536.0));
        const uint32_t blending = list_->materials[drawn.mesh.material].word_A81;
        translucent_.push_back({place.pixel, static_cast<float>(sorted), place.depth_tolerance, order_,
                                bits(blending, 16, 2), clamp01(weighed(colour, blending))});
    }

    void draw_solid(const Place& place, const Vec& colour, const Drawn& drawn) {
        // The new depth is stored without a comparison, because draw_fragment() has already
        // dropped hidden fragments.
        if (drawn.kind.writes_depth)
            nearest_[drawn.family][place.pixel] = {whole_depth(place.depth), place.eye, drawn.depth_scale};
        const uint32_t blending = list_->materials[drawn.mesh.material].word_A81;
        const bool blended = drawn.kind.type == 5;
        blend(place.pixel, blended ? weighed(colour, blending) : colour, blended, bits(blending, 16, 2),
              drawn.surface.is_cued());
    }

    static Vec weighed(const Vec& colour, uint32_t blending) {
        // Bit 16 is also the lowest bit of the blend mode, so modes 0 and 2 are weighed by alpha
        // here, while modes 1 and 3 are not. In mode 2, a colour of 0.8 with an alpha of 0.5 adds
        // 0.4.
        if (bit(blending, 16)) return colour;
        return {colour.x * colour.w, colour.y * colour.w, colour.z * colour.w, colour.w};
    }

    static bool pattern_shows(uint32_t x, uint32_t y, uint32_t pattern) {
        static constexpr std::array<uint16_t, 32> patterns = {
            0xFFFF, 0xFBFE, 0xFAFA, 0x7ADA, 0x5A5A, 0x5258, 0x5050, 0x1040, 0x0000, 0x0401, 0x0505,
            0x8525, 0xA5A5, 0xADA7, 0xAFAF, 0xEFBF, 0xFFFF, 0xFDF7, 0xF5F5, 0xE5B5, 0xA5A5, 0xA4A1,
            0xA0A0, 0x8020, 0x0000, 0x0208, 0x0A0A, 0x1A4A, 0x5A5A, 0x5B5E, 0x5F5F, 0x7FDF};
        // The pattern repeats every 4 by 4 pixels of the picture, at any scale. The lowest row
        // uses the highest four bits: pixel (1, 0) reads bit 3 * 4 + 1 = 13.
        return bit(uint32_t{patterns[pattern % 32]}, (3 - (y & 3)) * 4 + (x & 3));
    }

    static uint32_t whole_depth(double depth) {
        return static_cast<uint32_t>(plain::clamp01(depth) * farthest + 0.5);
    }

    // True if a nearer solid fragment hides this fragment. Fragments of the same depth family are compared by
    // their biased depths, and fragments of different families by their distances from the eye.
    bool is_hidden(const Place& place, const Drawn& drawn) {
        const Nearest& own = nearest_[drawn.family][place.pixel];
        const uint32_t depth = whole_depth(place.depth);
        doubt(place.pixel, depth != own.depth && is_close(place, own.depth));
        // A fragment at the same depth is not hidden, so of two equal ones the later is drawn over
        // the earlier.
        if (depth > own.depth) return true;
        // The other family matters just for kinds that write depth, and an `eye` of 0 means that
        // it has no fragment here.
        if (!families_ || !drawn.kind.writes_depth) return false;
        const double other = nearest_[1 - drawn.family][place.pixel].eye;
        return other != 0 && is_farther(place, place.eye, other);
    }

    static bool is_close(const Place& place, uint32_t depth) {
        return std::abs(place.depth - static_cast<double>(depth) / farthest) < place.depth_tolerance;
    }

    bool is_farther(const Place& place, double eye, double other) {
        doubt(place.pixel,
              std::abs(logarithmic(eye) - logarithmic(other * 1.000001)) < place.depth_tolerance / 4);
        // The small factor keeps surfaces at the same distance from hiding each other through
        // rounding: next to 1000, a fragment is farther only beyond 1000.001.
        return eye > other * 1.000001;
    }

    bool is_behind_solid(const Place& place, const Drawn& drawn) {
        const Nearest &plain = nearest_[0][place.pixel], &flagged = nearest_[1][place.pixel];
        if (families_) {
            // The nearer of the two solid fragments decides, and a tie goes to the flagged one.
            // Two flagged fragments are compared by biased distances, and fragments of different
            // families by plain ones. Two plain fragments, or a pixel without a solid one, are
            // left to the depth test below.
            const bool by_flagged = flagged.eye != 0 && (plain.eye == 0 || flagged.eye <= plain.eye);
            const bool is_flagged = drawn.family == 1;
            if (by_flagged && is_flagged)
                return is_farther(place, place.eye * drawn.depth_scale, flagged.eye * flagged.scale);
            if (by_flagged) return is_farther(place, place.eye, flagged.eye);
            if (plain.eye != 0 && is_flagged) return is_farther(place, place.eye, plain.eye);
        }
        doubt(place.pixel, plain.depth != whole_depth(place.depth) && is_close(place, plain.depth));
        // The margin of two depth steps lets a translucent fragment that lies on a solid surface
        // show.
        return place.depth > (plain.depth + 2.0) / farthest;
    }

    // --- Colours

    void blend(uint32_t pixel, const Vec& drawn, bool blended, uint32_t mode, bool cued) {
        const Vec colour = clamp01(drawn), below = plain::colour_of(picture_.pixels[pixel]);
        const double through = 1 - colour.w;
        Vec result = colour;
        result.w = 0;
        // Mode 1 multiplies the colour with what is below and hides the background. Mode 2 adds to
        // it. The other modes let 1 - alpha of it through. They expect colours that weighed() has
        // prepared, whereas a cued solid colour is weighed here.
        if (blended && mode == 1) {
            result = colour * below;
            result.w = 0;
        } else if (blended) {
            result = colour + below * (mode == 2 ? 1 : through);
            // With an alpha of 0.25 over an untouched pixel, 0.75 of the background still shows
            // through.
            result.w = below.w * through;
        } else if (cued) {
            result = colour * colour.w + below * through;
            result.w = below.w * through;
        }
        picture_.pixels[pixel] = plain::pixel_of(result);
    }

    // Blends each pixel's fragments from far to near. Fragments at the same depth are blended in the order in
    // which the game sent them.
    void blend_translucent() {
        std::ranges::sort(translucent_, [](const Fragment& a, const Fragment& b) {
            if (a.pixel != b.pixel) return a.pixel < b.pixel;
            // A triangle gives a pixel at most one fragment, so no two entries compare as equal
            // and the result does not depend on the sorting method.
            return a.depth != b.depth ? a.depth > b.depth : a.order < b.order;
        });
        const Fragment* before = nullptr;
        for (const Fragment& fragment : translucent_) {
            // Fragments with exactly the same depth are not doubtful, because their order is
            // certain. Depths that nearly match could be sorted the other way round on a graphics
            // card.
            if (before && before->pixel == fragment.pixel && before->depth != fragment.depth)
                doubt(fragment.pixel,
                      before->depth - fragment.depth < before->depth_tolerance + fragment.depth_tolerance);
            before = &fragment;
            blend(fragment.pixel, fragment.colour, true, fragment.mode, false);
        }
    }

    const SceneSize size_;
    plain::TextureMemory memory_;
    // Points to the caller's list, and is used only while draw() runs.
    const DisplayList* list_ = nullptr;
    PlainPicture picture_;
    Area scissor_;

    // The state of the group that is being drawn.
    std::array<std::vector<Nearest>, 2> nearest_;  // index 1: meshes whose depth bias has the flag 0x400
    std::vector<Fragment> translucent_;
    bool families_ = false;
    uint32_t order_ = 0;
};

}  // namespace ivra::hikaru
