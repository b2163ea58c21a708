#include "river.h"

#include "landscape.h"
#include "numbers.h"

// How many requests the master has sent. Each request contains its number. When the slave has finished a
// request, it returns that number.
static uint32_t requests;

float river_middle(float way) {
    return 6 * sine(way * 0.021f) + 3 * sine(way * 0.043f + 1);
}

// --- The master's side

// The slave writes its lists into its own RAM. It uses two places in turn, because the graphics chips may
// still be reading the previous lists.
enum { ListsPlace = 0x1000000, ListBytes = 0x100000, PartBytes = 0x40000 };
static uint32_t list_place(uint32_t request) {
    return ListsPlace + (request & 1) * ListBytes;
}

void ask_for_river(const RiverView* view) {
    WORD(BOX + BoxFirst) = bits_of(view->way);
    WORD(BOX + BoxSecond) = bits_of(view->time);
    WORD(BOX + BoxRequest) = ++requests;
}

bool river_is_ready(void) {
    return WORD(BOX + BoxDone) == requests;
}

River wait_for_river(void) {
    while (!river_is_ready()) continue;
    const ListAddress first = GPU_SLAVE_RAM | list_place(requests);
    return (River){first, first + PartBytes, first + 2 * PartBytes};
}

// --- The slave's side

static uint32_t part_done(uint32_t place) {
    end_shape();
    begin_slave_shape(place + PartBytes);
    return place + PartBytes;
}

void draw_rivers(void) {
    for (uint32_t done = 0;;) {
        while (WORD(SLAVE_BOX + BoxRequest) == done) continue;
        done = WORD(SLAVE_BOX + BoxRequest);
        const RiverView view = {real_of(WORD(SLAVE_BOX + BoxFirst)), real_of(WORD(SLAVE_BOX + BoxSecond))};

        uint32_t place = list_place(done);
        begin_slave_shape(place);
        write_banks(&view, false);
        place = part_done(place);
        write_banks(&view, true);
        place = part_done(place);
        write_water(&view);
        end_shape();
        WORD(SLAVE_BOX + BoxDone) = done;
    }
}
