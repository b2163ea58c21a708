; Start-up code and serial interrupt handlers for the TMP90PH44 on an I/O board.
	.t90
	.module start
	.globl _main, _received_end, _sending
	.area _HEADER (ABS)
	.org 0
	jp begin
	.org 0x60
	jp receive
	.org 0x68
	jp sent
	.org 0x100
begin:	ld sp,#0xffc0
	call _main
	halt
receive:
	push hl
	ld hl,(_received_end)
	ld a,(0xffe8)
	ld (hl),a
	inc l
	ld (_received_end),hl
	pop hl
	reti
sent:	xor a,a
	ld (_sending),a
	reti
