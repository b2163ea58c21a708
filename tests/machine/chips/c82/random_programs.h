// Random programs for all processors of a TMS320C82, as cases for lockstep.h.
//
// A program consists of random phrases. A phrase is a few lines of assembler, in which words in capitals are
// placeholders. For example, "add A, A, 4 || if IF:r" can become "add a2, a2, 4 || if z:r".
//
// texts_of_pp and texts_of_mp contain the possible texts for words such as A and IF. Within a phrase, a word
// always gets the same text. A word that is in neither table becomes a random number.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cctype>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <random>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "machine/chips/c82/lockstep.h"
#include "machine/chips/c82/mp/assembler.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/pp/assembler.h"

namespace ivra {

namespace c82_phrases {

struct Phrase {
    unsigned weight;
    std::string_view lines;
};

// These words in capitals have a special meaning:
//
//     ANY       a random calculation, sometimes with a memory access at the same time
//     SOME      a few random phrases
//     REPEATED  an instruction that changes nothing when it is repeated
//     AGAIN     the address of the phrase's second line, for loops
//
// a4, a12 and r24 to r26 hold addresses of code, r16 to r23 hold addresses of data.
constexpr Phrase of_pp[] = {
    {30, "ANY"},
    {6, "jump CODE || if IF"},
    {2, "call CODE || if IF"},
    {1, "nop || mv PC, CODED || if IF:t"},
    {1, "nop || ld.w PC, [dba + TARGET]"},  // also loads some of pc's flags
    {4, "set leN, AHEAD; set lrsN, FEW"},
    {2, "set lrseN, FEW"},
    {4, "set LOOP, FEW"},
    {2, "set BOUND, CODE"},
    {4, "set CONTROL, NUMBER"},
    {2, "set comm, REQUEST"},
    {3, "set A, DATA"},
    {3, "add A, A, 4 || if IF:r"},
    {3, "nop || ld.w A, [dba + POINTER]"},
    {3, "and X, D, 15"},
    {6, "set D, NUMBER"},
    {2, "set D, COMMAND; nop || mv a15, D"},
    {2, "set a4, CHANGED; REPEATED; nop || st.w D, [a4 + 0 *]; set a4, DATA"},
    {1, "ei"},
    {1, "di"},
};
constexpr Phrase of_mp[] = {
    {30, "ANY"},
    {8, "BRANCH, S, AHEAD"},
    {2, "BRANCH, S, CODE"},
    {2, "CALL R, AHEAD"},
    {2, "JUMP R, 0, CODED"},
    {4, "or C, FEW, r0; SOME; addu C, -1, C; bcnd.a gt0.w, C, AGAIN"},
    {8, "LOAD R, [B + NEAR]"},
    {2, "LOAD R, [B + NEAR]!"},
    {1, "LOAD R, [B + S]"},
    {6, "STORE R, [B + NEAR]"},
    {2, "STORE R, [B + NEAR]!"},
    {4, "or B, DATA, r0"},
    {4, "addu R, NUMBER, R"},
    {2, "or B, CHANGED, r0; st.w R, [B + 0]; or B, DATA, r0"},
    {2, "rdcr R, READ"},
    {1, "swcr R, KEPT, S"},
    {1, "or r15, INTERRUPTS, r0; swcr R, ie, r15"},
    {1, "or r15, TIME, r0; swcr r0, TIMER, r15"},
    {1, "or r15, 1, r0; swcr r0, pktreq, r15"},
    {1, "cmnd COMMAND"},
    {1, "brcr epc"},
    {1, "or r15, USER, r0; swcr r0, epc, r15; brcr epc"},
    {1, "trap FEW"},
};

// Phrases for processors that wait for each other. When a processor has finished waiting, it wakes another
// processor and waits again.
constexpr Phrase of_waiting_pp[] = {
    {6,
     "set A, FLAG; REPEATED; nop || ld.w d1, [A + 0 *]; REPEATED; xor d2, d1, E; jump AGAIN || if z; "
     "REPEATED; REPEATED; add E, d1, 0; set a4, FLAG; add d6, d6, 1; nop || st.w d6, [a4 + 0 *]"},
    {3,
     "set A, FLAG; nop || ld.w d1, [A + 0 *]; REPEATED; nop || ld.w d4, [A + 0 *]; xor d2, d1, E; "
     "jump AGAIN || if nz; REPEATED; REPEATED; add E, d4, 1; set a4, FLAG; nop; nop || st.w E, [a4 + 0 *]"},
    {1, "nop; nop || mv d1, comm; xor d1, d1, E; jump AGAIN || if z; REPEATED; REPEATED; xor E, E, d1"},
    {1, "set lrseN, LONG; REPEATED; REPEATED; REPEATED; add d6, d6, 1"},
    {1, "set comm, REQUEST"},
    {1, "set d5, COMMAND; nop || mv a15, d5"},
    {1, "set a4, CHANGED; add d6, d6, 1; nop || st.w d6, [a4 + 0 *]"},
};
constexpr Phrase of_waiting_mp[] = {
    {6,
     "or r16, FLAG, r0; REPEATED; ld.w r2, [r16 + 0]; REPEATED; xor r4, r2, E; bcnd.a eq0.w, r4, AGAIN; "
     "addu E, 0, r2; or r17, FLAG, r0; addu r6, 1, r6; st.w r6, [r17 + 0]"},
    {3,
     "or r16, FLAG, r0; ld.w r2, [r16 + 0]; REPEATED; ld.w r3, [r16 + 0]; xor r4, r2, E; "
     "bcnd ne0.w, r4, AGAIN; REPEATED; addu E, 1, r3; or r17, FLAG, r0; st.w E, [r17 + 0]"},
    {1, "addu r6, 1, r6; rdcr r2, READ; xor r4, r2, E; bcnd.a eq0.w, r4, AGAIN; or E, r2, r0"},
    {1, "or r15, 1, r0; swcr r0, pktreq, r15"},
    {1, "cmnd COMMAND"},
    {1, "or r17, CHANGED, r0; st.w r6, [r17 + 0]"},
};

constexpr std::string_view repeated_by_pp[] = {"nop", "set d3, NUMBER", "add d4, d6, 9", "nop || mv x2, d6"};
constexpr std::string_view repeated_by_mp[] = {"or r10, 5, r6", "xor r11, NUMBER, r6", "addu r12, -3, r6"};

using Texts = std::map<std::string, std::vector<std::string>, std::less<>>;
inline const Texts texts_of_pp = {
    {"A", {"a0", "a1", "a2", "a3", "a8", "a9", "a10", "a11"}},
    {"X", {"x0", "x1", "x2", "x5", "x8", "x9", "x15"}},
    {"D", {"d0", "d1", "d2", "d3", "d4", "d5", "d6", "d7"}},
    {"E", {"d0", "d5", "d7"}},
    {"N", {"0", "1", "2"}},
    {"IF", {"always", "p", "hi", "lt", "ge", "gt", "c", "z", "nz", "nz", "v", "nn"}},
    {"PC", {"ipa", "pc"}},
    {"CODED", {"a4", "a12", "iprs"}},
    {"LOOP", {"lc0", "lc1", "lc2", "lr0", "lr1", "lr2"}},
    {"BOUND", {"ls0", "ls1", "ls2", "le0", "le1", "le2"}},
    {"CONTROL", {"lctl", "sr", "mf", "inten", "intflg"}},
    {"POINTER", {"1024", "1028", "1032", "1036"}},
    {"TARGET", {"1040", "1041", "1042", "1043", "1046", "1050", "1053"}},
};
inline const Texts texts_of_mp = {
    {"R", {"r1", "r2", "r3", "r4", "r5", "r7", "r9", "r12", "r15"}},
    {"S", {"r0", "r1", "r2", "r3", "r4", "r5", "r8", "r9", "r14"}},
    {"B", {"r16", "r17", "r18", "r19", "r20", "r21", "r22", "r23"}},
    {"E", {"r7", "r8", "r13"}},
    {"CODED", {"r24", "r25", "r26"}},
    {"LOAD", {"ld.b", "ld.h", "ld.w", "ld.w", "ld.d", "ldu.b", "ldu.h"}},
    {"STORE", {"st.b", "st.h", "st.w", "st.w", "st.d"}},
    {"BRANCH",
     {"bcnd eq0.w", "bcnd.a ne0.w", "bcnd.a gt0.h", "bcnd le0.b", "bcnd always.w", "bcnd.a never.w", "bbz 0",
      "bbz.a 7", "bbo 31", "bbo.a 3"}},
    {"CALL", {"bsr", "bsr.a"}},
    {"JUMP", {"jsr", "jsr.a"}},
    {"READ", {"intpen", "pperror", "pktreq", "tcount", "epc", "ie", "fltadr"}},
    {"KEPT", {"fpst", "in0p", "in1p", "outp", "sysstk", "intpen"}},
    {"TIMER", {"tscale", "tscale", "tcount"}},
};

}  // namespace c82_phrases

class C82RandomPrograms {
public:
    enum Kind : uint8_t { Pps, Mp, All, Waiting };

    static LockstepCase make(Kind kind, uint64_t seed) { return C82RandomPrograms(kind, seed).case_; }

private:
    using Word = LockstepCase::Word;
    using Step = LockstepCase::Step;
    using Board = LockstepBoard;
    using Phrases = std::span<const c82_phrases::Phrase>;

    struct Program {
        bool is_mp;
        Phrases phrases;
        uint32_t start, bytes, end;
    };

    C82RandomPrograms(Kind kind, uint64_t seed) : random_(seed * 4 + kind), kind_(kind) {
        case_.seed = seed;
        case_.period = pick({64, 256, 1000, 5000});
        case_.pps_run = kind != Mp;
        for (Program& program : programs_) write(program);
        for (const unsigned n : {0, 1}) set_up_pp(n);
        set_up_mp();
        write_data();
        for (const Later& later : later_) set_number(later);
        write_steps();
    }

    // --- Numbers

    uint32_t any() { return static_cast<uint32_t>(random_()); }
    uint32_t below(uint32_t end) { return any() % end; }
    bool one_in(uint32_t count) { return below(count) == 0; }
    template <class List>
    const auto& pick_of(const List& list) {
        return std::data(list)[below(static_cast<uint32_t>(std::size(list)))];
    }
    template <class T>
    T pick(std::initializer_list<T> values) {
        return pick_of(values);
    }
    // Small numbers, floats, and numbers at the ends of ranges.
    uint32_t number() {
        switch (below(8)) {
            case 0: return below(32);
            case 1: return pick({0u, 1u, ~0u, 0x80000000u, 0x7FFFFFFFu, 0xFFFFu, 0x8000u, 0xFFu, 0x80u});
            case 2: return 1u << below(32);
            case 3:
                return std::bit_cast<uint32_t>(static_cast<float>(static_cast<int32_t>(any()) >> below(31)));
            case 4: return (any() & 0x807FFFFF) | (100 + below(55)) << 23;
            case 5: return (any() & 0x80700000) | (120 + below(12)) << 23;
            default: return any() >> below(32);
        }
    }

    // --- Places

    static constexpr uint32_t shared_data = Board::ram + 0x4000, flags = shared_data + 0x20;

    // Chooses a place in mapped RAM, unmapped RAM, ROM or the chip's own RAM. A few programs continue beyond
    // the end of their memory.
    uint32_t place_for_program(uint32_t number, uint32_t bytes) {
        if (case_.seed % 32 == number) return pick({Board::slow_ram, 0x9000u, 0xA000u}) - (bytes / 2 & ~7u);
        const uint32_t on_chip = pick({0x8200u, 0x9200u, 0x01000200u, 0x01001200u}) + 0x400 * number;
        const uint32_t offset = 0x1000 * number + 8 * below(4);
        return pick({Board::ram + offset, Board::ram + offset, Board::ram + offset, Board::ram + offset,
                     on_chip, on_chip, Board::slow_ram + offset, Board::rom + offset});
    }
    uint32_t in_code(const Program& program) { return program.start + (below(program.bytes) & ~7u); }
    // Returns the address of a word of code to overwrite. This is usually the constant in an instruction such
    // as "set d1, 0x1234", so that the program still works afterwards.
    uint32_t place_to_change() {
        if (numbers_.empty() || one_in(changes_mostly_numbers_ ? 200 : 20))
            return in_code(pick_of(programs_)) + 4 * below(2);
        return pick_of(numbers_);
    }
    uint32_t place_of_data(const Program& program) {
        const auto number = static_cast<uint32_t>(&program - programs_.data());
        const uint32_t own = program.is_mp ? pick({0x01010400u, 0x01810100u}) : number << 12 | 0x100;
        if (one_in(200)) return place_to_change();
        return pick({own, own, own, own, own, shared_data, shared_data, shared_data, 0x8100u, 0x1100u,
                     Board::slow_ram + 0x3800, Board::device}) +
               below(64);
    }
    uint32_t place_of_flag(const Program& program) {
        constexpr uint32_t registers_of_tc = 0x01820000;
        return pick({flags, flags, flags, flags, 0x100u, 0x1100u, Board::slow_ram + 0x3800, Board::device,
                     program.is_mp ? registers_of_tc : flags}) +
               4 * below(4);
    }

    // --- Words in capitals

    // A number that isn't known until all programs are written.
    struct Later {
        size_t word;  // index in case_.words
        const Program& program;
        std::string name;
        uint32_t again;
    };

    uint32_t number_of(const Later& later) {
        const std::string& name = later.name;
        const Program& program = later.program;
        const uint32_t address = case_.words[later.word].address;
        if (name == "AGAIN") return later.again;
        if (name == "START") return program.start;
        if (name == "CODE") return one_in(20) ? in_code(pick_of(programs_)) : in_code(program);
        if (name == "AHEAD") {
            const uint32_t last = program.end - (program.is_mp ? 4 : 72);  // the jump back to the start
            return std::min(address + (program.is_mp ? 4 : 8) * (2 + below(9)), last);
        }
        if (name == "USER") return in_code(program) | 3;
        if (name == "DATA") return place_of_data(program);
        if (name == "FLAG") return place_of_flag(program);
        if (name == "CHANGED") return place_to_change();
        if (name == "NEAR") return below(48);
        if (name == "FEW") return below(12);
        if (name == "LONG") return below(200);
        if (name == "TIME") return 20 + below(500);
        if (name == "REQUEST") return pick({0x10000000u, 0x90000000u, 0u});
        if (name == "INTERRUPTS") return interrupts_on();
        if (name == "COMMAND") {
            const uint32_t message = 1 << 13 | pick({1u, 2u, 3u, 0x100u, 0x103u});
            return !program.is_mp ? message | uint32_t{one_in(8)} << 30
                                  : message | 1u << pick({13, 14, 29, 29, 29, 29, 30, 31});
        }
        return number();
    }
    // Returns a random value for IE. Bit 0 switches interrupts on. It is always set, because floating-point
    // instructions need it. The floating-point unit's own interrupts (0xEC) usually stay disabled.
    uint32_t interrupts_on() { return (any() & (one_in(3) ? ~0u : ~0xECu)) | 1; }

    void set_number(const Later& later) {
        Word& word = case_.words[later.word];
        uint32_t value = number_of(later);
        if (word.kind == Word::Pp) word.value |= value;
        if (word.kind == Word::Pp || word.kind == Word::Data) return;
        const bool is_long = word.kind == Word::MpLong;
        const auto code = static_cast<uint32_t>(word.value >> (is_long ? 32 : 0));
        const bool is_relative = std::string_view(c82_mp_instruction(code).name).ends_with('e');
        if (is_relative) value = static_cast<uint32_t>(static_cast<int32_t>(value - word.address) / 4);
        word.value |= is_long ? value : value & 0x7FFF;
    }

    // --- Instructions

    void put(Word::Kind kind, uint32_t address, uint64_t value) {
        case_.words.push_back({kind, address, value});
    }
    void add(Program& program, Word::Kind kind, uint64_t value) {
        put(kind, program.end, value);
        program.end += kind == Word::Mp ? 4 : 8;
    }

    // Returns a random operation of the data unit, often combined with transfers or moves.
    uint64_t any_of_pp() {
        constexpr uint64_t upper_transfer = uint64_t{3} << 37, lower_transfer = 3 << 15;
        constexpr uint64_t alu = uint64_t{1} << 63, multiply = uint64_t{3} << 61;
        if (one_in(1000)) return random_();
        for (;;) {
            const uint64_t missing =
                pick({upper_transfer, lower_transfer, upper_transfer | lower_transfer, uint64_t{0}});
            C82PpWord word =
                c82_pp_take_apart((random_() & ~missing & ~(alu | multiply)) | (one_in(8) ? multiply : alu));
            const auto d_register = [&](uint8_t code) {
                return static_cast<uint8_t>(c82_pp::d0 | (code & 7));
            };
            word.destination = d_register(word.destination);
            if (one_in(2)) word.source1 = d_register(word.source1);
            word.move.to = d_register(word.move.to);
            if (one_in(3)) word.condition = 0;
            for (C82PpWord::Transfer* const t : {&word.upper, &word.lower}) {
                if (t->load || t->sign_or_address) t->data = d_register(t->data);
                t->offset &= 63;
                // Only one address in eight may be relative to dba or pba.
                if (!one_in(8)) t->place = 0;
                if (t->size == 0 && !one_in(20)) t->scaled = false;
            }
            const uint64_t code = c82_pp_put_together(word);
            if (c82_pp_decode(code).is_legal) return code;
        }
    }
    // Adds a random calculation. A vector instruction can also load or store at the same time.
    void add_any_of_mp(Program& program) {
        if (one_in(1000)) return add(program, Word::Mp, any());
        for (;;) {
            uint32_t word = (any() & 0x003FFFFF) | (1 + below(15)) << 27 | below(24) << 22;
            if (one_in(2)) word |= 0x00300000;  // an instruction in the register or long form
            const uint32_t opcode = c82_mp::opcode_of(word);
            const bool calculates = (opcode >= 8 && opcode < 32) || (opcode >= 78 && opcode < 126);
            if (!calculates || std::string_view(c82_mp_instruction(word).name).starts_with(".WORD")) continue;
            if (opcode >= 112 && one_in(2)) word &= ~0x7E0u;  // calculates with singles
            if (c82_mp::form_of(word) == c82_mp::Form::Long)
                return add(program, Word::MpLong, uint64_t{word} << 32 | number());
            return add(program, Word::Mp, word);
        }
    }

    // --- Phrases

    using Chosen = std::map<std::string, std::string>;

    void add_phrase(Program& program, unsigned depth = 0) {
        const Phrases phrases = program.phrases;
        uint32_t all = 0;
        for (const auto& phrase : phrases) all += phrase.weight;
        uint32_t left = below(all);
        auto phrase = phrases.begin();
        while (left >= phrase->weight) left -= phrase++->weight;

        Chosen chosen{{"C", "r" + std::to_string(28 + std::min(depth, 2u))}};
        uint32_t again = 0;
        for (std::string_view lines = phrase->lines; !lines.empty();) {
            const size_t end = std::min(lines.find("; "), lines.size());
            add_line(program, lines.substr(0, end), chosen, again, depth);
            if (again == 0) again = program.end;
            lines.remove_prefix(std::min(end + 2, lines.size()));
        }
    }

    void add_line(Program& program, std::string_view line, Chosen& chosen, uint32_t again, unsigned depth) {
        if (line == "ANY")
            return program.is_mp ? add_any_of_mp(program) : add(program, Word::Pp, any_of_pp());
        if (line == "SOME") {
            for (uint32_t n = 1 + below(6); n-- > 0 && depth < 3;) add_phrase(program, depth + 1);
            return;
        }
        if (line == "REPEATED")
            line =
                program.is_mp ? pick_of(c82_phrases::repeated_by_mp) : pick_of(c82_phrases::repeated_by_pp);

        const auto& texts = program.is_mp ? c82_phrases::texts_of_mp : c82_phrases::texts_of_pp;
        const auto is_capital = [](char c) { return c >= 'A' && c <= 'Z'; };
        std::string text, number;
        for (auto at = line.begin(); at != line.end();) {
            if (!is_capital(*at)) {
                text += *at++;
                continue;
            }
            const auto end = std::find_if_not(at, line.end(), is_capital);
            const std::string name(at, end);
            at = end;
            if (const auto row = texts.find(name); row != texts.end())
                chosen.try_emplace(name, pick_of(row->second));
            if (const auto known = chosen.find(name); known != chosen.end()) {
                text += known->second;
            } else {
                text += "0x40000000";
                number = name;
            }
        }
        const bool is_small = !one_in(8) && (number == "AHEAD" || number == "CODE" || number == "AGAIN" ||
                                             number == "NEAR" || number == "FEW");
        const Word word = assembled(text, program.is_mp, !number.empty(), is_small);
        if (!number.empty()) later_.push_back({case_.words.size(), program, number, again});
        if (number == "NUMBER") numbers_.push_back(program.end + 4);
        add(program, word.kind, word.value);
    }

    // If the number in an instruction isn't known yet, the instruction gets a 0.
    static Word assembled(const std::string& text, bool is_mp, bool lacks_number, bool is_small) {
        static std::unordered_map<std::string, Word> known;
        const auto [place, is_new] = known.try_emplace(text + (is_small ? "." : ""));
        if (!is_new) return place->second;
        Word& word = place->second;
        if (!is_mp) {
            const uint64_t code = C82PpAssembler::assemble(text);
            return word = {Word::Pp, 0, lacks_number ? code & ~uint64_t{0xFFFFFFFF} : code};
        }
        const std::vector<uint32_t> words = C82MpAssembler::assemble(text, 0);
        const uint32_t opcode = c82_mp::opcode_of(words[0]);
        if (words.size() == 1)
            word = {Word::Mp, 0, words[0]};
        else if (is_small && opcode < 96)
            word = {Word::Mp, 0, (words[0] & 0xFFC00000) | opcode << 15};
        else
            word = {Word::MpLong, 0, uint64_t{words[0]} << 32 | (lacks_number ? 0 : words[1])};
        return word;
    }

    // --- Programs

    void write(Program& program) {
        const auto number = static_cast<uint32_t>(&program - programs_.data());
        program.is_mp = number == 2;
        if (kind_ == Waiting)
            program.phrases =
                program.is_mp ? Phrases(c82_phrases::of_waiting_mp) : c82_phrases::of_waiting_pp;
        else
            program.phrases = program.is_mp ? Phrases(c82_phrases::of_mp) : c82_phrases::of_pp;
        program.bytes = kind_ == Waiting ? 40 + below(400) : 8 * (6 + below(50));
        program.start = program.end = place_for_program(number, program.bytes);
        Chosen chosen;
        const auto add_lines = [&](std::initializer_list<const char*> lines) {
            for (const char* const line : lines) add_line(program, line, chosen, program.end, 0);
        };
        if (program.is_mp) {
            while (kind_ != Pps && program.end < program.start + program.bytes) add_phrase(program);
            // Some programs end with a loop that waits for interrupts.
            return add_lines({kind_ == Pps || one_in(6) ? "bsr.a r0, AGAIN" : "bsr.a r0, START"});
        }
        while (program.end < program.start + program.bytes) add_phrase(program);
        // Jumps back to the start. The jump is repeated, in case the first jump is in another jump's delay
        // slots.
        for (unsigned n = 0; n < 3; ++n) add_lines({"jump START", "REPEATED", "REPEATED"});
    }

    void set_up_pp(unsigned number) {
        const Program& program = programs_[number];
        C82PpRegisters& regs = case_.pp[number];
        for (uint8_t code = 0; code < c82_pp::general_count; ++code) {
            if (c82_pp::place_to_write(code) != code) continue;
            const bool is_index = code >= c82_pp::x0 && code < c82_pp::d0;
            regs.r[code] = code < c82_pp::x0 ? place_of_data(program) : is_index ? below(16) : this->number();
        }
        regs.r[c82_pp::sp] = number << 12 | 0x800;
        regs.r[4] = in_code(program);
        regs.r[12] = in_code(program);
        regs.iprs = in_code(program);
        regs.inten = one_in(2) ? any() : 0;
        regs.mf = any();
        regs.sr = any() & 0xF00001FF;
        // Both parallel processors may run the same program.
        const uint32_t start = number == 1 && one_in(6) ? in_code(programs_[0]) : program.start;
        case_.pp_start[number] = start | (one_in(2) ? c82_pp::interrupts_enabled : 0);
        const auto put_code = [&](uint32_t address, uint32_t mode) {
            put(Word::Data, address, in_code(program) | mode);
        };
        for (uint32_t vector = 0; vector < 32; ++vector)
            put_code((0x01000180 | number << 12) + 4 * vector, one_in(3) ? c82_pp::interrupts_enabled : 0);
        // A phrase with POINTER loads one of these four data addresses. A phrase with TARGET loads one of
        // these four code addresses.
        for (uint32_t n = 0; n < 4; ++n) {
            put(Word::Data, (number << 12 | 1024) + 4 * n, place_of_data(program));
            put_code((number << 12 | 1040) + 4 * n, below(4));
        }
    }

    // Most exceptions and interrupts lead to a handler that returns.
    void set_up_mp() {
        const Program& program = programs_[2];
        case_.mp_start = program.start;
        case_.mp_interrupts = one_in(4) ? 0 : interrupts_on();
        case_.mp_timer = 50 + below(2000);
        for (uint32_t n = 1; n < 31; ++n)
            case_.mp[n] = n < 16 || n > 26 ? number() : n < 24 ? place_of_data(program) : in_code(program);
        case_.mp[27] = 0x01820000;  // address of the TC's registers
        case_.mp[31] = ~0u;
        Program handler{true, {}, (program.end + 0x10) & ~3u, 0, (program.end + 0x10) & ~3u};
        Chosen chosen;
        for (const char* const line : {"st.w r31, [r27 + 12]",  // clears the TC's faults
                                       "swcr r0, intpen, r31",  // clears all interrupts
                                       "brcr eip",              // runs the interrupted instruction
                                       "brcr epc",              // then continues with the next one
                                       "or r0, r0, r0"})
            add_line(handler, line, chosen, 0, 0);
        // The vectors from 32 on belong to traps. These vectors point to the handler's "brcr epc", which
        // returns to the instruction after the trap.
        constexpr uint32_t first_trap = 32;
        for (uint32_t vector = 0; vector < 40; ++vector) {
            const uint32_t usual = handler.start + (vector < first_trap ? 0 : 12);
            put(Word::Data, 0x01010180 + 4 * vector, one_in(12) ? in_code(program) : usual);
        }
    }

    // --- Data, packets and events

    void write_data() {
        for (uint32_t at = 0; at < 0x80; at += 4) {
            for (const uint32_t place : {0x100u, 0x1100u, 0x8100u, shared_data, Board::slow_ram + 0x3800})
                put(Word::Data, place + at, one_in(3) ? number() : 0);
        }
        // Each list is a ring of short packets. Some packets copy a piece of code to another address in the
        // same program.
        constexpr uint32_t lists[] = {0x010000FC, 0x010010FC, 0x010100FC, 0x010100F4};
        for (uint32_t list = 0; list < std::size(lists); ++list) {
            const uint32_t first = 0x01010800 + 0x40 * list, entries = 1 + below(3);
            put(Word::Data, lists[list], first);
            for (uint32_t n = 0; n < entries; ++n) {
                const Program& program = pick_of(programs_);
                const bool moves_code = one_in(3);
                const auto place = [&] { return moves_code ? in_code(program) : place_of_data(program); };
                const uint32_t bytes = 8 * (1 + below(one_in(5) ? 40 : 3));
                const uint32_t options = uint32_t{!one_in(3)} << 31 | uint32_t{one_in(4)} << 28 | 1 << 20;
                uint32_t at = first + 16 * n;
                for (const uint32_t value :
                     {first + 16 * ((n + 1) % entries), options | bytes, place(), place()}) {
                    put(Word::Data, at, value);
                    at += 4;
                }
            }
        }
    }

    void write_steps() {
        constexpr Step::Event events[] = {Step::Frame,  Step::Xpt,    Step::State,   Step::Store,
                                          Step::Store,  Step::Reset,  Step::Command, Step::Revive,
                                          Step::Revive, Step::Revive, Step::Nothing, Step::Nothing};
        const uint32_t count = 10 + below(40);
        for (uint32_t n = 0; n < count; ++n) {
            Step step{.cycles = below(pick({4000, 300, 300, 20, 4})), .event = pick_of(events)};
            if (one_in(4)) step.at_once = 1 + below(40);
            if (step.event == Step::Reset && !one_in(5)) step.event = Step::Nothing;
            if (step.event == Step::Store) {
                step.address =
                    kind_ == Waiting && !one_in(6) ? place_of_flag(programs_[2]) : place_to_change();
                step.value = number();
            }
            if (case_.pps_run && (step.event == Step::Command || step.event == Step::Revive)) {
                // Resets parallel processors, then lets them run.
                step.value = 1u << 31 | (1 + below(3));
                step.cycles = 4 + below(4);
                case_.steps.push_back(step);
                step = {.cycles = below(3000), .event = Step::Command, .address = 0, .value = 1u << 29 | 3};
            }
            case_.steps.push_back(step);
        }
    }

    std::mt19937_64 random_;
    Kind kind_;
    LockstepCase case_;
    bool changes_mostly_numbers_ = one_in(5);  // true: changes numbers much more often than instructions
    std::array<Program, 3> programs_{};        // the programs of PP0, PP1 and the MP
    std::vector<uint32_t> numbers_;            // addresses of numbers in instructions
    std::vector<Later> later_;
};

}  // namespace ivra
