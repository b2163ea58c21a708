/*
 * Checks the text lines that sum up a scene, so that two runs can be compared by their output. One
 * function prints the framebuffer's registers. The other prints a line for the whole display list
 * and, if asked, a line for each mesh before it. The tests build scenes with a GpuMachine and
 * compare the lines as text.
 */
#include "machine/hikaru/gpu/fingerprint.h"

#include <gmock/gmock.h>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

using testing::HasSubstr;
using testing::MatchesRegex;

// The arguments of the picture commands show up in the upper halves of the printed registers: 0x40
// in 01400181, and 1 and 2 in 02010781. The single vertex makes a mesh without triangles, so its
// vertex fingerprint covers no bytes. Without mesh lines, the output must equal the rest of the
// longer text, and a frame without a new list gives no text at all.
TEST(Fingerprint, TellsMeshesAndTheWhole) {
    GpuMachine machine;
    CommandList list;
    list.viewport(640, 1, 3).modelview().polygons(PolygonType::Translucent).vertex({});
    list.blend_pictures(0x40).combine_pictures(1, 2);
    const auto scene = machine.show(list);
    EXPECT_EQ(framebuffer_line(*scene), "FRAMEBUFFER 781=02010781 181=01400181\n");

    const std::string lines = display_list_lines(*scene, true);
    EXPECT_THAT(lines,
                MatchesRegex("LISTMESH 0 3.6.0 @480000[0-9A-F]+-480000[0-9A-F]+ tris=0 m=[0-9a-f]+ vp=.*\n"
                             "LISTFP frame=0 fp=[0-9a-f]+ meshes=1 tris=0\n"));
    EXPECT_THAT(lines, HasSubstr(" v=cbf29ce484222325\n"));  // the fingerprint of no bytes
    EXPECT_EQ(display_list_lines(*scene, false), lines.substr(lines.find("LISTFP")));
    EXPECT_EQ(display_list_lines(*machine.end_frame(), true), "");
}

// Each call uses a machine of its own, so equal inputs must give equal lines. Moving one corner or
// changing the colour must change them.
TEST(Fingerprint, ChangesWithWhatIsDrawn) {
    const auto fingerprint = [](float corner, uint8_t colour) {
        GpuMachine machine;
        CommandList list;
        list.viewport().diffuse(colour, 0, 0);
        list.vertex({}).vertex({1, 0, 0}).vertex({0, corner, 0}, Triangle::Strip);
        return display_list_lines(*machine.show(list), false);
    };
    EXPECT_EQ(fingerprint(1, 1), fingerprint(1, 1));
    EXPECT_NE(fingerprint(1, 1), fingerprint(2, 1));
    EXPECT_NE(fingerprint(1, 1), fingerprint(1, 2));
}

}  // namespace
}  // namespace ivra::hikaru
