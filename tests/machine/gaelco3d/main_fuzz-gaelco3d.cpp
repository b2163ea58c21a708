// Tries to crash or hang Ivra with damaged programs and states. A build with IVRA_SANITIZE also finds errors
// that cause no crash:
//
//     fuzz-gaelco3d SECONDS [SEED]
//
// To repeat a crash, pass the last seed that was printed.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <random>

#include "base/files.h"
#include "base/state_file.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"

using namespace ivra;

namespace {

constexpr const char* names[] = {"proving", "provball", "provfast", "provsurf"};

class Dice {
public:
    explicit Dice(uint32_t seed) : numbers_(seed) {}
    uint32_t below(size_t limit) { return static_cast<uint32_t>(numbers_() % limit); }
    uint8_t byte() { return static_cast<uint8_t>(below(4) == 0 ? 0xFF * below(2) : numbers_()); }

private:
    std::mt19937 numbers_;
};

FrameInputs any_inputs(Dice& dice) {
    FrameInputs inputs;
    for (uint16_t& analog : inputs.cabinet.analog) analog = static_cast<uint16_t>(dice.below(0x10000));
    inputs.cabinet.switches[0] = static_cast<uint16_t>(dice.below(0x10000));
    inputs.picture = {
        .scale = 1 + dice.below(2), .widen = 50 * dice.below(3), .both_fields = dice.below(2) == 0};
    return inputs;
}

void spoil(std::vector<uint8_t>& bytes, uint32_t times, Dice& dice) {
    while (!bytes.empty() && times-- > 0) bytes[dice.below(bytes.size())] = dice.byte();
}

// Changes some bytes of every processor's program and runs the game.
void run_spoilt_programs(Game game, Dice& dice) {
    for (auto& [name, bytes] : game.roms)
        if (!name.starts_with("tex")) spoil(bytes, 1 << dice.below(14), dice);
    Gaelco3d board(game, {.skip_idle_loops = dice.below(2) == 0});
    for (unsigned frame = 0; frame < 10; ++frame) board.run_frame(any_inputs(dice));
}

// Saves a state, changes some bytes in the part with the processors, and loads it again. True if the board
// accepted the state.
bool go_on_from_spoilt_state(const Game& game, Dice& dice) {
    Gaelco3d board(game, {});
    for (unsigned frame = dice.below(20); frame > 0; --frame) board.run_frame(any_inputs(dice));
    StateFile state;
    if (!board.save_state(state, nullptr)) std::abort();
    std::vector<uint8_t> bytes = std::move(state).take_memory();
    constexpr size_t processors = 15'000;
    for (uint32_t times = 1 + dice.below(8); times > 0; --times)
        bytes[250 + dice.below(processors)] = dice.byte();
    const std::string path = std::filesystem::temp_directory_path() / "fuzz-gaelco3d.ivrastate";
    if (!replace_file(path, bytes)) std::exit(2);
    auto spoilt = StateFile::load(path);
    const bool taken = spoilt && board.load_state(*spoilt, nullptr);
    for (unsigned frame = 0; frame < 3; ++frame) board.run_frame(any_inputs(dice));
    return taken;
}

}  // namespace

int main(int count, char** arguments) {
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(count > 1 ? std::atoi(arguments[1]) : 60);
    unsigned taken = 0, states = 0;
    for (uint32_t seed = count > 2 ? static_cast<uint32_t>(std::atoi(arguments[2])) : 1;
         std::chrono::steady_clock::now() < end; ++seed) {
        std::printf("seed %u\n", seed);
        std::fflush(stdout);
        Dice dice(seed);
        const Game game = test_game(names[seed % std::size(names)]);
        run_spoilt_programs(game, dice);
        taken += go_on_from_spoilt_state(game, dice);
        ++states;
    }
    std::printf("%u of %u states were taken\n", taken, states);
}
