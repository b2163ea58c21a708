! Calls main(), which expects the number of arguments in R4 and the address of their list in R5. In run-guest, both
! registers are already set. Under Linux, the number is on the stack, and the list comes after it.
        .globl  _start
_start:
#ifndef OUTPUT_ADDRESS
        mov.l   @r15, r4
        mov     r15, r5
        add     #4, r5
#endif
        mov.l   main_address, r0
        jsr     @r0
        nop
        mov.l   end_address, r1
        jmp     @r1
        mov     r0, r4

        .globl  system_call
system_call:
        mov     r4, r3
        mov     r5, r4
        mov     r6, r5
        mov     r7, r6
        trapa   #0x13
        rts
        nop

        .align  2
main_address:
        .long   main
end_address:
        .long   end

        .section .note.GNU-stack
