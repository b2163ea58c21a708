// The main processor, a 68020 or a 68000, and its memory map:
//
//   000000-1FFFFF  program
//   400000-40FFFF  palette: a word for each of 32,768 colours, 5 bits each of red, green and blue
//   510000-5101FF  the registers listed below
//   FE0000-FFFFFF  the RAM shared with the TMS32031: 64 KiB, mirrored once
//
// Registers for reading, 32 bits each:
//
//   51000C, 51001C, 51003C  high word: switches; 0 while a switch is closed
//   51002C                  high word: one data bit from each analog control in bits 12 to 15, and four
//                           switches in bits 8 to 11; all other bits are 1
//   510040                  low byte: the sound board's status
//   510100                  high word: the link's status in bits 0 and 1, inverted EEPROM data in bit 2; all
//                           other bits are 1
//                           low byte: the byte from the link
//
// Registers for writing, one byte each:
//
//   510041          a command for the sound board
//   510044, 510045  the force of the wheel's motor, high byte first
//   510101          acknowledges the vertical blank interrupt
//   510105          a byte for the link
//   510103 + 8n     bit 0: latch n. Latch 0 loops the link back, and latch 1 holds its line low. Latches 2, 3
//                   and 4 are the EEPROM's data, clock and select. Latch 5 lets the TMS32031 run, and latch 6
//                   turns off the TMS32031's interrupt line INT0
//   510107 + 16n    bit 0: output n of the cabinet. Outputs 5 and 6 also clock the analog controls
//
// Interrupt levels: 2 at the vertical blank, 6 when the link has received or sent a byte.
#pragma once

#include <concepts>
#include <cstdint>
#include <optional>

#include "base/state_file.h"
#include "machine/chips/eeprom_93c46/eeprom_93c46.h"
#include "machine/chips/m68000/m68000.h"
#include "machine/chips/m68020/m68020.h"
#include "machine/gaelco3d/access_log.h"
#include "machine/gaelco3d/cabinet.h"
#include "machine/gaelco3d/geometry.h"
#include "machine/gaelco3d/kind.h"
#include "machine/gaelco3d/known_programs.h"
#include "machine/gaelco3d/link.h"
#include "machine/gaelco3d/ram.h"
#include "machine/gaelco3d/sound_board.h"
#include "machine/gaelco3d/video/video.h"
#include "machine/gaelco3d/wheel_motor.h"

namespace ivra::gaelco3d {

class MainProcessor : private M68020Bus, private M68000Bus {
public:
    // The other parts of the board that the processor accesses.
    struct Neighbours {
        Ram& shared_ram;
        Video& video;
        Geometry& geometry;
        SoundBoard& sound;
        LinkPort& link;
        Cabinet& cabinet;
        WheelMotor& wheel;
    };

    MainProcessor(const Kind& kind, Program program, const Neighbours& neighbours, bool skips_idle_loops,
                  AccessLog& log);

    // --- main_processor.cpp: time, in cycles since power-on
    void run_until(uint64_t time);  // may stop slightly later, at the end of an instruction
    uint64_t time() const { return kind_.has_68000 ? m68000_.cycles : m68020_.cycles; }
    void begin_vertical_blank();
    void update_interrupt();  // call this after each change of the link's interrupt

    Eeprom93c66 eeprom{0, {.low_byte_first = true, .write_all_only_clears = true}};

    // --- States
    // Saves, checks or loads the processor. Calls `time_is_valid` to check the processor's time. During this
    // call, time() returns the time from the state. If this time is impossible, `time_is_valid` must print
    // the reason and return false.
    template <class IsValid>
    [[nodiscard]] bool list_core(StateFile& state, IsValid time_is_valid) {
        if (kind_.has_68000) return state.part(m68000_.regs) && state.part(m68000_.cycles, time_is_valid);
        return state.part(m68020_, time_is_valid);
    }
    template <class Visitor>
    void visit_registers(Visitor& v);  // 25 bytes
    Ram& palette() { return palette_; }
    void state_loaded();

private:
    // --- memory_map.cpp
    template <std::unsigned_integral T>
    T read(uint32_t address);
    template <std::unsigned_integral T>
    void write(uint32_t address, T value);

    uint8_t read8(uint32_t address) override { return read<uint8_t>(address); }
    uint16_t read16(uint32_t address) override { return read<uint16_t>(address); }
    uint32_t read32(uint32_t address) override { return read<uint32_t>(address); }
    void write8(uint32_t address, uint8_t value) override { write(address, value); }
    void write16(uint32_t address, uint16_t value) override { write(address, value); }
    void write32(uint32_t address, uint32_t value) override { write(address, value); }
    uint8_t read8(uint32_t address, M68000FunctionCode) override { return read<uint8_t>(address); }
    uint16_t read16(uint32_t address, M68000FunctionCode) override { return read<uint16_t>(address); }
    void write8(uint32_t address, uint8_t value, M68000FunctionCode) override { write(address, value); }
    void write16(uint32_t address, uint16_t value, M68000FunctionCode) override { write(address, value); }
    bool idle() override { return loop_->waits(ram_); }

    // --- registers.cpp
    uint32_t read_register(uint32_t address, unsigned bytes);
    uint32_t read_analog_bits();
    uint32_t read_sound_status(bool takes_last_byte);
    uint32_t read_serial_lines(bool takes_status, bool takes_data);
    void write_register(uint32_t address, uint8_t value);
    void command_sound(uint8_t command);
    void set_latch(unsigned number, bool on);
    void set_output(unsigned number, bool on);

    // The current time, in cycles of another clock.
    uint64_t now(uint32_t clock) const { return on_clock(time(), kind_.main_clock, clock); }
    // Calls the function with this board's processor, a 68000 or a 68020.
    template <class Function>
    decltype(auto) with_core(Function function) {
        return kind_.has_68000 ? function(m68000_) : function(m68020_);
    }

    const Kind& kind_;
    const Program program_;
    Ram& ram_;
    const Neighbours others_;
    AccessLog& log_;

    M68020Core m68020_{*this};
    M68000Core m68000_{*this};
    std::optional<MainLoop> loop_;

    Ram palette_;
    bool vertical_blank_ = false;  // true from the vertical blank until the program acknowledges it
    uint8_t latches_ = 0;          // bit n is the latch at 510103 + 8n
};

template <class Visitor>
void MainProcessor::visit_registers(Visitor& v) {
    AnalogConverter& converter = others_.cabinet.converter;
    v(latches_);
    others_.cabinet.visit_outputs(v);
    v.gap(1);
    v(vertical_blank_);
    others_.sound.visit_latches(v);
    converter.visit_shift_registers(v);
    v(others_.link);
    converter.visit_samples(v);
}

}  // namespace ivra::gaelco3d
