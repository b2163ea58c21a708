#include "host/input/devices/devices.h"

#include <gmock/gmock.h>

#include <map>
#include <memory>

#include "host/input/devices/settings.h"
#include "host/input/driving_game.h"
#include "host/input/virtual_device.h"

namespace ivra {
namespace {

// Pads that are called a, b and c here are equal, and B is another kind.
class DevicesTest : public testing::Test {
protected:
    void start(const std::string& game) {
        game_.name = game;
        devices_.emplace(gamepads_, game_, now(), PadTunings(settings_), open_wheel_motor);
    }
    PlayerSettings now() const { return player_settings(settings_, game_.name); }

    void step(const std::string& what) {
        const char pad = what.back();
        if (what == "reset")
            start(game_.name);
        else if (what == "another game")
            start_another();
        else if (what[0] == '+')
            pads_[pad] = std::make_unique<VirtualDevice>(
                VirtualDevice::Kind{.name = "Pad",
                                    .vendor = 0x045e,
                                    .product = static_cast<uint16_t>(pad == 'B' ? 0x028f : 0x028e)});
        else if (what[0] == '-')
            pads_.erase(pad);
        else
            take(what[0] == '1' ? 0 : 1, pad);
        for (SDL_Event event; SDL_PollEvent(&event);) devices_->handle_event(event, {});
    }

    void start_another() {
        const std::string next = game_.name + " 2";
        const PlayerIds told = devices_->pads_in(player_settings(settings_, next));  // by the menu
        start(next);
        for (const size_t player : {0, 1})
            EXPECT_EQ(devices_->pad(player) ? devices_->pad(player)->device().id : 0, told[player]);
    }

    void take(size_t player, char pad) {
        const std::vector<ListedDevice> all = listed_pads(*devices_);
        const auto taken = std::ranges::find(all, pads_.at(pad)->id(),
                                             [](const ListedDevice& listed) { return listed.device.id; });
        settings_.change(DeviceSettings(settings_, game_.name).take_pad(player, *taken, all));
        devices_->expect_choice(DeviceKind::Pad);
        devices_->take_settings(now(), PadTunings(settings_));
    }

    // The pads of player 1 and player 2.
    std::string in_hand() const {
        std::string names;
        for (const size_t player : {0, 1}) {
            const Pad* const own = devices_->pad(player);
            char name = '.';
            for (const auto& [letter, pad] : pads_)
                if (own && own->device().id == pad->id()) name = letter;
            names += name;
        }
        return names;
    }

    GamepadSystem gamepads_;
    Settings settings_;
    Game game_;
    std::map<char, std::unique_ptr<VirtualDevice>> pads_;
    std::optional<Devices> devices_;
};

TEST_F(DevicesTest, NobodyTakesAPadOutOfTheOthersHands) {
    struct Step {
        const char *what, *in_hand;
    };
    const struct {
        const char* what;
        size_t players;
        std::vector<Step> steps;
    } stories[] = {
        {"player 1 chose this kind of pad, and then the one that is left",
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
        {"the next game begins with player 1",
         2,
         {{"+a", "a."}, {"+b", "ab"}, {"-a", ".b"}, {"another game", "b."}, {"+a", "ba"}}},
        {"nobody else plays", 1, {{"+a", "a."}, {"+b", "ab"}, {"-a", "b."}, {"+a", "ba"}, {"reset", "ba"}}},
    };
    for (const auto& [what, players, steps] : stories) {
        SCOPED_TRACE(what);
        settings_.sections.clear();
        pads_.clear();
        game_.controls.clear();
        for (uint8_t player = 0; player < players; ++player)
            game_.controls.push_back(game_switch("fire", ControlRole::Button1, fire_switch, player));
        start(what);
        for (const Step& next : steps) {
            SCOPED_TRACE(next.what);
            step(next.what);
            EXPECT_EQ(in_hand(), next.in_hand);
        }
    }
}

}  // namespace
}  // namespace ivra
