// Lists the parts of a saved state, in the order in which the file contains them.
#include <algorithm>
#include <cstdio>

#include "base/state_file.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/game_state.h"

namespace ivra {

using namespace gaelco3d;

namespace {

struct Timing {
    static constexpr uint64_t most_slices = uint64_t{1} << 40;  // takes years to reach

    uint64_t& slices;
    SoundBoard& sound;

    template <class Visitor>
    void visit_state(Visitor& v) {
        uint64_t lines = frame_lines;
        v.index(slices, most_slices);
        sound.visit_port(v);
        v.range(lines, frame_lines, frame_lines);
    }
};

// The file has three fields for the times at which the processors were switched on. Ivra always writes 0, and
// refuses all other values.
struct Starts {
    std::array<uint64_t, 3> cycles{};

    template <class Visitor>
    void visit_state(Visitor& v) {
        for (uint64_t& start : cycles) v.range(start, 0, 0);
    }
};

struct Registers {
    MainProcessor& main;

    template <class Visitor>
    void visit_state(Visitor& v) {
        main.visit_registers(v);
    }
};

struct Kicks {
    KickChips* chips;

    template <class Visitor>
    void visit_state(Visitor& v) {
        if (chips)
            v(chips->chips);
        else
            v.gap(256);
    }
};

struct Eeprom {
    Eeprom93c66& chip;

    template <class Visitor>
    void visit_state(Visitor& v) {
        chip.visit_state(v, false);
        v.gap(4);
    }
};

// Prints an error line and returns false if the processor is not at the end of the slice. With such a state,
// the board would hang.
bool is_at_end_of(uint64_t slice, uint32_t clock, uint64_t cycles) {
    constexpr uint64_t longest_instruction = 2000;
    if (cycles - slice_end(clock, slice) <= longest_instruction) return true;
    std::fprintf(stderr, "ERROR: load state: its processors stand at different times\n");
    return false;
}

}  // namespace

bool Gaelco3d::list_state(StateFile& state) {
    Timing timing{slices_, sound_};
    Starts starts;
    Registers registers{main_};
    Kicks kicks{cabinet_.kick_chips()};
    Eeprom eeprom{main_.eeprom};

    // These values come from early parts of the state. The checks of later parts need them.
    uint64_t slices = 0;
    SoundBoard::SerialPort port{};
    const auto note_timing = [&] {
        slices = slices_;
        port = sound_.port();
        return true;
    };
    const auto note_port = [&] {
        port.on = sound_.port().on;
        return true;
    };
    const auto main_is_in_time = [&] { return is_at_end_of(slices, kind_.main_clock, main_.time()); };
    const auto geometry_is_in_time = [&] {
        return is_at_end_of(slices, kind_.geometry_clock, geometry_.core.cycles());
    };
    const auto sound_is_in_time = [&] {
        const uint64_t now = sound_.core().cycles();
        if (!is_at_end_of(slices, sound_clock, now)) return false;
        if (port.is_in_time(now)) return true;
        std::fprintf(stderr, "ERROR: load state: its sound would never go on\n");
        return false;
    };
    const auto kicks_are_in_time = [&] {
        return !kicks.chips || std::ranges::all_of(kicks.chips->chips, [&](const Pic16c71& chip) {
            return is_at_end_of(slices, kick_clock, chip.cycles());
        });
    };
    return state.part(frame_count_) && state.part(timing, note_timing) && state.part(starts) &&
           state.part(registers, note_port) && main_.list_core(state, main_is_in_time) &&
           state.part(geometry_.core, geometry_is_in_time) && state.part(sound_.core(), sound_is_in_time) &&
           state.part(kicks, kicks_are_in_time) && state.part(eeprom) && state.part(shared_ram_.longs) &&
           state.part(main_.palette().longs) && video_.list_state(state);
}

bool Gaelco3d::save_state(StateFile& file, const ScreenPictures*) {
    video_.update_frame_buffer();
    return file.of_game(game_.name) && list_state(file);
}

bool Gaelco3d::load_state(StateFile& file, std::unique_ptr<ScreenPictures>*) {
    if (!restore_state_of(game_.name, file, [&] { return list_state(file); })) return false;
    wheel_.reset();
    sound_.state_loaded();
    link_.state_loaded();
    main_.state_loaded();
    widescreen_.state_loaded(geometry_.core);
    video_.state_loaded();
    return true;
}

}  // namespace ivra
