/*
 * Draws small scenes on each graphics card under test, and compares the finished pictures with
 * fixed colours, with a second Picture or with the plain renderer. A CommandList goes through the
 * GpuMachine and becomes a Scene, take() hands the scene to the Picture, and draw() returns the
 * finished texture. The picture keeps state between frames: a list appears two lists later and may
 * be mixed with kept pictures. The number and order of the show() calls are therefore part of each
 * test.
 */
#include "host/render/hikaru/picture.h"

#include <random>

#include "host/gl/window_fixture.h"
#include "host/render/hikaru/plain/picture.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

// A wall of one colour. If `side` is 3, the wall fills a picture of 640 by 480 pixels.
CommandList wall(uint8_t red, uint8_t green, uint8_t blue, float side = 3) {
    CommandList list = plain_scene();
    list.polygons(PolygonType::Opaque).diffuse(red, green, blue);
    // The third and fourth corners each form a triangle with the two corners before them. In that
    // order the second triangle runs the other way round, so it has to be marked as flipped to
    // face the viewer like the first.
    list.vertex({-side, -side, -5}).vertex({side, -side, -5}).vertex({-side, side, -5}, Triangle::Strip);
    return list.vertex({side, side, -5}, Triangle::Flipped);
}

class PictureTest : public GraphicsCardTest {
protected:
    void SetUp() override {
        GraphicsCardTest::SetUp();
        if (IsSkipped() || HasFatalFailure()) return;
        picture.prepare(drawing(), [](uint32_t, uint32_t) { return true; });
    }
    void TearDown() override {
        if (!IsSkipped()) picture.release(drawing());
        GraphicsCardTest::TearDown();
    }

    // Draws a scene, and returns the colour in the middle of the finished picture without its alpha.
    uint32_t show(std::shared_ptr<const Scene> scene) {
        picture.take(std::move(scene));
        const PictureInfo finished = picture.draw(drawing(), settings);
        return pixel(finished.texture, finished.width, finished.width / 2, finished.height / 2) & 0xFFFFFF;
    }
    uint32_t show(const CommandList& list) { return show(machine.show(list)); }

    GpuMachine machine;
    Picture picture;
    PictureSettings settings;
};
INSTANTIATE_TEST_SUITE_P(Cards, PictureTest, each_card, tested_card_name);

TEST_P(PictureTest, ShowsEachListTwoListsLater) {
    EXPECT_EQ(show(wall(1, 0, 0)), 0U);
    EXPECT_EQ(show(wall(2, 0, 0)), 0U);
    EXPECT_EQ(show(wall(3, 0, 0)), 1U);
    EXPECT_EQ(show(wall(4, 0, 0)), 2U);
    EXPECT_EQ(show(machine.end_frame()), 3U) << "a frame without a list shows what was due";
    EXPECT_EQ(show(machine.end_frame()), 3U);
    EXPECT_EQ(show(wall(5, 0, 0)), 3U);
    EXPECT_EQ(show(wall(6, 0, 0)), 4U);
}

TEST_P(PictureTest, MixesListsWithKeptOnesInWholeNumbers) {
    show(wall(200, 200, 200));
    // A rate of 128 gives the kept picture 129 parts of 256: 200 * 129 / 256 is 100 and 100 * 127
    // / 256 is 49, each rounded down on its own. A rate of 255 leaves only the kept picture, and a
    // rate of 1 gives 0 + 99.
    const struct { uint32_t rate, mixed; } cases[] = {{255, 200}, {128, 100 + 49}, {1, 99}};
    for (const auto& c : cases) {
        // The wall of 200 is kept as picture 0, and the wall of 100 is mixed with it. Two more
        // lists must follow before that mixture is on show, which is why the fourth show() is the
        // one that is checked.
        show(wall(200, 200, 200).blend_pictures(0).combine_pictures(0, 0));
        show(wall(100, 100, 100).blend_pictures(c.rate).combine_pictures(1, 0));
        show(wall(0, 0, 0).blend_pictures(0).combine_pictures(1, 0));
        EXPECT_EQ(show(wall(0, 0, 0)), c.mixed * 0x010101) << c.rate;
    }
}

// Here, each display list's picture is mixed with an older picture A. The result B usually replaces A. If the
// list is drawn again, its picture must be mixed with A, not with B.
TEST_P(PictureTest, ListsThatLackFragmentsAreDrawnAgain) {
    Picture cramped({.small_fragment_lists = true});
    cramped.prepare(drawing(), [](uint32_t, uint32_t) { return true; });
    std::mt19937 random(3);
    for (int frame = 0; frame < 16; ++frame) {
        // C++ does not fix the order in which function arguments are evaluated, so the scenes may
        // differ between compilers. That does no harm, because both pictures take the same scene
        // object.
        const auto part = [&] { return static_cast<uint8_t>(random()); };
        CommandList list = wall(part(), part(), part(), 1);
        list.polygons(PolygonType::Translucent, 0x80).diffuse(part(), part(), part());
        list.vertex({-2, -2, -4}).vertex({2, -2, -4}).vertex({0, 2, -4}, Triangle::Strip);
        // In about three of four lists, picture 0 is both mixed in and replaced afterwards. This
        // is the case in which drawing again could pick up the wrong picture.
        list.blend_pictures(part()).combine_pictures(random() % 4 == 0, 0);
        const std::shared_ptr<const Scene> scene = machine.show(list);
        cramped.take(scene);
        const PictureInfo again = cramped.draw(drawing(), settings);
        picture.take(scene);
        const PictureInfo once = picture.draw(drawing(), settings);
        // The whole pictures must be equal byte for byte, and differences would carry over into
        // later frames through the kept pictures.
        EXPECT_EQ(drawing().read_picture(again.texture), drawing().read_picture(once.texture)) << frame;
    }
    cramped.release(drawing());
}

TEST_P(PictureTest, GoesOnFromAState) {
    const auto next = [](int frame) {
        // Red grows by 9 with each frame, so a picture that is one frame early or late gives
        // another result. The two kept pictures swap roles from frame to frame, so both of them
        // must survive in the state.
        const auto colour = static_cast<uint8_t>(frame * 9);
        return wall(colour, 255, 0).blend_pictures(100).combine_pictures(frame % 2, (frame + 1) % 2);
    };
    for (int frame = 0; frame < 5; ++frame) show(next(frame));
    const auto saved = picture.pictures(drawing());
    std::vector<uint32_t> expected, shown;
    for (int frame = 5; frame < 10; ++frame) expected.push_back(show(next(frame)));
    // Two frames in another size replace some of the pictures before the state is restored. The
    // middle pixel does not depend on the size, so the old results still apply.
    settings = {.scale = 3, .widen = 10};
    for (int frame = 0; frame < 2; ++frame) show(next(frame));
    picture.restore(drawing(), settings, saved.get());
    // Frames 5 and 6 show lists 3 and 4, which were drawn before the state was saved. Their
    // pictures can only come from the state.
    for (int frame = 5; frame < 10; ++frame) shown.push_back(show(next(frame)));
    EXPECT_EQ(shown, expected);
}

// The player pauses the game, changes the picture's size and loads a state. No frame has been drawn in the
// new size yet. The loaded picture must still have black sides.
TEST_P(PictureTest, StateStandsBetweenBlackSidesWhateverWasShownBefore) {
    constexpr PictureSettings plain = {}, wide = {.widen = 107}, finer = {.scale = 2, .widen = 20};
    // `saved` applies while the state is made, `before` to the frames drawn after that, and
    // `loaded` when the state is restored.
    const struct {
        const char* what;
        PictureSettings saved, before, loaded;
    } cases[] = {{"still wide", wide, wide, wide},
                 {"now wide", plain, plain, wide},
                 {"no longer wide", wide, wide, plain},
                 {"now finer, too", plain, wide, finer},
                 {"finer as before", finer, finer, finer}};
    for (const auto& c : cases) {
        settings = c.saved;
        // The first of these walls comes into view in the third frame, so fewer frames would leave
        // an older picture on show.
        for (int frame = 0; frame < 3; ++frame) show(wall(0, 0, 200));
        const auto saved = picture.pictures(drawing());
        settings = c.before;
        for (int frame = 0; frame < 3; ++frame) show(wall(200, 0, 0));

        settings = c.loaded;
        picture.restore(drawing(), settings, saved.get());
        // The machine's scene is const, so a copy is marked as loaded. The frame has no new list,
        // so what appears must come from the restored pictures.
        auto loaded = std::make_shared<Scene>(*machine.end_frame());
        loaded->is_loaded = true;
        picture.take(loaded);
        const PictureInfo shown = picture.draw(drawing(), settings);
        ASSERT_EQ(shown.width, settings.width()) << c.what;
        const std::vector<uint8_t> pixels = drawing().read_picture(shown.texture);
        const uint32_t side = settings.scale * settings.widen;
        size_t wrong = 0;
        for (size_t i = 0; i < pixels.size() / 4; ++i) {
            const size_t x = i % shown.width;
            const bool is_side = x < side || x >= shown.width - side;
            // Red must be 0 everywhere, because red could only be left over from the walls drawn
            // after saving. Blue must be 200 in the middle and 0 at the sides.
            wrong += pixels[4 * i] != 0 || pixels[4 * i + 2] != (is_side ? 0 : 200);
        }
        EXPECT_EQ(wrong, 0U) << c.what;
    }
}

// A layer of random pixels, some of which are transparent.
std::shared_ptr<const LayerWords> random_layer(uint32_t seed) {
    std::mt19937 random(seed);
    const auto words = std::make_shared<LayerWords>();
    for (uint32_t& word : *words) word = static_cast<uint32_t>(random());
    return words;
}

// Draws random scenes, and compares each finished picture with a picture by the plain renderer. The layers,
// the clear colour and the two words that say how pictures are mixed are random, too.
TEST_P(PictureTest, ComposesAsThePlainRendererDoes) {
    std::mt19937 random(9);
    const std::array layers = {random_layer(1), random_layer(2), random_layer(3)};
    for (const SceneSize& size : {SceneSize{}, SceneSize{.scale = 2, .widen = 20}}) {
        settings.scale = size.scale;
        settings.widen = size.widen;
        // Both renderers start afresh for each size, because their kept pictures must have the
        // same history.
        Picture fresh;
        fresh.prepare(drawing(), [](uint32_t, uint32_t) { return true; });
        PlainHikaru plain(size);
        for (int frame = 0; frame < (size.scale == 1 ? 20 : 5); ++frame) {
            const auto part = [&] { return static_cast<uint8_t>(random()); };
            CommandList list = wall(part(), part(), part(), 1);
            list.polygons(PolygonType::Translucent, part());
            list.vertex({-2, -1, -4}).vertex({2, -1, -4}).vertex({0, 1, -4}, Triangle::Strip);
            Scene scene = *machine.show(list);
            // Frames 4, 9, 14 and 19 have no list, to check that the queue moves on in the same
            // way in both renderers.
            if (frame % 5 == 4) scene.list = nullptr;
            scene.fb_blending = static_cast<uint32_t>(random());
            // In odd frames one bit is left for each choice, so both are pictures of display lists
            // (0 or 1). In even frames two bits are left, and layers (2 or 3) may be chosen as
            // well.
            scene.fb_combiner = static_cast<uint32_t>(random()) & (frame % 2 ? 0x01010000 : 0x03030000);
            for (uint8_t& colour : scene.clear_colour) colour = part();
            // Layers behind the scene show only where nearly all of the background comes through.
            // Even a clear alpha of 1 leaves 1 - 1 / 255 = 0.996, below the plain renderer's limit
            // of 0.999, so random values would hardly ever test this.
            if (frame % 3 == 0) scene.clear_colour[3] = 0;
            scene.keyed_3d = random() % 2;
            for (uint32_t i = 0; i < 2; ++i) {
                scene.layers[i] = {.format = random() % 2 ? 8U : 0U,
                                   .enabled = 1,
                                   .keyed = random() % 4 != 0,
                                   .above = random() % 3 != 0};
                // A layer that is chosen for mixing needs its words. Other layers go without them
                // in about one case of eight, to test missing layers.
                const bool is_chosen =
                    bits(scene.fb_combiner, 16, 2) == i + 2 || bits(scene.fb_combiner, 24, 2) == i + 2;
                if (is_chosen || random() % 8 != 0) scene.layer_words[i] = layers[random() % layers.size()];
            }
            SCOPED_TRACE("frame " + std::to_string(frame) + ", scale " + std::to_string(size.scale));
            fresh.take(std::make_shared<Scene>(scene));
            const PictureInfo finished = fresh.draw(drawing(), settings);
            expect_same(drawing().read_picture(finished.texture), plain.show(scene), 1);
        }
        fresh.release(drawing());
    }
}

}  // namespace
}  // namespace ivra::hikaru
