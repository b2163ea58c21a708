// Like the PIC16C71 in a cabinet, this program reads the analog inputs in turn and sends their values over
// RB1, one bit for each pulse on RB4. A timer interrupt increments a register.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

inline constexpr uint16_t pulse_wait = 0x2C;  // the address of the loop that waits for a pulse

inline constexpr std::array<uint16_t, 0x40> converter_program = {
    0x280E,  //         goto start
    0x0000,  //         nop
    0x0000,  //         nop
    0x0000,  //         nop
    0x008C,  //         movwf 0x0c      ; the interrupt
    0x0E03,  //         swapf 0x03,w
    0x008D,  //         movwf 0x0d
    0x0A8E,  //         incf 0x0e,f
    0x110B,  //         bcf 0x0b,2
    0x0E0D,  //         swapf 0x0d,w
    0x0083,  //         movwf 0x03
    0x0E8C,  //         swapf 0x0c,f
    0x0E0C,  //         swapf 0x0c,w
    0x0009,  //         retfie
    0x1683,  // start:  bsf 0x03,5
    0x30FD,  //         movlw 0xfd
    0x0086,  //         movwf 0x06
    0x3080,  //         movlw 0x80
    0x0081,  //         movwf 0x01
    0x1283,  //         bcf 0x03,5
    0x30A0,  //         movlw 0xa0
    0x008B,  //         movwf 0x0b
    0x3008,  // next:   movlw 0x08
    0x070F,  //         addwf 0x0f,w
    0x3918,  //         andlw 0x18
    0x008F,  //         movwf 0x0f
    0x3841,  //         iorlw 0x41
    0x0088,  //         movwf 0x08
    0x3005,  //         movlw 0x05
    0x0090,  //         movwf 0x10
    0x0B90,  // settle: decfsz 0x10,f
    0x281E,  //         goto settle
    0x1508,  //         bsf 0x08,2
    0x1908,  // busy:   btfsc 0x08,2
    0x2821,  //         goto busy
    0x0809,  //         movf 0x09,w
    0x0091,  //         movwf 0x11
    0x3008,  //         movlw 0x08
    0x0090,  //         movwf 0x10
    0x0D91,  // send:   rlf 0x11,f
    0x1C03,  //         btfss 0x03,0
    0x1086,  //         bcf 0x06,1
    0x1803,  //         btfsc 0x03,0
    0x1486,  //         bsf 0x06,1
    0x1E06,  // rise:   btfss 0x06,4
    0x282C,  //         goto rise
    0x1A06,  // fall:   btfsc 0x06,4
    0x282E,  //         goto fall
    0x0B90,  //         decfsz 0x10,f
    0x2827,  //         goto send
    0x2816,  //         goto next
};

}  // namespace ivra
