// The devices on the board that the TMS320C82 can reach. RAM and ROMs are mapped into the chip itself.
//
//   60000000  sound latch: four samples of 16 bits, write-only
//   80000000  palette RAM of the 3D chip
//   90000000  table RAM of the 3D chip: which texels are transparent
//   A0000000  when read: the cabinet's switches, and the state of some chips
//             when written: end of a picture, EEPROM, analog converter, cabinet's outputs, wheel motor
//
// Packets for the 3D chip have no address. The transfer controller sends them from the RAM by calling
// peripheral_read().
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "machine/chips/c82/c82.h"
#include "machine/chips/eeprom_93c46/eeprom_93c46.h"
#include "machine/rollext/cabinet.h"
#include "machine/rollext/d3plus.h"
#include "machine/rollext/trace.h"

namespace ivra::rollext {

class Bus : public C82Bus {
public:
    struct Parts {
        Cabinet& cabinet;
        D3plus& d3plus;
        std::span<const uint8_t> ram;
        const Trace &picture_trace, &sound_trace;
    };
    Bus(const Parts& parts, bool verbose) : parts_(parts), verbose_(verbose) {}

    const std::array<uint8_t, 8>& sound_latch() const { return sound_latch_; }
    Eeprom93c66 eeprom{C82::clock_hz / 250};  // a write takes this many cycles

    // How often the program asked whether the 3D chip is busy, and how often the answer was yes.
    uint64_t status_reads() const { return status_reads_; }
    uint64_t busy_reads() const { return busy_reads_; }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(eeprom, control_, sound_latch_, video_register_);
        v.range(flex_clocks_, 0, flex_clocks_of_a_start);
    }
    void state_loaded(uint64_t time) { eeprom_time_ = time; }

    // --- C82Bus
    uint64_t advance(uint64_t time) override;
    uint64_t read(uint32_t address, unsigned bytes, uint64_t time) override;
    void write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) override;
    uint64_t read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) override;
    void peripheral_read(uint32_t address, uint64_t time) override;
    void peripheral_write(uint32_t address, uint8_t bytes, uint64_t time) override;
    void xpt_begun(unsigned number, uint64_t time) override;

private:
    static constexpr uint32_t flex_clocks_of_a_start = 1'977'256;

    struct Access {
        uint32_t offset;
        unsigned bytes;
        uint64_t time;
    };
    struct Device;
    static const Device devices[];
    static const Device& device_at(uint32_t address);

    uint64_t read_palette(const Access& access);
    uint64_t read_tables(const Access& access);
    uint64_t read_inputs(const Access& access);
    uint16_t read_input(unsigned word);
    uint16_t read_status();

    void write_sound_latch(const Access& access, uint64_t value);
    void write_palette(const Access& access, uint64_t value);
    void write_tables(const Access& access, uint64_t value);
    void write_video_register(const Access& access, uint64_t value);
    void write_controls(const Access& access, uint64_t value);
    void write_control(unsigned word, uint16_t value, uint64_t time);
    void write_serial_lines(uint16_t lines, uint16_t before, uint64_t time);
    void end_picture(uint64_t time);

    void log_missing_device(const char* access, uint32_t address);
    void pass_time(uint64_t time);
    void trace_doubleword(uint32_t address, uint64_t value, uint64_t time);

    const Parts parts_;
    const bool verbose_;

    uint64_t eeprom_time_ = 0;
    std::array<uint16_t, 4> control_{};
    std::array<uint8_t, 8> sound_latch_{};
    uint32_t video_register_ = 0;
    uint32_t flex_clocks_ = 0;  // clock pulses sent so far to configure the FLEX chips

    std::array<std::pair<const char*, uint32_t>, 8> logged_{};  // the last accesses to missing devices
    size_t told_count_ = 0;
    uint64_t status_reads_ = 0, busy_reads_ = 0;
    uint64_t doublewords_ = 0;  // sent to the 3D chip so far
    std::array<uint64_t, 12> packet_{};
    uint32_t packet_address_ = 0;
};

}  // namespace ivra::rollext
