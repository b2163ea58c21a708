SECTIONS {
    .text 0 : { *(.vectors) *(.text*) *(.rodata*) }
    .bss 0xFE0000 (NOLOAD) : { *(.bss*) *(COMMON) }
    .data : { *(.data*) }
    ASSERT(SIZEOF(.data) == 0, "the RAM is empty at the start")
    ASSERT(SIZEOF(.bss) < 0x1800, "no room for the stack")
    /DISCARD/ : { *(.comment) *(.note*) *(.eh_frame*) }
}
