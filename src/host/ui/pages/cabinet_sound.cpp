/*
 * Works out which sound settings make sense for a game in its chosen cabinet, and why some are
 * locked. It combines the game's own data, the traits of its machine, the run options and the
 * state of the running game into one description for the menu. Locks are given as short texts, and
 * an empty text means that the player may change the setting.
 */
#include "host/ui/pages/cabinet_sound.h"

#include <algorithm>

#include "library/machines.h"

namespace ivra {

namespace {

// True if this cabinet's optional sound board drives speakers, and not only a shaker.
bool has_optional_speaker(const Game& game) {
    return std::ranges::any_of(game.sound_parts, [&](const SoundPart& part) {
        return part.is_optional && part.part == SoundPartKind::Speaker &&
               (part.cabinet.empty() || part.cabinet == game.cabinet);
    });
}

// The first reason that applies wins, so the command line hides reasons that lie in the cabinet.
std::string_view mode_lock(const RunOptions& run, const Game& game) {
    if (run.sound_mode_given) return "set on the command line: -o";
    if (!game.cabinet_woofer) return "no woofer on this cabinet";
    return optional_board_unwired(game) ? "not wired on this cabinet" : "";
}

}  // namespace

CabinetSound cabinet_sound(const MenuWorld& world, const Game& game, bool runs) {
    const RunOptions& run = world.choices.run();
    const MachineTraits& machine = machine_traits(game.mach);
    CabinetSound sound;
    sound.has_modes = game.woofer || game.optional_speakers || game.optional_vibration;
    sound.has_woofer_filter = game.woofer || machine.has_woofer_filter;
    sound.has_volume_dial = machine.has_volume_dial;
    sound.mode = game_sound_settings(run, game, world.choices.settings()).mode.value_or(SoundMode::Main);
    sound.lock = mode_lock(run, game);
    sound.plays_all = game.cabinet_woofer && !optional_board_unwired(game);
    // `runs` may be true only while world.game is set, since it is dereferenced here.
    const bool is_other_cabinet = runs && world.game->cabinet != game.cabinet;
    // Only a change to or from Quad counts. If the game runs in Quad and Main is chosen, it waits
    // for a reset.
    const bool is_other_pair =
        runs && world.sound && (world.sound->mode() == SoundMode::Quad) != (sound.mode == SoundMode::Quad);
    sound.waits_for_reset = is_other_cabinet || is_other_pair;
    // The woofer comes first, then optional speakers. "Panel shaker" is also what remains for a
    // game with neither.
    sound.level_label = game.woofer                  ? "Woofer"
                        : has_optional_speaker(game) ? "Seat speakers"
                                                     : "Panel shaker";
    sound.level_setting = game.woofer ? "woofer_level" : "option_level";
    return sound;
}

std::string_view sound_lock(MenuWorld& world) {
    const RunOptions& run = world.choices.run();
    if (run.sound_mode_given && !run.sound_mode) return "set on the command line: -o off";
    if (world.sound && world.sound->has_device()) return "";
    // The speed limit is fixed at the start, so the options from then count, not those chosen
    // since.
    const RunOptions& started_with = world.started_with ? *world.started_with : run;
    if (started_with.unthrottled) return "no sound at unlimited speed (Display page)";
    // With no game running, a missing device is no fault as long as there is a sound system.
    return !world.game && world.has_sound_system() ? "" : "no sound device";
}

}  // namespace ivra
