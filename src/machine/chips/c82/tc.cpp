#include "machine/chips/c82/tc.h"

#include <cstdio>
#include <utility>

#include "base/log.h"
#include "base/state.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/pp.h"

namespace ivra {

using namespace c82_mp;

namespace {

constexpr std::array<uint32_t, 4> registers_after_reset{0xFFFF0020, 0x00010000, 0x00010000, 0};

// Bits of the fault register. Bits 5 to 8 are the number of the XPT that failed.
constexpr unsigned fault_of_mp = 0, fault_of_xpt = 5, fault_of_pp = 16;
constexpr uint32_t xpt_mask = 0xF << fault_of_xpt;

// Bits of a PP's INTFLG.
constexpr unsigned pp_packet_fault = 18, pp_packet_done = 19;

constexpr uint32_t mp_config_xpt = 1 << 27;                   // in CONFIG: the board may ask for packets
constexpr uint32_t mp_priority = 1 << 3, mp_urgent = 1 << 4;  // bits of PKTREQ

}  // namespace

void C82::Tc::reset() {
    registers_ = registers_after_reset;
    forget_requests();
}

// Drops all packets, and the processors' requests. The board's request stays.
void C82::Tc::forget_requests() {
    queued_ = held_ = {};
    last_served_ = for_pp1;
    packet_ = interrupted_ = {};
    event_ = never;
    xpt_ = 0;
    xpt_acknowledged_ = false;
}

void C82::Tc::move(uint64_t time) {
    while (event_ <= time) move_part();
    arbitrate(time);
}

// --- Requests

bool C82::Tc::request(Requester processor, uint64_t time) {
    if (queued_[processor]) return false;
    queued_[processor] = true;
    held_[processor] = false;
    arbitrate(time + 1);
    return true;
}

void C82::Tc::drop(Requester processor) {
    queued_[processor] = held_[processor] = false;
    if (interrupted_.requester == processor) interrupted_ = {};
    if (packet_.requester != processor) return;
    packet_ = {};
    event_ = never;
}

// Starts the next packet if no packet is being transferred. An XPT can interrupt the packet of a processor.
void C82::Tc::arbitrate(uint64_t time) {
    if (xpt_line_ != 0 && xpt_ == 0 && accepts_xpt()) begin_xpt(time);
    while (packet_.requester == for_nobody) {
        const Requester next = next_requester();
        if (next == for_nobody || start(next, time)) return;
    }
}

// The requester with the highest priority. Processors with the same priority take turns.
C82::Tc::Requester C82::Tc::next_requester() const {
    Requester best = for_nobody;
    for (unsigned i = 1; i <= 3; ++i) {
        const auto processor = static_cast<Requester>((last_served_ + i) % 3);
        if (!queued_[processor] || held_[processor]) continue;
        if (best == for_nobody || priority(processor) > priority(best)) best = processor;
    }
    return best;
}

unsigned C82::Tc::priority(Requester processor) const {
    if (processor != for_mp) return chip_.pp(processor - for_pp0).packets_first();
    const uint32_t request = chip_.mp().regs.pktreq;
    return request & mp_urgent ? 2 : request & mp_priority ? 1 : 0;
}

// --- Requests of the board

bool C82::Tc::accepts_xpt() const {
    return (chip_.mp().regs.config & mp_config_xpt) && !(registers_[fault_register] & xpt_mask);
}

// An XPT that begins with a short entry interrupts the current packet. Any other XPT has to wait.
void C82::Tc::begin_xpt(uint64_t time) {
    if (packet_.requester != for_nobody) {
        if (!begins_short(xpt_line_)) return;
        interrupted_ = std::exchange(packet_, {});
        interrupted_cycles_ = event_ > time ? event_ - time : 0;
        event_ = never;
    }
    xpt_ = xpt_line_;
    xpt_acknowledged_ = false;
    start(for_board, time);
}

void C82::Tc::acknowledge_xpt(uint64_t time) {
    if (std::exchange(xpt_acknowledged_, true)) return;
    xpt_line_ = 0;
    chip_.change_board().xpt_begun(xpt_, time);
}

// --- How requests end

// Called if a packet needs something that is not emulated.
void C82::Tc::refuse(Requester requester, uint32_t entry, const char* what, uint64_t time) {
    if (requester == for_board) {
        log_once_printf(stderr, "tc: XPT%u's %s at 0x%08X: not emulated yet; the XPT ends there\n",
                        unsigned{xpt_}, what, entry);
        return end_request(for_board, false, time);
    }
    constexpr const char* names[] = {"MP", "PP0", "PP1"};
    log_once_printf(stderr, "tc: %s's %s at 0x%08X: not emulated yet; the request stays queued\n",
                    names[requester], what, entry);
    held_[requester] = true;
}

// Called if a packet would access an address without memory.
void C82::Tc::lose_access(const Packet& packet, uint64_t time) {
    if (packet.requester == for_board) return end_request(for_board, true, time);
    report_fault(packet.requester == for_mp ? fault_of_mp : fault_of_pp + packet.requester - for_pp0);
    refuse(packet.requester, packet.entry, "suspension of a faulted packet transfer", time);
}

void C82::Tc::end_request(Requester requester, bool fault, uint64_t time) {
    if (requester != for_board) {
        queued_[requester] = held_[requester] = false;
        return signal(requester, fault);
    }
    if (fault) {
        registers_[fault_register] |= uint32_t{xpt_} << fault_of_xpt;
        chip_.mp().interrupt(int_fault);
    }
    acknowledge_xpt(time);
    xpt_ = 0;
    packet_ = std::exchange(interrupted_, {});
    event_ = packet_.requester != for_nobody ? time + interrupted_cycles_ : never;
}

void C82::Tc::signal(Requester processor, bool fault) {
    if (processor == for_mp)
        chip_.mp().interrupt(fault ? int_packet_fault : int_packet_done);
    else
        chip_.pp(processor - for_pp0).interrupt(fault ? pp_packet_fault : pp_packet_done);
}

// --- Registers

std::optional<uint32_t> C82::Tc::read_register(uint32_t address) const {
    if (!has_register(address)) return std::nullopt;
    const uint32_t number = (address & 0xFFF) / 4;
    return number < registers_.size() ? registers_[number] : 0;
}

void C82::Tc::write_register(uint32_t address, uint32_t value) {
    const uint32_t number = (address & 0xFFF) / 4;
    if (number == 0) registers_[0] = value;
    if (number == 1 || number == 2) registers_[number] = value & 0xFFFFFF;
    if (number != fault_register) return;
    if (value & registers_[number] & ~xpt_mask)
        log_once_printf(stderr, "tc: resuming a faulted request: not emulated yet\n");
    registers_[number] &= ~value;
}

void C82::Tc::report_fault(unsigned number) {
    registers_[fault_register] |= 1u << number;
    chip_.mp().interrupt(int_fault);
}

}  // namespace ivra
