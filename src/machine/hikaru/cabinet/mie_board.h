// The Hikaru's main board as its MIE sees it: what the ports are wired to, and the MIE's EEPROM.
//
//   Port 1  in: interrupt requests from the GPU (bit 0), the MIE's program (bits 1 to 3) and the sound boards
//           (bit 4)
//   Port 2  out: the interrupt mask. A request in port 1 interrupts the master SH-4 (IRL2) while the same bit
//           of port 2 is set. The GPU has no other way to interrupt the master.
//   Port 3  out: the video clock and the reset lines of the other chips. All chips run while the port holds
//           FF or is an input. The code calls this port "port D".
//   Port 5  out: the EEPROM's clock, data, word organisation and select (bits 0 to 3). Bits 4 to 6 are the
//           interrupt requests of the MIE's program, which then appear in port 1.
//   Port 6  in: the EEPROM's data (bit 0), and the board's service and test buttons (bits 2 and 3), which
//           read 0 while pressed
//
// The master SH-4 can access the MIE's ports and memory. Port n is at 00800000 + 2n, and byte n of the memory
// is at 00820000 + 2n. But first, the SH-4 must request the bus: it writes 0100 to the word at 01000000, and
// waits until bit 8 of this word reads 0. Writing 0000 releases the bus.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <utility>

#include "machine/chips/eeprom_93c46/eeprom_93c46.h"
#include "machine/chips/mie/mie.h"
#include "machine/frame_inputs.h"
#include "machine/hikaru/cabinet/jvs/chain.h"

namespace ivra::hikaru {

class MieBoard : private MieHost {
public:
    // The memories and inputs must outlive the board. The board calls `port_d` whenever the MIE sets port D.
    MieBoard(std::span<const uint8_t> rom, std::span<uint8_t> memory, const CabinetInputs& inputs,
             std::function<void(uint8_t)> port_d)
        : mie(*this, rom, memory), inputs_(inputs), port_d_written_(std::move(port_d)) {}

    void reset();
    void set_host_request(unsigned core, bool on);
    bool interrupt() const;  // true while the MIE interrupts the master SH-4
    uint8_t port_d() const;  // 0xFF while the port is an input

    template <class Visitor>
    void visit_state(Visitor& v) {  // without `mie`, which is saved separately
        v(eeprom, jvs, interrupts, host_requests_);
    }

    Mie mie;
    Eeprom93c46 eeprom{Mie::clock / 250};
    JvsChain jvs;            // empty if the I/O board runs its own program
    uint8_t interrupts = 0;  // requests of the GPU (bit 0) and the sound boards (bit 4)

private:
    uint8_t interrupt_reasons() const;
    uint8_t port_read(unsigned port) override;
    void port_write(unsigned port, uint8_t value) override;
    std::optional<uint8_t> jvs_status() override;
    void jvs_receive(uint8_t byte) override { jvs.receive(byte); }
    MieReply jvs_answer() override { return jvs.answer(); }

    const CabinetInputs& inputs_;
    std::function<void(uint8_t)> port_d_written_;
    uint8_t host_requests_ = 0;  // a bit for each SH-4 that wants the MIE's bus
};

}  // namespace ivra::hikaru
