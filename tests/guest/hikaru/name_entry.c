#include "name_entry.h"

#include "numbers.h"

// Buttons are ignored for the first ButtonsWork pictures. While the wheel is held, the letter changes every
// Repeats pictures.
enum { Letters = 26, ButtonsWork = 60, Repeats = 20 };

// If the wheel is still turned from the ride, it has to come back before it can change a letter.
NameEntry begin_name(uint32_t score) {
    return (NameEntry){.made = {score, "AAA"}, .turn = 1};
}

// Returns 1 for the next letter, -1 for the previous one, 0 for the same one. A push ends when the wheel has
// gone back a fifth of the way to the middle. Between quick taps on a key, it never reaches the middle.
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
