// Texas Instruments TMS320C82: a master processor (MP), two parallel processors (PP0 and PP1) and a transfer
// controller (TC) around 32 KB of RAM.
//
//     board   interrupts the MP once per frame, and asks the TC for packets
//     MP      halts, resets and interrupts the PPs, and asks the TC for packets
//     PPs     interrupt the MP and each other, and ask the TC for packets
//     TC      copies packets of data, and interrupts the processor that asked for them
//
// The processors and the TC share the board's memory and the chip's RAM. Only the MP can use the last 4 KB of
// the RAM. Memory that the board maps into the chip is accessed directly. All other accesses to the board go
// through its C82Bus.
//
// Time is counted in cycles. The MP, PP0, PP1 and the TC take turns in slices of at most 16 cycles. Each
// processor keeps its own time, and its accesses to the board happen at the time when the instruction began.
//
// A slice ends early if a packet, a timer interrupt or a change of the board is due. So these events always
// come between two slices. While all processors wait, slices are longer.
//
// Not emulated: caches, the debugging registers, suspended packets, VRAM, guided and transparent transfers.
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

    // Ways to speed up run_until(). They never change its results.
    struct Shortcuts {
        bool waiting = true;        // skips the rounds of idle loops
        bool mp_translated = true;  // the MP runs translated code, if the host allows that
        bool pps_translated = true;
    };

    explicit C82(C82Bus& bus);
    C82(const C82&) = delete;
    ~C82();

    // --- What the board drives
    void map_ram(uint32_t address, std::span<uint8_t> bytes);  // whole megabytes, accessed without the bus
    void map_rom(uint32_t address, std::span<const uint8_t> bytes);  // like map_ram(), but writes are ignored
    void reset();                                                    // doesn't reset the time
    void run_until(uint64_t time);
    uint64_t time() const { return time_; }
    void set_shortcuts(Shortcuts shortcuts);
    void begin_frame();  // interrupts the MP
    // Requests an external packet transfer. `number` is 1 to 15. The request stays until the chip calls
    // C82Bus::xpt_begun(). The board can withdraw its request with the number 0.
    void request_xpt(unsigned number);
    bool xpt_requested() const;
    std::span<const uint8_t> ram() const { return ram_; }

    template <class Visitor>
    void visit_state(Visitor& v);

    // --- For the chip's own parts, and for tests
    Mp& mp() { return *mp_; }
    Tc& tc() { return *tc_; }
    Pp& pp(unsigned number) { return *pp_[number]; }
    uint64_t slice_end() const { return slice_end_; }

    // Call this before each access that may change the board, and use the returned bus. Processors that wait
    // in idle loops will then check whether the board still returns the same values.
    C82Bus& change_board();
    uint64_t board_changes() const { return board_changes_; }
    uint64_t read_again(uint32_t address, unsigned bytes, uint64_t times) {
        return bus_.read_again(address, bytes, time_, times);
    }

    // --- The chip's RAM. Its eight blocks of 4 KB have addresses below `board_address`.
    static constexpr uint32_t board_address = 0x02000000;
    enum Reach : uint32_t {  // how many bytes of the RAM an access can reach, depending on its purpose
        code_reach = 0x6000,
        shared_reach = 0x7000,  // for the PPs' data, and for packets
        mp_reach = 0x8000,      // for the MP's data
    };
    // Pointer to the byte at `address` in the RAM. It is valid up to the end of the 4 KB block. Null if the
    // address has no RAM, or if `reach` excludes it.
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

    // --- Memory that can be accessed without the bus. The pointers are null for all other addresses.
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
    // How many bytes can be accessed through the pointer to `address`.
    static uint32_t bytes_to_boundary(uint32_t address) {
        const uint32_t size = address < board_address ? 0x1000 : 0x100000;
        return size - (address & (size - 1));
    }

    // --- Tables of the RAM and the board's memory, for translated code
    // A megabyte of the board's address space. If the megabyte has to be accessed through the bus, both
    // pointers are null.
    struct Page {
        const uint8_t* bytes = nullptr;
        uint8_t* writable = nullptr;
    };
    const auto& pages() const { return pages_; }
    const auto& blocks() const { return blocks_; }

private:
    uint64_t end_of_slice(uint64_t latest);

    C82Bus& bus_;
    std::array<uint8_t, 0x8000> ram_{};
    std::array<uint16_t, 0x2000> blocks_;  // offset in the RAM for each 4 KB of addresses
    std::array<Page, 0x1000> pages_;
    uint64_t time_ = 0;       // end of the last slice
    uint64_t slice_end_ = 0;  // end of the current slice
    uint64_t next_board_change_ = 0, board_changes_ = 1;

    std::unique_ptr<Mp> mp_;
    std::unique_ptr<Tc> tc_;
    std::array<std::unique_ptr<Pp>, 2> pp_;
};

}  // namespace ivra
