#include "machine/chips/eeprom_93c46/eeprom_93c46.h"

#include "base/bytes.h"

namespace ivra {

void Eeprom93c46::set_pins(bool select, bool clock, bool data_in, bool words) {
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
    if (phase_ <= Phase::Selected) words_ = words;
    if (!rising) return;

    switch (phase_) {
        case Phase::Selected:
            if (data_in && busy_ == 0) enter(Phase::Command);
            break;
        case Phase::Command: take_command_bit(data_in); break;
        case Phase::Reading: give_bit(); break;
        case Phase::Writing: take_data_bit(data_in); break;
        case Phase::Idle:
        case Phase::Done: break;  // until it is selected again
    }
}

bool Eeprom93c46::data_out() const {
    switch (phase_) {
        case Phase::Reading: return data_out_;
        case Phase::Selected: return busy_ == 0;
        default: return true;
    }
}

void Eeprom93c46::enter(Phase phase) {
    phase_ = phase;
    bits_ = 0;
    shift_ = 0;
}

void Eeprom93c46::take_command_bit(bool bit) {
    shift_ = static_cast<uint16_t>(shift_ << 1 | bit);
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
            data_out_ = false;  // before the first bit
            enter(Phase::Reading);
            break;
        case Erase: write(false, 0xFFFF); break;
    }
}

void Eeprom93c46::run_extended_command(unsigned command) {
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

// A read goes on through the following cells for as long as the chip is selected.
void Eeprom93c46::give_bit() {
    if (bits_ == 0) shift_ = words_ ? load_be<uint16_t>(&bytes[2 * (address_ & 63)]) : bytes[address_] << 8;
    data_out_ = bit(shift_, 15);
    shift_ <<= 1;
    if (++bits_ < cell_bits()) return;
    bits_ = 0;
    address_ = (address_ + 1) & 127;
}

void Eeprom93c46::take_data_bit(bool bit) {
    shift_ = static_cast<uint16_t>(shift_ << 1 | bit);
    if (++bits_ >= cell_bits()) write(writes_all_, shift_);
}

void Eeprom93c46::write(bool all, uint16_t value) {
    if (!write_enabled_) return enter(Phase::Idle);
    const unsigned cell_bytes = cell_bits() / 8;
    for (unsigned at = 0; at < bytes.size(); at += cell_bytes) {
        if (!all && at != address_ * cell_bytes) continue;
        if (words_) bytes[at] = static_cast<uint8_t>(value >> 8);
        bytes[at + cell_bytes - 1] = static_cast<uint8_t>(value);
    }
    enter(Phase::Done);
}

}  // namespace ivra
