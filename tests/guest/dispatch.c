// Runs a program on a small virtual machine, which selects each instruction in a switch.
#include "guest.h"

enum Code { Push, Add, Subtract, Multiply, Xor, Duplicate, Load, Store, JumpIfNot, Jump, End };

enum { Counter, Sum };

// Adds up (i * i) XOR i, for i from the counter down to 1.
// clang-format off
static const uint8_t program[] = {
    Push, 0, Store, Sum,
    // at address 4: the loop
    Load, Counter, JumpIfNot, 29,
    Load, Counter, Duplicate, Multiply, Load, Counter, Xor, Load, Sum, Add, Store, Sum,
    Load, Counter, Push, 1, Subtract, Store, Counter,
    Jump, 4,
    // at address 29
    End,
};
// clang-format on

static uint32_t run(uint32_t counter) {
    uint32_t stack[16], memory[2] = {[Counter] = counter};
    uint32_t* top = stack;
    const uint8_t* next = program;
    for (;;) {
        switch (*next++) {
            case Push: *++top = *next++; break;
            case Add:
                --top;
                top[0] += top[1];
                break;
            case Subtract:
                --top;
                top[0] -= top[1];
                break;
            case Multiply:
                --top;
                top[0] *= top[1];
                break;
            case Xor:
                --top;
                top[0] ^= top[1];
                break;
            case Duplicate:
                top[1] = top[0];
                ++top;
                break;
            case Load: *++top = memory[*next++]; break;
            case Store: memory[*next++] = *top--; break;
            case JumpIfNot: next = TESTED(*top--) ? next + 1 : program + *next; break;
            case Jump: next = program + *next; break;
            case End: return memory[Sum];
        }
    }
}

int main(int count, char** arguments) {
    uint32_t sum = 0;
    for (uint32_t rounds = number_of_rounds(count, arguments, 1); rounds > 0; --rounds)
        sum = sum * 31 + run(10000 + (rounds & 7));
    put_line("sum", sum);
    return 0;
}
