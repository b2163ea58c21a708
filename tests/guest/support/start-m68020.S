| main() expects two values on the stack: the number of arguments, and the address of the list of arguments. Under
| run-guest, both are already there. Under Linux, the list itself follows the number, so this code pushes its address.
        .globl  _start
_start:
#ifndef OUTPUT_ADDRESS
        move.l  (%sp),%d0
        pea     (4,%sp)
        move.l  %d0,-(%sp)
#endif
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
