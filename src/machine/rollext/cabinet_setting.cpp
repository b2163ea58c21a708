/*
 * Stores the chosen cabinet in both copies of the settings. Each copy is checked against its
 * checksum before it is touched, and gets a new checksum afterwards. Other cabinets' values are
 * reset along the way.
 */
#include "machine/rollext/cabinet_setting.h"

#include <cstdio>
#include <numeric>

#include "base/bytes.h"

namespace ivra::rollext {

namespace {

constexpr size_t copy_bytes = 244, summed_bytes = 240, copies = 2;

uint16_t sum_of(std::span<const uint8_t> copy) {
    // 240 bytes add up to at most 61200, so the 16-bit sum cannot overflow.
    return std::accumulate(copy.begin(), copy.begin() + summed_bytes, uint16_t{0},
                           [](uint16_t sum, uint8_t byte) { return static_cast<uint16_t>(sum + byte); });
}

// Calls `function` for each valid copy of the game's settings. `function` can change the setting's byte in
// the copy. Returns false if no copy is valid.
template <class Function>
bool change(std::span<uint8_t> eeprom, const SettingByte& setting, Function function) {
    bool changed = false;
    for (size_t i = 0; i < copies && setting.byte < summed_bytes; ++i) {
        // The EEPROM must have at least 488 bytes, because subspan() does not check its range.
        const auto copy = eeprom.subspan(i * copy_bytes, copy_bytes);
        // An erased copy is skipped: 240 bytes of 0xFF add up to 61200, not 0xFFFF.
        if (load_be<uint16_t>(&copy[summed_bytes]) != sum_of(copy)) continue;
        function(copy[setting.byte]);
        store_be<uint16_t>(&copy[summed_bytes], sum_of(copy));
        changed = true;
    }
    return changed;
}

}  // namespace

void write_cabinet(std::span<uint8_t> eeprom, const Game& game) {
    for (const GameCabinet& cabinet : game.cabinets) {
        if (!cabinet.eeprom_setting) continue;
        const SettingByte& setting = *cabinet.eeprom_setting;
        if (cabinet.id != game.cabinet) {
            change(eeprom, setting, [&](uint8_t& byte) {
                // A byte with some other value is not this cabinet's and stays unchanged.
                if (byte == setting.value) byte = setting.standard;
            });
        } else if (!change(eeprom, setting, [&](uint8_t& byte) { byte = setting.value; })) {
            std::fprintf(stderr,
                         "cabinet: %s keeps no settings yet: it gets its %s cabinet at its next start\n",
                         game.name.c_str(), cabinet.name.c_str());
        }
    }
}

}  // namespace ivra::rollext
