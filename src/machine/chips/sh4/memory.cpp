/*
 * Connects the program's address space to host memory and handles the accesses that can't go
 * through the tables in Sh4Lookups. Mapping fills pages_, frames_ and those tables. Decoding a
 * block marks its halfwords in their frame and closes the frame to direct writes, so that stores
 * come through put_value(), which notices when code is overwritten. Such a change raises
 * generation_, and block_at() then checks a block against memory before using it again. Slow
 * accesses try mapped memory first, then the on-chip registers, cache arrays and store queues, and
 * finally the bus.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "base/fatal.h"
#include "machine/chips/sh4/sh4.h"

namespace ivra {

namespace {

constexpr uint32_t page_size = 0x1000;
constexpr uint32_t physical = 0x1FFFFFFF;
constexpr uint32_t area_size = physical + 1;
constexpr uint32_t store_queues = 0xE0000000, store_queues_end = 0xE4000000;  // at the start of area 7
constexpr uint32_t cache_arrays = 0xF0000000, cache_arrays_end = 0xF8000000;

// The same registers answer at both places, since Sh4OnChip looks at the low 24 bits of the
// address.
bool is_onchip(uint32_t address) {
    return address >> 24 == 0xFF || address >> 24 == 0x1F;
}
bool in_area_7(uint32_t address) {
    return address >= store_queues;
}
bool in_store_queues(uint32_t address) {
    return address >= store_queues && address < store_queues_end;
}
bool in_cache_arrays(uint32_t address) {
    return address >= cache_arrays && address < cache_arrays_end;
}

// The program sees each physical page at several addresses. Calls set(index, entry) for each of these
// addresses, to update a table in Sh4Lookups.
void for_each_entry(uint32_t page, const uint8_t* memory, auto set) {
    // Physical page 0x0C000 has seven addresses: 0x0C000000, 0x2C000000 and so on up to
    // 0xCC000000. The next one, 0xEC000000, is in area 7 and ends the loop. Each address needs its
    // own entry, because the entry is the host address minus the program's address.
    for (uint32_t address = page * page_size; !in_area_7(address); address += area_size) {
        set(address / page_size, memory ? reinterpret_cast<uintptr_t>(memory) - address : 0);
    }
}

// Frame::code has one bit for each halfword of the frame, and 64 bits in each element. Calls function(index,
// mask) for every element that the given halfwords belong to. `mask` selects the bits of these halfwords. For
// example, halfwords 60 to 69 lead to function(0, 0xF000000000000000) and function(1, 0x3F).
void for_each_code_word(uint32_t first, uint32_t halfwords, auto function) {
    for (uint32_t at = first; at != first + halfwords;) {
        // Stops at the end of the current element. The count is from 1 to 64, which keeps both
        // shifts below 64.
        const uint32_t count = std::min(first + halfwords - at, 64 - at % 64);
        function(at / 64, ~uint64_t{0} >> (64 - count) << at % 64);
        at += count;
    }
}

}  // namespace

// --- The map

void Sh4Core::map(uint32_t address, std::span<uint8_t> ram) {
    map_pages(address, ram, true);
}

void Sh4Core::map_rom(uint32_t address, std::span<const uint8_t> rom) {
    // The const_cast only lets ROM share map_pages(). With `writable` false, these pages get no
    // write entries and put_value() doesn't store to them.
    map_pages(address, {const_cast<uint8_t*>(rom.data()), rom.size()}, false);
}

void Sh4Core::map_pages(uint32_t address, std::span<uint8_t> memory, bool writable) {
    if (address % page_size || memory.size() % page_size || address + memory.size() > area_size)
        fatal("memory mapped in parts of pages", address);
    // Takes the pages out of their old frames first. Otherwise a later update of an old frame
    // would overwrite the new write entries.
    unmap(address, static_cast<uint32_t>(memory.size()));
    for (size_t offset = 0; offset < memory.size(); offset += page_size) {
        const uint32_t number = (address + static_cast<uint32_t>(offset)) / page_size;
        uint8_t* const host = &memory[offset];
        // Frames are found by host address, so memory mapped at two physical addresses has one
        // frame. Code decoded through one mapping then closes direct writes through the other too.
        // Pages point to the frame, so it must stay in place while it has pages.
        Frame& frame = frames_.try_emplace(host, Frame{.memory = host}).first->second;
        frame.pages.push_back(number);
        pages_[number] = {.frame = &frame, .writable = writable};
        set_read_entries(number, host);
        // Must come after the page is in both frame.pages and pages_, because the function reads
        // both.
        update_write_table(frame);
    }
}

void Sh4Core::set_read_entries(uint32_t page, const uint8_t* memory) {
    for_each_entry(page, memory, [this](size_t at, uintptr_t entry) { lookups_->read[at] = entry; });
}
void Sh4Core::set_write_entries(uint32_t page, const uint8_t* memory) {
    // An open store queue holds a copy of its target's write entry, which could be about to
    // change. The next slow store to the queue opens it again.
    close_store_queues();
    for_each_entry(page, memory, [this](size_t at, uintptr_t entry) { lookups_->set_write(at, entry); });
}

void Sh4Core::unmap(uint32_t address, uint32_t bytes) {
    for (uint32_t number = address / page_size; number < (address + bytes) / page_size; ++number) {
        if (Frame* frame = pages_[number].frame) {
            std::erase(frame->pages, number);
            // The marks of decoded code go away with the frame.
            if (frame->pages.empty()) frames_.erase(frame->memory);
        }
        pages_[number] = {};
        set_read_entries(number, nullptr);
        set_write_entries(number, nullptr);
    }
    // A new generation isn't enough here. renew_block() compares a block with the memory it was
    // decoded from, without looking at the map, so it would accept a block whose memory is no
    // longer mapped at that PC.
    drop_blocks_ = true;
    memory_changed();
}

// Bus accesses to a quiet page don't count as a change of memory. Mapping or unmapping a page
// resets its marks, so set them after mapping.
void Sh4Core::mark_quiet(uint32_t address, uint32_t bytes, bool on) {
    for (uint32_t at = address; at < address + bytes; at += page_size) page(at).quiet = on;
}

// Unlike `quiet`, this mark spares only reads from counting as a change of memory. Writes still
// do.
void Sh4Core::mark_repeatable(uint32_t address, uint32_t bytes, bool on) {
    for (uint32_t at = address; at < address + bytes; at += page_size) page(at).repeatable = on;
    idle_loop_.round = 0;
}

void Sh4Core::mark_shared_code(uint32_t address, uint32_t bytes, bool on) {
    for (uint32_t at = address; at < address + bytes; at += page_size) page(at).shared_code = on;
    // The new generation sends blocks through guard_code() again, which is where the mark is read.
    memory_changed();
}

void Sh4Core::update_write_table(const Frame& frame) {
    for (const uint32_t number : frame.pages) {
        // Direct writes skip the check in store_in_frame(), so a frame with decoded code must not
        // have any.
        const bool direct = pages_[number].writable && !frame.has_code;
        set_write_entries(number, direct ? frame.memory : nullptr);
    }
}

// Maps the store queues' page at `address` directly to the memory at `target`, which makes writes faster. The
// two queues share the page, so this only works if QACR0 and QACR1 select the same area.
void Sh4Core::open_store_queues(uint32_t address, uint32_t target) {
    constexpr uint32_t other_queue = 1 << 5;
    if (lookups_->write[address / page_size] != 0) return;  // already mapped
    // An entry of 0 means that the target is not mapped, is read-only or holds decoded code.
    // Stores then keep taking the slow path.
    const uintptr_t entry = lookups_->write[target / page_size];
    // Bit 5 of the address selects the queue. The targets of the two queues may differ in that bit
    // alone.
    if (entry == 0 || onchip.store_queue_target(address ^ other_queue) != (target ^ other_queue)) return;
    // Adding `address` to this entry gives entry + target, the host address of the target.
    lookups_->set_write(address / page_size, entry + target - address);
    open_store_queues_.push_back(address / page_size);
}

void Sh4Core::close_store_queues() {
    for (const uint32_t page : open_store_queues_) lookups_->set_write(page, 0);
    open_store_queues_.clear();
}

// The pointer is good up to the end of the page. The next page may be elsewhere in host memory.
const uint8_t* Sh4Core::memory_at(uint32_t address) const {
    const Frame* frame = in_area_7(address) ? nullptr : page(address).frame;
    return frame ? frame->memory + address % page_size : nullptr;
}

// Writes through this pointer aren't checked for decoded code. memory_changed(address, bytes) does
// that check.
uint8_t* Sh4Core::writable_memory_at(uint32_t address) {
    if (in_area_7(address) || !page(address).writable) return nullptr;
    return page(address).frame->memory + address % page_size;
}

// --- Code in memory

void Sh4Core::memory_changed() {
    ++generation_;
    attention_ = true;
}

void Sh4Core::memory_changed(uint32_t address, uint32_t bytes) {
    for (uint32_t at = address, end = address + bytes; at != end;) {
        const uint32_t in_page = std::min(end - at, page_size - at % page_size);
        if (Frame* frame = page(at).frame; frame && frame->has_code_at(at % page_size, in_page))
            code_changed(*frame);
        at += in_page;
    }
}

void Sh4Core::drop_blocks() {
    blocks_.clear();
    ++statistics_.drops;
}

const Sh4Block* Sh4Core::block_at(uint32_t pc) {
    Sh4Block& block = blocks_.at(pc);
    // The entry found for `pc` can hold a block of another PC, so the start has to be compared
    // too.
    if (block.start == pc && block.generation == generation_) [[likely]]
        return &block;
    return renew_block(pc, block);
}

// Returns the block at `pc`. Decodes it first if it is new or its code has changed. Null if there can't be a
// block, for example because no memory is mapped at `pc`. The caller must then run a single instruction.
const Sh4Block* Sh4Core::renew_block(uint32_t pc, Sh4Block& old) {
    if (pc & 1) return nullptr;
    Sh4Block* block = &old;
    // If the bytes are still the same, the block is kept and only gets the new generation.
    if (old.start != pc || std::memcmp(old.code.data(), old.decoded, old.code.size()) != 0) {
        const uint8_t* code = memory_at(pc);
        if (!code) return nullptr;
        size_t bytes = page_size - pc % page_size;
        size_t most = bytes / 2;
        // The subtraction wraps around, so a hook behind `pc` gives a huge distance and has no
        // effect. With `pc` at 0x8C001000 and the hook at 0x0C001010, the distance is 16 bytes and
        // `most` is 8. At the hook itself, `most` is 0.
        const uint32_t to_hook = hook_ - (pc & physical);
        if (to_hook < bytes) most = to_hook / 2;
        // Adds the first halfword of the next page if it also follows in host memory. `most`
        // doesn't count it. At offset 0xFF8, `most` is 4 and the span has 10 bytes.
        if (memory_at(pc + static_cast<uint32_t>(bytes)) == code + bytes) bytes += 2;
        // This can drop `old` along with the other blocks, so it isn't used from here on.
        if (blocks_.full()) drop_blocks();
        block = blocks_.add(pc, {code, bytes}, most);
        if (!block) return nullptr;
        ++statistics_.blocks_decoded;
    }
    block->generation = generation_;
    // Needed for a kept block as well, because code_changed() may have cleared its marks.
    guard_code(pc, static_cast<uint32_t>(block->code.size()));
    return block;
}

// Makes sure that the core notices when it overwrites decoded code.
void Sh4Core::guard_code(uint32_t address, uint32_t bytes) {
    const uint32_t end = address + bytes;
    for (uint32_t at = address; at != end;) {
        const uint32_t in_page = std::min(end - at, page_size - at % page_size);
        ran_shared_code_ |= page(at).shared_code;
        if (Frame* frame = page(at).frame) mark_code(*frame, at % page_size / 2, in_page / 2);
        at += in_page;
    }
}

void Sh4Core::mark_code(Frame& frame, uint32_t first, uint32_t halfwords) {
    for_each_code_word(first, halfwords, [&](size_t word, uint64_t mask) { frame.code[word] |= mask; });
    // Only the first code in a frame changes the write table. The flag is already set when
    // update_write_table() reads it.
    if (!std::exchange(frame.has_code, true)) update_write_table(frame);
}

bool Sh4Core::Frame::has_code_at(uint32_t offset, uint32_t bytes) const {
    if (!has_code) return false;
    uint64_t found = 0;
    // Rounds outwards to whole halfwords: a single byte at offset 5 checks halfword 2.
    for_each_code_word(offset / 2, (offset + bytes + 1) / 2 - offset / 2,
                       [&](size_t word, uint64_t mask) { found |= code[word] & mask; });
    return found != 0;
}

// Clears the marks of all code in the frame. guard_code() marks the code again before it runs.
void Sh4Core::code_changed(Frame& frame) {
    frame.code = {};
    frame.has_code = false;
    update_write_table(frame);
    memory_changed();
}

// The store must fit in the frame. put_value() ensures this by sending only aligned accesses here.
void Sh4Core::store_in_frame(Frame& frame, uint32_t offset, uint32_t size, uint64_t value) {
    std::memcpy(frame.memory + offset, &value, size);
    if (frame.has_code_at(offset, size)) code_changed(frame);
}

// An odd `pc` also goes to the bus, even if memory is mapped there.
uint16_t Sh4Core::fetch(uint32_t pc) {
    if (const uint8_t* code = memory_at(pc); code && pc % 2 == 0) return load_le<uint16_t>(code);
    memory_changed();
    const auto word = bus_.read(pc & physical, 2);
    if (!word) fatal("instruction fetch nothing answers", pc);
    return static_cast<uint16_t>(*word);
}

// --- Data

uint64_t Sh4Core::read(uint32_t address, uint32_t size) {
    const auto value = try_read(address, size);
    if (!value) report_unhandled(false, address, size, 0);
    return value.value_or(0);
}

void Sh4Core::write(uint32_t address, uint32_t size, uint64_t value) {
    if (!put_value(address, size, value)) report_unhandled(true, address, size, value);
}

Sh4Flow Sh4Core::load_slow(uint32_t address, uint32_t size, uint64_t& value) {
    if (watching_ != Watching::Nothing) return load_watched(address, size, value);
    look_earlier();
    value = read(address, size);
    // Only accesses outside mapped memory pay for the bus here. For stores, read-only memory
    // counts as outside.
    if (!in_area_7(address) && !page(address).frame) wait_for_bus(address, false);
    return attention_ ? Sh4Flow::Stop : Sh4Flow::Next;
}

Sh4Flow Sh4Core::store_slow(uint32_t address, uint32_t size, uint64_t value) {
    if (watching_ != Watching::Nothing) return store_watched(address, size, value);
    write(address, size, value);
    if (!in_area_7(address) && !page(address).writable) wait_for_bus(address, true);
    return attention_ ? Sh4Flow::Stop : Sh4Flow::Next;
}

void Sh4Core::wait_for_bus(uint32_t address, bool write) {
    const uint32_t cycles = onchip.bus_cycles(address, write);
    budget_ -= static_cast<int32_t>(cycles);
    // Without this, the caller would run on without noticing that the budget has shrunk.
    if (cycles != 0) attention_ = true;
}

void Sh4Core::report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value) {
    memory_changed();
    bus_.report_unhandled(write, address, size, value);
}

std::optional<uint64_t> Sh4Core::try_read(uint32_t address, uint32_t size) {
    // A misaligned access to mapped memory fails this test and ends up on the bus.
    if (const uint8_t* memory = memory_at(address); memory && address % size == 0)
        return load_le_value(memory, size);
    if (is_onchip(address)) {
        attention_ = true;
        return onchip.read(address, size);
    }
    if (in_cache_arrays(address)) return 0;
    if (in_store_queues(address)) {
        const uint32_t target = onchip.store_queue_target(address);
        // This recursion is one level deep, because targets are below 0x20000000 and so can't be
        // in the store queues.
        const auto value = try_read(target, size);
        if (!value) report_unhandled(false, target, size, 0);
        return value;
    }
    if (!page(address).quiet && !page(address).repeatable) memory_changed();
    return bus_.read(address & physical, size);
}

bool Sh4Core::put_value(uint32_t address, uint32_t size, uint64_t value) {
    if (!in_area_7(address) && page(address).writable && address % size == 0) {
        store_in_frame(*page(address).frame, address % page_size, size, value);
        return true;
    }
    if (is_onchip(address)) {
        attention_ = true;
        return onchip.write(address, size, value);
    }
    if (in_cache_arrays(address)) fatal("write to the cache or TLB arrays", address);
    if (in_store_queues(address)) {
        const uint32_t target = onchip.store_queue_target(address);
        // Helps later stores. This one still goes through put_value(), which works whether or not
        // the queue could be opened.
        open_store_queues(address, target);
        const bool done = put_value(target, size, value);
        if (!done) report_unhandled(true, target, size, value);
        return done;
    }
    if (!page(address).quiet) memory_changed();
    return bus_.write(address & physical, size, value);
}

}  // namespace ivra
