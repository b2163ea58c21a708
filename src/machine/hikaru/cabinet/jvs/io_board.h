// A JVS I/O board, emulated by answering the game's commands. All models share this code. JvsModel describes
// how they differ.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "machine/frame_inputs.h"

namespace ivra::hikaru {

enum class JvsResult : uint8_t { Done, Refused, Unknown };

enum class JvsCommand : uint8_t {
    Identity = 0x10,
    CommandVersion = 0x11,
    JvsVersion = 0x12,
    LineVersion = 0x13,
    Features = 0x14,
    Switches = 0x20,
    Coins = 0x21,
    Analog = 0x22,
    TakeCoins = 0x30,
    SetOutputs = 0x32,
    GiveCoins = 0x35,
    // chain.cpp handles Reset and SetAddress.
    Reset = 0xF0,
    SetAddress = 0xF1,
};

struct JvsModel {
    std::string_view name;      // the name in the games list, such as "837-13551"
    std::string_view identity;  // the board's answer to the Identity command
    std::array<uint8_t, 16> features;

    uint8_t system_mask;   // a bit for each system switch that the board has
    uint16_t switch_mask;  // a bit for each switch that the board has per player
    // A Switches request contains a number of players, and a number of bytes per player. True if the board
    // refuses the request when exactly one of these numbers is 0.
    bool refuses_empty_switches;

    uint8_t most_output_bytes;
    uint8_t output_mask;
    // True if the board skips the data of a SetOutputs command that it has refused. Otherwise, it runs the
    // data as further commands.
    bool skips_refused_outputs;

    bool any_coin_slot;  // true if slot numbers above 2 count as slot 2
    bool answers_broadcasts;

    // The next five values make up the delay before the board answers, in cycles of the MIE. If all of them
    // are 0, the delay is the time that a byte takes on the line.
    uint32_t (*command_cycles)(std::span<const uint8_t> command, JvsResult result);
    uint32_t packet_cycles, cycles_per_received_byte, cycles_per_sent_byte;
    uint32_t bad_packet_cycles;
};
const JvsModel& jvs_model(std::string_view name);  // the 837-13551 if no model has this name

class JvsIoBoard {
public:
    static constexpr uint8_t no_address = 0xFF;
    static constexpr uint16_t most_coins = 0x3FFF;

    JvsIoBoard(const JvsModel& board, const CabinetInputs& inputs) : model(board), inputs_(inputs) {}

    void reset();                  // also clears the address
    void add_coin(unsigned slot);  // 0 or 1
    std::span<const uint8_t> outputs() const { return outputs_; }

    struct Outcome {
        JvsResult result;
        size_t taken;  // the command's length in the request, in bytes
    };
    // Runs the first command in `request`, and appends the answer to `reply`.
    Outcome run(std::span<const uint8_t> request, std::vector<uint8_t>& reply);

    template <class Visitor>
    void visit_state(Visitor& v) {  // 9 bytes
        v(address);
        for (uint16_t& coins : coins_) v.range(coins, 0, most_coins);
        v(outputs_);
    }

    const JvsModel& model;
    uint8_t address = no_address;

private:
    bool append_switches(uint8_t players, uint8_t bytes, std::vector<uint8_t>& reply) const;
    bool append_coins(uint8_t slots, std::vector<uint8_t>& reply) const;
    bool append_analog(uint8_t channels, std::vector<uint8_t>& reply) const;
    bool change_coins(uint8_t slot, int amount);
    bool set_outputs(std::span<const uint8_t> values);

    const CabinetInputs& inputs_;
    std::array<uint16_t, 2> coins_{};
    std::array<uint8_t, 4> outputs_{};
};

}  // namespace ivra::hikaru
