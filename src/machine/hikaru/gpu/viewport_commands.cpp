// Viewports and their stack, matrices, and the settings for combining 3D pictures and layers.
#include "base/log.h"
#include "base/text.h"
#include "machine/hikaru/gpu/command_processor.h"

namespace ivra::hikaru {

namespace {

using Processor = CommandProcessor;

// Masking to three bits keeps the number between 0 and 7.
uint32_t viewport_number(const Command& c) {
    return c.immediate() & 7;
}

float low(const Command& c, unsigned word) {
    return static_cast<float>(c.signed_low(word));
}
float high(const Command& c, unsigned word) {
    return static_cast<float>(c.signed_high(word));
}

// --- The edited viewport

void set_clip_z(Processor& processor, const Command& c) {
    // Like the other setters of this group, this changes only the edited viewport. Drawing state
    // gets the values after commit_viewport has copied them to a numbered viewport and
    // recall_viewport has made that one active. set_flags records which groups of settings the
    // program has given.
    Viewport& viewport = processor.state.edited_viewport;
    viewport.clip_f = c.real(1);
    viewport.clip_f2 = c.real(2);
    viewport.clip_n = c.real(3);
    viewport.set_flags |= Viewport::ClipZ;
}

void set_clip_xy(Processor& processor, const Command& c) {
    Viewport& viewport = processor.state.edited_viewport;
    // The low halves of words 2 and 3 come first, then their high halves, so each word holds one
    // value of either pair.
    viewport.clip = {low(c, 2), low(c, 3), high(c, 2), high(c, 3)};
    viewport.offset = {low(c, 1), high(c, 1)};
    viewport.set_flags |= Viewport::ClipXY;
}

void set_depth(Processor& processor, const Command& c) {
    Viewport& viewport = processor.state.edited_viewport;
    // The range is stored with word 2 before word 1, the reverse of their order in the command.
    viewport.depth_range = {c.real(2), c.real(1)};
    viewport.depth_func = c[3] >> 29;
    viewport.set_flags |= Viewport::Depth;
}

void set_depth_queue(Processor& processor, const Command& c) {
    Viewport& viewport = processor.state.edited_viewport;
    viewport.queue_type = bits(c[0], 18, 3);
    viewport.queue_behind = bits(c[0], 17, 1);
    viewport.queue_bit16 = bits(c[0], 16, 1);
    viewport.queue_mask = std::bit_cast<std::array<uint8_t, 4>>(c[1]);
    viewport.queue_p = c.real(2);
    viewport.queue_q = c.real(3);
    viewport.set_flags |= Viewport::DepthQueue;
}

void set_ambient(Processor& processor, const Command& c) {
    Viewport& viewport = processor.state.edited_viewport;
    viewport.ambient = {c.high(0), c.low(1), c.high(1)};
    viewport.set_flags |= Viewport::Ambient;
}

void set_clear_colour(Processor& processor, const Command& c) {
    Viewport& viewport = processor.state.edited_viewport;
    viewport.clear_colour = std::bit_cast<std::array<uint8_t, 4>>(c[1]);
    // Only bit 24 of the word decides the last component, which becomes 0 or 255. The other seven
    // bits of that byte are ignored.
    viewport.clear_colour[3] = bit(c[1], 24) ? 0xFF : 0;
    viewport.set_flags |= Viewport::ClearColour;
    // Unlike the other viewport settings, the clear colour takes effect in the state at once,
    // without a commit or recall. It is copied after the last component has been replaced.
    processor.state.clear_colour = viewport.clear_colour;
}

// --- Committed viewports

void commit_viewport(Processor& processor, const Command& c) {
    // The edited viewport keeps its values and flags, so the next one can be made by changing only
    // what differs. Later edits do not reach the committed copy.
    processor.state.viewports[viewport_number(c)] = processor.state.edited_viewport;
}

// The values of bits 12 to 15 of the command. recall_viewport stops on any others.
enum RecallVariant { Recall = 0, Push = 2, Pop = 4 };

void recall_viewport(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    const uint32_t variant = bits(c[0], 12, 4);
    if (variant == Pop) {
        if (state.viewport_depth == 0) processor.fatal("viewport stack empty", c[0]);
        // The depth is the number of saved viewports, so it is lowered first and then names the
        // newest one. A pop ignores the viewport number in the command.
        state.active_viewport = state.viewport_stack[--state.viewport_depth];
        return;
    }
    if (variant == Push) {
        // The last entry of the array is never filled: an array of 4 would accept three pushes and
        // refuse the fourth.
        if (state.viewport_depth + 1 == state.viewport_stack.size())
            processor.fatal("viewport stack full", c[0]);
        // The active viewport is saved before the recall below replaces it, so a push is also a
        // recall.
        state.viewport_stack[state.viewport_depth++] = state.active_viewport;
    } else if (variant != Recall) {
        processor.fatal("instruction form not known", c[0]);
    }
    state.active_viewport = state.viewports[viewport_number(c)];
}

// Used for descriptions, so a form that is not known gets a name here instead of stopping the
// program.
const char* recall_name(const Command& c) {
    switch (bits(c[0], 12, 4)) {
        case Recall: return "";
        case Push: return "push";
        case Pop: return "pop";
        default: return "unknown";
    }
}

// --- Matrices

// True if the command sets a row of an object's matrix. This matrix is multiplied by the camera's matrix.
bool is_object_row(const Command& c) {
    // Bit 13 must be set, and bits 12 and 15 clear. Bit 14 is left out of the test because
    // set_matrix_row reads it separately, so both 0x2000 and 0x6000 match.
    return (c[0] & 0xB000) == 0x2000;
}

void set_matrix_row(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    const uint32_t number = c.immediate() & 3;
    // The command carries three numbers per row. The fourth is 1 in the last row and 0 in the
    // others, which completes a 4 by 4 matrix whose translation is in row 3.
    const std::array<float, 4> row = {c.real(1), c.real(2), c.real(3), number == 3 ? 1.0f : 0.0f};
    if (is_object_row(c)) {
        state.matrix_b.rows[number] = row;
        // Only an object row with bit 14 turns the product on, and setting a row of matrix_a turns
        // it off again. An object's rows therefore have to come after those of matrix_a.
        if (bit(c[0], 14)) state.use_product = true;
        return;
    }
    if (c[0] & 0x8F000)
        log_once_printf(stderr, "ERROR: @%08X: unhandled modelview bits %08X\n", c.address, c[0]);
    // Bits 12 to 15 make the command have no effect, while bit 19 alone is only logged and the row
    // is still set.
    if (c[0] & 0xF000) return;
    if (bit(c[0], 18)) {
        state.matrix_p.rows[number] = row;
    } else {
        state.matrix_a.rows[number] = row;
        state.use_product = false;
    }
}

// --- Combining 3D pictures and layers

void set_blending(Processor& processor, const Command& c) {
    // The whole command word is kept, including the opcode, so whoever uses the setting must pick
    // out its bits.
    processor.state.fb_blending = c[0];
}

void set_combiner(Processor& processor, const Command& c) {
    processor.state.fb_combiner = c[0];
}

bool lacks_bit_11(const Command& c) {
    return !bit(c[0], 11);
}

// The second number of a row says which bits of a command are compared with the first. The four
// settings from 0x021 to 0x621 agree in their low nine bits and differ in bits 9 and 10, so they
// need 0x7FF where others manage with 0x1FF. The same holds for 0x181 and 0x781.
constexpr CommandRow rows[] = {
    {0x003, 0x1FF, 0, recall_viewport, 0xFFF89E00,
     [](const Command& c) { return format_text("vp: recall @%u %s", viewport_number(c), recall_name(c)); },
     [](const Command& c) { return bits(c[0], 13, 2) == 3; }},
    {0x004, 0x1FF, 0, commit_viewport, 0xFFF8FE00,
     [](const Command& c) { return format_text("vp: commit @%u", viewport_number(c)); }},
    {0x011, 0x1FF, 0, set_ambient, 0xF600,
     [](const Command& c) {
         return format_text("vp: set ambient [%X %X %X]", c.high(0), c.low(1), c.high(1));
     },
     lacks_bit_11},
    {0x021, 0x7FF, 0, set_clip_z, 0xFFFFF800,
     [](const Command& c) {
         return format_text("vp: set clip Z [f=%f f2=%f n=%f]", c.real(1), c.real(2), c.real(3));
     }},
    {0x221, 0x7FF, 0, set_clip_xy, 0xFFFFF800,
     [](const Command& c) {
         return format_text("vp: set clip XY [clipxy=(%f %f %f %f) offs=(%f,%f)]", low(c, 2), low(c, 3),
                            high(c, 2), high(c, 3), low(c, 1), high(c, 1));
     }},
    {0x421, 0x7FF, 0, set_depth, 0xFFFFF800,
     [](const Command& c) {
         // Shows words 1 and 2 in the order of the command, not in the order in which set_depth
         // stores them.
         return format_text("vp: set depth [func=%u range=(%f,%f)]", c[3] >> 29, c.real(1), c.real(2));
     },
     [](const Command& c) { return (c[3] & 0x1FFFFFFF) != 0; }},
    {0x621, 0x7FF, 0, set_depth_queue, 0xFFF0F800,
     [](const Command& c) {
         return format_text("vp: set depth queue [type=%u behind=%u unk=%u mask=(%08X) P=%g Q=%g]",
                            bits(c[0], 18, 3), bits(c[0], 17, 1), bits(c[0], 16, 1), c[1], c.real(2),
                            c.real(3));
     },
     [](const Command& c) { return bit(c[0], 17) && bits(c[0], 18, 2) != 0; }},
    {0x191, 0x1FF, 0, set_clear_colour, 0xFFFFF600,
     [](const Command& c) { return format_text("vp: set clear [%X]", c[1]); }, lacks_bit_11},

    {0x161, 0xFFF, 0, set_matrix_row, 0xFFF00000,
     [](const Command& c) {
         return format_text("mtx: set vector [%c %u (%f %f %f)]", bit(c[0], 18) ? 'P' : ' ',
                            c.immediate() & 3, c.real(1), c.real(2), c.real(3));
     },
     [](const Command& c) { return bits(c[0], 12, 4) != 0 && !is_object_row(c); }},

    {0x181, 0x7FF, 0, set_blending, 0xFE00F800,
     [](const Command& c) {
         return format_text("fb: set blending (%u %X)", bits(c[0], 24, 1), c.immediate() & 0xFF);
     }},
    {0x781, 0x7FF, 0, set_combiner, 0xF8F8F800,
     [](const Command& c) {
         return format_text("fb: set combiner (%X %X)", bits(c[0], 24, 3), c.immediate() & 7);
     }},
};

}  // namespace

// The table has static storage, so the returned span stays valid for the whole run.
std::span<const CommandRow> viewport_commands() {
    return rows;
}

}  // namespace ivra::hikaru
