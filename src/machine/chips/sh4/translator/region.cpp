/*
 * Searches the code that can be reached from an entry address and cuts it into runs for
 * translation. The constructor of the finder does the search: it takes addresses from a growing
 * list, follows each to the next branch, and adds the places where that branch may continue. The
 * results are marks on halfwords, so a jump into code that was already visited merely splits a
 * run. Only then does region() walk the marks in order of address, decode the instructions again
 * and append the delay slots.
 */
#include "machine/chips/sh4/translator/region.h"

#include <algorithm>

#include "base/bytes.h"
#include "machine/chips/sh4/fpu.h"

namespace ivra {

namespace {

// Limits the instructions that follow() marks. Delay slots that add_run() appends aren't counted,
// so a region can have more ops.
constexpr size_t most_instructions = 256;

const Sh4Instruction& row_of(const Sh4Op& op) {
    return sh4_instructions()[op.row];
}

class RegionFinder {
public:
    RegionFinder(uint32_t entry, const Sh4CodeAround& code,
                 const std::function<bool(uint32_t pc)>& is_translated)
        : code_(code), is_translated_(is_translated), places_(code.bytes.size() / 2) {
        starts_.push_back(entry);
        if (has(entry)) place(entry).entered_from_outside = true;
        // follow() adds to `starts_` during this loop, hence the index instead of an iterator.
        for (size_t i = 0; i < starts_.size() && found_ < most_instructions; ++i) follow(starts_[i]);
    }

    Sh4Region region() const {
        Sh4Region region;
        // Going up by address leaves the runs sorted, which run_at() needs for its binary search.
        // A start that was never accepted isn't marked as found and gives no run.
        for (size_t i = 0; i < places_.size(); ++i) {
            if (places_[i].found && places_[i].starts_run) add_run(region, i);
        }
        return region;
    }

private:
    struct Place {
        bool found = false;
        bool starts_run = false;
        bool ends_run = false;
        bool entered_from_outside = false;
    };

    // An address below the start wraps to a huge number and fails too: 0x0FFE - 0x1000 is
    // 0xFFFFFFFE.
    bool has(uint32_t pc) const { return (pc - code_.start) / 2 < places_.size(); }
    Place& place(uint32_t pc) { return places_[(pc - code_.start) / 2]; }
    Sh4Op decode(uint32_t pc) const {
        return sh4_decode(load_le<uint16_t>(&code_.bytes[pc - code_.start]), pc);
    }

    // Follows the code from `pc` to the next branch.
    void follow(uint32_t pc) {
        if (!has(pc) || pc % 2 != 0) return;
        // Set even if the place was found earlier. The loop then ends at once, and the mark splits
        // the existing run here.
        place(pc).starts_run = true;
        for (; has(pc) && !place(pc).found && found_ < most_instructions; pc += 2) {
            // The entry is exempt, so it is translated even if this returns true for it.
            if (pc != starts_.front() && is_translated_(pc)) return;
            const Sh4Op op = decode(pc);
            const Sh4Kind kind = row_of(op).kind;
            // Returns before the branch is marked, so the run ends in front of it.
            if (sh4_has_slot(kind) && !can_translate(op, pc)) return;
            place(pc).found = true;
            ++found_;
            if (sh4_is_branch(kind)) follow_branch(op, pc);
            if (sh4_is_branch(kind) || changes_mode(op)) {
                place(pc).ends_run = true;
                return;
            }
        }
    }

    // False for RTE, which changes too much at once, and for branches whose delay slot is missing or not
    // allowed.
    bool can_translate(const Sh4Op& branch, uint32_t pc) const {
        const bool returns_from_interrupt = row_of(branch).effects.writes & sh4::reg_sr;
        return !returns_from_interrupt && has(pc + 2) && sh4_allowed_in_slot(row_of(decode(pc + 2)).kind);
    }

    static bool changes_mode(const Sh4Op& op) { return row_of(op).execute == sh4::fschg; }

    // A call isn't followed to its target, only to the instruction after its delay slot. Other
    // branches are followed if the target is known, and conditional ones also to the code after
    // them.
    void follow_branch(const Sh4Op& op, uint32_t pc) {
        const Sh4Instruction& row = row_of(op);
        const bool calls = row.effects.writes & sh4::reg_pr;
        const bool direct = row.form == Sh4Form::Target8 || row.form == Sh4Form::Target12;
        if (calls) {
            starts_.push_back(pc + 4);
            if (has(pc + 4)) place(pc + 4).entered_from_outside = true;
        } else if (direct) {
            starts_.push_back(op.imm);
        }
        if (row.kind == Sh4Kind::Branch) starts_.push_back(pc + 2);
        if (row.kind == Sh4Kind::SlottedBranch) {
            // A slot that runs first has run on both paths, so the code goes on behind it.
            // Otherwise the path that doesn't branch starts with the slot as an ordinary
            // instruction.
            starts_.push_back(sh4_slot_runs_first(decode(pc + 2)) ? pc + 4 : pc + 2);
        }
    }

    void add_run(Sh4Region& region, size_t i) const {
        Sh4Region::Run run{.start = code_.start + 2 * static_cast<uint32_t>(i),
                           .first_op = static_cast<uint32_t>(region.ops.size()),
                           .length = 0,
                           .cycles = 0,
                           .entered_from_outside = places_[i].entered_from_outside};
        const auto add_next = [&] { region.ops.push_back(decode(run.start + 2 * run.length++)); };
        do {
            add_next();
        } while (!places_[i++].ends_run && i < places_.size() && places_[i].found && !places_[i].starts_run);
        run.cycles = static_cast<int32_t>(run.length);
        const Sh4Kind last = row_of(region.ops.back()).kind;
        if (sh4_has_slot(last)) {
            // can_translate() has made sure that the slot is within the code. With two
            // instructions before a conditional branch, the length is 4, and the cycles are 4 if
            // the slot runs first and 3 otherwise.
            add_next();
            if (last == Sh4Kind::Jump || sh4_slot_runs_first(region.ops.back())) ++run.cycles;
        }
        region.runs.push_back(run);
    }

    const Sh4CodeAround& code_;
    const std::function<bool(uint32_t pc)>& is_translated_;
    std::vector<Place> places_;  // an element for every halfword of the code
    std::vector<uint32_t> starts_;
    size_t found_ = 0;
};

}  // namespace

// Finds only the start of a run; an address inside one gives null. The pointer is valid as long as
// `runs` isn't changed.
const Sh4Region::Run* Sh4Region::run_at(uint32_t pc) const {
    const auto run = std::ranges::lower_bound(runs, pc, {}, &Run::start);
    return run != runs.end() && run->start == pc ? &*run : nullptr;
}

Sh4Region sh4_find_region(uint32_t entry, const Sh4CodeAround& code,
                          const std::function<bool(uint32_t pc)>& is_translated) {
    return RegionFinder(entry, code, is_translated).region();
}

}  // namespace ivra
