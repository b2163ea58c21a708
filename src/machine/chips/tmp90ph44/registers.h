// The on-chip registers of the TMP90PH44, and its interrupts.
#pragma once

#include <cstdint>

namespace ivra::tmp90ph44 {

inline constexpr uint16_t ram_begin = 0xFDC0, registers_begin = 0xFFC0;

enum Register : uint16_t {
    Port0 = 0xFFC0,  // ten registers: latch and direction of ports 0 to 4
    Port3 = 0xFFC6,
    Port5 = 0xFFCA,
    Port6 = 0xFFCB,
    Port7 = 0xFFCC,
    Directions67 = 0xFFCD,
    WatchdogMode = 0xFFD2,
    WatchdogClear = 0xFFD3,
    TimerMatch = 0xFFD4,   // four registers
    TimerClocks = 0xFFD8,  // two registers, for two timers each
    TimerRun = 0xFFDC,
    SerialControl = 0xFFE6,
    SerialStatus = 0xFFE7,
    SerialData = 0xFFE8,
    SerialMode = 0xFFE9,
    RequestClear = 0xFFEA,
    Requests = 0xFFEB,
    AnalogMode = 0xFFEF,
    AnalogResult = 0xFFF0,  // four registers
    Enable = 0xFFF4,        // two registers
};

inline constexpr uint8_t prescaler_runs = 0x20;  // a bit of TimerRun
inline constexpr uint8_t receiver_on = 0x20;     // a bit of SerialControl
inline constexpr uint8_t overrun = 0x10;         // a bit of SerialStatus

// An interrupt source. `interrupts` lists the sources in order of priority, the highest first.
struct Interrupt {
    uint8_t request;  // the number of its bit in Tmp90ph44::requests_
    uint16_t handler;
    uint8_t enable_first, enable_second;  // bits that must all be set in the two Enable registers
};
inline constexpr Interrupt watchdog_interrupt = {4, 0x0020, 0x00, 0x00};
inline constexpr Interrupt timer_1_interrupt = {5, 0x0028, 0x00, 0x04};
inline constexpr Interrupt timer_3_interrupt = {7, 0x0038, 0x00, 0x01};
inline constexpr Interrupt receive_interrupt = {12, 0x0060, 0x0C, 0x48};
inline constexpr Interrupt transmit_interrupt = {13, 0x0068, 0x0C, 0x48};
inline constexpr Interrupt interrupts[] = {watchdog_interrupt, timer_1_interrupt, timer_3_interrupt,
                                           receive_interrupt, transmit_interrupt};

}  // namespace ivra::tmp90ph44
