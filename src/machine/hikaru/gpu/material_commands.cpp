// Materials and textures.
#include <cstdio>
#include <vector>

#include "base/log.h"
#include "base/text.h"
#include "machine/hikaru/gpu/command_processor.h"

namespace ivra::hikaru {

namespace {

using Processor = CommandProcessor;
using enum CommandRow::Flag;

// Takes the bytes in memory order: on a little-endian machine 0x00332211 gives 0x11, 0x22, 0x33,
// and the top byte is dropped.
std::array<uint8_t, 3> colour(uint32_t word) {
    const auto all = std::bit_cast<std::array<uint8_t, 4>>(word);
    return {all[0], all[1], all[2]};
}

// --- The current material. Each command also sets its own bit in set_flags.

void set_diffuse(Processor& processor, const Command& c) {
    // ListBuilder::add_vertex paints from the current material, so the new colour shows in
    // vertices pushed from now on. Vertices that are already in the slots get it when the next
    // mesh is opened.
    processor.state.current_material.diffuse = colour(c[1]);
    processor.state.current_material.set_flags |= 1 << 0;
}

void set_ambient(Processor& processor, const Command& c) {
    processor.state.current_material.ambient = colour(c[1]);
    processor.state.current_material.set_flags |= 1 << 1;
}

void set_specular(Processor& processor, const Command& c) {
    processor.state.current_material.specular = colour(c[1]);
    // The top byte, which colour() drops, is the shininess: 0x40332211 gives 0x40.
    processor.state.current_material.shininess = static_cast<uint8_t>(c[1] >> 24);
    processor.state.current_material.set_flags |= 1 << 2;
}

void set_extra(Processor& processor, const Command& c) {
    // The first value comes from the upper half of the command's first word, the other two from
    // the second word, lower half first. The words 0x00FF0691 and 0x00200010 give 0xFF, 0x10,
    // 0x20.
    processor.state.current_material.extra = {c.high(0), c.low(1), c.high(1)};
    processor.state.current_material.set_flags |= 1 << 3;
}

// Stores the command's whole first word in the member `word`, and marks it with bit `flag`. The
// command's number stays in the low bits, so readers must pick their fields by bit position.
template <auto word, unsigned flag>
void set_material_word(Processor& processor, const Command& c) {
    processor.state.current_material.*word = c[0];
    processor.state.current_material.set_flags |= 1 << flag;
}
// Bits 4 to 7 follow the bits 0 to 3 that the colour setters above use, so no two of these
// functions share a bit in set_flags.
constexpr auto set_word_081 = set_material_word<&Material::word_081, 4>;
constexpr auto set_word_881 = set_material_word<&Material::word_881, 5>;
constexpr auto set_word_A81 = set_material_word<&Material::word_A81, 6>;
constexpr auto set_word_C81 = set_material_word<&Material::word_C81, 7>;

// Works like set_material_word, but on the current texhead, which has a set_flags of its own; its
// bits therefore start again at 0.
template <auto word, unsigned flag>
void set_texhead_word(Processor& processor, const Command& c) {
    processor.state.current_texhead.*word = c[0];
    processor.state.current_texhead.set_flags |= 1 << flag;
}
constexpr auto set_word_0C1 = set_texhead_word<&Texhead::word_0C1, 0>;
constexpr auto set_word_2C1 = set_texhead_word<&Texhead::word_2C1, 1>;
constexpr auto set_word_4C1 = set_texhead_word<&Texhead::word_4C1, 2>;

void set_panning(Processor& processor, const Command& c) {
    // The mask keeps the index between 0 and 3. Both values are signed and in units of 1/16 texel;
    // they are added when texture coordinates are pushed, so coordinates that are already set do
    // not move.
    processor.state.tex_pan[c.immediate() & 3] = {c.signed_low(1), c.signed_high(1)};
}

void set_alpha_threshold(Processor& processor, const Command& c) {
    // The mask keeps the index between 0 and 63. The whole second word is stored, undivided.
    processor.state.alpha_thresholds[c.immediate() & 0x3F] = c[1];
}

// --- The tables of committed records. A record's index is the command's number plus the table's base.

template <class Record>
struct Table {
    // The member pointers say which parts of CommandState belong together, so that set_base,
    // commit and recall are written once and serve materials and texheads alike.
    const char* name;
    // The vector's size is the limit that commit and recall check against; neither of them makes
    // it grow.
    std::vector<Record> CommandState::*records;
    Record CommandState::*current;
    // Added to the number in commit and recall commands. Moving it lets the same command numbers
    // reach other records.
    uint32_t CommandState::*base;
};
constexpr Table<Material> materials = {"material", &CommandState::materials, &CommandState::current_material,
                                       &CommandState::material_base};
constexpr Table<Texhead> texheads = {"texhead", &CommandState::texheads, &CommandState::current_texhead,
                                     &CommandState::texhead_base};

// Changes no record and not the current one; it moves the window for later commits and recalls.
// The texhead base also counts for push_three_texcoords.
template <const auto& table>
void set_base(Processor& processor, const Command& c) {
    processor.state.*table.base = c.immediate();
}

template <const auto& table>
void commit(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    auto& records = state.*table.records;
    // With base 100, a command with number 5 means record 105.
    const uint32_t number = c.immediate() + state.*table.base;
    // A number past the end leaves the table as it is. The current record stays current after a
    // commit, with its set_flags, so a following commit can store a variant after changing a few
    // fields.
    if (number < records.size())
        records[number] = state.*table.current;
    else
        log_once_printf(stderr, "ERROR: CP: %s commit index exceeds MAX (%u >= %zu), skipping\n", table.name,
                        number, records.size());
}

template <const auto& table>
void recall(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    const auto& records = state.*table.records;
    const uint32_t number = c.immediate() + state.*table.base;
    // This is a copy, set_flags included: later setters change the current record, and the table
    // keeps its own until the next commit. If the number is too large, the previous current record
    // stays in use.
    if (number < records.size())
        state.*table.current = records[number];
    else
        log_once_printf(stderr, "ERROR: CP: %s recall index exceeds MAX (%u >= %zu), skipping\n", table.name,
                        number, records.size());
}

// The commit rows have the mask 0x1FF, which leaves out bit 12, so they name this test as well.
bool lacks_bit_12(const Command& c) {
    return !bit(c[0], 12);
}

// Bit 12 is part of the mask 0x11FF and tells recall (0x1083, 0x10C3) from set base (0x0083,
// 0x00C3). The rows that set material fields have KeepsMesh, while texture rows do not: colours
// are copied into vertices, but a mesh has one texhead, filed when it is opened.
constexpr CommandRow rows[] = {
    {0x091, 0xFFF, KeepsMesh, set_diffuse, 0xFFFFF800,
     [](const Command& c) { return format_text("mat: set diffuse [%08X]", c[1]); }},
    {0x291, 0xFFF, KeepsMesh, set_ambient, 0xFFFFF800,
     [](const Command& c) { return format_text("mat: set ambient [%08X]", c[1]); }},
    {0x491, 0xFFF, KeepsMesh, set_specular, 0xFFFFF800,
     [](const Command& c) { return format_text("mat: set specular [%X]", c[1]); }},
    {0x691, 0xFFF, KeepsMesh, set_extra, 0xF800,
     [](const Command& c) {
         // Prints the upper half of the second word before the lower, while set_extra stores them
         // the other way round.
         return format_text("mat: set unknown [%X %X %X]", c.high(0), c.high(1), c.low(1));
     }},
    {0xA91, 0xFFF, KeepsMesh, set_word_A81, 0xFFFCF000,
     [](const Command& c) {
         // The handler is the one of 0xA81, which stores the first word, so both commands set the
         // same field and flag.
         return format_text("mat: set blending mode [mode=%u], second word dropped [%08X]", c.immediate() & 3,
                            c[1]);
     }},
    {0x081, 0xFFF, KeepsMesh, set_word_081, 0xFFF0E000,
     [](const Command&) { return format_text("mat: set unknown"); }},
    {0x881, 0xFFF, KeepsMesh, set_word_881, 0xF000,
     [](const Command& c) {
         return format_text("mat: set flags [mode=%u zblend=%u tex=%u alpha=%u highl=%u y=%u x=%u X=%02X]",
                            c.immediate() & 3, bits(c[0], 18, 1), bits(c[0], 19, 1), bits(c[0], 20, 1),
                            bits(c[0], 21, 1), bits(c[0], 22, 1), bits(c[0], 23, 1), c[0] >> 24);
     }},
    {0xA81, 0xFFF, KeepsMesh, set_word_A81, 0xFFFCF000,
     [](const Command& c) { return format_text("mat: set blending mode [mode=%u]", c.immediate() & 3); }},
    {0xC81, 0xFFF, KeepsMesh, set_word_C81, 0xFFC0F000,
     [](const Command& c) {
         return format_text("mat: set unknown [%x %X]", bits(c[0], 21, 1), c.immediate() & 0x1F);
     }},
    {0x1083, 0x11FF, 0, recall<materials>, 0xFF00E000,
     [](const Command& c) { return format_text("mat: recall @base+%u", c.immediate()); }},
    {0x0083, 0x11FF, 0, set_base<materials>, 0xE000,
     [](const Command& c) { return format_text("mat: set base %u", c.immediate()); }},
    {0x084, 0x1FF, 0, commit<materials>, 0xFF00E000,
     [](const Command& c) { return format_text("mat: commit @base+%u", c.immediate()); }, lacks_bit_12},
    {0x154, 0x1FF, 0, set_alpha_threshold, 0xFFC0F000,
     [](const Command& c) {
         // Splits the second word for display; the handler stores it whole.
         return format_text("mat: set alpha thresh [%u (%X %X)]", c.immediate() & 0x3F, c[1] & 0xFF,
                            c[1] >> 8);
     }},

    {0x0C1, 0x7FF, 0, set_word_0C1, 0xF00CF800,
     [](const Command& c) {
         return format_text("tex: set bias [mode=%u %X]", c.immediate() & 0xF, bits(c[0], 20, 8));
     }},
    {0x2C1, 0x7FF, 0, set_word_2C1, 0x3800,
     [](const Command& c) {
         // A size field of 3 means 16 << 3 = 128 texels. The same two fields, at bits 16 and 19,
         // give the divisor for texture coordinates in set_texcoord.
         return format_text("tex: set format [%ux%u fmt=%u mode=%u wrap=(%u %u|%u %u) unk=%X]",
                            16u << bits(c[0], 16, 3), 16u << bits(c[0], 19, 3), bits(c[0], 26, 3), c[0] >> 29,
                            bits(c[0], 22, 1), bits(c[0], 23, 1), bits(c[0], 24, 1), bits(c[0], 25, 1),
                            bits(c[0], 14, 2));
     }},
    {0x4C1, 0x7FF, 0, set_word_4C1, 0xE000,
     [](const Command& c) {
         return format_text("tex: set slot [bank=%u (%X,%X)]", bits(c[0], 12, 1), c.immediate() & 0xFF,
                            c[0] >> 24);
     }},
    {0x10C3, 0x11FF, 0, recall<texheads>, 0xFF00E000,
     [](const Command& c) { return format_text("tex: recall @base+%u", c.immediate()); }},
    {0x00C3, 0x11FF, 0, set_base<texheads>, 0xE000,
     [](const Command& c) { return format_text("tex: set base %u", c.immediate()); }},
    {0x0C4, 0x1FF, 0, commit<texheads>, 0xFF00E000,
     [](const Command& c) { return format_text("tex: commit @base+%u", c.immediate()); }, lacks_bit_12},
    {0x0D1, 0x1FF, 0, set_panning, 0xFFFCF000,
     [](const Command& c) {
         // Shown in the stored units of 1/16 texel, so +8 is half a texel.
         return format_text("tex: set panning [%X %+d %+d]", c.immediate() & 3u, c.signed_low(1),
                            c.signed_high(1));
     }},
};

}  // namespace

// The span points to a constant table that lives as long as the program, so it can be kept.
std::span<const CommandRow> material_commands() {
    return rows;
}

}  // namespace ivra::hikaru
