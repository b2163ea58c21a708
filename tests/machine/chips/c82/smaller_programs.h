// Helps to find bugs in the shortcuts of a TMS320C82 (C82::Shortcuts). If programs run differently with
// shortcuts, make_smaller() removes everything that isn't needed to show the difference.
//
//     std::vector<LockstepCase> programs = ...;  // programs that run one after another
//     make_smaller(programs, shortcuts);
//     std::puts(describe(programs, shortcuts).c_str());
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "machine/chips/c82/lockstep.h"
#include "machine/chips/c82/mp/disassembler.h"

namespace ivra {

using LockstepPrograms = std::vector<LockstepCase>;

// An empty text means that no program ran differently, and program is then 0, so check the text
// before using the index.
struct LockstepFound : LockstepDifference {
    size_t program = 0;
};
// One C82Lockstep goes through the whole list, so an earlier program that shows nothing itself may
// still be needed for a later one to differ. Stops at the first difference.
inline LockstepFound first_difference(const LockstepPrograms& programs, C82::Shortcuts shortcuts) {
    C82Lockstep lockstep(shortcuts);
    for (size_t n = 0; n < programs.size(); ++n) {
        LockstepDifference found = lockstep.run(programs[n]);
        if (!found.text.empty()) return {std::move(found), n};
    }
    return {};
}

// Works directly on the caller's programs. Between two attempts they always show a difference,
// because attempt() only takes over a copy that still does.
class LockstepReduction {
public:
    LockstepReduction(LockstepPrograms& programs, C82::Shortcuts shortcuts)
        : programs_(programs), shortcuts_(shortcuts) {}

    // The programs must already run differently. With no difference, found.program is 0 and the
    // first cut would drop every program but the first.
    void run() {
        const LockstepFound found = first_difference(programs_, shortcuts_);
        // What comes after the first difference is cut without a trial: if step 3 of program 5
        // shows it, programs 0 to 5 stay, and program 5 keeps steps 0 to 3.
        programs_.resize(found.program + 1);
        programs_.back().steps.resize(found.step + 1);
        in_parts(programs_.size(), [](LockstepPrograms& programs, size_t from, size_t count) {
            // The last program shows the difference, so it has to stay. The test uses the current
            // size, which also turns away parts that lie beyond the end after earlier removals.
            if (from + count >= programs.size()) return false;
            const auto begin = programs.begin() + static_cast<std::ptrdiff_t>(from);
            programs.erase(begin, begin + static_cast<std::ptrdiff_t>(count));
            return true;
        });
        for (size_t program = 0; program < programs_.size(); ++program) {
            join_steps(program);
            // Goes round again after each success, since a word may become unneeded once another
            // is gone. This ends because every success turns at least one more word into a
            // no-operation.
            while (leave_out_words(program)) {
            }
            shorten_steps(program);
        }
    }

    // Also used by describe() to recognize the words that were left out. A long MP word is filled
    // with the short one twice, 0x000B8000000B8000.
    static constexpr uint64_t no_operation(LockstepCase::Word::Kind kind) {
        constexpr uint64_t of_mp = 0x000B8000, of_pp = 0x8800000000104100;
        switch (kind) {
            case LockstepCase::Word::Mp: return of_mp;
            case LockstepCase::Word::MpLong: return of_mp << 32 | of_mp;
            case LockstepCase::Word::Pp: return of_pp;
            case LockstepCase::Word::Data: break;
        }
        return 0;
    }

private:
    using Step = LockstepCase::Step;

    // Tries a change. Keeps it if the changed programs still run differently with and without shortcuts.
    // Otherwise, returns false, and the programs stay as they were.
    template <class Change>
    bool attempt(Change change) {
        LockstepPrograms smaller = programs_;
        // A change that returns false had nothing to do, which saves a run of all programs. Any
        // difference counts here, even if it isn't the one that was found first.
        if (!change(smaller) || first_difference(smaller, shortcuts_).text.empty()) return false;
        programs_ = std::move(smaller);
        return true;
    }
    // Tries to change large parts first, then smaller and smaller parts.
    template <class Change>
    bool in_parts(size_t size, Change change) {
        bool changed = false;
        // With 5 elements the parts have 3 and then 1. With none, count is 0 and the loop ends at
        // once.
        for (size_t count = (size + 1) / 2;; count /= 2) {
            // Goes from the back to the front, so that removing a part doesn't move the parts
            // still to be tried.
            for (size_t from = size; from > 0;) {
                const size_t part = std::min(count, from);
                from -= part;
                changed |= attempt([&](LockstepPrograms& programs) { return change(programs, from, part); });
            }
            if (count <= 1) return changed;
        }
    }

    void join_steps(size_t program) {
        // Backwards, so that step n + 1 has already had its event removed, if possible, when step
        // n tries to take it in.
        for (size_t n = programs_[program].steps.size(); n-- > 0;) {
            attempt([&](LockstepPrograms& programs) {
                return std::exchange(programs[program].steps[n].event, Step::Nothing) != Step::Nothing;
            });
            attempt([&](LockstepPrograms& programs) {
                auto& steps = programs[program].steps;
                if (n + 1 == steps.size() || steps[n + 1].event != Step::Nothing) return false;
                // The total time stays the same: 100 and 50 cycles become 150. The smaller at_once
                // of the two applies to the joined step.
                steps[n].cycles += steps[n + 1].cycles;
                steps[n].at_once = std::min(steps[n].at_once, steps[n + 1].at_once);
                steps.erase(steps.begin() + static_cast<std::ptrdiff_t>(n) + 1);
                return true;
            });
        }
    }
    bool leave_out_words(size_t program) {
        return in_parts(
            programs_[program].words.size(), [&](LockstepPrograms& programs, size_t from, size_t count) {
                bool changes = false;
                for (LockstepCase::Word& word : std::span(programs[program].words).subspan(from, count))
                    changes |= std::exchange(word.value, no_operation(word.kind)) != no_operation(word.kind);
                return changes;
            });
    }
    // If 100 cycles can go down to 30, cuts of 50, 12, 6 and 1 lead through 50, 38 and 32 to 30.
    // The cuts of 25 and 3 fail.
    void shorten_steps(size_t program) {
        for (size_t n = 0; n < programs_[program].steps.size(); ++n) {
            for (uint32_t cut = programs_[program].steps[n].cycles / 2; cut > 0; cut /= 2) {
                const auto shorten = [&](LockstepPrograms& programs) {
                    uint32_t& cycles = programs[program].steps[n].cycles;
                    // Keeps at least one cycle and prevents the unsigned number from wrapping
                    // below 0.
                    if (cycles <= cut) return false;
                    cycles -= cut;
                    return true;
                };
                while (attempt(shorten)) {
                }
            }
        }
    }

    LockstepPrograms& programs_;
    const C82::Shortcuts shortcuts_;
};

inline void make_smaller(LockstepPrograms& programs, C82::Shortcuts shortcuts) {
    LockstepReduction(programs, shortcuts).run();
}

inline std::string describe(const LockstepCase& c) {
    using Word = LockstepCase::Word;
    using Number = unsigned long long;
    // Indexed by step.event, so the order must follow the values of that enumeration.
    constexpr const char* events[] = {
        "", "frame", "XPT 2", "command", "stopped PPs are reset", "store", "states exchanged", "reset"};
    std::string text = format_text("seed %llu, MP starts at %X", Number{c.seed}, c.mp_start);
    if (c.pps_run) text += format_text(", PP0 at %X, PP1 at %X", c.pp_start[0], c.pp_start[1]);
    text += "; where an instruction is missing stands one that does nothing\n";
    for (const Word& word : c.words) {
        const auto upper = static_cast<uint32_t>(word.value >> 32), lower = static_cast<uint32_t>(word.value);
        // Skips data words of 0 too, since that is their no_operation().
        if (word.value == LockstepReduction::no_operation(word.kind)) continue;
        std::string line;
        switch (word.kind) {
            case Word::Mp: line = c82_mp_disassemble(lower, 0, word.address); break;
            case Word::MpLong: line = c82_mp_disassemble(upper, lower, word.address); break;
            case Word::Pp: line = c82_pp_disassemble(word.value); break;
            case Word::Data: line = "data"; break;
        }
        const bool is_wide = word.kind == Word::Pp || word.kind == Word::MpLong;
        text += format_text("  %08X %0*llX %s\n", word.address, is_wide ? 16 : 8, Number{word.value},
                            line.c_str());
    }
    // at_once may be larger than the step is long, so the smaller number is printed: 20 for a step
    // of 20 cycles with an at_once of 1000.
    for (const LockstepCase::Step& step : c.steps)
        text += format_text("  %s %X %X, then %u cycles, %u at once\n", events[step.event], step.address,
                            step.value, step.cycles, std::min(step.cycles, step.at_once));
    return text;
}

// Runs the programs once more to get the difference as it is after the reduction. The step counts
// from 0 within the program that differs.
inline std::string describe(const LockstepPrograms& programs, C82::Shortcuts shortcuts) {
    std::string text;
    for (const LockstepCase& c : programs) text += describe(c);
    const LockstepFound found = first_difference(programs, shortcuts);
    return text + format_text("after step %zu:%s\n", found.step, found.text.c_str());
}

}  // namespace ivra
