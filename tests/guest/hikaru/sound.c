/*
 * Loads the sound program into a board's wave RAM, then steers it through shared words there.
 * start_sound() must come first, because it maps the main board into AREA_02.
 */
#include "sound.h"

// Offsets of a sound board's registers, clock and wave RAM. The main sound board is always in AREA_02.
#define REGISTERS 0x700000u
#define CLOCK 0x710000u
#define WAVE_RAM 0x800000u
#define SHARED(area, place) WORD((area) + WAVE_RAM + SharedPlace + 4 * (place))
#define PROCESSOR_HELD(area) WORD((area) + REGISTERS + 0x2C00)

extern const uint32_t sound_program[], sound_program_end[];

// For other banks, this also switches AREA_03, so an earlier address there then reaches the new
// board.
static uint32_t area_of(uint8_t bank) {
    if (bank == BankSound) return AREA_02;
    BYTE(BANK_OF_AREA_03) = bank;
    return AREA_03;
}

void start_sound_program(uint8_t bank) {
    const uint32_t area = area_of(bank), words = (uint32_t)(sound_program_end - sound_program);
    PROCESSOR_HELD(area) = 1;
    for (uint32_t i = 0; i < words; ++i) WORD(area + WAVE_RAM + i * 4) = sound_program[i];
    // Cleared while the processor is held, so that sound_program_runs() cannot count old ticks.
    SHARED(area, Ticks) = 0;
    PROCESSOR_HELD(area) = 0;
}

void stop_sound_program(uint8_t bank) {
    PROCESSOR_HELD(area_of(bank)) = 1;
}

bool sound_program_runs(uint8_t bank) {
    return SHARED(area_of(bank), Ticks) > 4;
}

void start_sound(void) {
    BYTE(BANK_OF_AREA_02) = BankSound;
    start_sound_program(BankSound);
}

void play_music(uint32_t music) {
    SHARED(AREA_02, Music) = music;
}

void play_effect(uint32_t effect, uint32_t strength) {
    const uint32_t asked = SHARED(AREA_02, EffectsAsked);
    // The effect is stored before the count rises, because the player reads a place once the count
    // has changed. With 17 asked, it goes to place 1.
    SHARED(AREA_02, Effects + asked % EffectPlaces) = effect | strength << 16;
    SHARED(AREA_02, EffectsAsked) = asked + 1;
}

uint32_t clock_seconds(void) {
    return (WORD(AREA_02 + CLOCK) & 0xFFFF) << 16 | (WORD(AREA_02 + CLOCK + 4) & 0xFFFF);
}
