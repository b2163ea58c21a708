// Writes the x86-64 code of a region. A region consists of runs: sequences of instructions with at most one
// branch, at the end (see region.h).
//
// The code of a run first subtracts the run's cycles from the cycles left. If there are too few, the program
// leaves translated code. Memory is accessed directly. For devices, and for instructions without an inline
// form, translated code calls the interpreter's functions.
//
// T is in memory, except between a comparison and its branch, where the host's flags hold it. If instructions
// in between would change the flags, the comparison is postponed until just before the branch.
//
// If a run is a loop, its code is written twice: once for the first round, and once for all later rounds.
// When a later round begins, the loop's branch has just jumped back. The value of T is therefore known, for
// example 1 after a BT. It is only stored if other code needs it.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "machine/chips/sh4/translator/region.h"
#include "machine/chips/sh4/translator/registers.h"

namespace ivra {

// Where translated code currently holds the T bit.
class Sh4TNow {
public:
    constexpr Sh4TNow() = default;                                  // T is in memory
    constexpr Sh4TNow(jit::Cond set_when) : in_flags_(set_when) {}  // T is in the host's flags
    constexpr Sh4TNow(bool value) : known_(value) {}                // T is known, and stored nowhere

    std::optional<jit::Cond> in_flags() const { return in_flags_; }
    std::optional<bool> known() const { return known_; }

private:
    std::optional<jit::Cond> in_flags_;
    std::optional<bool> known_;
};

// An instruction for which translated code calls the interpreter's function.
struct Sh4InstructionCall {
    static constexpr uint32_t computed = 1;  // value of `next` if the step jumps to an address in a register

    Sh4Op op;
    uint32_t pc;
    uint32_t next;  // PC after this instruction; in a delay slot, this is the jump's target
    int32_t paid;   // cycles subtracted in advance for this instruction and the rest of the run
    uint32_t region;
    const uint8_t* resume;
};

// A way out of translated code.
struct Sh4Exit {
    uint32_t pc;
    int32_t paid = 0;       // cycles that were subtracted in advance, and have to be given back
    bool can_link = false;  // the jump may be redirected to the translation of `pc`
    Sh4TNow t = {};
    jit::JumpSite jump = {};
};

// Other regions enter a translation through its door. This is a short piece of code that first checks whether
// the translation is still valid.
struct Sh4Door {
    uint32_t pc;
    const uint8_t* code;
    const uint8_t* inside;
};

// The memory that holds most of the program's data. It is also contiguous in host memory.
struct Sh4MainMemory {
    uint32_t start = 0;
    uint32_t bytes = 0;  // a power of two
};

// The code that all regions share, and lists of the calls, exits and doors of all regions.
struct Sh4SharedCode {
    // The index of the exit for calculated jumps, such as JMP @Rn. All other exits set PC. Before this exit,
    // the code must store PC itself.
    static constexpr uint32_t computed_exit = 0;

    const uint8_t* leave = nullptr;             // expects the exit's index in EAX
    const uint8_t* call_instruction = nullptr;  // expects the call's index in EAX
    const uint8_t* open_door = nullptr;         // expects the door's index in EAX
    const uint64_t* generation = nullptr;       // the core's generation
    Sh4MainMemory main_memory;
    std::vector<Sh4InstructionCall> calls;
    std::vector<Sh4Exit> exits;
    std::vector<Sh4Door> doors;
};

// Returns PR and SZ, the bits of FPSCR that a translation depends on.
constexpr uint32_t sh4_mode(uint32_t fpscr) {
    return fpscr >> 19 & 3;
}

class Sh4CodeWriter : public Sh4Emitter {
public:
    struct Run {
        const uint8_t* code;
        const uint8_t* door;  // null if the run has no door
    };
    // Memory that the translation depends on: the instructions, and the constants that they load.
    struct Source {
        uint32_t address;
        uint32_t bytes;
    };

    Sh4CodeWriter(const Sh4Core& core, jit::CodeBuffer& buffer, Sh4SharedCode& shared,
                  const Sh4Region& region, uint32_t region_number);

    bool write();  // false if the buffer is full. All translations must then be dropped.
    const std::vector<Run>& runs() const { return runs_; }
    const std::vector<Source>& sources() const { return sources_; }

    // --- For inline forms
    uint32_t pc() const { return pc_; }
    void call_instruction(const Sh4Op& op);
    void call_instruction_if(jit::Cond cond, const Sh4Op& op);

    // These functions return the host address for `address`. The host address is valid until RAX, RCX or the
    // register in `address` changes.
    //
    // Call these functions before writing code that changes the program's registers or memory. If there is no
    // host address, the interpreter has to run the whole instruction instead.
    jit::Address readable(const Sh4Op& op, GuestAddress address, uint32_t bytes);
    jit::Address writable(const Sh4Op& op, GuestAddress address, uint32_t bytes);

    void push(const Sh4Op& op, jit::Mem<32> from);  // copies `from` to @-Rn
    void pop(const Sh4Op& op, jit::Mem<32> to);     // copies @Rn+ to `to`

    template <class T>
    std::optional<uint32_t> literal(uint32_t address);  // empty if no memory is mapped there
    // The constant that an earlier instruction of the same run has loaded into Rn. Empty if Rn may hold
    // anything else.
    std::optional<uint32_t> constant_in(unsigned n);

    void set_t(jit::Cond cond);  // sets T if the host's flags meet the condition, and clears it otherwise
    bool t_in_flags() const { return t_now_.in_flags().has_value(); }

    bool double_precision() const { return mode_ & sh4_mode(sh4::fpscr_pr); }
    bool moves_pairs() const { return mode_ & sh4_mode(sh4::fpscr_sz); }
    void switch_pairs() { mode_ ^= sh4_mode(sh4::fpscr_sz); }

    // --- For branches
    void write_slot(const Sh4Op& branch, uint32_t target);
    void branch_if(bool t, const Sh4Op& branch, const Sh4Op* slot);
    void go_on_at(uint32_t pc);
    void go_on_at_eax();

private:
    struct SlowPath {
        jit::Label other_memory, instruction;
        bool accesses_memory = false;
        uint32_t mode;
        uint32_t call;
        const Sh4Op* waiting;
        Sh4TNow t;
    };

    void skip_to(uint32_t place_in_line);
    void nop(jit::Address form) { encode(0x0F1F, 0, jit::GpOrMem<32>(jit::Mem<32>{form})); }
    void write_run(const Sh4Region::Run& run);
    void write_round(const Sh4Region::Run& run, Sh4TNow t);
    void write_op(const Sh4Op& op, uint32_t next);
    void write_slow_paths();
    void write_exits();
    const uint8_t* write_door();

    uint32_t add_call(const Sh4Op& op);
    void write_call(uint32_t call, const Sh4Op* waiting);
    SlowPath& add_slow_path(const Sh4Op& op);
    void add_exit(jit::JumpSite jump, Sh4Exit exit);
    jit::Address place_in_main_memory(const Sh4Op& op, GuestAddress address, jit::Cond other);
    jit::Address place_in_other_memory(GuestAddress address, uint32_t bytes, size_t table);
    bool can_wait_for_branch(const Sh4Op& op) const;
    bool can_swap(const Sh4Op& op, const Sh4Op& other) const;
    std::optional<bool> branch_decided_by(const Sh4Op& comparison) const;
    void decide_branch(std::optional<bool> t_when_taken);
    std::optional<bool> t_of_next_round(const Sh4Region::Run& run) const;
    void put_in_place(Sh4TNow t);
    bool keeps_t(const Sh4Op& op) const;
    jit::Label* label_of(uint32_t pc);
    void jump_to(uint32_t pc);
    void jump_if(jit::Cond cond, uint32_t pc);

    jit::CodeBuffer& buffer_;
    Sh4SharedCode& shared_;
    const Sh4Region& region_;
    const uint32_t region_number_;
    const uint32_t region_mode_;
    std::vector<jit::Label> labels_;  // the start of each run
    std::vector<Run> runs_;
    std::vector<Source> sources_;
    std::deque<std::pair<uint32_t, jit::Label>> doors_;
    std::deque<SlowPath> slow_paths_;
    SlowPath* slow_path_ = nullptr;  // the current slow path in write_slow_paths(); null before that
    const size_t first_exit_;

    std::span<const Sh4Op> run_;
    size_t in_run_ = 0;  // index of the instruction being written
    uint32_t pc_ = 0;
    uint32_t next_ = 0;  // PC after the step
    int32_t paid_ = 0;   // cycles subtracted in advance for this instruction and the rest of the run
    uint32_t mode_ = 0;
    bool falls_into_next_ = false;
    bool branch_takes_flags_ = false;
    Sh4TNow t_now_;
    jit::Label* next_round_ = nullptr;  // start of the loop's next round; null if the run is not a loop
    bool next_round_follows_ = false;
    const Sh4Op* waiting_ = nullptr;  // a comparison that waits for its branch
};

// How to write the host code for an instruction. If an instruction has no inline form, translated code calls
// the interpreter's function.
struct Sh4InlineForm {
    Sh4Flow (*row)(Sh4Core&, const Sh4Op&);  // the instruction's Sh4Instruction::execute
    void (*write)(Sh4CodeWriter& w, const Sh4Op& op);
    bool keeps_t = false;  // true if the code leaves T alone, in memory as well as in the host's flags
};
std::span<const Sh4InlineForm> sh4_integer_forms();
std::span<const Sh4InlineForm> sh4_memory_forms();
std::span<const Sh4InlineForm> sh4_branch_forms();
std::span<const Sh4InlineForm> sh4_fpu_forms();

}  // namespace ivra
