// The smallest machine with a picture, sound and a memory that is kept. Its Z80 shows a colour, beeps, and
// counts how often the machine has been switched on.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "app/machine.h"
#include "base/state_file.h"
#include "host/render/pixel_picture.h"
#include "machine/chips/z80/z80.h"
#include "machine/pixel_scene.h"

namespace ivra::small {

//   Memory  0000-7FFF  ROM                            Ports  0  out: how red the picture is
//           8000-800F  RAM with a battery                    1  out: the length of half a wave, in samples
//           8010-80FF  RAM without a battery
//
// The byte at 8000 also sets how green the picture is.
class SmallBoard : public Board, private Z80Bus {
public:
    explicit SmallBoard(const Game& game) : game_(game), rom_(game_section_data(game, "program")) {
        cpu_.reset();
    }

    const std::string& game_name() const override { return game_.name; }
    uint32_t frame_count() const override { return frames_; }
    int64_t frame_period() const override { return 20'000'000; }
    void run_frame(const FrameInputs&) override {
        for (uint32_t cycles = 0; cycles < 80'000;) cycles += cpu_.step();
        cpu_.raise_nmi();
        for (size_t i = 0; i < sound_.size(); i += 2) {
            sound_[i] = sound_[i + 1] = wave_ < ports_[1] ? 8'000 : -8'000;
            if (++wave_ >= 2 * ports_[1]) wave_ = 0;
        }
        ++frames_;
    }
    std::shared_ptr<const BoardScene> scene() const override {
        auto scene = std::make_shared<PixelScene>();
        scene->width = scene->height = 1;
        scene->pixels = {0xFF000000u | uint32_t{ram_[0]} << 8 | ports_[0]};
        return scene;
    }
    const std::vector<int16_t>& sound_samples(uint8_t) const override { return sound_; }

    std::vector<KeptMemory> kept_memories() const override { return {{"starts", battery()}}; }
    bool restore_memory(const KeptMemory& memory) override {
        const bool fits = memory.bytes.size() == battery().size();
        if (fits) std::ranges::copy(memory.bytes, ram_.begin());
        return fits;
    }

    bool save_state(StateFile& file, const ScreenPictures*) override { return list_state(file); }
    bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>*) override {
        return file.restore([&] { return list_state(file); });
    }

private:
    bool list_state(StateFile& file) {
        return file.of_game(game_.name) && file.part(frames_) && file.part(cpu_) && file.part(ram_) &&
               file.part(ports_) && file.part(wave_);
    }

    std::span<const uint8_t> battery() const { return std::span(ram_).first(16); }

    uint8_t read(uint16_t address) override {
        if (address < rom_.size()) return rom_[address];
        return address >> 8 == 0x80 ? ram_[address & 0xFF] : 0xFF;
    }
    void write(uint16_t address, uint8_t value) override {
        if (address >> 8 == 0x80) ram_[address & 0xFF] = value;
    }
    uint8_t io_read(uint16_t) override { return 0xFF; }
    void io_write(uint16_t port, uint8_t value) override { ports_[port & 1] = value; }
    uint8_t acknowledge() override { return 0xFF; }

    const Game& game_;
    const std::span<const uint8_t> rom_;
    std::array<uint8_t, 256> ram_{};
    std::array<uint8_t, 2> ports_{};
    Z80Core cpu_{*this};
    uint32_t frames_ = 0;
    uint8_t wave_ = 0;
    std::vector<int16_t> sound_ = std::vector<int16_t>(2 * 882);
};

class SmallMachine : public Machine {
public:
    explicit SmallMachine(const GameStart& start) : board_(start.game) {}

    Board& board() override { return board_; }
    std::unique_ptr<BoardPicture> picture(const Host&) override { return std::make_unique<PixelPicture>(); }

private:
    SmallBoard board_;
};

inline constexpr MachineKind machine_kind = {"small", [](const GameStart& start) -> std::unique_ptr<Machine> {
                                                 return std::make_unique<SmallMachine>(start);
                                             }};

// Adds 1 to the number of starts, then beeps and changes the colour in every frame.
inline std::vector<uint8_t> program() {
    std::vector<uint8_t> rom = {
        0x31, 0x00, 0x81,        //       LD SP,8100
        0x21, 0x00, 0x80, 0x34,  //       LD HL,8000 ; INC (HL)
        0x3E, 0x32, 0xD3, 0x01,  //       LD A,50 ; OUT (1),A
        0x18, 0xFE,              // wait: JR wait
    };
    rom.resize(0x66);  // the NMI handler, called at the end of each frame
    rom.insert(rom.end(), {0x04, 0x78, 0xD3, 0x00, 0xED, 0x45});  //  INC B ; LD A,B ; OUT (0),A ; RETN
    return rom;
}

}  // namespace ivra::small
