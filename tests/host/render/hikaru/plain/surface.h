// Computes a mesh's colour at a point, from its material, texture, lights and fog, for the plain renderer.
#pragma once

#include <optional>

#include "host/render/hikaru/plain/texture.h"
#include "host/render/plain/vector.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru::plain {

// A corner of a triangle, or a point on it.
struct Point {
    // Light positions are subtracted from or compared with `eye`, so both must be in the same
    // space. The eye is at its origin and looks along negative z, so fog uses -eye.z as depth.
    // `normal` may have any length, because add_light() normalizes it.
    Vec clip, eye, normal, texel;          // `texel`: the position in the texture
    Vec diffuse, specular, second, extra;  // colours; alpha is in `diffuse`, the exponent in `specular`

    static constexpr std::array parts = {&Point::eye,      &Point::normal, &Point::texel, &Point::diffuse,
                                         &Point::specular, &Point::second, &Point::extra, &Point::clip};
};

// Call lit_colour() first, with a texel from texture() if is_textured(), and then pass its result
// to in_fog(). The alpha test belongs between the two, since in_fog() can replace alpha. The
// members refer into the display list and the texture memory, so both must outlive the surface.
class Surface {
public:
    Surface(const DisplayList& list, const Mesh& mesh, const TextureMemory& memory)
        : material_(list.materials[mesh.material]),
          viewport_(list.viewports[mesh.viewport]),
          lights_(list.lightsets[mesh.lightset]),
          tables_(list.light_tables[mesh.lightset]),
          mode_(list.texheads[mesh.texhead].word_2C1 >> 29),
          texture_(memory, list.texheads[mesh.texhead]),
          blended_(mesh.polygon_type == 5 || mesh.polygon_type == 6) {}

    bool is_textured() const { return bit(material_.word_881, 19); }
    const Texture& texture() const { return texture_; }
    // in_fog() divides by `queue_p` and `queue_q`, so both must be positive. Polygon types 5 and 6
    // are left out and so keep their own alpha, which the cue would overwrite.
    bool is_cued() const {
        return viewport_.queue_behind && viewport_.queue_type == 0 && viewport_.queue_p > 0 &&
               viewport_.queue_q > 0 && !blended_;
    }

    // The colour before fog is added. Fog does not affect the alpha test.
    Vec lit_colour(const Point& at, const Vec& texel) const {
        Vec colour = base_colour(at, texel);
        const uint32_t shading = bits(material_.word_881, 16, 2);
        if (shading == 0 || lights_.lights_off() == 0xF) return colour;

        // The arithmetic on whole vectors below can change w too, so alpha is kept here and put
        // back at the end.
        const double alpha = colour.w;
        Vec light, shine;
        // Shading 1 and 2 start with ambient light. Shading 3 starts with none, and gets no
        // highlights either.
        if (shading == 1) light = vec(viewport_.ambient, 255) * at.extra;
        if (shading == 2) light = at.extra;
        // A set bit turns its light off: 0b1110 leaves only light 0.
        for (uint32_t i = 0; i < 4; ++i)
            if (!bit(lights_.lights_off(), i)) add_light(lights_.lights[i], tables_[i], at, light, shine);
        colour = colour * light;
        // Highlights are added after the multiplication, so the surface's colour does not tint
        // them. A specular component of 64/255 counts as full strength.
        if (shading != 3) colour = colour + shine * at.specular * (255 / 64.0);
        colour.w = alpha;
        return colour;
    }

    // The colour after fog and the depth cue. Empty if the depth cue hides the point completely.
    std::optional<Vec> in_fog(Vec colour, const Point& at) const {
        const double p = viewport_.queue_p, q = viewport_.queue_q, alpha = colour.w;
        // Fog needs `queue_behind` to be false and the cue needs it to be true, so a point never
        // gets both.
        const bool has_fog = bit(material_.word_881, 18) && !viewport_.queue_behind;
        const bool numbers = p > 0 && q > 0;
        if (has_fog) {
            // Fog is complete at depth clip_n / q and begins 1 / p before it. With clip_n = 5, q =
            // 0.5 and p = 0.25 it begins at 6, is half at 8 and full at 10. If p or q is not
            // positive, the amount is 0 and nothing is divided by zero.
            const double begin = numbers ? viewport_.clip_n / q - 1 / p : 0;
            colour =
                mix(colour,
                    vec(std::array{viewport_.queue_mask[0], viewport_.queue_mask[1], viewport_.queue_mask[2]},
                        255),
                    clamp01((-at.eye.z - begin) * (numbers ? p : 0)));
            colour.w = alpha;
        }
        if (is_cued()) {
            // The cue begins where fog would be complete. With the same numbers it is 0 up to
            // depth 10 and 0.5 at 12, and from 14 on the point is hidden.
            const double cue = clamp01((-at.eye.z - viewport_.clip_n / q) * p);
            if (cue >= 1) return {};
            // This replaces the surface's alpha and does not multiply it.
            colour.w = 1 - cue;
        }
        return colour;
    }

private:
    Vec base_colour(const Point& at, const Vec& texel) const {
        const double alpha = at.diffuse.w;
        const bool alpha_mode = bit(material_.word_881, 20);
        const auto with_alpha = [](Vec colour, double its_alpha) {
            colour.w = its_alpha;
            return colour;
        };
        if (!is_textured()) {
            // Alpha serves as the weight between the two material colours here, so the result
            // itself is opaque.
            if (alpha_mode) return with_alpha(mix(at.diffuse, at.second, alpha), 1);
            return at.diffuse;
        }
        // This comes before the switch, so the alpha mode overrides the texture mode.
        if (alpha_mode) return with_alpha(mix(at.diffuse, texel, alpha), texel.w);
        switch (mode_) {
            case 1: return with_alpha(mix(at.diffuse, texel, texel.w), alpha);
            case 2: return with_alpha(texel * at.second, texel.w * alpha);
            case 4: return with_alpha(at.diffuse, texel.w * alpha);
            // Each component of the texel is the weight for the same component of the two material
            // colours.
            case 5: return with_alpha(mix(at.diffuse, at.second, texel), texel.w * alpha);
            default: return with_alpha(texel, texel.w * alpha);
        }
    }

    static void add_light(const Light& light, const std::array<uint16_t, 16>& table, const Point& at,
                          Vec& diffuse, Vec& specular) {
        const Vec colour = vec(light.diffuse, 255), direction = vec(light.direction);
        const bool has_place = light.flags & Light::PositionSet;
        const bool has_direction = light.flags & Light::DirectionSet;
        const bool everywhere =
            light.attenuation_type() == 0 && light.attenuation[0] == 1 && light.attenuation[1] == 1;
        // Such a light works as ambient light: it adds its whole colour, whatever the normal, and
        // no highlight. Returning here also avoids dividing by a length of zero below.
        if (everywhere && has_direction && dot(direction, direction) == 0) {
            diffuse = diffuse + colour;
            return;
        }
        // A light with a position shines from that position. Exception: if the light has a constant strength
        // and also a direction, its direction is used.
        const bool from_place = has_place && !(everywhere && has_direction);
        const Vec way = from_place ? vec(light.position) - at.eye : direction;
        // If the direction is used, this is the length of that vector, and the attenuation below
        // depends on it.
        const double distance = std::sqrt(dot(way, way));
        const Vec towards = way * (1 / distance), normal = normalized(at.normal);

        double strength = 1;
        if (!everywhere) {
            const double squared = distance * distance;
            // For example, type 1 with the values -0.05 and -18 gives -0.05 * (16 - 18) = 0.1 at
            // distance 4, and nothing once the squared distance reaches 18.
            const std::array by_type = {distance, squared, 1 / distance, 1 / squared};
            strength =
                clamp01(light.attenuation[0] * (by_type[light.attenuation_type()] + light.attenuation[1]));
        }
        constexpr uint32_t cone = Light::SpotSet | Light::ConeOn;
        if (from_place && (light.flags & cone) == cone) {
            // The cosine of the angle to the cone's axis, less the cosine at the edge: 0 at the
            // edge, and larger towards the middle. `spot` points away from the light and `towards`
            // points to it, hence the -1.
            const double inside = dot(towards, normalized(vec(light.spot) * -1)) - light.cone[0];
            const double where = 15 * clamp01(inside * light.cone[1]);
            // At most 14, so that `point + 1` stays within the 16 entries. 7.25 mixes three
            // quarters of entry 7 with a quarter of entry 8, and 15 gives entry 14 a share of 0.
            // An entry of 1024 is full strength.
            const auto point = std::min(static_cast<size_t>(where), size_t{14});
            const double share = where - static_cast<double>(point);
            strength *= where == 0 ? 0 : (table[point] * (1 - share) + table[point + 1] * share) / 1024;
        }
        const double facing = dot(normal, towards);
        // The ambient part is also added where the surface faces away from the light, but
        // attenuation and the cone still weaken it.
        diffuse = diffuse + colour * (strength * (std::max(facing, 0.0) + light.ambient_index() / 16.0));

        const Vec mirrored = normal * (2 * facing) - towards;
        const double shine = dot(mirrored, normalized(at.eye) * -1);
        // Surfaces that face away get no highlight, and pow() only sees a positive base.
        // `specular.w` holds the exponent divided by 255.
        if (facing > 0 && shine > 0)
            specular = specular + colour * (strength * std::pow(shine, 255 * at.specular.w));
    }

    const Material& material_;
    const Viewport& viewport_;
    const LightSet& lights_;
    const LightTable& tables_;
    const uint32_t mode_;  // how texture and material are mixed
    const Texture texture_;
    const bool blended_;
};

}  // namespace ivra::hikaru::plain
