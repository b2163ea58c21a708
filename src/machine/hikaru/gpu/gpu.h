// The Hikaru's graphics chips as the board sees them: registers, texture memory, and a command processor that
// turns the game's command lists into display lists. It draws nothing: what was finished in a frame is in its
// scene.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "machine/hikaru/gpu/scene.h"

namespace ivra {

class HikaruGpu {
public:
    struct Memories {
        std::span<uint8_t> command;                 // 4 MiB
        std::span<uint8_t> slave;                   // 32 MiB, the slave SH-4's
        std::array<std::span<uint8_t>, 2> texture;  // 4 MiB each
        std::span<uint8_t> framebuffer;             // 8 MiB
    };
    struct Traces {  // on the standard output
        bool commands = false;
        bool transfers = false;
        bool blits = false;
    };
    struct CommandRun {
        uint32_t executed = 0;  // commands, one a cycle
        bool ended = false;     // the list came to its end with the last of them
    };

    HikaruGpu(const Memories& memories, const Traces& traces);
    ~HikaruGpu();

    // --- The SH-4s' accesses. Nothing, or false, where no register answers.
    std::optional<uint64_t> read(uint32_t address, uint32_t size);
    bool write(uint32_t address, uint32_t size, uint64_t value);
    void write_texels(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value);
    bool take_start();  // whether a command list was started since the last call: that ends the SH-4's slice
    bool interrupt() const;

    // --- The reset lines. Holding the chips clears them.
    void set_held(bool chips, bool display_side);

    // --- A frame, as the board's scheduler runs it.
    void begin_frame(float widening);  // columns that the screen adds on each side
    bool running() const;              // a command list waits to be carried out
    CommandRun run_commands(uint32_t budget);
    void finish_commands();  // tells the game, at the end of the slice in which a list ended
    void end_line(uint32_t line,
                  uint32_t shown);   // lines of this frame that have passed, and how many are shown
    void end_frame(uint32_t frame);  // after its last line: latches the layers, makes the scene
    std::shared_ptr<const HikaruScene> scene() const;

    void reset();
    void memories_replaced();  // after a state was loaded: textures and layers are all new

    template <class Visitor>
    void visit_state(Visitor& v);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace ivra
