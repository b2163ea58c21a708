; The ROM of the MIE's Z80. The SH-4 takes over the Z80's bus to copy a program into the MIE's RAM. Then the Z80 starts
; that program.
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
