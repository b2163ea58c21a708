/*
 * Fills in a `Game` from the members of its entry that describe sound parts, the drive board, card
 * reader, cabinet link and ROM board. The three functions outside the unnamed namespace are the
 * entry points. They return false at the first bad value, and fields that were already set then
 * stay set. `sound_parts_entry` checks against the woofer and optional board flags and the list of
 * cabinets, so all of these must be in `game` before it runs. The error lines need `game.name`.
 */
#include "library/game_entry.h"
#include "library/settings_block.h"

namespace ivra {
namespace {

// `json_choice` turns a name's place in such a table into the enumerator with the same number, so
// the order must be that of the enum. For example, "shaker" at index 2 is `SoundPartKind::Shaker`.
constexpr std::array sound_part_names = {"speaker", "woofer", "shaker", "unwired"};
// The empty text takes the place of `SoundPlace::None`, so that "front_left" is at index 1.
constexpr std::array sound_place_names = {"",          "front_left", "front_right", "base",
                                          "panel",     "seat_left",  "seat_right",  "seat",
                                          "dash_left", "dash_right"};
constexpr std::array seat_store_names = {"", "mie", "backup", "flash", "nand", "eeprom"};
constexpr const char* card_reader_name = "CRP-1231BR-10";

// Reads where a speaker, woofer or shaker gets its sound from. In a game with a woofer board, the entry has a
// channel from 0 to 3. In all other games, it names the main or the optional sound board.
bool read_source(const json_t* entry, const Game& game, SoundPart& part, std::string& fault) {
    const json_t* board = json_object_get(entry, "board");
    const json_t* channel = json_object_get(entry, "channel");
    if (game.woofer) {
        const auto number = json_int(channel, 3);
        if (number) part.channel = static_cast<uint8_t>(*number);
        if (!number) return wrong(fault, entry, "channel", "0 to 3, as the game has a woofer board");
        if (board) fault = "a game with a woofer board has a \"channel\" and no \"board\"";
        return !board;
    }
    // This is set before the board's name is checked, because the check below depends on it. If
    // the check fails, the caller drops the whole part.
    part.is_optional = json_text(board) == "option";
    const bool has_optional_board = game.optional_speakers || game.optional_vibration;
    if (channel) fault = "\"channel\" is for games with a woofer board";
    if (channel) return false;
    // "option" needs at least one of the two optional board flags, and "main" is valid in every
    // game that gets here. A missing "board" fails, as there is no default.
    return (part.is_optional ? has_optional_board : json_text(board) == "main") ||
           wrong(fault, entry, "board", "main, or option in a game with an optional sound board");
}

std::optional<SoundPart> sound_part_entry(const json_t* entry, const Game& game, std::string& fault) {
    SoundPart part;
    const json_t* place = json_object_get(entry, "at");
    const auto kind = json_choice<SoundPartKind>(json_object_get(entry, "part"), sound_part_names);
    const auto at = json_choice<SoundPlace>(place, sound_place_names);
    if (!kind) return wrong(fault, entry, "part", name_choices(sound_part_names)), std::nullopt;
    // An unwired part must not have "at" at all, not even with a valid place. Every other part
    // needs a valid one.
    if (*kind == SoundPartKind::Unwired ? place != nullptr : !at) {
        wrong(fault, entry, "at", name_choices(sound_place_names) + "; an unwired part has none");
        return {};
    }
    part.part = *kind;
    // `None` can only come from the default for an unwired part, which has no place.
    part.at = at.value_or(SoundPlace::None);
    if (!read_source(entry, game, part, fault)) return {};

    const json_t* cabinet = json_object_get(entry, "cabinet");
    part.cabinet = json_text(cabinet);
    // "standard" needs its own test, because `game.cabinets` only has the other cabinets and
    // `read_head` refuses that id there.
    if (cabinet && part.cabinet != "standard" && !find_cabinet(game, part.cabinet))
        return wrong(fault, entry, "cabinet", "standard or the id of a cabinet"), std::nullopt;
    return part;
}

// `LinkSeat::byte` must be below this limit. The limit 0x10000 allows every 16-bit value.
uint32_t seat_byte_limit(SeatStore store) {
    if (store == SeatStore::Mie) return settings_page_data_bytes;
    if (store == SeatStore::Eeprom) return gaelco_eeprom_bytes;
    return 0x10000;
}

// "shift", "bits" and "first" can be left out and are then 0, 8 and 0, which means a whole byte
// that counts from 0. "in" and "byte" have no default.
std::optional<LinkSeat> link_seat_entry(const json_t* entry) {
    LinkSeat seat;
    const auto store = json_choice<SeatStore>(json_object_get(entry, "in"), seat_store_names);
    const auto byte = json_hex_member(json_object_get(entry, "byte"), 2);
    const auto shift = json_int_member(entry, "shift", 0, 7);
    const auto bits = json_int_member(entry, "bits", 8, 8);
    const auto first = json_int_member(entry, "first", 0, 0xFF);
    // The seat must fit into one byte. Shift 6 with 2 bits uses the top two bits and is valid.
    // Shift 6 without "bits" gives 6 + 8 = 14 and is refused, so an entry with a shift must also
    // give the bits. The tests for empty values come first, as the later ones read these values.
    if (!store || !byte || *byte >= seat_byte_limit(*store) || !shift || !bits || *bits == 0 ||
        *shift + *bits > 8 || !first || !json_bool_member(entry, "letter", seat.letter))
        return {};
    seat.in = *store;
    seat.byte = static_cast<uint16_t>(*byte);
    seat.shift = static_cast<uint8_t>(*shift);
    seat.bits = static_cast<uint8_t>(*bits);
    seat.first = static_cast<uint8_t>(*first);
    return seat;
}

bool read_link(const json_t* link, Game& game) {
    const auto cabinets = json_int(json_object_get(link, "cabinets"), 8);
    const json_t* off = json_object_get(link, "off");
    const json_t* seat = json_object_get(link, "seat");
    // The names are optional, but if there are some, their number must match the cabinets: 4
    // cabinets with 3 names are refused. "off" can be missing, but it cannot be an empty text.
    if (!cabinets || *cabinets < 2 || !json_texts_member(link, "names", game.link_names) ||
        (!game.link_names.empty() && game.link_names.size() != *cabinets) || (off && json_text(off).empty()))
        return false;
    game.link_cabinets = *cabinets;
    game.link_off = json_text(off);
    if (!seat) return true;
    // A bad seat leaves the default `LinkSeat` in the game, and the false result makes
    // `boards_entry` refuse the entry.
    const auto read = link_seat_entry(seat);
    game.link_seat = read.value_or(LinkSeat{});
    return read.has_value();
}

}  // namespace

bool sound_parts_entry(const json_t* entry, Game& game) {
    return read_flag(game, entry, "seated", game.seated) &&
           read_list(
               place_of(game.name), entry, "sound_parts", "sound part", game.sound_parts,
               [&](const json_t* part, std::string& fault) { return sound_part_entry(part, game, fault); });
}

bool boards_entry(const json_t* entry, Game& game) {
    if (const json_t* drive_board = json_object_get(entry, "drive_board")) {
        const auto first = json_int(json_object_get(drive_board, "first_output"), 25);
        // 0 is refused because `drive_board_first_output` uses it for a game without a drive
        // board.
        if (!first || *first == 0)
            return refuse(place_of(game.name), "\"drive_board\" has no \"first_output\" of 1 to 25");
        game.drive_board_first_output = *first;
    }
    if (const json_t* card_reader = json_object_get(entry, "card_reader")) {
        game.card_reader = json_text(card_reader);
        if (game.card_reader != card_reader_name)
            return refuse(place_of(game.name), "\"card_reader\" is not \"%s\"", card_reader_name);
    }
    const json_t* link = json_object_get(entry, "link");
    return !link || read_link(link, game) ||
           refuse(place_of(game.name),
                  "\"link\" is not {\"cabinets\": 2 to 8, \"seat\": {\"in\": \"mie\" or \"backup\", "
                  "\"byte\": \"hhhh\", \"shift\", \"bits\", \"first\", \"letter\"}}");
}

bool rom_board_entry(const json_t* entry, Game& game) {
    if (const json_t* rom_board = json_object_get(entry, "rom_board")) {
        const auto megabytes = json_int(json_object_get(rom_board, "eprom_mb"), 4);
        // The limit of 4 in `json_int` still lets 0, 1 and 3 through, so the two valid sizes are
        // compared here.
        if (!megabytes || (*megabytes != 2 && *megabytes != 4))
            return refuse_part(place_of(game.name), "\"rom_board\"",
                               json_fault(rom_board, "eprom_mb", "2 or 4"));
        game.eprom_mb = *megabytes;
        game.has_rom_board = true;
    }
    if (const json_t* contents = json_object_get(entry, "mie_eeprom")) {
        auto bytes = hex_to_bytes(json_text(contents));
        // The contents must be exactly two settings pages. A shorter text is not filled up.
        if (!bytes || bytes->size() != 2 * settings_page_bytes)
            return refuse(place_of(game.name), "\"mie_eeprom\" is not 128 bytes in hexadecimal");
        game.mie_eeprom = std::move(*bytes);
    }
    return true;
}

}  // namespace ivra
