; The ROM of the MIE: lets the SH-4s have its Z80's bus, and starts the program that they put into the shared RAM.
        .area _HEADER (ABS)
        .org 0
        xor     a
        ld      hl,#0xFFFF      ; the SH-4 writes a byte other than 0 there when the program is complete
        ld      (hl),a
        ld      a,#0x40
        out     (0x30),a
wait:   ld      a,(hl)
        or      a
        jr      z,wait
        jp      0x8000
