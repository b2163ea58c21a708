| Runs short programs, so that a test can compare their results with Ivra's. The standard input starts with 4096 bytes,
| which are copied to `memory` before each program. The cases follow. The standard output gets a result for each case.
|
|     case      D0 to A7, condition codes (a long), program (24 bytes)
|     result    D0 to A7, condition codes (a long; -1 if an instruction was refused), checksum of `memory`

        .equ    memory, 0x200000
        .equ    memory_longs, 1024
        .equ    slot, 0x202000          | the program, then instructions that it may branch to, then a jump to `back`
        .equ    program_words, 12
        .equ    room_words, 32
        .equ    count_up, 0x528e        | addq.l #1,a6

        .equ    sys_exit, 1
        .equ    sys_read, 3
        .equ    sys_write, 4
        .equ    sys_sigaction, 67
        .equ    sys_sigaltstack, 186

        .text
        .globl  _start
_start: move.l  #sys_sigaltstack,d0
        move.l  #signal_stack,d1
        moveq   #0,d2
        trap    #0
        lea     signals,a0
1:      moveq   #sys_sigaction,d0
        move.l  (a0)+,d1
        beq     2f
        move.l  #action,d2
        moveq   #0,d3
        trap    #0
        bra     1b

2:      move.l  #first_memory,d2
        move.l  #4*memory_longs,d3
        bsr     input
        lea     slot+2*program_words,a0
        moveq   #room_words-1,d0
1:      move.w  #count_up,(a0)+
        dbf     d0,1b
        move.w  #0x4ef9,(a0)+           | jmp
        move.l  #back,(a0)

next:   lea     stack,a7
        move.l  #case,d2
        move.l  #case_end-case,d3
        bsr     input
        lea     first_memory,a0
        lea     memory,a1
        move.w  #memory_longs-1,d0
1:      move.l  (a0)+,(a1)+
        dbf     d0,1b
        lea     case+68,a0
        lea     slot,a1
        moveq   #program_words-1,d0
1:      move.w  (a0)+,(a1)+
        dbf     d0,1b
        move.w  case+66,ccr
        movem.l case,d0-d7/a0-a7
        jmp     slot

back:   move.w  ccr,result+66
        clr.w   result+64
        movem.l d0-d7/a0-a7,result
        lea     memory,a0
        move.w  #memory_longs-1,d0
        moveq   #0,d1
1:      rol.l   #1,d1
        add.l   (a0)+,d1
        dbf     d0,1b
        move.l  d1,result+68
output: moveq   #sys_write,d0
        moveq   #1,d1
        move.l  #result,d2
        move.l  #result_end-result,d3
        trap    #0
        bra     next

refused:
        moveq   #-1,d0
        move.l  d0,result+64
        bra     output

| Reads d3 bytes from the standard input, and stores them at the address in d2. Exits if the input has ended.
input:  moveq   #sys_read,d0
        moveq   #0,d1
        trap    #0
        cmp.l   d3,d0
        beq     1f
        moveq   #sys_exit,d0
        moveq   #0,d1
        trap    #0
1:      rts

        .data
        .balign 4
signals:
        .long   4, 7, 8, 11, 0          | SIGILL, SIGBUS, SIGFPE, SIGSEGV
action: .long   refused, 0, 0x48000000, 0   | SA_NODEFER, SA_ONSTACK
signal_stack:
        .long   signal_room, 0, 0x4000

        .bss
        .balign 4
first_memory:
        .space  4*memory_longs
case:   .space  92
case_end:
result: .space  72
result_end:
        .space  16
stack:
signal_room:
        .space  0x4000

        .section sandbox, "awx", @nobits
        .space  0x3000
