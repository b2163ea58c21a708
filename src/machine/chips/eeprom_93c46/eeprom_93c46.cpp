/*
 * Turns pin levels into reads and writes of a byte array, one bit for each rising clock edge. A
 * selected chip waits for a start bit, shifts in a command with its address, then shifts a cell
 * out or in. A write changes the array as soon as its last bit arrives, but the busy time starts
 * when the chip is deselected. All steps share one bit counter and one shift register, which every
 * phase change clears.
 */
#include "machine/chips/eeprom_93c46/eeprom_93c46.h"

#include "base/bytes.h"

namespace ivra {

template <size_t size>
void SerialEeprom<size>::set_pins(bool select, bool clock, bool data_in, bool words) {
    // The level is tracked even while deselected, so a clock that is already high at selection
    // isn't taken for an edge.
    const bool rising = clock && !clock_;
    clock_ = clock;
    if (!select) {
        if (phase_ == Phase::Done) busy_ = write_cycles_;
        enter(Phase::Idle);
        selected_ = false;
        data_out_ = true;
        words_ = words;
        return;
    }
    if (!selected_) {
        selected_ = true;
        enter(Phase::Selected);
    }
    // Fixed from the start bit on, because the lengths of address and cell depend on it.
    if (phase_ <= Phase::Selected) words_ = words;
    if (!rising) return;

    switch (phase_) {
        case Phase::Selected:
            // Zeros before the start bit are skipped, and so is a start bit that comes while the
            // chip is busy.
            if (data_in && busy_ == 0) enter(Phase::Command);
            break;
        case Phase::Command: shift_in_command_bit(data_in); break;
        case Phase::Reading: shift_out_bit(); break;
        case Phase::Writing: shift_in_data_bit(data_in); break;
        case Phase::Idle:
        case Phase::Done: break;  // nothing happens until the chip is selected again
    }
}

template <size_t size>
bool SerialEeprom<size>::data_out() const {
    switch (phase_) {
        case Phase::Reading: return data_out_;
        case Phase::Selected: return busy_ == 0;
        default: return true;
    }
}

template <size_t size>
void SerialEeprom<size>::enter(Phase phase) {
    phase_ = phase;
    bits_ = 0;
    shift_ = 0;
}

template <size_t size>
void SerialEeprom<size>::shift_in_command_bit(bool bit) {
    shift_ = static_cast<uint16_t>(shift_ << 1 | bit);
    // The start bit isn't counted. With 128 bytes, that makes 2 + 7 bits for byte access and 2 + 6
    // for words.
    if (++bits_ < 2 + address_bits()) return;

    enum Command { Extended, Write, Read, Erase };
    const unsigned command = bits<uint16_t>(shift_, address_bits(), 2);
    address_ = bits(shift_, 0, address_bits());
    switch (command) {
        case Extended: run_extended_command(address_ >> (address_bits() - 2)); break;
        case Write:
            writes_all_ = false;
            enter(Phase::Writing);
            break;
        case Read:
            data_out_ = false;  // a 0 comes before the first bit
            enter(Phase::Reading);
            break;
        case Erase: write(false, 0xFFFF); break;
    }
}

template <size_t size>
void SerialEeprom<size>::run_extended_command(unsigned command) {
    enum Command { DisableWriting, WriteAll, EraseAll, EnableWriting };
    switch (command) {
        case WriteAll:
            writes_all_ = true;
            enter(Phase::Writing);
            break;
        case EraseAll: write(true, 0xFFFF); break;
        default:
            write_enabled_ = command == EnableWriting;
            enter(Phase::Idle);
            break;
    }
}

// Reading continues with the following cells for as long as the chip is selected.
template <size_t size>
void SerialEeprom<size>::shift_out_bit() {
    // Left-aligned, so that bit 15 goes out first for both widths: the byte 0xA5 becomes 0xA500.
    if (bits_ == 0) shift_ = static_cast<uint16_t>(load_cell(address_) << (16 - cell_bits()));
    data_out_ = bit(shift_, 15);
    shift_ <<= 1;
    if (++bits_ < cell_bits()) return;
    bits_ = 0;
    // With words, the address may exceed the last word; load_cell() wraps it, so word 64 of 128
    // bytes is word 0 again.
    address_ = (address_ + 1) & (size - 1);
}

template <size_t size>
void SerialEeprom<size>::shift_in_data_bit(bool bit) {
    shift_ = static_cast<uint16_t>(shift_ << 1 | bit);
    if (++bits_ >= cell_bits()) write(writes_all_, shift_);
}

template <size_t size>
void SerialEeprom<size>::write(bool all, uint16_t value) {
    if (!write_enabled_) return enter(Phase::Idle);
    // An erase arrives here in Phase::Command and must still set all bits, so the phase has to be
    // tested before enter() changes it.
    const bool only_clears = quirks_.write_all_only_clears && all && phase_ == Phase::Writing;
    const unsigned first = all ? 0 : address_, end = all ? 8 * size / cell_bits() : address_ + 1;
    for (unsigned cell = first; cell < end; ++cell)
        store_cell(cell, only_clears ? value & load_cell(cell) : value);
    enter(Phase::Done);
}

template <size_t size>
uint16_t SerialEeprom<size>::load_cell(unsigned cell) const {
    if (!words_) return bytes[cell % size];
    const uint8_t* word = &bytes[2 * cell % size];
    return quirks_.low_byte_first ? load_le<uint16_t>(word) : load_be<uint16_t>(word);
}

template <size_t size>
void SerialEeprom<size>::store_cell(unsigned cell, uint16_t value) {
    if (!words_) {
        bytes[cell % size] = static_cast<uint8_t>(value);
        return;
    }
    uint8_t* word = &bytes[2 * cell % size];
    if (quirks_.low_byte_first)
        store_le<uint16_t>(word, value);
    else
        store_be<uint16_t>(word, value);
}

template class SerialEeprom<128>;
template class SerialEeprom<512>;

}  // namespace ivra
