/*
 * Plays stories in which virtual devices are plugged in, unplugged and chosen while games change,
 * and checks after each step who has which device. A step is a short text. `step` carries it out
 * and passes the waiting SDL events to `devices_`, and then `in_hand` reads the result back as
 * letters. `devices_` is built anew for each game, while the settings, `gamepads_` and the virtual
 * devices live on, so a choice can outlast a game. Every story runs with gamepads, flight sticks
 * and wheels.
 */
#include "host/input/devices/devices.h"

#include <gmock/gmock.h>

#include <map>
#include <memory>

#include "host/input/devices/settings.h"
#include "host/input/driving_game.h"
#include "host/input/virtual_device.h"

namespace ivra {
namespace {

// Each device has a letter. Lower-case letters are devices of the same model. The capital B is a device of
// another model.
class DevicesTest : public testing::Test {
protected:
    // Changes only `game_`, so `start` has to follow. The name matters too: the players' settings
    // are looked up by it, so each game has its own choices.
    void choose_game(const std::string& name, size_t players) {
        game_.name = name;
        game_.controls.clear();
        for (uint8_t player = 0; player < players; ++player)
            game_.controls.push_back(game_switch("fire", ControlRole::Button1, fire_switch, player));
        // Only the rounds with wheels have a game that can be steered. The flight sticks are
        // tested with a game that has no steering.
        if (type_ == SDL_JOYSTICK_TYPE_WHEEL)
            game_.controls.push_back(game_control("steer", ControlRole::Steer, ControlKind::Analog));
    }
    // `emplace` destroys the previous object before it builds the next one from the settings as
    // they are now.
    void start() { devices_.emplace(gamepads_, game_, now(), PadTunings(settings_), open_wheel_motor); }
    PlayerSettings now() const { return player_settings(settings_, game_.name); }

    // "+a" plugs in device a, "-a" unplugs it, and "1a" or "2a" gives it to player 1 or 2. The
    // other steps are whole phrases. "first game" cuts the name at its first " 2", which undoes
    // any number of "game for" steps. So a story with that step must not have " 2" in its title.
    void step(const std::string& what) {
        const char device = what.back();
        // The phrases are compared first, because the last branch takes whatever is left for a
        // player's choice. It would read "first game" as player 2 choosing device e.
        if (what == "reset")
            start();
        else if (what.starts_with("game for"))
            start_another(game_.name + " 2", what == "game for two" ? 2 : 1);
        else if (what == "first game")
            start_another(game_.name.substr(0, game_.name.find(" 2")), 2);
        else if (what[0] == '+')
            plugged_[device] = std::make_unique<VirtualDevice>(
                VirtualDevice::Kind{.name = "Device",
                                    .type = type_,
                                    .vendor = 0x045e,
                                    .product = static_cast<uint16_t>(device == 'B' ? 0x028f : 0x028e)});
        else if (what[0] == '-')
            plugged_.erase(device);
        else
            take(what[0] == '1' ? 0 : 1, device);
        // `devices_` hears of plugging and unplugging only through these events. They have to be
        // handled before `in_hand` is compared.
        for (SDL_Event event; SDL_PollEvent(&event);) devices_->handle_event(event, {});
    }

    void start_another(const std::string& name, size_t players) {
        choose_game(name, players);
        // This asks the object of the game that is still running, so it has to come before
        // `start`, which replaces that object. The forecast must then match what the players
        // really get.
        const PlayerIds told_by_menu =
            is_pad() ? devices_->pads_in(game_, now()) : devices_->joysticks_in(game_, now());
        start();
        EXPECT_EQ(told_by_menu, (PlayerIds{own(0), own(1)}));
    }

    // The device must be plugged in and listed: `at` throws for an unknown letter, and the result
    // of the search is used without a check.
    void take(size_t player, char device) {
        const std::vector<ListedDevice> all = is_pad() ? listed_pads(*devices_) : listed_joysticks(*devices_);
        const auto taken = std::ranges::find(all, plugged_.at(device)->id(),
                                             [](const ListedDevice& listed) { return listed.device.id; });
        const DeviceSettings choice(settings_, game_.name);
        // The whole list goes along, because the settings name a device by its port or serial
        // number only if another one has the same guid.
        settings_.change(is_pad() ? choice.take_pad(player, *taken, all)
                                  : choice.take_joystick(player, *taken, all));
        devices_->expect_choice(is_pad() ? DeviceKind::Pad : DeviceKind::Joystick);
        // Writing to `settings_` does not hand anything to `devices_`. It gets a fresh reading
        // here, after `expect_choice` has named the kind of device.
        devices_->take_settings(now(), PadTunings(settings_));
    }

    bool is_pad() const { return type_ == SDL_JOYSTICK_TYPE_GAMEPAD; }
    // Looks for a pad first and then for a joystick, so the same code serves every type. 0 means
    // none, since SDL gives no device that id.
    uint32_t own(size_t player) const {
        if (const Pad* const pad = devices_->pad(player)) return pad->device().id;
        const Joystick* const joystick = devices_->joystick(player);
        return joystick ? joystick->device().id : 0;
    }
    // Returns the letters of player 1's and player 2's devices, such as "aB". A dot stands for no device.
    std::string in_hand() const {
        std::string names;
        for (const size_t player : {0, 1}) {
            char name = '.';
            for (const auto& [letter, device] : plugged_)
                if (own(player) == device->id()) name = letter;
            names += name;
        }
        return names;
    }

    // Decides what "+" plugs in, whether the pad or the joystick functions are called, and whether
    // the game has steering.
    SDL_JoystickType type_ = SDL_JOYSTICK_TYPE_GAMEPAD;
    GamepadSystem gamepads_;
    Settings settings_;
    Game game_;
    // Erasing an entry destroys the virtual device, which unplugs it.
    std::map<char, std::unique_ptr<VirtualDevice>> plugged_;
    // Declared last, so it is destroyed first, while the members it was built from still exist.
    std::optional<Devices> devices_;
};

TEST_F(DevicesTest, NobodyTakesOneOutOfTheOthersHands) {
    struct Step {
        // `in_hand` is what the players must have after the step, not before it.
        const char *what, *in_hand;
    };
    const struct {
        const char* what;
        // Counts the players of the first game only. It matters when player 1 loses a device: in a
        // game for two, "ab" becomes ".b", because b stays with player 2. In a game for one, it
        // becomes "b.", because nobody else needs b.
        size_t players;
        // In the story of the third device, c stays free while a and b are in hand. When a is
        // unplugged, player 1 gets c, and the result is "cb". When a returns, it has to wait in
        // turn, until b is unplugged and player 2 gets it: "ca".
        std::vector<Step> steps;
    } stories[] = {
        {"player 1 chose this kind, and then the one that is left",
         2,
         {{"+a", "a."},
          {"1a", "a."},
          {"+b", "ab"},
          {"-a", ".b"},
          {"reset", ".b"},
          {"1b", "b."},
          {"reset", "b."},
          {"+a", "ba"}}},
        {"player 2 chooses that of player 1",
         2,
         {{"+a", "a."}, {"+B", "aB"}, {"2a", "Ba"}, {"-a", "B."}, {"+a", "Ba"}}},
        {"a third one waits for whoever loses theirs",
         2,
         {{"+a", "a."}, {"+b", "ab"}, {"+c", "ab"}, {"-a", "cb"}, {"+a", "cb"}, {"-b", "ca"}}},
        {"player 1 lost theirs, and begins the next game with the one that is left",
         2,
         {{"+a", "a."}, {"+b", "ab"}, {"-a", ".b"}, {"game for two", "b."}, {"+a", "ba"}}},
        {"player 2 was given the only one, and player 1 is at the keyboard",
         2,
         {{"+a", "a."},
          {"2a", ".a"},
          {"game for two", ".a"},
          {"reset", ".a"},
          {"-a", ".."},
          {"+a", ".a"},
          {"-a", ".."},
          {"game for two", ".."},  // the only device is switched off
          {"+a", ".a"},
          {"+b", "ba"},
          {"game for two", "ba"}}},
        {"player 1 chose it for the first game",
         2,
         {{"+a", "a."},
          {"1a", "a."},
          {"game for two", "a."},
          {"2a", ".a"},
          {"first game", "a."},
          {"game for two", ".a"},
          {"-a", ".."},
          {"first game", ".."},
          {"+a", "a."}}},
        {"whoever plays alone is player 1, and keeps it",
         2,
         {{"+a", "a."}, {"2a", ".a"}, {"game for one", "a."}, {"reset", "a."}, {"game for two", "a."}}},
        {"nobody else plays",
         1,
         {{"+a", "a."}, {"+b", "ab"}, {"-a", "b."}, {"+a", "ba"}, {"reset", "ba"}, {"game for two", "ba"}}},
    };
    for (const SDL_JoystickType type :
         {SDL_JOYSTICK_TYPE_GAMEPAD, SDL_JOYSTICK_TYPE_FLIGHT_STICK, SDL_JOYSTICK_TYPE_WHEEL}) {
        for (const auto& [what, players, steps] : stories) {
            SCOPED_TRACE(what + (" with devices of type " + std::to_string(type)));
            // Set before `choose_game`, which looks at the type.
            type_ = type;
            settings_.sections.clear();
            plugged_.clear();
            // `gamepads_` outlives each story. Without this, the next one would begin with the
            // last one's devices.
            gamepads_.pads = gamepads_.joysticks = {};
            choose_game(what, players);
            start();
            for (const Step& next : steps) {
                SCOPED_TRACE(next.what);
                step(next.what);
                EXPECT_EQ(in_hand(), next.in_hand);
            }
        }
    }
}

}  // namespace
}  // namespace ivra
