/*
 * Transfers one byte at a time: start() picks the mode and the duration, run() counts the time
 * down, and complete() sets the results and swaps the busy bits for a completion flag. That flag
 * stays until take_received() or the next start() clears it.
 */
#include "machine/chips/mie/serial_channel.h"

namespace ivra {

namespace {
constexpr uint8_t busy = 0x03, looped_back = 0x04, transferred = 0x08;  // status
constexpr uint8_t ask_for_output = 0x80, fetch_output = 0x81;           // data bytes of a request
constexpr uint8_t output_waits = 0x40;
}  // namespace

uint8_t MieSerialChannel::take_received() {
    status_ &= ~(looped_back | transferred);
    return received_data_;
}

bool MieSerialChannel::start(uint8_t control) {
    control_ = control;
    status_ &= ~(looped_back | transferred);
    if (control == 0x01) {
        mode_ = Mode::Send;
        time_ = 640;
    } else if (control == 0x55) {
        mode_ = Mode::LoopBack;
        // The data byte is part of the command here, so set_data() must come before start().
        time_ = 160;
    } else if (is_request(control) && is_request(data_)) {
        mode_ = Mode::Receive;
        time_ = 160;
    } else {
        return false;
    }
    status_ |= busy;
    return true;
}

bool MieSerialChannel::run(uint64_t cycles, MieSerialDevice* device) {
    if (cycles < time_) {
        time_ -= static_cast<uint32_t>(cycles);
        return false;
    }
    complete(device);
    return true;
}

void MieSerialChannel::complete(MieSerialDevice* device) {
    received_control_ = control_;
    received_data_ = data_;
    if (mode_ == Mode::Send && device) device->receive(data_);
    if (mode_ == Mode::Receive) {
        const bool waits = device && device->has_output();
        // A request with 80 only asks and leaves the output in the device. 81 takes it. Without
        // output, both give 0.
        received_data_ = !waits ? 0 : data_ == ask_for_output ? output_waits : device->take_output();
    }
    status_ |= mode_ == Mode::LoopBack ? looped_back : transferred;
    status_ &= ~busy;
    mode_ = Mode::Idle;
    time_ = 0;
}

}  // namespace ivra
