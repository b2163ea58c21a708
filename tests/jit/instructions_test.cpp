// Tests every instruction with all registers, and with several addresses and constants. objdump disassembles
// the code. The test compares the result with the text that it expects for these operands.
#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <sstream>
#include <string>
#include <tuple>
#include <vector>

#include "base/shell.h"
#include "jit/emitter.h"

namespace ivra::jit {
namespace {

std::string hex(uint64_t value) {
    std::ostringstream text;
    text << "0x" << std::hex << value;
    return text.str();
}

// Registers from 8 on are a number with a size letter: "r9b", "r9w", "r9d", "r9". The lower ones
// have names: number 3 is "bl", "bx", "ebx" or "rbx". Byte registers 4 to 7 are the low bytes of
// SP, BP, SI and DI, not the old high halves such as "ah".
template <int Bits>
std::string text(Gp<Bits> gp) {
    static constexpr std::array words{"ax", "cx", "dx", "bx", "sp", "bp", "si", "di"};
    static constexpr std::array bytes{"al", "cl", "dl", "bl", "spl", "bpl", "sil", "dil"};
    if (gp.number >= 8) {
        const char* size = Bits == 8 ? "b" : Bits == 16 ? "w" : Bits == 32 ? "d" : "";
        return "r" + std::to_string(gp.number) + size;
    }
    if (Bits == 8) return bytes[gp.number];
    return (Bits == 64 ? "r" : Bits == 32 ? "e" : "") + std::string(words[gp.number]);
}

std::string text(Xmm xmm) {
    return "xmm" + std::to_string(xmm.number);
}

// Writes an address in objdump's order: base, index with its scale, displacement. For example, r8
// + rdi * 8 - 129 becomes "[r8+rdi*8-0x81]".
std::string text(const Address& address) {
    std::string sum;
    if (address.base != Address::none) sum = text(Gp64(address.base));
    if (address.index != Address::none) {
        if (!sum.empty()) sum += "+";
        sum += text(Gp64(address.index)) + "*" + std::to_string(address.scale);
    }
    // Some addresses always need a displacement. objdump shows it even if it is 0.
    const bool always_shown = address.base == Address::none || (address.base & 7) == 5;
    // With 64 bits, the absolute value of -0x80000000 does not overflow.
    const int64_t displacement = address.displacement;
    if (displacement != 0 || always_shown) {
        sum += (displacement < 0 ? "-" : "+") + hex(std::abs(displacement));
    }
    return "[" + sum + "]";
}

std::string text_in_memory(int bits, const Address& address) {
    const char* size = bits == 8    ? "BYTE"
                       : bits == 16 ? "WORD"
                       : bits == 32 ? "DWORD"
                       : bits == 64 ? "QWORD"
                                    : "XMMWORD";
    return size + std::string(" PTR ") + text(address);
}
template <int Bits>
std::string text(const Mem<Bits>& mem) {
    return text_in_memory(Bits, mem.address);
}
template <int Bits>
std::string text(const GpOrMem<Bits>& operand) {
    return operand.in_memory ? text_in_memory(Bits, operand.address) : text(Gp<Bits>(operand.number));
}
template <int Bits>
std::string text(const XmmOrMem<Bits>& operand) {
    return operand.in_memory ? text_in_memory(Bits, operand.address) : text(Xmm(operand.number));
}

// A constant operand. objdump prints it with `Bits` bits, the size of the instruction's other operands.
template <int Bits>
struct Number {
    int64_t value;
};
template <int Bits>
std::string text(Number<Bits> number) {
    // Negative numbers appear as their bit pattern: -1 is 0xff for 8 bits and 0xffffffff for 32.
    // Both branches are compiled for every size, so `Bits & 63` keeps the shift valid when Bits is
    // 64.
    return hex(Bits == 64 ? number.value : number.value & ((int64_t{1} << (Bits & 63)) - 1));
}

// Converts one of this test's operands to an argument for the emitter.
auto given(auto operand) {
    return operand;
}
template <int Bits>
auto given(Number<Bits> number) {
    // The emitter gets the signed value itself, not the masked pattern in the expected text.
    return number.value;
}
template <class Operand>
using Given = decltype(given(std::declval<Operand>()));

// Returns all 16 registers, followed by the given memory operands. Operand and Register differ
// where a list mixes both kinds: each register is then converted to the type that can hold either.
template <class Operand, class Register, class Memory = std::array<Operand, 0>>
std::vector<Operand> operands(const Memory& memory = {}) {
    std::vector<Operand> all;
    for (int number = 0; number < 16; ++number) all.push_back(Register(number));
    all.insert(all.end(), memory.begin(), memory.end());
    return all;
}
template <int Bits>
std::vector<Number<Bits>> numbers() {
    // The values lie on both sides of the limits where an encoding changes, such as 127 and 128,
    // or -128 and -129.
    std::vector<Number<Bits>> all{{0}, {1}, {-1}, {127}, {-128}};
    if (Bits == 8) all.push_back({0xFF});
    if (Bits >= 16) all.insert(all.end(), {{128}, {-129}, {0x7FFF}, {-0x8000}});
    // In 16 bits this is the same pattern as -128, but written without a sign. The 32-bit case
    // below does the same.
    if (Bits == 16) all.push_back({0xFF80});
    if (Bits >= 32) all.insert(all.end(), {{0x8000}, {0x7FFFFFFF}, {-0x80000000LL}});
    if (Bits == 32) all.push_back({0xFFFFFF80});
    return all;
}

template <int Bits>
std::vector<Mem<Bits>> mems() {
    // RSP and R12 as a base need an additional address byte, and RBP and R13 need a displacement.
    // The others cover an index with and without a base, and displacements of one and four bytes.
    return {{rcx},
            {r12 + 127},
            {r13},
            {rsp + r12 * 2 + 128},
            {rbp + r15},
            {r8 + rdi * 8 - 129},
            {r14 * 4 + 0x12345678}};
}
template <int Bits>
auto gps() {
    return operands<Gp<Bits>, Gp<Bits>>();
}
template <int Bits>
auto gps_and_mems() {
    return operands<GpOrMem<Bits>, Gp<Bits>>(mems<Bits>());
}
const auto xmms = operands<Xmm, Xmm>();
template <int Bits>
auto xmms_and_mems() {
    return operands<XmmOrMem<Bits>, Xmm>(mems<Bits>());
}
// The constants are one byte long whatever the size of the other operands, so they also serve
// instructions that take a selector byte, such as pshufd.
const std::vector<Number<8>> counts{{1}, {7}, {31}};
// A list with a single register, so that shifts by CL go through the same add() as everything
// else.
const std::vector by_cl{cl};

// The texts for conditions and comparisons, which are part of an instruction's name: "ne" in "jne".
std::string text(Cond cond) {
    // The position in this table is the value of the condition, so the two orders must agree.
    static constexpr std::array names{"o", "no", "b", "ae", "e", "ne", "be", "a",
                                      "s", "ns", "p", "np", "l", "ge", "le", "g"};
    return names[static_cast<int>(cond)];
}
std::string text(Compare how) {
    static constexpr std::array names{"eq", "lt", "le", "unord", "neq", "nlt", "nle", "ord"};
    return names[static_cast<int>(how)];
}
template <class Name>
std::vector<Name> all(int count) {
    std::vector<Name> names;
    for (int i = 0; i < count; ++i) names.push_back(static_cast<Name>(i));
    return names;
}
const auto conditions = all<Cond>(16);
const auto comparisons = all<Compare>(8);

// Keeps the machine code and the expected text in step: each instruction written to the buffer
// adds one line to `expected_`, and the two are compared by position. compare_with_objdump()
// finishes the code, so it comes after the last add().
class Listing {
public:
    // Adds an instruction with every combination of the listed operands.
    template <class... Operands>
    void add(const std::string& name, auto write, const std::vector<Operands>&... listed) {
        // `write` is passed on as a plain function. This way, add_all() is compiled only once for each
        // combination of operand types.
        void (*const function)(X64Emitter&, Given<Operands>...) = write;
        // Some methods end in an underscore because their plain names are C++ keywords. The text
        // is cut there: "or_" becomes "or".
        add_all<Operands...>(name.substr(0, name.find('_')), function, listed...);
    }

    void compare_with_objdump() {
        // Null means that the instructions did not fit into the buffer.
        const uint8_t* code = emitter_.finish();
        ASSERT_NE(code, nullptr);
        const TemporaryFolder folder;
        const std::string file =
            folder.write("code", {reinterpret_cast<const char*>(code), buffer_.length()});
        // The file is bare code without headers, so objdump has to be told the format and the
        // processor. -w keeps long instructions on one line, and the last option leaves out the
        // bytes.
        const std::string command =
            "objdump -D -w -b binary -m i386:x86-64 -M intel --no-show-raw-insn " + shell_word(file);
        std::FILE* objdump = popen(command.c_str(), "r");
        ASSERT_NE(objdump, nullptr);

        size_t read = 0;
        int wrong = 0;
        for (char line[256]; std::fgets(line, sizeof line, objdump) != nullptr;) {
            // The address comes before the first tab and the instruction after it. Lines without a
            // tab are headings.
            const char* instruction = std::strchr(line, '\t');
            if (instruction == nullptr) continue;
            const std::string shown = single_spaced(instruction);
            // One instruction of the wrong length can shift all that follow, so only the first 20
            // differences are printed. `wrong` still counts them all.
            if (read < expected_.size() && shown != expected_[read] && ++wrong <= 20) {
                ADD_FAILURE() << "meant: " << expected_[read] << "\nread:  " << shown;
            }
            ++read;
        }
        // The exit status is nonzero if the shell cannot find objdump or if objdump fails.
        EXPECT_EQ(pclose(objdump), 0);
        // Catches code that reads as more or fewer instructions than were written, even if the
        // common part agrees.
        EXPECT_EQ(read, expected_.size());
        EXPECT_EQ(wrong, 0);
    }

private:
    template <class... Operands>
    void add_all(const std::string& name, void (*write)(X64Emitter&, Given<Operands>...),
                 const std::vector<Operands>&... listed) {
        // The product starts at 1, so an instruction without operands, such as "ret", is written
        // once.
        const size_t combinations = (size_t{1} * ... * listed.size());
        for (size_t combination = 0; combination < combinations; ++combination) {
            size_t rest = combination;
            [[maybe_unused]] const auto choose = [&rest](const auto& from) {
                // Treats the combination's number as digits, one for each list. With lists of 16
                // and 23 operands, number 35 gives 35 % 16 = 3 and then 35 / 16 = 2: the fourth
                // operand of the first list and the third of the second.
                const size_t chosen = rest % from.size();
                rest /= from.size();
                return from[chosen];
            };
            // The braces matter: they evaluate the choices from left to right. Each choice changes
            // `rest`, so another order would pair the digits with the wrong lists.
            const std::tuple<Operands...> chosen{choose(listed)...};
            std::string line = name;
            char separator = ' ';
            const auto write_one = [&](const auto&... operand) {
                (show(line, separator, operand), ...);
                // The same operands go to the emitter, with constants converted to plain numbers.
                write(emitter_, given(operand)...);
            };
            std::apply(write_one, chosen);
            expected_.push_back(line);
        }
    }

    // The first operand follows a space and the later ones a comma, as in "add eax,ecx".
    static void show(std::string& line, char& separator, const auto& operand) {
        line += separator + text(operand);
        separator = ',';
    }
    // A condition is no operand in the text. It replaces the star in the name, wherever it stands
    // in the argument list, and leaves the separator alone: "cmov*" becomes "cmove".
    static void show(std::string& line, char&, Cond cond) { line.replace(line.find('*'), 1, text(cond)); }
    static void show(std::string& line, char&, Compare how) { line.replace(line.find('*'), 1, text(how)); }

    // objdump pads the names with spaces to align the operands. This reduces each gap to one space
    // and drops the line's end.
    static std::string single_spaced(const std::string& line) {
        std::istringstream words(line);
        std::string joined;
        for (std::string word; words >> word;) joined += (joined.empty() ? "" : " ") + word;
        return joined;
    }

    // Must be declared before the emitter, which is constructed with it.
    CodeBuffer buffer_{16 << 20};
    X64Emitter emitter_{buffer_};
    std::vector<std::string> expected_;
};

// Every base and index, alone and together. The displacements include both sides of each limit: 127 fits into
// one byte, 128 needs four.
std::vector<Address> all_addresses() {
    std::vector<Address> all;
    for (const int64_t displacement :
         {0LL, 1LL, 127LL, 128LL, 0x7FFFFFFFLL, -1LL, -128LL, -129LL, -0x80000000LL}) {
        for (const Gp64 base : gps<64>()) all.push_back(base + displacement);
        for (const Gp64 index : gps<64>()) {
            // RSP cannot be an index: its number in that place of the encoding means that there is
            // none.
            if (index == rsp) continue;
            for (const int scale : {1, 2, 4, 8}) {
                all.push_back(index * scale + displacement);
                // For each displacement there are 16 bases alone, 60 scaled indexes alone and 960
                // pairs. Nine displacements make 9324 addresses.
                for (const Gp64 base : gps<64>()) all.push_back(base + index * scale + displacement);
            }
        }
    }
    return all;
}

// Expands to two arguments, the text and a lambda, which fill the first two parameters of add().
// The lambda captures nothing, so it can become the plain function pointer that add() needs.
#define SHOWN_AS(shown, name) shown, [](X64Emitter& e, auto... operand) { e.name(operand...); }
#define INSTRUCTION(name) SHOWN_AS(#name, name)

template <int Bits>
void list_whole_numbers(Listing& listing) {
    const auto arithmetic = [&](const char* name, auto write) {
        listing.add(name, write, gps<Bits>(), gps_and_mems<Bits>());
        // An instruction can have only one operand in memory. Memory as the destination is
        // therefore listed apart, with registers alone as the source.
        listing.add(name, write, mems<Bits>(), gps<Bits>());
        listing.add(name, write, gps_and_mems<Bits>(), numbers<Bits>());
    };
    arithmetic(INSTRUCTION(add));
    arithmetic(INSTRUCTION(or_));
    arithmetic(INSTRUCTION(adc));
    arithmetic(INSTRUCTION(sbb));
    arithmetic(INSTRUCTION(and_));
    arithmetic(INSTRUCTION(sub));
    arithmetic(INSTRUCTION(xor_));
    arithmetic(INSTRUCTION(cmp));

    listing.add(INSTRUCTION(mov), gps<Bits>(), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(mov), mems<Bits>(), gps<Bits>());
    listing.add(INSTRUCTION(mov), mems<Bits>(), numbers<Bits>());
    listing.add(INSTRUCTION(test), gps_and_mems<Bits>(), gps<Bits>());
    listing.add(INSTRUCTION(test), gps_and_mems<Bits>(), numbers<Bits>());
    listing.add(INSTRUCTION(inc), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(dec), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(not_), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(neg), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(mul), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(imul), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(div), gps_and_mems<Bits>());

    const auto shift = [&](const char* name, auto write) {
        // A constant count and a count in CL are separate encodings.
        listing.add(name, write, gps_and_mems<Bits>(), counts);
        listing.add(name, write, gps_and_mems<Bits>(), by_cl);
    };
    shift(INSTRUCTION(rol));
    shift(INSTRUCTION(ror));
    shift(INSTRUCTION(rcl));
    shift(INSTRUCTION(rcr));
    shift(INSTRUCTION(shl));
    shift(INSTRUCTION(shr));
    shift(INSTRUCTION(sar));
}

// Instructions that have no form for bytes.
template <int Bits>
void list_wider_numbers(Listing& listing) {
    listing.add(INSTRUCTION(movzx), gps<Bits>(), gps_and_mems<8>());
    listing.add(INSTRUCTION(movsx), gps<Bits>(), gps_and_mems<8>());
    listing.add(INSTRUCTION(imul), gps<Bits>(), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(imul), gps<Bits>(), gps_and_mems<Bits>(), numbers<Bits>());
    listing.add(INSTRUCTION(bsf), gps<Bits>(), gps_and_mems<Bits>());
    listing.add(INSTRUCTION(bsr), gps<Bits>(), gps_and_mems<Bits>());
    // The conditions are listed first because cmovcc() takes the condition as its first argument.
    listing.add(SHOWN_AS("cmov*", cmovcc), conditions, gps<Bits>(), gps_and_mems<Bits>());

    listing.add(INSTRUCTION(shld), gps<Bits>(), gps<Bits>(), counts);
    listing.add(INSTRUCTION(shld), gps<Bits>(), gps<Bits>(), by_cl);
    listing.add(INSTRUCTION(bt), gps<Bits>(), gps<Bits>());
    listing.add(INSTRUCTION(bt), gps_and_mems<Bits>(), counts);
}

template <int Bits>
void list_32_and_64_bits(Listing& listing) {
    // The source has 16 bits here, so a 16-bit destination would have nothing to extend.
    listing.add(INSTRUCTION(movzx), gps<Bits>(), gps_and_mems<16>());
    listing.add(INSTRUCTION(movsx), gps<Bits>(), gps_and_mems<16>());
    listing.add(INSTRUCTION(bswap), gps<Bits>());
    listing.add(INSTRUCTION(cvtsi2ss), xmms, gps_and_mems<Bits>());
    listing.add(INSTRUCTION(cvtsi2sd), xmms, gps_and_mems<Bits>());
    // The memory operand has the size of the floating-point source, not of the register that
    // receives the integer: 32 bits for a float, 64 for a double.
    listing.add(INSTRUCTION(cvtss2si), gps<Bits>(), xmms_and_mems<32>());
    listing.add(INSTRUCTION(cvttss2si), gps<Bits>(), xmms_and_mems<32>());
    listing.add(INSTRUCTION(cvttsd2si), gps<Bits>(), xmms_and_mems<64>());
}

void list_single_forms(Listing& listing) {
    // There is no list for 64 bits, because the emitter may then write the shorter move to the
    // 32-bit register, and objdump would show that register's name.
    listing.add(INSTRUCTION(mov), gps<8>(), numbers<8>());
    listing.add(INSTRUCTION(mov), gps<16>(), numbers<16>());
    listing.add(INSTRUCTION(mov), gps<32>(), numbers<32>());
    // The emitter calls every sign extension movsx, but objdump has a separate name for the one
    // from 32 to 64 bits.
    listing.add(SHOWN_AS("movsxd", movsx), gps<64>(), gps_and_mems<32>());
    // The many addresses are tried with one destination only. All 16 would make 149184
    // instructions, so the other registers get just two addresses below.
    listing.add(INSTRUCTION(lea), std::vector{eax}, all_addresses());
    listing.add(INSTRUCTION(lea), gps<64>(), std::vector<Address>{rax, r13 + r14 * 8 + 5});
    listing.add(INSTRUCTION(push), gps<64>());
    listing.add(INSTRUCTION(pop), gps<64>());
    listing.add(INSTRUCTION(call), gps_and_mems<64>());
    listing.add(INSTRUCTION(jmp), gps_and_mems<64>());
    listing.add(SHOWN_AS("set*", setcc), conditions, gps_and_mems<8>());
    listing.add(INSTRUCTION(lahf));
    listing.add(INSTRUCTION(sahf));
    listing.add(INSTRUCTION(cmc));
    listing.add(INSTRUCTION(stc));
    listing.add(INSTRUCTION(ret));
}

void list_floating_point(Listing& listing) {
    // `more` holds the lists of any further operands, such as the selector byte of insertps.
    const auto single = [&](const std::string& name, auto write, const auto&... more) {
        listing.add(name, write, xmms, xmms_and_mems<32>(), more...);
    };
    const auto double_ = [&](const std::string& name, auto write, const auto&... more) {
        listing.add(name, write, xmms, xmms_and_mems<64>(), more...);
    };
    const auto packed = [&](const std::string& name, auto write, const auto&... more) {
        listing.add(name, write, xmms, xmms_and_mems<128>(), more...);
    };

    single(INSTRUCTION(movss));
    single(INSTRUCTION(addss));
    single(INSTRUCTION(mulss));
    single(INSTRUCTION(subss));
    single(INSTRUCTION(divss));
    single(INSTRUCTION(sqrtss));
    single(INSTRUCTION(ucomiss));
    single(INSTRUCTION(cvtss2sd));
    single(INSTRUCTION(insertps), counts);

    double_(INSTRUCTION(movq));
    double_(INSTRUCTION(addsd));
    double_(INSTRUCTION(mulsd));
    double_(INSTRUCTION(subsd));
    double_(INSTRUCTION(divsd));
    double_(INSTRUCTION(sqrtsd));
    double_(INSTRUCTION(ucomisd));
    double_(INSTRUCTION(cvtsd2ss));

    packed(INSTRUCTION(movaps));
    packed(INSTRUCTION(andnps));
    packed(INSTRUCTION(xorps));
    packed(INSTRUCTION(pcmpeqd));
    packed(INSTRUCTION(pshufd), counts);

    // Here the comparison is the last argument, yet it still lands in the name: "cmpltss
    // xmm0,xmm1".
    single(SHOWN_AS("cmp*ss", cmpss), comparisons);
    double_(SHOWN_AS("cmp*sd", cmpsd), comparisons);

    listing.add(INSTRUCTION(pslld), xmms, counts);

    listing.add(INSTRUCTION(vfmadd231ss), xmms, xmms, xmms_and_mems<32>());
    listing.add(INSTRUCTION(vfmadd231ps), xmms, xmms, xmms_and_mems<128>());
}

void list_moves_from_xmm(Listing& listing) {
    // The destinations are memory alone, because the lists above already contain the moves between
    // two registers.
    listing.add(INSTRUCTION(movss), mems<32>(), xmms);
    listing.add(INSTRUCTION(movq), mems<64>(), xmms);
    listing.add(INSTRUCTION(movaps), mems<128>(), xmms);
    listing.add(INSTRUCTION(movd), xmms, gps_and_mems<32>());
    listing.add(INSTRUCTION(movd), gps_and_mems<32>(), xmms);
    listing.add(INSTRUCTION(movq), xmms, gps<64>());
    listing.add(INSTRUCTION(movq), gps<64>(), xmms);
}

TEST(Instructions, ReadAsTheyWereMeant) {
    // All sizes go into one listing, so objdump runs only once for the whole test.
    Listing listing;
    list_whole_numbers<8>(listing);
    list_whole_numbers<16>(listing);
    list_whole_numbers<32>(listing);
    list_whole_numbers<64>(listing);
    list_wider_numbers<16>(listing);
    list_wider_numbers<32>(listing);
    list_wider_numbers<64>(listing);
    list_32_and_64_bits<32>(listing);
    list_32_and_64_bits<64>(listing);
    list_single_forms(listing);
    list_floating_point(listing);
    list_moves_from_xmm(listing);
    listing.compare_with_objdump();
}

}  // namespace
}  // namespace ivra::jit
