! Both SH-4s start here, at address 0 of the boot ROM.
        .section .start, "ax"
        .globl  _start
_start: mov.l   cached_start, r0        ! leaves the uncached area
        jmp     @r0
        nop
        .align  2
cached_start:
        .long   begin

        .org    212                     ! boot ROMs for this board contain their name and version here
        .asciz  "LANTERN RIVER 1.0"

        .text
        .align  2
begin:  mov.l   status, r0              ! interrupts off, register bank 0
        ldc     r0, sr
        mov.l   float_mode, r0
        lds     r0, fpscr
        mov.l   stack, r15

        mov.l   data_in_rom, r1         ! copies the initialised variables to the RAM, then clears all other variables
        mov.l   data, r2
        mov.l   data_end, r3
1:      cmp/hs  r3, r2
        bt      2f
        mov.l   @r1+, r0
        mov.l   r0, @r2
        bra     1b
        add     #4, r2
2:      mov.l   zeros_end, r3
        mov     #0, r0
3:      cmp/hs  r3, r2
        bt      4f
        mov.l   r0, @r2
        bra     3b
        add     #4, r2

4:      mov.l   is_slave, r0
        mov.l   @r0, r0
        tst     r0, r0
        mov.l   master, r1
        bt      5f
        mov.l   slave, r1
5:      jsr     @r1
        nop
        .globl  abort
abort:  bra     abort
        nop

        .align  2
status:         .long 0x500000F0
float_mode:     .long 0x00040001        ! single precision; rounds towards 0, and treats denormals as 0
stack:          .long 0x8E000000
data_in_rom:    .long data_in_rom_
data:           .long data_
data_end:       .long data_end_
zeros_end:      .long zeros_end_
is_slave:       .long 0xA4000000
master:         .long run_master
slave:          .long run_slave

! Programs for the other processors.
        .section .rodata
        .globl  mie_program, mie_program_end, sound_program, sound_program_end
        .align  2
sound_program:
        .incbin "sound.bin"
        .align  2
sound_program_end:
mie_program:
        .incbin "controls.bin"
mie_program_end:

        .section .note.GNU-stack
