#include "name_entry.h"

#include "numbers.h"

// Buttons are ignored for the first ButtonsWork pictures. While the wheel is held, the letter changes every
// Repeats pictures.
enum { Letters = 26, ButtonsWork = 60, Repeats = 20 };

// After the ride, the player may still hold the wheel to one side. This doesn't change the letter, because a
// push of the wheel only counts after the wheel has moved back.
NameEntry begin_name(uint32_t score) {
    return (NameEntry){.made = {score, "AAA"}, .turn = 1};
}

// Returns 1 for the next letter, -1 for the previous letter, and 0 for no change. A push of the wheel ends
// when the wheel has moved back by a fifth. The wheel needn't reach the middle, because it has no time for
// that between quick taps on a key.
static int letters_moved(NameEntry* entry, float wheel) {
    if (TESTED(entry->pushed)) {
        const float out = wheel * (float)entry->pushed;
        if (out >= entry->turn * 0.8f) {
            entry->turn = larger_float(entry->turn, out);
            return ++entry->held % Repeats ? 0 : entry->pushed;
        }
        entry->pushed = 0;
        entry->turn = larger_float(out, 0);
    }
    const float out = absolute(wheel);
    entry->turn = smaller_float(entry->turn, out);
    if (out < entry->turn + 0.1f) return 0;
    entry->pushed = wheel < 0 ? -1 : 1;
    entry->held = 0;
    entry->turn = out;
    return entry->pushed;
}

bool choose_letter(NameEntry* entry, float wheel, bool button) {
    char* const letter = &entry->made.name[entry->letter];
    *letter = (char)('A' + (*letter - 'A' + letters_moved(entry, wheel) + Letters) % Letters);
    // A player who still paddles when the page appears chooses nothing.
    if (++entry->shown <= ButtonsWork || !button) return false;
    ++entry->letter;
    return true;
}
