/*
 * Formats viewports, textures and light sets as text. The functions only read their records;
 * describe_texhead() also reports a texture without a valid slot on stderr.
 */
#include "machine/hikaru/gpu/describe.h"

#include <cstdio>

#include "base/bytes.h"
#include "base/text.h"

namespace ivra::hikaru {

std::string describe_viewport(const Viewport& v) {
    return format_text(
        "clip=(%6.3f %6.3f %6.3f %6.3f %6.3f %6.3f) offs=(%6.3f %6.3f) depth=(%u %6.3f %6.3f) "
        "dq=(behind=%u type=%u unk=%u mask=%02X%02X%02X%02X P=%g Q=%g)",
        v.clip[0], v.clip[1], v.clip[2], v.clip[3], v.clip_f, v.clip_n, v.offset[0], v.offset[1],
        v.depth_func & 7, v.depth_range[1], v.depth_range[0], v.queue_behind, v.queue_type, v.queue_bit16,
        v.queue_mask[3], v.queue_mask[2], v.queue_mask[1], v.queue_mask[0], v.queue_p, v.queue_q);
}

std::string describe_texhead(const Texhead& texhead) {
    static constexpr const char* formats[] = {"ABGR1555", "ABGR4444", "I4      ", "???3??? ",
                                              "LA8     ", "???5??? ", "???6??? ", "???7??? "};
    TexelArea area = texhead.first_level();
    // For slot numbers below the first column or row, the unsigned subtraction in first_level()
    // wraps: column 0x7F would give x = 0xFFFFFFF0. Such a position is printed as 0.
    if (!texhead.has_slot()) {
        area.x = area.y = 0;
        std::fprintf(stderr, "ERROR: GPU: invalid slot %X,%X\n", texhead.slot_x(), texhead.slot_y());
    }
    // The offset is in bytes from the start of the bank, at two bytes per texel. Slot (81,C1) lies
    // at x = 16, y = 16, which gives (16 * 2048 + 16) * 2 = 0x10020.
    return format_text(
        "[bank=%X slot=(%2X,%2X) pos=(%3X,%3X) -> offs=%08X] [size=%3ux%3u format=%s] 0C1=%08X 2C1=%08X "
        "mode=%u",
        area.bank, texhead.slot_x(), texhead.slot_y(), area.x, area.y,
        (area.y * TexelArea::bank_width + area.x) * 2, area.width, area.height, formats[texhead.format()],
        texhead.word_0C1, texhead.word_2C1, texhead.word_2C1 >> 29);
}

std::string describe_light(const LightSet& lightset) {
    std::string text;
    for (uint32_t i = 0; i < lightset.lights.size(); ++i) {
        // With valid_mask = 0x1D, lights_off() is 0xE, so only light 0 is printed. If all four are
        // off, the text is empty.
        if (bit(lightset.lights_off(), i)) continue;
        const Light& light = lightset.lights[i];
        // Reduces a flag to 0 or 1, since the masked value of ConeOn, for example, would print as
        // 8192.
        const auto flag = [&](Light::Flag f) { return light.flags & f ? 1 : 0; };
        text += format_text(
            "%u (%+10.3f %+10.3f) dir=%u (%+10.3f %+10.3f %+10.3f) pos=%u (%+10.3f %+10.3f %+10.3f) "
            "[%u %03X %03X %03X] spot=%u (%+10.3f %+10.3f %+10.3f) cone=%u (%.3f %.3f)\n",
            light.attenuation_type(), light.attenuation[0], light.attenuation[1], flag(Light::DirectionSet),
            light.direction[0], light.direction[1], light.direction[2], flag(Light::PositionSet),
            light.position[0], light.position[1], light.position[2], light.ambient_index(), light.diffuse[0],
            light.diffuse[1], light.diffuse[2], flag(Light::SpotSet), light.spot[0], light.spot[1],
            light.spot[2], flag(Light::ConeOn), light.cone[0], light.cone[1]);
    }
    return text;
}

}  // namespace ivra::hikaru
