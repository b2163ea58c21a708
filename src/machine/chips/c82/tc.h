// The transfer controller of a TMS320C82. It moves packets of data for the processors and for the board. The
// board's packets are called external packet transfers (XPTs).
//
// Each requester has a list in RAM, and each entry of the list describes a packet. The board's packets go
// first, and the processors take turns. On the real chip, a packet takes some time to arrive. Here, all its
// bytes are copied at the end of that time. Only huge packets are copied in parts.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "machine/chips/c82/c82.h"

namespace ivra {

class C82::Tc {
public:
    enum Requester : uint8_t { for_mp, for_pp0, for_pp1, for_board, for_nobody };

    explicit Tc(C82& chip) : chip_(chip) {}

    void reset();
    void forget_requests();                         // also called when the MP resets the TC
    uint64_t next_event() const { return event_; }  // when the next packet arrives
    void run_until(uint64_t time) {
        if (event_ <= time || has_requests()) move(time);
    }

    template <class Visitor>
    void visit_state(Visitor& v);

    // --- Requests for packets
    bool request(Requester processor, uint64_t time);  // false if the processor has already queued a request
    bool queued(Requester processor) const { return queued_[processor]; }
    void drop(Requester processor);  // called when the processor is halted
    void request_xpt(unsigned number) { xpt_line_ = number & 15; }
    bool xpt_requested() const { return xpt_line_ != 0; }

    // --- Registers, which only the MP can access
    static constexpr bool has_register(uint32_t address) { return (address & ~0x1FFu) == 0x01820000; }
    std::optional<uint32_t> read_register(uint32_t address) const;
    void write_register(uint32_t address, uint32_t value);
    bool has_fault() const { return registers_[fault_register] != 0; }
    // Sets a bit of the fault register, and interrupts the MP. Bits 24 and 25 mean that PP0 or PP1 accessed
    // an address without memory.
    void report_fault(unsigned bit);

private:
    // An entry of a packet list, and how much of its data has been copied.
    struct Packet {
        Requester requester = for_nobody;
        uint32_t entry = 0;               // address of the entry in RAM
        std::array<uint32_t, 16> word{};  // the entry's words; a short entry has four
        uint64_t moved = 0;               // how many bytes have been copied
        uint64_t cycles_left = 0;         // how long the parts after the current one will take
        uint32_t doubleword = 0;          // for a device: address of the doubleword being collected
        uint8_t doubleword_bytes = 0;     // a bit for each collected byte

        template <class Visitor>
        void visit_state(Visitor& v) {
            v.range(requester, for_mp, for_nobody);
            v(entry, word, moved, cycles_left, doubleword, doubleword_bytes);
        }
    };

    static constexpr unsigned fault_register = 3;

    bool has_requests() const {  // true if a packet may begin
        return xpt_line_ != 0 ||
               (packet_.requester == for_nobody && (queued_[for_mp] || queued_[for_pp0] || queued_[for_pp1]));
    }

    // --- tc.cpp
    void move(uint64_t time);
    void arbitrate(uint64_t time);
    Requester next_requester() const;
    unsigned priority(Requester processor) const;
    bool accepts_xpt() const;
    void begin_xpt(uint64_t time);
    void acknowledge_xpt(uint64_t time);
    void end_request(Requester requester, bool fault, uint64_t time);
    void signal(Requester processor, bool fault);
    void refuse(Requester requester, uint32_t entry, const char* what, uint64_t time);
    void lose_access(const Packet& packet, uint64_t time);

    // --- packets.cpp
    uint8_t* list_of(Requester requester, unsigned xpt);
    bool read_entry(Packet& packet);
    bool start(Requester requester, uint64_t time);
    bool begins_short(unsigned xpt);
    bool check(const Packet& packet, uint64_t time);
    void plan_part(uint64_t time);
    void move_part();
    bool move_memory(Packet& packet, uint64_t end, uint64_t time);
    void move_device(Packet& packet, uint64_t end, uint64_t time);
    bool copy(uint32_t from, uint32_t to, uint32_t count, bool down, uint64_t time);
    bool copy_byte(uint32_t from, uint32_t to, uint64_t time);
    void hand_over(Packet& packet, uint64_t time);
    void finish(Packet packet, uint64_t time);

    C82& chip_;
    std::array<uint32_t, 4> registers_{};
    std::array<bool, 3> queued_{};
    std::array<bool, 3> held_{};  // requests that can't be carried out; they stay queued
    uint8_t last_served_ = for_pp1;

    Packet packet_;           // the packet that is being transferred
    uint64_t event_ = never;  // when packet_, or its next part, arrives
    Packet interrupted_;      // the packet that an XPT has interrupted
    uint64_t interrupted_cycles_ = 0;

    uint8_t xpt_line_ = 0;  // number of the XPT that the board has requested, or 0
    uint8_t xpt_ = 0;       // number of the XPT that is being carried out, or 0
    bool xpt_acknowledged_ = false;
};

// Times are saved relative to the chip's time.
template <class Visitor>
void C82::Tc::visit_state(Visitor& v) {
    uint64_t cycles = event_ - chip_.time();
    v(registers_, queued_, held_, packet_, cycles, interrupted_, interrupted_cycles_, xpt_acknowledged_);
    v.range(last_served_, for_mp, for_pp1);
    v.index(xpt_line_, 16);
    v.index(xpt_, 16);
    if (!v.keeps()) return;
    const bool arrives = packet_.requester != for_nobody && cycles < never - chip_.time();
    event_ = arrives ? chip_.time() + cycles : never;
}

}  // namespace ivra
