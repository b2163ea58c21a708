// A state is a list of parts. The file format prescribes the first parts and their order. Ivra's own parts
// follow.
#include <algorithm>
#include <cstdio>

#include "base/state_file.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

// The board's time, and when the current video line ends. The format also has fields for 15 other events,
// which are not used.
struct Schedule {
    // The time of an event that isn't scheduled.
    static constexpr uint64_t none = ~uint64_t{0};

    uint64_t time, line_end;
    std::array<uint64_t, 15> others;

    // Works on copies of the times, so loading doesn't touch the board until list_state() carries
    // them over.
    Schedule(uint64_t now, uint64_t next) : time(now), line_end(next) { others.fill(none); }

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(time, line_end);
        // Both limits are `none`, so a state in which one of these events is scheduled is refused.
        for (uint64_t& event : others) v.range(event, none, none);
    }
};

// Holds a reference, so loading writes straight into the board's field. The value must stay below
// the pixel clock.
struct LineRest {
    uint32_t& cycles;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v.index(cycles, Hikaru::pixel_clock);
    }
};

// SoundBoard::visit_state() leaves these two out, so they form a part of their own.
struct SilentTimes {
    SampleTime& main;
    SampleTime& optional;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(main, optional);
    }
};

// A value that is the same in every state.
struct Constant {
    uint32_t value;

    template <class Visitor>
    void visit_state(Visitor& v) {
        // Equal limits make loading refuse a state with another value, such as a different number
        // of lines.
        v.range(value, value, value);
    }
};

// Pictures are optional. When saving, the caller's pointer decides whether they are written. When
// loading, the size of the next item shows whether the state has them. Without pictures nothing is
// listed, and that counts as success.
bool list_pictures(StateFile& state, std::unique_ptr<SavedPictures>& pictures) {
    if (!state.writes() && state.peek_item_size() == SavedPictures::picture_bytes)
        pictures = std::make_unique<SavedPictures>();
    if (!pictures) return true;
    for (auto& picture : pictures->pictures) {
        // A new picture is empty, so it needs its full size before the state can fill it.
        picture.resize(SavedPictures::picture_bytes);
        if (!state.part(picture)) return false;
    }
    return std::ranges::all_of(pictures->counters, [&](uint32_t& counter) { return state.part(counter); });
}

// Returns false so that a caller can print the error and fail in one statement.
bool refuse(const char* parts) {
    std::fprintf(stderr, "ERROR: load state: cannot load %s\n", parts);
    return false;
}

}  // namespace

// Serves both saving and loading, so the order of the calls is the order in the file. A part moved
// or added among the prescribed ones would break the format.
bool Hikaru::list_state(StateFile& state, std::unique_ptr<SavedPictures>& pictures) {
    // Lists the parts from left to right and stops at the first that fails.
    const auto all = [&state](auto&... parts) { return (state.part(parts) && ...); };
    Memories& m = memories_;

    if (!state.of_game(game_name_)) {
        if (!state.game().empty())
            std::fprintf(stderr, "ERROR: load state: made with the game '%s'\n", state.game().c_str());
        return refuse("header");
    }
    if (!all(frame_count_)) return refuse("header");
    if (!all(m.master_ram, m.slave_ram, m.command_ram, m.framebuffer, m.texture_ram[0], m.texture_ram[1],
             m.wave_ram[0], m.wave_ram[1], m.mie_ram, m.backup_ram, controllers_[Master], controllers_[Slave],
             box_, m.onchip[Master], m.onchip[Slave]))
        return refuse("buffer");
    // Looks at `cabinet_` itself, so the check applies to the values just loaded.
    const auto can_go_on = [this] {
        return can_set_port_d(cabinet_.port_d()) && cabinet_.has_possible_times();
    };
    if (!state.part(cabinet_, can_go_on)) return refuse("device");

    Schedule schedule{time(), line_end_};
    Constant lines_passed{0}, dots{line_pixels}, lines{frame_lines}, shown{shown_lines};
    LineRest rest{line_rest_};
    // The line must end after the present time and within one line's length. If it ended 10 cycles
    // ago, the unsigned difference wraps to a huge number and the state is refused.
    const auto line_ends = [&] {
        const uint64_t left = schedule.line_end - schedule.time;
        return left != 0 && left <= line_cycles();
    };
    if (!all(gpu_, sound_[0], sound_[1], cores_[Master], cores_[Slave], port_a_[Master], port_a_[Slave],
             rom_board_, eeprom_) ||
        !list_pictures(state, pictures) || !state.part(schedule, line_ends) ||
        !all(lines_passed, dots, lines, shown, rest))
        return refuse("machine");

    if (!cabinet_.list_drive_board(state) || !link_.list_state(state))
        return refuse("the drive or network board");
    SilentTimes silent_times{sound_[0].silent_time(), sound_[1].silent_time()};
    if (!all(silent_times)) return refuse("the silence of the sound boards");

    // The parts that Ivra adds to the file format.
    if (!gpu_.list_unfinished(state)) return refuse("the unfinished picture");
    // A copy, because loading overwrites it and the result is then compared with the fingerprint
    // of the running program.
    uint64_t program = boot_fingerprint_;
    const auto is_own = [&] { return program == boot_fingerprint_; };
    if (!state.part(program, is_own)) {
        std::fprintf(stderr, "ERROR: load state: made with another version of the game\n");
        return false;
    }

    // The schedule was loaded into a local copy, so its times must now go to the board and to both
    // cores.
    if (state.keeps()) {
        line_end_ = schedule.line_end;
        for (Sh4Core& core : cores_) core.set_time(schedule.time);
    }
    return true;
}

// Prints an error line and returns false if other cabinets are linked, since a state does not include them.
bool Hikaru::is_free_of_others(const char* action) const {
    if (!link_.is_ring()) return true;
    std::fprintf(stderr, "ERROR: %s state: not with the network board linked to other cabinets\n", action);
    return false;
}

// Without `pictures` the state is saved without them. Otherwise they must be SavedPictures, or the
// cast throws. They are copied because list_state() needs objects it can write to.
bool Hikaru::save_state(StateFile& file, const ScreenPictures* pictures) {
    if (!is_free_of_others("save")) return false;
    std::unique_ptr<SavedPictures> saved;
    if (pictures) saved = std::make_unique<SavedPictures>(dynamic_cast<const SavedPictures&>(*pictures));
    return list_state(file, saved);
}

bool Hikaru::load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) {
    if (!is_free_of_others("load")) return false;
    std::unique_ptr<SavedPictures> loaded;
    if (!file.restore([&] { return list_state(file, loaded); })) return false;
    // Becomes null if the state holds no pictures.
    if (pictures) *pictures = std::move(loaded);

    // What follows brings everything derived from the loaded parts up to date: the copy of port D,
    // the graphics chips, the banked areas, what the cores know about memory and finally the
    // interrupt level. A failed load returns before this point.
    port_d_ = cabinet_.port_d();
    gpu_.state_loaded(frame_count_);
    for (const uint32_t area : banked_areas) mark_banked_area(area);
    for (Sh4Core& core : cores_) core.memory_changed();
    update_irl();
    return true;
}

}  // namespace ivra
