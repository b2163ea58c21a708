// The MIE's 16550-style UART, which carries the JVS line.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/mie/host.h"

namespace ivra {

// All times are in units of 1/9,216,000,000 s (see Mie::line_clock).
class MieUart {
public:
    static constexpr uint32_t bytes_waiting = 512;

    uint8_t read(unsigned number);  // the registers 0 to 7
    void write(unsigned number, uint8_t value);
    uint8_t line_status() const;  // register 5
    bool interrupt() const;

    void receive(uint8_t byte);  // the byte is lost if the buffer is full
    // Makes the bytes of `reply` arrive one after another. `in` is the delay before the devices begin to
    // send. 0 means that the delay is unknown. The UART then waits for as long as a byte takes.
    void expect(std::span<const uint8_t> reply, uint32_t in);

    // Lets `time` pass. Returns true if a byte was sent or received. Sent bytes go to `line`, or to `host` if
    // `line` is null. `elapsed` is how much time has already passed in the current Mie::run().
    bool pass(uint64_t time, uint64_t elapsed, MieLine* line, MieHost& host) {
        const bool sent = (shift_time_ != 0 || sending_ != 0) && send(time, elapsed, line, host);
        const bool received = reply_position_ != reply_length_ && take_reply(time);
        return sent || received;
    }
    uint64_t next_event() const;  // the time until a byte leaves or arrives

    template <class Visitor>
    void visit_state(Visitor& v) {  // 1,080 bytes
        v(divisor_, interrupt_enable_, fifo_control_, line_control_, modem_control_, scratch_, fifo_);
        v.range(sending_, 0, fifo_.size());
        v(shift_time_, shift_byte_, received_);
        v.gap(3);
        v.index(received_first_, received_.size());
        v.range(received_count_, 0u, received_.size());
        v(reply_);
        v.range(reply_position_, 0u, reply_.size());
        v.range(reply_length_, 0u, reply_.size());
        v(reply_time_, transmitter_ready_);
        v.gap(3);
    }

private:
    uint32_t byte_time() const;
    bool divisor_is_open() const { return line_control_ & 0x80; }
    uint8_t take_received();
    uint8_t identify_interrupt();
    void queue(uint8_t byte);
    bool send(uint64_t time, uint64_t elapsed, MieLine* line, MieHost& host);
    bool take_reply(uint64_t time);

    uint16_t divisor_ = 0;
    uint8_t interrupt_enable_ = 0;
    uint8_t fifo_control_ = 0;
    uint8_t line_control_ = 0;
    uint8_t modem_control_ = 0;
    uint8_t scratch_ = 0;

    std::array<uint8_t, 16> fifo_{};
    uint8_t sending_ = 0;      // bytes in the FIFO
    uint32_t shift_time_ = 0;  // the time until shift_byte_ has been sent, or 0 if no byte is being sent
    uint8_t shift_byte_ = 0;
    bool transmitter_ready_ = false;  // the transmitter asks for an interrupt

    std::array<uint8_t, bytes_waiting> received_{};  // a ring buffer
    uint32_t received_first_ = 0;
    uint32_t received_count_ = 0;

    std::array<uint8_t, 512> reply_{};  // the reply that is arriving
    uint32_t reply_position_ = 0;
    uint32_t reply_length_ = 0;
    uint32_t reply_time_ = 0;  // the time until the next byte of the reply arrives
};

}  // namespace ivra
