/*
 * Checks that the picture lookup tries the game's own name, then its parent's, ignores the case of
 * letters, and gives an empty path when neither fits.
 */
#include "library/artwork.h"

#include "base/temporary_folder.h"

namespace ivra {
namespace {

TEST(Artwork, FindsTheGamesPictureElseItsParents) {
    const TemporaryFolder folder;
    folder.write("race_logo.png", "");
    folder.write("Boat_LOGO.PNG", "");
    // A folder with a fitting name must not count as a picture, so the plane case expects an empty
    // path.
    std::filesystem::create_directory(folder / "plane_logo.png");
    const struct {
        const char* game;
        const char* parent;
        std::string path;
    } cases[] = {{"race", "boat", folder / "race_logo.png"},
                 {"boat", "", folder / "Boat_LOGO.PNG"},
                 {"raceb", "race", folder / "race_logo.png"},
                 {"plane", "", ""},
                 {"rac", "", ""}};
    for (const auto& c : cases) EXPECT_EQ(find_artwork(folder.path(), c.game, "logo", c.parent), c.path);
    EXPECT_EQ(find_artwork("", "race", "logo", ""), "");
    EXPECT_EQ(find_artwork(folder / "missing", "race", "logo", "boat"), "");
}

}  // namespace
}  // namespace ivra
