// The sound board has an ADSP-2115, whose serial port sends the samples to the amplifiers. Besides its own
// memory, the ADSP-2115 sees these addresses, in 16-bit words:
//
//   0000-1FFF  a bank of the sound ROM; writing to 0000 or 0001 selects the bank
//   2000       read: the main processor's command. Write: the status for the main processor
//
// The board runs on its own thread. The caller only sets the time up to which the board may run, and waits
// when it needs a result:
//
//     sound.begin_frame(false);
//     sound.run_until(time);          // returns at once
//     sound.write_command(command);   // waits until the board has run that far
//     sound.end_frame();
//     ... sound.main_samples()
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <thread>
#include <vector>

#include "base/low_pass.h"
#include "machine/chips/adsp2115/adsp2115.h"
#include "machine/gaelco3d/access_log.h"
#include "machine/gaelco3d/known_programs.h"

namespace ivra::gaelco3d {

struct SoundSetup {
    std::span<const uint8_t> rom;  // contains the program
    bool has_woofer = false;       // one of the four channels is for the woofer
    double woofer_cutoff = 0;      // Hz
    bool skips_idle_loops = true;
};

class SoundBoard : private Adsp2115Bus {
public:
    // Serial port 1 sends the samples in a buffer over and over again.
    struct SerialPort {
        bool on;
        uint64_t period, due;  // cycles
        uint8_t i_register;    // the number of the I register that points to the buffer
        uint16_t start;
        uint16_t step;  // only every `step`th word is sent
        uint16_t length;

        // The number of groups in the buffer. A group has one sample for each of the four channels.
        unsigned groups() const { return length / (4U * step); }
        // Checks the timing in a loaded state. False if sending would never end, or if the port would stay
        // silent for a very long time.
        bool is_in_time(uint64_t now) const;
    };

    static constexpr uint32_t sample_rate = 20'833;  // stereo samples per second; all programs set this rate

    SoundBoard(const SoundSetup& setup, AccessLog& log);
    ~SoundBoard() override;

    // --- Time, in cycles since power-on
    void run_until(uint64_t time);
    void catch_up();

    // --- The main processor's registers
    void write_command(uint8_t command);
    uint8_t read_status();

    // --- A frame's samples, left and right in turn
    void begin_frame(bool silent);
    void end_frame();
    const std::vector<int16_t>& main_samples() const { return main_; }
    const std::vector<int16_t>& second_samples() const { return second_; }

    // --- Saved states. Call catch_up() first
    template <class Visitor>
    void visit_latches(Visitor& v) {  // 4 bytes
        v(command_, status_);
        v.gap(1);
        v(port_.on);
    }
    template <class Visitor>
    void visit_port(Visitor& v);  // 56 bytes
    Adsp2115& core() { return core_; }
    const SerialPort& port() const { return port_; }
    void state_loaded();

private:
    // --- sound_board.cpp: these functions run on the board's thread
    void work();
    void run_core(uint64_t time);

    // --- serial_port.cpp
    void start_port();
    void send_buffer();
    void send_group(const std::array<int16_t, 4>& channels);
    void add_woofer();

    // --- Called by the ADSP-2115
    uint16_t read_data(uint16_t address) override;
    void write_data(uint16_t address, uint16_t value) override;
    uint32_t read_program(uint16_t) override { return 0; }
    void write_program(uint16_t, uint32_t) override {}
    void control_written(unsigned number, uint16_t value) override;
    void autobuffer(unsigned port, uint16_t value) override;
    uint16_t receive(unsigned) override { return 0; }
    bool idle() override { return loop_->waits(core_.data); }

    const std::span<const uint8_t> rom_;
    const bool has_woofer_;
    AccessLog& log_;

    // These members belong to the board's thread. Other threads may only use them after catch_up(), until the
    // next run_until().
    Adsp2115 core_{*this};
    std::optional<SoundLoop> loop_;
    uint8_t bank_ = 0;
    uint8_t command_ = 0, status_ = 0;
    SerialPort port_{};
    bool silent_ = false;
    std::vector<int16_t> main_, second_, woofer_;  // woofer_ is mono
    LowPass woofer_filter_;

    // The time that the main processor wants the board to reach.
    uint64_t asked_ = 0;
    // The thread has run the board until the time done_, and may continue until allowed_.
    std::atomic<uint64_t> allowed_ = 0, done_ = 0;
    std::thread thread_;
};

template <class Visitor>
void SoundBoard::visit_port(Visitor& v) {
    const auto wide = [&](auto& field, uint64_t size) {
        uint64_t value = field;
        v.index(value, size);
        field = static_cast<std::remove_reference_t<decltype(field)>>(value);
    };
    v(port_.period, port_.due);
    wide(bank_, 0x100);
    wide(port_.i_register, 8);
    wide(port_.start, 0x10000);
    wide(port_.step, 0x10000);
    wide(port_.length, 0x4000);
}

}  // namespace ivra::gaelco3d
