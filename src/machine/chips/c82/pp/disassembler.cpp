/*
 * Turns a 64-bit instruction word into one line of text. The word is first taken apart into
 * fields, and all later steps read only these fields. The data unit's operation comes first, and
 * the parts that run beside it follow, each opened by " || ": up to two memory transfers, a
 * register move and the condition. A part that is absent yields an empty string, so the pieces can
 * simply be joined. Register names are also available on their own.
 */
#include "machine/chips/c82/pp/disassembler.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/text.h"
#include "machine/chips/c82/pp/registers.h"
#include "machine/chips/c82/pp/word.h"

namespace ivra {

using namespace c82_pp;

namespace {

using Word = C82PpWord;

constexpr const char* sizes[] = {".b", ".h", ".w", ".w"};

std::string source2(const Word& w) {
    switch (w.source2_is) {
        case Word::Source2::Small: return std::to_string(w.source2);
        case Word::Source2::Register: return c82_pp_register_name(d0 + w.source2);
        default: return "##" + hex(w.source2);
    }
}

std::string operation_name(const Word& w) {
    // Operations with a name of their own win. The rest get a systematic name, such as sum1.2 or,
    // with variant 3, sum1.2.3.
    const auto row = std::ranges::find_if(c82_pp_operation_names, [&](const C82PpOperationName& name) {
        return name.operation == w.operation && name.sums == w.sums && name.function == w.function;
    });
    if (row != c82_pp_operation_names.end()) return row->name;
    if (!w.sums) return format_text("bool%u.%02X", w.operation, w.function);
    const std::string name = format_text("sum%u.%u", w.operation, w.sum());
    return w.variant() == 0 ? name : name + "." + std::to_string(w.variant());
}

std::string data_unit(const Word& w) {
    const std::string to = c82_pp_register_name(w.destination), source1 = c82_pp_register_name(w.source1);
    if (w.unit == Word::Unit::Multiply) {
        const auto d = [](uint32_t number) { return c82_pp_register_name(d0 + number) + ", "; };
        return "mul" + std::to_string(w.operation) + " " + d(w.product) + d(w.factor1) + d(w.factor2) + to +
               ", " + source1 + ", " + c82_pp_register_name(d0 + w.source2);
    }
    // Source 2 selects the idle operation. The caller has already rejected 1 and values above 3,
    // so nop stands for 0 here.
    if (w.is_idle()) return w.source2 == 2 ? "ei" : w.source2 == 3 ? "di" : "nop";
    // A write to ipa jumps and a write to pc calls, as in write_control(), so these forms are
    // shown as branches.
    const bool gives_number = w.operation == 1 && !w.sums && w.function == c82_pp_gives_number;
    if (gives_number && w.has_long_number() && w.source1 == d0) {
        if (w.destination == ipa_code) return "jump " + hex(w.source2);
        if (w.destination == pc_code) return "call " + hex(w.source2);
        return "set " + to + ", " + hex(w.source2);
    }
    return operation_name(w) + " " + to + ", " + source1 + ", " + source2(w);
}

std::string transfer(const Word::Transfer& t, bool is_long) {
    if (!t.is_there()) return "";
    const char* const name = t.load ? t.sign_or_address ? "lds" : "ld" : t.sign_or_address ? "lea" : "st";
    const std::string base = t.place == 2 ? "dba" : t.place == 3 ? "pba" : c82_pp_register_name(t.base);
    // Scaling by a byte's size would change nothing, so the scale bit extends the offset instead:
    // a short offset of 5 becomes 13, a long one 32773.
    const bool scale_is_offset = t.scaled && t.size == 0 && t.has_number();
    std::string offset = t.has_number()
                             ? std::to_string(t.offset + (scale_is_offset ? is_long ? 0x8000 : 8 : 0))
                             : c82_pp_register_name(x0 + (t.base & 8) + t.offset);
    offset = (t.subtracts() ? " - " : " + ") + offset + (t.scaled && !scale_is_offset ? " *" : "");
    // An offset that does not count in the address stands behind the brackets.
    const std::string place =
        t.offset_counts() ? "[" + base + offset + (t.updates_base() ? "]!" : "]") : "[" + base + "]" + offset;
    return std::string(" || ") + name + sizes[t.size] + " " + c82_pp_register_name(t.data) + ", " + place;
}

std::string move(const Word::Move& m, C82PpLayout::Rest rest) {
    const std::string registers = c82_pp_register_name(m.to) + ", " + c82_pp_register_name(m.from);
    if (rest == C82PpLayout::Move) return " || mv " + registers;
    if (rest != C82PpLayout::PartMove) return "";
    if (m.repeat) return std::string(" || rep") + sizes[m.size] + " " + registers;
    return std::string(m.sign ? " || exts" : " || ext") + sizes[m.size] + " " + registers + ", " +
           std::to_string(m.item);
}

std::string condition(const Word& w) {
    std::string what, kept;
    if (w.condition_for_source) what += "s";
    if (w.condition_for_result) what += "r";
    if (w.condition_for_transfer) what += "t";
    // Runs from bit 3 down to bit 0, so that the flags appear in SR's order: a kept_flags of 1010
    // in binary gives "nv".
    for (unsigned flag = 4; flag-- > 0;) {
        if (bit(w.kept_flags, flag)) kept += "zvcn"[flag];
    }
    // Condition 0 always holds, so it is printed only if it governs something or flags are kept.
    if (w.condition == 0 && what.empty() && kept.empty()) return "";
    return std::string(" || if ") + c82_pp_conditions[w.condition] + (what.empty() ? "" : ":" + what) +
           (kept.empty() ? "" : "/" + kept);
}

}  // namespace

std::string c82_pp_register_name(uint32_t code) {
    constexpr const char* banks = "aaxxd";
    // The a and x registers fill two groups of eight codes each, hence the remainder of 16: code
    // 10 is a10. Codes outside the general registers and the control table become "r" and the
    // number.
    if (code < general_count) return banks[code / 8] + std::to_string(code < d0 ? code % 16 : code % 8);
    const C82PpControl* const control = find_c82_control(c82_pp_controls, code);
    return control ? control->name_of(code) : "r" + std::to_string(code);
}

std::string c82_pp_disassemble(uint64_t word) {
    const Word w = c82_pp_take_apart(word);
    if (w.unit == Word::Unit::Illegal || (w.is_idle() && (w.source2 == 1 || w.source2 > 3)))
        return format_text(".word 0x%016llx", static_cast<unsigned long long>(word));
    // A long number leaves no room for transfers or a move, so the layout is not consulted.
    if (w.has_long_number()) return data_unit(w) + condition(w);
    const C82PpLayout& layout = c82_pp_layouts[w.layout];
    return data_unit(w) + transfer(w.upper, layout.upper == C82PpLayout::Long) +
           transfer(w.lower, layout.lower == C82PpLayout::Long) + move(w.move, layout.rest) + condition(w);
}

}  // namespace ivra
