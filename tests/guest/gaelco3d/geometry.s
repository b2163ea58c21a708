; The program of the geometry processor, a TMS32031. At each INT0, it draws the list that the main processor has written
; to the shared RAM. drawing.h describes these lists.

        .set    in_front, 0x100         ; flag in a piece's colours: draws the piece over all earlier pieces

; --- Variables, as offsets from AR7
        .set    turn, 0                 ; the view's matrix: three rows of three numbers
        .set    origin, 9               ; the world's origin, as seen from the eye
        .set    corner, 12              ; the current piece's first corner
        .set    first_side, 15          ; vector from that corner along the piece's upper side
        .set    second_side, 18         ; vector from that corner along the piece's left side
        .set    normal, 21              ; cross product: first_side x second_side
        .set    across, 24              ; cross product: second_side x corner
        .set    down, 27                ; cross product: corner x first_side
        .set    colours, 30             ; the palette's bank, and the flag in_front
        .set    texel, 31               ; address of the first texel
        .set    width, 32               ; in texels
        .set    height, 33              ; in texels
        .set    list_rest, 34           ; where to continue after the current model; 0 if no model is being drawn
        .set    outline, 40             ; x, y and distance of the four corners, then of the first corner again
        .set    points, 60              ; x and y of up to six corners in the picture

; Sends how much a value changes from one pixel to the next.
        .macro  term place, factor
        ldf     *+ar7(\place), r0
        mpyf    \factor, r0
        stf     r0, *ar6
        .endm
; Sends the value for the pixel in the middle of the picture.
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
shared: .long   0x001000                ; start of the RAM for lists; lower addresses belong to the boot ROM
focal:  .float  400.0                   ; distance from the eye to the picture, in pixels
near:   .float  64.0                    ; nothing closer to the eye is drawn
slope:  .float  131072.0                ; converts pixels per line into the board's unit for slopes
unit:   .float  0.00006103515625        ; 2^-14, the unit of the numbers in the view's matrix

called: retsu                           ; interrupts are off until the next IDLE

start:  ldi     0, dp
        ldi     @stack, sp
        ldi     @ram, ar7
        ldi     @fifo, ar6
        ldi     @shared, ar5
        ldi     1, ie
wait:   idle
        ldi     *ar5, r0                ; number of the newest list
        cmpi    *+ar5(2), r0            ; number of the last list that was drawn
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
        ldi     *ar0++(1), r1           ; a model, which is a list in the ROM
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

; --- Draws a piece: a parallelogram that shows a rectangle of texels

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
        subi    ar4, ar1                ; number of words for the visible corners, two for each corner
        cmpi    6, ar1
        blt     draw
        push    ar1
        call    terms
        pop     ar1
        call    edges
        br      draw

; Reads the next vector from the list, turns it by the view's matrix, and stores the result at AR1.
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

; Stores the cross product of two vectors at AR1. The vectors are at AR3 and AR4.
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

; R0 = 1 / R0. Starts with an estimate. Each round of the loop doubles the number of correct bits.
invert: ldf     r0, r3
        absf    r0, r0
        pushf   r0
        pop     r1
        ash     -24, r1
        not     r1, r1                  ; the estimate is 2^(-exponent - 1)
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

; --- Cuts off the part of the piece that is behind the eye or too close to it, and stores the remaining corners as
; pixels of the picture. On return, AR4 points to the first corner, and AR1 to the word after the last corner.

clip:   ldi     ar7, ar1                ; fills the outline: the four corners, and the first corner again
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
        subf    @near, r0                ; how much farther away than `near` this corner is
        blt     hidden
        pushf   r0
        ldf     *ar3, r4
        ldf     *+ar3(1), r5
        ldf     *+ar3(2), r0
        call    show
        popf    r0
hidden: ldf     *+ar3(5), r1
        subf    @near, r1                ; the same for the next corner
        blt     cut
        ldf     r0, r0
        bge     next
        br      meet
cut:    ldf     r0, r0
        blt     next
meet:   ldf     r0, r4                  ; calculates where to cut the side: 0 is this corner, 1 is the next corner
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

; Calculates which pixel shows a point, and stores the pixel's x and y at AR1. The point's own x is in R4, its y in R5
; and its distance in R0. Pixels outside the range that the board can draw are clamped.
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

; --- Sends the values that the board needs to calculate the texel and the distance of each pixel. `ray` is the vector
; from the eye through the pixel:
;     s = dot(ray, across) / dot(ray, normal)               the texel's position along first_side, from 0 to 1
;     t = dot(ray, down) / dot(ray, normal)                 the texel's position along second_side, from 0 to 1
;     distance = dot(corner, normal) / dot(ray, normal)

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
        ldf     1.0, r4                 ; becomes -1 if the piece is seen from behind, which inverts all signs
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

; --- Sends the edges of the piece. AR1 is the number of words in `points`, two for each corner.

edges:  ldi     ar7, ar4
        addi    points, ar4
        ldi     ar4, ar2                ; repeats the first corner after the last one
        addi    ar1, ar2
        ldi     *ar4, r0
        sti     r0, *ar2
        ldi     *+ar4(1), r0
        sti     r0, *+ar2(1)
        lsh     -1, ar1
        subi    1, ar1
        call    vertex
        sti     r0, *ar6
edge:   ldi     *+ar4(1), r4            ; how many lines the next corner is below this corner
        subi    *+ar4(3), r4
        ldi     *+ar4(2), r5            ; how many columns the next corner is to the right
        subi    *ar4, r5
        addi    2, ar4
        call    vertex
        cmpi    0, ar1
        bne     more
        xor     0x4000, r0              ; marks the last corner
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

; Puts the corner at AR4 into R0, with x in the upper half and y in the lower half.
vertex: ldi     *+ar4(1), r1
        and     0xffff, r1
        ldi     *ar4, r0
        lsh     16, r0
        or      r1, r0
        retsu
