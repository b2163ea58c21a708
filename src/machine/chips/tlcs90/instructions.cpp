#include "machine/chips/tlcs90/instructions.h"

#include <array>
#include <cstddef>
#include <iterator>

#include "machine/chips/tlcs90/control.h"

namespace ivra {

using namespace tlcs90;

namespace {

// --- Groups of eight operations. The lower three bits of the opcode select one of them.

template <class T>
constexpr Tlcs90Operation arithmetic[8] = {
    {"ADD", add<T>},
    {"ADC", combine<T, sum_and_carry<T>>},
    {"SUB", combine<T, difference<T>>},
    {"SBC", combine<T, difference_and_borrow<T>>},
    {"AND", combine<T, and_<T>>},
    {"XOR", combine<T, xor_<T>>},
    {"OR", combine<T, or_<T>>},
    {"CP", compare<T>},
};
constexpr Tlcs90Operation shifts[8] = {
    {"RLC", shift<rlc>}, {"RRC", shift<rrc>}, {"RL", shift<rl>},   {"RR", shift<rr>},
    {"SLA", shift<sla>}, {"SRA", shift<sra>}, {"SLL", shift<sla>}, {"SRL", shift<srl>},
};
constexpr Tlcs90Operation shifts_of_a[8] = {
    {"RLCA", shift_a<rlc>}, {"RRCA", shift_a<rrc>}, {"RLA", shift_a<rl>},   {"RRA", shift_a<rr>},
    {"SLAA", shift_a<sla>}, {"SRAA", shift_a<sra>}, {"SLLA", shift_a<sla>}, {"SRLA", shift_a<srl>},
};
constexpr Tlcs90Operation blocks[8] = {
    {"LDI", block_load<1, false>},     {"LDIR", block_load<1, true>},     {"LDD", block_load<-1, false>},
    {"LDDR", block_load<-1, true>},    {"CPI", block_compare<1, false>},  {"CPIR", block_compare<1, true>},
    {"CPD", block_compare<-1, false>}, {"CPDR", block_compare<-1, true>},
};

// Either one operation, or eight: one for each value of the opcode's lower three bits.
class Operations {
public:
    constexpr Operations(const char* name, void (*execute)(Tlcs90Core&, const Tlcs90Decoded&))
        : one_{name, execute} {}
    constexpr Operations(const Tlcs90Operation (&eight)[8]) : eight_(eight) {}
    constexpr const Tlcs90Operation& of(uint8_t opcode) const { return eight_ ? eight_[opcode & 7] : one_; }

private:
    Tlcs90Operation one_{};
    const Tlcs90Operation* eight_ = nullptr;
};

// --- The tables

// Where an operand is found. An opcode whose operand does not exist is invalid.
enum class Place : uint8_t {
    None,
    A,
    B,
    BC,
    DE,
    HL,
    R,          // the register that the opcode names
    RF,         // the register that the opcode names, which may be F
    RR,         // the pair that the opcode names
    RRAF,       // the pair that the opcode names, with AF instead of SP
    G,          // the register that the prefix names
    GG,         // the pair that the prefix names
    M,          // the memory that the prefix names
    MA,         // the address of the memory that the prefix names
    MDA,        // like MA, but only for memory with a displacement
    N,          // an immediate byte
    NN,         // an immediate word
    AtN,        // memory in the last 256 bytes, at an 8-bit offset
    Bit,        // a bit whose number is in the opcode
    Condition,  // a condition whose number is in the opcode
    Target,     // a jump's target, given as a 16-bit address
    Near,       // a jump's target, given as an 8-bit displacement
    Far,        // a jump's target, given as a 16-bit displacement
};
using enum Place;

struct Instruction {
    uint8_t mask;
    uint8_t value;
    Operations operations;
    uint8_t states;
    Place first = None, second = None;
    uint8_t states_when_not = 0;
    uint8_t required_prefix = 0;  // the prefix that the opcode needs; 0 if any prefix will do
};

constexpr Instruction base_table[] = {
    {0xFF, 0x00, {"NOP", nop}, 2},
    {0xFF, 0x01, {"HALT", halt}, 4},
    {0xFF, 0x02, {"DI", di}, 2},
    {0xFF, 0x03, {"EI", ei}, 2},
    {0xFF, 0x07, {"INCX", count_if_extended<1>}, 10, AtN, None, 6},
    {0xFF, 0x0F, {"DECX", count_if_extended<-1>}, 10, AtN, None, 6},
    {0xFF, 0x08, {"EX", ex}, 2, DE, HL},
    {0xFF, 0x09, {"EX AF,AF'", ex_af}, 2},
    {0xFF, 0x0A, {"EXX", exx}, 2},
    {0xFF, 0x0B, {"DAA", daa}, 4},
    {0xFF, 0x0C, {"RCF", rcf}, 2},
    {0xFF, 0x0D, {"SCF", scf}, 2},
    {0xFF, 0x0E, {"CCF", ccf}, 2},
    {0xFF, 0x10, {"CPL", cpl}, 2},
    {0xFF, 0x11, {"NEG", neg}, 2},
    {0xFF, 0x12, {"MUL", mul}, 16, HL, N},
    {0xFF, 0x13, {"DIV", div}, 16, HL, N},
    {0xFF, 0x17, {"LDAR", load_address}, 8, HL, Far},
    {0xFC, 0x14, {"ADD", add<uint16_t>}, 6, RR, NN},
    {0xFF, 0x18, {"DJNZ", djnz<uint8_t>}, 10, B, Near},
    {0xFF, 0x19, {"DJNZ", djnz<uint16_t>}, 10, BC, Near},
    {0xFF, 0x1A, {"JP", jp}, 8, None, Target},
    {0xFF, 0x1B, {"JRL", jp}, 10, None, Far},
    {0xFF, 0x1C, {"CALL", call}, 14, None, Target},
    {0xFF, 0x1D, {"CALR", call}, 16, None, Far},
    {0xFF, 0x1E, {"RET", ret}, 10},
    {0xFF, 0x1F, {"RETI", reti}, 14},
    {0xFF, 0x27, {"LD", ld<uint8_t>}, 8, A, AtN},
    {0xF8, 0x20, {"LD", ld<uint8_t>}, 2, A, R},
    {0xFF, 0x2F, {"LD", ld<uint8_t>}, 8, AtN, A},
    {0xF8, 0x28, {"LD", ld<uint8_t>}, 2, R, A},
    {0xFF, 0x37, {"LD", ld<uint8_t>}, 10, AtN, N},
    {0xF8, 0x30, {"LD", ld<uint8_t>}, 4, R, N},
    {0xFF, 0x3F, {"LDW", ld<uint16_t>}, 14, AtN, NN},
    {0xF8, 0x38, {"LD", ld<uint16_t>}, 6, RR, NN},
    {0xFF, 0x47, {"LD", ld<uint16_t>}, 10, HL, AtN},
    {0xF8, 0x40, {"LD", ld<uint16_t>}, 4, HL, RR},
    {0xFF, 0x4F, {"LD", ld<uint16_t>}, 10, AtN, HL},
    {0xF8, 0x48, {"LD", ld<uint16_t>}, 4, RR, HL},
    {0xF8, 0x50, {"PUSH", push}, 8, RRAF},
    {0xF8, 0x58, {"POP", pop}, 10, RRAF},
    {0xF8, 0x60, arithmetic<uint8_t>, 8, A, AtN},
    {0xF8, 0x68, arithmetic<uint8_t>, 4, A, N},
    {0xF8, 0x70, arithmetic<uint16_t>, 10, HL, AtN},
    {0xF8, 0x78, arithmetic<uint16_t>, 6, HL, NN},
    {0xFF, 0x87, {"INC", count<uint8_t, 1>}, 10, AtN},
    {0xF8, 0x80, {"INC", count<uint8_t, 1>}, 2, R},
    {0xFF, 0x8F, {"DEC", count<uint8_t, -1>}, 10, AtN},
    {0xF8, 0x88, {"DEC", count<uint8_t, -1>}, 2, R},
    {0xFF, 0x97, {"INCW", count<uint16_t, 1>}, 14, AtN},
    {0xF8, 0x90, {"INC", count_pair<1>}, 4, RR},
    {0xFF, 0x9F, {"DECW", count<uint16_t, -1>}, 14, AtN},
    {0xF8, 0x98, {"DEC", count_pair<-1>}, 4, RR},
    {0xF8, 0xA0, shifts_of_a, 2},
    {0xF8, 0xA8, {"BIT", test_bit}, 8, Bit, AtN},
    {0xF8, 0xB0, {"RES", res}, 12, Bit, AtN},
    {0xF8, 0xB8, {"SET", set}, 12, Bit, AtN},
    {0xF0, 0xC0, {"JR", jp}, 8, Condition, Near, 4},
    {0xFF, 0xFF, {"SWI", swi}, 20},
};

constexpr Instruction register_table[] = {
    {0xFF, 0x12, {"MUL", mul}, 18, HL, G},           {0xFF, 0x13, {"DIV", div}, 18, HL, G},
    {0xFC, 0x14, {"ADD", add<uint16_t>}, 8, RR, GG}, {0xF8, 0x18, {"TSET", tset}, 8, Bit, G},
    {0xF8, 0x30, {"LD", ld<uint8_t>}, 4, R, G},      {0xF8, 0x38, {"LD", ld<uint16_t>}, 6, RR, GG},
    {0xF9, 0x58, blocks, 14, None, None, 0, 0xFE},   {0xF9, 0x59, blocks, 18, None, None, 14, 0xFE},
    {0xF8, 0x60, arithmetic<uint8_t>, 4, A, G},      {0xF8, 0x68, arithmetic<uint8_t>, 6, G, N},
    {0xF8, 0x70, arithmetic<uint16_t>, 8, HL, GG},   {0xF8, 0xA0, shifts, 4, G},
    {0xF8, 0xA8, {"BIT", test_bit}, 4, Bit, G},      {0xF8, 0xB0, {"RES", res}, 4, Bit, G},
    {0xF8, 0xB8, {"SET", set}, 4, Bit, G},           {0xF0, 0xD0, {"RET", ret}, 14, Condition, None, 6, 0xFE},
};

// The next two tables are for instructions with an operand in memory. Their prefix says where the operand is.
// The durations are for an address in a pair of registers. All other kinds of addresses take longer.
constexpr Instruction source_table[] = {
    {0xFF, 0x10, {"RLD", rotate_digits<true>}, 12, M},
    {0xFF, 0x11, {"RRD", rotate_digits<false>}, 12, M},
    {0xFF, 0x12, {"MUL", mul}, 18, HL, M},
    {0xFF, 0x13, {"DIV", div}, 18, HL, M},
    {0xFC, 0x14, {"ADD", add<uint16_t>}, 8, RR, M},
    {0xF8, 0x18, {"TSET", tset}, 12, Bit, M},
    {0xF8, 0x28, {"LD", ld<uint8_t>}, 6, RF, M},
    {0xF8, 0x48, {"LD", ld<uint16_t>}, 8, RR, M},
    {0xF8, 0x50, {"EX", ex}, 14, M, RR},
    {0xF8, 0x60, arithmetic<uint8_t>, 6, A, M},
    {0xF8, 0x70, arithmetic<uint16_t>, 8, HL, M},
    {0xFF, 0x87, {"INC", count<uint8_t, 1>}, 8, M},
    {0xFF, 0x8F, {"DEC", count<uint8_t, -1>}, 8, M},
    {0xFF, 0x97, {"INCW", count<uint16_t, 1>}, 12, M},
    {0xFF, 0x9F, {"DECW", count<uint16_t, -1>}, 12, M},
    {0xF8, 0xA0, shifts, 8, M},
    {0xF8, 0xA8, {"BIT", test_bit}, 6, Bit, M},
    {0xF8, 0xB0, {"RES", res}, 10, Bit, M},
    {0xF8, 0xB8, {"SET", set}, 10, Bit, M},
};
constexpr Instruction destination_table[] = {
    {0xF8, 0x20, {"LD", ld<uint8_t>}, 6, M, RF},        {0xFF, 0x37, {"LD", ld<uint8_t>}, 8, M, N},
    {0xFF, 0x3F, {"LDW", ld<uint16_t>}, 12, M, NN},     {0xF8, 0x38, {"LDA", load_address}, 6, RR, MDA},
    {0xF8, 0x40, {"LD", ld<uint16_t>}, 8, M, RR},       {0xFF, 0x6F, arithmetic<uint8_t>, 8, M, N},
    {0xF8, 0x68, arithmetic<uint8_t>, 10, M, N},        {0xF0, 0xC0, {"JP", jp}, 8, Condition, MA, 6},
    {0xF0, 0xD0, {"CALL", call}, 14, Condition, MA, 6},
};

constexpr size_t opcodes = 256;

// The first row that matches an opcode is its instruction.
template <size_t rows>
constexpr std::array<const Instruction*, opcodes> sort_opcodes(const Instruction (&table)[rows]) {
    std::array<const Instruction*, opcodes> sorted{};
    for (unsigned opcode = 0; opcode < opcodes; ++opcode) {
        const Instruction* row = table;
        while (row != std::end(table) && (opcode & row->mask) != row->value) ++row;
        sorted[opcode] = row != std::end(table) ? row : nullptr;
    }
    return sorted;
}
constexpr auto base_group = sort_opcodes(base_table);
constexpr auto register_group = sort_opcodes(register_table);
constexpr auto source_group = sort_opcodes(source_table);
constexpr auto destination_group = sort_opcodes(destination_table);

// --- The decoder

class Decoder {
public:
    Decoder(uint16_t address, const std::function<uint8_t()>& next) : address_(address), next_(next) {}

    std::optional<Tlcs90Decoded> run() {
        const Instruction* const row = read_opcode();
        if (!row || (row->required_prefix != 0 && row->required_prefix != prefix_)) return {};
        Tlcs90Decoded decoded;
        decoded.operation = &row->operations.of(opcode_);
        decoded.first = operand(row->first);
        decoded.second = operand(row->second);
        decoded.states = row->states + states_of_memory_;
        decoded.states_when_not = row->states_when_not + states_of_memory_;
        decoded.length = length_;
        return exists_ ? std::optional(decoded) : std::nullopt;
    }

private:
    using Kind = Tlcs90Operand::Kind;

    uint8_t byte() {
        ++length_;
        return next_();
    }
    uint16_t word() {
        const uint8_t low = byte();
        return static_cast<uint16_t>(byte() << 8 | low);
    }

    const Instruction* read_opcode() {
        opcode_ = byte();
        if (opcode_ < 0xE0 || opcode_ == 0xFF) return base_group[opcode_];
        prefix_ = opcode_;
        if (prefix_ < 0xF8) memory_ = memory_operand();
        opcode_ = byte();
        if (prefix_ >= 0xF8) return register_group[opcode_];
        const bool is_source = prefix_ < 0xE8 || (prefix_ & 0xFC) == 0xF0;
        return (is_source ? source_group : destination_group)[opcode_];
    }

    Tlcs90Operand memory_operand() {
        switch (prefix_) {
            case 0xE3:
            case 0xEB: states_of_memory_ = 4; return {Kind::Absolute, word()};
            case 0xE7:
            case 0xEF: states_of_memory_ = 2; return last_page();
            case 0xF3:
            case 0xF7: states_of_memory_ = 8; return {Kind::HlPlusA};
            default: break;
        }
        if (prefix_ < 0xF0) return {Kind::Displaced, 0, number(prefix_)};
        states_of_memory_ = 4;
        return {Kind::Displaced, distance(), static_cast<uint8_t>(4 | (prefix_ & 3))};
    }
    Tlcs90Operand last_page() { return {Kind::Absolute, static_cast<uint16_t>(0xFF00 | byte())}; }

    Tlcs90Operand operand(Place place) {
        const uint8_t opcode_number = number(opcode_), prefix_number = number(prefix_);
        switch (place) {
            case None: break;
            case A: return byte_register(6);
            case B: return byte_register(0);
            case BC: return pair(0);
            case DE: return pair(1);
            case HL: return pair(2);
            case R: return byte_register(opcode_number);
            case RF: return {Kind::Byte, opcode_number};
            case RR: return pair(opcode_number);
            case RRAF: return opcode_number == 6 ? Tlcs90Operand{Kind::Pair, 3} : pair(opcode_number);
            case G: return byte_register(prefix_number);
            case GG: return pair(prefix_number);
            case M: return memory_;
            case MA: return memory_.kind == Kind::Absolute ? target(memory_.value) : memory_;
            case MDA: exists_ &= prefix_ >= 0xF0; return memory_;
            case N: return {Kind::Immediate, byte()};
            case NN: return {Kind::Immediate, word()};
            case AtN: return last_page();
            case Bit: return {Kind::Bit, opcode_number};
            case Condition: return {Kind::Condition, static_cast<uint8_t>(opcode_ & 15)};
            case Target: return target(word());
            case Near: return target(address_ + 2 + distance());
            case Far: return target(address_ + 2 + word());
        }
        return {};
    }
    static uint8_t number(uint8_t opcode) { return opcode & 7; }
    uint16_t distance() { return static_cast<uint16_t>(static_cast<int8_t>(byte())); }
    static Tlcs90Operand target(unsigned address) { return {Kind::Target, static_cast<uint16_t>(address)}; }
    Tlcs90Operand byte_register(uint8_t number) {
        exists_ &= number != 7;
        return {Kind::Byte, number};
    }
    Tlcs90Operand pair(uint8_t number) {
        exists_ &= (number & 3) != 3;
        return {Kind::Pair, number};
    }

    const uint16_t address_;
    const std::function<uint8_t()>& next_;
    uint8_t length_ = 0;
    uint8_t prefix_ = 0;
    uint8_t opcode_ = 0;
    Tlcs90Operand memory_;
    // Extra states for this kind of address. 0 if the address is in a pair of registers.
    uint8_t states_of_memory_ = 0;
    bool exists_ = true;  // false if an operand does not exist, which makes the opcode invalid
};

}  // namespace

std::optional<Tlcs90Decoded> tlcs90_decode(uint16_t address, const std::function<uint8_t()>& next) {
    return Decoder(address, next).run();
}

}  // namespace ivra
