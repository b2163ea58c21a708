#include "sound.h"

// The window on a sound board: registers, clock and wave RAM.
#define REGISTERS 0x700000u
#define WAVE_RAM 0x800000u
#define SHARED(place) WORD(AREA_02 + WAVE_RAM + SharedPlace + 4 * (place))
#define PROCESSOR_HELD WORD(AREA_02 + REGISTERS + 0x2C00)

extern const uint32_t sound_program[], sound_program_end[];

void start_sound(void) {
    BYTE(BANK_OF_AREA_02) = BankSound;
    PROCESSOR_HELD = 1;
    const uint32_t words = (uint32_t)(sound_program_end - sound_program);
    for (uint32_t i = 0; i < words; ++i) WORD(AREA_02 + WAVE_RAM + i * 4) = sound_program[i];
    PROCESSOR_HELD = 0;
}

void play_music(uint32_t music) {
    SHARED(Music) = music;
}

void play_effect(uint32_t effect, uint32_t strength) {
    const uint32_t asked = SHARED(EffectsAsked);
    SHARED(Effects + asked % EffectPlaces) = effect | strength << 16;
    SHARED(EffectsAsked) = asked + 1;
}
