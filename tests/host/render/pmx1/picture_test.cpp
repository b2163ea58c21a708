// Tests what plain_comparison_test.cpp leaves out: several scenes in a row, the lists of shader programs, and
// scenes with more fragments than there is room for.
#include "host/render/pmx1/picture.h"

#include <gmock/gmock.h>

#include "base/temporary_folder.h"
#include "host/gl/window_fixture.h"
#include "host/render/counting_drawing.h"

namespace ivra::pmx1 {
namespace {

// Adds a triangle that covers the whole screen.
void add_whole_screen(PmxScene& scene, Batch batch, const Colour& colour = {}) {
    // Must be read before the vertices are appended, so that it points at the first new one.
    batch.first_vertex = static_cast<uint32_t>(scene.vertices.size());
    batch.vertex_count = 3;
    scene.batches.push_back(batch);
    // The long side runs from (0, 960) to (1280, 0) and passes exactly through (640, 480), the
    // screen's far corner.
    for (const auto& [x, y] : {std::pair{0, 0}, std::pair{0, 960}, std::pair{1280, 0}})
        scene.vertices.push_back({.x = static_cast<float>(x), .y = static_cast<float>(y), .colour = colour});
}

std::shared_ptr<const PmxImage> image(uint32_t key, uint8_t red) {
    return std::make_shared<PmxImage>(
        PmxImage{.key = key, .width = 1, .height = 1, .levels = {{red, 0, 0, 255}}});
}

class PmxPicture : public GraphicsCardTest {
protected:
    void SetUp() override {
        GraphicsCardTest::SetUp();
        // A failed ASSERT in the base class only leaves that function, so this one must check for
        // itself. TearDown() uses the same condition, so that release() is called only after
        // prepare().
        if (!IsSkipped() && !HasFatalFailure()) picture.prepare(drawing(), {});
    }
    void TearDown() override {
        if (!IsSkipped() && !HasFatalFailure()) picture.release(drawing());
        GraphicsCardTest::TearDown();
    }
    uint32_t drawn(const PictureSettings& settings = {}) {
        return pixel(picture.draw(drawing(), settings).texture, settings.width(), 320, 240);
    }

    Picture picture;
};
INSTANTIATE_TEST_SUITE_P(Cards, PmxPicture, each_card, tested_card_name);

TEST_P(PmxPicture, ImagesStayUntilTheyAreDeletedOrReplaced) {
    constexpr uint32_t black = 0xFF000000;
    EXPECT_EQ(drawn(), black) << "before any scene";
    // The rows build on each other, so their order matters. Each scene draws image 7, and its red
    // value is the lowest byte expected: 30 is 0x1E. Row three deletes and brings the same key,
    // which works only if deletions are applied before new images.
    const struct {
        const char* what;
        std::vector<uint32_t> deleted;
        std::vector<std::shared_ptr<const PmxImage>> brought;
        bool is_shown;  // false if the next scene arrives before this scene is drawn
        uint32_t expected;
    } scenes[] = {
        {"brought", {}, {image(7, 10), image(8, 20)}, true, 0xFF00000A},
        {"kept", {}, {}, true, 0xFF00000A},
        {"deleted and brought anew", {7}, {image(7, 30)}, true, 0xFF00001E},
        {"replaced", {}, {image(7, 40)}, true, 0xFF000028},
        {"others deleted", {8, 9}, {}, true, 0xFF000028},
        {"deleted", {7}, {}, true, black},
        {"brought by a scene that is never seen", {}, {image(7, 50)}, false, 0},
        {"then used", {}, {}, true, 0xFF000032},
    };
    for (const auto& c : scenes) {
        const auto scene = std::make_shared<PmxScene>();
        scene->deleted_images = c.deleted;
        scene->new_images = c.brought;
        add_whole_screen(*scene, {.image = 7});
        picture.take(scene);
        // The next take() replaces this scene before it is drawn, but its image must still arrive:
        // the following row expects 50, or 0x32.
        if (!c.is_shown) continue;
        EXPECT_EQ(drawn(), c.expected) << c.what;
    }
    // No new scene was taken, so the last one and its image must outlive a draw and a change of
    // size.
    EXPECT_EQ(drawn({.scale = 2}), 0xFF000032) << "drawn again";
}

// At first, there is only room for four layers of fragments, so six layers need a larger buffer. 30 layers
// are more than Mesa's software renderers can hold, so the picture is drawn in bands.
TEST_P(PmxPicture, NoSortedFragmentIsLost) {
    for (const uint8_t layers : {6, 30}) {
        const auto scene = std::make_shared<PmxScene>();
        for (uint8_t i = 0; i < layers; ++i)
            add_whole_screen(*scene,
                             {.is_blended = true,
                              .source = BlendFactor::One,
                              .target = BlendFactor::One,
                              .is_sorted = true},
                             {.red = 8});
        picture.take(scene);
        const std::vector<uint8_t> pixels = drawing().read_picture(picture.draw(drawing(), {}).texture);
        size_t wrong = 0;
        // Each layer adds 8 to red. Thirty layers make 240, still below 255, so a lost fragment
        // can't be hidden by saturation.
        for (size_t i = 0; i < pixels.size(); i += 4) wrong += pixels[i] != 8 * layers;
        EXPECT_EQ(wrong, 0u) << "with " << int{layers} << " layers";
    }
}

// --- Programs

class PmxPrograms : public testing::Test {
protected:
    static constexpr const char* header = "ivra pmx programs 1\n";

    void draw(const Batch& batch) {
        const auto scene = std::make_shared<PmxScene>();
        add_whole_screen(*scene, batch);
        picture.take(scene);
        picture.draw(card, {});
    }

    // The order of these members matters: `user` is written into `folder`, and `picture` is
    // constructed with the path in `user`.
    TemporaryFolder folder;
    CountingDrawing card;
    const std::string user = folder.write("user", std::string(header) + "0000000000000053\n");
    Picture picture{{.shipped = "", .user = user}};
};

TEST(PmxProgramKeys, NameTheSameForEver) {
    // Keys are stored in files, so their meaning must not change. Bit 0 is blending, the source
    // factor starts at bit 1, the target factor at bit 4, then come native 2D (0x80) and sorted
    // (0x100). Source alpha (4) over one minus source alpha (5) gives 1 + 4 * 2 + 5 * 16 = 0x59. A
    // sorted batch leaves its blending out of the key.
    const struct {
        uint64_t key;
        Batch batch;
    } cases[] = {
        {0x000, {}},
        {0x059,
         {.is_blended = true,
          .source = BlendFactor::SourceAlpha,
          .target = BlendFactor::OneMinusSourceAlpha}},
        {0x083,
         {.is_blended = true, .source = BlendFactor::One, .target = BlendFactor::Zero, .is_native_2d = true}},
        {0x100,
         {.is_blended = true, .source = BlendFactor::One, .target = BlendFactor::One, .is_sorted = true}},
        {0x180, {.is_native_2d = true, .is_sorted = true}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(program_key(c.batch), c.key);
        EXPECT_EQ(program_key(batch_with_key(c.key)), c.key);
    }
    // In turn: a source factor without blending, sorted with blending, sorted with a target
    // factor, and a bit above the highest one in use.
    for (const uint64_t nobodys : {0x002, 0x101, 0x110, 0x200}) EXPECT_FALSE(is_program_key(nobodys));
}

TEST_F(PmxPrograms, WhatIsListedIsReadyBeforeTheGame) {
    std::vector<uint32_t> progress;
    // Progress is reported once before the first program and once after each, so five programs
    // make six calls.
    picture.prepare(card, [&](uint32_t done, uint32_t total) {
        EXPECT_EQ(total, 5u);
        progress.push_back(done);
        return true;
    });
    EXPECT_THAT(progress, testing::ElementsAre(0, 1, 2, 3, 4, 5));
    const size_t programs = card.programs.size();

    Batch batch = {.is_blended = true, .source = BlendFactor::One, .target = BlendFactor::SourceAlpha};
    batch.target = BlendFactor::OneMinusSourceAlpha;
    // This batch has the key 0x53, which the file already lists, so nothing may be added.
    draw(batch);
    EXPECT_EQ(folder.read("user"), std::string(header) + "0000000000000053\n");
    // The second round repeats the same batches and must not write 0x51 again. The sorted batch
    // must not add a line either.
    for (int i = 0; i < 2; ++i) {
        batch.source = BlendFactor::Zero;
        draw(batch);
        batch.is_sorted = true;
        draw(batch);
        batch.is_sorted = false;
    }
    EXPECT_EQ(folder.read("user"), std::string(header) + "0000000000000053\n0000000000000051\n");
    // Drawing a batch that wasn't listed must not have added a program to the card's list.
    EXPECT_EQ(card.programs.size(), programs);
    picture.release(card);
}

TEST_F(PmxPrograms, OldCardsDoWithout) {
    // Must be set before prepare(), which already depends on what the card can do. The sorted
    // batch is then drawn without a third program and without any storage buffer.
    card.fragment_lists = false;
    picture.prepare(card, {});
    draw({.is_native_2d = true, .is_sorted = true});
    EXPECT_THAT(card.programs, testing::ElementsAre("pmx1", "pmx1_native"));
    EXPECT_TRUE(card.storage_sizes.empty());
    picture.release(card);
}

// If many batches have the same state, the state is sent to the card only once.
TEST_F(PmxPrograms, ManyBatchesCostLittle) {
    picture.prepare(card, {});
    PmxScene scene;
    for (int i = 0; i < 1000; ++i) add_whole_screen(scene, {});
    // Clears what prepare() has cost, so that only this scene is counted.
    card.counts = {};
    picture.take(std::make_shared<PmxScene>(scene));
    picture.draw(card, {});
    EXPECT_EQ(card.counts.draws, 1000u);
    EXPECT_EQ(card.counts.passes, 1u);
    // Beyond the vertices themselves, 1000 batches share 1024 bytes, which is about one byte per
    // batch.
    EXPECT_LE(card.counts.bytes, scene.vertices.size() * sizeof(Vertex) + 1024);
    picture.release(card);
}

TEST(PmxTextures, OnlySmallerLevelsAreSharpenedByAnisotropy) {
    CountingDrawing card;
    Textures textures(card);
    for (const uint32_t anisotropy : {1u, 8u}) {
        // The same Textures object is used for both values, so a sampler made for the old value
        // must not be reused for mipmapped images.
        textures.set_anisotropy(anisotropy);
        textures.sampler({.is_mipmapped = true});
        EXPECT_EQ(card.sampler.anisotropy, anisotropy);
        textures.sampler({.is_mipmapped = false});
        EXPECT_EQ(card.sampler.anisotropy, 1u);
    }
}

}  // namespace
}  // namespace ivra::pmx1
