#include "host/input/cabinet_forces.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace ivra {

namespace {

constexpr double full_level = 0xffff;
// Rumble levels are rounded down to these bits. Otherwise, every tiny change would be sent to the pad.
constexpr uint16_t steps = 0xf000;

uint16_t faded(uint16_t level, uint16_t next) {
    return static_cast<uint16_t>((next + 3 * level) / 4);
}

Rumble stronger(Rumble rumble, Rumble other) {
    return {std::max(rumble.low, other.low), std::max(rumble.high, other.high)};
}

Rumble in_steps(Rumble rumble) {
    return {static_cast<uint16_t>(rumble.low & steps), static_cast<uint16_t>(rumble.high & steps)};
}

uint16_t loudness(std::span<const int16_t> sound) {
    constexpr double silence = 1 / 32.0;
    const size_t pairs = sound.size() / 2;
    if (pairs == 0) return 0;
    double squares = 0;
    for (size_t i = 0; i < pairs; ++i) {
        const double sample = (sound[2 * i] + sound[2 * i + 1]) / 2.0;
        squares += sample * sample;
    }
    const double mean = std::sqrt(squares / static_cast<double>(pairs)) / 32768;
    return mean < silence ? 0 : static_cast<uint16_t>(std::lround(std::min(2 * mean, 1.0) * full_level));
}

}  // namespace

CabinetForces::CabinetForces(const Game& game)
    : outputs_(game.outputs), seat_shakes_(game.optional_vibration), wheel_motor_(game.wheel_motor) {}

CabinetForces::Felt CabinetForces::of(const Board& board, std::span<const int16_t> shaking_sound,
                                      uint16_t steering) {
    const std::optional<int> force = board.wheel_force(), commanded = board.commanded_force();
    const bool is_boards_own = !commanded && wheel_motor_ && force;
    const int jolting_force = commanded.value_or(is_boards_own ? *force : 0);
    const uint16_t sound = sound_level(board, shaking_sound);
    const uint16_t jolt = jolt_level(jolting_force, is_boards_own, steering_speed(steering));

    Felt felt;
    if (commanded || wheel_motor_) felt.wheel = force.value_or(0);

    const auto own_rumble = wheel_motor_ ? board.rumble() : std::nullopt;
    jolt_ = own_rumble ? faded(jolt_, 0) : std::max(jolt, faded(jolt_, jolt));
    const uint16_t shaking = std::max(sound, jolt_);
    felt.shaking[0] = {shaking, shaking};
    if (own_rumble) felt.shaking[0] = stronger(felt.shaking[0], {own_rumble->first, own_rumble->second});
    felt.shaking[0] = in_steps(felt.shaking[0]);
    for (uint8_t player = 0; player < felt.shaking.size(); ++player) {
        const uint16_t level = output_level_of(board, player);
        felt.shaking[player] = stronger(felt.shaking[player], {level, level});
    }
    return felt;
}

uint16_t CabinetForces::sound_level(const Board& board, std::span<const int16_t> sound) {
    const bool is_mute = std::ranges::any_of(outputs_, [&](const GameOutput& output) {
        return output.role == OutputRole::Mute && output_on(board.outputs(), output.number);
    });
    sound_ = is_mute || !seat_shakes_ ? 0 : faded(sound_, loudness(sound));
    return sound_;
}

// Returns how fast the player is turning the wheel. This is the largest movement in any of the last six
// frames. 1 would be the wheel's whole range.
double CabinetForces::steering_speed(uint16_t steering) {
    steering_moves_[next_move_] = std::abs(steering - steering_) / full_level;
    next_move_ = (next_move_ + 1) % steering_moves_.size();
    steering_ = steering;
    return std::ranges::max(steering_moves_);
}

// Returns how hard to jolt the player after a sudden change of the force on the wheel. The force also changes
// when the player turns the wheel fast. To ignore such changes, the threshold rises with `speed`.
uint16_t CabinetForces::jolt_level(int force, bool is_boards_own, double speed) {
    const double change = is_boards_own ? std::abs(force - forces_[1]) - 8 - std::min(3200 * speed, 100.0)
                                        : std::abs(force - forces_[0]) - 4 - std::min(1600 * speed, 50.0);
    forces_ = {force, forces_[0]};
    if (change <= 0) return 0;
    return static_cast<uint16_t>(std::lround(std::min(2 * change / full_force, 1.0) * full_level));
}

// Returns the level of the strongest motor that shakes this player.
uint16_t CabinetForces::output_level_of(const Board& board, uint8_t player) const {
    constexpr uint32_t strongest = 0xc000;
    uint32_t level = 0;
    for (const GameOutput& output : outputs_) {
        if (output.role != OutputRole::Rumble || output.player != player) continue;
        if (!output_on(board.outputs(), output.number)) continue;
        level = std::max<uint32_t>(level, output_level(board.output_levels(), output.number));
    }
    return static_cast<uint16_t>(level * strongest / 0xff & steps);
}

}  // namespace ivra
