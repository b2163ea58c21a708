// Lights, and light sets. Four lights make a set, and each mesh is lit by one set.
#include <cmath>

#include "base/log.h"
#include "base/text.h"
#include "machine/hikaru/gpu/command_processor.h"

namespace ivra::hikaru {

namespace {

using Processor = CommandProcessor;

// --- The current light

void set_flag(Light& light, Light::Flag flag, bool on = true) {
    light.flags = on ? light.flags | flag : light.flags & ~flag;
}

void set_bits(Light& light, unsigned low, unsigned count, uint32_t value) {
    // Cuts off higher bits of `value`, so they cannot spill into neighbouring fields. With low = 7
    // and count = 4, the value 0x13 stores 3 in bits 7 to 10.
    const uint32_t mask = (1u << count) - 1;
    light.flags = (light.flags & ~(mask << low)) | (value & mask) << low;
}

void set_diffuse(Processor& processor, const Command& c) {
    Light& light = processor.state.current_light;
    // The second word packs three 10-bit parts, from the lowest bits up.
    const auto part = [&](unsigned low) { return static_cast<uint16_t>(bits(c[1], low, 10)); };
    light.diffuse = {part(0), part(10), part(20)};
    set_bits(light, 7, 4, c.immediate());  // ambient_index() reads these bits
    set_bits(light, 11, 1, bits(c[0], 23, 1));
    set_flag(light, Light::DiffuseSet);
}

float cone_cosine(const Command& c) {
    // The low half is a fraction with 15 binary places: 0x4000 is 0.5.
    return std::ldexp(static_cast<float>(c.low(1)), -15);
}

void set_cone(Processor& processor, const Command& c) {
    Light& light = processor.state.current_light;
    // The sharpness is a tiny floating-point number: 4 bits of fraction and 4 bits of exponent. An
    // upper half of 0x0038 has fraction 8 and exponent 3, which gives (1 + 8/16) * 2^3 = 12.
    const float sharpness = 1 + static_cast<float>(bits(c[1], 16, 4)) / 16;
    light.cone = {cone_cosine(c), std::ldexp(sharpness, static_cast<int>(bits(c[1], 20, 4)))};
    // The bit is inverted: 1 turns the cone off. `ConeSet` is set either way, because it records
    // that the command was given.
    set_flag(light, Light::ConeOn, !bit(c[0], 24));
    set_flag(light, Light::ConeSet);
}

void set_attenuation(Processor& processor, const Command& c) {
    Light& light = processor.state.current_light;
    light.attenuation = {c.real(1), c.real(2)};
    set_bits(light, 5, 2, c.immediate());  // attenuation_type() reads these bits
    // The old position and direction keep their values but no longer count as set. So a list has
    // to send the attenuation first and the vectors after it; in the other order these flags would
    // be lost. The flag for `spot` is not touched.
    set_flag(light, Light::PositionSet, false);
    set_flag(light, Light::DirectionSet, false);
    set_flag(light, Light::AttenuationSet);
}

// Sets either the light's `position` or the vector that `aimed` points to. The command's first word says
// which. Callers pass `direction` or `spot` as `aimed`.
void set_vector(Processor& processor, const Command& c, std::array<float, 3> Light::*aimed,
                Light::Flag aimed_set) {
    Light& light = processor.state.current_light;
    const std::array<float, 3> vector = {c.real(1), c.real(2), c.real(3)};
    // Bits 12 to 19 choose the destination. Any other value is logged, and the light stays
    // unchanged.
    switch (c[0] & 0xFF000) {
        case 0x10000:
        case 0x16000: light.position = vector; return set_flag(light, Light::PositionSet);
        case 0x08000: light.*aimed = vector; return set_flag(light, aimed_set);
        default:
            log_once_printf(stderr, "ERROR: CP @%08X: unhandled light 161 param: %08X\n", c.address, c[0]);
    }
}

void set_vector_9(Processor& processor, const Command& c) {
    set_vector(processor, c, &Light::direction, Light::DirectionSet);
}

void set_vector_B(Processor& processor, const Command& c) {
    set_vector(processor, c, &Light::spot, Light::SpotSet);
}

// --- The tables

void commit_light(Processor& processor, const Command& c) {
    // Stores a copy, so later commands can change the current light without touching the table.
    // The current light is not cleared: the next light starts with the values of this one. The
    // mask keeps the number below 1024.
    processor.state.lights[c.immediate() & 0x3FF] = processor.state.current_light;
}

void set_table(Processor& processor, const Command& c) {
    // Two bits choose one of four tables, and five bits choose one of its 32 entries.
    processor.state.light_table[bits(c[0], 24, 2)][c.immediate() & 0x1F] = c[1];
}

std::array<uint16_t, 4> light_numbers(const Command& c) {
    const auto number = [](uint16_t half) { return static_cast<uint16_t>(half & 0x3FF); };
    // Each word holds two numbers, the low half first: 0x00020001 gives lights 1 and 2. The 10-bit
    // mask keeps them in the range that commit_light() can write.
    return {number(c.low(1)), number(c.high(1)), number(c.low(2)), number(c.high(2))};
}

void commit_lightset(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    // The base is added after the mask, so the sum can pass the end of the table and needs the
    // check below.
    const uint32_t number = (c.immediate() & 0xFF) + state.lightset_base, size = state.lightsets.size();
    if (number >= size) {
        log_once_printf(stderr, "ERROR: CP: lightset commit index exceeds MAX (%u >= %u), skipping\n", number,
                        size);
        return;
    }
    // Stores the numbers of the lights, not the lights themselves. A light committed after this
    // but before the recall is therefore the one that is used.
    state.lightsets[number] = {light_numbers(c), true};
}

void recall_lightset(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    const uint32_t number = (c.immediate() & 0xFF) + state.lightset_base, size = state.lightsets.size();
    // Shifted by one, because bit 0 of `valid_mask` says whether the set was committed. Mask 5
    // becomes 0b1010, and 0b1011 for a committed set.
    const uint32_t lights_off = bits(c[0], 24, 4) << 1;
    if (number >= size) {
        log_once_printf(stderr, "ERROR: CP: lightset recall index exceeds MAX (%u >= %u), skipping\n", number,
                        size);
        return;
    }
    // From here on the old set is gone. A set that was not committed leaves empty lights with bit
    // 0 clear, while a number out of range, handled above, keeps the previous set.
    state.current_lightset = {};
    state.current_lightset.valid_mask = lights_off;
    const CommandState::LightNumbers& set = state.lightsets[number];
    if (!set.committed) {
        log_once_printf(stderr, "ERROR: CP: lightset %u recalled before it is committed\n", number);
        return;
    }
    state.current_lightset.valid_mask |= 1;
    // Copies the lights as they are now, so a later commit_light() does not change the current
    // set.
    for (size_t i = 0; i < set.lights.size(); ++i)
        state.current_lightset.lights[i] = state.lights[set.lights[i]];
}

// Sets the base of the light sets, and recalls a light set. The command has a single number for both
// purposes. For example, 5 sets the base to 5, and then recalls light set 5 + 5 = 10.
void set_lightset_base(Processor& processor, const Command& c) {
    // The base must change first, because recall_lightset() adds it. It stays changed even if the
    // recall is skipped.
    processor.state.lightset_base = c.immediate() & 0xFF;
    recall_lightset(processor, c);
}

// Some commands share their low 9 bits, and a wider mask tells them apart: bit 10 separates
// diffuse from cone, bit 9 separates the two vectors, and bit 12 separates recalling a set from
// setting the base. Where a row ends with a second function, that function finds words with bits
// that the handler does not use, such as bits 30 and 31 above the three diffuse parts.
constexpr CommandRow rows[] = {
    {0x051, 0x7FF, 0, set_diffuse, 0xFF70F000,
     [](const Command& c) { return format_text("lit: set diffuse [%X amb=%u]", c[1], c.immediate() & 0xF); },
     [](const Command& c) { return c[1] > 0x3FFFFFFF; }},
    {0x451, 0x7FF, 0, set_cone, 0xFEFFF000,
     [](const Command& c) {
         return format_text("lit: set cone [%s cos_out=%.3f w=%02X]", bit(c[0], 24) ? "none" : "on",
                            cone_cosine(c), bits(c[1], 16, 8));
     }},
    {0x061, 0x1FF, 0, set_attenuation, 0xFFFCF000,
     [](const Command& c) {
         // Prints the same two bits that set_attenuation() stores.
         return format_text("lit: set attenuation [%u p=%f q=%f]", c.immediate() & 3, c.real(1), c.real(2));
     }},
    {0x961, 0xFFF, 0, set_vector_9, 0xFFFE0000,
     [](const Command& c) {
         return format_text("lit: set vector 9 [%f %f %f]", c.real(1), c.real(2), c.real(3));
     }},
    {0xB61, 0xFFF, 0, set_vector_B, 0xFFFE0000,
     [](const Command& c) {
         return format_text("lit: set vector B [%f %f %f]", c.real(1), c.real(2), c.real(3));
     }},
    {0x104, 0x1FF, 0, commit_light, 0xFC00F000,
     [](const Command& c) { return format_text("lit: commit @%u", c.immediate() & 0x3FF); }},
    {0x194, 0x1FF, 0, set_table, 0xFCE0F000,
     [](const Command& c) {
         return format_text("light: set table [%u:%u lo=%X hi=%X]", bits(c[0], 24, 2), c.immediate() & 0x1F,
                            c.high(1), c.low(1));
     }},
    {0x1043, 0x11FF, 0, recall_lightset, 0xF000E000,
     [](const Command& c) {
         return format_text("lit: recall set @base+%u [mask=%X]", c.immediate() & 0xFF, c[0] >> 24);
     }},
    {0x0043, 0x11FF, 0, set_lightset_base, 0xF000E000,
     [](const Command& c) { return format_text("lit: set set base %u", c.immediate() & 0xFF); }},
    {0x064, 0x1FF, 0, commit_lightset, 0xFF00E000,
     [](const Command& c) {
         const auto lights = light_numbers(c);
         return format_text("lit: commit set @base+%u [%u %u %u %u]", c.immediate() & 0xFF, lights[0],
                            lights[1], lights[2], lights[3]);
     },
     [](const Command& c) { return !bit(c[0], 12) || ((c[1] | c[2]) & 0xFC00FC00) != 0; }},
};

}  // namespace

// The table has static storage, so the span stays valid for the whole run.
std::span<const CommandRow> light_commands() {
    return rows;
}

}  // namespace ivra::hikaru
