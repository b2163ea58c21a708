// A program for the network board's 68000. It carries out a list of steps and counts the interrupts.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace ivra::hikaru {

struct NetStep {
    // The program below has a piece of code for each kind of step. The values are the offsets of these pieces
    // in bytes, counted from the code for End. The last step is always End, which waits forever.
    // start_net_program() adds it.
    enum Kind : uint16_t { End = 0, Write8 = 2, Write16 = 6, Read16 = 10, WaitFor = 14 };

    Kind kind;
    uint32_t address = 0;
    uint16_t value = 0;
};
using NetSteps = std::vector<NetStep>;

constexpr uint32_t net_results = 0x800;  // the words that Read16 has read
constexpr uint32_t net_mailbox_count = 0x702, net_sent_count = 0x704, net_timer_count = 0x706,
                   net_received_count = 0x708;

inline NetSteps operator+(NetSteps first, const NetSteps& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Sends `length` bytes from `address` in the bank.
inline NetSteps net_send(uint16_t address, uint16_t length) {
    using enum NetStep::Kind;
    const auto low = static_cast<uint16_t>(length & 0xFF), high = static_cast<uint16_t>(length >> 8);
    return {{Write8, 0xC0045, static_cast<uint16_t>(address & 0xFF)},
            {Write8, 0xC0045, static_cast<uint16_t>(address >> 8)},
            {Write8, 0xC0047, low},
            {Write8, 0xC0047, high},
            {Write8, 0xC001B, 0x80},
            {Write8, 0xC001D, 0x8C}};
}

// Receives the next frame and stores it in the bank. `high_address` and `high_limit` are the upper bytes of
// the address and of the maximum length. The lower bytes are 0.
inline NetSteps net_receive(uint8_t high_address, uint8_t high_limit) {
    using enum NetStep::Kind;
    return {{Write8, 0xC0041, 0},          {Write8, 0xC0041, high_address}, {Write8, 0xC0043, 0},
            {Write8, 0xC0043, high_limit}, {Write8, 0xC0015, 0x80},         {Write8, 0xC0017, 0x8C}};
}

// Puts the program into the board's RAM and starts it. `write(offset, value)` must write to the SH-4s'
// window.
template <class Write>
void start_net_program(const NetSteps& steps, Write write) {
    static constexpr uint16_t program[] = {
        0x41F8, 0x1000, 0x43F8, 0x0800,                  // A0 := steps, A1 := results
        0x46FC, 0x2000,                                  // interrupts on
        0x3018, 0x2458, 0x3218, 0x4EFB, 0x0002,          // next: D0, A2, D1 := step; JMP D0
        0x60FE,                                          // End: BRA to itself
        0x1481, 0x60F0,                                  // Write8
        0x3481, 0x60EC,                                  // Write16
        0x32D2, 0x60E8,                                  // Read16
        0xB252, 0x66FC, 0x60E2,                          // WaitFor
        0x5278, 0x0702, 0x33C0, 0x0004, 0x00A0, 0x4E73,  // mailbox: ADDQ #1,count; acknowledge; RTE
        0x5278, 0x0704, 0x4239, 0x000C, 0x001D, 0x4E73,  // sent
        0x5278, 0x0706, 0x33C0, 0x0004, 0x0040, 0x4E73,  // timer
        0x5278, 0x0708, 0x4239, 0x000C, 0x0017, 0x4E73,  // received
    };
    const auto put = [&](uint32_t address, uint32_t word) { write(0x20000 + 2 * address, word); };
    const auto put_long = [&](uint32_t address, uint32_t value) {
        put(address, value >> 16);
        put(address + 2, value & 0xFFFF);
    };
    write(0x10180, 0);
    put_long(0, 0x10000);
    put_long(4, 0x80);
    put_long(0x68, 0xAA);
    put_long(0x70, 0xB6);
    put_long(0x74, 0xC2);
    put_long(0x78, 0xCE);
    for (uint32_t i = 0; i < std::size(program); ++i) put(0x80 + 2 * i, program[i]);
    uint32_t at = 0x1000;
    for (const NetStep& step : steps) {
        put(at, step.kind);
        put_long(at + 2, step.address);
        put(at + 6, step.value);
        at += 8;
    }
    put(at, NetStep::End);
    write(0x10180, 1);
}

}  // namespace ivra::hikaru
