; Uses every part of the chip: calls, a lookup table, a waiting loop, the analog converter, and timer interrupts.
status  equ 0x03
options equ 0x01                ; in bank 1
pcl     equ 0x02
fsr     equ 0x04
portb   equ 0x06                ; TRISB in bank 1
adcon0  equ 0x08
adres   equ 0x09
pclath  equ 0x0a
intcon  equ 0x0b
kept_w  equ 0x0c
kept_s  equ 0x0d
ticks   equ 0x0e
count   equ 0x0f
digit   equ 0x10
sum     equ 0x11
sum_hi  equ 0x12

        org 0
        goto start

        org 4
        movwf kept_w
        swapf status,w
        movwf kept_s
        incf ticks,f
        bcf intcon,2            ; T0IF
        swapf kept_s,w
        movwf status
        swapf kept_w,f
        swapf kept_w,w
        retfie

start:  bsf status,5
        movlw 0x88              ; TMR0 counts every cycle
        movwf options
        clrf portb
        bcf status,5
        clrf ticks
        movlw high(segments)
        movwf pclath
        movlw 0xa0              ; GIE, T0IE
        movwf intcon

again:  incf digit,f
        movf digit,w
        andlw 0x0f
        call segments
        movwf portb
        call add
        movlw 5
        movwf count
wait:   decfsz count,f
        goto wait
        bcf intcon,5
        movlw 0x41
        movwf adcon0
        bsf adcon0,2            ; GO
busy:   btfsc adcon0,2
        goto busy
        bsf intcon,5
        movf adres,w
        xorwf sum_hi,f
        movlw 0x20
        addwf digit,w
        andlw 0x2f
        iorlw 0x20
        movwf fsr
        movf sum,w
        movwf 0
        goto again

add:    addwf sum,f
        btfsc status,0
        incf sum_hi,f
        rlf sum,f
        return

        org 0x200
segments:
        addwf pcl,f             ; PCLATH supplies the upper bits of the address
        retlw 0x3f
        retlw 0x06
        retlw 0x5b
        retlw 0x4f
        retlw 0x66
        retlw 0x6d
        retlw 0x7d
        retlw 0x07
        retlw 0x7f
        retlw 0x6f
        retlw 0x77
        retlw 0x7c
        retlw 0x39
        retlw 0x5e
        retlw 0x79
        retlw 0x71
