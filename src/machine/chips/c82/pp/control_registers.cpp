// The control registers of a parallel processor, and its commands to the other processors.
#include <cstdio>

#include "base/log.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/pp.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

using namespace c82_pp;

namespace {

using Registers = C82PpRegisters;

constexpr C82PpControl table[] = {
    {sr_code, "sr", &Registers::sr},
    {mf_code, "mf", &Registers::mf},
    {pc_code, "pc", &Registers::pc},
    {ipa_code, "ipa"},
    {ipe_code, "ipe"},
    {iprs_code, "iprs", &Registers::iprs},
    {inten_code, "inten", &Registers::inten},
    {intflg_code, "intflg", &Registers::intflg},
    {comm_code, "comm"},
    {lctl_code, "lctl", &Registers::lctl},
    {lc_code, "lc", &Registers::lc},
    {lr_code, "lr", &Registers::lr},
    {lrse_code, "lrse", 3},
    {lrs_code, "lrs", 3},
    {ls_code, "ls", &Registers::ls},
    {le_code, "le", &Registers::le},
};

// Bits of COMM.
constexpr uint32_t comm_kept = 0xC0000000, comm_suspend = 1 << 30, comm_queued = 1 << 29,
                   comm_request = 1 << 28, comm_is_pp = 1 << 8;
// Numbers of bits in INTFLG. A command from PP0 sets bit 24, and a command from PP1 sets bit 25.
constexpr unsigned int_packet_twice = 17, int_other_pp = 24;
constexpr uint64_t request_delay = 2;  // cycles until COMM shows a new request

// Bits of a command word. The command goes to PP0 if bit 0 is set, to PP1 if bit 1 is set, and to the MP if
// to_mp is set.
constexpr uint32_t to_mp = 1 << 8, message = 1 << 13, halt_itself = 1 << 30;

}  // namespace

constinit const std::span<const C82PpControl> c82_pp_controls{table};

uint32_t* C82::Pp::plain_control(unsigned code) {
    const C82PpControl* const control = find_c82_control(c82_pp_controls, code);
    return control ? control->value_in(regs, code) : nullptr;
}

uint32_t C82::Pp::read_control(unsigned code) {
    switch (code) {
        case ipa_code: return addressing_->pc;
        case ipe_code: return executing_->pc;
        case comm_code: {
            const bool shown = time_ >= request_seen_ && chip_.tc().queued(requester());
            return regs.comm | comm_is_pp | number_ | (shown ? comm_queued : 0);
        }
    }
    const uint32_t* const value = plain_control(code);
    return value ? *value : 0;
}

void C82::Pp::write_control(unsigned code, uint32_t value) {
    const unsigned loop = code & 3;
    switch (code) {
        case sr_code: {
            const uint32_t kept = executing_->instruction->status_kept;
            regs.sr = ((regs.sr & kept) | (value & ~kept)) & 0xF00001FF;
            return;
        }
        case pc_code: return call(value);
        case ipa_code: return jump(value);
        case ipe_code: return;
        // INTEN's lowest bit decides whether a write sets flags or clears them.
        case intflg_code:
            regs.intflg = regs.inten & 1 ? regs.intflg | (value & ~1u) : regs.intflg & ~(value & ~1u);
            return;
        case comm_code: return request_packet(value);
        case lctl_code: regs.lctl = value & 0xFFF; return find_loop_ends();
    }
    if (code >= lc_code && code < ls_code && loop < 3) {
        regs.lc[loop] = value;
        cycle_.written |= uint64_t{1} << (first_counter + loop);
        if (code < lr_code) return;
        regs.lr[loop] = value;
        if (code < lrse_code) return;
        // The loop begins at the next instruction to be fetched.
        regs.ls[loop] = address_after(regs.pc);
        if (code < lrs_code) regs.le[loop] = address_after(regs.pc);
        regs.lctl = (regs.lctl & ~(15u << 4 * loop)) | (8 | (loop + 1)) << 4 * loop;
        return find_loop_ends();
    }
    if (uint32_t* const kept = plain_control(code)) *kept = value;
    if (code >= le_code) find_loop_ends();
}

void C82::Pp::jump(uint32_t target, uint32_t flags) {
    cycle_.jumps = true;
    cycle_.target = target;
    cycle_.target_flags = flags;
}

void C82::Pp::call(uint32_t target, uint32_t flags) {
    regs.iprs = address_after(regs.pc);
    jump(target, flags);
}

void C82::Pp::request_packet(uint32_t value) {
    idle_skip_.round().spoil();
    regs.comm = value & comm_kept;
    if (value & comm_suspend) {
        if (chip_.tc().queued(requester()))
            log_once_printf(stderr, "PP%u: suspending a packet transfer: not emulated yet\n", number_);
        return;
    }
    if (!(value & comm_request)) return;
    if (!chip_.tc().request(requester(), time_)) return interrupt(int_packet_twice);
    request_seen_ = time_ + request_delay;
}

void C82::Pp::command_others(uint32_t word) {
    idle_skip_.round().spoil();
    if ((word & halt_itself) && bit(word, number_)) stops_ |= halted;
    if (!(word & message)) return;
    if (word & to_mp) chip_.mp().interrupt(c82_mp::int_pp_command + number_);
    for (const unsigned n : {0, 1}) {
        if (bit(word, n)) chip_.pp(n).interrupt(int_other_pp + number_);
    }
}

}  // namespace ivra
