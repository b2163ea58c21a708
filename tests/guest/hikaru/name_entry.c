#include "name_entry.h"

#include "numbers.h"

enum {
    Letters = 26,
    ButtonsIgnored = 60,  // the buttons do nothing during the first 60 pictures
    Repeats = 20  // number of pictures between two letters while the player holds the wheel to one side
};

// Starts as if the wheel was fully turned, because the player may still be holding it to one side after the
// game. This alone must not change the first letter.
NameEntry begin_name(uint32_t score) {
    return (NameEntry){.made = {score, "AAA"}, .turn = 1};
}

// Returns 1 for the next letter, -1 for the previous letter, and 0 for no change. Each push of the wheel
// changes the letter.
static int letters_moved(NameEntry* entry, float wheel) {
    if (TESTED(entry->pushed)) {
        // The wheel counts as released once it has come a fifth of the way back to the middle. Quick taps on
        // a key leave no time for the whole way.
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
    // Ignores the button at first, because the player may still be paddling when the page appears.
    if (++entry->shown <= ButtonsIgnored || !button) return false;
    ++entry->letter;
    return true;
}
