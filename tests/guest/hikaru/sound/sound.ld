/* The program starts at the beginning of the wave RAM. Its stack comes next, then the words that it shares with the
   SH-4. */
ENTRY(_start)
SECTIONS {
    . = 0;
    .text : { *(.start) *(.text .text.*) *(.rodata .rodata.*) *(.data .data.*) *(.bss .bss.* COMMON) . = ALIGN(4); }
    ASSERT(. < 0xE000, "the sound program is too large")
    /DISCARD/ : { *(.comment) *(.note.*) *(.ARM.*) *(.eh_frame) }
}
