/*
 * Keeps the table of interrupt sources, interrupts_, and decides which request comes first.
 * Requests, priorities and ICR change through the functions below, which then call
 * update_interrupts() to store the winner's index in chosen_, or -1 for none. next_interrupt() and
 * interrupt_due() read that choice, and of the two only interrupt_due() compares it with SR.IMASK.
 * take_interrupt() puts the source's code in INTEVT, chooses again and returns the vector.
 */
#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

constexpr uint32_t interrupt_vector = 0x600;

// An interrupt of an on-chip module. `code` is its value for INTEVT. Its priority is in four bits of IPRA,
// IPRB or IPRC, starting at `lowest_bit`.
struct ModuleInterrupt {
    uint32_t code;
    unsigned ipr;
    unsigned lowest_bit;
};
constexpr unsigned a = 0, b = 1, c = 2;
// The order of the rows matters: row i is source Module + i, and among modules of equal priority
// update_interrupts() picks the first.
constexpr ModuleInterrupt module_interrupts[] = {
    {0x600, c, 0},                                                               // H-UDI
    {0x620, c, 12},                                                              // port A
    {0x640, c, 8},  {0x660, c, 8}, {0x680, c, 8}, {0x6A0, c, 8}, {0x6C0, c, 8},  // DMA
    {0x400, a, 12}, {0x420, a, 8}, {0x440, a, 4}, {0x460, a, 4},                 // timers
    {0x480, a, 0},  {0x4A0, a, 0}, {0x4C0, a, 0},                                // RTC
    {0x4E0, b, 4},  {0x500, b, 4}, {0x520, b, 4}, {0x540, b, 4},                 // SCI
    {0x700, c, 4},  {0x720, c, 4}, {0x740, c, 4}, {0x760, c, 4},                 // SCIF
    {0x560, b, 12},                                                              // watchdog
    {0x580, b, 8},  {0x5A0, b, 8},                                               // refresh
};

}  // namespace

// Interrupts of on-chip modules are masked until the program sets their priority.
void Sh4OnChip::reset_interrupts() {
    static_assert(Module + std::size(module_interrupts) == Sources);
    // Level 15 gets code 0x200 and level 1 gets 0x3C0, in steps of 0x20.
    const auto external = [](uint32_t level) {
        return Interrupt{0, level, interrupt_vector, 0x200 + 0x20 * (15 - level)};
    };
    // Priority 16 is above the highest SR.IMASK, 15, so interrupt_due() can't mask the NMI.
    interrupts_[Nmi] = {0, 16, interrupt_vector, 0x1C0};
    for (unsigned i = 0; i < 15; ++i) interrupts_[IrlLevel + i] = external(15 - i);
    // Pins 0 to 3 get levels 13, 10, 7 and 4, with codes 0x240, 0x2A0, 0x300 and 0x360.
    for (unsigned pin = 0; pin < 4; ++pin) interrupts_[IrlPin + pin] = external(13 - 3 * pin);
    for (size_t i = 0; i < std::size(module_interrupts); ++i) {
        interrupts_[Module + i] = {0, 0, interrupt_vector, module_interrupts[i].code};
    }
    chosen_ = -1;
}

void Sh4OnChip::write_icr(unsigned, uint32_t value) {
    constexpr uint32_t kept = 1 << 14 | icr_nmib | icr_nmie | icr_irlm;
    set(icr, static_cast<uint16_t>((value & kept) | (get(icr) & icr_nmil)));
    update_interrupts();
}

void Sh4OnChip::write_ipr(unsigned number, uint32_t value) {
    set(ipr[number], static_cast<uint16_t>(value));
    for (size_t i = 0; i < std::size(module_interrupts); ++i) {
        const auto& [code, reg, lowest_bit] = module_interrupts[i];
        Interrupt& interrupt = interrupts_[Module + i];
        const uint32_t priority = get(ipr[reg]) >> lowest_bit & 15;
        // Rows that belong to the other registers get their old priority again, so they don't end
        // up here.
        if (interrupt.requested && priority < interrupt.priority)
            core_.fatal("priority of a raised interrupt lowered", static_cast<uint32_t>(Module + i));
        interrupt.priority = priority;
    }
    update_interrupts();
}

void Sh4OnChip::set_nmi_line(bool level) {
    const uint32_t control = get(icr);
    if (level == ((control & icr_nmil) != 0)) return;
    set(icr, static_cast<uint16_t>(control ^ icr_nmil));
    // ICR.NMIE chooses the edge: the rising one if it is set, the falling one if it is clear.
    if (level != ((control & icr_nmie) != 0)) return;
    interrupts_[Nmi].requested = 1;
    set(dmaor, get(dmaor) | dmaor_nmif);
    update_interrupts();
}

void Sh4OnChip::set_irl_pin(unsigned pin, bool low) {
    // The request follows the pin and lasts as long as the pin is low. Taking the interrupt
    // doesn't end it.
    uint32_t& requested = interrupts_[IrlPin + pin].requested;
    if (requested == low) return;
    requested = low;
    update_interrupts();
}

// Chooses the most urgent request. SR.BL blocks all requests, except while the processor sleeps. If ICR.NMIB
// is set, SR.BL never blocks the NMI.
void Sh4OnChip::update_interrupts() {
    const bool blocked = core_.regs.sr & sr_bl && core_.run_state() != Sh4Core::RunState::Sleeping;
    const uint32_t control = get(icr);
    core_.interrupts_changed();
    chosen_ = -1;
    if (interrupts_[Nmi].requested && (!blocked || control & icr_nmib)) {
        chosen_ = Nmi;
        return;
    }
    for (uint32_t pin = IrlPin; pin < IrlPin + 4; ++pin) {
        if (interrupts_[pin].requested && !(control & icr_irlm))
            core_.fatal("IRL pin held while ICR.IRLM is clear, not implemented", pin);
    }
    if (blocked) return;
    uint32_t highest = 0;
    for (int32_t source = IrlPin; source < Sources; ++source) {
        const Interrupt& interrupt = interrupts_[source];
        // `highest` starts at 0, so a source of priority 0 is never chosen. Among equal
        // priorities, the lowest source number wins.
        if (!interrupt.requested || interrupt.priority <= highest) continue;
        highest = interrupt.priority;
        chosen_ = source;
    }
}

std::optional<unsigned> Sh4OnChip::next_interrupt() const {
    if (chosen_ < 0) return {};
    return static_cast<unsigned>(chosen_);
}

bool Sh4OnChip::interrupt_due() const {
    // With IMASK at 10, priority 10 has to wait and 11 gets through.
    return chosen_ >= 0 && interrupts_[chosen_].priority > (core_.regs.sr & sr_imask) >> 4;
}

// Call this only while next_interrupt() has a value, because chosen_ serves as the index.
uint32_t Sh4OnChip::take_interrupt() {
    Interrupt& interrupt = interrupts_[chosen_];
    set(intevt, interrupt.code);
    // An edge requested the NMI, so taking it uses the request up. Other requests stay until they
    // are withdrawn.
    if (chosen_ == Nmi) interrupt.requested = 0;
    update_interrupts();
    return interrupt.vector;
}

}  // namespace ivra
