// A parallel processor of a TMS320C82: a data unit with many inputs, two address units that access memory at
// the same time, and loops without extra cycles.
//
// Instructions go through a pipeline: an instruction is fetched in the first cycle, its addresses are
// calculated in the second, and it is executed in the third. So the two instructions after a jump still run.
// The steps of interrupts and resets go through the same pipeline.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>

#include "base/zeroed_memory.h"
#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/idle_skip.h"
#include "machine/chips/c82/pp/instructions.h"
#include "machine/chips/c82/pp/registers.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

class C82PpTranslator;

class C82::Pp {
    struct Kept;

public:
    using IdleSkip = C82IdleSkip<Pp, Kept>;

    Pp(C82& chip, unsigned number);
    ~Pp();

    void reset();                   // called when the whole chip is reset
    void run_until(uint64_t time);  // runs this processor alone; its last instruction may end after `time`
    void take_turn(uint64_t time);  // only call this between begin_run() and end_run()
    void begin_run(), end_run();
    void start(uint32_t pc);        // starts the program at `pc`, with an empty pipeline
    void set_translation(bool on);  // translates the program, if the host allows that
    void program_moved();           // called when the board has changed the memory map
    uint64_t time() const { return time_; }
    IdleSkip& idle_skip() { return idle_skip_; }
    bool is_stopped() const { return stops_ != 0 && !(stops_ & waits_for_reset); }

    // --- What other parts of the chip do to the processor
    void command(uint32_t word, uint64_t time);  // from the MP's CMND instruction
    void interrupt(unsigned number) {
        idle_skip_.wake();
        regs.intflg |= 1u << number;
    }
    bool packets_first() const { return regs.comm >> 31; }
    // This processor's bits of PPERROR. For PP1, the caller has to shift them to the left by one.
    uint32_t errors(uint64_t time);

    template <class Visitor>
    void visit_state(Visitor& v);

    C82PpRegisters regs;

    // --- For instructions. A `place` is an index in regs.r, or the code of a control register.
    uint32_t read(unsigned place) { return place <= c82_pp::nowhere ? regs.r[place] : read_control(place); }
    void write(unsigned place, uint32_t value) {
        place <= c82_pp::nowhere ? set(place, value) : write_control(place, value);
    }
    uint32_t source1(const C82PpInstruction& i, bool condition) {
        return read(i.source1_is_pair ? (i.source1 & ~1u) | condition : i.source1);
    }
    void set_status(const C82PpInstruction& i, uint32_t flags) {
        regs.sr = (regs.sr & ~i.status_written) | (flags & i.status_written);
    }
    // The lowest bits of `target` can contain new flags for pc. `flags` is a mask of the flags to use. All
    // other flags of pc stay unchanged.
    void jump(uint32_t target, uint32_t flags = 0);
    void call(uint32_t target, uint32_t flags = 0);

    // Load or store at the address, rounded down to a multiple of the size. If there is no memory, the
    // processor stops.
    uint32_t load(const C82PpTransfer& transfer, uint32_t address);
    void store(const C82PpTransfer& transfer, uint32_t address, uint32_t value);
    bool has_faulted() const { return stops_ & met_fault; }
    void command_others(uint32_t word);

private:
    friend C82PpTranslator;

    enum Stop : uint8_t { halted = 1, met_illegal = 2, met_fault = 4, waits_for_reset = 8 };

    // An instruction in the pipeline, with the pc that fetched it and the addresses of its transfers.
    struct Stage {
        const C82PpInstruction* instruction;
        uint32_t pc = 0;
        C82PpInstruction::Addresses addresses{};
    };
    // What has to be the same after each round of an idle loop.
    struct Kept {
        struct Stage {
            uint64_t word;
            uint32_t pc;
            C82PpInstruction::Addresses addresses;

            bool operator==(const Stage&) const = default;
        };
        C82PpRegisters regs;
        Stage addressing, executing;

        bool operator==(const Kept&) const = default;
    };
    // An interrupt or a reset, whose steps go through the pipeline like instructions.
    struct Sequence {
        enum Kind : uint8_t { None, Interrupt, Reset } kind = None;
        uint8_t begun = 0;  // how many steps have begun
        uint8_t vector = 0;
        std::array<uint32_t, 3> saved{};  // words to push, in this order
    };
    static constexpr unsigned sequence_length = 5;
    using SequenceSteps = std::array<C82PpInstruction, 1 + sequence_length>;
    static const SequenceSteps sequence_steps;  // element 0 stands for an empty stage, and does nothing
    static bool is_step(const C82PpInstruction& i) { return i.function == run_sequence_step; }
    bool has_steps() const {  // true if the pipeline contains a step
        return is_step(*addressing_->instruction) || is_step(*executing_->instruction);
    }

    using Bases = std::array<uint32_t, 2>;  // the base registers after the transfers
    struct Next {
        uint32_t pc;
        bool counts = false;  // true if `counters` has new values for the loops' counters
        std::array<uint32_t, 3> counters{};
    };

    // --- pp.cpp: the pipeline
    void step();
    void stop_at_illegal();
    bool fetch();
    bool carry_out();
    const C82PpInstruction* decode(uint32_t address, uint64_t word);
    Bases make_addresses();
    void move_bases(const Bases& moved);
    uint32_t target_pc() const;  // pc after the current instruction's jump
    void move_pc(const Next& next);

    void find_loop_ends();
    Next next_of(uint32_t pc) const;
    Next next_in_loops(uint32_t pc) const;

    bool sequence_goes_on() const {
        return sequence_.kind != Sequence::None && sequence_.begun < sequence_length;
    }
    bool has_interrupts() const { return (regs.intflg & regs.inten & ~1u) != 0; }
    bool interrupt_is_due() const { return (regs.pc & c82_pp::interrupts_enabled) && has_interrupts(); }
    bool begin_sequence_step();
    static void run_sequence_step(Pp& pp, const C82PpInstruction& i, const C82PpInstruction::Addresses&);
    void catch_up();
    void halt();
    void end_reset(uint64_t time);
    void fault(uint32_t address, bool data);
    uint32_t begin_access(const C82PpTransfer& transfer, uint32_t address);

    // --- pp.cpp: for C82IdleSkip
    friend IdleSkip;
    Kept keep() const;
    void take(const Kept& kept);
    bool may_wait() const {
        return stops_ == 0 && sequence_.kind == Sequence::None && time_ >= request_seen_;
    }
    uint64_t next_change() const { return never; }
    void read_code() { idle_skip_.round().read_code(regs.pc & ~7u, 8); }

    // --- control_registers.cpp
    uint32_t* plain_control(unsigned code);
    uint32_t read_control(unsigned code);
    void write_control(unsigned code, uint32_t value);
    void request_packet(uint32_t value);

    void set(unsigned place, uint32_t value) {
        regs.r[place] = place == c82_pp::sp ? value & ~3u : value;
        cycle_.written |= uint64_t{1} << place;
    }

    Tc::Requester requester() const { return number_ == 0 ? Tc::for_pp0 : Tc::for_pp1; }

    C82& chip_;
    unsigned number_;
    IdleSkip idle_skip_{*this, chip_};
    uint64_t time_ = 0;
    uint8_t stops_ = 0;
    bool data_fault_ = false;
    uint64_t reset_due_ = 0;
    uint64_t request_seen_ = 0;  // when a requested packet appears in COMM

    std::array<Stage, 3> stages_;
    Stage *fetching_ = &stages_[0], *addressing_ = &stages_[1], *executing_ = &stages_[2];
    Sequence sequence_;
    // Has a bit for each address where a loop ends. Addresses that are 0x200 apart share a bit. For example,
    // bit 3 stands for 0x18, 0x218, 0x418 and so on.
    uint64_t loop_ends_ = 0;

    // Room for three decoded instructions whose addresses have the same index in `decoded_`. The pipeline
    // uses at most two of them, so at least one can be replaced.
    using Places = std::array<C82PpInstruction, 3>;
    static constexpr uint32_t decoded_addresses = 4096;
    Places& places_of(uint32_t address) { return decoded_[address / 8 % decoded_addresses]; }
    ZeroedVector<Places> decoded_ = ZeroedVector<Places>(decoded_addresses);

    // What the running instruction has done so far.
    struct {
        // The registers that were written: a bit for each general register, and a bit for each loop counter.
        // The counters' bits begin at first_counter.
        uint64_t written;
        uint32_t waits;
        bool jumps;
        uint32_t target, target_flags;
    } cycle_{};
    static constexpr unsigned first_counter = 60;  // the bit of `written` for the first counter

    std::unique_ptr<C82PpTranslator> translator_;
};

}  // namespace ivra
