// Tests programs that change their own code. Each round writes a new instruction into the array `made`, then
// runs the array. The functions below replace one of their own instructions.
#include "guest.h"

enum { mov_to_r0 = 0xE000, rts = 0x000B, nop = 0x0009 };
static uint16_t made[] = {mov_to_r0, rts, nop};

// Each function writes `instruction` into its own code, then runs it.
uint32_t replace_next(uint32_t instruction);     // replaces an instruction just ahead
uint32_t replace_in_loop(uint32_t instruction);  // replaces an instruction in a loop that has already run
uint32_t replace_slot(uint32_t instruction);     // replaces the instruction in a delay slot
__asm__(
    "       .text\n"
    "       .align 2\n"
    "replace_next:\n"
    "       mova    1f, r0\n"
    "       mov.w   r4, @r0\n"
    "       mov     #0, r0\n"
    "       nop\n"
    "1:     mov     #1, r0\n"
    "       rts\n"
    "       nop\n"

    "       .align 2\n"
    "replace_in_loop:\n"
    "       mova    2f, r0\n"
    "       mov     r0, r1\n"
    "       mov     #0, r0\n"
    "       mov     #10, r2\n"
    "1:     mov     #5, r3\n"
    "       cmp/eq  r3, r2\n"
    "       bf      2f\n"
    "       mov.w   r4, @r1\n"
    "       .align 2\n"
    "2:     add     #1, r0\n"
    "       dt      r2\n"
    "       bf      1b\n"
    "       rts\n"
    "       nop\n"

    "       .align 2\n"
    "replace_slot:\n"
    "       mova    1f, r0\n"
    "       mov.w   r4, @r0\n"
    "       mov     #0, r0\n"
    "       rts\n"
    "       .align 2\n"
    "1:     mov     #1, r0\n"
    "       nop\n");

int main(void) {
    for (uint32_t round = 0; round < 100; ++round) {
        made[0] = (uint16_t)(mov_to_r0 | round);
        if (((uint32_t(*)(void))made)() != round) return 1;

        enum { add_to_r0 = 0x7000 };
        const uint32_t small = round & 0x3F;
        if (replace_next(mov_to_r0 | small) != small) return 2;
        if (replace_slot(mov_to_r0 | small) != small) return 3;
        replace_in_loop(add_to_r0 | 1);
        if (replace_in_loop(add_to_r0 | small) != 5 + 5 * small) return 4;
    }
    put_text("all changes were seen\n");
    return 0;
}
