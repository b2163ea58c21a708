| The count and the pointers of the arguments come in D0 and D1 in flat memory, and on the stack under Linux.
        .globl  _start
_start:
#ifndef OUTPUT_ADDRESS
        move.l  (%sp),%d0
        lea     (4,%sp),%a0
        move.l  %a0,%d1
#endif
        move.l  %d1,-(%sp)
        move.l  %d0,-(%sp)
        jsr     main
        move.l  %d0,-(%sp)
        jsr     end

        .globl  system_call
system_call:
        movem.l %d2-%d3,-(%sp)
        movem.l (12,%sp),%d0-%d3
        trap    #0
        movem.l (%sp)+,%d2-%d3
        rts

        .section .note.GNU-stack,"",@progbits
