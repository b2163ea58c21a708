/*
 * Connects the MIE to the rest of the main board. Writes to its ports drive the EEPROM and the
 * port D callback, and reads collect interrupt requests and buttons. The interrupt to the master
 * SH-4 isn't stored, but worked out from the requests and port latches at each call.
 */
#include "machine/hikaru/cabinet/mie_board.h"

namespace ivra::hikaru {

namespace {
enum Port { InterruptReasons = 1, InterruptMask = 2, PortD = 3, Eeprom = 5, BoardInputs = 6 };
}  // namespace

void MieBoard::reset() {
    mie.reset();
    mie.set_line_level(false);
    jvs.reset();
    host_requests_ = 0;
}

void MieBoard::set_host_request(unsigned core, bool on) {
    const auto request = static_cast<uint8_t>(1 << core);
    // The bus stays requested until both cores let go: if core 0 releases it while the bits are 3,
    // 2 remains.
    host_requests_ = on ? host_requests_ | request : host_requests_ & ~request;
    mie.set_host_request(host_requests_ != 0);
}

uint8_t MieBoard::interrupt_reasons() const {
    // Moves bits 4 to 6 down to bits 1 to 3, so a latch of 0x10 gives 0x02.
    const unsigned from_program = mie.is_output(Eeprom) ? mie.latch(Eeprom) >> 3 & 0x0E : 0;
    return static_cast<uint8_t>(interrupts | from_program);
}

bool MieBoard::interrupt() const {
    return mie.is_output(InterruptMask) && (interrupt_reasons() & mie.latch(InterruptMask)) != 0;
}

uint8_t MieBoard::port_d() const {
    return mie.is_output(PortD) ? mie.latch(PortD) : 0xFF;
}

uint8_t MieBoard::port_read(unsigned port) {
    switch (port) {
        case InterruptReasons: return interrupt_reasons();
        case BoardInputs:
            // 0xF2 makes the unconnected bits read 1.
            return static_cast<uint8_t>(0xF2 | eeprom.data_out() | !inputs_.board_service << 2 |
                                        !inputs_.board_test << 3);
        default: return 0xFF;
    }
}

void MieBoard::port_write(unsigned port, uint8_t value) {
    if (port == PortD) port_d_written_(value);
    if (port == Eeprom) eeprom.set_pins(value & 8, value & 1, value & 2, value & 4);
}

std::optional<uint8_t> MieBoard::jvs_status() {
    if (jvs.boards.empty()) return {};
    return jvs.all_addressed() ? 0x8E : 0x8C;
}

}  // namespace ivra::hikaru
