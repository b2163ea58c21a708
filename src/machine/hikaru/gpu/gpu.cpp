/*
 * Connects the board's calls for each frame to the command processor, the registers and the
 * texture memory. A picture grows in the command processor's builder while lists run;
 * take_picture() removes it, end_frame() decides whether it is shown, and make_scene() combines it
 * with the layers and the changed texels. A picture that is still being built at the end of a
 * frame stays in the builder for a later frame.
 */
#include "machine/hikaru/gpu/gpu.h"

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace ivra::hikaru {

using R = GpuRegisters;

// `commands_` gets its first display list from `lists_`, so `lists_` must stay declared before it
// in the class.
Gpu::Gpu(const Memories& memories, const Traces& traces)
    : memories_(memories),
      traces_(traces),
      textures_(memories.texture),
      commands_(memories.command, memories.slave, lists_.take(), traces.commands) {
    reset();
}

// --- Reset

void Gpu::reset() {
    reset_picture_side();
    reset_display_side();
    port_ = 0;
    held_ = display_held_ = false;
    started_ = false;
    memories_replaced();
}

// Clears state only on the change into reset, so repeated calls while held do nothing more.
// Holding all chips includes the display side.
void Gpu::set_held(bool chips, bool display_side) {
    if (chips && !held_) {
        reset_picture_side();
        reset_display_side();
    } else if (display_side && !display_held_) {
        reset_display_side();
    }
    held_ = chips;
    display_held_ = display_side;
}

void Gpu::reset_picture_side() {
    std::ranges::fill(registers_.picture_side(), 0);
    registers_[R::InterruptMask] = 0xFF;
    transfers_left_ = 0;
    commands_.reset();
    list_begun_ = started_in_frame_ = false;
    finished_ = shown_ = {};
}

void Gpu::reset_display_side() {
    std::ranges::fill(registers_.display_side(), 0);
    layers_ = {};
    keyed_3d_ = false;
    update_interrupts();
}

void Gpu::memories_replaced() {
    textures_.replace_all();
}

void Gpu::state_loaded(uint32_t frame) {
    // Marks all texels as changed, so that the scene made next contains the whole texture memory.
    memories_replaced();
    const auto scene = make_scene(frame);
    scene->is_loaded = true;
    scene_ = scene;
    // This scene may never be drawn. So the next scene must contain all texels again.
    memories_replaced();
}

// --- Command lists

bool Gpu::running() const {
    return !held_ && registers_[R::ListControl] == R::list_runs && commands_.state.running;
}

void Gpu::start_commands() {
    // A picture left over from an earlier frame is complete once a new frame starts a list. It
    // must be taken before start(), because take_picture() reads the processor's current state.
    // Further lists in the same frame add to the same picture.
    if (!started_in_frame_ && list_begun_) finished_ = take_picture();
    commands_.start(registers_[R::ListAddress], registers_[R::ListStack]);
    list_begun_ = started_in_frame_ = started_ = true;
}

bool Gpu::take_start() {
    return std::exchange(started_, false);
}

Gpu::CommandRun Gpu::run_commands(uint32_t budget) {
    return running() ? commands_.run(budget) : CommandRun{};
}

void Gpu::finish_commands() {
    if (commands_.state.running) return;  // an SH-4 has already started the next list
    registers_[R::ListControl] &= ~uint32_t{R::list_runs};
    registers_[R::Busy] &= ~1u;
    registers_[R::ListEnd] |= 1;
    registers_[R::InterruptStatus] |= R::ListDone;
    update_display_status();
}

Gpu::Picture Gpu::take_picture() {
    const CommandState& state = commands_.state;
    // Closes the mesh that is still open, so that it is in the list before the list is handed
    // over.
    commands_.builder.close_mesh(state.pc);
    list_begun_ = false;
    return {commands_.builder.exchange_list(lists_.take()), state.fb_blending, state.fb_combiner,
            state.clear_colour};
}

// --- Frames

void Gpu::begin_frame(float widening) {
    commands_.widening = widening;
}

void Gpu::end_line(uint32_t line, uint32_t shown) {
    if (held_) return;
    run_transfer();
    if (display_held_) return;
    uint32_t& position = registers_[R::Line];
    // Bits 11 to 21 hold the line, counted from 0: `line` 1 stores 0.
    position = (position & ~(0x7FFu << 11)) | ((line - 1) & 0x7FF) << 11;
    // Flips bits 23 and 24 once per frame, at the last visible line.
    if (line == shown) position ^= 0x01800000;
}

void Gpu::end_frame(uint32_t frame) {
    // This must come before make_scene(), which copies the layers' settings and pixels into the
    // scene.
    if (!held_ && !display_held_) latch_layers();

    Picture finished = std::exchange(finished_, {});
    // A picture completed just now replaces one that was finished earlier in the frame.
    if (list_begun_ && !running()) finished = take_picture();
    started_in_frame_ = false;

    // Without a new picture, `shown_` keeps its blending, combiner and clear colour, and the scene
    // still gets them.
    if (finished.list) shown_ = std::move(finished);
    const auto scene = make_scene(frame);
    // Moves the list out, so each list reaches one scene only. The next scene has a null list
    // unless another picture is finished.
    scene->list = std::exchange(shown_.list, nullptr);
    scene_ = scene;
}

std::shared_ptr<Scene> Gpu::make_scene(uint32_t frame) {
    auto scene = std::make_shared<Scene>();
    scene->frame = frame;
    scene->fb_blending = shown_.fb_blending;
    scene->fb_combiner = shown_.fb_combiner;
    scene->clear_colour = shown_.clear_colour;
    scene->layers = layers_;
    scene->keyed_3d = keyed_3d_;
    for (uint32_t i = 0; i < scene->layer_words.size(); ++i) scene->layer_words[i] = capture_layer(i);
    // Takes the changes away from the texture memory, so each scene contains what changed since
    // the one before.
    scene->texels = textures_.take_changes();
    return scene;
}

std::string Gpu::state_text() const {
    return format_text("@%08X %u 15:58=%u 1A:24=%u 15:84=%X 15:88=%X 1A:18=%X", commands_.state.pc,
                       commands_.state.running ? 1 : 0, registers_[R::ListControl], registers_[R::Busy],
                       registers_[R::InterruptMask], registers_[R::InterruptStatus],
                       registers_[R::DisplayStatus]);
}

}  // namespace ivra::hikaru
