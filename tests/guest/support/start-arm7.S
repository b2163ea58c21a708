@ Calls main(), which expects the number of arguments in R0 and the address of their list in R1. In run-guest, both
@ registers are already set. Under Linux, the number is on the stack, and the list comes after it.
        .arm
        .globl  _start
_start:
#ifdef OUTPUT_ADDRESS
        mov     r2, #4                  @ installs a handler for undefined instructions
        ldr     r3, vector
        str     r3, [r2], #4
        adr     r3, count_leading_zeros
        str     r3, [r2]
        mov     r2, sp
        msr     cpsr_c, #0xDB           @ gives the handler its own stack, below the program
        mov     sp, #0x8000
        msr     cpsr_c, #0x10
        mov     sp, r2
#else
        ldr     r0, [sp]
        add     r1, sp, #4
#endif
        bl      main
        b       end

        .globl  raise                   @ the compiler's library calls this after a division by zero
raise:  b       end

        .globl  system_call
system_call:
        stmfd   sp!, {r7, lr}
        mov     r7, r0
        mov     r0, r1
        mov     r1, r2
        mov     r2, r3
        swi     0
        ldmfd   sp!, {r7, pc}

#ifdef OUTPUT_ADDRESS
vector: ldr     pc, [pc, #-4]

@ Emulates CLZ, which the ARM7 lacks. The compiler's library uses this instruction, because it was built for a later
@ processor.
count_leading_zeros:
        sub     sp, sp, #64
        stmia   sp, {r0-r14}^
        ldr     r0, [lr, #-4]
        bic     r1, r0, #0xF0000000
        bic     r1, r1, #0x0000F000
        bic     r1, r1, #0x0000000F
        ldr     r2, clz_word
        cmp     r1, r2
        movne   r0, #99
        bne     end
        and     r1, r0, #15
        ldr     r1, [sp, r1, lsl #2]
        mov     r2, #32
1:      movs    r1, r1
        beq     2f
        mov     r1, r1, lsr #1
        sub     r2, r2, #1
        b       1b
2:      mov     r0, r0, lsr #12
        and     r0, r0, #15
        str     r2, [sp, r0, lsl #2]
        ldmia   sp, {r0-r14}^
        mov     r0, r0                  @ the instruction after this LDM must not use a banked register
        add     sp, sp, #64
        movs    pc, lr

clz_word:
        .word   0x016F0F10
#endif

        .section .note.GNU-stack,"",%progbits
