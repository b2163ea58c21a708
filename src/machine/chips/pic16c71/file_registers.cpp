/*
 * Resolves the register named by an instruction to a byte of the core's state and applies the side
 * effects of access. The address comes from the bank bit or FSR, then selects a general register
 * or a row of the special table. The store functions build on write_file() and protect freshly
 * computed flags.
 */
#include <iterator>

#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra {

using namespace pic16c71;

namespace {

using Regs = Pic16c71Registers;

struct SpecialRegister {
    uint8_t Regs::*place = nullptr;
    uint8_t writable = 0;  // mask of the bits that programs can write
};
// The special registers, indexed by address. Each row has the register in bank 0 and the register in bank 1.
// The general registers start after the last row.
constexpr SpecialRegister special_registers[][2] = {
    {},
    {{&Regs::tmr0, 0xFF}, {&Regs::option, 0xFF}},
    {},  // PCL
    {{&Regs::status, 0xE7}, {&Regs::status, 0xE7}},
    {{&Regs::fsr, 0xFF}, {&Regs::fsr, 0xFF}},
    {{&Regs::port_a, 0x1F}, {&Regs::tris_a, 0x1F}},
    {{&Regs::port_b, 0xFF}, {&Regs::tris_b, 0xFF}},
    {{}, {&Regs::pcon, 0x03}},
    {{&Regs::adcon0, 0xFF}, {&Regs::adcon1, 0x03}},
    {{&Regs::adres, 0xFF}, {&Regs::adres, 0xFF}},
    {{&Regs::pclath, 0x1F}, {&Regs::pclath, 0x1F}},
    {{&Regs::intcon, 0xFF}, {&Regs::intcon, 0xFF}},
};

// Bit 7 of an address is the bank.
constexpr uint8_t bank_1 = 0x80;
constexpr uint8_t tmr0_address = 0x01, porta_address = 0x05, portb_address = 0x06, adcon0_address = 0x08;
constexpr uint8_t option_address = bank_1 | 0x01;
constexpr unsigned pcl_number = 2;  // in both banks

unsigned register_number(uint8_t address) {
    return address & ~bank_1;
}
// Special addresses below 0x0C wrap to huge unsigned numbers, so one comparison with the size of
// `general` rejects both them and addresses past the end. 0x0C and 0x8C both give 0, because the
// banks share these registers.
unsigned general_number(uint8_t address) {
    return register_number(address) - static_cast<unsigned>(std::size(special_registers));
}

}  // namespace

// INDF, at address 0, stands for the register that FSR points to.
uint8_t Pic16c71::file_address(uint16_t word) const {
    const uint8_t address = word & 0x7F;
    // Bit 7 of FSR picks the bank here, not STATUS. If FSR holds 0 or 0x80, the access lands on
    // the empty first row, which reads as 0 and ignores writes.
    if (address == 0) return regs.fsr;
    return regs.status & status_bank ? bank_1 | address : address;
}

bool Pic16c71::names_general_register(uint16_t word) const {
    return general_number(file_address(word)) < regs.general.size();
}

uint8_t Pic16c71::read_file(uint16_t word) const {
    const uint8_t address = file_address(word);
    const unsigned general = general_number(address);
    return general < regs.general.size() ? regs.general[general] : read_special(address);
}

void Pic16c71::write_file(uint16_t word, uint8_t value) {
    const uint8_t address = file_address(word);
    const unsigned general = general_number(address);
    if (general < regs.general.size())
        regs.general[general] = value;
    else
        write_special(address, value);
}

uint8_t Pic16c71::read_special(uint8_t address) const {
    // The digital pins of port A, indexed by ADCON1. The program reads all other pins as 0.
    constexpr uint8_t digital_pins[4] = {0x10, 0x10, 0x1C, 0x1F};
    const unsigned number = register_number(address);
    if (number >= std::size(special_registers)) return 0;
    // step() has already advanced the PC, so this is the low byte of the next instruction's
    // address.
    if (number == pcl_number) return static_cast<uint8_t>(regs.pc);
    if (address == porta_address) return regs.port_a & ~regs.tris_a & digital_pins[regs.adcon1];
    if (address == portb_address) return port_b();
    const auto place = special_registers[number][address / bank_1].place;
    return place ? regs.*place : 0;
}

void Pic16c71::write_special(uint8_t address, uint8_t value) {
    const unsigned number = register_number(address);
    if (number >= std::size(special_registers)) return;
    // With PCLATH 3, writing 0x10 jumps to 0x310, wrapped to the program's size. PCL's row is
    // empty, so the function then returns without storing.
    if (number == pcl_number) jump(static_cast<unsigned>(regs.pclath << 8 | value));
    const auto [place, writable] = special_registers[number][address / bank_1];
    if (!place) return;

    const uint8_t before = regs.*place;
    // Writing 0 to a STATUS of 0x1F leaves 0x18, because programs can't write TO and PD.
    regs.*place = static_cast<uint8_t>((before & ~writable) | (value & writable));
    if (address == tmr0_address) {
        // pass() runs after the instruction and uses up one of these cycles, so TMR0 stays still
        // for 2 more after a one-cycle write.
        regs.tmr0_held = 3;
        regs.prescaler = 0;
    } else if (address == option_address) {
        regs.cut_prescaler();
    } else if (address == adcon0_address) {
        // The register already holds the new value, so the old one is passed along to detect GO
        // changing from 0 to 1.
        start_or_stop_conversion(before);
    }
}

// --- Results

void Pic16c71::store(uint16_t word, uint8_t value) {
    if (bit(word, 7))
        write_file(word, value);
    else
        regs.w = value;
}

// The destination may be STATUS itself, and the store would then overwrite the flags just
// computed. They are saved first and put back afterwards, while the other writable bits keep the
// stored value.
void Pic16c71::store_keeping_flags(uint16_t word, uint8_t value) {
    constexpr uint8_t flags = flag_c | flag_dc | flag_z;
    const uint8_t computed = regs.status & flags;
    store(word, value);
    regs.status = (regs.status & ~flags) | computed;
}

void Pic16c71::store_result(uint16_t word, uint8_t value) {
    // Z must be set before the call, which takes its copy of the flags on entry.
    regs.set_flag(flag_z, value == 0);
    store_keeping_flags(word, value);
}

}  // namespace ivra
