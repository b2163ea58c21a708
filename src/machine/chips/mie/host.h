// The calls that a MIE makes to its board.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace ivra {

// The JVS devices' answer to a packet.
struct MieReply {
    std::vector<uint8_t> bytes;  // empty: no device answers
    uint32_t cycles = 0;         // MIE cycles until the answer begins; 0: unknown
};

class MieHost {
public:
    virtual ~MieHost() = default;

    // The parallel ports 0 to 7. port_read() returns the levels on an input. port_write() is called when an
    // output is written, and when a port becomes an output.
    virtual uint8_t port_read(unsigned port) = 0;
    virtual void port_write(unsigned port, uint8_t value) = 0;

    virtual uint8_t analog_read(unsigned /*channel*/) { return 0; }  // channels 0 to 7

    // Called for ports that the MIE itself does not have. The result is empty or false if the board does not
    // have the port either.
    virtual std::optional<uint8_t> io_read(uint8_t /*port*/) { return {}; }
    virtual bool io_write(uint8_t /*port*/, uint8_t /*value*/) { return false; }

    // jvs_status() is called when the program reads the JVS line's state from port 0x91. If it returns empty,
    // the MIE determines the state itself. jvs_control() is called when the program writes to port 0x90,
    // which controls the line.
    virtual std::optional<uint8_t> jvs_status() { return {}; }
    virtual void jvs_control(uint8_t /*value*/) {}

    // These functions are only called if there is no MieLine. jvs_receive() is called for each byte that the
    // MIE has sent. At the end of the packet, jvs_answer() returns the devices' answer.
    virtual void jvs_receive(uint8_t /*byte*/) {}
    virtual MieReply jvs_answer() { return {}; }
};

// The JVS line to another emulated chip.
class MieLine {
public:
    virtual ~MieLine() = default;
    // Called when the MIE begins to send a byte. `time` is the time since the current Mie::run() began, in
    // units of 1/9,216,000,000 s.
    virtual void push(uint8_t byte, uint64_t time) = 0;
};

// A device on the MIE's second serial channel.
class MieSerialDevice {
public:
    virtual ~MieSerialDevice() = default;
    virtual void receive(uint8_t byte) = 0;
    virtual bool has_output() const = 0;
    virtual uint8_t take_output() = 0;  // returns 0 if there is no output
};

}  // namespace ivra
