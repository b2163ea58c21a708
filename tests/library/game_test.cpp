/*
 * Checks how one entry of a games list becomes a Game, and what is printed when the entry is
 * wrong. Two complete entries, one for each of two boards, serve as the base: a test replaces a
 * few of their members, loads the result as a list of one game and compares the Game or the
 * printed text. Since a replaced member can break another that refers to it, several tests also
 * clear the members that depend on it. The last tests fill a Game by hand or use small lists of
 * their own.
 */
#include "library/game.h"

#include <gtest/gtest.h>

#include "library/game_fixture.h"
#include "library/machines.h"

namespace ivra {
namespace {

// This entry uses nearly each member that a game can have on this board, so one reading covers
// them, and tests that change it start from something valid. Members refer to each other: the
// cabinet changes the control "steer", and "cabinet" and a sound part name the cabinet "twin". The
// last member is 254 zeros and "aF", which makes 256 hexadecimal digits or 128 bytes, with a small
// and a capital letter on purpose.
const std::string hikaru_game = R"({
    "name": "wheels", "mach": "hikaru", "title": "Wheels & Guns", "cloneof": "wheelsset", "io": "837-13741",
    "sections": [{}],
    "controls": [
        {"name": "Start", "id": "start", "switch": "1P START", "role": "start", "keys": ["1", "Return"],
         "pad": ["start"], "wheel": "button 3"},
        {"name": "Gun", "id": "gun_x", "analog": 7, "low": "left", "role": "gun_x", "player": 2, "mouse": true},
        {"name": "Wheel", "id": "steer", "analog": 0, "low": "right", "role": "steer", "invertible": true},
        {"name": "Gears", "id": "gear", "role": "gear", "shifter": true, "positions": [
            {"name": "N", "switches": []}, {"name": "1", "switches": ["1P UP", "2P PUSH10"]}]}],
    "outputs": [
        {"name": "Lamp", "id": "lamp", "output": 1, "role": "lamp"},
        {"name": "Motor", "id": "motor", "output": 32, "role": "rumble", "player": 2}],
    "grounded": ["2P SERVICE"],
    "cabinets": [{
        "id": "twin", "name": "Twin", "grounded": ["1P PUSH1"], "grounded_analog": [0, 3],
        "controls": {"steer": {"name": "Handlebar", "analog": 1}},
        "motion_platform": false, "seated": false, "wheel_motor": false, "woofer": "optional",
        "outputs": [{"name": "Light", "id": "light", "output": 2, "role": "coin_lock"}],
        "nand_setting": {"byte": "1234", "value": 1, "standard": 2},
        "eeprom_setting": {"byte": "01FF", "value": 255, "standard": 0}}],
    "cabinet": "twin",
    "option_speakers": true, "option_vibration": true, "option_level": -4.5,
    "wheel_motor": true, "learns_range": true, "motion_platform": true, "widescreen": true,
    "seated": true,
    "sound_parts": [
        {"part": "speaker", "at": "front_left", "board": "main"},
        {"part": "unwired", "board": "option", "cabinet": "twin"}],
    "drive_board": {"first_output": 25},
    "card_reader": "CRP-1231BR-10",
    "link": {"cabinets": 2, "names": ["Left", "Right"], "off": "Alone",
             "seat": {"in": "mie", "byte": "003d", "shift": 6, "bits": 2, "first": 1, "letter": true}},
    "rom_board": {"eprom_mb": 4},
    "mie_eeprom": ")" + std::string(254, '0') +
                                R"(aF"
})";

// The counterpart for the other board, where a control also says its "port", "span" or "ball". It
// leaves out "title", "io" and the seat's "bits" so that the defaults for them can be checked.
const std::string gaelco_game = R"({
    "name": "kicks", "mach": "gaelco3d", "sections": [{}],
    "controls": [
        {"name": "Start", "id": "start", "switch": "2P START", "role": "start", "player": 2, "port": "3.7"},
        {"name": "Pedal", "id": "accel", "analog": 3, "low": "released", "role": "accel", "span": [255, 0]},
        {"name": "Ball X", "id": "ball_x", "analog": 4, "low": "left", "role": "stick_x", "ball": "side"},
        {"name": "Ball Y", "id": "ball_y", "analog": 5, "low": "up", "role": "stick_y", "ball": "forward"},
        {"name": "Gears", "id": "gear", "role": "gear", "port": "0.1",
         "positions": [{"name": "1", "switches": []}]}],
    "grounded": ["1.3"],
    "cabinets": [{"id": "sitting", "name": "Sitting", "woofer": false}],
    "woofer": true,
    "sound_parts": [{"part": "shaker", "at": "seat", "channel": 2, "cabinet": "standard"}],
    "link": {"cabinets": 8, "seat": {"in": "eeprom", "byte": "01ff"}}
})";

// Describes the game of a list that holds just this entry. The entry is parsed a second time to
// learn its name, so a test may change "name" and the lookup still asks for the right game. A list
// that is refused is reported but does not stop here; the lookup then finds no game.
std::optional<Game> describe(const std::string& entry) {
    GameList list;
    EXPECT_TRUE(load_text(list, list_of(entry))) << entry;
    const JsonOwner game(json_loads(entry.c_str(), 0, nullptr));
    return game_description(list, json_text(game.get(), "name"));
}

// Returns the JSON object `game` with the members in `changes` added or replaced.
std::string with(const std::string& game, const std::string& changes) {
    // The braces put around the changes let one string carry several members, and an empty string
    // changes nothing. The update works on the top level: a new "cabinets" or "controls" replaces
    // the old value whole and is not merged with it.
    const JsonOwner entry(json_loads(game.c_str(), 0, nullptr));
    const JsonOwner change(json_loads(("{" + changes + "}").c_str(), 0, nullptr));
    EXPECT_TRUE(change) << changes;
    json_object_update(entry.get(), change.get());
    // The dumped text belongs to the caller, so it is copied into a string before it is freed.
    char* text = json_dumps(entry.get(), 0);
    const std::string result = text;
    free(text);
    return result;
}

TEST(Game, AHikaruGameIsReadWhole) {
    const auto game = describe(hikaru_game);
    ASSERT_TRUE(game);
    EXPECT_EQ(game->name, "wheels");
    EXPECT_EQ(game->title, "Wheels & Guns");
    EXPECT_EQ(game->mach, "hikaru");
    EXPECT_EQ(game->parent, "");
    EXPECT_EQ(game->cloneof, "wheelsset");
    EXPECT_EQ(game->io, "837-13741");

    ASSERT_EQ(game->controls.size(), 4u);
    const GameControl& start = game->controls[0];
    EXPECT_EQ(start.name, "Start");
    EXPECT_EQ(start.id, "start");
    EXPECT_EQ(start.kind, ControlKind::Switch);
    // A switch is kept as the player counted from 0 and one bit of that player's 16: "1P START"
    // becomes player 0 and 0x8000.
    EXPECT_EQ(start.jvs_switch, (JvsSwitch{0, 0x8000}));
    EXPECT_EQ(start.keys, (std::vector<std::string>{"1", "Return"}));
    EXPECT_EQ(start.pad, (std::vector<std::string>{"start"}));
    EXPECT_EQ(start.wheel, "button 3");
    const GameControl& gun = game->controls[1];
    EXPECT_EQ(gun.kind, ControlKind::Analog);
    EXPECT_EQ(gun.role, ControlRole::GunX);
    // The JSON counts players from 1 and the Game from 0, so "player": 2 is read as 1.
    EXPECT_EQ(gun.player, 1);
    EXPECT_EQ(gun.channel, 7);
    EXPECT_TRUE(gun.mouse);
    EXPECT_FALSE(gun.invertible);
    const GameControl& steer = game->controls[2];
    EXPECT_EQ(steer.low, ControlLow::Right);
    EXPECT_TRUE(steer.invertible);
    const GameControl& gear = game->controls[3];
    EXPECT_EQ(gear.kind, ControlKind::Positions);
    EXPECT_TRUE(gear.shifter);
    ASSERT_EQ(gear.positions.size(), 2u);
    EXPECT_TRUE(gear.positions[0].switches.empty());
    EXPECT_EQ(gear.positions[1].name, "1");
    // One position can hold switches of both players: "1P UP" gives player 0 with 0x2000, and "2P
    // PUSH10" gives player 1 with the lowest bit. The neutral position before it holds none, which
    // is valid.
    EXPECT_EQ(gear.positions[1].switches, (std::vector<JvsSwitch>{{0, 0x2000}, {1, 0x0001}}));

    ASSERT_EQ(game->outputs.size(), 2u);
    EXPECT_EQ(game->outputs[0].role, OutputRole::Lamp);
    // The lamp names no player and so belongs to the first.
    EXPECT_EQ(game->outputs[0].player, 0);
    EXPECT_EQ(game->outputs[1].name, "Motor");
    EXPECT_EQ(game->outputs[1].id, "motor");
    // Unlike players, outputs keep their number from the JSON, so 32 is not turned into 31.
    EXPECT_EQ(game->outputs[1].number, 32u);
    EXPECT_EQ(game->outputs[1].role, OutputRole::Rumble);
    EXPECT_EQ(game->outputs[1].player, 1);
    EXPECT_EQ(game->grounded, (std::vector<JvsSwitch>{{1, 0x4000}}));
    // Reading an entry records which cabinet it prefers but does not choose it. The game stays
    // "standard", with its own controls and outputs, until cabinet_choose is called.
    EXPECT_EQ(game->default_cabinet, "twin");
    EXPECT_EQ(game->cabinet, "standard");

    EXPECT_TRUE(game->optional_speakers && game->optional_vibration && game->wheel_motor &&
                game->learns_range);
    // The entry says nothing of a woofer. The cabinet counts as having one unless it is told
    // otherwise, while the game's own woofer is off by default.
    EXPECT_TRUE(game->motion_platform && game->widescreen && game->seated && game->cabinet_woofer);
    EXPECT_FALSE(game->woofer);
    EXPECT_EQ(game->optional_level, -4.5);
    ASSERT_EQ(game->sound_parts.size(), 2u);
    EXPECT_EQ(game->sound_parts[0].part, SoundPartKind::Speaker);
    EXPECT_EQ(game->sound_parts[0].at, SoundPlace::FrontLeft);
    // The member "board" is not kept as text: "main" makes the part not optional and "option"
    // makes it optional. A part without "channel" has none, which differs from channel 0.
    EXPECT_FALSE(game->sound_parts[0].is_optional);
    EXPECT_FALSE(game->sound_parts[0].channel);
    EXPECT_EQ(game->sound_parts[1].part, SoundPartKind::Unwired);
    EXPECT_EQ(game->sound_parts[1].at, SoundPlace::None);
    EXPECT_TRUE(game->sound_parts[1].is_optional);
    EXPECT_EQ(game->sound_parts[1].cabinet, "twin");

    EXPECT_EQ(game->drive_board_first_output, 25u);
    EXPECT_EQ(game->card_reader, "CRP-1231BR-10");
    EXPECT_EQ(game->link_cabinets, 2u);
    EXPECT_EQ(game->link_names, (std::vector<std::string>{"Left", "Right"}));
    EXPECT_EQ(game->link_off, "Alone");
    EXPECT_EQ(game->link_seat.in, SeatStore::Mie);
    // The byte is written as four hexadecimal digits, so "003d" is 0x3D, or 61.
    EXPECT_EQ(game->link_seat.byte, 0x3D);
    EXPECT_EQ(game->link_seat.shift, 6);
    EXPECT_EQ(game->link_seat.bits, 2);
    EXPECT_EQ(game->link_seat.first, 1);
    EXPECT_TRUE(game->link_seat.letter);
    EXPECT_TRUE(game->has_rom_board);
    EXPECT_EQ(game->eprom_mb, 4u);
    ASSERT_EQ(game->mie_eeprom.size(), 128u);
    EXPECT_EQ(game->mie_eeprom[0], 0);
    // The first and the last byte are checked, so a shift by one digit or a lost end would show.
    // The final digits "aF" must give 0xAF whatever their case.
    EXPECT_EQ(game->mie_eeprom[127], 0xAF);
}

TEST(Game, AGaelcoGameIsReadWhole) {
    const auto game = describe(gaelco_game);
    ASSERT_TRUE(game);
    // Without "title" the name serves as the title, and without "io" a default board name is
    // filled in.
    EXPECT_EQ(game->title, "kicks");
    EXPECT_EQ(game->io, "837-13551");
    ASSERT_EQ(game->controls.size(), 5u);
    // A port is a byte and a bit with a dot between them, so "3.7" is bit 7 of byte 3. The control
    // keeps its switch as well, checked on the next line.
    EXPECT_EQ(game->controls[0].port, (PortBit{3, 7}));
    EXPECT_EQ(game->controls[0].jvs_switch, (JvsSwitch{1, 0x8000}));
    EXPECT_EQ(game->controls[1].low, ControlLow::Released);
    // The order of the two numbers has a meaning and must not be sorted: this pedal goes from 255
    // down to 0.
    EXPECT_EQ(game->controls[1].span, (Span{255, 0}));
    EXPECT_EQ(game->controls[2].ball, BallAxis::Side);
    EXPECT_EQ(game->controls[3].ball, BallAxis::Forward);
    EXPECT_EQ(game->controls[4].port, (PortBit{0, 1}));
    EXPECT_EQ(game->grounded_ports, (std::vector<PortBit>{{1, 3}}));
    EXPECT_TRUE(game->woofer);
    EXPECT_EQ(game->sound_parts[0].channel, 2);
    EXPECT_EQ(game->link_seat.in, SeatStore::Eeprom);
    // "01ff" is 511. The seat says nothing of its width, so it takes the whole byte of 8 bits.
    EXPECT_EQ(game->link_seat.byte, 511);
    EXPECT_EQ(game->link_seat.bits, 8);
    // Without a drive board the first output is 0. That cannot be mistaken for a real one, because
    // an entry may say only 1 to 25.
    EXPECT_EQ(game->drive_board_first_output, 0u);
    EXPECT_FALSE(game->has_rom_board);
}

TEST(Game, AChosenCabinetChangesTheGame) {
    auto game = describe(hikaru_game);
    ASSERT_TRUE(game);
    // An unknown cabinet is refused, and "standard" is accepted although the entry does not list
    // it. Choosing it keeps the controls as the entry gives them.
    EXPECT_FALSE(cabinet_choose(*game, "none"));
    EXPECT_TRUE(cabinet_choose(*game, "standard"));
    EXPECT_EQ(game->controls[2].name, "Wheel");
    EXPECT_EQ(game->cabinet, "standard");

    ASSERT_TRUE(cabinet_choose(*game, "twin"));
    EXPECT_EQ(game->cabinet, "twin");
    // A cabinet's members are laid over those of the control with the same id. "steer" gets a new
    // name and moves from channel 0 to 1, its "low" stays right because the cabinet does not
    // mention it, and the keys of the Start control are left alone.
    EXPECT_EQ(game->controls[2].name, "Handlebar");
    EXPECT_EQ(game->controls[2].channel, 1);
    EXPECT_EQ(game->controls[2].low, ControlLow::Right);
    EXPECT_EQ(game->controls[0].keys.size(), 2u);
    // The cabinet's list takes the place of the game's and is not added to it: "2P SERVICE" is
    // gone and just "1P PUSH1" is grounded.
    EXPECT_EQ(game->grounded, (std::vector<JvsSwitch>{{0, 0x0200}}));
    EXPECT_EQ(game->grounded_analog, (std::vector<uint8_t>{0, 3}));
    EXPECT_FALSE(game->motion_platform || game->seated || game->wheel_motor);
    // A woofer that is "optional" still counts as present. The cabinet keeps a separate mark that
    // it can be left out.
    EXPECT_TRUE(game->cabinet_woofer);
    // Outputs are replaced too, so the lamp and the motor are gone and the cabinet's one output is
    // left.
    ASSERT_EQ(game->outputs.size(), 1u);
    EXPECT_EQ(game->outputs[0].role, OutputRole::CoinLock);
    const GameCabinet& twin = game->cabinets[0];
    EXPECT_TRUE(twin.woofer_optional);
    EXPECT_EQ(twin.nand_setting->byte, 0x1234);
    // "01FF" is 511, the highest address accepted for this setting. The table of wrong keys below
    // shows that "0200", which is 512, is refused.
    EXPECT_EQ(twin.eeprom_setting->byte, 511);
    EXPECT_EQ(twin.eeprom_setting->value, 255);
    EXPECT_EQ(twin.nand_setting->standard, 2);

    auto kicks = describe(gaelco_game);
    ASSERT_TRUE(kicks && cabinet_choose(*kicks, "sitting"));
    // A cabinet that says nothing of controls leaves the five of the game in place and here only
    // takes away the woofer.
    EXPECT_EQ(kicks->controls.size(), 5u);
    EXPECT_FALSE(kicks->cabinet_woofer);
}

// Each case spoils one of the two valid entries and gives the first line that must be printed.
// Replacing "cabinets" often removes "twin", which "cabinet" and a sound part still name. Those
// cases work because the fault inside the new cabinet is told before the dangling name, so a
// change in the order of the checks can break them.
TEST(Game, AWrongKeyIsToldInOneLine) {
    // Some ids are taken although no control in the entry has them: "steer_left" and "gear_up"
    // clash with the controls "steer" and "gear", and "coin1" is reserved. Limits are tried just
    // outside the range, such as 49 characters for a title of at most 48, channel 4 for channels
    // 0-3, and 12.5 for a level of at most 12. A speaker must have a place, while an unwired part
    // must not.
    const struct {
        const std::string& game;
        std::string changes;
        std::string line;
    } cases[] = {
        {hikaru_game, R"("title": "")", R"("title" is not 1 to 48 printable ASCII characters)"},
        {hikaru_game, R"("title": "a\tb")", R"("title" is not 1 to 48 printable ASCII characters)"},
        {hikaru_game, R"("title": "é")", R"("title" is not 1 to 48 printable ASCII characters)"},
        {hikaru_game, R"("title": ")" + std::string(49, 'a') + '"',
         R"("title" is not 1 to 48 printable ASCII characters)"},
        {hikaru_game, R"("controls": {})", R"("controls" is not a list)"},
        {hikaru_game, R"("outputs": 1)", R"("outputs" is not a list)"},
        {hikaru_game, R"("outputs": [{"name": "A", "id": "a", "output": 1, "role": "lamp"}, 5])",
         "output 2 is not valid"},
        {hikaru_game, R"("outputs": [{"name": "A", "id": "steer_left", "output": 1, "role": "lamp"}])",
         "the id 'steer_left' is used twice"},
        {hikaru_game, R"("outputs": [{"name": "A", "id": "coin1", "output": 1, "role": "lamp"}])",
         "the id 'coin1' is used twice"},
        {hikaru_game, R"("outputs": [{"name": "A", "id": "gear_up", "output": 1, "role": "lamp"}])",
         "the id 'gear_up' is used twice"},
        {hikaru_game, R"("grounded": "1P START")", R"("grounded" is not a list of switches)"},
        {hikaru_game, R"("grounded": ["1P UPDOWN"])", R"("grounded" is not a list of switches)"},
        {gaelco_game, R"("grounded": ["4.0"])", R"("grounded" is not a list of switches)"},
        {hikaru_game, R"("grounded": ["1.3"])", R"("grounded" is not of its board)"},
        {gaelco_game, R"("grounded": ["1P START"])", R"("grounded" is not of its board)"},
        {gaelco_game, R"("controls": [{"name": "A", "id": "a", "analog": 4, "low": "left", "role": "stick_x",
                                       "ball": "side"}])",
         "a stick that kicks has not one side and one forward"},
        // Cabinets.
        {hikaru_game, R"("cabinets": {})", R"("cabinets" is not a list)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A"}, {"id": "a", "name": "B"}])",
         "cabinet 2 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "standard", "name": "A"}])", "cabinet 1 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": ""}])", "cabinet 1 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "controls": []}])", "cabinet 1 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "grounded": ["1.3"]}])",
         "cabinet 1 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "controls": {"start": {"role": "steer"}}}])",
         "cabinet 'a': control 1 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "controls": {"steer": {"id": "b"}}}])",
         "cabinet 'a': control 3 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "controls": {"steer": 1}}])",
         "cabinet 'a': control 3 is not valid"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "controls": {"b": {}}}])",
         "cabinet 'a': a control it changes is not in the list"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "grounded_analog": {}}])",
         R"(cabinet 'a': "grounded_analog" is not a list)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "grounded_analog": [4]}])",
         R"(cabinet 'a': "grounded_analog" is not channels 0-3)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "nand_setting": {"byte": "12", "value": 0,
                                       "standard": 0}}])",
         R"(cabinet 'a': "nand_setting" is not a byte, its value and the standard one)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "eeprom_setting": {"byte": "0200", "value": 0,
                                       "standard": 0}}])",
         R"(cabinet 'a': "eeprom_setting" is not a byte, its value and the standard one)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "seated": 1}])",
         R"("seated" is not true or false)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "woofer": "no"}])",
         R"("woofer" is not true or false)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "outputs": {}}])",
         R"(cabinet 'a': "outputs" is not a list)"},
        {hikaru_game, R"("cabinets": [{"id": "a", "name": "A", "outputs": [{}]}])",
         "cabinet 'a': output 1 is not valid"},
        {hikaru_game, R"("cabinet": "triple")", R"("cabinet": no cabinet 'triple')"},
        // Sound.
        {hikaru_game, R"("option_speakers": "yes")", R"("option_speakers" is not true or false)"},
        {hikaru_game, R"("widescreen": null)", R"("widescreen" is not true or false)"},
        {hikaru_game, R"("woofer": true)", R"("woofer" with an optional sound board)"},
        {hikaru_game, R"("option_level": 12.5)",
         R"("option_level" is not -60 to 12 dB for "option_speakers" or "option_vibration")"},
        {gaelco_game, R"("option_level": 0)",
         R"("option_level" is not -60 to 12 dB for "option_speakers" or "option_vibration")"},
        {hikaru_game, R"("seated": 1)", R"("seated" is not true or false)"},
        {hikaru_game, R"("sound_parts": {})", R"("sound_parts" is not a list)"},
        {hikaru_game, R"("sound_parts": [{"part": "speaker", "board": "main"}])",
         "sound part 1 is not valid"},
        {hikaru_game, R"("sound_parts": [{"part": "speaker", "at": "", "board": "main"}])",
         "sound part 1 is not valid"},
        {hikaru_game, R"("sound_parts": [{"part": "unwired", "at": "seat", "board": "main"}])",
         "sound part 1 is not valid"},
        {hikaru_game, R"("sound_parts": [{"part": "unwired", "board": "main", "channel": 1}])",
         "sound part 1 is not valid"},
        {hikaru_game, R"("sound_parts": [{"part": "unwired", "channel": 1}])", "sound part 1 is not valid"},
        {hikaru_game, R"("sound_parts": [{"part": "unwired", "board": "main", "cabinet": "triple"}])",
         "sound part 1 is not valid"},
        {gaelco_game, R"("sound_parts": [{"part": "unwired", "channel": 4}])", "sound part 1 is not valid"},
        {gaelco_game, R"("woofer": false, "sound_parts": [{"part": "unwired", "board": "option"}])",
         "sound part 1 is not valid"},
        // Boards.
        {hikaru_game, R"("drive_board": {"first_output": 0})",
         R"("drive_board" has no "first_output" of 1 to 25)"},
        {hikaru_game, R"("drive_board": true)", R"("drive_board" has no "first_output" of 1 to 25)"},
        {hikaru_game, R"("card_reader": true)", R"("card_reader" is not "CRP-1231BR-10")"},
        {hikaru_game, R"("rom_board": {"eprom_mb": 3})", R"("rom_board" is not valid)"},
        {hikaru_game, R"("mie_eeprom": "00")", R"("mie_eeprom" is not 128 bytes in hexadecimal)"},
        {hikaru_game, R"("mie_eeprom": ")" + std::string(255, '0') + "g\"",
         R"("mie_eeprom" is not 128 bytes in hexadecimal)"},
    };
    for (const auto& test : cases) {
        const std::string game = with(test.game, test.changes);
        // The case holds a reference and not a copy, so comparing addresses tells which entry it
        // started from, and thereby the name in the message.
        const std::string name = &test.game == &hikaru_game ? "wheels" : "kicks";
        // Only the first line is compared here, because for some faults a second line with the
        // details follows. The game must also be refused, which the inner check shows.
        EXPECT_EQ(error_of([&] { EXPECT_FALSE(describe(game)) << test.changes; }),
                  "ERROR: game '" + name + "': " + test.line + "\n");
    }
}

TEST(Game, ALinkIsToldWhole) {
    // Each value breaks one rule of a link, and the same line is expected for them, without a line
    // of details. Names must be as many as the cabinets, and none may be empty. The seat's bits
    // must fit in one byte: shift 4 with 5 bits makes 9 and is refused, while the valid entry
    // above has 6 + 2 = 8. In "mie" the byte "003e" is one more than the "003d" accepted there.
    for (const char* link :
         {R"(7)", R"({"cabinets": 1})", R"({"cabinets": 9})", R"({"cabinets": 2, "names": ["A"]})",
          R"({"cabinets": 2, "names": ["A", ""]})", R"({"cabinets": 2, "off": ""})",
          R"({"cabinets": 2, "seat": {"in": "mie"}})",
          R"({"cabinets": 2, "seat": {"in": "disk", "byte": "0000"}})",
          R"({"cabinets": 2, "seat": {"in": "mie", "byte": "003e"}})",
          R"({"cabinets": 2, "seat": {"in": "eeprom", "byte": "0200"}})",
          R"({"cabinets": 2, "seat": {"in": "mie", "byte": "0000", "shift": 4, "bits": 5}})",
          R"({"cabinets": 2, "seat": {"in": "mie", "byte": "0000", "bits": 0}})",
          R"({"cabinets": 2, "seat": {"in": "mie", "byte": "0000", "letter": "A"}})"})
        EXPECT_EQ(
            errors_of([&] { EXPECT_FALSE(describe(with(hikaru_game, R"("link": )" + std::string(link)))); }),
            "ERROR: game 'wheels': \"link\" is not {\"cabinets\": 2 to 8, \"seat\": {\"in\": \"mie\" or "
            "\"backup\", \"byte\": \"hhhh\", \"shift\", \"bits\", \"first\", \"letter\"}}\n")
            << link;
}

// Each case takes a valid control and adds or replaces members of its JSON object.
TEST(Game, ControlsAreChecked) {
    // These are the three kinds of control, told apart by "switch", "analog" and "positions". Each
    // is also tried unchanged, so that a refusal can be put down to the change and not to the
    // base.
    const std::string button = R"({"name": "A", "id": "a", "switch": "1P PUSH1", "role": "button1"})";
    const std::string pedal = R"({"name": "A", "id": "a", "analog": 0, "low": "pressed", "role": "brake"})";
    const std::string gear =
        R"({"name": "A", "id": "a", "role": "gear", "positions": [{"name": "1", "switches": []}]})";
    // Being present is enough to refuse a member that belongs to another kind: a button with
    // "mouse": false, "shifter": false or "analog": null is not valid. Numbers must be whole, so
    // 1.0 is no channel. "invertible": true needs a "low" with a direction, so it goes with "down"
    // but not with "pressed", while false is accepted with either. "1P PUSH11" is one past the
    // last push switch used above.
    const struct {
        const std::string& control;
        std::string changes;
        bool valid;
    } cases[] = {
        {button, "", true},
        {button, R"("name": "")", false},
        {button, R"("id": "A")", false},
        {button, R"("id": "a-b")", false},
        {button, R"("player": 2)", true},
        {button, R"("player": 0)", false},
        {button, R"("player": 3)", false},
        {button, R"("player": "1")", false},
        {button, R"("switch": "1P up")", false},
        {button, R"("switch": "3P START")", false},
        {button, R"("switch": "1PSTART")", false},
        {button, R"("switch": "1P PUSH11")", false},
        {button, R"("switch": "1P ")", false},
        {button, R"("analog": null)", false},
        {button, R"("role": "steer")", false},
        {button, R"("role": "coin1")", false},
        {button, R"("keys": [])", false},
        {button, R"("keys": [""])", false},
        {button, R"("pad": "a")", false},
        {button, R"("wheel": 1)", false},
        {button, R"("port": "1,2")", false},
        {button, R"("port": "12")", false},
        {button, R"("port": "1.8")", false},
        {button, R"("span": [0, 1])", false},
        {button, R"("mouse": false)", false},
        {button, R"("shifter": false)", false},
        {pedal, "", true},
        {pedal, R"("analog": 8)", false},
        {pedal, R"("analog": -1)", false},
        {pedal, R"("analog": 1.0)", false},
        {pedal, R"("low": "middle")", false},
        {pedal, R"("role": "start")", false},
        {pedal, R"("invertible": false)", true},
        {pedal, R"("invertible": true)", false},
        {pedal, R"("invertible": true, "low": "down")", true},
        {pedal, R"("mouse": 1)", false},
        {pedal, R"("keys": ["a"])", false},
        {pedal, R"("port": "1.2")", false},
        {gear, "", true},
        {gear, R"("role": "gear_up")", false},
        {gear, R"("positions": [])", false},
        {gear, R"("positions": [{"switches": []}])", false},
        {gear, R"("positions": [{"name": "1"}])", false},
        {gear, R"("positions": [{"name": "1", "switches": [1]}])", false},
        {gear, R"("shifter": 1)", false},
        {gear, R"("ball": "side")", false},
    };
    for (const auto& test : cases) {
        // With one control left, the rest of the entry would point at things that are gone: its
        // cabinet changes "steer", and "cabinet" and a sound part name "twin". They are emptied,
        // and 0 in "cabinet" counts as no choice, so that the control itself is what decides.
        const std::string controls = R"("cabinets": [], "cabinet": 0, "sound_parts": [], "controls": [)" +
                                     with(test.control, test.changes) + "]";
        // A valid control must also be silent, so the expected text is empty and not merely free
        // of this error.
        EXPECT_EQ(error_of([&] { EXPECT_EQ(describe(with(hikaru_game, controls)).has_value(), test.valid); }),
                  test.valid ? "" : "ERROR: game 'wheels': control 1 is not valid\n")
            << controls;
    }
    // Spans are tried on the other entry because its board takes them; on the first one a span is
    // refused for another reason. The last string carries a second member after the span, to show
    // that "span" and "ball" exclude each other.
    for (const char* span : {"[0, 256]", "[10]", "[1, 2, 3]", "[0, 1], \"ball\": \"side\""}) {
        const std::string control = with(pedal, R"("span": )" + std::string(span));
        EXPECT_EQ(error_of([&] { describe(with(gaelco_game, R"("controls": [)" + control + "]")); }),
                  "ERROR: game 'kicks': control 1 is not valid\n")
            << span;
    }
}

TEST(Game, OutputsAreChecked) {
    // Output 32 is the highest number, so 33 tries the step just above it and 0 the one just below
    // the lowest.
    const std::string lamp = R"({"name": "A", "id": "a", "output": 32, "role": "counter"})";
    for (const char* changes : {R"("output": 0)", R"("output": 33)", R"("role": "motor")", R"("player": 3)",
                                R"("id": "")", R"("name": 1)"})
        EXPECT_EQ(
            error_of([&] { describe(with(hikaru_game, R"("outputs": [)" + with(lamp, changes) + "]")); }),
            "ERROR: game 'wheels': output 1 is not valid\n")
            << changes;
}

TEST(Game, WhatIsWrongIsNamedWithWhatItCanBeAndOnce) {
    // After the error line comes one that names the member, the value found and what it can be.
    // Where the member is not wrong in itself but belongs to another kind of control, the text
    // says so and lists no values.
    const struct {
        const char* changes;
        const char* fault;
    } cases[] = {
        {R"("low": "middle")", R"("low" is "middle"; it can be left, right, up, down, released or pressed)"},
        {R"("role": "fire")",
         R"("role" is "fire"; it can be steer, accel, brake, stick_x, stick_y, stick2_x, stick2_y, gun_x or gun_y)"},
        {R"("id": "My Wheel")", R"("id" is "My Wheel"; it can be a name of small letters, digits and _)"},
        {R"("analog": "0")", R"("analog" is "0"; it can be 0 to 7)"},
        {R"("keys": ["A"])", R"("keys" is for controls with "switch")"},
        {R"("switch": "1P UP")",
         R"(it needs one of "switch", "analog" and "positions", and no other of them)"},
    };
    const std::string wheel = R"({"name": "A", "id": "a", "analog": 0, "low": "left", "role": "steer"})";
    for (const auto& [changes, fault] : cases) {
        // Each case needs a list of its own, because a list does not tell the same fault twice.
        GameList list;
        const std::string control = with(wheel, changes);
        ASSERT_TRUE(load_text(list, list_of(with(hikaru_game, R"("controls": [)" + control + "]"))));
        EXPECT_EQ(errors_of([&] { EXPECT_FALSE(game_description(list, "wheels")); }),
                  std::string("ERROR: game 'wheels': control 1 is not valid\ngame 'wheels': control 1: ") +
                      fault + "\n");
        // Asking the same list again still gives no game but prints nothing, so a caller that
        // describes a game repeatedly does not repeat the message.
        EXPECT_EQ(errors_of([&] { EXPECT_FALSE(game_description(list, "wheels")); }), "");
    }
}

TEST(Game, WhyABoardCannotTakeAControlIsTold) {
    // The closing brace is left out so that each case can add members before it closes the object.
    const std::string stick = R"({"name": "A", "id": "a", "analog": 4, "low": "right", "role": "stick_x")";
    const auto only = [](const std::string& control) { return R"("controls": [)" + control + "]"; };
    // These controls are well formed but do not fit the board named by "mach". On this Gaelco
    // board a switch or gear needs a "port", and an axis needs a "span" or a "ball". An axis with
    // a span must be on channels 0 to 3, which is why the stick on 4 is refused, while the valid
    // entry has its ball on 4 and 5. On "hikaru" the same three members are refused.
    const struct {
        const std::string& game;
        std::string changes;
        std::string fault;
    } cases[] = {
        {hikaru_game, R"("mach": "rollext")",
         R"(control 'start': "port" is missing; it can be a byte 0 to 3 and a bit 0 to 7, as in "3.7")"},
        {gaelco_game,
         only(R"({"name": "A", "id": "a", "role": "gear", "positions": [{"name": "1", "switches": []}]})"),
         R"(control 'a': "port" is missing; it can be a byte 0 to 3 and a bit 0 to 7, as in "3.7")"},
        {gaelco_game, only(stick + "}"),
         R"(control 'a': "span" is missing; it can be two numbers of 0 to 255, as in [0, 255])"},
        {gaelco_game, only(stick + R"(, "span": [0, 1]})"),
         R"(control 'a': "analog" is 4; it can be 0 to 3)"},
        {gaelco_game, only(stick + R"(, "ball": "side"})"),
         R"(control 'a': "low" is "right"; it can be left where "ball" is side)"},
        {gaelco_game, only(stick + R"(, "ball": "forward"})"),
         R"(control 'a': "low" is "right"; it can be up where "ball" is forward)"},
        {gaelco_game, R"("cabinets": [{"id": "b", "name": "B", "controls": {"accel": {"analog": 7}}}])",
         R"(cabinet 'b': control 'accel': "analog" is 7; it can be 0 to 3)"},
        {gaelco_game, R"("mach": "hikaru")",
         R"(control 'start': "port" is not for games whose "mach" is hikaru)"},
        {hikaru_game, only(stick + R"(, "span": [0, 1]})"),
         R"(control 'a': "span" is not for games whose "mach" is hikaru)"},
        {hikaru_game, only(stick + R"(, "ball": "side"})"),
         R"(control 'a': "ball" is not for games whose "mach" is hikaru)"},
    };
    for (const auto& [game, changes, fault] : cases) {
        const std::string place = &game == &hikaru_game ? "game 'wheels': " : "game 'kicks': ";
        // The first printed line names the control but not its cabinet, so the name is cut from
        // the expected fault. For "cabinet 'b': control 'accel': "analog" is 7" the cut starts at
        // the word control and ends after the quote that closes accel. The quote, colon, space and
        // double quote searched for do not match after 'b', because the word control follows
        // there.
        const std::string id =
            fault.substr(fault.find("control '"), fault.find("': \"") + 1 - fault.find("control '"));
        // The entry's own cabinet could change a control that the case has removed, which would be
        // another fault. It is emptied unless the case brings cabinets itself; giving the member
        // twice would leave it unclear which one is tested.
        const std::string cabinets = changes.find("cabinets") == changes.npos ? R"("cabinets": [], )" : "";
        EXPECT_EQ(errors_of([&] { EXPECT_FALSE(describe(with(game, cabinets + changes))); }),
                  "ERROR: " + place + id + " does not go where its board takes it\n" + place + fault + "\n");
    }
}

TEST(Game, ABoardThatIsNotKnownIsNamedAndRefusesNoControl) {
    // Names of boards are compared with their case, so "Hikaru" is unknown. That is told without
    // the ERROR prefix, and the game is still described. With no board to go by, both the controls
    // with ports and those without are accepted. The common name "abc" lets one expected text
    // serve both entries.
    for (const std::string& game : {hikaru_game, gaelco_game})
        EXPECT_EQ(errors_of([&] { EXPECT_TRUE(describe(with(game, R"("name": "abc", "mach": "Hikaru")"))); }),
                  R"(game 'abc': "mach" is "Hikaru"; it can be )" + machine_choices() + "\n");
}

TEST(Game, ControlsThatPlayEachOtherAreToldAndStay) {
    // Nothing is shared between two controls here, so the case without changes must be silent. The
    // two positions of the gear do use the same switch, but that is within one control and is not
    // told.
    const std::string game = with(gaelco_game, R"("sound_parts": [], "controls": [
        {"name": "A", "id": "a", "switch": "1P PUSH1", "role": "button1", "port": "0.0"},
        {"name": "B", "id": "b", "switch": "2P PUSH1", "role": "button1", "port": "0.1", "player": 2},
        {"name": "X", "id": "x", "analog": 0, "low": "left", "role": "stick_x", "span": [0, 255]},
        {"name": "Y", "id": "y", "analog": 1, "low": "up", "role": "stick_y", "span": [0, 255]},
        {"name": "Gear", "id": "gear", "role": "gear", "port": "0.2", "positions": [
            {"name": "1", "switches": ["1P PUSH2"]}, {"name": "2", "switches": ["1P PUSH2"]}]}])");
    // Each change exists just in the cabinet, so the clash appears once the cabinet's members are
    // laid over the controls. Moving 'b' to "1P PUSH1" makes it meet 'a', and moving it to "1P
    // PUSH2" makes it meet a position of 'gear'. These are warnings: the game is still returned.
    const struct {
        std::string cabinet_controls;
        std::string told;
    } cases[] = {
        {"{}", ""},
        {R"({"b": {"switch": "1P PUSH1"}})", R"('a' and 'b' have the same "switch")"},
        {R"({"b": {"switch": "1P PUSH2"}})", R"('b' and 'gear' have the same "switch")"},
        {R"({"y": {"analog": 0}})", R"('x' and 'y' have the same "analog")"},
    };
    for (const auto& [controls, told] : cases) {
        const std::string cabinets =
            R"("cabinets": [{"id": "c", "name": "C", "controls": )" + controls + "}]";
        EXPECT_EQ(
            errors_of([&] { EXPECT_TRUE(describe(with(game, cabinets))); }),
            told.empty() ? "" : "game 'kicks': cabinet 'c': controls " + told + "; each needs its own\n");
    }
}

// Ivra reports two controls with the same input only once, even if the game has several cabinets. On the
// Hikaru, two buttons may use the same switch, but each analog control needs its own channel.
TEST(Game, ASharedInputIsToldOnceForAllCabinets) {
    // The members come without braces and without an id, so the same text can be used for two
    // controls that differ only in their id.
    const std::string button = R"("name": "A", "switch": "1P PUSH1", "role": "button1")";
    const std::string pedal = R"("name": "A", "analog": 2, "low": "released", "role": "accel")";
    const struct {
        const std::string& game;
        std::string control;
        std::string told;
    } cases[] = {
        {gaelco_game, button + R"(, "port": "0.0")",
         "game 'kicks': controls 'a' and 'b' have the same \"switch\""},
        {gaelco_game, pedal + R"(, "span": [0, 255])",
         "game 'kicks': controls 'a' and 'b' have the same \"analog\""},
        {hikaru_game, button, ""},
        {hikaru_game, pedal, "game 'wheels': controls 'a' and 'b' have the same \"analog\""},
    };
    for (const auto& [game, control, told] : cases) {
        // The cabinet 'c' changes nothing and so has the same clash as the game itself. The
        // expected line names no cabinet, and a second line for 'c' would make the comparison
        // fail.
        const std::string controls = R"("cabinets": [{"id": "c", "name": "C"}], "cabinet": "c",
            "sound_parts": [], "controls": [{"id": "a", )" +
                                     control + R"(}, {"id": "b", )" + control + "}]";
        EXPECT_EQ(errors_of([&] { EXPECT_TRUE(describe(with(game, controls))); }),
                  told.empty() ? "" : told + "; each needs its own\n");
    }
}

TEST(Game, WhatCanBeGroundedIsToldByTheBoard) {
    // The first line tells two faults apart: a list of the wrong kind is "not of its board", and a
    // value that is no list at all is "not a list of switches" on either board. The hint after it
    // follows the board and offers switches here and ports for the other entry.
    EXPECT_EQ(
        errors_of([&] { EXPECT_FALSE(describe(with(hikaru_game, R"("grounded": ["1.3"])"))); }),
        "ERROR: game 'wheels': \"grounded\" is not of its board\n"
        "game 'wheels': \"grounded\" is [\"1.3\"]; it can be a list of switches, as in [\"1P PUSH3\"]\n");
    EXPECT_EQ(errors_of([&] { EXPECT_FALSE(describe(with(gaelco_game, R"("grounded": "1.3")"))); }),
              "ERROR: game 'kicks': \"grounded\" is not a list of switches\n"
              "game 'kicks': \"grounded\" is \"1.3\"; it can be a list of ports, as in [\"3.7\"]\n");
}

TEST(Game, WhatIsNoGameOfTheListGivesNothing) {
    GameList list;
    EXPECT_FALSE(game_description(list, "abc"));
    ASSERT_TRUE(load_text(list, list_of(R"({"name": "abc", "mach": "m", "sections": []})")));
    // Two lookups share one capture. The game without sections is told, while the name "abd",
    // which is not in the list, gives nothing and prints nothing. The lookup in the list that was
    // not loaded gives nothing either.
    EXPECT_EQ(errors_of([&] {
                  EXPECT_FALSE(game_description(list, "abc"));
                  EXPECT_FALSE(game_description(list, "abd"));
              }),
              "ERROR: game 'abc': \"sections\" is not a list of ROM sections\n");
}

TEST(Game, ACloneSharesItsParentsFilesUnlessItSaysOtherwise) {
    GameList list;
    ASSERT_TRUE(load_text(list, list_of(R"(
        {"name": "abc", "mach": "m", "title": "The ABC", "sections": [{}]},
        {"name": "abd", "mach": "m", "parent": "abc", "sections": [{}]},
        {"name": "abe", "mach": "m", "parent": "abc", "cloneof": "other", "sections": [{}]})")));
    // The title is not taken from the parent, so "abd" is titled by its own name and not "The
    // ABC".
    EXPECT_EQ(game_description(list, "abd")->title, "abd");
    // "cloneof" falls back to the parent when the entry leaves it out. An entry that gives its own
    // keeps it, and its parent is not affected by that.
    EXPECT_EQ(game_description(list, "abd")->cloneof, "abc");
    EXPECT_EQ(game_description(list, "abe")->cloneof, "other");
    EXPECT_EQ(game_description(list, "abe")->parent, "abc");
}

// Sources are added from the weakest to the strongest, and the text must change to the stronger
// one each time: the wheel's motor, the panel shaker, the seat shaker, then rumble outputs. The
// second player has no source until an output is given to that player.
TEST(Game, TellsWhereVibrationComesFrom) {
    Game game;
    EXPECT_EQ(sound_source_text(game, 0), "");
    game.wheel_motor = true;
    EXPECT_EQ(sound_source_text(game, 0), "from the jolts of the cabinet's wheel");
    EXPECT_EQ(sound_source_text(game, 1), "");
    game.optional_vibration = true;
    EXPECT_EQ(sound_source_text(game, 0), "from the panel shaker");
    // This part belongs to the cabinet "standard", which is the one a new Game has, so it takes
    // the place of the panel shaker.
    game.sound_parts = {{SoundPartKind::Unwired, SoundPlace::None, true, {}, "standard"}};
    EXPECT_EQ(sound_source_text(game, 0), "from the seat shaker (the main board's lows)");
    // In another cabinet the part does not count, and the text goes back to the panel shaker
    // although the part is still in the list.
    game.cabinet = "twin";
    EXPECT_EQ(sound_source_text(game, 0), "from the panel shaker");
    // A cabinet without a woofer also leads to the seat shaker, even though the only part in the
    // list is for a different cabinet.
    game.cabinet_woofer = false;
    EXPECT_EQ(sound_source_text(game, 0), "from the seat shaker (the main board's lows)");
    // Rumble outputs go before the other sources. Those of one player are joined in the order of
    // the list, so the first player gets "A, B" and the second gets C from between them.
    game.outputs = {{"A", "a", 1, OutputRole::Rumble, 0},
                    {"C", "c", 2, OutputRole::Rumble, 1},
                    {"B", "b", 3, OutputRole::Rumble, 0}};
    EXPECT_EQ(sound_source_text(game, 0), "from output A, B");
    EXPECT_EQ(sound_source_text(game, 1), "from output C");
}

TEST(Game, GivesItsRomSectionsByName) {
    Game game;
    // When two sections have the same name the first is given: 2 bytes, not the 1 byte of the
    // second nor the 3 of both together. A name that is not there gives empty data and no error.
    game.roms = {{"eprom", {1, 2}}, {"eprom", {3}}};
    EXPECT_EQ(game_section_data(game, "eprom").size(), 2u);
    EXPECT_TRUE(game_section_data(game, "bootrom").empty());
}

}  // namespace
}  // namespace ivra
