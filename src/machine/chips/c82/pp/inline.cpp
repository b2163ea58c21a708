#include "machine/chips/c82/pp/inline.h"

#include <array>
#include <cstddef>

#include "machine/chips/c82/memory_code.h"
#include "machine/chips/c82/pp/pp.h"

namespace ivra {

using namespace jit;
using namespace c82_pp;

using Transfer = C82PpTransfer;

// The data unit's code leaves these host registers alone:
//
//     given         the results of the transfers
//     moved         the result of a move
//     flags_before  SR's flags from before the calculation, for the instruction's condition
static constexpr Gp32 given[] = {r10d, r11d}, moved = r11d, flags_before = edi;
static constexpr Gp32 jump_target = r9d;  // holds the jump's target after the data unit's code has run

static constexpr Gp32 addresses[] = {r12d, r13d};

// --- Registers

// A register's offset in C82PpRegisters. Empty for SR, pc and registers whose value is calculated when it is
// read.
static std::optional<int64_t> offset_of(unsigned place) {
    static constexpr C82PpRegisters regs;
    const auto offset = [](const uint32_t& part) {
        return reinterpret_cast<const uint8_t*>(&part) - reinterpret_cast<const uint8_t*>(&regs);
    };
    if (place <= nowhere) return offset(regs.r[place]);
    if (place == sr_code || place == pc_code) return {};
    const C82PpControl* const control = find_c82_control(c82_pp_controls, place);
    const uint32_t* const value = control ? control->value_in(regs, place) : nullptr;
    return value ? std::optional(offset(*value)) : std::nullopt;
}

bool C82PpInlineForms::is_kept(unsigned place) {
    return offset_of(place).has_value();
}

Mem<32> C82PpInlineForms::reg(unsigned place) {
    return dword[rbx + *offset_of(place)];
}

// Registers that can't be written are always 0.
Value C82PpInlineForms::value_of(unsigned place) {
    if (place < general_count && place_to_write(static_cast<uint8_t>(place)) == nowhere) return {0};
    return {{}, reg(place)};
}

// True if give() can write to the register. False for LCTL, LRS and LRSE, which turn on loops, and for the
// registers that control packets and interrupts.
bool C82PpInlineForms::can_give(unsigned place) {
    const bool is_of_loop =
        ((place >= lc_code && place < lrse_code) || (place >= ls_code && place < le_code + 4u)) &&
        place % 4 != 3;
    return place <= nowhere || place == sr_code || place == mf_code || place == iprs_code || is_jump(place) ||
           is_of_loop;
}

// Writes code that sets a register. It leaves the host's flags unchanged, unless the register is SR.
void C82PpInlineForms::give(const C82PpInstruction& i, unsigned place, Gp32 from) {
    if (place == nowhere) return;
    if (is_jump(place)) return mov(jump_target, from);
    if (place == sr_code) return give_sr(i, from);
    mov(reg(place), from);
    if (place >= lr_code && place < lrse_code) mov(reg(place - lr_code + lc_code), from);
}

void C82PpInlineForms::give_sr(const C82PpInstruction& i, Gp32 from) {
    static constexpr auto by_ncvz = [] {
        std::array<uint32_t, 16> table{};
        for (uint32_t n = 0; n < table.size(); ++n) table[n] = kept_flags(n << status_z);
        return table;
    }();
    mov(edx, from);
    mov(eax, from);
    and_(eax, 0x1FF);
    mov(dword[rbx + static_cast<int64_t>(offsetof(C82PpRegisters, sr))], eax);
    shr(edx, status_z);
    mov(rcx, by_ncvz.data());
    mov(edx, dword[rcx + rdx * 4]);
    set_status(~i.status_kept, edx);
}

void C82PpInlineForms::align_sp(unsigned place) {
    if (place == c82_pp::sp) and_(reg(place), ~3u);
}

Cond C82PpInlineForms::test_condition(unsigned condition, Gp32 by_flags) {
    using Test = KeptFlags::Test;
    struct Row {
        Test test;
        bool is_opposite = false;
    };
    constexpr Row rows[] = {
        {},
        {Test::Positive},
        {Test::Higher, true},
        {Test::Higher},
        {Test::Less},
        {Test::LessEqual},
        {Test::Less, true},
        {Test::LessEqual, true},
        {Test::Carry},
        {Test::Carry, true},
        {Test::Zero},
        {Test::Zero, true},
        {Test::Overflow},
        {Test::Overflow, true},
        {Test::Negative},
        {Test::Negative, true},
    };
    const Row& row = rows[condition];
    const Cond cond = KeptFlags::test(*this, by_flags, row.test);
    return row.is_opposite ? !cond : cond;
}

// --- The execute stage

static bool reaches_memory(const Transfer& t) {
    return t.does != Transfer::Does::GiveAddress;
}

// False for commands and for accesses to most control registers, which are left to the interpreter.
bool C82PpInlineForms::has_execute_form(const C82PpInstruction& i) {
    if (!i.is_legal || !has_data_unit_form(i)) return false;
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        const Transfer& t = i.transfers[n];
        if (t.writes_register() ? !can_give(t.data) : !is_kept(t.data)) return false;
    }
    if (!i.moves) return true;
    const C82PpWord::Move& move = i.parts.move;
    return is_kept(place_to_read(move.from)) && can_give(place_to_write(move.to)) &&
           (i.moves_part || move.to != command_word);
}

// An instruction jumps by writing to pc or IPA. `all` is the number of these writes, and `certain` is the
// number of writes that don't depend on a condition.
struct Jumps {
    unsigned all = 0, certain = 0;

    explicit Jumps(const C82PpInstruction& i) {
        i.see_results([this](unsigned place, bool is_conditional) {
            all += is_jump(place);
            certain += is_jump(place) && !is_conditional;
        });
    }
};

bool C82PpInlineForms::write_execute(const C82PpInstruction& i, Label& otherwise) {
    if (!has_execute_form(i) || Jumps(i).all != 0) return false;
    carry_out(i, otherwise);
    return true;
}

bool C82PpInlineForms::write_jump_value(const C82PpInstruction& i, Label& otherwise) {
    const Jumps jumps(i);
    if (!has_execute_form(i) || jumps.all != 1 || jumps.certain != 1) return false;
    carry_out(i, otherwise);
    mov(ecx, jump_target);
    return true;
}

void C82PpInlineForms::carry_out(const C82PpInstruction& i, Label& otherwise) {
    take_flags(i, otherwise);
    find_places(i, otherwise);
    for (unsigned n = i.transfer_count; n-- > 0;) transfer(i, n);
    if (i.moves) load_moved(i);

    const auto& [first, second] = i.transfers;
    const bool move_varies = i.moves && i.parts.condition_for_transfer;
    const bool varies = i.condition != 0 && (first.needs_condition || second.needs_condition || move_varies);
    if (varies) mov(flags_before, flags);
    write_data_unit(i);
    const auto give_if = [&](bool needs_condition, unsigned place, Gp32 from) {
        Label done;
        if (needs_condition && varies) jcc(!test_condition(i.condition, flags_before), done, Reach::Short);
        give(i, place, from);
        align_sp(place);
        bind(done);
    };
    for (unsigned n = 0; n < i.transfer_count; ++n)
        if (i.transfers[n].writes_register())
            give_if(i.transfers[n].needs_condition, i.transfers[n].data, given[n]);
    if (i.moves) give_if(move_varies, place_to_write(i.parts.move.to), moved);
}

// dba and pba never change, so they are constants.
Value C82PpInlineForms::base_of(const Transfer& t) const {
    return t.base > nowhere ? Value{pp_.regs.r[t.base]} : value_of(t.base);
}

std::optional<uint32_t> C82PpInlineForms::known_address(const Transfer& t) const {
    if (!base_of(t).number || !value_of(t.index).number) return {};
    const uint32_t distance = t.offset_counts ? t.offset << t.shift : 0;
    return *base_of(t).number + (t.subtracts ? 0 - distance : distance);
}

// A PP's own memory has 4 KB at dba, 4 KB at dba + 0x8000 and 4 KB at pba. For addresses in this memory,
// `(address ^ dba) & own_memory_mask` is 0.
static constexpr uint32_t own_memory_mask = ~0x01008FFFu;

// Writes code that finds the host addresses for all transfers. If a transfer can't access memory directly,
// the code jumps to `otherwise`, and the interpreter runs the whole cycle. So this has to happen before any
// of the transfers.
void C82PpInlineForms::find_places(const C82PpInstruction& i, Label& otherwise) {
    // EBP must be unchanged if the code jumps to `otherwise`. With two transfers, the code can still jump
    // after it has subtracted cycles for a transfer. So it subtracts them from a copy of EBP.
    const Gp32 cycles_left = i.transfer_count == 2 ? esi : ebp;
    if (i.transfer_count == 2) mov(cycles_left, ebp);
    for (unsigned n = i.transfer_count; n-- > 0;) {
        const Transfer& t = i.transfers[n];
        if (!reaches_memory(t)) continue;
        if (const auto address = known_address(t); address && *address < C82::board_address) {
            if (uint8_t* const place = chip_.ram_at(*address & ~0u << t.size, C82::shared_reach)) {
                mov(Gp64(given[n]), place);
                if (t.goes_second && (*address ^ pp_.regs.r[dba]) & own_memory_mask) dec(cycles_left);
                continue;
            }
        }
        const bool writes = t.does == Transfer::Does::Store;
        write_c82_memory_place(*this, chip_, addresses[n],
                               {.size = t.size,
                                .writes = writes,
                                .waits = writes ? write_waits : read_waits,
                                .cycles_left = cycles_left},
                               otherwise);
        lea(Gp64(given[n]), rdx + rax);
        if (!t.goes_second) continue;
        Label is_own;
        mov(eax, addresses[n]);
        xor_(eax, pp_.regs.r[dba]);
        test(eax, own_memory_mask);
        jcc(Cond::Zero, is_own, Reach::Short);
        dec(cycles_left);
        bind(is_own);
    }
    if (i.transfer_count == 2) mov(ebp, cycles_left);
}

void C82PpInlineForms::transfer(const C82PpInstruction& i, unsigned number) {
    const Transfer& t = i.transfers[number];
    const Gp32 to = given[number];
    const Address place = Gp64(to);
    const bool is_signed = t.does == Transfer::Does::LoadSigned;
    switch (t.does) {
        case Transfer::Does::Load:
        case Transfer::Does::LoadSigned:
            if (t.size == 0) return is_signed ? movsx(to, byte[place]) : movzx(to, byte[place]);
            if (t.size == 1)
                movzx(to, word[place]);
            else
                mov(to, dword[place]);
            bswap(to);
            if (t.size == 1) shift(is_signed ? Shift::Sar : Shift::Shr, to, 16);
            return;
        case Transfer::Does::GiveAddress:
            if (t.size == 0) return movsx(to, Gp8(addresses[number]));
            if (t.size == 1) return movsx(to, Gp16(addresses[number]));
            return mov(to, addresses[number]);
        case Transfer::Does::Store: break;
    }
    if (t.data_is_pair && i.condition != 0) {
        const Cond holds = test_condition(i.condition);
        mov(ecx, reg(t.data & ~1u));
        cmovcc(holds, ecx, reg(t.data | 1u));
    } else {
        mov(ecx, value_of(t.data_is_pair ? t.data | 1u : t.data));
    }
    if (t.size == 0) return mov(byte[place], cl);
    bswap(ecx);
    if (t.size == 1) {
        shr(ecx, 16);
        mov(word[place], cx);
    } else {
        mov(dword[place], ecx);
    }
}

void C82PpInlineForms::load_moved(const C82PpInstruction& i) {
    const C82PpWord::Move& move = i.parts.move;
    const unsigned from = place_to_read(move.from);
    if (!i.moves_part || move.size > 1) return mov(moved, value_of(from));
    const unsigned bytes = 1u << move.size;
    const Address place = reg(from).address + (move.repeat ? 0 : move.item * bytes % 4);
    const bool is_signed = move.sign && !move.repeat;
    if (bytes == 1)
        is_signed ? movsx(moved, byte[place]) : movzx(moved, byte[place]);
    else
        is_signed ? movsx(moved, word[place]) : movzx(moved, word[place]);
    if (move.repeat) imul(moved, moved, bytes == 1 ? 0x01010101 : 0x00010001);
}

// --- The address stage

void C82PpInlineForms::write_addresses(const C82PpInstruction& i) {
    constexpr Gp32 moved_bases[] = {r8d, r9d};
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        const Transfer& t = i.transfers[n];
        const Gp32 to = t.offset_counts ? addresses[n] : moved_bases[n];
        if (const auto address = known_address(t); address && t.updated == nowhere) {
            mov(addresses[n], *address);
            continue;
        }
        mov(addresses[n], base_of(t));
        if (!t.offset_counts && t.updated == nowhere) continue;
        if (to != addresses[n]) mov(to, addresses[n]);
        const Alu op = t.subtracts ? Alu::Sub : Alu::Add;
        const Value index = value_of(t.index);
        if (index.number) {
            if (t.offset != 0) alu(op, to, t.offset << t.shift);
        } else if (t.shift == 0 && t.offset == 0) {
            alu(op, to, index);
        } else {
            mov(eax, index);
            if (t.offset != 0) add(eax, t.offset);
            if (t.shift != 0) shl(eax, t.shift);
            alu(op, to, GpOrMem<32>(eax));
        }
    }
    // If both transfers update the same base register, the first one wins. So its value is written last.
    for (unsigned n = i.transfer_count; n-- > 0;) {
        const Transfer& t = i.transfers[n];
        give(i, t.updated, t.offset_counts ? addresses[n] : moved_bases[n]);
        align_sp(t.updated);
    }
}

// Products don't matter here: they go to d registers, which no address uses.
bool C82PpInlineForms::disturbs_addresses(const C82PpInstruction& executing,
                                          const C82PpInstruction& addressing) {
    bool disturbs = false;
    executing.see_results([&](unsigned place, bool) {
        for (unsigned n = 0; n < addressing.transfer_count && place != nowhere; ++n) {
            const Transfer& t = addressing.transfers[n];
            disturbs |= place == t.base || place == t.index || place == t.updated;
        }
    });
    return disturbs;
}

}  // namespace ivra
