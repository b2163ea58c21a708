#include "machine/chips/c82/mp/translator.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace ivra {

using namespace jit;

namespace {

constexpr uint32_t buffer_bytes = 8 << 20;

}  // namespace

C82MpTranslator::C82MpTranslator(C82& chip) : Translator(buffer_bytes), chip_(chip), mp_(chip.mp()) {
    frame_.mp = &mp_;
}

template <class Write>
const uint8_t* C82MpTranslator::write(Write write) {
    C82MpCodeWriter writer(buffer_, chip_, shared_);
    write(writer);
    return writer.finish();
}

void C82MpTranslator::write_shared() {
    frame_.lookup_cache = {};
    shared_ = {};
    for (uint64_t address = C82::board_address; !shared_.memory && address >> 32 == 0; address += 1 << 20)
        shared_.memory = chip_.readable_at(static_cast<uint32_t>(address), C82::code_reach);
    enter_ = reinterpret_cast<decltype(enter_)>(write([](C82MpCodeWriter& writer) { writer.write_entry(); }));
    shared_.leave = write([](C82MpCodeWriter& writer) { writer.write_leave(); });
    shared_.leave_called = write([](C82MpCodeWriter& writer) { writer.write_leave_called(); });
    shared_.jump = write([](C82MpCodeWriter& writer) { writer.write_jump(); });
}

const uint8_t* C82MpTranslator::write_block(const uint64_t& place, Links& links) {
    return write(
        [&](C82MpCodeWriter& writer) { writer.write_block(Place::of(place), run_instruction, links); });
}

const uint8_t* C82MpTranslator::write_exit(const uint64_t& place) {
    return write([&](C82MpCodeWriter& writer) { writer.write_exit(Place::of(place)); });
}

// --- Running

bool C82MpTranslator::run_until(uint64_t time) {
    begin_run();
    C82MpRegisters& regs = mp_.regs;
    const uint64_t began = mp_.time_;
    frame_.end = std::min(time, mp_.next_timer_interrupt());
    if (began >= frame_.end || mp_.may_have_exception()) return false;
    const uint8_t* const code = find(Place{regs.pc, regs.next_pc, regs.slot_follows}.key());
    if (!code) return false;

    regs.slot_follows = false;
    frame_.cycles_left =
        static_cast<int32_t>(std::min<uint64_t>(frame_.end - began, std::numeric_limits<int32_t>::max()));
    frame_.end = began + static_cast<uint32_t>(frame_.cycles_left);
    enter_(&regs, code, &frame_);
    mp_.time_ = frame_.end - static_cast<int64_t>(frame_.cycles_left);
    const uint64_t changed = std::exchange(frame_.changed_place, C82MpFrame::no_place);
    if (changed != C82MpFrame::no_place) {
        frame_.lookup_cache.at(changed) = {};
        renew(changed);
    }
    return mp_.time_ != began;
}

const uint8_t* C82MpTranslator::find(uint64_t place) {
    auto& known = frame_.lookup_cache.at(place);
    if (known.place == place) return known.code;
    const uint8_t* const code = visit(place);
    if (code) known = {place, code};
    return code;
}

// Calls an instruction's function. Returns the remaining cycles, or 0 if translated code has to stop here.
int32_t C82MpTranslator::run_instruction(C82MpFrame& frame, C82MpFunction function, uint32_t word,
                                         uint32_t operand, uint32_t address, int32_t cycles_left) {
    C82::Mp& mp = *frame.mp;
    C82MpRegisters& regs = mp.regs;
    const uint32_t pc = regs.pc, next_pc = regs.next_pc;
    mp.address_ = address & ~3u;
    mp.in_slot_ = address & C82MpCodeWriter::slot_bit;
    mp.is_long_ = address & C82MpCodeWriter::long_bit;
    mp.began_ = frame.end - static_cast<uint32_t>(cycles_left);
    mp.time_ = mp.began_ + (mp.is_long_ ? 2 : 1);
    function(mp, word, operand);

    frame.cycles_left = static_cast<int32_t>(frame.end - mp.time_);
    const bool goes_on = regs.pc == pc && regs.next_pc == next_pc && !regs.slot_follows &&
                         !mp.may_have_exception() && mp.next_timer_interrupt() >= frame.end &&
                         !mp.translator_->is_stale();
    return goes_on ? frame.cycles_left : 0;
}

}  // namespace ivra
