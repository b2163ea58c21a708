// A program for the MIE that sends packets for the test and keeps the answers.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "machine/chips/mie/z80_program.h"

namespace ivra {

class JvsTerminal {
public:
    // Empty if no assembler is installed.
    static const std::vector<uint8_t>& rom() {
        static const std::vector<uint8_t> code = assemble_z80(R"(
request = 0x8000        ; bytes to send, 0 when the answer is in
answered = 0x8002
packet = 0x8100
answer = 0x8200
        ld a,0x80       ; 115,200 baud
        out (0x13),a
        ld a,8
        out (0x10),a
        xor a
        out (0x11),a
        ld a,3
        out (0x13),a
        ld a,0x40       ; the board may have the bus
        out (0x30),a

wait:   ld a,(request)
        or a
        jr z,wait
        ld b,a
        ld c,0x10
        ld hl,packet
        ld a,1
        out (0x90),a
next:   in a,(0x15)
        and 0x20
        jr z,next
        outi
        jr nz,next
leave:  in a,(0x15)
        and 0x40
        jr z,leave
        xor a
        out (0x90),a

        ld hl,answer
more:   ld de,0x1000    ; it ends when nothing comes for 12 ms
listen: in a,(0x15)
        rrca
        jr c,take
        dec de
        ld a,d
        or e
        jr nz,listen
        ld de,answer
        sbc hl,de
        ld (answered),hl
        xor a
        ld (request),a
        jr wait
take:   in a,(0x10)
        ld (hl),a
        inc hl
        jr more
)");
        return code;
    }

    // Sends a packet and returns the answer. `run` must let the board run for a while.
    template <class Run>
    static std::vector<uint8_t> exchange(std::span<uint8_t> shared, std::span<const uint8_t> packet,
                                         Run run) {
        std::ranges::copy(packet, &shared[0x100]);
        shared[0] = static_cast<uint8_t>(packet.size());
        for (int i = 0; i < 1000 && shared[0] != 0; ++i) run();
        EXPECT_EQ(shared[0], 0) << "the program hangs";
        return {&shared[0x200], &shared[0x200 + shared[2] + 256 * shared[3]]};
    }
};

}  // namespace ivra
