// The Z80's single-step test vectors. Each case has one instruction and all its bus accesses.
#pragma once

#include <cstdint>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "machine/chips/z80/z80_machine.h"
#include "tools/step_tests/step_tests.h"

namespace ivra {

namespace z80_steps {

// --- Reading a file: simple JSON, without fractions, escapes, true or false

struct Json {
    int number = -1;  // also -1 for null
    std::string text;
    std::vector<Json> list;
    std::map<std::string, Json> members;

    // Throws std::out_of_range if the name is missing, as the list form below does for a bad
    // index. run_step_file catches it and counts the file as damaged.
    const Json& operator[](const char* name) const { return members.at(name); }
    const Json& operator[](int index) const { return list.at(static_cast<size_t>(index)); }
};

// Reads by recursive descent: value() calls itself for nested lists and objects, and each call
// removes what it read from the front of rest_. The reader only views the text, so the text must
// outlive it, but the Json it returns owns its strings.
class JsonReader {
public:
    explicit JsonReader(std::string_view text) : rest_(text) {}

    Json value() {
        Json json;
        if (next_is('[')) {
            // Looking for the end first makes an empty list work. If the text stops inside a list,
            // value() throws, so the loop can't run forever.
            while (!next_is(']')) {
                json.list.push_back(value());
                next_is(',');
            }
        } else if (next_is('{')) {
            while (!next_is('}')) {
                const std::string name = value().text;
                next_is(':');
                json.members[name] = value();
                next_is(',');
            }
        } else if (next_is('"')) {
            // Without a closing quote, find gives npos, and take throws because that is longer
            // than any text.
            json.text = take(rest_.find('"'));
            next_is('"');
        } else {
            // The character that ends the word stays in rest_ for the caller, which needs it as a
            // comma or closing bracket. Any word other than null that doesn't start as a number
            // makes stoi throw.
            const std::string word = take(rest_.find_first_of(",]} \n"));
            if (word != "null") json.number = std::stoi(word);
        }
        return json;
    }

private:
    // Skips spaces and newlines even if the character doesn't match, but removes the character
    // only on a match. The min covers text with nothing but blanks left, where the search gives
    // npos.
    bool next_is(char character) {
        rest_.remove_prefix(std::min(rest_.find_first_not_of(" \n"), rest_.size()));
        if (!rest_.starts_with(character)) return false;
        rest_.remove_prefix(1);
        return true;
    }
    std::string take(size_t length) {
        if (length > rest_.size()) throw std::runtime_error("a file of step vectors ends too early");
        const std::string taken(rest_.substr(0, length));
        rest_.remove_prefix(length);
        return taken;
    }

    std::string_view rest_;
};

// --- Running a case

struct Result {
    Z80Registers regs;
    size_t cycles;
    std::string accesses;

    bool operator==(const Result&) const = default;
};

inline Z80Registers registers(const Json& state) {
    // With a = 0x12 and f = 0x34, the pair is 0x1234.
    const auto pair = [&](const char* high, const char* low) {
        return static_cast<uint16_t>(state[high].number << 8 | state[low].number);
    };
    const auto word = [&](const char* name) { return static_cast<uint16_t>(state[name].number); };
    const auto byte = [&](const char* name) { return static_cast<uint8_t>(state[name].number); };
    Z80Registers regs{};
    regs.af = pair("a", "f");
    regs.bc = pair("b", "c");
    regs.de = pair("d", "e");
    regs.hl = pair("h", "l");
    regs.other_af = word("af_");
    regs.other_bc = word("bc_");
    regs.other_de = word("de_");
    regs.other_hl = word("hl_");
    regs.ix = word("ix");
    regs.iy = word("iy");
    regs.sp = word("sp");
    regs.pc = word("pc");
    regs.wz = word("wz");
    regs.i = byte("i");
    regs.r = byte("r");
    regs.iff1 = byte("iff1");
    regs.iff2 = byte("iff2");
    regs.interrupt_mode = byte("im");
    regs.after_ei = byte("ei");
    regs.after_ld_a_ir = byte("p");
    // In the vectors, q holds all flags that the last instruction computed. In the core, it is a mask for
    // flags 3 and 5.
    regs.q = byte("q") & z80::flags_53;
    return regs;
}

// Turns the list of clocks into the same text that the machine records. Each clock holds address,
// data and pins: "r--i" becomes an 'i' access, "-w-i" an 'o'. Clocks with the pins "----" add no
// access, but still count as cycles.
inline Result expected_result(const Json& c) {
    Result expected{registers(c["final"]), c["cycles"].list.size(), {}};
    for (size_t i = 0; i < expected.cycles; ++i) {
        const Json& clock = c["cycles"][i];
        const std::string& pins = clock[2].text;
        if (pins == "----") continue;
        const bool reads = pins[0] == 'r', port = pins[3] == 'i';
        // If a read is in the last clock, there is no next one, and the index throws.
        const Json& data = reads ? c["cycles"][i + 1][1] : clock[1];  // a read gets its data one clock later
        expected.accesses +=
            Z80Machine::access(port ? (reads ? 'i' : 'o') : (reads ? 'r' : 'w'),
                               static_cast<uint16_t>(clock[0].number), static_cast<uint8_t>(data.number));
    }
    return expected;
}

inline Result run(const Json& c) {
    Z80Machine machine;
    // A reference, so the changes after step() reach the result too.
    Z80Registers& regs = machine.core.regs;
    regs = registers(c["initial"]);
    for (const Json& cell : c["initial"]["ram"].list)
        machine.memory[cell[0].number] = static_cast<uint8_t>(cell[1].number);
    if (c.members.contains("ports")) machine.port_value = static_cast<uint8_t>(c["ports"][0][1].number);
    const uint32_t cycles = machine.core.step();
    // Turns the core's mask into flag values, as in the expected result. A mask of 0x28 with F =
    // 0x4c gives 0x08.
    regs.q &= regs.f();
    regs.previous_q = 0;  // the vectors don't have this
    regs.halted = false;  // the vectors don't have this either
    return {regs, cycles, machine.accesses};
}

// --- Known differences between Ivra's processor and the vectors

struct Rule {
    const char* reason;
    bool (*applies)(std::string_view opcode);
    void (*adjust)(Result& expected, Result& actual);
};

// Searches for a substring, so the opcode must be complete: "ED B" would match as well.
inline bool is_one_of(std::string_view opcodes, std::string_view opcode) {
    return opcodes.find(opcode) != std::string_view::npos;
}

// A rule should level only the field it explains, so that a difference in any other field still
// fails the case.
constexpr Rule rules[] = {
    {"INIR, INDR, OTIR and OTDR leave WZ beside the port, also while they repeat",
     [](std::string_view opcode) { return is_one_of("ED B2, ED B3, ED BA, ED BB", opcode); },
     [](Result& expected, Result& actual) { expected.regs.wz = actual.regs.wz; }},
};

inline std::string text_of(const Result& result) {
    const Z80Registers& r = result.regs;
    char text[160];
    std::snprintf(
        text, sizeof text,
        "AF %04x BC %04x DE %04x HL %04x IX %04x IY %04x SP %04x PC %04x WZ %04x I %02x R %02x Q %02x "
        "after %zu cycles\n",
        r.af, r.bc, r.de, r.hl, r.ix, r.iy, r.sp, r.pc, r.wz, r.i, r.r, r.q, result.cycles);
    // The accesses are added outside the buffer because their length varies.
    return text + result.accesses;
}

}  // namespace z80_steps

// Counts a case as skipped if the rules above explain every difference.
inline StepSummary run_z80_steps(const std::filesystem::path& path) {
    using namespace z80_steps;
    const auto file = read_file(path);
    if (!file) return {.failed = 1, .first_difference = "the file can't be read"};
    StepSummary summary;
    const Json cases = JsonReader({reinterpret_cast<const char*>(file->data()), file->size()}).value();
    for (const Json& c : cases.list) {
        // Not const, because the rules may change both.
        Result actual = run(c), expected = expected_result(c);
        if (actual == expected) {
            ++summary.passed;
            continue;
        }
        // Cutting off the last five characters, the space and four digits, leaves "ED B2" for the
        // rules.
        const std::string& name = c["name"].text;  // "ED B2 0000": the opcode and the case's number
        for (const Rule& rule : rules)
            if (rule.applies(std::string_view(name).substr(0, name.size() - 5)))
                rule.adjust(expected, actual);
        if (actual == expected) {
            ++summary.skipped;
        } else if (summary.failed++ == 0) {
            // Only the first failure gets here with a count of zero. The expected text is printed
            // after the rules have adjusted it.
            summary.first_difference = name + "\n" + text_of(actual) + "not\n" + text_of(expected);
        }
    }
    return summary;
}
inline constexpr StepTests z80_step_tests{"z80", ".json", run_z80_steps};

}  // namespace ivra
