/*
 * Presses keys, moves axes and aims, then checks the switches, analog values and coins that
 * CabinetPanel::read() makes of them. Bindings are written as text and loaded as settings. Each
 * call of frame() is one frame of the cabinet: it reads the panel first and then ends the frame
 * for the buttons. The panel keeps state between frames, such as the position of a wheel, so the
 * order of the steps in a test matters.
 */
#include "host/input/cabinet_panel.h"

#include <SDL3/SDL_keycode.h>
#include <gmock/gmock.h>

#include "host/input/driving_game.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

class PanelTest : public testing::Test {
protected:
    // Uses the controls that game_ has at this moment, so a test that changes them must do so
    // before this call.
    CabinetPanel panel(SettingPairs bindings) {
        Settings settings;
        settings.sections["controls.drive"] = std::move(bindings);
        return CabinetPanel(load_controls(game_.controls, settings, game_.name), 1);
    }
    CabinetInputs frame(CabinetPanel& panel) {
        const CabinetInputs inputs =
            panel.read({PlayerDevices{.keyboard = keyboard_, .pad = &pad_, .joystick = &stick_, .aim = aim_},
                        PlayerDevices{.keyboard = keyboard_}});
        // This must follow the read, or a key pressed and released within one frame would be lost
        // before the panel sees it.
        keyboard_.end_frame();
        stick_.buttons.end_frame();
        return inputs;
    }
    std::vector<int> frames(CabinetPanel& panel, uint8_t channel, int count) {
        std::vector<int> values;
        for (int i = 0; i < count; ++i) values.push_back(frame(panel).analog[channel]);
        return values;
    }

    Game game_ = driving_game();
    Keyboard keyboard_;
    PadState pad_;
    JoystickState stick_;
    std::optional<Aim> aim_;
};

TEST_F(PanelTest, KeysTurnAndPressStepByStep) {
    // Here `this->` is needed, because the new variable already hides the method of the same name.
    CabinetPanel panel = this->panel(
        {{"steer_left", "key:L"}, {"steer_right", "key:R"}, {"gas", "key:G"}, {"brake", "key:B"}});
    // Values move by 0x1000 per frame and stop at the ends: 0xf000 is followed by 0xffff, and on
    // the way back 0x8fff is followed by the centre, 0x8000. The brake rests at 0xffff and falls
    // when pressed. Each case ends at rest, because the next one uses the same panel.
    const struct {
        const char* what;
        std::vector<uint32_t> keys;
        uint8_t channel;
        std::vector<int> first, released;
    } cases[] = {
        {"right",
         {SDLK_R},
         0,
         {0x9000, 0xa000, 0xb000, 0xc000, 0xd000, 0xe000, 0xf000, 0xffff, 0xffff},
         {0xefff, 0xdfff, 0xcfff, 0xbfff, 0xafff, 0x9fff, 0x8fff, 0x8000}},
        {"left", {SDLK_L}, 0, {0x7000, 0x6000}, {0x7000, 0x8000}},
        {"both", {SDLK_L, SDLK_R}, 0, {0x8000}, {0x8000}},
        {"gas", {SDLK_G}, 1, {0x1000, 0x2000}, {0x1000, 0}},
        {"brake", {SDLK_B}, 2, {0xefff, 0xdfff}, {0xefff, 0xffff}},
    };
    for (const auto& [what, keys, channel, first, released] : cases) {
        for (const uint32_t key : keys) keyboard_.button_event(key, true);
        EXPECT_THAT(frames(panel, channel, static_cast<int>(first.size())), ElementsAreArray(first)) << what;
        for (const uint32_t key : keys) keyboard_.button_event(key, false);
        EXPECT_THAT(frames(panel, channel, static_cast<int>(released.size())), ElementsAreArray(released))
            << what;
    }
}

TEST_F(PanelTest, SteeringFollowsWhatMovedLast) {
    CabinetPanel panel = this->panel({{"steer", "pad:leftx, joy:axis0, mouse:x"}, {"steer_right", "key:R"}});
    // The axis has a place but no value yet, so the joystick can appear later in the test.
    stick_.axes.resize(1);
    pad_.axes[0] = 900;
    EXPECT_EQ(frame(panel).analog[0], 0x8000) << "the stick trembles";
    pad_.axes[0] = 8000;
    EXPECT_EQ(frame(panel).analog[0], 0x8000 + 8000);

    stick_.axes[0] = {20000, 0};
    EXPECT_EQ(frame(panel).analog[0], 0x8000 + 8000) << "to appear is no movement";
    stick_.axes[0]->value = 22000;
    EXPECT_EQ(frame(panel).analog[0], 0x8000 + 22000);
    // The pad is still at 8000, but the wheel goes to the centre instead of back to the pad.
    stick_.axes.clear();
    EXPECT_EQ(frame(panel).analog[0], 0x8000) << "it was unplugged";

    aim_ = Aim{.x = 0.25};
    pad_.axes[0] = -32768;
    // A quarter of the picture's width gives a quarter of the range, 0x4000.
    EXPECT_EQ(frame(panel).analog[0], 0x4000) << "a pointer that moves is meant, whatever else moves";
}

TEST_F(PanelTest, AimOutsideThePictureCountsWhileTheGunAims) {
    game_.controls = {game_analog("x", ControlRole::GunX, 0, ControlLow::Left),
                      game_analog("y", ControlRole::GunY, 1, ControlLow::Up),
                      game_switch("reload", ControlRole::GunOffscreen, fire_switch)};
    CabinetPanel panel = this->panel({});
    aim_ = Aim{.x = 1.5, .y = -0.5, .off_screen = true};
    // The second frame, in which the aim has not moved, must still count.
    frame(panel);
    CabinetInputs inputs = frame(panel);
    EXPECT_EQ(inputs.switches[0], fire_switch);
    // Aim beyond the edges is held at the ends of the range: 1.5 becomes 0xffff and -0.5 becomes
    // 0.
    EXPECT_THAT(std::vector(inputs.analog.begin(), inputs.analog.begin() + 2), ElementsAre(0xffff, 0));

    pad_.axes[0] = 20000;  // the player now aims with the pad instead of the gun
    frame(panel);
    EXPECT_EQ(frame(panel).switches[0], 0);
}

TEST_F(PanelTest, LeverIsShiftedOrStandsWhereThePlayersOwnDoes) {
    CabinetPanel panel = this->panel(
        {{"gear_up", "key:U"}, {"gear_down", "key:D"}, {"gear_1", "joy:button1"}, {"gear_2", "key:2"}});
    const auto press = [&](uint32_t key) {
        keyboard_.button_event(key, true);
        keyboard_.button_event(key, false);
        const CabinetInputs inputs = frame(panel);
        // A frame without the key separates two presses. Otherwise the key would seem to be held
        // down from one press to the next.
        frame(panel);
        return inputs.switches[0];
    };
    EXPECT_EQ(press(SDLK_U), low_gear);
    EXPECT_EQ(press(SDLK_U), high_gear);
    EXPECT_EQ(press(SDLK_U), high_gear) << "there is no third";
    EXPECT_EQ(press(SDLK_D), low_gear);
    EXPECT_EQ(press(SDLK_2), high_gear);

    stick_.buttons.button_event(1, true);
    // A gear with its own joystick button lasts only as long as the button is down, whereas
    // gear_up and gear_down move from the gear before.
    EXPECT_EQ(frame(panel).switches[0], low_gear);
    stick_.buttons.button_event(1, false);
    EXPECT_EQ(frame(panel).switches[0], 0) << "its own lever stands in neutral";
}

TEST_F(PanelTest, ACoinCountsOnceAndTheCabinetsOwnButtonsAreTheirOwn) {
    CabinetPanel panel = this->panel({{"coin1", "key:K"},
                                      {"coin2", "key:V"},
                                      {"test", "key:T"},
                                      {"board_test", "key:B"},
                                      {"board_service", "key:S"}});
    for (const uint32_t key : {SDLK_K, SDLK_T, SDLK_B, SDLK_S}) keyboard_.button_event(key, true);
    CabinetInputs inputs = frame(panel);
    EXPECT_THAT(inputs.coins, ElementsAre(true, false));
    EXPECT_EQ(inputs.system, CabinetInputs::system_test);
    EXPECT_TRUE(inputs.board_test && inputs.board_service);
    EXPECT_EQ(inputs.switches[0], 0);
    keyboard_.button_event(SDLK_V, true);
    // The first coin's key is still down, but it counts no second coin.
    EXPECT_THAT(frame(panel).coins, ElementsAre(false, true));
}

TEST_F(PanelTest, PedalsThatShareAnAxisHaveAHalfEach) {
    CabinetPanel panel = this->panel({{"gas", "joy:axis1:invert"}, {"brake", "joy:axis1"}});
    stick_.axes.resize(2);
    const struct {
        int16_t value;
        // Gas uses the negative half of the axis and brake the positive half, each stretched to
        // the full range. At 16384, the brake falls by 32768 from 0xffff, to about 0x8000.
        // Rounding may differ by 1.
        int gas, brake;
    } cases[] = {{0, 0, 0xffff}, {-32768, 0xffff, 0xffff}, {16384, 0, 0x8000}, {32767, 0, 1}};
    for (const auto& [value, gas, brake] : cases) {
        stick_.axes[1] = {value, 0};
        const CabinetInputs inputs = frame(panel);
        EXPECT_NEAR(inputs.analog[1], gas, 1) << value;
        EXPECT_NEAR(inputs.analog[2], brake, 1) << value;
    }
}

}  // namespace
}  // namespace ivra
