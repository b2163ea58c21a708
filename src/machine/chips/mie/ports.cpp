/*
 * Decodes the low byte of a port address and passes the access to a latch, the UART, the serial
 * channel, a register or the MieHost. The Z80 and the board's processors share io_read() and
 * io_write(), so both cause the same side effects. When a program stops sending on the JVS line,
 * control_jvs() hands the host's reply to the UART, which delivers it over time.
 */
#include <utility>

#include "machine/chips/mie/mie.h"

namespace ivra {

namespace {
enum Port : uint8_t {
    Directions = 0x08,
    SerialControl = 0x09,
    SerialData = 0x0A,
    SerialReceivedControl = 0x0B,
    SerialReceivedData = 0x0C,
    SerialStatus = 0x0D,
    SerialClear = 0x0E,
    Analog = 0x0F,
    Uart = 0x10,  // 8 registers
    UartLineStatus = 0x15,
    SecondUart = 0x20,  // not connected
    InterruptsEnabled = 0x30,
    Port50 = 0x50,
    InterruptsAsked = 0x70,
    JvsControl = 0x90,
    JvsStatus = 0x91,
};
}  // namespace

uint8_t Mie::io_read(uint16_t address) {
    const auto port = static_cast<uint8_t>(address);
    // Polling the LSR, or parallel ports with steady inputs, changes nothing, so such a loop may
    // count as idle. Other reads can have side effects or return changing values, so they disturb
    // the finder.
    if (port != UartLineStatus && !(has_steady_inputs && port < Directions)) idle_loop_finder_.disturb();
    if (port < Directions) return is_output(port) ? latch(port) : host_.port_read(port);
    if (port >= Uart && port < Uart + 8) return uart_.read(port - Uart);
    // Port 25 reads as 60, an empty transmitter, so a program that waits there to send does not
    // hang.
    if (port >= SecondUart && port < SecondUart + 8) return port == SecondUart + 5 ? 0x60 : 0;
    switch (port) {
        case Directions: return regs_.inputs;
        case SerialReceivedControl: return serial_.received_control();
        case SerialReceivedData: return serial_.take_received();
        case SerialStatus: return serial_.status();
        case Analog: return host_.analog_read(regs_.analog_channel++ & 7);
        case InterruptsEnabled: return regs_.interrupts_enabled;
        case Port50: return regs_.port_50;
        case InterruptsAsked: return regs_.interrupts_requested;
        case JvsStatus: return jvs_status();
        case SerialControl:
        case SerialData:
        case SerialClear: break;
        default:
            if (const auto value = host_.io_read(port)) return *value;
            break;
    }
    report(PortRead + port, 'i', "port", port, 0xFF);
    return 0xFF;
}

void Mie::io_write(uint16_t address, uint8_t value) {
    const auto port = static_cast<uint8_t>(address);
    idle_loop_finder_.disturb();
    if (port < Directions) {
        // The latch also keeps a value written while the port is an input, and set_directions()
        // puts it out later.
        regs_.latches[port] = value;
        if (is_output(port)) host_.port_write(port, value);
        return;
    }
    if (port >= Uart && port < Uart + 8) return uart_.write(port - Uart, value);
    if (port >= SecondUart && port < SecondUart + 8) return;
    switch (port) {
        case Directions: set_directions(value); break;
        case SerialControl: start_serial_transfer(value); break;
        case SerialData: serial_.set_data(value); break;
        case SerialReceivedControl:
        case SerialReceivedData:
        case SerialStatus:
        // This clears the whole channel, including the data byte and a transfer under way.
        case SerialClear: serial_ = {}; break;
        case Analog: regs_.analog_channel = 0; break;
        case InterruptsEnabled: regs_.interrupts_enabled = value; break;
        case Port50: regs_.port_50 = value; break;
        case InterruptsAsked: regs_.interrupts_requested = value; break;
        case JvsControl: control_jvs(value); break;
        default:
            if (!host_.io_write(port, value)) report(PortWrite + port, 'o', "port", port, value);
            break;
    }
}

void Mie::set_directions(uint8_t inputs) {
    // Picks the ports that turn from input to output. If FF becomes F0, FF & 0F gives 0F, so the
    // latches of ports 0 to 3 go to the host. Ports that were outputs before are not written
    // again.
    const uint8_t new_outputs = std::exchange(regs_.inputs, inputs) & ~inputs;
    for (unsigned port = 0; port < regs_.latches.size(); ++port)
        if (new_outputs >> port & 1) host_.port_write(port, latch(port));
}

void Mie::start_serial_transfer(uint8_t control) {
    if (serial_.start(control)) return;
    const bool request = MieSerialChannel::is_request(control);
    report(SerialCommand, 'o', request ? "serial request" : "serial control", SerialControl,
           request ? serial_.data() : control);
}

// --- JVS

void Mie::control_jvs(uint8_t value) {
    constexpr uint8_t sending = 0x01;
    // True when bit 0 falls, as from 01 to 00. With a chip on the line, the empty reply still
    // cancels what is left of an older one.
    if (regs_.jvs_control & ~value & sending) {
        const MieReply reply = !line_ ? host_.jvs_answer() : MieReply{};
        uart_.expect(reply.bytes, static_cast<uint32_t>(reply.cycles * cycle));
    }
    regs_.jvs_control = value;
    host_.jvs_control(value);
}

uint8_t Mie::jvs_status() {
    constexpr uint8_t nobody = 0x8D, some_without_address = 0x8C, all_have_addresses = 0x8E;
    if (const auto status = host_.jvs_status()) return *status;
    if (!line_) return nobody;
    return line_level_ ? all_have_addresses : some_without_address;
}

}  // namespace ivra
