// The Hikaru's graphics chips as the board sees them: registers, texture memory, and a command processor that
// turns the game's command lists into display lists. The Gpu draws nothing itself: scene() returns what has
// to be drawn for a frame.
//
//     gpu.begin_frame(widening);
//     for (each line) {
//         for (each slice) {
//             const Gpu::CommandRun run = gpu.run_commands(cycles);
//             run_sh4s(run.ended ? run.executed : cycles);
//             if (run.ended) gpu.finish_commands();
//         }
//         gpu.end_line(line, shown_lines);
//     }
//     gpu.end_frame(frame);
//     draw(gpu.scene());
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "base/state_file.h"
#include "machine/hikaru/gpu/command_processor.h"
#include "machine/hikaru/gpu/recycler.h"
#include "machine/hikaru/gpu/registers.h"
#include "machine/hikaru/gpu/scene.h"
#include "machine/hikaru/gpu/texture_memory.h"

namespace ivra::hikaru {

class Gpu {
public:
    struct Memories {
        static constexpr size_t framebuffer_row = 4096;  // bytes

        std::span<uint8_t> command;                 // 4 MiB
        std::span<uint8_t> slave;                   // 32 MiB, the memory of the slave SH-4
        std::array<std::span<uint8_t>, 2> texture;  // 4 MiB each
        std::span<uint8_t> framebuffer;             // 8 MiB
    };
    struct Traces {  // printed on the standard output
        bool commands = false;
        bool transfers = false;
        bool blits = false;
    };
    using CommandRun = CommandProcessor::Run;

    Gpu(const Memories& memories, const Traces& traces);
    Gpu(const Gpu&) = delete;

    // --- registers.cpp: the SH-4s' accesses. If no register answers, read() returns an empty value, and
    // write() returns false.
    std::optional<uint64_t> read(uint32_t address, uint32_t size);
    bool write(uint32_t address, uint32_t size, uint64_t value);
    void write_texels(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value);
    bool interrupt() const;

    // --- gpu.cpp
    void reset();  // as if switched off and on
    // Holds all chips in reset if `chips` is true, or only their display side if `display_side` is true.
    // Going into reset clears their state.
    void set_held(bool chips, bool display_side);
    std::string state_text() const;  // a few words for the board's traces

    // The board calls these for each frame, as in the example above.
    void begin_frame(
        float widening);   // `widening`: the number of columns that a wide screen adds on each side
    bool running() const;  // true if a command list has not ended yet
    CommandRun run_commands(uint32_t budget);
    // True if a command list was started since the last call. The board then ends the master SH-4's slice.
    bool take_start();
    void finish_commands();  // tells the game that a list has ended; call this after the slice
    // `line` is the number of lines since the frame began. `shown` is the number of visible lines per frame.
    void end_line(uint32_t line, uint32_t shown);
    void end_frame(uint32_t frame);  // call this after the last line; makes the scene
    std::shared_ptr<const Scene> scene() const { return scene_; }

    // --- Saving and loading
    template <class Visitor>
    void visit_state(Visitor& v);                         // 3,481,956 bytes
    [[nodiscard]] bool list_unfinished(StateFile& file);  // saves or loads the unfinished display list
    void memories_replaced();                             // call this after overwriting the memories
    void state_loaded(uint32_t frame);  // call this after loading; makes a scene from the loaded state

private:
    // What is needed to draw a picture after its command lists have ended.
    struct Picture {
        std::shared_ptr<const DisplayList> list;
        uint32_t fb_blending = 0, fb_combiner = 0;
        std::array<uint8_t, 4> clear_colour{};
    };

    struct Unfinished;  // state.cpp

    // --- registers.cpp
    struct RegisterAccess;
    void update_display_status();
    void update_interrupts();
    [[noreturn]] static void refuse_display_write(const char* message, uint32_t address, uint32_t value);

    // --- transfers.cpp
    struct Transfer;
    void run_transfer();
    void copy_texture(const Transfer& transfer);
    void blit();

    // --- layers.cpp
    void latch_layers();
    std::shared_ptr<const LayerWords> capture_layer(uint32_t number);

    // --- gpu.cpp
    void start_commands();
    Picture take_picture();
    std::shared_ptr<Scene> make_scene(uint32_t frame);  // the new scene has no display list
    void reset_picture_side();
    void reset_display_side();

    Memories memories_;
    Traces traces_;
    Recycler<DisplayList> lists_;
    Recycler<LayerWords> layer_words_;

    GpuRegisters registers_;
    uint16_t port_ = 0;  // the register at 0x400000
    uint32_t transfers_left_ = 0;
    bool held_ = false, display_held_ = false;
    TextureMemory textures_;
    CommandProcessor commands_;
    bool started_ = false;  // a command list was started since the last take_start()

    // All command lists that start in the same frame draw the same picture. At the end of a frame, the
    // picture is shown if no command list is still running.
    bool list_begun_ = false;        // a command list was started since the last finished picture
    bool started_in_frame_ = false;  // a command list was started in this frame
    Picture finished_;               // the previous picture, finished but not shown yet
    Picture shown_;                  // the picture on the screen; end_frame() moves its `list` to the scene

    std::array<Layer, 4> layers_{};  // the layers at the end of the last frame
    bool keyed_3d_ = false;
    std::array<std::shared_ptr<const LayerWords>, 2> captured_;
    std::shared_ptr<const Scene> scene_ = std::make_shared<Scene>();
};

template <class Visitor>
void Gpu::visit_state(Visitor& v) {
    v(commands_.state);
    v.memory(registers_.picture_side());
    v(transfers_left_);
    v.gap(276);  // unused bytes: the format reserves whole words where single bits would be enough
    v.memory(registers_.display_side());
    for (Layer& layer : layers_)
        v(layer.x0, layer.y0, layer.x1, layer.y1, layer.format, layer.enabled, layer.keyed, layer.above);
    v(keyed_3d_);
    v.gap(7);
    v(port_, held_, display_held_);
}

}  // namespace ivra::hikaru
