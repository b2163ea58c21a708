; The TMS32031: draws the list that the main processor left in the shared RAM, whenever INT0 calls it.
; drawing.h explains the words of a list.

        .set    in_front, 0x100         ; added to the colours: in front of everything drawn before

; --- Variables, from AR7 on
        .set    turn, 0                 ; the view: 3 rows, and where the world's origin lies
        .set    origin, 9
        .set    corner, 12              ; a piece: where it begins, and two of its sides
        .set    first_side, 15
        .set    second_side, 18
        .set    normal, 21              ; see "terms"
        .set    across, 24
        .set    down, 27
        .set    colours, 30             ; the words of the list
        .set    texel, 31
        .set    width, 32
        .set    height, 33
        .set    list_rest, 34           ; where the list goes on after one of the ROM, or 0
        .set    outline, 40             ; up to 5 corners, x, y and distance
        .set    points, 60              ; up to 6 corners in the picture, x and y

; Sends how much a term grows for each pixel, and what it is in the middle of the picture.
        .macro  term place, factor
        ldf     *+ar7(\place), r0
        mpyf    \factor, r0
        stf     r0, *ar6
        .endm
        .macro  middle place, factor
        ldf     *+ar7(\place), r0
        mpyf    \factor, r0
        mpyf    @focal, r0
        stf     r0, *ar6
        .endm

        .text
        .long   start                   ; vectors: reset, INT0
        .long   called
        .space  62

ram:    .long   0x809800
stack:  .long   0x809f00
rom:    .long   0x400000
fifo:   .long   0xc00000
shared: .long   0x001000                ; RAM that the boot ROM does not hide from here
focal:  .float  400.0                   ; from the eye to the picture, in pixels
near:   .float  64.0                    ; nothing closer to the eye is drawn
slope:  .float  131072.0                ; a pixel for each line
unit:   .float  0.00006103515625        ; 2^-14, of the view's rows

called: retsu                           ; interrupts are off until the next IDLE

start:  ldi     0, dp
        ldi     @stack, sp
        ldi     @ram, ar7
        ldi     @fifo, ar6
        ldi     @shared, ar5
        ldi     1, ie
wait:   idle
        ldi     *ar5, r0                ; the number of the list that is asked for
        cmpi    *+ar5(2), r0            ; and of the last one that was drawn
        beq     wait
        push    r0
        ldi     *+ar5(1), ar0
        and     0xffff, ar0
        ldi     0, r0
        sti     r0, *+ar7(list_rest)
        call    draw
        iack    *ar5
        pop     r0
        sti     r0, *+ar5(2)
        br      wait

draw:   ldi     *ar0++(1), r0
        beq     end
        cmpi    2, r0
        blt     view
        beq     piece
        ldi     *ar0++(1), r1           ; a list of the ROM
        and     0xffff, r1
        sti     ar0, *+ar7(list_rest)
        ldi     @rom, ar0
        addi    r1, ar0
        br      draw
end:    ldi     *+ar7(list_rest), r0
        beq     done
        ldi     r0, ar0
        ldi     0, r0
        sti     r0, *+ar7(list_rest)
        br      draw
done:   retsu

view:   ldi     ar7, ar1
        ldi     8, rc
        rptb    row
        float   *ar0++(1), r0
        mpyf    @unit, r0
row:    stf     r0, *ar1++(1)
        ldi     2, rc
        rptb    place
        float   *ar0++(1), r0
place:  stf     r0, *ar1++(1)
        br      draw

; --- A piece: a parallelogram with a rectangle of texels

piece:  ldi     *ar0++(1), r0
        sti     r0, *+ar7(colours)
        ldi     *ar0++(1), r0           ; row and column of the first texel
        ash     12, r0
        addi    *ar0++(1), r0
        sti     r0, *+ar7(texel)
        float   *ar0++(1), r0
        stf     r0, *+ar7(width)
        float   *ar0++(1), r0
        stf     r0, *+ar7(height)

        ldi     ar7, ar1
        addi    corner, ar1
        call    turned
        ldi     ar7, ar2
        addi    corner, ar2
        ldi     2, rc
        rptb    moved
        ldf     *-ar2(corner-origin), r0
        addf    *ar2, r0
moved:  stf     r0, *ar2++(1)
        call    turned
        call    turned

        call    clip
        subi    ar4, ar1                ; the words of its corners in the picture
        cmpi    6, ar1
        blt     draw
        push    ar1
        call    terms
        pop     ar1
        call    edges
        br      draw

; The next vector of the list as the view shows it, to AR1.
turned: float   *ar0++(1), r4
        float   *ar0++(1), r5
        float   *ar0++(1), r6
        ldi     ar7, ar2
        ldi     2, rc
        rptb    part
        mpyf3   *ar2++(1), r4, r0
        mpyf3   *ar2++(1), r5, r1
        addf    r1, r0
        mpyf3   *ar2++(1), r6, r1
        addf    r1, r0
part:   stf     r0, *ar1++(1)
        retsu

; The product of the vectors at AR3 and AR4, to AR1.
cross:  ldf     *+ar3(1), r0
        mpyf    *+ar4(2), r0
        ldf     *+ar3(2), r1
        mpyf    *+ar4(1), r1
        subf    r1, r0
        stf     r0, *ar1++(1)
        ldf     *+ar3(2), r0
        mpyf    *ar4, r0
        ldf     *ar3, r1
        mpyf    *+ar4(2), r1
        subf    r1, r0
        stf     r0, *ar1++(1)
        ldf     *ar3, r0
        mpyf    *+ar4(1), r0
        ldf     *+ar3(1), r1
        mpyf    *ar4, r1
        subf    r1, r0
        stf     r0, *ar1++(1)
        retsu

; R0 = 1 / R0. Each step doubles the bits that are right.
invert: ldf     r0, r3
        absf    r0, r0
        pushf   r0
        pop     r1
        ash     -24, r1
        not     r1, r1                  ; its exponent negated, less 1
        ash     24, r1
        push    r1
        popf    r1
        ldi     4, rc
        rptb    better
        mpyf3   r0, r1, r2
        subrf   2.0, r2
better: mpyf    r2, r1
        ldf     r1, r0
        negf    r1, r1
        ldf     r3, r3
        ldflt   r1, r0
        retsu

; --- What is in front of the eye, as corners in the picture. AR4 is where they begin, AR1 where they end.

clip:   ldi     ar7, ar1                ; the outline, and its first corner again
        addi    outline, ar1
        ldi     ar7, ar2
        ldi     2, rc
        rptb    around
        ldf     *+ar2(corner), r0
        stf     r0, *ar1
        stf     r0, *+ar1(12)
        addf    *+ar2(first_side), r0
        stf     r0, *+ar1(3)
        addf    *+ar2(second_side), r0
        stf     r0, *+ar1(6)
        subf    *+ar2(first_side), r0
        stf     r0, *+ar1(9)
        addi    1, ar2
around: addi    1, ar1

        ldi     ar7, ar3
        addi    outline, ar3
        ldi     ar7, ar4
        addi    points, ar4
        ldi     ar4, ar1
        ldi     3, ar2
side:   ldf     *+ar3(2), r0
        subf    @near, r0                ; how far in front this corner is
        blt     hidden
        pushf   r0
        ldf     *ar3, r4
        ldf     *+ar3(1), r5
        ldf     *+ar3(2), r0
        call    show
        popf    r0
hidden: ldf     *+ar3(5), r1
        subf    @near, r1                ; and the next one
        blt     cut
        ldf     r0, r0
        bge     next
        br      meet
cut:    ldf     r0, r0
        blt     next
meet:   ldf     r0, r4                  ; the part of the side that lies before the cut
        subf    r1, r0
        call    invert
        mpyf    r4, r0
        ldf     *+ar3(3), r4
        subf    *ar3, r4
        mpyf    r0, r4
        addf    *ar3, r4
        ldf     *+ar3(4), r5
        subf    *+ar3(1), r5
        mpyf    r0, r5
        addf    *+ar3(1), r5
        ldf     @near, r0
        call    show
next:   addi    3, ar3
        db      ar2, side
        retsu

; R4 and R5 at the distance R0, as whole pixels to AR1. What is too far out for the board stays at the edge.
show:   call    invert
        mpyf    @focal, r0
        mpyf    r0, r4
        mpyf    r0, r5
        addf    0.5, r4
        addf    0.5, r5
        fix     r4, r4
        fix     r5, r5
        ldi     32000, r0
        cmpi    r0, r4
        ldigt   r0, r4
        negi    r0, r0
        cmpi    r0, r4
        ldilt   r0, r4
        ldi     8000, r0
        cmpi    r0, r5
        ldigt   r0, r5
        negi    r0, r0
        cmpi    r0, r5
        ldilt   r0, r5
        sti     r4, *ar1++(1)
        sti     r5, *ar1++(1)
        retsu

; --- A point of the piece is corner + s first_side + t second_side. The ray through a pixel meets it where
; s = ray.across / ray.normal and t = ray.down / ray.normal, at the distance corner.normal / ray.normal.

terms:  ldi     ar7, ar1
        addi    normal, ar1
        ldi     ar7, ar3
        addi    first_side, ar3
        ldi     ar7, ar4
        addi    second_side, ar4
        call    cross
        ldi     ar4, ar3
        ldi     ar7, ar4
        addi    corner, ar4
        call    cross
        ldi     ar4, ar3
        ldi     ar7, ar4
        addi    first_side, ar4
        call    cross

        ldf     *+ar7(corner), r0
        mpyf    *+ar7(normal), r0
        ldf     *+ar7(corner+1), r1
        mpyf    *+ar7(normal+1), r1
        addf    r1, r0
        ldf     *+ar7(corner+2), r1
        mpyf    *+ar7(normal+2), r1
        addf    r1, r0
        ldf     1.0, r4                 ; what is seen from behind has all signs the other way round
        ldf     r0, r0
        bge     facing
        ldf     -1.0, r4
facing: mpyf    r4, r0
        mpyf    @focal, r0
        ldi     *+ar7(colours), r1
        and     in_front, r1
        beq     send
        negf    r0, r0
send:   ldf     r4, r5
        mpyf    *+ar7(width), r5
        ldf     r4, r6
        mpyf    *+ar7(height), r6

        stf     r0, *ar6
        term    down+1, r6
        term    down, r6
        term    normal+1, r4
        term    normal, r4
        term    across+1, r5
        term    across, r5
        middle  down+2, r6
        middle  normal+2, r4
        middle  across+2, r5
        ldi     *+ar7(colours), r0
        sti     r0, *ar6
        ldi     *+ar7(texel), r0
        sti     r0, *ar6
        retsu

; --- The way around the piece: AR1 words of corners

edges:  ldi     ar7, ar4
        addi    points, ar4
        ldi     ar4, ar2                ; the first corner is the last one, too
        addi    ar1, ar2
        ldi     *ar4, r0
        sti     r0, *ar2
        ldi     *+ar4(1), r0
        sti     r0, *+ar2(1)
        lsh     -1, ar1
        subi    1, ar1
        call    vertex
        sti     r0, *ar6
edge:   ldi     *+ar4(1), r4            ; the lines down to the next corner
        subi    *+ar4(3), r4
        ldi     *+ar4(2), r5            ; and the columns
        subi    *ar4, r5
        addi    2, ar4
        call    vertex
        cmpi    0, ar1
        bne     more
        xor     0x4000, r0              ; it ends here
more:   sti     r0, *ar6
        float   r4, r0
        beq     flat
        call    invert
        float   r5, r5
        mpyf    r5, r0
        mpyf    @slope, r0
flat:   fix     r0, r0
        sti     r0, *ar6
        db      ar1, edge
        retsu

; R0 = the corner at AR4.
vertex: ldi     *+ar4(1), r1
        and     0xffff, r1
        ldi     *ar4, r0
        lsh     16, r0
        or      r1, r0
        retsu
