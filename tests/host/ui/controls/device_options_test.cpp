/*
 * Steers the input menu by key taps alone and checks the outcome in the stored settings. open()
 * starts a game and walks to the options, then the test moves between two rows and compares
 * lines() after the changes. The same taps run for a pad and for a wheel.
 */
#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

class DeviceOptionsTest : public MenusTest {
protected:
    void open() {
        start(R"({"name": "drive", "title": "Drive", "mach": "hikaru", "sections": [{}], "wheel_motor": true,
                  "controls": [{"name": "Steer", "id": "steer", "analog": 0, "low": "left", "role": "steer"}]})",
              "drive");
        menus_->open(MenuTab::Input);
        settle();
        tap(SDLK_DOWN);
        for (int i = 0; i < 4; ++i) tap(SDLK_UP);  // wraps to the last item, then up to "Options"
        tap(SDLK_RETURN);
    }
    SettingPairs lines() const { return settings_.section("players.drive"); }
};

// The row for a device's force is directly below the row for its vibration.
TEST_F(DeviceOptionsTest, ForcesCanBeSetOnlyWhileThereIsVibration) {
    const std::pair<VirtualDevice::Kind, const char*> devices[] = {
        {{.name = "Usual pad", .vendor = 0x045e, .product = 0x028e}, "vibration_force"},
        {{.name = "Wheel", .type = SDL_JOYSTICK_TYPE_WHEEL, .axes = 4}, "wheel_force"}};
    for (const auto& [kind, force] : devices) {
        SCOPED_TRACE(force);
        const VirtualDevice device(kind);
        open();
        tap(SDLK_LEFT);
        tap(SDLK_DOWN);
        tap(SDLK_LEFT);
        // The second left tap adds no line, because the force can't change while vibration is off.
        EXPECT_EQ(lines(), (SettingPairs{{"vibration", "off"}}));
        tap(SDLK_UP);
        tap(SDLK_RIGHT);
        // Vibration is on by default, and going back to the default removes its line.
        EXPECT_EQ(lines(), SettingPairs());
        tap(SDLK_DOWN);
        tap(SDLK_LEFT);
        ASSERT_EQ(lines().size(), 1u);
        EXPECT_EQ(lines()[0].first, force);

        // Both devices share one fixture, so the stored force must go before open() runs again.
        menus_.reset();
        controls_.reset();
        settings_.sections.clear();
    }
}

}  // namespace
}  // namespace ivra
