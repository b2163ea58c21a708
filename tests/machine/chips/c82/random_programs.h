// Random programs for all processors of a TMS320C82, as cases for lockstep.h. They are made of what real ones
// have, only in no sensible order: loops in loops, branches behind branches, commands, packets, interrupts
// and stores into code.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <random>
#include <vector>

#include "machine/chips/c82/lockstep.h"
#include "machine/chips/c82/mp_instructions.h"
#include "machine/chips/c82/pp_word.h"

namespace ivra {

class C82RandomPrograms {
public:
    enum Kind : uint8_t { Pps, Mp, All, Waiting };

    static LockstepCase make(Kind kind, uint64_t seed) { return C82RandomPrograms(kind, seed).case_; }

private:
    using Word = LockstepCase::Word;
    using Board = LockstepBoard;

    static constexpr uint32_t shared = Board::ram + 0x4000;  // data
    static constexpr uint32_t lists = 0x01010800;            // of packets

    struct Program {
        Word::Kind kind;
        uint32_t start, bytes;
        uint32_t address() const { return start; }
    };

    C82RandomPrograms(Kind kind, uint64_t seed) : random_(seed * 4 + kind) {
        case_.seed = seed;
        case_.period = pick({64, 256, 1000, 5000});
        case_.pps_run = kind != Mp;
        for (const unsigned n : {0, 1}) pp_[n] = place_program(n);
        mp_ = place_program(2);
        if (kind == Waiting) {
            for (const unsigned n : {0, 1}) write_waiting_pp(n);
            write_waiting_mp();
        } else {
            for (const unsigned n : {0, 1}) write_pp(n);
            if (kind == Pps) {
                case_.mp_start = mp_.start;
                put_mp(mp_.start, 0x00208000);  // bsr.a r0, to itself
            } else {
                write_mp();
            }
        }
        write_data();
        write_steps(kind);
    }

    // --- Numbers

    uint32_t any() { return static_cast<uint32_t>(random_()); }
    uint32_t below(uint32_t end) { return any() % end; }
    bool one_in(uint32_t count) { return below(count) == 0; }
    template <class T>
    T pick(std::initializer_list<T> values) {
        return std::data(values)[below(static_cast<uint32_t>(values.size()))];
    }
    // Small, large, and what lies at the ends of ranges.
    uint32_t number() {
        switch (below(8)) {
            case 0: return below(32);
            case 1: return pick({0u, 1u, ~0u, 0x80000000u, 0x7FFFFFFFu, 0xFFFFu, 0x8000u, 0xFFu, 0x80u});
            case 2: return 1u << below(32);
            case 3:
                return std::bit_cast<uint32_t>(static_cast<float>(static_cast<int32_t>(any()) >> below(31)));
            case 4: return (any() & 0x807FFFFF) | (100 + below(55)) << 23;  // floats around 1
            case 5: return (any() & 0x80700000) | (120 + below(12)) << 23;  // whose sums are exact
            default: return any() >> below(32);
        }
    }

    // --- Places

    // On the chip, in the chip's map, or behind the bus. One may lie across a boundary.
    Program place_program(unsigned number) {
        const uint32_t bytes = number == 2 ? 4 * (6 + below(100)) : 8 * (6 + below(50));
        const Word::Kind kind = number == 2 ? Word::Mp : Word::Pp;
        if (case_.seed % 32 == number)
            return {kind, pick({Board::slow_ram, 0x9000u, 0xA000u}) - (bytes / 2 & ~7u), bytes};
        const uint32_t block = pick({0, 0, 0, 0, 1, 1, 2, 3});
        const uint32_t start =
            block == 0   ? Board::ram + 0x1000 * number
            : block == 1 ? pick({0x8000u, 0x9000u, 0x01000000u, 0x01001000u}) + 0x200 + 0x400 * number
            : block == 2 ? Board::slow_ram + 0x1000 * number
                         : Board::rom + 0x1000 * number;
        return {kind, start + 8 * below(4), bytes};
    }
    static constexpr uint32_t pointers = 0x180;  // in each PP's memory: eight addresses, eight small numbers
    static constexpr uint32_t targets = 0x1C0;   // and four of its instructions, with flags of pc

    uint32_t in_code(const Program& program) { return program.start + below(program.bytes); }
    uint32_t in_any_code() { return in_code(pick({pp_[0], pp_[1], mp_})); }
    // A number that an instruction gives to a register. Whatever is written there, the program is sound.
    static uint32_t number_in(const Program& program) {
        return program.start + (program.kind == Word::Mp ? 4 : 12);
    }
    uint32_t place_to_change() {
        if (one_in(changes_often_ ? 200 : 12)) return in_any_code() & ~3u;
        if (!numbers_.empty() && one_in(2)) return numbers_[below(static_cast<uint32_t>(numbers_.size()))];
        return number_in(pick({pp_[0], pp_[1], mp_}));
    }
    // Where a processor (2: the MP) has its data.
    uint32_t data_place(unsigned processor) {
        const uint32_t own = processor == 2 ? pick({0x01010400u, 0x01810100u}) : processor << 12 | 0x100;
        if (one_in(60)) return place_to_change();
        switch (below(15)) {
            case 0:
            case 1: return Board::slow_ram + 0x3800 + below(256);
            case 2: return Board::device + 8 * below(3);
            case 3: return own ^ (processor == 2 ? 0 : 0x1000);
            case 4: return 0x8100 + below(64);
            case 5:
            case 6:
            case 7:
            case 8: return shared + below(64);
            default: return own + below(64);
        }
    }

    void put(Word::Kind kind, uint32_t address, uint64_t value) {
        case_.words.push_back({kind, address, value});
    }
    void put_mp(uint32_t address, uint32_t value) { put(Word::Mp, address, value); }

    // --- Parallel processors

    static constexpr uint8_t set_function = 0xF0;

    // Gives a long number to a register, or jumps.
    uint64_t set(uint8_t destination, uint32_t value, uint8_t condition = 0) {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        word.operation = 1;
        word.function = set_function;
        word.source2_is = C82PpWord::Source2::Long;
        word.source2 = value;
        word.destination = destination;
        word.condition = condition;
        return c82_pp_put_together(word);
    }
    uint8_t d_register() { return static_cast<uint8_t>(c82_pp::d0 + below(8)); }
    uint8_t pp_condition() { return static_cast<uint8_t>(one_in(3) ? 0 : below(16)); }

    C82PpWord::Transfer transfer(bool is_upper, C82PpLayout::Offset offset) {
        C82PpWord::Transfer t{.data = d_register(),
                              .base = static_cast<uint8_t>((one_in(10) ? 6 : below(5)) + (is_upper ? 0 : 8))};
        t.mode = static_cast<uint8_t>(4 + below(12));
        t.load = !one_in(3);
        t.sign_or_address = one_in(t.load ? 3 : 8);
        t.size = static_cast<uint8_t>(below(4));
        t.scaled = one_in(3);
        t.offset = static_cast<uint16_t>(offset == C82PpLayout::Long && one_in(3) ? below(64) : below(8));
        if (one_in(8)) t.place = static_cast<uint8_t>(2 + below(2));
        if (one_in(100)) t.data = static_cast<uint8_t>(below(64));
        return t;
    }

    uint64_t pp_instruction() {
        C82PpWord word;
        word.unit = one_in(8) ? C82PpWord::Unit::Multiply : C82PpWord::Unit::Alu;
        word.operation = static_cast<uint8_t>(below(word.unit == C82PpWord::Unit::Alu ? 8 : 16));
        word.sums = one_in(2);
        word.function = static_cast<uint8_t>(any());
        if (one_in(2)) {
            const C82PpOperationName& row = c82_pp_operation_names[below(7)];
            word.operation = row.operation, word.sums = row.sums, word.function = row.function;
        }
        if (one_in(5)) word.operation = 0, word.sums = true, word.function = 0;  // only what stands beside it
        word.destination = d_register();
        word.source1 = d_register();
        word.source2 = below(8);
        if (word.unit == C82PpWord::Unit::Alu) {
            word.source2_is = pick({C82PpWord::Source2::Small, C82PpWord::Source2::Register,
                                    C82PpWord::Source2::Register, C82PpWord::Source2::Long});
            if (word.source2_is == C82PpWord::Source2::Small) word.source2 = below(32);
            if (word.source2_is == C82PpWord::Source2::Long) word.source2 = number();
        }
        word.product = static_cast<uint8_t>(below(8));
        word.factor1 = static_cast<uint8_t>(below(8));
        word.factor2 = static_cast<uint8_t>(below(8));
        if (word.is_idle()) word.source2 = pick({0u, 0u, 0u, 0u, 2u, 3u});

        word.layout = static_cast<uint8_t>(below(10));
        const C82PpLayout& layout = c82_pp_layouts[word.layout];
        if (layout.upper != C82PpLayout::None) word.upper = transfer(true, layout.upper);
        if (layout.lower != C82PpLayout::None) word.lower = transfer(false, layout.lower);
        word.move.to = d_register();
        word.move.from = d_register();
        if (layout.rest == C82PpLayout::Move) word.move.from = static_cast<uint8_t>(below(128));
        if (one_in(4))
            word.move.to =
                pick<uint8_t>({c82_pp::x0 + 1, c82_pp::x0 + 9, c82_pp::command_word, 41, 42, 60, 61});
        word.move.item = static_cast<uint8_t>(below(4));
        word.move.size = static_cast<uint8_t>(below(4));
        word.move.sign = one_in(2);
        word.move.repeat = one_in(4);
        if (layout.rest == C82PpLayout::Banks && one_in(2)) word.source1 = static_cast<uint8_t>(below(128));
        if (layout.rest == C82PpLayout::Banks && one_in(8))
            word.destination = static_cast<uint8_t>(below(64));
        word.condition = pp_condition();
        word.condition_for_source = one_in(4);
        word.condition_for_result = one_in(3);
        word.condition_for_transfer = one_in(3);
        if (one_in(3)) word.kept_flags = static_cast<uint8_t>(below(16));
        return c82_pp_put_together(word);
    }

    // One or more instructions at a place of a program, and what they set up for those behind them.
    void write_pp(unsigned number) {
        const Program& program = pp_[number];
        const uint32_t count = program.bytes / 8;
        std::vector<uint64_t> words;
        const auto here = [&](uint32_t more) {
            return program.start + 8 * (static_cast<uint32_t>(words.size()) + more);
        };
        words.push_back(pp_instruction());
        words.push_back(set(d_register(), this->number()));  // number_in()
        while (words.size() + 3 < count) {
            if (changes_often_ && one_in(6)) {
                change_program(words, number);
                continue;
            }
            const auto loop = static_cast<uint8_t>(below(3));
            switch (below(40)) {
                case 0:  // a jump, seldom out of the program
                case 1:
                case 2:
                    words.push_back(set(pick({c82_pp::ipa_code, c82_pp::ipa_code, c82_pp::pc_code}),
                                        one_in(20) ? in_any_code() : in_code(program), pp_condition()));
                    break;
                case 3:  // a loop; the end may lie behind another one's, or before its start
                case 4:
                    words.push_back(set(116 + loop, here(3 + below(8))));
                    words.push_back(set(108 + loop, below(6)));
                    break;
                case 5: words.push_back(set(104 + loop, below(10))); break;  // a loop of one instruction
                case 6: words.push_back(set(static_cast<uint8_t>(pick({96, 100}) + loop), below(5))); break;
                case 7:
                    words.push_back(set(static_cast<uint8_t>(pick({112, 116}) + loop), in_code(program)));
                    break;
                case 8: words.push_back(set(63, any())); break;                                  // lctl
                case 9: words.push_back(set(41, any() & 0xF00001FF)); break;                     // sr
                case 10: words.push_back(set(60, any())); break;                                 // inten
                case 11: words.push_back(set(61, any())); break;                                 // intflg
                case 12: words.push_back(set(62, pick({0x10000000u, 0x90000000u, 0u}))); break;  // comm
                case 13:
                case 14: {  // addresses again
                    const auto base = static_cast<uint8_t>(below(5) + 8 * below(2));
                    words.push_back(set(base, data_place(number)));
                    break;
                }
                case 15: words.push_back(set(static_cast<uint8_t>(c82_pp::x0 + below(16)), below(16))); break;
                case 16:
                case 17:
                case 18:
                    numbers_.push_back(here(0) + 4);
                    words.push_back(set(d_register(), this->number()));
                    break;
                case 19:
                    words.push_back(set(d_register(), command_of_pp()));
                    words.push_back(move(c82_pp::command_word, static_cast<uint8_t>(c82_pp::d0 + below(8))));
                    break;
                case 20: words.push_back(one_in(2) ? jump_to_register() : jump_to_loaded()); break;
                case 21:
                case 22:
                case 23: words.push_back(change_address()); break;
                case 24: change_program(words, number); break;
                default: words.push_back(one_in(2000) ? random_() : pp_instruction());
            }
        }
        words.resize(count - 3);
        // Again, also for those that come here in the slots of a jump.
        for (unsigned n = 0; n < 3; ++n) {
            words.push_back(set(c82_pp::ipa_code, program.start));
            words.push_back(pp_instruction());
            words.push_back(pp_instruction());
        }
        write_pp(number, words);
    }
    void change_program(std::vector<uint64_t>& words, unsigned number) {
        words.push_back(set(4, place_to_change()));
        words.push_back(pp_instruction());
        words.push_back(store(d_register(), 4));
        words.push_back(set(4, data_place(number)));
    }
    // Address and index registers get other values that lead somewhere.
    uint64_t change_address() {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        const auto base = static_cast<uint8_t>(below(5) + 8 * below(2));
        const auto index = static_cast<uint8_t>(c82_pp::x0 + below(16));
        const C82PpOperationName& row = c82_pp_operation_names[below(3)];  // add, sub, and
        word.operation = row.operation, word.sums = row.sums, word.function = row.function;
        word.layout = 2;  // with banks
        word.condition = pp_condition();
        word.condition_for_result = one_in(3);
        word.source2 = below(32);
        switch (below(4)) {
            case 0:  // add a1, a1, 4
                word.operation = 7, word.sums = true, word.function = pick<uint8_t>({0x50, 0x05});
                word.destination = word.source1 = base;
                return c82_pp_put_together(word);
            case 1:  // and x1, d3, 5
                word.operation = 7, word.sums = false, word.function = 0xA0;
                word.destination = index, word.source1 = d_register();
                return c82_pp_put_together(word);
            default:  // ld.w a1, [dba + 0x180]
                word.destination = d_register(), word.source1 = d_register();
                word.layout = 5;
                word.upper = {.mode = 10,
                              .load = true,
                              .size = 2,
                              .scaled = true,
                              .data = one_in(2) ? base : index,
                              .base = 7,
                              .place = 2,
                              .offset = static_cast<uint16_t>(pointers / 4 + below(8))};
                if (word.upper.data == index) word.upper.offset += 8;
                return c82_pp_put_together(word);
        }
    }
    uint64_t jump_to_register() {
        return move(pick({c82_pp::ipa_code, c82_pp::pc_code}), pick<uint8_t>({4, 12, 59}));
    }
    // From a table. The lowest bits of the offset tell which flags of pc come with the address.
    uint64_t jump_to_loaded() {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        word.sums = true;
        word.layout = 3;
        word.lower = {.mode = 10,
                      .load = true,
                      .size = 2,
                      .data = pick({c82_pp::ipa_code, c82_pp::pc_code}),
                      .base = 15,
                      .place = 2,
                      .offset = static_cast<uint16_t>(targets + below(16))};
        return c82_pp_put_together(word);
    }
    uint64_t move(uint8_t to, uint8_t from) {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        word.sums = true;
        word.move = {.to = to, .from = from};
        word.condition = pp_condition();
        word.condition_for_transfer = one_in(2);
        return c82_pp_put_together(word);
    }
    uint32_t command_of_pp() {
        return (one_in(8) ? 1u << 30 : 0) | 1u << 13 | pick({1u, 2u, 0x100u, 0x103u});
    }

    void write_pp(unsigned number, const std::vector<uint64_t>& words) {
        const Program& program = pp_[number];
        for (uint32_t address = program.start; const uint64_t word : words) {
            put(Word::Pp, address, word);
            address += 8;
        }
        C82PpRegisters& regs = case_.pp[number];
        for (uint8_t code = 0; code < c82_pp::general_count; ++code) {
            if (c82_pp::place_to_write(code) != code) continue;
            const bool is_index = code >= c82_pp::x0 && code < c82_pp::d0;
            regs.r[code] = code < c82_pp::x0 ? data_place(number) : is_index ? below(16) : this->number();
        }
        regs.r[c82_pp::sp] = number << 12 | 0x800;
        regs.r[4] = in_code(program);
        regs.r[12] = in_code(program);
        regs.iprs = in_code(program);
        regs.inten = one_in(2) ? any() : 0;
        regs.mf = any();
        regs.sr = any() & 0xF00001FF;
        // Both may run the same program.
        const uint32_t start = number == 1 && one_in(6) ? in_code(pp_[0]) & ~7u : program.start;
        case_.pp_start[number] = start | (one_in(2) ? c82_pp::interrupts_let_in : 0);
        // Where interrupts and a reset lead.
        for (uint32_t vector = 0; vector < 32; ++vector) {
            const uint32_t mode = one_in(3) ? c82_pp::interrupts_let_in : 0;
            put(Word::Data, (0x01000180 | number << 12) + 4 * vector, (in_code(program) & ~7u) | mode);
        }
    }

    // --- The master processor

    static constexpr uint32_t first_base = 16;  // r16 to r23 hold addresses, r24 to r26 those of code

    // r27 holds that of the TC's registers, r28 to r30 count rounds, r31 is all ones.

    uint32_t result_register() { return one_in(200) ? below(32) : 1 + below(15); }
    uint32_t source_register() { return below(24); }

    // In any form that it has.
    void mp_operation(std::vector<Word>& words, uint32_t opcode, uint32_t d, uint32_t n, uint32_t small,
                      uint32_t large) {
        const uint32_t fields = d << 27 | n << 22;
        const bool is_single = opcode >= 112 && one_in(2);
        const uint32_t bits = is_single ? 0 : any() & 0xFE0;  // of scales, types and masks
        switch (below(3)) {
            case 0:
                if ((opcode << 15 & 0x00300000) != 0x00300000 && opcode < 96) {
                    words.push_back({Word::Mp, 0, fields | opcode << 15 | (small & 0x7FFF)});
                    return;
                }
                [[fallthrough]];
            case 1:
                words.push_back({Word::Mp, 0,
                                 fields | 0x00300000 | opcode << 13 | (bits & ~0x1000u) | source_register()});
                return;
            default:
                words.push_back(
                    {Word::MpLong, 0, uint64_t{fields | 0x00301000 | opcode << 13 | bits} << 32 | large});
        }
    }

    void mp_instruction(std::vector<Word>& words, uint32_t address) {
        const uint32_t d = result_register(), n = source_register();
        if (changes_often_ && one_in(6)) {
            numbers_.push_back(address + 4);
            mp_long(words, 89, d, d, number());
            mp_long(words, 23, 23, 0, place_to_change());
            mp_short(words, 50, d, 23, 0);
            return mp_long(words, 23, 23, 0, data_place(2));
        }
        const auto offset = [&](uint32_t target) {
            return static_cast<uint32_t>(static_cast<int32_t>(target - address) / 4);
        };
        const uint32_t target = one_in(12) ? in_code(mp_) & ~3u : address + 4 * (1 + below(10));
        const uint32_t branch = offset(std::min(target, mp_.start + mp_.bytes));
        switch (below(32)) {
            case 0:
            case 1:
            case 2:
            case 3:
            case 4:
            case 5: {  // conditional branches
                const uint32_t opcode = 72 + below(6);
                return mp_short(words, opcode, below(32), n, branch);
            }
            case 6: return mp_short(words, pick({64u, 65u}), result_register(), 0, branch);
            case 7:
                words.push_back({Word::Mp, 0, result_register() << 27 | (24 + below(3)) << 22 | 68u << 15});
                return;
            case 8:
            case 9:
            case 10:
            case 11:
            case 12: {  // loads and stores near the bases
                const uint32_t opcode = pick({32u, 33u, 34u, 34u, 34u, 35u, 36u, 38u, 40u, 41u, 44u, 45u, 48u,
                                              49u, 50u, 50u, 51u, 54u, 52u});
                return mp_short(words, opcode, d, first_base + below(8), below(12) * pick({1u, 2u, 4u, 4u}));
            }
            case 13: {  // with a register that may be anything
                const uint32_t opcode = 32 + below(30);
                return mp_operation(words, opcode, d, first_base + below(8), below(64),
                                    one_in(4) ? any() : below(64));
            }
            case 14:
            case 15:  // a base again
                return mp_long(words, 23, first_base + below(8), 0, data_place(2));
            case 16:
                if (one_in(2)) return mp_control(words);
                mp_long(words, 23, 23, 0, place_to_change());
                mp_short(words, 50, d, 23, 0);
                return mp_long(words, 23, 23, 0, data_place(2));
            case 17:
            case 18:
            case 19: return mp_operation(words, 112 + below(8), d, n, 0, number());
            case 20: return mp_operation(words, 96 + below(8), d, n, 0, number());
            case 21: return mp_operation(words, 8 + below(8), d, n, any(), any());
            case 22: return mp_operation(words, 120 + below(2), d, n, 0, number());
            case 23:
                if (one_in(30)) {
                    words.push_back({Word::Mp, 0, any()});
                    return;
                }
                [[fallthrough]];
            default:
                return mp_operation(
                    words, pick({17u, 18u, 20u, 22u, 23u, 24u, 25u, 27u, 29u, 30u, 80u, 88u, 89u, 90u, 91u}),
                    d, n, any(), number());
        }
    }
    static void mp_short(std::vector<Word>& words, uint32_t opcode, uint32_t d, uint32_t n, uint32_t value) {
        words.push_back({Word::Mp, 0, d << 27 | n << 22 | opcode << 15 | (value & 0x7FFF)});
    }
    static void mp_long(std::vector<Word>& words, uint32_t opcode, uint32_t d, uint32_t n, uint32_t value) {
        words.push_back(
            {Word::MpLong, 0, uint64_t{d << 27 | n << 22 | 0x00301000 | opcode << 13} << 32 | value});
    }

    // With them come floats. Most programs let no interrupts of these in.
    uint32_t interrupts_on() { return (any() & (one_in(3) ? ~0u : ~0xECu)) | 1; }

    // Control registers, commands and traps.
    void mp_control(std::vector<Word>& words) {
        constexpr uint32_t pktreq = 13, tcount = 14, tscale = 15, intpen = 4, ie = 6;
        switch (below(11)) {
            case 0:
            case 1:
                return mp_short(words, 4, result_register(), 0,
                                pick({0u, 1u, 2u, 4u, 6u, 8u, 10u, 13u, 14u, 16u, 17u}));
            case 2:  // interrupts, with floats on
                mp_long(words, 23, 15, 0, interrupts_on());
                return mp_short(words, 5, below(16), 15, pick({ie, ie, intpen}));
            case 3:
                mp_long(words, 23, 15, 0, 20 + below(500));
                return mp_short(words, 5, 0, 15, pick({tcount, tscale, tscale}));
            case 4:
                mp_long(words, 23, 15, 0, pick({1u, 1u, 9u, 17u}));
                return mp_short(words, 5, 0, 15, pktreq);
            case 5:
                return mp_short(words, 5, result_register(), source_register(),
                                pick({32u, 33u, 0x4000u, 0x4001u, 0x4002u, 8u}));
            case 6: return mp_short(words, 6, 0, 0, pick({0u, 0u, 0u, 1u}));  // back from an interrupt
            case 7:
                return mp_short(words, 2, 0, 0, 1u << 13 | pick({1u, 2u, 3u, 0x100u}) | pick({0u, 1u << 14}));
            case 8:
                return mp_long(words, 2, 0, 0,
                               pick({1u, 2u, 3u, 0x100u}) | 1u << pick({13, 14, 29, 29, 29, 29, 30, 31}));
            case 9:  // on as a user
                mp_long(words, 23, 15, 0, (in_code(mp_) & ~3u) | 3);
                mp_short(words, 5, 0, 15, 0);
                return mp_short(words, 6, 0, 0, 0);
            default: return mp_short(words, 1, below(2), 0, below(40));
        }
    }

    void write_mp() {
        struct Loop {
            uint32_t start, counter;
        };
        std::vector<Loop> loops;
        uint32_t address = mp_.start;
        std::vector<Word> words;
        const auto write = [&] { address = write_mp(address, std::exchange(words, {})); };
        const auto branch_to = [&](uint32_t opcode, uint32_t condition, uint32_t n, uint32_t target) {
            mp_short(words, opcode, condition, n,
                     static_cast<uint32_t>(static_cast<int32_t>(target - address) / 4));
            write();
        };
        mp_long(words, 23, 1 + below(15), 0, number());  // number_in()
        write();
        while (address < mp_.start + mp_.bytes || !loops.empty()) {
            if (loops.size() < 3 && one_in(8) && address < mp_.start + mp_.bytes) {
                const auto counter = static_cast<uint32_t>(28 + loops.size());
                mp_short(words, 23, counter, 0, 1 + below(12));
                write();
                loops.push_back({address, counter});
            }
            mp_instruction(words, address);
            write();
            if (loops.empty() || !one_in(7)) continue;
            const Loop loop = loops.back();
            loops.pop_back();
            mp_short(words, 89, loop.counter, loop.counter, 0x7FFF);
            write();
            branch_to(pick({76u, 77u}), 0x11, loop.counter, loop.start);  // gt0.w
        }
        branch_to(65, 0, 0, mp_.start);
        mp_.bytes = address - mp_.start;
        set_up_mp();
    }
    uint32_t write_mp(uint32_t address, const std::vector<Word>& words) {
        for (const Word& word : words) {
            put(word.kind, address, word.value);
            address += word.kind == Word::MpLong ? 8 : 4;
        }
        return address;
    }
    void set_up_mp() {
        case_.mp_start = mp_.start;
        case_.mp_interrupts = one_in(4) ? 0 : interrupts_on();
        case_.mp_timer = 50 + below(2000);
        for (uint32_t n = 1; n < 31; ++n)
            case_.mp[n] = n < first_base || n >= 28 ? number() : n < 24 ? data_place(2) : in_code(mp_) & ~3u;
        case_.mp[27] = 0x01820000;
        case_.mp[31] = ~0u;
        // Most exceptions and interrupts lead to a program that returns.
        const uint32_t handler = (mp_.start + mp_.bytes + 0x10) & ~3u;
        std::vector<Word> words;
        mp_short(words, 50, 31, 27, 12);  // the TC has no fault any more,
        mp_short(words, 5, 0, 31, 4);     // and no interrupt is left
        mp_short(words, 6, 0, 0, 1);      // back to the instruction that it came before,
        mp_short(words, 6, 0, 0, 0);      // and to the next one
        mp_short(words, 23, 0, 0, 0);
        write_mp(handler, words);
        constexpr uint32_t first_trap = 32;  // Those leave out their instruction.
        for (uint32_t vector = 0; vector < 40; ++vector) {
            const uint32_t usual = vector < first_trap ? handler : handler + 12;
            put(Word::Data, 0x01010180 + 4 * vector, one_in(12) ? in_code(mp_) & ~3u : usual);
        }
    }

    // --- Programs that wait for each other

    static constexpr uint32_t flags = shared + 0x20;  // eight words, which programs set and wait for

    uint32_t flag(unsigned processor) {
        switch (below(10)) {
            case 0: return processor == 2 && one_in(2) ? 0x01820000 + 4 * below(4) : Board::device;
            case 1: return Board::device + 8;
            case 2: return Board::slow_ram + 0x3800 + 4 * below(2);
            case 3:
            case 4: return 0x100 + 4 * below(4);
            case 5: return processor == 2 ? 0x01010300 : 0x1100;
            default: return flags + 4 * below(8);
        }
    }

    // Each loop loads, calculates what it did the last time, too, and goes on when something changes. Then it
    // tells others, and comes to the next loop.
    void write_waiting_pp(unsigned number) {
        std::vector<uint64_t> words;
        const Program& program = pp_[number];
        const uint32_t loops = 1 + below(3);
        const auto here = [&] { return program.start + 8 * static_cast<uint32_t>(words.size()); };
        const auto load = [&](uint8_t to, uint8_t base, uint8_t size) {
            C82PpWord word;
            word.unit = C82PpWord::Unit::Alu;
            word.sums = true;
            word.layout = base < 8 ? 8 : 4;
            C82PpWord::Transfer t{.mode = 10, .load = true, .size = size, .data = to, .base = base};
            (base < 8 ? word.upper : word.lower) = t;
            return c82_pp_put_together(word);
        };
        for (uint32_t loop = 0; loop < loops; ++loop) {
            if (one_in(6)) {  // some only take their time
                words.push_back(set(static_cast<uint8_t>(104 + below(3)), below(200)));
                for (unsigned n = 0; n < 3; ++n) words.push_back(pure_pp_instruction());
            }
            const uint32_t start = here();
            const uint8_t expected = pick<uint8_t>({7, 0, 3});  // among the d registers
            const bool while_equal = !one_in(3);
            const auto base = static_cast<uint8_t>(1 + below(4) + 8 * below(2));
            const uint32_t asked = flag(number);
            const bool asks_twice = one_in(3);
            words.push_back(set(base, asked));
            if (asks_twice) words.push_back(set(0, one_in(2) ? asked : flag(number)));
            for (uint32_t n = below(one_in(15) ? 70 : 4); n-- > 0;) words.push_back(pure_pp_instruction());
            words.push_back(one_in(8) ? move_always(c82_pp::d0 + 1, 62)
                                      : load(c82_pp::d0 + 1, base, 2));  // comm
            for (uint32_t n = below(3); n-- > 0;) words.push_back(pure_pp_instruction());
            if (asks_twice) words.push_back(load(c82_pp::d0 + 4, 0, 2));
            words.push_back(operation("xor", c82_pp::d0 + 2, c82_pp::d0 + 1, expected));
            if (!one_in(8)) words.push_back(set(c82_pp::ipa_code, start, while_equal ? 10 : 11));
            words.push_back(pure_pp_instruction());
            words.push_back(pure_pp_instruction());
            // It is over: now another value counts.
            words.push_back(while_equal ? move_always(c82_pp::d0 + expected, c82_pp::d0 + 1)
                                        : operation("add", c82_pp::d0 + expected, c82_pp::d0 + 1, 8));
            words.push_back(set(4, one_in(6) ? place_to_change() : flag(number)));
            words.push_back(operation("add", c82_pp::d0 + 6, c82_pp::d0 + 6, 8));
            words.push_back(store(pick<uint8_t>({c82_pp::d0 + 6, c82_pp::d0 + 7}), 4));
            if (one_in(4)) words.push_back(set(62, 0x10000000));
            if (one_in(4)) {
                words.push_back(set(c82_pp::d0 + 5, command_of_pp()));
                words.push_back(move_always(c82_pp::command_word, c82_pp::d0 + 5));
            }
        }
        words.push_back(set(c82_pp::ipa_code, program.start));
        words.push_back(pure_pp_instruction());
        words.push_back(pure_pp_instruction());
        pp_[number].bytes = 8 * static_cast<uint32_t>(words.size());
        write_pp(number, words);
        case_.pp[number].r[c82_pp::d0 + 7] = 0;
    }
    uint64_t move_always(uint8_t to, uint8_t from) {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        word.sums = true;
        word.move = {.to = to, .from = from};
        return c82_pp_put_together(word);
    }
    uint64_t store(uint8_t from, uint8_t base) {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        word.sums = true;
        word.layout = 8;
        word.upper = {.mode = 10, .size = 2, .data = from, .base = base};
        return c82_pp_put_together(word);
    }
    // With a register as its second source, or 8 for the number 1.
    uint64_t operation(std::string_view name, uint8_t destination, uint8_t source1, uint8_t source2) {
        C82PpWord word;
        word.unit = C82PpWord::Unit::Alu;
        const auto row = std::ranges::find(c82_pp_operation_names, name, &C82PpOperationName::name);
        word.operation = row->operation, word.sums = row->sums, word.function = row->function;
        word.destination = destination, word.source1 = source1;
        word.source2_is = source2 < 8 ? C82PpWord::Source2::Register : C82PpWord::Source2::Small;
        word.source2 = source2 < 8 ? source2 : 1;
        return c82_pp_put_together(word);
    }
    // Gives the same each time.
    uint64_t pure_pp_instruction() {
        switch (below(4)) {
            case 0: return 0x8800000000104100;  // nop
            case 1: return set(c82_pp::d0 + 4, any());
            case 2: return move_always(c82_pp::x0 + 2, c82_pp::d0 + 7);
            default: return operation(pick({"add", "xor", "and"}), c82_pp::d0 + 4, c82_pp::d0 + 6, 7);
        }
    }

    void write_waiting_mp() {
        uint32_t address = mp_.start;
        const auto add = [&](auto write) {
            std::vector<Word> words;
            write(words);
            address = write_mp(address, words);
        };
        const auto branch = [&](uint32_t opcode, uint32_t condition, uint32_t n, uint32_t target) {
            add([&](auto& words) {
                mp_short(words, opcode, condition, n,
                         static_cast<uint32_t>(static_cast<int32_t>(target - address) / 4));
            });
        };
        const uint32_t loops = 1 + below(4);
        for (uint32_t loop = 0; loop < loops; ++loop) {
            const uint32_t start = address, expected = pick({7u, 8u, 13u, 14u});
            const bool while_equal = !one_in(3);
            add([&](auto& words) { mp_long(words, 23, 16, 0, flag(2)); });
            for (uint32_t n = below(one_in(15) ? 70 : 4); n-- > 0;)
                add([&](auto& words) { pure_mp_instruction(words); });
            const bool asks_control = one_in(5);
            add([&](auto& words) {
                asks_control ? mp_short(words, 4, 2, 0, pick({4u, 13u, 14u, 10u}))
                             : mp_short(words, 34, 2, 16, 0);
            });
            add([&](auto& words) { one_in(3) ? mp_short(words, 34, 3, 16, 0) : pure_mp_instruction(words); });
            add([&](auto& words) {
                words.push_back({Word::Mp, 0, 4u << 27 | 2u << 22 | 0x00300000 | 22u << 13 | expected});
            });
            if (!one_in(8)) branch(pick({76u, 77u}), while_equal ? 0x12 : 0x15, 4, start);  // as a word
            add([&](auto& words) { pure_mp_instruction(words); });
            add([&](auto& words) { mp_short(words, 89, expected, 2, while_equal ? 0 : 1); });
            add([&](auto& words) { mp_long(words, 23, 17, 0, one_in(6) ? place_to_change() : flag(2)); });
            add([&](auto& words) { mp_short(words, 89, 6, 6, 1); });
            add([&](auto& words) { mp_short(words, 50, pick({6u, 7u}), 17, 0); });
            if (one_in(3)) add([&](auto& words) { mp_control(words); });
        }
        branch(65, 0, 0, one_in(6) ? address : mp_.start);  // Some end with a wait for interrupts.
        mp_.bytes = address - mp_.start;
        set_up_mp();
    }
    void pure_mp_instruction(std::vector<Word>& words) {
        switch (below(3)) {
            case 0: return mp_short(words, 23, 10, 6, any());
            case 1: return mp_long(words, 22, 11, 7, any());
            default: return mp_short(words, 89, 12, 6, any());
        }
    }

    // --- Data, packets and what happens meanwhile

    void write_data() {
        for (const unsigned n : {0, 1}) {
            for (uint32_t at = 0; at < 4; ++at)
                put(Word::Data, (n << 12 | targets) + 4 * at, (in_code(pp_[n]) & ~7u) | below(4));
            for (uint32_t at = 0; at < 16; ++at)
                put(Word::Data, (n << 12 | pointers) + 4 * at, at < 8 ? data_place(n) : below(20));
        }
        for (uint32_t at = 0; at < 0x80; at += 4) {
            for (const uint32_t place : {0x100u, 0x1100u, 0x8100u, shared, Board::slow_ram + 0x3800})
                put(Word::Data, place + at, one_in(3) ? number() : one_in(8) ? in_any_code() : 0);
        }
        // Each list is a ring of short packets, of which one may change a program.
        constexpr uint32_t list_pointers[] = {0x010000FC, 0x010010FC, 0x010100FC, 0x010100F4};
        for (uint32_t list = 0; list < 4; ++list) {
            const uint32_t first = lists + 0x40 * list, entries = 1 + below(3);
            put(Word::Data, list_pointers[list], first);
            for (uint32_t n = 0; n < entries; ++n) {
                const uint32_t at = first + 16 * n;
                // Some move a part of a program to another place in it.
                const Program& program = pick({pp_[0], pp_[1], mp_});
                const bool moves_code = one_in(3);
                const uint32_t to = moves_code ? in_code(program) & ~7u : data_place(below(3));
                const uint32_t from = moves_code ? in_code(program) & ~7u : data_place(below(3));
                const uint32_t ends = one_in(3) ? 0 : 1u << 31;
                put(Word::Data, at, first + 16 * ((n + 1) % entries));
                put(Word::Data, at + 4,
                    ends | 1u << 20 | (one_in(4) ? 1u << 28 : 0) | 8 * (1 + below(one_in(5) ? 40 : 3)));
                put(Word::Data, at + 8, from);
                put(Word::Data, at + 12, to);
            }
        }
    }

    void write_steps(Kind kind) {
        using Step = LockstepCase::Step;
        const uint32_t count = 10 + below(40);
        for (uint32_t n = 0; n < count; ++n) {
            Step step{.cycles = below(pick({4000, 300, 300, 20, 4})), .event = Step::Nothing};
            if (one_in(4)) step.at_once = 1 + below(40);
            switch (below(kind == Waiting ? 12 : 16)) {
                case 0: step.event = Step::Frame; break;
                case 1: step.event = Step::Xpt; break;
                case 2: step.event = one_in(5) ? Step::Reset : Step::State; break;
                case 3:
                case 4:
                    step.event = Step::Store;
                    step.address = kind == Waiting && !one_in(6) ? flag(2) : place_to_change();
                    step.value = number();
                    break;
                case 5:  // starts one that has stopped
                case 6:
                    if (!case_.pps_run) break;
                    step.event = Step::Command;
                    step.value = 1u << 31 | (1 + below(3));
                    step.cycles = 4 + below(4);
                    case_.steps.push_back(step);
                    step = {
                        .cycles = below(3000), .event = Step::Command, .address = 0, .value = 1u << 29 | 3};
                    break;
            }
            case_.steps.push_back(step);
        }
    }

    std::mt19937_64 random_;
    LockstepCase case_;
    bool changes_often_ = one_in(5);  // what its instructions do
    std::vector<uint32_t> numbers_;   // places of some that they give to registers
    std::array<Program, 2> pp_{};
    Program mp_{};
};

}  // namespace ivra
