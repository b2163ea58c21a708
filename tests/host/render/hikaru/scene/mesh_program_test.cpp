// Tests the keys of mesh programs, and the files that store them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "base/temporary_folder.h"
#include "host/render/counting_drawing.h"
#include "host/render/hikaru/scene/mesh_programs.h"

namespace ivra::hikaru {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The key of a shader program must never change. Otherwise, the program lists that players already have would
// no longer work after an update of Ivra.
TEST(MeshProgram, KeysNameTheSameProgramsForEver) {
    // The expected key, bit by bit: the texture sets bit 0, shading mode 2 sets bit 3, texture
    // mode 3 sets bits 5 and 6, and fog sets bit 32. Light 1 sets bit 14 because it is on, bit 16
    // for type 2 and bit 17 for attenuation 1.
    MeshProgramDesc desc;
    EXPECT_EQ(pack_mesh_program_key(desc), 0u);
    desc.has_texture = desc.has_fog = true;
    desc.shading_mode = 2;
    desc.tex_mode = 3;
    desc.lights[1] = {.on = true, .type = 2, .att_type = 1};
    EXPECT_EQ(pack_mesh_program_key(desc), 0x100034069u);
}

TEST(MeshProgram, EveryKeyUnpacksToItselfOrNothing) {
    std::mt19937_64 random(1);
    uint32_t sound = 0;
    for (int i = 0; i < 100'000; ++i) {
        // Half of the keys have up to 38 bits and the others up to 39, so about a quarter have the
        // unused bit 38 set and must be refused.
        const uint64_t key = random() >> (random() % 2 ? 26 : 25);
        const std::optional<MeshProgramDesc> desc = unpack_mesh_program_key(key);
        // The three-bit fields at 5, 11, 17, 23 and 29 hold the texture mode and the four lights'
        // attenuation types. They have space for 0 to 7, but a key with 5, 6 or 7 in one of them
        // must unpack to nothing.
        const auto mode = [&](unsigned at) { return key >> at & 7; };
        const bool expected =
            key >> 38 == 0 && std::max({mode(5), mode(11), mode(17), mode(23), mode(29)}) <= 4;
        ASSERT_EQ(desc.has_value(), expected) << std::hex << key;
        if (!desc) continue;
        ASSERT_EQ(pack_mesh_program_key(*desc), key);
        ++sound;
    }
    // About 3/4 * (5/8)^5 of the keys are sound, some 7000 of 100,000. Without this check, the
    // test would also pass if every key were refused.
    EXPECT_GT(sound, 1000u);
}

class MeshProgramsTest : public testing::Test {
protected:
    static constexpr const char* header = "ivra mesh programs 1\n";

    // Records the progress calls and ignores the finished programs, as the tests look at
    // `drawing.programs` instead.
    void prepare(const std::vector<std::string>& lists) {
        programs.prepare(
            lists,
            [&](uint32_t done, uint32_t total) {
                progress.emplace_back(done, total);
                return true;
            },
            [](const MeshProgramDesc&, HostProgram) {});
    }

    TemporaryFolder folder;
    CountingDrawing drawing;
    MeshPrograms programs{drawing};
    std::vector<std::pair<uint32_t, uint32_t>> progress;
};

TEST_F(MeshProgramsTest, BuildsWhatTheListsName) {
    const std::string shipped =
        folder.write("shipped", std::string(header) +
                                    "0000000000000001\n"
                                    "000000000000000\n"    // too short
                                    "00000000000000002\n"  // too long
                                    "0000000000000002 \n"
                                    "00000000000000a0\n"  // there is no texture mode 5
                                    "0000004000000000\n"  // bit 38 is not used
                                    "000000000000000G\n"
                                    "0000000100034069\n");
    // The first key repeats one of the shipped list and is built once. The capital D is accepted,
    // and the last line breaks off too early to count.
    const std::string user =
        folder.write("user", std::string(header) + "0000000000000001\n000000000000000D\n0000");
    const std::string other = folder.write("other", "ivra mesh programs 2\n0000000000000003\n");
    // A program made beforehand comes first in `programs`, but is not among the 3 that `prepare`
    // reports.
    drawing.make_program({.name = "window"});
    testing::internal::CaptureStdout();
    prepare({shipped, user, other, folder / "missing", ""});
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                testing::EndsWith(" 0 of them read back, 3 compiled\n"));
    EXPECT_THAT(drawing.programs,
                ElementsAre("window", "0000000000000001", "0000000100034069", "000000000000000d"));
    using P = std::pair<uint32_t, uint32_t>;
    // One call comes before the first program, then one after each.
    EXPECT_THAT(progress, ElementsAre(P{0, 3}, P{1, 3}, P{2, 3}, P{3, 3}));
}

TEST_F(MeshProgramsTest, NewProgramsJoinThePlayersList) {
    const std::string user = folder.write("user", std::string(header) + "0000000000000001\n");
    prepare({user});
    programs.open_program_list(user);
    MeshProgramDesc desc;
    desc.has_texture = true;
    const HostProgram listed = programs.program(desc);
    // Key 1 is in the list already, so asking for it added no line. Lighting turns it into key 3,
    // which is added once although its program is asked for three times.
    desc.has_lighting = true;
    EXPECT_NE(programs.program(desc), listed);
    EXPECT_EQ(programs.program(desc), programs.program(desc));
    // The file is read while the list is still open, so a new key has to be written out at once.
    EXPECT_EQ(folder.read("user"), std::string(header) + "0000000000000001\n0000000000000003\n");
    EXPECT_EQ(drawing.programs.size(), 2u);

    // A list with another version in its first line is not continued: opening it leaves a fresh
    // header and none of the old keys.
    folder.write("old", "ivra mesh programs 0\n0000000000000001\n");
    programs.open_program_list(folder / "old");
    EXPECT_EQ(folder.read("old"), header);
}

}  // namespace
}  // namespace ivra::hikaru
