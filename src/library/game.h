// Everything that Ivra knows about a game. game_description() reads the game's entry in the games list and
// checks it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ivra {

// A player's switch on a JVS board. The board reports each player's switches in two bytes. `mask` is the
// switch's bit in these bytes, with the first byte as the high byte.
struct JvsSwitch {
    uint8_t player = 0;
    uint16_t mask = 0;
    bool operator==(const JvsSwitch&) const = default;
};
extern const std::array<const char*, 16> jvs_switch_names;  // one name per bit of `mask`, highest bit first

// A bit in the input bytes of a Gaelco board.
struct PortBit {
    uint8_t byte = 0;
    uint8_t bit = 0;
    bool operator==(const PortBit&) const = default;
};

enum class ControlKind : uint8_t { Switch, Analog, Positions };

// What the low end of an analog control's range means.
enum class ControlLow : uint8_t { Left, Right, Up, Down, Released, Pressed };

enum class ControlRole : uint8_t {
    Start,
    Service,
    Up,
    Down,
    Left,
    Right,
    Button1,
    Button2,
    Button3,
    Button4,
    Button5,
    Button6,
    Button7,
    Button8,
    StickUp,
    StickDown,
    StickLeft,
    StickRight,
    Stick2Up,
    Stick2Down,
    Stick2Left,
    Stick2Right,
    GearUp,
    GearDown,
    GunOffscreen,
    Steer,
    Accel,
    Brake,
    StickX,
    StickY,
    Stick2X,
    Stick2Y,
    GunX,
    GunY,
    Gear,
    // The cabinet's own controls. The games list cannot use these roles.
    Coin1,
    Coin2,
    Test,
    BoardTest,
    BoardService,
};
extern const std::array<const char*, 40> control_role_names;

// An axis of a stick that kicks a ball.
enum class BallAxis : uint8_t { None, Side, Forward };

struct GearPosition {
    std::string name;
    std::vector<JvsSwitch> switches;  // closed while the lever is in this position
    bool operator==(const GearPosition&) const = default;
};

struct Span {
    uint8_t low = 0;
    uint8_t high = 0;
    bool operator==(const Span&) const = default;
};

struct GameControl {
    std::string name;  // the name that the player sees
    std::string id;    // the control's key in the settings
    ControlKind kind = ControlKind::Switch;
    ControlRole role = ControlRole::Start;
    uint8_t player = 0;
    std::optional<PortBit> port;

    // Only for ControlKind::Switch: its input, and its default bindings.
    JvsSwitch jvs_switch;
    std::vector<std::string> keys;
    std::vector<std::string> pad;
    std::string wheel;

    // Only for ControlKind::Analog.
    uint8_t channel = 0;
    ControlLow low = ControlLow::Left;
    std::optional<Span> span;  // the values that a Gaelco board reads at the two ends
    BallAxis ball = BallAxis::None;
    bool invertible = false;
    bool mouse = false;

    // Only for ControlKind::Positions.
    std::vector<GearPosition> positions;
    bool shifter = false;

    bool is_pedal() const {
        return kind == ControlKind::Analog && (low == ControlLow::Released || low == ControlLow::Pressed);
    }
    bool operator==(const GameControl&) const = default;
};

// Each part of a control can have its own bindings. For a wheel, the settings are "wheel", "wheel_left" and
// "wheel_right".
enum class ControlPart : uint8_t { Whole, LowEnd, HighEnd };
// Returns the name of the setting with the bindings for this part of the control, such as "wheel_left". Empty
// if there is no such setting.
std::string control_key(const GameControl& control, ControlPart part);

enum class OutputRole : uint8_t { Lamp, Lock, CoinLock, Rumble, Mute, Counter };

struct GameOutput {
    std::string name;
    std::string id;
    uint32_t number = 0;  // 1 to 32
    OutputRole role = OutputRole::Lamp;
    uint8_t player = 0;
};

// The byte in a game's own settings that says which cabinet the game is in. Belongs to a GameCabinet.
struct SettingByte {
    uint16_t byte = 0;     // the byte's index in these settings
    uint8_t value = 0;     // the byte's value in this GameCabinet
    uint8_t standard = 0;  // the byte's value in the standard cabinet
};

struct GameCabinet {
    std::string id;
    std::string name;
    std::vector<GameControl> controls;  // all controls of this cabinet
    std::vector<JvsSwitch> grounded;
    std::vector<uint8_t> grounded_analog;
    std::optional<std::vector<GameOutput>> outputs;
    std::optional<bool> motion_platform;
    std::optional<bool> seated;
    std::optional<bool> woofer;
    std::optional<bool> wheel_motor;
    bool woofer_optional = false;
    std::optional<SettingByte> nand_setting;
    std::optional<SettingByte> eeprom_setting;
};

enum class SoundPartKind : uint8_t { Speaker, Woofer, Shaker, Unwired };
enum class SoundPlace : uint8_t {
    None,
    FrontLeft,
    FrontRight,
    Base,
    Panel,
    SeatLeft,
    SeatRight,
    Seat,
    DashLeft,
    DashRight
};

struct SoundPart {
    SoundPartKind part = SoundPartKind::Speaker;
    SoundPlace at = SoundPlace::None;
    bool is_optional = false;        // driven by the optional sound board
    std::optional<uint8_t> channel;  // the sound channel, 0 to 3; empty if the game has no woofer board
    std::string cabinet;             // empty if every cabinet has this part
};

enum class SeatStore : uint8_t { None, Mie, Backup, Flash, Nand, Eeprom };

// Each linked cabinet has a number, its seat. A game stores the seat in these bits of its own settings.
struct LinkSeat {
    SeatStore in = SeatStore::None;
    uint16_t byte = 0;
    uint8_t shift = 0;
    uint8_t bits = 8;
    uint8_t first = 0;    // the stored value for the first cabinet
    bool letter = false;  // the game shows seats as letters
};

using GameRoms = std::vector<std::pair<std::string, std::vector<uint8_t>>>;  // section name, bytes

struct Game {
    std::string name;
    std::string title;
    std::string mach;
    std::string parent;   // the original game, if this game is a variant
    std::string cloneof;  // another set that contains chips of this game
    std::string io = "837-13551";

    bool is_played = true;              // false in the library, where only hotkeys work
    std::vector<GameControl> controls;  // if empty, the game has the usual controls
    std::vector<GameOutput> outputs;
    std::vector<JvsSwitch> grounded;
    std::vector<PortBit> grounded_ports;
    std::vector<uint8_t> grounded_analog;
    std::vector<GameCabinet> cabinets;
    std::string cabinet = "standard";          // the chosen cabinet
    std::string default_cabinet = "standard";  // chosen if the settings name no cabinet

    std::vector<uint8_t> mie_eeprom;
    uint32_t eprom_mb = 0;
    bool has_rom_board = false;

    bool optional_speakers = false;   // an optional sound board drives speakers
    bool optional_vibration = false;  // an optional sound board shakes the cabinet
    double optional_level = 0;        // volume of the optional sound board in dB
    bool woofer = false;              // there is a woofer board, but no optional sound board
    bool cabinet_woofer = true;       // false if the chosen cabinet lacks the game's woofer or shaker
    std::vector<SoundPart> sound_parts;

    bool wheel_motor = false;
    bool learns_range = false;
    bool motion_platform = false;
    bool widescreen = false;
    bool seated = false;
    uint32_t drive_board_first_output = 0;  // 0 if there is no drive board
    std::string card_reader;

    uint32_t link_cabinets = 0;
    LinkSeat link_seat;
    std::vector<std::string> link_names;
    std::string link_off;

    GameRoms roms;
};

class GameList;

// Empty if the list has no such game, or if the game's entry is not valid. If the entry is not valid, the
// first call for this game also prints an error line.
std::optional<Game> game_description(const GameList& list, std::string_view name);

// Changes the game to one of its cabinets. Returns false if the game has no cabinet with this id.
bool cabinet_choose(Game& game, std::string_view id);

// The first loaded ROM section with that name. Empty if there is none.
std::span<const uint8_t> game_section_data(const Game& game, std::string_view section);

// True if the game has a control with this role. Without `player`, the control can belong to either player.
bool has_control(const Game& game, ControlRole role, std::optional<size_t> player = {});

// True if the game has a control for a second player. A service button does not count.
bool has_second_player(const Game& game);

// True if the optional sound board has a channel that is not connected in the chosen cabinet.
bool optional_board_unwired(const Game& game);

// Tells the player what causes the vibration, such as "from the panel shaker". Despite the function's name,
// the cause is not always a sound. Empty if the game has no vibration for this player.
std::string sound_source_text(const Game& game, unsigned player);

}  // namespace ivra
