// A small board around a MIE for tests.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "machine/chips/mie/mie.h"

namespace ivra {

// Plays the host of the MIE and records what the MIE sends. Input values are derived from the port
// or channel number, so a test sees which one was read: port 5 gives 0x15, analog channel 1 gives
// 0xA1.
struct MieTestBoard : MieHost {
    explicit MieTestBoard(std::vector<uint8_t> program = {}) : rom(std::move(program)) {}
    MieTestBoard(const MieTestBoard&) = delete;

    void out(uint16_t port, std::initializer_list<uint8_t> values) {
        for (const uint8_t value : values) mie.io_write(port, value);
    }

    uint8_t port_read(unsigned port) override { return static_cast<uint8_t>(0x10 + port); }
    void port_write(unsigned port, uint8_t value) override {
        // Both numbers are decimal, so 0x33 on port 3 appears as "3=51 ".
        port_writes += std::to_string(port) + "=" + std::to_string(value) + " ";
    }
    uint8_t analog_read(unsigned channel) override { return static_cast<uint8_t>(0xA0 + channel); }
    void jvs_receive(uint8_t byte) override { sent.push_back(byte); }
    MieReply jvs_answer() override { return reply; }

    std::vector<uint8_t> rom;
    std::array<uint8_t, Mie::shared_bytes> shared{};
    std::string port_writes;
    std::vector<uint8_t> sent;
    MieReply reply;
    // Must stay behind `rom` and `shared`, which it receives when it is constructed.
    Mie mie{*this, rom, shared};
};

}  // namespace ivra
