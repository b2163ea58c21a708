// Looks for programs and states that crash Ivra. Build it with IVRA_SANITIZE to also find errors that don't
// cause a crash:
//
//     fuzz-hikaru accesses|states SECONDS [SEED]
//
// Fatal errors that Ivra reports don't stop the search. They are listed at the end. If Ivra crashes, the last
// seed printed reproduces the crash.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <random>
#include <string>

#include "base/files.h"
#include "base/state_file.h"
#include "machine/chips/sh4/sh4_machine.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

class Dice {
public:
    explicit Dice(uint32_t seed) : numbers_(seed) {}
    uint32_t below(uint32_t limit) { return numbers_() % limit; }
    uint32_t word() {  // a small number, a single bit, an address, or any number
        switch (below(4)) {
            case 0: return below(8);
            case 1: return 1u << below(32);
            case 2: return 0x40000000 | below(0x4C000000 - 0x40000000);
            default: return static_cast<uint32_t>(numbers_());
        }
    }

private:
    std::mt19937 numbers_;
};

// --- Random accesses by both SH-4s, and random code for the MIE's Z80

struct Place {
    uint32_t begin, bytes;
    uint32_t largest = 4, smallest = 1;  // sizes of accesses, in bytes; other sizes may be fatal
};
constexpr Place places[] = {
    {0xA0400000, 4, 4, 2},      // graphics chips
    {0xB5000018, 0x40, 4, 4},   //
    {0xB8001000, 0x20, 4, 4},   //
    {0xBA000018, 0x228, 4, 4},  //
    {0xBB000000, 0x800000},     // framebuffer
    {0xA0820000, 0x20000},      // MIE
    {0xA1000000, 0x200, 4, 2},  //
    {0xBA800020, 0xE0},         // the MIE's ports as the slave sees them
    {0xA0C00000, 0x10000},      // backup RAM
    {0xA2000000, 0x2000000},    // banks
    {0xB6000000, 0x2000000},    //
    {0xB4000000, 0x28, 4, 4},   // communication box
    {0xB4000030, 0xFFFFD0},     // command RAM
    {0xB0000100, 0xFFFF00},     // command RAM as the slave sees it
    {0xAC000000, 0x2000000},    // RAM
    {0xA5000000, 0xF000000},    // mostly unused addresses
    {0xFFD80008, 8, 4, 4},      // timers
};

Step random_access(Dice& dice) {
    const Place& place = places[dice.below(std::size(places))];
    const uint32_t size = std::clamp(1u << dice.below(3), place.smallest, place.largest);
    const uint32_t number = size == 4 ? 2 : size - 1;
    const auto kind = static_cast<Step::Kind>((dice.below(3) ? Step::Write8 : Step::Read8) + number);
    return {kind, place.begin + (dice.below(place.bytes) & ~(size - 1)), dice.word()};
}

// Makes the SH-4's own DMA controller copy data between two random addresses.
Script random_dma(Dice& dice) {
    // Values for the register CHCR1. `counting_up` starts a transfer in which both addresses count up. The
    // transfer size is a code from 0 to 4, multiplied by `unit`.
    constexpr uint32_t counting_up = 0x5401, unit = 0x10;
    constexpr uint32_t areas[] = {0x00820000, 0x02000000, 0x03800000, 0x0C000000,
                                  0x0DF00000, 0x14400000, 0x16000000, 0x1B000000};
    const auto address = [&] { return areas[dice.below(std::size(areas))] + dice.below(0x1000) * 32; };
    return {{Step::Write32, 0xFFA00010, address()},
            {Step::Write32, 0xFFA00014, address()},
            {Step::Write32, 0xFFA00018, dice.below(0x4000)},
            {Step::Write32, 0xFFA0001C, counting_up | unit * dice.below(5)},
            {Step::Write32, 0xFFA0001C, 0}};
}

// Starts three transfers. The memory controller copies memory. The graphics chips copy pixels within the
// framebuffer, and load textures.
Script random_transfers(Dice& dice) {
    return {{Step::Write32, 0xA4000030, dice.word() & ~3u},
            {Step::Write32, 0xA4000034, dice.word() & ~3u},
            {Step::Write32, 0xA4000038, 1 << 24 | dice.below(0x10000)},
            {Step::Write32, 0xBA040000, dice.word() & 0x1FFFFF},
            {Step::Write32, 0xBA040004, dice.word() & 0x1FFFFF},
            {Step::Write32, 0xBA040008, dice.below(0x100) << 16 | dice.below(0x400)},
            {Step::Write32, 0xBA04000C, 1},
            {Step::Write32, 0xB500000C, 0x48000000 | dice.below(0x3FF0)},
            {Step::Write32, 0xB5000010, dice.below(100)},
            {Step::Write32, 0xB5000014, 1}};
}

Script random_script(Dice& dice, bool master) {
    // Sets ICR.IRLM, turns on DMA and starts the timers. Without IRLM, the interrupt at the end of a transfer
    // would be a fatal error.
    Script script = {
        {Step::Write16, 0xFFD00000, 0x80}, {Step::Write32, 0xFFA00040, 1}, {Step::Write8, 0xFFD80004, 7}};
    if (master) script.push_back({Step::Write32, 0xB500008C, 0x02020202});  // allows texel writes of any size
    for (int i = 0; i < 2000; ++i) {
        script.push_back(random_access(dice));
        if (dice.below(8) == 0)
            script.push_back({Step::Write8, 0xA4000012 + dice.below(10), dice.below(0x80)});
        if (dice.below(32) == 0) script = script + random_dma(dice);
        if (master && dice.below(32) == 0) script = script + random_transfers(dice);
    }
    return script;
}

// Global because fatal() can jump out of a run. A local board would then never be destroyed.
std::unique_ptr<ScriptedBoard> board;

void fuzz_accesses(Dice& dice) {
    Game game = scripted_game(random_script(dice, true), random_script(dice, false));
    // In a quarter of the runs, the MIE's program consists of random bytes. More such runs would find little,
    // since the MIE soon selects an unsupported screen, which ends the run.
    if (dice.below(4) == 0)
        for (uint8_t& byte : game.roms[1].second) byte = static_cast<uint8_t>(dice.below(256));
    board = std::make_unique<ScriptedBoard>(std::move(game));
    board->run_frames(2);
}

// --- States with a few damaged bytes outside the large memories

class SavedState {
public:
    SavedState() {
        ScriptedBoard test(some_devices());
        test.run_frames(2);
        StateFile state;
        if (!test.board.save_state(state, nullptr)) std::abort();
        const std::vector<uint8_t> bytes = std::move(state).take_memory();  // without a checksum
        if (!replace_file(path_, bytes)) std::exit(2);
        for (uint32_t at = 32, size = 0; at < bytes.size(); at += 4 + size) {
            size = load_le<uint32_t>(&bytes[at]);
            if (size < 4 << 20) items_.emplace_back(at + 4, size);
        }
    }
    ~SavedState() { std::filesystem::remove(path_); }

    void fuzz(Dice& dice) {
        std::fstream file(path_, std::ios::binary | std::ios::in | std::ios::out);
        std::map<uint32_t, char> was;
        for (uint32_t count = 1 + dice.below(4); count != 0; --count) {
            const auto [begin, size] = items_[1 + dice.below(static_cast<uint32_t>(items_.size()) - 1)];
            const uint32_t at = begin + dice.below(size);
            file.seekg(at);
            was.emplace(at, static_cast<char>(file.get()));
            file.seekp(at);
            file.put(static_cast<char>(dice.word()));
        }
        file.flush();
        auto state = StateFile::load(path_);
        for (const auto& [at, byte] : was) file.seekp(at).put(byte);
        file.flush();
        board = std::make_unique<ScriptedBoard>(some_devices());
        if (!state || !board->board.load_state(*state, nullptr)) return;
        ++taken_;
        board->run_frames(2);
    }
    unsigned taken() const { return taken_; }

private:
    static Script some_devices() {
        return {{Step::Write8, 0xA400001A, 0x0C},
                {Step::Write32, 0xA2702800, 0xF},
                {Step::Write32, 0xBA0001B4, 1}};
    }

    const std::string path_ =
        std::filesystem::temp_directory_path() / ("fuzz-hikaru-" + std::to_string(std::random_device()()));
    std::vector<std::pair<uint32_t, uint32_t>> items_;
    unsigned taken_ = 0;
};

int run(const std::string& what, int seconds, uint32_t seed) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    std::optional<SavedState> saved;
    if (what == "states") saved.emplace();
    std::map<std::string, unsigned> endings;
    for (; std::chrono::steady_clock::now() < end; ++seed) {
        std::fprintf(stderr, "seed %u\n", seed);
        const std::string ending = fatal_text_of([&] {
            Dice dice(seed);
            saved ? saved->fuzz(dice) : fuzz_accesses(dice);
        });
        ++endings[ending.substr(0, ending.find_last_of('('))];
    }
    for (const auto& [text, count] : endings)
        std::fprintf(stderr, "%u times: %s\n", count, text.empty() ? "no end" : text.c_str());
    if (saved) std::fprintf(stderr, "%u states were taken\n", saved->taken());
    return 0;
}

}  // namespace
}  // namespace ivra::hikaru

int main(int count, char** arguments) {
    if (count < 3) return std::fprintf(stderr, "fuzz-hikaru accesses|states SECONDS [SEED]\n"), 2;
    return ivra::hikaru::run(arguments[1], std::atoi(arguments[2]),
                             count > 3 ? static_cast<uint32_t>(std::atoi(arguments[3])) : 1);
}
