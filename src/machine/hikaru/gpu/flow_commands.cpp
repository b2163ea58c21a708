// Control flow in a command list: jumps and calls, their conditions, and tests of an object's size and
// visibility. Also the commands whose effect is not known.
#include <cmath>

#include "base/text.h"
#include "machine/hikaru/gpu/command_processor.h"

namespace ivra::hikaru {

namespace {

using Processor = CommandProcessor;
using enum CommandRow::Flag;

// Jumps, calls, returns and compare_size() all read this field, but they number their conditions
// differently. For example, 4 is valid for a call and fatal for a jump.
uint32_t condition(const Command& c) {
    return bits(c[0], 12, 4);
}

// The address that a jump or call goes to. The command contains either the address itself or its offset from
// the command.
uint32_t target(const Command& c) {
    // The second word counts words, not bytes. With bit 11 set, a command at 0x1000 whose second
    // word is 4 goes to 0x1010. A second word of 0xFFFFFFFF wraps around and goes back one word,
    // to 0xFFC.
    return (bit(c[0], 11) ? c.address : 0) + c[1] * 4;
}

// The size shrinks as the distance in `lod_vector[3]` grows. Threshold 2, `clip_f` 100 and
// distance 64 give 32 * 2 * 100 / 64 = 100. The result depends on earlier commands:
// set_lod_vector() for the distance, and set_lod_threshold() or test_sphere() for the threshold.
// At distance 0 a positive threshold gives infinity, which reaches every limit.
float lod_size(const CommandState& state) {
    return 32 * state.lod_threshold * std::abs(state.active_viewport.clip_f) / state.lod_vector[3];
}

// The immediate has two uses: a number to compare with `bid`, or a size to compare with
// lod_size(). Conditions 5 and 9 are opposites, except that both are false if the size is NaN.
bool jumps(const Processor& processor, const Command& c) {
    const CommandState& state = processor.state;
    const uint32_t number = c.immediate();
    const auto size = static_cast<float>(number);
    switch (condition(c)) {
        case 0: return true;
        case 1: return state.bid != number;
        case 5: return lod_size(state) >= size;
        case 6: return !state.condition;
        case 7: return state.condition;
        case 9: return size > lod_size(state);
        // The meaning depends on which command ran last: compare_size() turns `size_mode` on, and
        // set_lod_threshold() turns it off.
        case 13: return state.size_mode ? state.bid == number : lod_size(state) >= size;
        default: processor.fatal("condition not known", c[0]);
    }
}

bool calls_or_returns(const Processor& processor, const Command& c) {
    switch (condition(c)) {
        case 0: return true;
        case 4: return !processor.state.condition;
        case 8: return processor.state.condition;
        default: processor.fatal("condition not known", c[0]);
    }
}

void jump(Processor& processor, const Command& c) {
    // A jump is two words long, so one that is not taken continues 8 bytes further on.
    processor.state.pc = jumps(processor, c) ? target(c) : c.address + 8;
}

void call(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    if (!calls_or_returns(processor, c)) {
        state.pc += 8;
        return;
    }
    // Each level takes 5 bits, so 30 bits hold the patterns of six nested calls, and a seventh
    // pushes out the oldest. For example, calling with pattern 3 and then with pattern 7 leaves 3
    // << 5 | 7 = 0x67; the next return takes 7 and leaves 3.
    state.pattern_stack = (state.pattern_stack << 5 | state.pattern) & 0x3FFFFFFF;
    // The stack holds the address of the call itself. ret() adds the 8 bytes of the call to
    // continue behind it.
    processor.push_address(c.address);
    state.pc = target(c);
}

void ret(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    if (!calls_or_returns(processor, c)) {
        // A return is a single word, unlike a call, so skipping it takes 4 bytes.
        state.pc += 4;
        return;
    }
    // Undoes the push in call(): a pattern set inside the called list ends with it. A return that
    // is not taken must leave this stack alone, or the levels would no longer match the addresses.
    state.pattern = state.pattern_stack & 0x1F;
    state.pattern_stack >>= 5;
    state.pc = processor.pop_address() + 8;
}

void kill(Processor& processor, const Command&) {
    // Leaves `pc` as it is. Gpu::finish_commands() later sees the cleared flag and reports the end
    // of the list to the game.
    processor.state.running = false;
}

void set_lod_threshold(Processor& processor, const Command& c) {
    processor.state.lod_threshold = c.real(1);
    processor.state.size_mode = false;
}

// Moves a point by the current modelview matrix, whose row 3 is the translation, and stores its
// distance from the origin in element 3. With an identity matrix, (3, 4, 0) gives distance 5. The
// result is not updated if the matrix changes later.
void set_lod_vector(Processor& processor, const Command& c) {
    const auto rows = processor.state.modelview().rows;
    std::array<float, 4>& v = processor.state.lod_vector;
    for (unsigned axis = 0; axis < 3; ++axis)
        v[axis] =
            c.real(1) * rows[0][axis] + c.real(2) * rows[1][axis] + c.real(3) * rows[2][axis] + rows[3][axis];
    v[3] = std::sqrt(v[0] * v[0] + v[1] * v[1] + v[2] * v[2]);
}

// Compares the current size with two limits and leaves two results: `condition` for conditional
// calls, returns and jumps, and `bid` for jumps that compare a number. With low = 50, high = 100
// and size 70, form 4 sets the condition to true and `bid` to 100; form 8 sets it to false and
// `bid` to 100. With size 120, both set it to true, but `bid` becomes 50 in form 4 and 100 in form
// 8.
void compare_size(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    state.size_mode = true;
    const float size = lod_size(state);
    const uint32_t low = c.low(1), high = c.high(1);
    const bool reaches_low = size >= static_cast<float>(low), reaches_high = size >= static_cast<float>(high);
    switch (condition(c)) {
        case 4:
            state.condition = reaches_low;
            state.bid = reaches_high ? low : high;
            return;
        case 8:
            state.condition = reaches_high;
            state.bid = reaches_low ? high : low;
            return;
        default: processor.fatal("instruction form not known", c[0]);
    }
}

float sphere_radius(const Command& c) {
    // The radius shares its word with the command number, so the low 12 bits must be cleared
    // first. For example, 0x3F800005 is this command with radius 1.0.
    return std::bit_cast<float>(c[0] & 0xFFFFF000);
}

// Sets the condition: true if any part of a sphere is in view. The sphere's centre is `lod_vector`. NaN
// counts as in view.
void test_sphere(Processor& processor, const Command& c) {
    CommandState& state = processor.state;
    const Viewport& view = state.active_viewport;
    const float radius = sphere_radius(c);
    // The radius is also the threshold, so later size tests measure this same sphere.
    state.lod_threshold = radius;

    // These are copies, so the changes below do not touch the viewport itself.
    auto [left, right, bottom, top] = view.clip;
    // A viewport narrower than the screen keeps its edges, because the extra columns lie outside
    // it.
    if (left <= 0 && right >= screen_width) {
        left -= processor.widening;
        right += processor.widening;
    }
    // Makes the edges relative to the viewport's centre: with offset 320, edges 0 and 640 become
    // -320 and 320. The vertical edges are also negated, because screen rows count downwards while
    // y points up.
    left -= view.offset[0];
    right -= view.offset[0];
    top = view.offset[1] - top;
    bottom = view.offset[1] - bottom;
    const float x = state.lod_vector[0], y = state.lod_vector[1], z = state.lod_vector[2];
    const float f = view.clip_f, f2 = view.clip_f2;
    // The view looks along -z. Each side test compares the sphere's distance from a plane with its
    // radius, both multiplied by the length of the plane's normal, which saves a division. With f
    // = 320, left = -320, z = -10 and radius 1, the limit is about -452.5: x = -12 gives -640,
    // outside; x = -11 gives -320, still partly in view. Keep the comparisons in this direction:
    // NaN makes each of them false, and so the sphere visible.
    const bool outside = view.clip_n > radius - z || std::hypot(f, left) * -radius > x * f - left * -z ||
                         std::hypot(f, right) * -radius > right * -z - x * f ||
                         std::hypot(f2, top) * -radius > y * f2 - top * -z ||
                         std::hypot(f2, bottom) * -radius > bottom * -z - y * f2;
    state.condition = !outside;
}

const char* jump_condition(const Command& c) {
    // Names with question marks are conditions that jumps() refuses. Conditions 5 and 9 are shown
    // like 7 and 6, although they test the size and not the stored condition.
    static constexpr const char* names[] = {"",    "NEQ BID", "?2?", "?3?", "?4",  "COND",   "!COND", "COND",
                                            "?8?", "!COND",   "?A?", "?B?", "?C?", "EQ BID", "?E?",   "?F?"};
    return names[condition(c)];
}

const char* call_condition(const Command& c) {
    static constexpr const char* names[] = {"",     "?1?", "?2?", "?3?", "!COND", "?5?", "?6?", "?7?",
                                            "COND", "?9?", "?A?", "?B?", "?C?",   "?D?", "?E?", "?F?"};
    return names[condition(c)];
}

// The first two numbers are the command's value and the mask of the bits that identify it. Rows
// with a null handler change no state here, but their text still names the command.
constexpr CommandRow rows[] = {
    {0x000, 0x1FF, KeepsMesh, nullptr, 0xFFFFFFFF, [](const Command&) { return format_text("nop"); }},
    {0x012, 0x1FF, SetsPc, jump, 0x600,
     [](const Command& c) {
         return format_text("jump %s @%08X [BID=%04X]", jump_condition(c), target(c), c.immediate());
     }},
    {0x052, 0x1FF, SetsPc, call, 0xFFFF3600,
     [](const Command& c) { return format_text("call %s @%08X", call_condition(c), target(c)); }},
    {0x082, 0x1FF, SetsPc, ret, 0xFFFF3E00,
     [](const Command& c) { return format_text("ret %s", call_condition(c)); }},
    {0x1C2, 0x1FF, SetsPc, kill, 0xFFFFFE00, [](const Command&) { return format_text("kill"); }},

    {0x005, 0x1FF, 0, test_sphere, 0xE00,
     [](const Command& c) { return format_text("lod: test sphere [%f]", sphere_radius(c)); }},
    {0x055, 0x1FF, 0, set_lod_threshold, 0xFFFFFE00,
     [](const Command& c) { return format_text("lod: set threshold [%f]", c.real(1)); }},
    {0x095, 0x1FF, 0, compare_size, 0xFFFF3E00,
     [](const Command& c) { return format_text("lod: compare size [%04X %04X]", c.high(1), c.low(1)); }},
    {0x561, 0xFFF, 0, set_lod_vector, 0xFFFC0000,
     [](const Command& c) {
         return format_text("lod: set vector [%f %f %f]", c.real(1), c.real(2), c.real(3));
     }},

    {0x006, 0x1FF, 0, nullptr, 0xFFFFF000, [](const Command&) { return format_text("lit: unknown"); }},
    {0x046, 0x1FF, 0, nullptr, 0xFFFEF000,
     [](const Command& c) { return format_text("lit: unknown [%u]", c.immediate() & 1); }},
    {0x088, 0x1FF, 0, nullptr, 0xFF7FF000, [](const Command&) { return format_text("unk: unknown"); }},
    {0x1A1, 0x1FF, 0, nullptr, 0xFFFFF000,
     [](const Command& c) { return format_text("unk: set address [%08X %08X]", c[1], c[2]); },
     [](const Command& c) { return c[3] != 0; }},
};

}  // namespace

std::span<const CommandRow> flow_commands() {
    return rows;
}

}  // namespace ivra::hikaru
