/*
 * Checks when textures are given back to the card. HoldingDrawing records each texture made and
 * strikes it off when forgotten, so the tests can see leaks, double releases and how many existed
 * at once. It is declared first in each test and thus outlives the owners, whose destructors call
 * it.
 */
#include "host/render/owned.h"

#include <gmock/gmock.h>

#include <optional>

#include "host/render/counting_drawing.h"
#include "host/render/resizable_picture.h"

namespace ivra {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Keeps a list of the textures on the card.
struct HoldingDrawing : CountingDrawing {
    std::vector<HostTexture> held;
    size_t most_held = 0;
    bool in_trouble = false;

    HostTexture make_picture(TexelFormat format, uint32_t width, uint32_t height) override {
        held.push_back(CountingDrawing::make_picture(format, width, height));
        most_held = std::max(most_held, held.size());
        return held.back();
    }
    void forget_textures(std::span<const HostTexture> textures) override {
        if (in_trouble) renderer_fatal("deleting textures");
        // A texture that was already forgotten, or never made, erases 0 entries and fails the
        // test.
        for (const HostTexture texture : textures) EXPECT_EQ(std::erase(held, texture), 1U);
    }
};

TEST(Owned, IsForgottenOnceWithItsLastOwner) {
    HoldingDrawing drawing;
    const auto make = [&] { return Owned(drawing, drawing.make_picture(TexelFormat::Rgba8, 1, 1)); };
    {
        Owned<HostTexture> first = make(), second = make();
        // This copies just the handle; `second` still owns the texture.
        const HostTexture kept = second;
        // Forgets the texture `first` had and leaves `second` empty, so one texture remains.
        first = std::move(second);
        EXPECT_THAT(drawing.held, ElementsAre(kept));
        std::vector<Owned<HostTexture>> owners;
        owners.push_back(std::move(first));
        owners.push_back(make());
        // Erasing moves the second owner over the first one, which must release `kept` exactly
        // once.
        owners.erase(owners.begin());
        EXPECT_EQ(drawing.held.size(), 1U);
        owners[0].reset();
        EXPECT_THAT(drawing.held, IsEmpty());
        second = make();
    }
    EXPECT_THAT(drawing.held, IsEmpty());
}

// A destructor must not end the program. The main thread does that, after saving the cabinet's memories.
TEST(Owned, EndsNothingWhereTheCardIsInTrouble) {
    HoldingDrawing drawing;
    std::optional picture = Owned(drawing, drawing.make_picture(TexelFormat::Rgba8, 1, 1));
    drawing.in_trouble = true;
    // An exception that leaves a destructor would end the program through std::terminate.
    picture.reset();
}

TEST(ResizablePicture, LeavesTheCardBeforeAnotherSizeComes) {
    HoldingDrawing drawing;
    ResizablePicture picture(drawing, TexelFormat::Rgba8);
    EXPECT_TRUE(picture.set_size(640, 480));
    EXPECT_FALSE(picture.set_size(640, 480));
    EXPECT_TRUE(picture.set_size(640, 960));
    // Making the new picture before forgetting the old one would have raised this to 2.
    EXPECT_EQ(drawing.most_held, 1U);
    picture.reset();
    EXPECT_TRUE(picture.set_size(640, 960));
}

}  // namespace
}  // namespace ivra
