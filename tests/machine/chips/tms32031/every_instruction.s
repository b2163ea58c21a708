; Every kind of instruction, with its machine code from the GNU assembler (target tic4x-coff, option -m31).
        absf    *-ar4(ir1),r2                                   ; 00428c00
        absi    *-ar7(ir0),r6                                   ; 00c64f00
        addc    bk,rc                                           ; 011b0013
        addf    r5,r7                                           ; 01870005
        addi    r1,st                                           ; 02150001
        and     dp,sp                                           ; 02940010
        andn    if,r3                                           ; 03030017
        ash     ie,r0                                           ; 03800016
        cmpf    *ar1,r4                                         ; 0444c100
        cmpi    iof,rs                                          ; 04990018
        fix     @0xeea,re                                       ; 053a0eea
        float   *--ar7(4),r3                                    ; 05c31f04
        idle                                                    ; 06000000
        lde     *+ar1(50),r6                                    ; 06c60132
        ldf     *+ar7(ir1),r1                                   ; 07418700
        ldfi    *-ar2(188),r3                                   ; 07c30abc
        ldi     *ar2++(33),r0                                   ; 08402221
        ldii    *ar1--(6),r4                                    ; 08c42906
        ldm     *+ar0(ir0),r5                                   ; 09454000
        lsh     *++ar0(73),r4                                   ; 09c41049
        mpyf    *--ar4(ir0),r4                                  ; 0a445c00
        mpyi    *++ar0(ir0),st                                  ; 0ad55000
        negb    *ar5--(ir0),sp                                  ; 0b546d00
        negf    *--ar2(ir1),r3                                  ; 0bc39a00
        negi    *ar0++(75)%,r2                                  ; 0c42304b
        nop     *ar6--(5)%                                      ; 0cc03e05
        nop                                                     ; 0c800000
        norm    *ar0--(ir1),r7                                  ; 0d47a800
        not     *ar2++(ir0),sp                                  ; 0dd46200
        pop     r6                                              ; 0e260000
        popf    r7                                              ; 0ea70000
        push    r2                                              ; 0f220000
        pushf   r3                                              ; 0fa30000
        or      *++ar0(ir1),if                                  ; 10579000
        rnd     *ar3++(ir1),r1                                  ; 1141a300
        rol     sp                                              ; 11f40001
        rolc    rc                                              ; 127b0001
        ror     st                                              ; 12f5ffff
        rorc    r0                                              ; 1360ffff
        rpts    *ar2++(ir0)b                                    ; 13dbca00
        stf     r7,*ar3--(ir1)%                                 ; 1447bb00
        stfi    r1,*ar4++(ir0)%                                 ; 14c17400
        sti     r1,*ar7--(ir0)%                                 ; 15417f00
        stii    st,*ar5++(ir1)%                                 ; 15d5b500
        sigi                                                    ; 16000000
        subb    bk,re                                           ; 169a0013
        subc    rc,ie                                           ; 1716001b
        subf    r0,r7                                           ; 17870000
        subi    st,if                                           ; 18170015
        subrb   bk,r7                                           ; 18870013
        subrf   r3,r4                                           ; 19040003
        subri   dp,r4                                           ; 19840010
        tstb    r1,r5                                           ; 1a050001
        xor     r1,r4                                           ; 1a840001
        iack    *ar0                                            ; 1b40c000
        addc3   r7,r2,bk                                        ; 20130207
        addf3   r5,r4,r4                                        ; 20840405
        addi3   bk,r7,re                                        ; 211a0713
        and3    r3,bk,r1                                        ; 21811303
        andn3   r7,sp,r5                                        ; 22051407
        ash3    r6,rs,st                                        ; 22951906
        cmpf3   r4,r4                                           ; 23000404
        cmpi3   r5,rs                                           ; 23801905
        lsh3    re,if,r1                                        ; 2401171a
        mpyf3   r2,r4,r5                                        ; 24850402
        mpyi3   rs,r6,st                                        ; 25150619
        or3     rc,r1,r4                                        ; 2584011b
        subb3   r1,r3,r3                                        ; 26030301
        subf3   r7,r4,r2                                        ; 26820407
        subi3   r5,r3,re                                        ; 271a0305
        tstb3   r2,r7                                           ; 27800702
        xor3    r4,r7,rs                                        ; 28190704
        ldfv    r1,r1                                           ; 46810001
        ldiu    r3,if                                           ; 50170003
        ldige   dp,r5                                           ; 55050010
        ldieq   r6,re                                           ; 529a0006
        ldihi   sp,re                                           ; 519a0014
        ldilv   sp,r6                                           ; 58860014
        ldine   r0,dp                                           ; 53100000
        ldihs   r6,rc                                           ; 521b0006
        ldiuf   re,re                                           ; 579a001a
        ldilt   r0,r6                                           ; 53860000
        ldils   dp,r7                                           ; 51070010
        ldigt   r3,dp                                           ; 54900003
        ldilo   bk,rc                                           ; 509b0013
        ldinv   re,rc                                           ; 561b001a
        ldile   rc,ie                                           ; 5416001b
        ldiluf  r2,r0                                           ; 59800002
        ldinlv  r0,r3                                           ; 58030000
        ldinuf  r0,r4                                           ; 57040000
        ldizuf  r4,r7                                           ; 5a070004
        ldinluf rc,sp                                           ; 5914001b
        br      0x49f2                                          ; 600049f2
        brd     0xa1c1                                          ; 6100a1c1
        call    0x3f98                                          ; 62003f98
        rptb    0x839                                           ; 64000839
        trapu   7                                               ; 74000027
        retiu                                                   ; 78000000
        retsv                                                   ; 788d0000
        mpyf3   *ar4,r1,r1 || addf3 *ar4,r6,r2                  ; 838ec4c4
        mpyf3   *+ar5(1),*ar6,r1 || subf3 r1,r5,r2              ; 84a9c605
        mpyi3   *ar1,*-ar6(1),r0 || addi3 r2,r7,r2              ; 883a0ec1
        mpyi3   *-ar1(1),*ar6,r1 || subi3 r3,r7,r3              ; 8cfbc609
        stf     r0,*ar0 || stf r0,*-ar1(1)                      ; c00009c0
        sti     r1,*ar0 || sti r4,*ar2                          ; c244c2c0
        ldf     *ar1,r5 || ldf *+ar4(1),r7                      ; c57804c1
        ldi     *++ar4(1),r1 || ldi *ar7,r7                     ; c678c714
        absf    *ar6,r6 || stf r1,*--ar1(1)                     ; c98119c6
        absi    *++ar5(1),r3 || sti r1,*ar6                     ; cac1c615
        addf3   *ar2,r0,r7 || stf r6,*ar1                       ; cdc6c1c2
        addi3   *ar0,r5,r0 || sti r0,*ar4                       ; ce28c4c0
        and3    *ar5,r1,r5 || sti r6,*ar6                       ; d14ec6c5
        ash3    r0,*-ar0(1),r5 || sti r1,*ar4                   ; d341c408
        fix     *+ar7(1),r2 || sti r7,*ar3                      ; d487c307
        float   *ar6++(1),r1 || stf r7,*ar7                     ; d647c726
        ldf     *ar7,r6 || stf r2,*+ar3(1)                      ; d98203c7
        ldi     *ar5,r6 || sti r0,*ar3                          ; db80c3c5
        lsh3    r0,*ar4,r2 || sti r2,*-ar5(1)                   ; dc820dc4
        mpyf3   *ar0,r3,r1 || stf r2,*ar1                       ; de5ac1c0
        mpyi3   *ar0,r3,r2 || sti r6,*ar4                       ; e09ec4c0
        negf    *ar6,r7 || stf r5,*+ar0(1)                      ; e3c500c6
        negi    *ar3,r4 || sti r6,*ar3                          ; e506c3c3
        not     *ar1++(1),r0 || sti r5,*ar0                     ; e605c021
        or3     *ar5,r2,r2 || sti r1,*ar1                       ; e891c1c5
        subf3   r7,*ar5,r1 || stf r6,*ar4                       ; ea7ec4c5
        subi3   r5,*ar6,r7 || sti r6,*ar4                       ; edeec4c6
        xor3    *ar3,r7,r4 || sti r5,*ar1                       ; ef3dc1c3
        ldi     -5,r0                                           ; 0860fffb
        and     0xfff0,r0                                       ; 02e0fff0
        ldf     1.5,r0                                          ; 07600400
        subrf   -0.25,r0                                        ; 1960d800
        cmpf    0,r0                                            ; 04608000
        ldfgt   r1,r0                                           ; 44800001
