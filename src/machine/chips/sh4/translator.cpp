/*
 * Decides when SH-4 code is worth translating, enters the host code and takes control back from
 * it. run() gets a translation from find(), enters it through enter_ and receives the number of
 * the exit it left by. The next run() links that exit to its target, so that later the program
 * gets there without coming back here. Before old code runs again, its region is compared with
 * memory if the core's generation has changed. Regions, doors, exits and calls refer to each other
 * by index or address, so drop_all() discards them together.
 */
#include "machine/chips/sh4/translator.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>
#include <utility>

namespace ivra {

using namespace jit;

namespace {

constexpr uint32_t buffer_size = 32 << 20;
constexpr uint32_t page_size = 0x1000;
constexpr uint32_t times_before_translation = 32;
constexpr uintptr_t no_entry = 1;  // that a page can have
constexpr uint32_t runs_before_other_main_memory = 1000;

}  // namespace

Sh4Translator::Sh4Translator(Sh4Core& core) : core_(core), buffer_(buffer_size) {
    if (buffer_) drop_all();
}

void Sh4Translator::drop_all() {
    regions_.clear();
    translations_.clear();
    doors_.assign(1, {});
    visited_.fill({});
    last_exit_key_ = ~Key{0};
    shared_.main_memory = {};
    core_.lookups_->set_main_memory(no_entry);
    // The PC is compared as 64 bits, so an empty entry with all bits set matches no 32-bit PC.
    for (auto& doors : core_.lookups_->doors) doors.fill({.pc = ~uint64_t{0}, .code = nullptr});
    core_.lookups_->door_generations.fill(0);
    shared_.calls.clear();
    shared_.exits.assign(1, {});
    buffer_.reset();
    write_shared_code();
}

// --- Running

bool Sh4Translator::run() {
    // This can drop all translations, so it has to come before find() returns a pointer to one.
    choose_main_memory();
    if (shared_.main_memory.bytes == 0) return false;
    const uint32_t pc = core_.regs.pc;
    Translation* translation = find(pc);
    if (!translation) return false;
    // Only to the time at which the run loop looks for a loop that waits.
    const auto behind_look = static_cast<int64_t>(core_.slice_end_ - core_.next_look_);
    // With slice_end_ 1000 and next_look_ 900, 100 cycles are held back, and a budget of 150
    // counts as 50. If the look lies beyond the end of the slice, the difference is negative and
    // nothing is held back.
    const auto held_back = static_cast<int32_t>(std::max<int64_t>(behind_look, 0));
    if (core_.budget_ - held_back < translation->cycles) return false;
    // The last exit led to this PC in this FPU mode, and only now is it certain that a valid
    // translation exists there. So the exit is linked one run later than it was taken.
    if (last_exit_key_ == key_of(pc)) link(*translation, pc);

    core_.slice_end_ -= static_cast<uint32_t>(held_back);
    core_.budget_ -= held_back;
    last_exit_ = enter_(Sh4Emitter::origin(core_), translation->code, core_.lookups_->main_memory);
    const Sh4Exit& exit = shared_.exits[last_exit_];
    if (last_exit_ != Sh4SharedCode::computed_exit) core_.regs.pc = exit.pc;
    core_.slice_end_ += static_cast<uint32_t>(held_back);
    // A run pays for all its cycles when it begins, and the exit tells how many of them were not
    // used. For example, a run of 6 cycles that begins with 4 left gets to -2, leaves at once and
    // gets 6 back, which makes 4 again.
    core_.budget_ += held_back + exit.paid;
    const bool can_link = exit.can_link || last_exit_ == Sh4SharedCode::computed_exit;
    last_exit_key_ = can_link ? key_of(core_.regs.pc) : ~Key{0};
    return true;
}

Sh4Translator::Key Sh4Translator::key_of(uint32_t pc) const {
    return Key{sh4_mode(core_.regs.fpscr)} << 32 | pc;
}

Sh4Translator::Translation* Sh4Translator::find(uint32_t pc) {
    const Key key = key_of(pc);
    // Instructions are 2 bytes long, so PCs that are 0x2000 apart share one of the 4096 entries.
    // The newcomer replaces the other, whose times then start again at 0.
    Visited& visited = visited_[pc / 2 % visited_.size()];
    if (visited.key != key) {
        const auto known = translations_.find(key);
        visited = {key, 0, known == translations_.end() ? nullptr : &known->second};
    }
    if (!visited.translation || !visited.translation->code) {
        if (++visited.times < times_before_translation) return nullptr;
        if (!translations_[key].code) translate(pc);
        // Looked up again, because translate() may have dropped everything. The pointer can be
        // kept otherwise, since an unordered_map doesn't move its elements when it grows.
        visited = {key, 0, &translations_[key]};
        if (!visited.translation->code) return nullptr;
    }
    return is_valid(*visited.translation) ? visited.translation : nullptr;
}

bool Sh4Translator::is_valid(const Translation& translation) {
    if (!translation.code) return false;
    Region& region = regions_[translation.region];
    return region.generation == core_.generation_ || compare(region);
}

bool Sh4Translator::compare(Region& region) {
    const uint8_t* copy = region.copy.data();
    for (const auto [address, bytes] : region.parts) {
        if (std::memcmp(core_.memory_at(address), copy, bytes) != 0) {
            // Only the code pointers are cleared. The region stays in place, because others are
            // found by their index, and the translations stay because doors point to them.
            for (const Key key : region.entries) translations_[key].code = nullptr;
            return false;
        }
        copy += bytes;
    }
    region.generation = core_.generation_;
    for (const auto [address, bytes] : region.parts) core_.guard_code(address, bytes);
    return true;
}

// --- Translating

// The memory with the stack, once that has been there for a while; at first also the one with the code.
void Sh4Translator::choose_main_memory() {
    const auto& pages = core_.lookups_->read;
    uint32_t page = core_.regs.r[15] / page_size;
    const bool none_yet = shared_.main_memory.bytes == 0;
    if (pages[page] == 0 && none_yet) page = core_.regs.pc / page_size;
    if (pages[page] == core_.lookups_->main_memory || pages[page] == 0) {
        runs_with_other_stack_ = 0;
        return;
    }
    // The first choice is made at once. Later, the stack must be elsewhere for 1000 runs in a row,
    // because a change costs all translations.
    if (!none_yet && ++runs_with_other_stack_ < runs_before_other_main_memory) return;
    drop_all();
    uint32_t first = page, end = page + 1;
    while (first > 0 && pages[first - 1] == pages[page]) --first;
    while (end < pages.size() && pages[end] == pages[page]) ++end;
    // The size is cut to a power of two, and the range is moved if it would miss the page. For
    // pages 0 to 5, count is 4; if the page is 5, first becomes 2 and the range covers pages 2 to
    // 5.
    const uint32_t count = std::bit_floor(end - first);
    if (page >= first + count) first = end - count;
    shared_.main_memory = {first * page_size, count * page_size};
    core_.lookups_->set_main_memory(pages[page]);
}

void Sh4Translator::translate(uint32_t pc) {
    const auto is_translated = [this](uint32_t at) {
        const auto known = translations_.find(key_of(at));
        return known != translations_.end() && known->second.code;
    };
    const Sh4Region region = sh4_find_region(pc, code_around(pc), is_translated);
    if (region.runs.empty()) return;
    // The region's number is its future index in regions_. It holds because add_region() appends
    // the region before any other is written.
    Sh4CodeWriter writer(core_, buffer_, shared_, region, static_cast<uint32_t>(regions_.size()));
    if (writer.write()) {
        add_region(region, writer);
        ++core_.statistics_.regions_translated;
    } else {
        drop_all();
        ++core_.statistics_.drops;
    }
}

// The pages around an address that lie side by side, without the hook and what is on its other side.
Sh4CodeAround Sh4Translator::code_around(uint32_t pc) const {
    uint32_t start = pc & ~(page_size - 1), end = start + page_size;
    const uint8_t* memory = core_.memory_at(start);
    if (!memory) return {};
    const auto follows = [this](uint32_t before, uint32_t after) {
        const uint8_t* first = core_.memory_at(before);
        return first && core_.memory_at(after) == first + page_size;
    };
    if (follows(start - page_size, start)) start -= page_size;
    if (follows(end - page_size, end)) end += page_size;

    const uint32_t hook = (pc & 0xE0000000) | core_.hook_;
    // A hook after the PC ends the range; otherwise the range starts behind the hook's 2 bytes.
    if (hook >= start && hook < end) (hook > pc ? end : start) = hook > pc ? hook : hook + 2;
    return {start, {core_.memory_at(start), end - start}};
}

void Sh4Translator::add_region(const Sh4Region& region, const Sh4CodeWriter& written) {
    Region added;
    for (size_t i = 0; i < region.runs.size(); ++i) {
        const Sh4Region::Run& run = region.runs[i];
        added.parts.push_back({run.start, 2 * run.length});
        Translation& translation = translations_[key_of(run.start)];
        // An older translation of this run stays in use, and this region doesn't list it as an
        // entry. The run is still one of the parts, because this region's code was made from it
        // too.
        if (translation.code) continue;
        translation.code = written.run_code()[i];
        translation.cycles = run.cycles;
        translation.region = static_cast<uint32_t>(regions_.size());
        added.entries.push_back(key_of(run.start));
    }
    for (const auto [address, bytes] : written.literals()) added.parts.push_back({address, bytes});
    // The copy follows the order of the parts, literals included, because compare() walks through
    // both side by side.
    for (const auto [address, bytes] : added.parts) {
        const uint8_t* memory = core_.memory_at(address);
        added.copy.insert(added.copy.end(), memory, memory + bytes);
    }
    regions_.push_back(std::move(added));
}

// --- Doors

void Sh4Translator::link(Translation& translation, uint32_t pc) {
    const Door& door = door_to(translation, pc);
    if (last_exit_ == Sh4SharedCode::computed_exit) {
        auto& in_reach = core_.lookups_->doors[sh4_mode(core_.regs.fpscr)];
        in_reach[pc / 2 % in_reach.size()] = {pc, door.code};
    } else {
        buffer_.send_jump(shared_.exits[last_exit_].jump, door.code);
    }
}

const Sh4Translator::Door& Sh4Translator::door_to(Translation& translation, uint32_t pc) {
    if (translation.door != 0) return doors_[translation.door];
    const auto number = static_cast<uint32_t>(doors_.size());
    Door& door = doors_.emplace_back();
    Sh4Emitter e(buffer_, core_);
    Label closed;
    const size_t generation = offsetof(Sh4Lookups, door_generations) + number * sizeof(uint64_t);
    e.mov(rax, qword[e.lookups + static_cast<int64_t>(generation)]);
    // The door lets the program pass only if open_door() has recorded the present generation for
    // it. Otherwise its number goes to open_door() in EAX.
    e.cmp(rax, e.place(core_.generation_));
    e.jcc(Cond::NotEqual, closed);
    door.jump = e.jmp(translation.code);
    e.bind(closed);
    e.mov(eax, number);
    e.jmp(open_door_);
    door = {&translation, pc, e.finish(), translation.code, door.jump};
    translation.door = number;
    return door;
}

const uint8_t* Sh4Translator::open_door(Sh4Translator& translator, uint32_t number) {
    Door& door = translator.doors_[number];
    // Set before the check, because leave_at_pc_ is a computed exit, after which run() takes the
    // PC from the core.
    translator.core_.regs.pc = door.pc;
    if (!translator.is_valid(*door.translation)) return translator.leave_at_pc_;
    translator.core_.lookups_->door_generations[number] = translator.core_.generation_;
    // The code was translated anew since the door was written, so its jump is sent to the new
    // place.
    if (door.inside != door.translation->code) {
        door.inside = door.translation->code;
        translator.buffer_.send_jump(door.jump, door.inside);
    }
    return door.inside;
}

// --- Rows

const uint8_t* Sh4Translator::run_row(Sh4Translator& translator, uint32_t number, uint32_t jump_target) {
    const Sh4RowCall& call = translator.shared_.calls[number];
    Sh4Core& core = translator.core_;
    core.regs.pc = call.pc;
    // The function must see the true budget, so the cycles paid in advance are given back for the
    // call and taken again if the run goes on.
    core.budget_ += call.paid;
    const uint32_t next_pc = call.next == Sh4RowCall::computed ? jump_target : call.next;
    // Taken before the instruction runs, because that may change the mode of the FPU. after_step()
    // then finds a different key and leaves.
    const Key next = translator.key_of(next_pc);
    const Sh4Flow flow = sh4_instructions()[call.op.row].execute(core, call.op);
    if (flow == Sh4Flow::Next) {
        core.budget_ -= call.paid;
        return call.resume;
    }
    --core.budget_;
    core.regs.pc = next_pc;
    return translator.after_step(call, next);
}

// Looks at what the run loop looks at after such a step. If the program just goes on, so does its
// translation.
const uint8_t* Sh4Translator::after_step(const Sh4RowCall& call, Key next) {
    // The instruction itself was just paid for in run_row(), so only the rest of the run is due.
    const int32_t paid = call.paid - 1;
    if (core_.drop_blocks_ || core_.budget_ < std::max(paid, 1)) return leave_at_pc_;
    if (!core_.ready()) {
        core_.attention_ = true;
        return leave_at_pc_;
    }
    Region& region = regions_[call.region];
    const bool same_code = region.generation == core_.generation_ || compare(region);
    // PC, mode and budget are compared after ready(), so that changes it made are noticed as well.
    if (key_of(core_.regs.pc) != next || core_.budget_ < paid || !same_code) return leave_at_pc_;
    core_.budget_ -= paid;
    return call.resume;
}

// --- Shared code

void Sh4Translator::write_shared_code() {
    const auto finished = [](Sh4Emitter& e) { return e.finish(); };
    {
        Sh4Emitter e(buffer_, core_);
        e.enter();
        e.mov(rax, argument2);
        e.mov(e.main_memory, argument3);
        e.mov(e.lookups, core_.lookups_.get());
        e.mov(e.cycles_left, e.place(core_.budget_));
        e.load_registers();
        e.jmp(rax);
        enter_ = reinterpret_cast<decltype(enter_)>(finished(e));
    }
    {
        // EAX holds the number of the exit all through this code, as it becomes the result of
        // enter_.
        Sh4Emitter e(buffer_, core_);
        e.store_registers();
        e.mov(e.place(core_.budget_), e.cycles_left);
        e.leave();
        shared_.leave = finished(e);
    }
    {
        Sh4Emitter e(buffer_, core_);
        e.mov(eax, Sh4SharedCode::computed_exit);
        e.jmp(shared_.leave);
        leave_at_pc_ = finished(e);
    }
    shared_.call_row = write_call(&run_row);
    open_door_ = write_call(&open_door);
}

// A call of a function, with EAX as its second argument, and a jump to where it says.
template <class Function>
const uint8_t* Sh4Translator::write_call(Function function) {
    Sh4Emitter e(buffer_, core_);
    // The functions work on the core's registers and budget in memory, so both are stored before
    // the call and loaded afterwards. The address that the function returned has to stay in RAX
    // until the jump.
    e.store_registers();
    e.mov(e.place(core_.budget_), e.cycles_left);
    e.mov(argument1, this);
    e.mov(Gp32(argument2), eax);
    e.mov(Gp32(argument3), e.jump_target);
    e.call(function);
    e.mov(e.cycles_left, e.place(core_.budget_));
    e.load_registers();
    e.jmp(rax);
    return e.finish();
}

}  // namespace ivra
