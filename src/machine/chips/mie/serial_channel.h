// The MIE's second serial channel, which transfers a byte on command.
#pragma once

#include <cstdint>

#include "machine/chips/mie/host.h"

namespace ivra {

class MieSerialChannel {
public:
    uint8_t received_control() const { return received_control_; }
    uint8_t take_received();
    uint8_t status() const { return status_; }

    void set_data(uint8_t value) { data_ = value; }
    // Starts a transfer with the byte from set_data(). Returns false if Ivra does not know this kind of
    // transfer.
    [[nodiscard]] bool start(uint8_t control);
    uint8_t data() const { return data_; }
    static bool is_request(uint8_t control) { return control == 0x80 || control == 0x81; }

    // Lets time pass, in MIE cycles. True if a transfer was completed.
    bool pass(uint64_t cycles, MieSerialDevice* device) { return mode_ != Mode::Idle && run(cycles, device); }
    uint64_t next_event() const { return mode_ == Mode::Idle ? ~uint64_t{0} / 2 : time_; }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 12 bytes
        v(data_, control_, received_control_, received_data_, status_);
        v.range(mode_, Mode::Idle, Mode::LoopBack);
        v.gap(2);
        v(time_);
    }

private:
    enum class Mode : uint8_t { Idle, Send, Receive, LoopBack };

    bool run(uint64_t cycles, MieSerialDevice* device);
    void complete(MieSerialDevice* device);

    uint8_t data_ = 0, control_ = 0;
    uint8_t received_control_ = 0, received_data_ = 0;
    uint8_t status_ = 0;
    Mode mode_ = Mode::Idle;
    uint32_t time_ = 0;  // MIE cycles until the transfer is complete
};

}  // namespace ivra
