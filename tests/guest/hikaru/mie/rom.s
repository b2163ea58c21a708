; The ROM of the MIE's Z80, which starts the program that the SH-4 copies into the MIE's RAM.
        .area _HEADER (ABS)
        .org 0
        xor     a
        ld      hl,#0xFFFF      ; when the program is complete, the SH-4 changes this byte from 0 to another value
        ld      (hl),a
        ld      a,#0x40         ; allows the SH-4 to take over the bus
        out     (0x30),a
wait:   ld      a,(hl)
        or      a
        jr      z,wait
        jp      0x8000
