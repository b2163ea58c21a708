// The master processor's control registers and its commands to the rest of the chip.
#include <cstdio>

#include "base/log.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/pp.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

using namespace c82_mp;

namespace {

using Registers = C82MpRegisters;

enum Number : uint16_t {
    config = 0x0002,
    intpen = 0x0004,
    pperror = 0x000A,
    pktreq = 0x000D,
    tcount = 0x000E,
};

constexpr C82MpControl table[] = {
    {0x4000, "in0p", &Registers::in0p},
    {0x4001, "in1p", &Registers::in1p},
    {0x4002, "outp", &Registers::outp},
    {0x0000, "epc", &Registers::epc},
    {0x0001, "eip", &Registers::eip},
    {config, "config", &Registers::config, 0x78000000},
    {intpen, "intpen", &Registers::intpen},
    {0x0006, "ie", &Registers::ie},
    {0x0008, "fpst", &Registers::fpst, 0x07FE0000},
    {pperror, "pperror"},
    {pktreq, "pktreq", &Registers::pktreq},
    {tcount, "tcount"},
    {0x000F, "tscale", &Registers::tscale},
    {0x0010, "fltop", &Registers::fltop},
    {0x0011, "fltadr", &Registers::fltadr},
    {0x0012, "flttag", &Registers::flttag},
    {0x0013, "fltdtl", &Registers::fltdtl},
    {0x0014, "fltdth", &Registers::fltdth},
    {0x0020, "sysstk", &Registers::sysstk},
    {0x0021, "systmp", &Registers::systmp},
    {0x0030, "mpc", &Registers::mpc},
    {0x0031, "mip", &Registers::mip},
    {0x0033, "ecomcntl", &Registers::ecomcntl},
    {0x0034, "anastat", &Registers::anastat},
    {0x0039, "brk1", &Registers::brk1},
    {0x003A, "brk2", &Registers::brk2},
    {0x0200, "itag", &Registers::itag},
    {0x0300, "ilru", &Registers::ilru},
    {0x0400, "dtag", &Registers::dtag},
    {0x0500, "dlru", &Registers::dlru},
};

// Bits of PKTREQ.
constexpr uint32_t packet_start = 1, packet_queued = 2, packet_suspend = 4, packet_kept = 0x1C;

// Bits of a command word. The bits in the first row choose who receives the commands in the second row.
constexpr uint32_t to_itself = 1 << 8, to_tc = 1 << 9;
constexpr uint32_t message = 1 << 13, clear_data_tags = 1 << 27, clear_code_tags = 1 << 28,
                   reset_unit = 1u << 31;

}  // namespace

constinit const std::span<const C82MpControl> c82_mp_controls{table};

uint32_t C82::Mp::read_control(uint32_t number) {
    update_timer(began_);
    if (number == pperror || number == tcount) idle_skip_.round().spoil();  // these change with time
    if (idle_skip_.records()) idle_skip_.round().read_timer();
    switch (number) {
        case pperror: return chip_.pp(0).errors(time_) | chip_.pp(1).errors(time_) << 1;
        case pktreq: return regs.pktreq | (chip_.tc().queued(Tc::for_mp) ? packet_queued : 0);
        case tcount: return timer_count();
    }
    const uint32_t* const value = plain_control(number);
    return value ? *value : 0;
}

void C82::Mp::write_control(uint32_t number, uint32_t value) {
    update_timer(began_);
    idle_skip_.round().spoil();
    switch (number) {
        case intpen:
            regs.intpen &= ~value;
            if (chip_.tc().has_fault()) interrupt(int_fault);
            return;
        case pperror: return;
        case pktreq: return request_packet(value);
        case tcount: regs.timer_due = time_ + value; return;
    }
    if (uint32_t* const kept = plain_control(number)) {
        const uint32_t writable = find_c82_control(c82_mp_controls, number)->writable;
        *kept = (*kept & ~writable) | (value & writable);
    }
}

// Pointer to the stored value of a control register. Null if no value is stored. Logs unknown registers.
uint32_t* C82::Mp::plain_control(uint32_t number) {
    if (const C82MpControl* const control = find_c82_control(c82_mp_controls, number))
        return control->value_in(regs, number);
    log_once_printf(stderr, "mp: control register 0x%04X is not defined\n", number);
    return nullptr;
}

// Returns from an exception. The lowest two bits of the return address contain the mode from before the
// exception: bit 0 is set if interrupts were on, and bit 1 if the processor was in user mode.
void C82::Mp::return_to(uint32_t address_and_mode) {
    idle_skip_.round().spoil();
    regs.ie = (regs.ie & ~interrupts_on) | (address_and_mode & interrupts_on);
    regs.user = address_and_mode & 2;
    jump_after_slot(address_and_mode & ~3u);
    begin_slot();
}

void C82::Mp::request_packet(uint32_t value) {
    const bool was_suspended = regs.pktreq & packet_suspend;
    const bool suspended = value & packet_suspend;
    regs.pktreq = value & packet_kept;
    if (suspended && chip_.tc().queued(Tc::for_mp))
        log_once_printf(stderr, "mp: packet transfer suspension: not emulated yet\n");
    if (!(value & packet_start)) return;
    if (chip_.tc().queued(Tc::for_mp)) return interrupt(int_packet_twice);
    if (!was_suspended || !suspended) chip_.tc().request(Tc::for_mp, time_);
}

void C82::Mp::command(uint32_t word) {
    idle_skip_.round().spoil();
    if (word & to_itself) {
        if (word & message) message_delay_ = 2;
        if (word & clear_code_tags) regs.ilru = 0, regs.itag = {};
        if (word & clear_data_tags) regs.dlru = 0, regs.dtag = {};
        if (word & reset_unit)
            log_once_printf(stderr, "mp: cmnd 0x%08X: the MP's own reset is not emulated yet\n", word);
    }
    for (const unsigned n : {0, 1}) {
        if (bit(word, n)) chip_.pp(n).command(word, time_);
    }
    if ((word & reset_unit) && (word & to_tc)) {
        log_once_printf(stderr, "c82: TC reset: its requests are dropped\n");
        chip_.tc().forget_requests();
        for (const unsigned n : {0, 1}) chip_.pp(n).command(reset_unit, time_);
    }
}

// --- The timer

// Sets the timer's bit in INTPEN if the timer has run out. Call this before using that bit.
void C82::Mp::update_timer(uint64_t now) {
    if (now < regs.timer_due) return;
    const uint64_t period = uint64_t{regs.tscale} + 1;
    regs.timer_due += period * ((now - regs.timer_due) / period + 1);
    regs.intpen |= 1u << int_timer;
}

uint32_t C82::Mp::timer_count() const {
    if (regs.timer_due >= time_) return static_cast<uint32_t>(regs.timer_due - time_);
    const uint64_t period = uint64_t{regs.tscale} + 1;
    return static_cast<uint32_t>(regs.tscale - (time_ - regs.timer_due - 1) % period);
}

}  // namespace ivra
