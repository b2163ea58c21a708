/*
 * Checks how a light gun is recognized from its display name and model name, and which buttons it
 * then plays with. One table drives the single test: each row's names give a kind, that kind goes
 * on to light_gun_bindings(), and the first three bindings are joined into one text for
 * comparison. The number of an XGunner is checked on the way.
 */
#include "host/input/pointing/light_guns.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

TEST(LightGuns, TheirNamesTellWhatTheyAreAndWhatTheirButtonsPlay) {
    using Kind = LightGunKind;
    struct Case {
        const char* display_name;
        const char* model_name;
        Kind kind;
        const char* trigger_to_third;  // "-" stands for no binding
        int number = 0;                // an XGunner's number, or 0
    };
    // Some rows share a kind but not the bindings. A GunCon 3 known by its name alone has no third
    // binding, while the one with the id 0b9a:0800 has three mouse buttons. For "My gun
    // calibrated", the id alone decides.
    const Case cases[] = {
        {"USB Mouse [046D:C077]", "vidpid:046d:c077", Kind::Other, "mouse:left, mouse:right, mouse:middle"},
        {"Ultimarc ATRAK Device #1", "name:a", Kind::Aimtrak, "mouse:left, joy:button1, joy:button0"},
        {"Aimtrak ATRAK [D209:1601]", "name:a", Kind::Aimtrak, "mouse:left, mouse:right, mouse:middle"},
        {"Namco [0B9A:016A]", "vidpid:0b9a:016a", Kind::GunCon2, "mouse:left, -, key:1"},
        {"GunCon 3", "name:a", Kind::GunCon3, "mouse:left, mouse:middle, -"},
        {"GunCon3-Gun [0B9A:0800]", "vidpid:0b9a:0800", Kind::GunCon3,
         "mouse:left, mouse:right, mouse:middle"},
        {"SindenLightgun Mouse", "name:a", Kind::Sinden, "mouse:left, mouse:right, key:1"},
        {"My gun calibrated", "vidpid:0b9a:0800", Kind::GunCon3, "mouse:left, mouse:right, mouse:middle"},
        {"AE Lightgun", "name:a", Kind::AeLightgun, "mouse:left, mouse:right, mouse:middle"},
        {"XGunner HID [1209:0003]", "vidpid:1209:0003", Kind::XGunner, "mouse:left, mouse:right, key:3", 3},
        {"XGunner HID [1209:0007]", "vidpid:1209:0007", Kind::XGunner, "mouse:left, mouse:right, key:1"},
        {"Old XGUNNER-P4", "name:a", Kind::XGunner, "mouse:left, mouse:right, key:4", 4},
        {"XGunner P2", "name:a", Kind::XGunner, "mouse:left, mouse:right, mouse:middle", 2},
        {"XGunner P5", "name:a", Kind::XGunner, "mouse:left, mouse:right, mouse:middle"},
    };
    for (const Case& gun : cases) {
        const Kind kind = light_gun_kind(gun.display_name, gun.model_name);
        EXPECT_EQ(kind, gun.kind) << gun.display_name;
        // xgunner_number() takes the model name first, unlike the two other functions. No number
        // becomes 0, as for "XGunner P5".
        EXPECT_EQ(xgunner_number(gun.model_name, gun.display_name).value_or(0), gun.number)
            << gun.display_name;
        const LightGunBindings bindings = light_gun_bindings(kind, gun.display_name, gun.model_name);
        std::string texts;
        for (size_t part = 0; part < 3; ++part)
            texts += (part ? ", " : "") + (bindings[part] ? binding_text(*bindings[part]) : "-");
        EXPECT_EQ(texts, gun.trigger_to_third) << gun.display_name;
    }
}

}  // namespace
}  // namespace ivra
