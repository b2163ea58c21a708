@ The ARM7 starts here, at the beginning of the wave RAM.
        .section .start, "ax"
        .globl  _start
_start: b       begin
        .space  0x18                    @ vectors of exceptions that never happen
                                        @ the fast interrupt, which comes from a timer
        ldr     r8, chip
        mov     r9, #0x40
        str     r9, [r8, #0xA4]         @ clears the timer's interrupt
        mov     r9, #1
        add     r8, r8, #0x500
        str     r9, [r8, #4]            @ a 1 in register 2D04 allows the next interrupt
        ldr     r8, ticks
        ldr     r9, [r8]
        add     r9, r9, #1
        str     r9, [r8]
        subs    pc, lr, #4

begin:  mov     sp, #0xF000
        msr     cpsr_c, #0x93           @ enables the fast interrupt, and no other
        b       play
chip:   .word   0x802800
ticks:  .word   0xF000

        .section .note.GNU-stack,"",%progbits
