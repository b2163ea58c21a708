// Texas Instruments TMS320C82: a master processor (MP), two parallel processors (PP0 and PP1) and a transfer
// controller (TC) around 32 KB of RAM.
//
//     board   interrupts the MP with every frame and asks the TC for packets
//     MP      halts, resets and interrupts the PPs, and asks the TC for packets
//     PPs     interrupt the MP and each other, and ask the TC for packets
//     TC      moves packets between all memories, and interrupts who asked for them
//
// All reach the RAM, but for some blocks that are the MP's, and the memories of the board. Those that it maps
// into the chip answer at once, for all else its C82Bus is asked.
//
// Time is counted in cycles. It passes in slices of at most 16, in which the MP, PP0, PP1 and the TC take
// their turns. Each processor keeps its own time; what it asks of the board carries the time at which its
// instruction began. A slice also ends where a packet has arrived, where the timer may interrupt, and where
// the board changes by itself: within a slice it doesn't matter who asks first. Where all processors wait, a
// slice stands for many.
//
// Left out: caches, the emulator's registers, suspended packets, VRAM, guided and transparent transfers.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "base/bytes.h"
#include "machine/chips/c82/bus.h"

namespace ivra {

class C82 {
public:
    class Mp;  // mp/mp.h
    class Pp;  // pp/pp.h
    class Tc;  // tc.h

    static constexpr uint32_t clock_hz = 60'000'000;
    static constexpr uint64_t never = ~uint64_t{0};

    // How run_until() works. Only the time that it takes shows the difference.
    struct Shortcuts {
        bool waiting = true;        // leaves out the rounds of loops in which a processor only waits
        bool mp_translated = true;  // into code of this computer, where that gives memory for it
        bool pps_translated = true;
    };

    explicit C82(C82Bus& bus);
    C82(const C82&) = delete;
    ~C82();

    // --- What the board drives
    void map_ram(uint32_t address, std::span<uint8_t> bytes);        // whole megabytes, read and written
    void map_rom(uint32_t address, std::span<const uint8_t> bytes);  // without the bus
    void reset();                                                    // time goes on
    void run_until(uint64_t time);
    uint64_t time() const { return time_; }
    void set_shortcuts(Shortcuts shortcuts);
    void begin_frame();  // interrupts the MP
    // An external packet transfer, 1 to 15, or 0 to take the request back. It ends with C82Bus::xpt_begun.
    void request_xpt(unsigned number);
    bool xpt_requested() const;
    std::span<const uint8_t> ram() const { return ram_; }

    template <class Visitor>
    void visit_state(Visitor& v);

    // --- The parts, for each other and for tests
    Mp& mp() { return *mp_; }
    Tc& tc() { return *tc_; }
    Pp& pp(unsigned number) { return *pp_[number]; }
    uint64_t slice_end() const { return slice_end_; }

    // Whoever does something to the board reaches it this way. What it was asked holds until then, or until
    // it changes by itself.
    C82Bus& change_board();
    uint64_t board_changes() const { return board_changes_; }
    uint64_t read_again(uint32_t address, unsigned bytes, uint64_t times) {
        return bus_.read_again(address, bytes, time_, times);
    }

    // --- RAM, which lies below the board's addresses in blocks of 4 KB
    static constexpr uint32_t board_address = 0x02000000;
    enum Reach : uint32_t {  // how much of it a use finds
        code_reach = 0x6000,
        shared_reach = 0x7000,  // data of the PPs and packets
        mp_reach = 0x8000,      // data of the MP
    };
    // The byte at an address and the rest of its block, or null where this use finds none.
    uint8_t* ram_at(uint32_t address, Reach reach) {
        const uint32_t block = blocks_[address >> 12 & 0x1FFF];
        return block < reach ? &ram_[block + (address & 0xFFF)] : nullptr;
    }

    // --- The board's memory, from board_address up. Values are big-endian, addresses aligned.
    template <class T>
    T read(uint32_t address, uint64_t time) {
        if (const uint8_t* const page = pages_[address >> 20].bytes)
            return load_be<T>(page + (address & 0xFFFFF));
        return static_cast<T>(bus_.read(address, sizeof(T), time));
    }
    template <class T>
    void write(uint32_t address, T value, uint64_t time) {
        const Page& page = pages_[address >> 20];
        if (page.writable) return store_be<T>(page.writable + (address & 0xFFFFF), value);
        if (!page.bytes) change_board().write(address, sizeof(T), value, time);
    }

    // --- All memory that needs no bus: where the byte at an address lies, or null, and how many lie there in
    // a row
    const uint8_t* readable_at(uint32_t address, Reach reach) {
        if (address < board_address) return ram_at(address, reach);
        const uint8_t* const page = pages_[address >> 20].bytes;
        return page ? page + (address & 0xFFFFF) : nullptr;
    }
    uint8_t* writable_at(uint32_t address, Reach reach) {
        if (address < board_address) return ram_at(address, reach);
        uint8_t* const page = pages_[address >> 20].writable;
        return page ? page + (address & 0xFFFFF) : nullptr;
    }
    static uint32_t bytes_to_boundary(uint32_t address) {
        const uint32_t size = address < board_address ? 0x1000 : 0x100000;
        return size - (address & (size - 1));
    }

    // --- Where they lie, for translated code
    struct Page {  // a megabyte of the board's memory, or null when the bus answers
        const uint8_t* bytes = nullptr;
        uint8_t* writable = nullptr;
    };
    const auto& pages() const { return pages_; }
    const auto& blocks() const { return blocks_; }

private:
    uint64_t end_of_slice(uint64_t latest);

    C82Bus& bus_;
    std::array<uint8_t, 0x8000> ram_{};
    std::array<uint16_t, 0x2000> blocks_;  // where a block of addresses begins in the RAM
    std::array<Page, 0x1000> pages_;
    uint64_t time_ = 0;       // at the end of the last slice
    uint64_t slice_end_ = 0;  // of this one
    uint64_t next_board_change_ = 0, board_changes_ = 1;

    std::unique_ptr<Mp> mp_;
    std::unique_ptr<Tc> tc_;
    std::array<std::unique_ptr<Pp>, 2> pp_;
};

}  // namespace ivra
