/*
 * Finds the nearest lantern ahead with one pass over the whole array, so the things may be in any
 * order.
 */
#include "things.h"

bool is_lantern(const Thing* thing) {
    return thing->kind == FloatingLantern || thing->kind == FloatingGoldLantern;
}

const Thing* next_lantern(const Thing* things, int count, float way) {
    const Thing* next = 0;
    for (const Thing* thing = things; thing < things + count; ++thing) {
        /* A lantern exactly at `way` does not count. */
        if (is_lantern(thing) && thing->gone <= 0 && thing->way > way && (!next || thing->way < next->way))
            next = thing;
    }
    return next;
}
