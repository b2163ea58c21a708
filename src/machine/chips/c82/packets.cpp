// How the transfer controller reads a packet's entry and copies the packet's bytes.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "base/log.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

namespace {

// Bits of an entry's options. In a short entry, the lowest 16 bits are the packet's length in bytes.
constexpr unsigned exchanges = 19, is_short = 20, goes_down = 23, tells_processor = 28, is_last = 31;
constexpr uint32_t is_resumed = 3u << 29;
constexpr uint32_t options_access(uint32_t options) {
    return bits(options, 16, 3);
}
constexpr uint32_t device_access = 1;

bool is_reserved(uint32_t options) {
    if (bit(options, is_short)) return bit(options, 18);
    const uint32_t destination_mode = bits(options, 4, 3);
    return bits(options, 12, 3) == 2 || (destination_mode >= 1 && destination_mode <= 3) ||
           options_access(options) == 3;
}

// If the entry's options ask for a feature that is not emulated, returns the feature's name. Otherwise,
// returns null.
const char* left_out(uint32_t options) {
    if (bit(options, is_short)) return bit(options, 17) ? "VRAM read transfer" : nullptr;
    if (bits(options, 4, 3) != 0 || bits(options, 12, 3) != 0) return "guided or fill packet transfer";
    return options_access(options) > device_access ? "special access mode (block write, transparency)"
                                                   : nullptr;
}

using Words = std::array<uint32_t, 16>;

// The source or the destination of a packet. It consists of blocks, and each block consists of lines. A pitch
// is the distance from the start of one line or block to the start of the next.
struct Side {
    uint32_t start;
    uint32_t line_bytes, lines;
    uint64_t blocks;
    uint32_t line_pitch, block_pitch;

    uint64_t bytes() const { return line_bytes * uint64_t{lines} * blocks; }
};

// Words 2, 4, 6 and so on describe side 0. Words 3, 5, 7 and so on describe side 1.
Side side_of(const Words& word, unsigned side) {
    const uint32_t options = word[1];
    if (bit(options, is_short)) return {word[2 + side], options & 0xFFFF, 1, 1, 0, 0};
    const auto pitch = [&](unsigned subtracts, uint32_t distance) {
        return bit(options, subtracts) ? -distance : distance;
    };
    const uint32_t counts = word[4 + side];
    return {word[2 + side],
            counts & 0xFFFF,
            (counts >> 16) + 1,
            uint64_t{word[6 + side]} + 1,
            pitch(21 + 3 * side, word[8 + side]),
            pitch(22 + 3 * side, word[10 + side])};
}
Side source_of(const Words& word) {
    return side_of(word, bit(word[1], exchanges) ? 1 : 0);
}
Side destination_of(const Words& word) {
    return side_of(word, bit(word[1], exchanges) ? 0 : 1);
}
// True if one side is a device, which has no address.
bool is_device(const Words& word) {
    return options_access(word[1]) == device_access;
}
Side memory_of(const Words& word) {
    return destination_of(word).start == 0 ? source_of(word) : destination_of(word);
}

// Goes through the bytes of a packet's source or destination, starting at byte number `from`.
class Walk {
public:
    Walk(const Side& side, uint64_t from, bool down)
        : side_(side),
          down_(down),
          in_line_(static_cast<uint32_t>(from % side.line_bytes)),
          line_(static_cast<uint32_t>(from / side.line_bytes % side.lines)),
          block_start_(side.start +
                       static_cast<uint32_t>(from / side.line_bytes / side.lines) * side.block_pitch) {}

    uint32_t address() const {
        const uint32_t line = block_start_ + line_ * side_.line_pitch;
        return down_ ? line - in_line_ : line + in_line_;
    }
    uint32_t left_in_line() const { return side_.line_bytes - in_line_; }
    void advance(uint32_t count) {  // at most to the end of the line
        in_line_ += count;
        if (in_line_ < side_.line_bytes) return;
        in_line_ = 0;
        if (++line_ < side_.lines) return;
        line_ = 0;
        block_start_ += side_.block_pitch;
    }

private:
    Side side_;
    bool down_;
    uint32_t in_line_, line_, block_start_;
};

// Longer packets are copied in parts of this size. Copying a huge packet all at once would freeze the
// emulator.
constexpr uint64_t part_bytes = 1 << 20;

constexpr uint64_t doublewords(uint64_t count) {
    return count / 8 + (count % 8 != 0);
}

uint64_t bytes_to_move(const Words& word) {
    return is_device(word) ? memory_of(word).bytes()
                           : std::min(side_of(word, 0).bytes(), side_of(word, 1).bytes());
}

// Each doubleword takes a cycle to read from memory, and a cycle to write to memory. Devices add no cycles.
uint64_t cycles_of(const Words& word) {
    const uint64_t begin = bit(word[1], is_short) ? 2 : 8;
    if (is_device(word)) return begin + doublewords(memory_of(word).bytes());
    return begin + doublewords(side_of(word, 0).bytes()) + doublewords(side_of(word, 1).bytes());
}

}  // namespace

// --- How a packet begins

// Returns a pointer to four bytes in RAM. They contain the address of the requester's next entry, in
// big-endian order.
uint8_t* C82::Tc::list_of(Requester requester, unsigned xpt) {
    constexpr uint32_t pointers[] = {0x010100FC, 0x010000FC, 0x010010FC};
    return chip_.ram_at(requester == for_board ? pointers[for_mp] - 4 * xpt : pointers[requester],
                        shared_reach);
}

// False if the entry is not aligned, or not completely in RAM.
bool C82::Tc::read_entry(Packet& packet) {
    if (packet.entry % 16 != 0) return false;
    unsigned count = 4;
    for (unsigned i = 0; i < count; ++i) {
        const uint8_t* const from =
            packet.entry < board_address ? chip_.ram_at(packet.entry + 4 * i, shared_reach) : nullptr;
        if (!from) return false;
        packet.word[i] = load_be<uint32_t>(from);
        if (i == 1 && !bit(packet.word[1], is_short)) count = 16;
    }
    return true;
}

bool C82::Tc::begins_short(unsigned xpt) {
    Packet first{.entry = load_be<uint32_t>(list_of(for_board, xpt))};
    return read_entry(first) && bit(first.word[1], is_short);
}

// Starts the requester's next packet. If that fails, ends the request or puts it on hold, and returns false.
bool C82::Tc::start(Requester requester, uint64_t time) {
    Packet packet{.requester = requester, .entry = load_be<uint32_t>(list_of(requester, xpt_))};
    if (!read_entry(packet)) {
        log_once_printf(stderr, "tc: bad packet transfer list at 0x%08X\n", packet.entry);
        end_request(requester, true, time);
        return false;
    }
    if (!check(packet, time)) return false;
    packet.cycles_left = cycles_of(packet.word);
    packet_ = packet;
    plan_part(time);
    const bool leaves_chip =
        source_of(packet.word).start >= board_address || destination_of(packet.word).start >= board_address;
    if (requester == for_board && leaves_chip) acknowledge_xpt(time);
    return true;
}

bool C82::Tc::check(const Packet& packet, uint64_t time) {
    const uint32_t options = packet.word[1];
    const auto refused = [&](const char* what) {
        refuse(packet.requester, packet.entry, what, time);
        return false;
    };
    const auto failed = [&] {
        end_request(packet.requester, true, time);
        return false;
    };
    if (options & is_resumed) return refused("resumption of a suspended packet transfer");
    if (is_reserved(options)) {
        log_once_printf(stderr, "tc: packet transfer at 0x%08X: reserved mode (options 0x%08X)\n",
                        packet.entry, options);
        return failed();
    }
    if (const char* const what = left_out(options)) return refused(what);
    if (is_device(packet.word)) {
        if (packet.word[2] != 0 && packet.word[3] != 0)
            return refused("peripheral device packet transfer with no address at 0");
        if (memory_of(packet.word).start >= board_address) return true;
        log_once_printf(stderr, "tc: peripheral device packet transfer at 0x%08X: on-chip memory side\n",
                        packet.entry);
        return failed();
    }
    if (side_of(packet.word, 0).bytes() >= side_of(packet.word, 1).bytes()) return true;
    log_once_printf(stderr, "tc: packet transfer at 0x%08X: more destination than source bytes\n",
                    packet.entry);
    return failed();
}

// --- How a packet moves

// Sets the time when the next part of the packet is copied. This is never before the end of the current
// slice, because packets only arrive between slices.
void C82::Tc::plan_part(uint64_t time) {
    const uint64_t left = bytes_to_move(packet_.word) - packet_.moved;
    const uint64_t part_cycles = part_bytes / 8 * (is_device(packet_.word) ? 1 : 2);
    const uint64_t cycles = left <= part_bytes ? packet_.cycles_left : part_cycles;
    packet_.cycles_left -= cycles;
    event_ = std::max(time + cycles, chip_.slice_end());
}

void C82::Tc::move_part() {
    const uint64_t time = std::exchange(event_, never);
    Packet packet = std::exchange(packet_, {});
    if (packet.requester != for_board) last_served_ = packet.requester;
    const uint64_t all = bytes_to_move(packet.word);
    const uint64_t end = std::min(all, packet.moved + part_bytes);
    if (is_device(packet.word)) {
        move_device(packet, end, time);
    } else if (!move_memory(packet, end, time)) {
        lose_access(packet, time);
        return arbitrate(time);
    }
    if (end == all) return finish(packet, time);
    packet_ = packet;
    plan_part(time);
}

bool C82::Tc::move_memory(Packet& packet, uint64_t end, uint64_t time) {
    if (packet.moved >= end) return true;
    const bool down = bit(packet.word[1], goes_down);
    Walk from(source_of(packet.word), packet.moved, down),
        to(destination_of(packet.word), packet.moved, down);
    while (packet.moved < end) {
        const uint64_t run = std::min<uint64_t>({from.left_in_line(), to.left_in_line(), end - packet.moved});
        const auto count = static_cast<uint32_t>(run);
        if (!copy(from.address(), to.address(), count, down, time)) return false;
        from.advance(count);
        to.advance(count);
        packet.moved += count;
    }
    return true;
}

// Gives the same result as copying byte by byte, even if the source and the destination overlap. For example,
// if the first 6 bytes of ABCDEFGH are copied to the place that begins at the C, the result is ABABABAB.
bool C82::Tc::copy(uint32_t from, uint32_t to, uint32_t count, bool down, uint64_t time) {
    while (count != 0) {
        const uint32_t run = down ? 1 : std::min({count, bytes_to_boundary(from), bytes_to_boundary(to)});
        const uint8_t* const source = chip_.readable_at(from, shared_reach);
        uint8_t* const destination = chip_.writable_at(to, shared_reach);
        if (source && destination && (source + run <= destination || destination + run <= source)) {
            std::memcpy(destination, source, run);
        } else {
            for (uint32_t i = 0; i < run; ++i) {
                if (!copy_byte(from + i, to + i, time)) return false;
            }
        }
        from += down ? -run : run;
        to += down ? -run : run;
        count -= run;
    }
    return true;
}

bool C82::Tc::copy_byte(uint32_t from, uint32_t to, uint64_t time) {
    const uint8_t* const source = from < board_address ? chip_.ram_at(from, shared_reach) : nullptr;
    if (from < board_address && !source) return false;
    const uint8_t value = source ? *source : chip_.read<uint8_t>(from, time);
    if (to >= board_address) {
        chip_.write<uint8_t>(to, value, time);
        return true;
    }
    uint8_t* const destination = chip_.ram_at(to, shared_reach);
    if (destination) *destination = value;
    return destination;
}

// Calls the board once for each doubleword, not for each byte.
void C82::Tc::move_device(Packet& packet, uint64_t end, uint64_t time) {
    if (packet.moved >= end) return;
    const bool down = bit(packet.word[1], goes_down);
    Walk memory(memory_of(packet.word), packet.moved, down);
    while (packet.moved < end) {
        const uint32_t address = memory.address(), first = address & 7;
        if (address - first != packet.doubleword) hand_over(packet, time);
        const uint64_t left = std::min<uint64_t>(memory.left_in_line(), end - packet.moved);
        const uint32_t count = down ? 1 : static_cast<uint32_t>(std::min<uint64_t>(left, 8 - first));
        packet.doubleword = address - first;
        packet.doubleword_bytes |= ((1u << count) - 1) << first;
        packet.moved += count;
        memory.advance(count);
    }
}

void C82::Tc::hand_over(Packet& packet, uint64_t time) {
    const uint8_t some = std::exchange(packet.doubleword_bytes, 0);
    if (some == 0) return;
    if (destination_of(packet.word).start == 0)
        chip_.change_board().peripheral_read(packet.doubleword, time);
    else
        chip_.change_board().peripheral_write(packet.doubleword, some, time);
}

// --- How a packet ends

namespace {

// Prepares side 0 or side 1 of an entry for the entry's next use. Depending on the options, this changes the
// side's start address, and can also reverse the direction of its blocks.
void update_side(Words& word, unsigned side) {
    const uint32_t options = word[1];
    const Side moved = side_of(word, side);
    uint32_t& start = word[2 + side];
    const unsigned block_sign = 22 + 3 * side;
    if (bit(options, is_short)) {
        if (bit(options, block_sign)) start += bit(options, goes_down) ? -moved.line_bytes : moved.line_bytes;
        return;
    }
    const auto blocks = static_cast<uint32_t>(moved.blocks);
    switch (bits(options, side == 0 ? 8 : 0, 2)) {
        case 0: return;
        case 1: start += (blocks - 1) * moved.block_pitch + moved.lines * moved.line_pitch; return;
        case 3: word[1] ^= 1u << block_sign; [[fallthrough]];  // the next time, the blocks go the other way
        case 2: start += blocks * moved.block_pitch;
    }
}

}  // namespace

void C82::Tc::finish(Packet packet, uint64_t time) {
    if (is_device(packet.word)) hand_over(packet, time);
    const Words old = packet.word;
    for (const unsigned side : {0, 1}) update_side(packet.word, side);
    for (const unsigned i : {1, 2, 3}) {
        uint8_t* const to = chip_.ram_at(packet.entry + 4 * i, shared_reach);
        if (packet.word[i] != old[i] && to) store_be<uint32_t>(to, packet.word[i]);
    }
    store_be<uint32_t>(list_of(packet.requester, xpt_), packet.word[0]);

    if (bit(packet.word[1], is_last))
        end_request(packet.requester, false, time);
    else if (packet.requester == for_board)
        start(for_board, time);
    else if (bit(packet.word[1], tells_processor))
        signal(packet.requester, false);
    arbitrate(time);
}

}  // namespace ivra
