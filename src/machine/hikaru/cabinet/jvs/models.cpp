// The models of I/O boards in the Hikaru's cabinets.
#include "machine/hikaru/cabinet/jvs/io_board.h"

namespace ivra::hikaru {

namespace {

// Together with the zero cycle counts in the 837-13551's entry, this selects the time of a byte on
// the line as the delay.
uint32_t no_time(std::span<const uint8_t>, JvsResult) {
    return 0;
}

// How many cycles the 837-13741 needs for a command.
uint32_t control_bd2_time(std::span<const uint8_t> command, JvsResult result) {
    constexpr uint32_t unknown = 483;
    // This comes before any look at the bytes, so an unknown command costs the same whatever its
    // operands are.
    if (result == JvsResult::Unknown) return unknown;
    const bool done = result == JvsResult::Done;
    // An operand that is missing from a short command counts as 0, so the tables below can still
    // be indexed.
    const unsigned first = command.size() > 1 ? command[1] : 0;
    const unsigned second = command.size() > 2 ? command[2] : 0;
    using enum JvsCommand;
    switch (JvsCommand{command[0]}) {
        case Identity: return 1730;
        case CommandVersion: return 442;
        case JvsVersion: return 458;
        case LineVersion: return 478;
        case Features: return 938;
        case Switches: {
            static constexpr uint32_t by_players_and_bytes[3][3] = {
                {716, 677, 677}, {892, 965, 1041}, {909, 1040, 1175}};
            if (first > 2) return 697;
            // Too many bytes per player cost as much as 0 bytes, except without players. One
            // player with 5 bytes takes 892 cycles, and no players with 5 bytes take 677.
            if (second > 2) return first == 0 ? 677 : by_players_and_bytes[first][0];
            return by_players_and_bytes[first][second];
        }
        case Coins: {
            static constexpr uint32_t by_slots[] = {644, 923, 1159};
            // The table has entries for 0 to 2 slots. The check must match its length, here and in
            // the cases below, because `first` comes straight from the request.
            return first > 2 ? 662 : by_slots[first];
        }
        case Analog: {
            static constexpr uint32_t by_channels[] = {661, 775, 901, 1026, 1153, 1279, 1406, 1532, 1643};
            return first > 8 ? 677 : by_channels[first];
        }
        case TakeCoins:
            if (first == 0) return 780;
            // Slots above 2 are timed like slot 2. A refusal, such as taking more coins than there
            // are, takes longer than a success: 862 instead of 853 cycles for slot 1.
            return first == 1 ? (done ? 853 : 862) : (done ? 858 : 881);
        case SetOutputs: {
            static constexpr uint32_t by_bytes[] = {747, 809, 873, 937};
            return first > 3 ? 764 : by_bytes[first];
        }
        case GiveCoins:
            if (first == 0) return 815;
            return first == 1 ? (done ? 914 : 923) : (done ? 922 : 939);
        // JvsIoBoard::run() has no case for this command, but it has a time of its own here. Reset
        // gets the default time.
        case SetAddress: return 559;
        default: return unknown;
    }
}

// jvs_model() picks entries by their position, so the 837-13551 must stay first and the 837-13741
// second.
constexpr JvsModel models[] = {
    {
        .name = "837-13551",
        .identity = "SEGA ENTERPRISES,LTD.;I/O BD JVS;837-13551 ;Ver1.00;98/10",
        .features = {1, 2, 13, 0, 2, 2, 0, 0, 3, 8, 0, 0, 0x12, 6, 0, 0},
        .system_mask = 0xFF,
        .switch_mask = 0xFFFF,
        .refuses_empty_switches = false,
        .most_output_bytes = 1,
        .output_mask = 0xFC,
        .skips_refused_outputs = true,
        .any_coin_slot = false,
        .answers_broadcasts = false,
        .command_cycles = no_time,
        .packet_cycles = 0,
        .cycles_per_received_byte = 0,
        .cycles_per_sent_byte = 0,
        .bad_packet_cycles = 0,
    },
    {
        .name = "837-13741",
        .identity = "SEGA ENTERPRISES,LTD.;837-13741  I/O CONTROL BD2;Ver0.15;99/06",
        .features = {1, 2, 12, 0, 2, 2, 0, 0, 3, 8, 0, 0, 0x12, 22, 0, 0},
        .system_mask = 0xC0,
        .switch_mask = 0xFFF0,
        .refuses_empty_switches = true,
        .most_output_bytes = 3,
        .output_mask = 0xFF,
        .skips_refused_outputs = false,
        .any_coin_slot = true,
        .answers_broadcasts = true,
        .command_cycles = control_bd2_time,
        .packet_cycles = 1061,
        .cycles_per_received_byte = 26,
        .cycles_per_sent_byte = 34,
        .bad_packet_cycles = 1123,
    },
};

}  // namespace

const JvsModel& jvs_model(std::string_view name) {
    // The models are constants that live as long as the program, so a board can keep the returned
    // reference.
    return models[name == models[1].name ? 1 : 0];
}

}  // namespace ivra::hikaru
