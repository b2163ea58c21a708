/*
 * Keeps the table of best scores in `kept`, sorted from highest to lowest, and writes it to two
 * places in the backup RAM. A copy is one checksum word followed by the words of the table.
 * load_records() has to run first, because the other functions work on `kept`. For a new score,
 * place_for() finds the place and keep_record() inserts it there.
 */
#include "records.h"

#include "numbers.h"

// The backup RAM has two copies of the records. If the power fails while one copy is being written, the other
// copy is still valid.
enum { Copies = 2, CopyBytes = 0x100, Mark = 0x4C616E74, TestPlace = 0x1000 };
enum { Words = sizeof(Record) * Records / 4 };

static union {
    Record records[Records];
    uint32_t words[Words];
} kept;

// Starting from Mark keeps a copy of nothing but zeros from passing as valid. The rotation makes
// the order of the words count.
static uint32_t sum_of(const uint32_t* words) {
    uint32_t sum = Mark;
    for (int i = 0; i < Words; ++i) sum = (sum << 5 | sum >> 27) + words[i];
    return sum;
}

static volatile uint32_t* copy_place(int copy) {
    return &WORD(BACKUP_RAM + (uint32_t)copy * CopyBytes);
}

void load_records(void) {
    for (int copy = 0; copy < Copies; ++copy) {
        const volatile uint32_t* const from = copy_place(copy);
        for (int i = 0; i < Words; ++i) kept.words[i] = from[1 + i];
        // A bad copy leaves rubbish in `kept`, which the next copy or the built-in records then
        // overwrite.
        if (from[0] == sum_of(kept.words)) return;
    }
    static const Record first[Records] = {
        {12000, "IVA"}, {8000, "MEI"}, {4000, "KAI"}, {2000, "SUN"}, {500, "LEO"}};
    for (int i = 0; i < Records; ++i) kept.records[i] = first[i];
}

const Record* record(int place) {
    return &kept.records[place];
}

// An equal score ranks below the older one: with 12000, 8000 and 4000 at the top, 8000 gets place
// 2.
int place_for(uint32_t score) {
    int place = 0;
    while (place < Records && kept.records[place].score >= score) ++place;
    return place;
}

// `place` must be below Records, so callers must first rule out the value that place_for() returns
// for a low score.
void keep_record(int place, const Record* made) {
    // Moves from the bottom up, so that no record is overwritten before it is copied. The last one
    // drops out.
    for (int i = Records - 1; i > place; --i) kept.records[i] = kept.records[i - 1];
    kept.records[place] = *made;
    for (int copy = 0; copy < Copies; ++copy) {
        volatile uint32_t* const to = copy_place(copy);
        for (int i = 0; i < Words; ++i) to[1 + i] = kept.words[i];
        // The sum goes last: a copy cut off halfway still has its old sum and fails the check.
        to[0] = sum_of(kept.words);
    }
}

bool backup_ram_keeps(void) {
    const uint32_t before = WORD(BACKUP_RAM + TestPlace);
    WORD(BACKUP_RAM + TestPlace) = ~before;
    const bool changed = WORD(BACKUP_RAM + TestPlace) == ~before;
    WORD(BACKUP_RAM + TestPlace) = before;
    return changed;
}
