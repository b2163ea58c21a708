; Both PIC16C71s run this program. It keeps measuring three sensors until the main processor's clock line goes low. Then
; it sends the three values, highest bit first. Each falling edge of the clock line requests one bit.
        list    p=16c71, r=dec
        #include <p16c71.inc>

Clock   equ     4                       ; pins of port B
Line    equ     1

        cblock  0x0C
        Measured:3, Bits, Patience, Rounds
        endc

measure macro   channel
        movlw   0x81 | channel << 3
        movwf   ADCON0
        nop
        bsf     ADCON0, GO
        btfsc   ADCON0, GO
        goto    $ - 1
        movf    ADRES, W
        movwf   Measured + channel
        endm

        org     0
        bsf     STATUS, RP0
        movlw   ~(1 << Line) & 0xFF
        movwf   TRISB & 0x7F
        clrf    ADCON1 & 0x7F
        bcf     STATUS, RP0

; Sets the data line to 1, and waits until the clock line has been high for a while.
quiet   bsf     PORTB, Line
        clrf    Rounds
up      btfss   PORTB, Clock
        goto    quiet
        decfsz  Rounds, F
        goto    up

ready   measure 0
        measure 1
        measure 2
        btfsc   PORTB, Clock
        goto    ready

        movlw   24
        movwf   Bits
tell    rlf     Measured + 2, F
        rlf     Measured + 1, F
        rlf     Measured, F
        btfsc   STATUS, C
        goto    one
        bcf     PORTB, Line
        goto    told
one     bsf     PORTB, Line
told    clrf    Patience
rises   btfsc   PORTB, Clock
        goto    rose
        decfsz  Patience, F
        goto    rises
        goto    quiet                   ; the main processor has stopped reading
rose    clrf    Patience
falls   btfss   PORTB, Clock
        goto    fell
        decfsz  Patience, F
        goto    falls
        goto    quiet
fell    decfsz  Bits, F
        goto    tell
        goto    quiet
        end
