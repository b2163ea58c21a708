| The main processor starts here: its vectors, and the code that calls main().
        .section .vectors, "a"
        .long   0xFE2000                | initial stack pointer; the lists for the geometry processor start here
        .long   start
        .rept   24
        .long   stop
        .endr
        .long   vblank                  | level 2
        .rept   3
        .long   stop
        .endr
        .long   link_interrupt          | level 6
        .rept   33
        .long   stop
        .endr

        .text
start:  lea     0xFE0000, %a0
        move.w  #0x3FFF, %d0
clear:  clr.l   (%a0)+
        dbra    %d0, clear
        move.w  #0x2000, %sr
        jsr     main
stop:   bra.s   stop

| Multiplies two longs. The compiler calls this function, because the 68000 can only multiply words.
        .globl  __mulsi3
__mulsi3:
        move.w  (4,%sp), %d0
        mulu.w  (10,%sp), %d0
        move.w  (6,%sp), %d1
        mulu.w  (8,%sp), %d1
        add.w   %d1, %d0
        swap    %d0
        clr.w   %d0
        move.w  (6,%sp), %d1
        mulu.w  (10,%sp), %d1
        add.l   %d1, %d0
        rts

        .section .note.GNU-stack,"",@progbits
