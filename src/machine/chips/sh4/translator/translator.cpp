#include "machine/chips/sh4/translator/translator.h"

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
constexpr uint32_t visits_before_translation = 32, most_doublings = 10;
constexpr uint32_t runs_before_other_main_memory = 1000;
constexpr uint64_t no_key = ~uint64_t{0};

// Joins sources that touch or overlap on the same page.
std::vector<Sh4CodeWriter::Source> merge(std::vector<Sh4CodeWriter::Source> sources) {
    std::ranges::sort(sources, {}, &Sh4CodeWriter::Source::address);
    std::vector<Sh4CodeWriter::Source> merged;
    for (const auto& source : sources) {
        const uint32_t end = source.address + source.bytes;
        if (!merged.empty()) {
            auto& last = merged.back();
            const uint32_t last_end = last.address + last.bytes;
            if (source.address <= last_end && source.address / page_size == (last_end - 1) / page_size) {
                last.bytes = std::max(last_end, end) - last.address;
                continue;
            }
        }
        merged.push_back(source);
    }
    return merged;
}

}  // namespace

Sh4Translator::Sh4Translator(Sh4Core& core) : core_(core), buffer_(buffer_size) {
    shared_.generation = &core_.generation_;
    if (buffer_) drop_all();
}

void Sh4Translator::drop_all() {
    regions_.clear();
    translations_.clear();
    recent_.fill({no_key, nullptr});
    last_exit_key_ = no_key;
    for (auto& doors : core_.lookups_->doors) doors.fill({no_key, nullptr});
    core_.lookups_->door_generations.fill(0);
    shared_.main_memory = {};
    shared_.calls.clear();
    shared_.exits.assign(1, {});
    shared_.doors.clear();
    buffer_.reset();
    write_shared_code();
}

// --- Running

bool Sh4Translator::run() {
    choose_main_memory();
    if (shared_.main_memory.bytes == 0) return false;
    const Translation* translation = find_or_translate(core_.regs.pc);
    if (!translation) return false;
    // Stop translated code when it is time to search for an idle loop again.
    const uint64_t end = std::min(core_.slice_end_, core_.next_look_);
    const auto held_back = static_cast<int32_t>(core_.slice_end_ - end);
    if (core_.budget_ - held_back < translation->cycles) return false;
    if (!link_last_exit()) return false;

    core_.slice_end_ -= static_cast<uint32_t>(held_back);
    core_.budget_ -= held_back;
    core_.held_back_ = held_back;
    last_exit_ = enter_(Sh4Emitter::origin(core_), translation->code, core_.lookups_->main_memory);
    const Sh4Exit& exit = shared_.exits[last_exit_];
    const bool computed = last_exit_ == Sh4SharedCode::computed_exit;
    if (!computed) core_.regs.pc = exit.pc;
    core_.slice_end_ += static_cast<uint32_t>(held_back);
    core_.budget_ += std::exchange(core_.held_back_, 0) + exit.paid;
    last_exit_key_ = computed || exit.can_link ? key_of(core_.regs.pc) : no_key;
    return true;
}

Sh4Translator::Key Sh4Translator::key_of(uint32_t pc) const {
    return Key{sh4_mode(core_.regs.fpscr)} << 32 | pc;
}

Sh4Translator::Translation& Sh4Translator::at(uint32_t pc) {
    const Key key = key_of(pc);
    Recent& recent = recent_[pc / 2 % recent_.size()];
    if (recent.key != key) recent = {key, &translations_[key]};
    return *recent.translation;
}

Sh4Translator::Translation* Sh4Translator::find_or_translate(uint32_t pc) {
    Translation& known = at(pc);
    if (is_valid(known)) return &known;
    // Don't count a visit at the start of a slice. A slice may begin anywhere, even in the middle of a loop.
    const bool slice_begins = core_.budget_ == core_.slice_;
    if (slice_begins) return nullptr;
    const uint32_t enough = visits_before_translation << std::min(known.changes, most_doublings);
    if (++known.visits < enough) return nullptr;
    known.visits = 0;
    return translate(pc) ? &at(pc) : nullptr;
}

bool Sh4Translator::is_valid(const Translation& translation) {
    return translation.code && is_unchanged(regions_[translation.region]);
}

bool Sh4Translator::is_unchanged(Region& region) {
    if (region.generation == core_.generation_) return true;
    const uint8_t* copy = region.copy.data();
    for (const auto [address, bytes] : region.sources) {
        if (std::memcmp(core_.memory_at(address), copy, bytes) != 0) {
            for (const Key key : region.entries) {
                translations_[key].code = nullptr;
                ++translations_[key].changes;
            }
            return false;
        }
        copy += bytes;
    }
    region.generation = core_.generation_;
    for (const auto [address, bytes] : region.sources) core_.guard_code(address, bytes);
    return true;
}

// --- Translating

// Main memory is the memory that holds the stack, or the code if there is no stack yet. If the stack moves to
// other memory, this function chooses main memory again, and drops all translations. It waits for a while
// first, because the stack may come back.
void Sh4Translator::choose_main_memory() {
    const auto& pages = core_.lookups_->read;
    const bool none_yet = shared_.main_memory.bytes == 0;
    uint32_t page = core_.regs.r[15] / page_size;
    if (none_yet && pages[page] == 0) page = core_.regs.pc / page_size;
    const uintptr_t entry = pages[page];
    if (entry == 0) return;
    if (!none_yet) {
        runs_with_other_stack_ = entry == core_.lookups_->main_memory ? 0 : runs_with_other_stack_ + 1;
        if (runs_with_other_stack_ < runs_before_other_main_memory) return;
        drop_all();
    }
    uint32_t first = page, end = page + 1;
    while (first > 0 && pages[first - 1] == entry) --first;
    while (end < pages.size() && pages[end] == entry) ++end;
    const uint32_t count = std::bit_floor(end - first);
    if (page >= first + count) first = end - count;
    shared_.main_memory = {first * page_size, count * page_size};
    if (entry != core_.lookups_->main_memory) core_.lookups_->set_main_memory(entry);
}

bool Sh4Translator::translate(uint32_t pc) {
    const auto is_translated = [this](uint32_t other_pc) {
        const auto known = translations_.find(key_of(other_pc));
        return known != translations_.end() && known->second.code;
    };
    const Sh4Region region = sh4_find_region(pc, code_around(pc), is_translated);
    if (region.runs.empty()) return false;
    Sh4CodeWriter writer(core_, buffer_, shared_, region, static_cast<uint32_t>(regions_.size()));
    if (!writer.write()) {
        drop_and_restart();
        return false;
    }
    add_region(region, writer);
    ++core_.statistics_.regions_translated;
    return true;
}

// Call this when there is no more room for code.
void Sh4Translator::drop_and_restart() {
    drop_all();
    ++core_.statistics_.drops;
}

// Returns the page that holds `pc`. The pages before and after it are included if they are also neighbours in
// host memory. The result ends before the board's hook, or begins after it, so that translated code never
// runs past the hook.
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
    if (hook >= start && hook < end) (hook > pc ? end : start) = hook > pc ? hook : hook + 2;
    return {start, {core_.memory_at(start), end - start}};
}

void Sh4Translator::add_region(const Sh4Region& region, const Sh4CodeWriter& written) {
    Region added{merge(written.sources()), {}, {}, core_.generation_};
    for (size_t i = 0; i < region.runs.size(); ++i) {
        const Sh4Region::Run& run = region.runs[i];
        added.entries.push_back(key_of(run.start));
        Translation& translation = at(run.start);
        translation.code = written.runs()[i].code;
        translation.door = written.runs()[i].door;
        translation.cycles = run.cycles;
        translation.region = static_cast<uint32_t>(regions_.size());
    }
    for (const auto [address, bytes] : added.sources) {
        const uint8_t* memory = core_.memory_at(address);
        added.copy.insert(added.copy.end(), memory, memory + bytes);
        core_.guard_code(address, bytes);
    }
    regions_.push_back(std::move(added));
}

// --- Doors

// Redirects the last exit from translated code: next time, it jumps directly to the translation of PC. Does
// nothing if this exit cannot be redirected. Returns false if there is no more room for code.
bool Sh4Translator::link_last_exit() {
    const uint32_t pc = core_.regs.pc;
    if (std::exchange(last_exit_key_, no_key) != key_of(pc)) return true;
    const uint8_t* door = door_to(at(pc), pc);
    if (!door) {
        drop_and_restart();
        return false;
    }
    if (last_exit_ == Sh4SharedCode::computed_exit) {
        auto& in_reach = core_.lookups_->doors[sh4_mode(core_.regs.fpscr)];
        in_reach[pc / 2 % in_reach.size()] = {pc, door};
    } else {
        buffer_.send_jump(shared_.exits[last_exit_].jump, door);
    }
    return true;
}

const uint8_t* Sh4Translator::door_to(Translation& translation, uint32_t pc) {
    if (translation.door) return translation.door;
    const auto number = static_cast<uint32_t>(shared_.doors.size());
    if (number == Sh4Lookups::most_doors) return nullptr;
    Sh4Emitter e(buffer_, core_);
    Label closed;
    e.pass_door(number, core_.generation_, closed);
    e.jmp(translation.code);
    e.bind(closed);
    e.mov(eax, number);
    e.jmp(shared_.open_door);
    translation.door = e.finish();
    if (translation.door) shared_.doors.push_back({pc, translation.door, translation.code});
    return translation.door;
}

const uint8_t* Sh4Translator::open_door(Sh4Translator& translator, uint32_t number) {
    const Sh4Door door = translator.shared_.doors[number];
    translator.core_.regs.pc = door.pc;
    Translation& translation = translator.at(door.pc);
    if (!translator.is_valid(translation)) return translator.leave_at_pc_;
    if (door.inside == translation.code) {
        translator.core_.lookups_->door_generations[number] = translator.core_.generation_;
    } else if (const uint8_t* other = translator.door_to(translation, door.pc)) {
        translator.buffer_.replace_by_jump(door.code, other);
    }
    return translation.code;
}

// --- Instructions that call the interpreter

const uint8_t* Sh4Translator::run_instruction(Sh4Translator& translator, uint32_t number,
                                              uint32_t jump_target) {
    const Sh4InstructionCall& call = translator.shared_.calls[number];
    Sh4Core& core = translator.core_;
    core.regs.pc = call.pc;
    core.budget_ += call.paid;
    const uint32_t next_pc = call.next == Sh4InstructionCall::computed ? jump_target : call.next;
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

// Called if an instruction's function returns anything other than Next. Makes the same checks as the run
// loop, and returns the host code that runs next. Returns leave_at_pc_ if the run loop has to take over.
const uint8_t* Sh4Translator::after_step(const Sh4InstructionCall& call, Key next) {
    const int32_t paid = call.paid - 1;
    if (core_.drop_blocks_ || core_.budget_ <= 0) return leave_at_pc_;
    if (!core_.ready()) {
        core_.attention_ = true;
        return leave_at_pc_;
    }
    if (key_of(core_.regs.pc) == next && core_.budget_ >= paid && is_unchanged(regions_[call.region])) {
        core_.budget_ -= paid;
        return call.resume;
    }
    const Translation& elsewhere = at(core_.regs.pc);
    return is_valid(elsewhere) && core_.budget_ >= elsewhere.cycles ? elsewhere.code : leave_at_pc_;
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
    shared_.call_instruction = write_call(&run_instruction);
    shared_.open_door = write_call(&open_door);
}

// Writes code that calls a function, with EAX as its second argument, and jumps to the address that the
// function returns.
template <class Function>
const uint8_t* Sh4Translator::write_call(Function function) {
    Sh4Emitter e(buffer_, core_);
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
