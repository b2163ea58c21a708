/* The program runs from the boot ROM. Each SH-4 has its own copy of the variables in its own RAM. */
ENTRY(_start)
MEMORY {
    rom : ORIGIN = 0x80000000, LENGTH = 2M
    ram : ORIGIN = 0x8C010000, LENGTH = 16M
}
SECTIONS {
    .text : { *(.start) *(.text .text.*) *(.rodata .rodata.*) . = ALIGN(4); } > rom
    /* LONG(0) keeps this section from being empty. An empty section would get no address in the ROM. */
    .data : AT(ADDR(.text) + SIZEOF(.text)) { data_ = .; LONG(0) *(.data .data.*) . = ALIGN(4); data_end_ = .; } > ram
    data_in_rom_ = LOADADDR(.data);
    .bss : { *(.bss .bss.* COMMON) . = ALIGN(4); zeros_end_ = .; } > ram
    /DISCARD/ : { *(.comment) *(.note.*) *(.eh_frame) }
}
