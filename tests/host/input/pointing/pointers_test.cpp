/*
 * Plays Pointers with simulated guns and mice, and checks where each player aims, what is pressed
 * and who moves the system's pointer. play() builds a Pointers for the names that the two players
 * chose, guns_ writes raw events into pipes, and frame() collects the aims that follow from them.
 * A gun's pipe exists only after Pointers has opened the gun, so the tests run a frame between
 * plugging a gun in and sending its events. The last test needs no devices and checks the
 * conversion from window to picture alone.
 */
#include "host/input/pointing/pointers.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "host/input/driving_game.h"
#include "host/input/virtual_guns.h"

namespace ivra {
namespace {

using testing::ElementsAre;

class PointersTest : public testing::Test {
protected:
    // Replaces any earlier Pointers, so positions and held buttons start afresh, while the plugged
    // guns stay in guns_.
    Pointers& play(const GunNames& names) {
        return pointers_.emplace(driving_game(), names, OutputRoutes(), guns_.finder());
    }
    // Asks for the aims before it ends the frame. Events sent between two calls show up in the
    // later one.
    Aims frame(bool mouse_plays = false) {
        const Aims aims = pointers_->aims(shown_, mouse_plays);
        pointers_->end_frame();
        return aims;
    }
    // How far to the right each player aims, as a percentage of the picture's width. -1 if the player aims
    // nowhere.
    std::array<int, 2> aimed() {
        // This runs a whole frame, so it also uses up the events and clicks that were waiting.
        std::array<int, 2> places{};
        const Aims aims = frame();
        for (size_t player = 0; player < 2; ++player)
            places[player] = aims[player] ? static_cast<int>(std::lround(aims[player]->x * 100)) : -1;
        return places;
    }

    // A window of 800 by 600 pixels, at (100, 50) on a display of 1000 by 1000.
    PictureGeometry shown_{.window_width = 800,
                           .window_height = 600,
                           .picture = {0, 0, 800, 600},
                           .display = {-100, -50, 1000, 1000}};
    // Declared before pointers_ and so destroyed after it, because the finder that Pointers gets
    // refers to this object.
    VirtualGuns guns_;
    std::optional<Pointers> pointers_;
};

TEST_F(PointersTest, GunsAimAtTheDisplayAndShootForTheirPlayers) {
    guns_.plug("event1", "usb-1", 1);
    guns_.plug("event2", "usb-2", 2);
    // The names are in the opposite order to the plugs: player 1 has product 2, which is event2,
    // and player 2 has event1.
    play({"vidpid:0b9a:0002", "vidpid:0b9a:0001"});
    EXPECT_THAT(aimed(), ElementsAre(-1, -1));  // nobody has touched the guns
    guns_.point("event1", 300, 350);
    guns_.point("event2", 500, 200);
    guns_.send("event2", EV_KEY, BTN_LEFT, 1);  // a click shorter than a frame
    guns_.send("event2", EV_KEY, BTN_LEFT, 0);
    const Aims aims = frame();
    ASSERT_TRUE(aims[0] && aims[1]);
    // The gun's 500 of 1000 is display pixel 500, and the window starts 100 pixels in, which gives
    // 400. The added half is the middle of that pixel. In height, 200 - 50 gives 150. The click
    // counts although the button was already up again when the frame began.
    EXPECT_EQ(*aims[0], (Aim{.x = 400.5 / 800, .y = 150.5 / 600, .buttons = {true}}));
    EXPECT_EQ(*aims[1], (Aim{.x = 200.5 / 800, .y = 300.5 / 600}));
    guns_.point("event2", 950, 200);  // outside the window
    // 950 - 100 gives 850, beyond the window's 800 pixels. The place is still reported, but as off
    // the screen, and the short click is gone after its one frame.
    EXPECT_EQ(*frame()[0], (Aim{.x = 850.5 / 800, .y = 150.5 / 600, .off_screen = true}));
}

TEST_F(PointersTest, GunsReloadPastEachEdgeOfTheDisplay) {
    // The window now fills the display, so a gun cannot point beside it. The ends of the gun's
    // range, 0 and 1000, have to count as off the screen instead.
    shown_.display = {0, 0, 800, 600};
    guns_.plug("event1", "A");
    play({"path:A", ""});
    frame();
    guns_.send("event1", EV_KEY, BTN_LEFT, 1);
    EXPECT_FALSE(frame()[0]->off_screen) << "0 is also where the system has a gun that has not moved";
    const struct {
        int x, y;
        bool is_past;
    } places[] = {{0, 500, true},  {1000, 500, true}, {500, 0, true},  {500, 1000, true},
                  {1, 500, false}, {999, 500, false}, {500, 1, false}, {500, 999, false}};
    for (const auto& [x, y, is_past] : places) {
        guns_.point("event1", x, y);
        EXPECT_EQ(frame()[0]->off_screen, is_past) << x << ", " << y;
    }
}

TEST_F(PointersTest, EqualGunsAreToldApartByTheirPorts) {
    struct Case {
        GunNames names;
        std::array<int, 2> aimed;  // the gun at port A aims at 20, and the gun at port B aims at 60
    };
    // Both guns have this model name, so only the port tells them apart. A port is matched before
    // a model: with {model, "path:A"}, player 2 gets A and player 1 is left with B, which gives
    // {60, 20}. No gun is at port C, so that player aims nowhere.
    const std::string model = "vidpid:0b9a:016a";
    const Case cases[] = {{{"path:A", "path:B"}, {20, 60}}, {{"path:B", "path:A"}, {60, 20}},
                          {{model, "path:A"}, {60, 20}},    {{"path:B", model}, {60, 20}},
                          {{model, "path:C"}, {20, -1}},    {{"", "path:B"}, {-1, 60}}};
    // Only the order of plugging in changes. event1 stays at port A and event2 at port B.
    for (const bool is_turned : {false, true}) {
        guns_ = {};
        guns_.plug(is_turned ? "event2" : "event1", is_turned ? "B" : "A");
        guns_.plug(is_turned ? "event1" : "event2", is_turned ? "A" : "B");
        for (const Case& choice : cases) {
            play(choice.names);
            frame();
            // A gun that was not opened has no pipe, and send() would fail the test. The place 260
            // is window pixel 160, or 20 percent of 800, and 580 is pixel 480, or 60 percent.
            if (guns_.sending.contains("event1")) guns_.point("event1", 260, 300);
            if (guns_.sending.contains("event2")) guns_.point("event2", 580, 300);
            if (is_turned && choice.names[1] == "path:C") continue;  // player 1 may get either gun
            EXPECT_EQ(aimed(), choice.aimed) << choice.names[0] << ", " << choice.names[1];
            guns_.sending.clear();
        }
    }
}

TEST_F(PointersTest, GunsComeAndGo) {
    play({"vidpid:0b9a:016a", ""});
    EXPECT_THAT(aimed(), ElementsAre(-1, -1));
    // The gun comes back at another node and then at the same one. No frame runs between the
    // second unplugging and the third plugging, so Pointers sees event4 replaced without having
    // seen it gone.
    for (const std::string node : {"event3", "event4", "event4"}) {
        guns_.plug(node, "usb-1");
        frame();
        guns_.point(node, 500, 500);
        EXPECT_THAT(aimed(), ElementsAre(50, -1));
        guns_.unplug(node);
        if (node == "event3") {
            EXPECT_THAT(aimed(), ElementsAre(-1, -1));
        }
    }
    // The list shows each gun once, including the unplugged one.
    guns_.unplug("event4");
    // The products 100 to 119 make 20 new models. With the first gun, which was plugged in three
    // times but is listed once, that makes 21.
    for (int i = 0; i < 20; ++i)
        guns_.plug("event" + std::to_string(10 + i), "usb-" + std::to_string(i), 100 + i);
    frame();
    EXPECT_EQ(pointers_->devices().list().size(), 21u);
    EXPECT_EQ(pointers_->devices().list()[0].present, false);
    EXPECT_EQ(pointers_->devices().list()[0].display_name, "Gun [0B9A:016A]");
}

TEST_F(PointersTest, WhatWasHeldOrLostDoesNotShoot) {
    guns_.plug("event1", "");
    guns_.status["event1"].buttons[0] = true;  // pressed before the game started
    play({"vidpid:0b9a:016a", ""});
    frame();
    guns_.point("event1", 500, 500);
    // A button that was down before the game started does not count until it has been released and
    // pressed again.
    EXPECT_FALSE(frame()[0]->buttons[0]);
    guns_.send("event1", EV_KEY, BTN_LEFT, 0);
    frame();

    // The system lost events. Ivra ignores all events up to the next SYN_REPORT, and then reads the gun's
    // position and buttons from its status.
    guns_.status["event1"] = {.axes = {{{700, 0, 1000}, {500, 0, 1000}}}, .buttons = {false, false, true}};
    // The press of the left button lies between SYN_DROPPED and SYN_REPORT, so it is dropped. The
    // status has the third button down instead, and its 700 is window pixel 600, which is about
    // 0.75 of the width.
    guns_.send("event1", EV_SYN, SYN_DROPPED, 0);
    guns_.send("event1", EV_KEY, BTN_LEFT, 1);
    guns_.send("event1", EV_SYN, SYN_REPORT, 0);
    const Aims aims = frame();
    EXPECT_EQ(aims[0]->buttons, (std::array<bool, 5>{false, false, true}));
    EXPECT_NEAR(aims[0]->x, 0.75, 0.001);

    // Another window has the focus.
    shown_.is_active = false;
    guns_.send("event1", EV_KEY, BTN_LEFT, 1);
    EXPECT_FALSE(frame()[0]);
    shown_.is_active = true;
    // Neither the press made while the window was inactive nor the third button held from before
    // may shoot when the focus returns.
    EXPECT_EQ(frame()[0]->buttons, (std::array<bool, 5>{}));
}

TEST_F(PointersTest, AGunThatPlaysLeavesTheSystemsPointerAlone) {
    guns_.plug("event1", "A");
    guns_.status["event1"].buttons[0] = true;
    play({"path:A", ""});
    frame();
    frame();
    EXPECT_TRUE(guns_.moves_pointer);  // until its button is released, the gun keeps moving the pointer
    guns_.send("event1", EV_KEY, BTN_LEFT, 0);
    frame();
    EXPECT_FALSE(guns_.moves_pointer);
    // The pointer is given back at once, without waiting for a frame. The next frame takes it
    // again.
    pointers_->rest();  // as if a menu had opened
    EXPECT_TRUE(guns_.moves_pointer);
    frame();
    EXPECT_FALSE(guns_.moves_pointer);
    shown_.is_active = false;
    frame();
    EXPECT_TRUE(guns_.moves_pointer);
}

TEST_F(PointersTest, WhoMayNotReadTheirGunHearsWhatToDo) {
    // Runs one frame, checks that player 1 has no aim, and returns what was logged meanwhile.
    const auto heard = [&] {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(frame()[0]);
        return testing::internal::GetCapturedStderr();
    };
    log_once_reset(false);
    guns_.plug("event1", "A");
    guns_.mice[0].is_readable = false;
    play({"", ""});
    // A gun that nobody chose is not worth a message.
    EXPECT_EQ(heard(), "");
    play({"path:A", ""});
    EXPECT_EQ(heard(),
              "ERROR: gun: Gun [0B9A:016A] may not be read: copy tools/70-ivra-guns.rules to "
              "/etc/udev/rules.d and plug the gun in again\n");
    // Makes Pointers look at the devices again. The error must not be repeated for the same gun.
    guns_.changed = true;
    EXPECT_EQ(heard(), "");
}

TEST_F(PointersTest, MiceMoveFromTheMiddleToJustBesideTheWindow) {
    const struct {
        uint16_t axis;
        int steps;
        double x, y;  // in pixels
    } edges[] = {
        {REL_X, 5000, 800, 300}, {REL_X, -5000, -1, 300}, {REL_Y, 5000, 400, 600}, {REL_Y, -5000, 400, -1}};
    guns_.plug("event1", "A");
    // Without ranges for its axes, the device plays as a mouse: it starts in the middle of the
    // window and moves by EV_REL steps.
    guns_.status["event1"].axes = {};
    for (const auto& [axis, steps, x, y] : edges) {
        // A new Pointers puts the mouse back in the middle for each edge.
        play({"path:A", ""});
        frame();
        guns_.send("event1", EV_KEY, BTN_RIGHT, 1);
        // The right button is the third in `buttons`. The middle one is the second.
        EXPECT_EQ(*frame()[0], (Aim{.x = 400.5 / 800, .y = 300.5 / 600, .buttons = {false, false, true}}));
        guns_.send("event1", EV_KEY, BTN_RIGHT, 0);
        guns_.send("event1", EV_REL, axis, steps);
        // The window's pixels are 0 to 799, so 5000 steps to the right stop at 800 and 5000 to the
        // left stop at -1.
        EXPECT_EQ(*frame()[0], (Aim{.x = (x + 0.5) / 800, .y = (y + 0.5) / 600, .off_screen = true}));
        // The mouse has stopped just beyond the edge, so one step brings it back.
        guns_.send("event1", EV_REL, axis, steps > 0 ? -1 : 1);
        EXPECT_FALSE(frame()[0]->off_screen);
    }
    // The mouse was last at x = 400, which is outside a window of 200 pixels unless it is moved
    // in.
    shown_.window_width = shown_.picture.width = 200;  // shrinking the window keeps the mouse inside
    EXPECT_FALSE(frame()[0]->off_screen);
}

TEST_F(PointersTest, InAMenuTheyAimAndMoveTheSystemsPointer) {
    guns_.plug("event1", "A");
    guns_.status["event1"].axes = {};
    play({"path:A", ""});
    frame();
    guns_.send("event1", EV_REL, REL_X, 100);
    pointers_->rest();
    EXPECT_TRUE(guns_.moves_pointer);
    // The 100 steps were still unread when rest() was called, and they count here: 400 + 100 gives
    // pixel 500.
    EXPECT_EQ(pointers_->aims_at_rest(shown_)[0]->x, 500.5 / 800);
}

TEST_F(PointersTest, TheSystemsPointerAimsForPlayer1) {
    const auto mouse = [&](uint32_t type, float x = 0, float y = 0) {
        SDL_Event event{};
        event.type = type;
        event.motion.x = x;
        event.motion.y = y;
        pointers_->handle_event(event);
    };
    guns_.plug("event1", "A");
    play({"path:A", ""});
    mouse(SDL_EVENT_MOUSE_MOTION, 200, 300);
    mouse(SDL_EVENT_MOUSE_MOTION, 202, 300);
    EXPECT_FALSE(frame(true)[0]);  // a move of 2 pixels may be an accident
    mouse(SDL_EVENT_MOUSE_MOTION, 203.9F, 300);
    // The last move was 1.9 pixels, but the pointer is now 3.9 from where it began, so small moves
    // add up. The fraction is cut off before the half is added, which gives 203.5.
    EXPECT_EQ(*frame(true)[0], (Aim{.x = 203.5 / 800, .y = 300.5 / 600}));
    EXPECT_FALSE(frame(false)[0]);
    mouse(SDL_EVENT_WINDOW_MOUSE_LEAVE);
    EXPECT_TRUE(frame(true)[0]->off_screen);
    for (const bool is_full_screen : {false, true}) {  // in full screen, the edges count as off the screen
        if (is_full_screen) shown_.display = {0, 0, 800, 600};
        for (const auto& [x, y] : {std::pair(0, 300), {799, 300}, {400, 0}, {400, 599}}) {
            mouse(SDL_EVENT_MOUSE_MOTION, static_cast<float>(x), static_cast<float>(y));
            EXPECT_EQ(frame(true)[0]->off_screen, is_full_screen) << x << ", " << y;
        }
    }

    SDL_Event click{};
    click.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
    click.button.button = SDL_BUTTON_MIDDLE;
    click.button.down = true;
    pointers_->handle_event(click);
    EXPECT_EQ(frame(true)[0]->buttons, (std::array<bool, 5>{false, true}));
    guns_.point("event1", 500, 500);  // now the player aims with the gun instead
    // The middle button of the system's mouse was not released, but it no longer counts once the
    // gun aims.
    EXPECT_EQ(frame(true)[0]->buttons, (std::array<bool, 5>{}));
}

TEST(PictureGeometryTest, PlacesInTheWindowAreOnesInTheGamesPicture) {
    struct Case {
        PictureGeometry shown;
        double x, y;
        Aim aim;
    };
    // `widen` is the extra width on each side of the game's own picture: 800 - 2 * 80 leaves 640.
    // Window x = 80 is therefore the game's first pixel, and x = 0 lies 80 / 640 = 0.125 to the
    // left of it. The strips at the sides count as off the screen.
    const PictureGeometry widened{.picture = {0, 60, 800, 480}, .widen = 80};
    const PictureGeometry bars{.picture = {100, 0, 800, 600}};
    // Places are rounded down, also below zero: 99.9 becomes 99 and lands at -0.5 from the bar's
    // edge, and -0.1 becomes -1. An empty picture gives (-1, -1) instead of a division by zero.
    const Case cases[] = {{widened, 0, 60, {0.5 / 640 - 0.125, 0.5 / 480, true}},
                          {widened, 80, 60, {0.5 / 640, 0.5 / 480}},
                          {widened, 719, 539, {639.5 / 640, 479.5 / 480}},
                          {widened, 720, 539, {640.5 / 640, 479.5 / 480, true}},
                          {bars, 99.9, 0, {-0.5 / 800, 0.5 / 600, true}},
                          {bars, 100, -0.1, {0.5 / 800, -0.5 / 600, true}},
                          {bars, 100, 0, {0.5 / 800, 0.5 / 600}},
                          {{}, 5, 5, {-1, -1, true}}};
    for (const auto& [shown, x, y, aim] : cases) {
        const Aim found = aim_at(shown, x, y, {});
        EXPECT_NEAR(found.x, aim.x, 1e-9) << x;
        EXPECT_NEAR(found.y, aim.y, 1e-9) << y;
        EXPECT_EQ(found.off_screen, aim.off_screen) << x << ", " << y;
    }
}

}  // namespace
}  // namespace ivra
