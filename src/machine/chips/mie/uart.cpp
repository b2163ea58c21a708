/*
 * Models the UART's registers and the timing of bytes in both directions. A written byte waits in
 * the FIFO, moves to the shift byte and takes byte_time() to leave. Received bytes enter a ring
 * buffer, either directly through receive() or from a reply that expect() stores and take_reply()
 * delivers in time. Line status and the data interrupt follow from the counts, while the
 * transmitter's interrupt is a flag of its own.
 */
#include "machine/chips/mie/uart.h"

#include <algorithm>
#include <utility>

#include "base/bytes.h"

namespace ivra {

namespace {
enum Register {
    Data,
    InterruptEnable,
    InterruptIdentity,
    LineControl,
    ModemControl,
    LineStatus,
    ModemStatus
};
constexpr uint8_t data_waits = 0x01, fifo_empty = 0x20, all_sent = 0x40;        // line status
constexpr uint8_t for_data = 0x01, for_transmitter = 0x02;                      // interrupt enable
constexpr uint8_t fifo_on = 0x01, clear_received = 0x02, clear_sending = 0x04;  // FIFO control
}  // namespace

uint8_t MieUart::read(unsigned number) {
    switch (number) {
        case Data: return divisor_is_open() ? divisor_ & 0xFF : take_received();
        case InterruptEnable: return divisor_is_open() ? divisor_ >> 8 : interrupt_enable_;
        case InterruptIdentity: return identify_interrupt();
        case LineControl: return line_control_;
        case ModemControl: return modem_control_;
        case LineStatus: return line_status();
        case ModemStatus: return 0;
        default: return scratch_;
    }
}

void MieUart::write(unsigned number, uint8_t value) {
    switch (number) {
        case Data:
            if (divisor_is_open())
                divisor_ = static_cast<uint16_t>((divisor_ & 0xFF00) | value);
            else
                queue(value);
            break;
        case InterruptEnable:
            if (divisor_is_open()) {
                divisor_ = static_cast<uint16_t>((divisor_ & 0x00FF) | value << 8);
            } else {
                // Enabling this interrupt while the FIFO is empty requests it at once, so a
                // program that sends from its interrupt handler gets started. Writing 02 over 02
                // does not request it again.
                if (value & ~interrupt_enable_ & for_transmitter && sending_ == 0) transmitter_ready_ = true;
                interrupt_enable_ = value;
            }
            break;
        case InterruptIdentity:
            fifo_control_ = value;
            if (value & clear_received) received_first_ = received_count_ = 0;
            // A byte that is already being shifted out is still sent.
            if (value & clear_sending) sending_ = 0;
            break;
        case LineControl: line_control_ = value; break;
        case ModemControl: modem_control_ = value; break;
        case LineStatus:
        case ModemStatus: break;
        default: scratch_ = value; break;
    }
}

uint8_t MieUart::line_status() const {
    uint8_t status = received_count_ != 0 ? data_waits : 0;
    // With bytes in the FIFO, neither bit is set. While the last byte is shifted out the status
    // has 20, and after that 60.
    if (sending_ == 0) status |= shift_time_ == 0 ? fifo_empty | all_sent : fifo_empty;
    return status;
}

bool MieUart::interrupt() const {
    return (interrupt_enable_ & for_data && received_count_ != 0) ||
           (interrupt_enable_ & for_transmitter && transmitter_ready_);
}

uint8_t MieUart::identify_interrupt() {
    const uint8_t fifo = fifo_control_ & fifo_on ? 0xC0 : 0;
    if (interrupt_enable_ & for_data && received_count_ != 0) return fifo | 0x04;
    // Reading the identity withdraws the transmitter's request, but not while received data hides
    // it. The data interrupt lasts until the buffer is empty.
    if (interrupt_enable_ & for_transmitter && std::exchange(transmitter_ready_, false)) return fifo | 0x02;
    return fifo | 0x01;
}

// --- Receiving

void MieUart::receive(uint8_t byte) {
    if (received_count_ == received_.size()) return;
    received_[(received_first_ + received_count_++) % received_.size()] = byte;
}

uint8_t MieUart::take_received() {
    if (received_count_ == 0) return 0;
    --received_count_;
    const uint8_t byte = received_[received_first_];
    received_first_ = (received_first_ + 1) % received_.size();
    return byte;
}

void MieUart::expect(std::span<const uint8_t> reply, uint32_t in) {
    reply_position_ = 0;
    reply_length_ = static_cast<uint32_t>(std::min(reply.size(), reply_.size()));
    std::copy_n(reply.begin(), reply_length_, reply_.begin());
    // A byte counts as received when its last bit is in, so its own time is added to the delay.
    // With divisor 8 and an unknown delay, the first byte arrives after 1,600,000 units.
    reply_time_ = byte_time() + (in != 0 ? in : byte_time());
}

bool MieUart::take_reply(uint64_t time) {
    bool received = false;
    while (reply_position_ < reply_length_) {
        if (reply_time_ > time) {
            reply_time_ -= static_cast<uint32_t>(time);
            break;
        }
        time -= reply_time_;
        receive(reply_[reply_position_++]);
        received = true;
        // The time left over counts towards the next byte. If 1,000,000 units pass and a byte is
        // due after 800,000, the next one at divisor 8 is due in 600,000.
        reply_time_ = byte_time();
    }
    return received;
}

// --- Sending

// On the line, a byte has ten bits. Each bit takes `divisor_` / 921,600 s.
uint32_t MieUart::byte_time() const {
    // Ten bits at 10,000 units times the divisor make 100,000. The lower limit keeps the result
    // from being 0, which would mean that no byte is being sent. With the upper limit, twice the
    // result is 4,294,800,000, which still fits in 32 bits when expect() adds two byte times.
    return std::clamp<uint32_t>(divisor_, 1, 21474) * 100'000;
}

void MieUart::queue(uint8_t byte) {
    transmitter_ready_ = false;
    if (sending_ < fifo_.size()) fifo_[sending_++] = byte;
}

bool MieUart::send(uint64_t time, uint64_t elapsed, MieLine* line, MieHost& host) {
    const uint64_t end = elapsed + time;
    bool sent = false;
    while (elapsed < end) {
        if (shift_time_ > end - elapsed) {
            shift_time_ -= static_cast<uint32_t>(end - elapsed);
            break;
        }
        if (shift_time_ != 0) {
            elapsed += std::exchange(shift_time_, 0);
            // The host gets a byte when it has been sent. A chip on the line already got it at the
            // start, with its starting time.
            if (!line) host.jvs_receive(shift_byte_);
            sent = true;
        }
        if (sending_ == 0) break;
        shift_byte_ = fifo_[0];
        std::shift_left(fifo_.begin(), fifo_.end(), 1);
        // The request comes when the FIFO runs empty, while its last byte still has to be shifted
        // out.
        if (--sending_ == 0) transmitter_ready_ = true;
        shift_time_ = byte_time();
        if (line) line->push(shift_byte_, elapsed);
        sent = true;
    }
    return sent;
}

uint64_t MieUart::next_event() const {
    uint64_t next = ~uint64_t{0} / 2;
    // This is 0 if a byte waits in the FIFO and none is being sent, so that it starts without
    // delay.
    if (shift_time_ != 0 || sending_ != 0) next = shift_time_;
    if (reply_position_ < reply_length_) next = std::min<uint64_t>(next, reply_time_);
    return next;
}

}  // namespace ivra
