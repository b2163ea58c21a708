/*
 * Recognises known programs by their machine code, to learn where they wait and where they keep
 * certain variables. Most searches compare the code at fixed addresses with a table of rows, while
 * find_force_variables() searches the whole program for two patterns and reads the addresses out
 * of the code it finds. Each search returns an empty result if nothing fits, so an unknown program
 * yields no address rather than a wrong one. The two waits() methods then test the current
 * contents of memory against the conditions of the loop that was found.
 */
#include "machine/gaelco3d/known_programs.h"

#include <algorithm>
#include <type_traits>

#include "base/bytes.h"
#include "base/fingerprint.h"

namespace ivra::gaelco3d {

namespace {

// --- 68000 opcodes to search for. In the first three lines, a 32-bit address follows each opcode.
constexpr uint16_t load_byte = 0x1039, load_word = 0x3039, load_address = 0x41F9;
constexpr uint16_t add_word = 0xD079, multiply_word = 0xC1F9;
constexpr uint16_t test_word = 0x4A79, clear_byte = 0x4239, call = 0x4EB9;
constexpr uint16_t store_byte = 0x13FC, store_word = 0x33FC,
                   store_long = 0x23FC;        // in all three, the value to store comes before the address
constexpr uint16_t test_bit_of_byte = 0x0839;  // the bit's number comes before the address
// compare_word and set_status take a 16-bit value right after the opcode. divide_by_16 is an
// arithmetic shift by 4 bits, so it keeps the sign.
constexpr uint16_t compare_word = 0x0C40, set_status = 0x46FC, divide_by_16 = 0xE880, go_back = 0x4E75;
// This is only the first byte of the instruction. The second byte is the distance of the jump,
// which is why searches treat the two separately.
constexpr uint8_t branch_if_equal = 0x67;

struct Skip {
    size_t bytes;
};
constexpr Skip any_address{4};

// True if the program has exactly these bytes, words and longs in a row, starting at `at`. A Skip matches any
// bytes.
template <class... Parts>
bool has_code(Program program, size_t at, Parts... parts) {
    // The type of a part decides how many bytes it covers: a uint16_t compares two and a uint32_t
    // four. A constant of the wrong width would shift all the parts after it.
    const auto fits = [&](auto part) {
        if constexpr (std::is_same_v<decltype(part), Skip>) {
            at += part.bytes;
            return at <= program.size();
        } else {
            const size_t from = at;
            at += sizeof part;
            // The size is checked before the load, so a pattern that runs past the end of the
            // program fails without reading there.
            return at <= program.size() && load_be<decltype(part)>(&program[from]) == part;
        }
    };
    // The fold runs from left to right and stops at the first mismatch. Both matter, because each
    // part moves `at` on for the next one.
    return (fits(parts) && ...);
}

uint32_t long_at(Program program, size_t at) {
    return load_be<uint32_t>(&program[at]);
}

// Returns the address that passes the test. Empty if there is no such address, or more than one.
template <class Test>
std::optional<size_t> find_only(Program program, Test test) {
    std::optional<size_t> found;
    // 68000 instructions start at even addresses, so odd ones are skipped.
    for (size_t at = 0; at < program.size(); at += 2) {
        if (!test(at)) continue;
        // A second match makes the result ambiguous, so neither is used.
        if (found) return {};
        found = at;
    }
    return found;
}

// The last row that passes the test. Null if none does.
template <class Row, size_t count, class Test>
const Row* find_last(const std::array<Row, count>& rows, Test test) {
    // Searches from the end, so a later row wins if several rows fit.
    const auto found = std::find_if(rows.rbegin(), rows.rend(), test);
    return found == rows.rend() ? nullptr : &*found;
}

}  // namespace

// --- Where the main program waits

bool MainLoop::waits(const Ram& ram) const {
    const auto word = [&](uint32_t at) { return ram.read<uint16_t>(at); };
    const auto bit_of = [&](uint32_t at, unsigned number) { return bit(ram.read<uint8_t>(at), number); };
    switch (test) {
        case Test::Counters:
            return word(0xFE42E4) == 0 &&
                   (word(0xFE42DA) > 30 || word(0xFE4314) == (bit_of(0xFE7F8B, 0) ? 0x3E0 : 0) ||
                    !bit_of(0xFE431D, 0));
        case Test::Count:
            // The flag counts as a signed number here: 0xFFFF is -1 and passes the test, while 1
            // does not.
            return static_cast<int16_t>(word(flag)) <= 0 && (word(0xFE27C4) != 0 || word(0xFE7FFC) == 0);
        // These are the conditions under which the loop of find_68000_loop() goes round again: no
        // job, and bit 5 of the flag clear, which makes the tested function return early.
        case Test::Bit: return word(job) == 0 && !bit_of(flag, 5);
        // This loop writes 1 to the flag on each pass. Only when the flag already is 1 does
        // another pass leave the RAM unchanged.
        case Test::Word: return word(job) == 0 && word(flag) == 1;
    }
    return false;
}

// Each row has the loop's address, its test and, for Count, the flag, followed by two pieces of
// code with their start, length and fingerprint. The last three rows share their fingerprints and
// differ only in where the first piece starts, so the address is part of the identification.
const std::array<KnownMainLoop, 5> known_68020_loops = {{
    {{0x00072E, MainLoop::Test::Counters},
     {{{0x00072E, 14, 0xC6EB82C318A1F7B2}, {0x031F84, 106, 0x9337122DEAE2E8F4}}}},
    {{0x02FB14, MainLoop::Test::Count, 0xFE64CC},
     {{{0x02FB14, 22, 0x27B09CD77CA8450F}, {0x001A18, 36, 0xC81B3E013D5F0D6B}}}},
    {{0x030556, MainLoop::Test::Count, 0xFE64E2},
     {{{0x030556, 22, 0x4CA46700DBEB0B61}, {0x001A18, 36, 0xC81B3E013D5F0D6B}}}},
    {{0x03054C, MainLoop::Test::Count, 0xFE64E2},
     {{{0x03054C, 22, 0x4CA46700DBEB0B61}, {0x001A18, 36, 0xC81B3E013D5F0D6B}}}},
    {{0x030520, MainLoop::Test::Count, 0xFE64E2},
     {{{0x030520, 22, 0x4CA46700DBEB0B61}, {0x001A18, 36, 0xC81B3E013D5F0D6B}}}},
}};

std::optional<MainLoop> find_68020_loop(Program program, std::span<const KnownMainLoop> known) {
    const auto has_piece = [&](const KnownMainLoop::Piece& piece) {
        // subspan() requires a piece that lies within the program, so a short program has to be
        // turned away first.
        if (piece.start + piece.bytes > program.size()) return false;
        Fingerprint fingerprint;
        fingerprint.add_bytes(program.subspan(piece.start, piece.bytes));
        return fingerprint.value() == piece.fingerprint;
    };
    std::optional<MainLoop> found;
    // All pieces of a row must match. The search doesn't stop at a match, so the last matching row
    // wins.
    for (const KnownMainLoop& row : known)
        if (std::ranges::all_of(row.pieces, has_piece)) found = row.loop;
    return found;
}

std::optional<MainLoop> find_68000_loop(Program program) {
    struct Row {
        uint32_t loop, test, flag, job;  // `test` is the address of a function, or 0 if the loop calls none
    };
    // The last two rows have the same loop address. The flag and job addresses inside the code
    // tell them apart.
    static constexpr std::array<Row, 5> rows = {{
        {0x000740, 0x0085E2, 0xFE3225, 0xFE2818},
        {0x000732, 0x008568, 0xFE321D, 0xFE2812},
        {0x00072C, 0x00844C, 0xFE321B, 0xFE2812},
        {0x0010A4, 0, 0xFE0512, 0xFE04B4},
        {0x0010A4, 0, 0xFE0510, 0xFE04B2},
    }};
    const auto tests_bit = [&](const Row& row) {
        constexpr uint16_t bit_number = 5;
        if (!has_code(program, row.test, test_bit_of_byte, bit_number, row.flag, branch_if_equal, Skip{1}))
            return false;
        // The branch's distance is the tenth byte of the function, and it counts from the end of
        // the branch, at byte 10. A distance of 8 would lead to `row.test` + 18. The return
        // instruction must be there, which proves that the function does nothing more when the bit
        // is clear.
        const auto distance = static_cast<int8_t>(program[row.test + 9]);
        return has_code(program, row.test + 10 + distance, go_back);
    };
    const auto is_there = [&](const Row& row) {
        // The low byte is a signed distance from the end of the branch. 0xF2 is -14: 12 bytes of
        // code and the branch's own 2 lead back to the start of the loop. 0xEC is -20, for 18
        // bytes and the branch.
        constexpr uint16_t loop_on_12 = 0x67F2, loop_on_18 = 0x67EC;
        if (row.test != 0)
            return has_code(program, row.loop, call, row.test, test_word, row.job, loop_on_12) &&
                   tests_bit(row);
        constexpr uint16_t one = 1, all_interrupts = 0x2000;
        return has_code(program, row.loop, store_word, one, row.flag, set_status, all_interrupts, test_word,
                        row.job, loop_on_18);
    };
    const Row* row = find_last(rows, is_there);
    if (!row) return {};
    return MainLoop{row->loop, row->test != 0 ? MainLoop::Test::Bit : MainLoop::Test::Word, row->flag,
                    row->job};
}

// --- Where the other processors wait

bool SoundLoop::waits(std::span<const uint16_t> data) const {
    // The values are compared as signed 16-bit numbers, so 0xFFFF is less than 0.
    const auto word = [&](unsigned number) { return static_cast<int16_t>(data[counters + number]); };
    return word(1) > word(0) && word(8) == 0;
}

std::optional<SoundLoop> find_sound_loop(std::span<const uint32_t> program) {
    struct Row {
        SoundLoop loop;
        std::array<uint32_t, 8> code;
    };
    static constexpr std::array<Row, 2> rows = {{
        {{67, 4}, {0x838040, 0x838054, 0x22E00F, 0x1C1435, 0x8380C0, 0x22780F, 0x1C04B1, 0x18043F}},
        {{68, 5}, {0x838050, 0x838064, 0x22E00F, 0x1C13D5, 0x8380D0, 0x22780F, 0x1C04C1, 0x18044F}},
    }};
    // The program must have at least 76 words, because the second row compares 8 words from
    // address 68.
    const Row* row = find_last(rows, [&](const Row& known) {
        return std::ranges::equal(known.code, program.subspan(known.loop.address, known.code.size()));
    });
    if (!row) return {};
    return row->loop;
}

std::optional<uint16_t> find_kick_loop(std::span<const uint16_t> program) {
    // The ten words from 502 to 511 are the end of the chips' 512-word program. A span of fewer
    // than 502 words is not allowed here.
    constexpr uint16_t address = 502;
    constexpr std::array<uint16_t, 10> code = {0x0064, 0x1A06, 0x141E, 0x1E06, 0x019E,
                                               0x189E, 0x29F6, 0x181E, 0x2165, 0x29F6};
    if (!std::ranges::equal(program.subspan(address), code)) return {};
    return address;
}

// --- What driving games keep

std::optional<ForceVariables> find_force_variables(Program program) {
    // The code that computes the force of the wheel's motor. It tests whether the car is on the ground,
    // multiplies two factors, divides the product by 16, adds another value and compares the sum with -128.
    const auto computes_force = [&](size_t at) {
        constexpr uint16_t lowest = 0xFF80;
        return has_code(program, at, test_word, any_address, Skip{20}, load_word, any_address, multiply_word,
                        any_address, divide_by_16, add_word, any_address, compare_word, lowest);
    };
    const auto looks_at_ground = [&](size_t at) {
        constexpr uint16_t zero = 0;
        return has_code(program, at, store_byte, zero, any_address, load_byte, any_address, branch_if_equal);
    };
    // Both patterns skip over addresses and could fit unrelated code, so each must occur exactly
    // once.
    const auto force = find_only(program, computes_force), ground = find_only(program, looks_at_ground);
    if (!force || !ground) return {};
    // The offsets follow from the patterns. In the first, the opcode and address of the test take
    // 6 bytes and the skipped code 20, so the load's opcode is at 26 and its address at 28. The
    // multiplication's opcode is at 32 and its address at 34. In the second, the store takes 8
    // bytes and the load's opcode 2, which puts the address at 10.
    return ForceVariables{.factors = {long_at(program, *force + 28), long_at(program, *force + 34)},
                          .on_ground = long_at(program, *force + 2),
                          .off_road = long_at(program, *ground + 10)};
}

std::optional<RangeRecord> find_range_record(Program program) {
    struct Row {
        uint32_t start, set_up;  // addresses of functions
        RangeRecord record;
    };
    // Two rows have the same `start`, so the address of the function called there has to tell them
    // apart.
    static constexpr std::array<Row, 3> rows = {{
        {0x000550, 0x008358, {.entries = 0xFE322A, .marker = 0xFE32C4}},
        {0x00054E, 0x0082DE, {.entries = 0xFE3222, .marker = 0xFE32C0}},
        {0x00054E, 0x0081C2, {.entries = 0xFE3220, .marker = 0xFE32BE}},
    }};
    const Row* row = find_last(rows, [&](const Row& known) {
        constexpr uint32_t lamp = 0x510167;
        // The first check ties the marker's address to the code that stores the valid value, and
        // the second ties the address of the entries to the function that sets them up. Both must
        // hold before the record's addresses are used.
        return has_code(program, known.start, call, known.set_up, store_long, RangeRecord::valid,
                        known.record.marker) &&
               has_code(program, known.set_up, clear_byte, lamp, load_address, known.record.entries);
    });
    if (!row) return {};
    return row->record;
}

}  // namespace ivra::gaelco3d
