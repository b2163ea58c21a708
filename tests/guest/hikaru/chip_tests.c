/*
 * Each test makes one part of the board do a small job and returns whether the result was right;
 * the table at the end pairs the tests with their names. Most jobs finish on their own time, so
 * the tests poll for them with COMES, which gives up after 1.25 seconds. Tests that wait for an
 * interrupt compare its count with an earlier one.
 */
#include "chip_tests.h"

#include "cabinet.h"
#include "display.h"
#include "gpu.h"
#include "interrupts.h"
#include "numbers.h"
#include "records.h"
#include "river.h"
#include "sound.h"
#include "textures.h"

// --- Waiting, with the master's own timer

#define TIMERS_RUN (*(volatile uint8_t*)0xFFD80004u)
#define TIMER (*(volatile uint32_t*)0xFFD8000Cu)  // counts down
#define TIMER_CONTROL (*(volatile uint16_t*)0xFFD80010u)
enum { By64 = 2, Second = 50000000 / 64 };

// Starting from the highest value leaves over an hour before the timer wraps, so the comparisons
// in the waiting code can ignore that. COMES restarts the timer, so a time taken before it can't
// be used to measure afterwards.
static void start_timer(void) {
    TIMERS_RUN = 0;
    TIMER_CONTROL = By64;
    TIMER = ~0u;
    TIMERS_RUN = 1;
}

static void wait_a_little(void) {
    // 781250 / 200 is 3906 counts, or about 5 milliseconds.
    const uint32_t until = TIMER - Second / 200;
    while (TIMER > until) continue;
}

// True if the condition becomes true within a little more than a second.
#define COMES(condition)                                                                \
    ({                                                                                  \
        bool came_;                                                                     \
        start_timer();                                                                  \
        while (!(came_ = (condition)) && TIMER > ~0u - Second * 5 / 4) wait_a_little(); \
        came_;                                                                          \
    })

// --- The two SH-4s and their memories

static bool master_works(void) {
    start_timer();
    const uint32_t from = TIMER;
    // `volatile` keeps the compiler from computing the root in advance.
    volatile float square = 1764;
    return COMES(TIMER != from) && (int)square_root(square) == 42;
}

static bool slave_works(void) {
    ask_for_river(&(RiverView){0, 0});
    return COMES(river_is_ready());
}

// All four words are written before the first is read, so a memory that merely repeats the last
// value fails. The patterns form two pairs of opposites, so every data line carries both 0 and 1.
static bool memory_works(volatile uint32_t* memory) {
    static const uint32_t patterns[] = {0x55AA33CC, 0xAA55CC33, 0, 0xFFFFFFFF};
    bool same = true;
    for (int i = 0; i < 4; ++i) memory[i] = patterns[i];
    for (int i = 0; i < 4; ++i) same &= memory[i] == patterns[i];
    return same;
}

static bool command_ram_works(void) {
    return memory_works(&WORD(COMMAND_RAM + 0x1F0000));
}

// The memory controller copies words into the slave's RAM, and the master reads them there.
static bool controller_works(void) {
    enum {
        From = 0x04000030,
        To = 0x04000034,
        Control = 0x04000038,
        Start = 1 << 24,
        Place = 0x1F00000,
        Words = 8
    };
    for (uint32_t i = 0; i < Words; ++i) WORD(RAM + Place + i * 4) = i * 0x01234567;
    // The count is taken before the transfer starts. Otherwise, a quick transfer could end
    // unnoticed.
    const uint32_t ends = count_of(TransferEnds);
    WORD(From) = 0x70000000 | Place;
    WORD(To) = 0x40000000 | Place;
    WORD(Control) = Start | Words;
    if (!COMES(count_of(TransferEnds) != ends)) return false;
    // The place 0x1F00000 is in the upper half of the slave's RAM, which this bank shows from its
    // beginning. The mask therefore leaves 0xF00000 as the offset within the area.
    BYTE(BANK_OF_AREA_03) = BankSlaveRam;
    bool same = true;
    for (uint32_t i = 0; i < Words; ++i) same &= WORD(AREA_03 + (Place & 0xFFFFFF) + i * 4) == i * 0x01234567;
    return same;
}

// --- The graphics chips

static bool list_works(void) {
    // An empty list is enough, because show_list adds the command that ends it.
    const uint32_t ends = count_of(ListEnds);
    begin_list();
    show_list();
    return COMES(count_of(ListEnds) != ends);
}

static bool blit_works(void) {
    // Both squares lie to the right of the 640 columns and below the 480 rows that the 2D layer
    // shows, so the test leaves the visible picture alone. Only the first pixel of each row is
    // written and compared.
    enum { Blit = 0x1A040000, FromX = 1024, ToX = 1088, Y = 500, Size = 8 };
    for (uint32_t y = 0; y < Size; ++y)
        HALF(FRAMEBUFFER + (Y + y) * 4096 + FromX * 2) = (uint16_t)(y * 0x1234 + 1);
    WORD(Blit) = FromX | Y << 11;
    WORD(Blit + 4) = ToX | Y << 11;
    WORD(Blit + 8) = Size | Size << 16;
    WORD(Blit + 12) = 1;
    bool same = true;
    for (uint32_t y = 0; y < Size; ++y)
        same &= HALF(FRAMEBUFFER + (Y + y) * 4096 + ToX * 2) == (uint16_t)(y * 0x1234 + 1);
    return same;
}

static bool picture_interrupts(void) {
    const uint32_t ends = count_of(PictureEnds);
    return COMES(count_of(PictureEnds) != ends);
}

// --- The cabinet

static bool mie_works(void) {
    // This makes a new request unless one is still open. Either way, there is an answer to wait
    // for.
    read_controls(false);
    return COMES(mie_has_answered());
}
static bool io_board_works(void) {
    return TESTED(io_board_name()[0]) != 0;
}

// --- The sound boards

static bool sound_works(void) {
    return COMES(sound_program_runs(BankSound));
}

static bool optional_sound_works(void) {
    start_sound_program(BankOptionalSound);
    const bool works = COMES(sound_program_runs(BankOptionalSound));
    stop_sound_program(BankOptionalSound);  // the optional board has nothing to play
    return works;
}

// The clock counts whole seconds, so a change can take almost a second, which is within the limit
// of COMES.
static bool clock_runs(void) {
    const uint32_t now = clock_seconds();
    return COMES(clock_seconds() != now);
}

// --- The main board's EEPROM, which is connected to port A of the SH-4

#define PORT_DIRECTIONS (*(volatile uint32_t*)0xFF80002Cu)
#define PORT (*(volatile uint16_t*)0xFF800030u)
enum { Selected = 1 << 4, Clock = 1 << 3, DataIn = 1 << 2, DataOut = 1 << 5, SlaveUndisturbed = 1 };

// The data pin is set while the clock is low, and the EEPROM takes the bit when the clock rises.
// The same rise brings out the next bit of a reply, so reading also goes through this function.
static bool give_bit(bool bit) {
    const uint16_t pins = (uint16_t)(SlaveUndisturbed | Selected | (bit ? DataIn : 0));
    PORT = pins;
    PORT = pins | Clock;
    return (PORT & DataOut) != 0;
}
// The highest bit goes first: with 10 bits, the shifts run from 9 down to 0.
static void give_bits(uint32_t value, int bits) {
    while (bits-- > 0) give_bit(value >> bits & 1);
}
static void deselect(void) {
    PORT = SlaveUndisturbed;
}

static bool eeprom_works(void) {
    enum { Start = 1, Read = 2, Write = 1, Extended = 0, Enable = 0x60, Disable = 0, Place = 127 };
    static uint8_t value = 0x3C;
    // Each run writes the opposite of the previous run's value, so a value left over from that run
    // can't pass for a new one.
    value = (uint8_t)~value;
    PORT_DIRECTIONS = 0x151;  // pins 0, 2, 3 and 4 are outputs
    deselect();
    // The EEPROM refuses writes until this command has enabled them. A command has a start bit,
    // two bits for the operation and seven for the place, which makes 10; a write adds eight bits
    // of data.
    give_bits((Start << 2 | Extended) << 7 | Enable, 10);
    deselect();
    give_bits(((Start << 2 | Write) << 7 | Place) << 8 | value, 18);
    deselect();
    // When it is selected again after a write, the EEPROM holds its output low until the value is
    // stored.
    PORT = SlaveUndisturbed | Selected;
    const bool ready = COMES((PORT & DataOut) != 0);
    deselect();
    give_bits((Start << 2 | Read) << 7 | Place, 10);
    uint32_t got = 0;
    for (int i = 0; i < 8; ++i) got = got << 1 | give_bit(false);
    deselect();
    give_bits((Start << 2 | Extended) << 7 | Disable, 10);
    deselect();
    return ready && got == value;
}

const ChipTest chip_tests[] = {
    {"MASTER SH-4", master_works},
    {"SLAVE SH-4", slave_works},
    {"MEMORY CONTROLLER", controller_works},
    {"COMMAND RAM", command_ram_works},
    {"BACKUP RAM", backup_ram_keeps},
    {"EEPROM", eeprom_works},
    {"COMMAND PROCESSOR", list_works},
    {"TEXTURE RAM", textures_are_there},
    {"FRAMEBUFFER", blit_works},
    {"DISPLAY", picture_interrupts},
    {"MIE", mie_works},
    {"I/O BOARD", io_board_works},
    {"SOUND BOARD", sound_works},
    {"OPTIONAL SOUND BOARD", optional_sound_works},
    {"CLOCK", clock_runs},
};
const int chip_test_count = sizeof chip_tests / sizeof *chip_tests;
