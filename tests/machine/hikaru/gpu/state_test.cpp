/*
 * Interrupts command lists in the middle, saves them to a state file and checks that they can be
 * continued. `Saved` does both directions with one function, which names the parts in the same
 * order for writing and reading. The first test restores random lists into a second machine and
 * compares the frames of both as text. The second damages a saved list number by number and
 * expects either a refusal without side effects or a list that still runs to its end.
 */
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "base/temporary_folder.h"
#include "machine/hikaru/gpu/command_list.h"
#include "machine/hikaru/gpu/fingerprint.h"

namespace ivra::hikaru {
namespace {

// The seed determines the whole list, so two machines that start a list at the same frame number
// run the same commands.
CommandList random_list(uint32_t seed) {
    std::mt19937 generator(seed);
    const auto random = [&] { return static_cast<uint32_t>(generator()); };
    const auto colour = [&] { return static_cast<uint8_t>(random()); };
    const auto place = [&] { return static_cast<float>(random() % 100); };
    CommandList list;
    list.viewport(640, 1, random() % 8);
    for (int i = 0; i < 300; ++i) {
        // Ten of the sixteen numbers reach the default, so most steps add a vertex and the others
        // change the state between vertices.
        switch (random() % 16) {
            case 0: list.polygons(static_cast<PolygonType>(1 + random() % 6), colour()); break;
            case 1: list.diffuse(colour(), colour(), colour()); break;
            case 2: list.texture({.x = random() % 8 * 16}); break;
            case 3: list.modelview({{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {place(), 0, 0}}}); break;
            case 4:
                list.light_direction({place(), 0, 1}).commit_light(random() % 4).use_lights({0, 1, 2, 3});
                break;
            default:
                list.vertex({place(), place(), place()}, {0, 0, 1}, {place(), place()},
                            random() % 4 ? Triangle::Strip : Triangle::Fan);
        }
    }
    return list.combine_pictures(random() % 2, random() % 2).clear_colour(colour(), 0, 0).kill();
}

// Gives a frame too little time for a whole list, so that most frames end in the middle of a list.
std::string run_frame(GpuMachine& machine) {
    // A new list starts only when the previous one has ended. Its seed is the frame number, so
    // this number must be part of a saved state if the restored machine is to choose the same next
    // list.
    if (!machine.gpu.running()) machine.start(random_list(machine.frame));
    if (machine.gpu.run_commands(250).ended) machine.gpu.finish_commands();
    const auto scene = machine.end_frame();
    return framebuffer_line(*scene) + display_list_lines(*scene, false);
}

struct Saved {
    using List = std::function<bool(GpuMachine&, StateFile&)>;

    TemporaryFolder folder;
    List list;

    // Returns nothing because `ASSERT_TRUE` can only be used in a function without a result.
    void save(GpuMachine& machine) const {
        StateFile file;
        ASSERT_TRUE(list(machine, file));
        // Without a checksum, so that tests can change the state.
        const std::vector<uint8_t> bytes = std::move(file).take_memory();
        folder.write("state", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }
    // False if the file can't be read or if a part refuses its contents.
    bool load(GpuMachine& machine) const {
        auto file = StateFile::load(folder / "state");
        return file && file->restore([&] { return list(machine, *file); });
    }
};

TEST(GpuState, AListGoesOnWhereItWas) {
    const Saved saved{{}, [](GpuMachine& machine, StateFile& file) {
                          return file.part(machine.command) && file.part(machine.frame) &&
                                 file.part(machine.gpu) && machine.gpu.list_unfinished(file);
                      }};
    GpuMachine first, second;
    // Gives the second machine a history of its own, which loading must replace completely.
    run_frame(second);
    int pictures = 0;
    for (int start = 0; start < 5; ++start) {
        run_frame(first);
        saved.save(first);
        ASSERT_TRUE(saved.load(second));
        for (int frame = 0; frame < 4; ++frame) {
            const std::string drawn = run_frame(first);
            EXPECT_EQ(run_frame(second), drawn) << start << " " << frame;
            // Counts the frames that show a finished picture. Without enough of them, the
            // comparison could pass on frames that draw nothing.
            pictures += drawn.find("LISTFP") != std::string::npos;
        }
    }
    EXPECT_GT(pictures, 5);
    EXPECT_EQ(state_of(first.gpu).size(), 3'481'956u);
}

// Damages each number of an unfinished list. The list is then either refused, which changes nothing, or it
// can still be continued and drawn.
TEST(GpuState, DamagedListsAreRefused) {
    const Saved saved{{},
                      [](GpuMachine& machine, StateFile& file) { return machine.gpu.list_unfinished(file); }};
    // Each bias starts a mesh of four vertices. The third vertex completes a triangle and the
    // fourth adds another, so two meshes have four triangles.
    CommandList list = plain_scene().polygons(PolygonType::Opaque);
    for (const int bias : {1, 2}) {
        list.depth_bias(bias).vertex({0, 0, -5}).vertex({1, 0, -5});
        list.vertex({0, 1, -5}, Triangle::Strip).vertex({1, 1, -5}, Triangle::Strip);
    }
    GpuMachine machine;
    machine.start(list.kill());
    machine.gpu.run_commands(26);  // all except the last vertex and the end
    saved.save(machine);
    const std::string sound = saved.folder.read("state");
    // The file holds only the unfinished list. The GPU's other state is kept here, because
    // finishing the list changes it and each round must start from the same point.
    const std::vector<uint8_t> registers = state_of(machine.gpu);
    std::vector<uint8_t> memory;  // reused for each state, which is faster
    const auto load = [&](const std::string& state) {
        saved.folder.write("state", state);
        auto file = StateFile::load(saved.folder / "state", std::move(memory));
        const bool loaded = file && file->restore([&] { return saved.list(machine, *file); });
        if (file) memory = std::move(*file).take_memory();
        return loaded;
    };
    const auto finish_and_draw = [&] {
        machine.run();
        machine.frame = 0;  // the number is part of the text
        return display_list_lines(*machine.end_frame(), true);
    };
    const std::string drawn = finish_and_draw();
    EXPECT_TRUE(drawn.ends_with("meshes=2 tris=4\n")) << drawn;

    int refused = 0, changed = 0;
    testing::internal::CaptureStderr();
    // Byte 39 is the highest byte of the number at bytes 36 to 39, and each step goes to the next
    // number. With 0x7F there, an integer 2 becomes 2130706434, and a float becomes huge, infinite
    // or not a number.
    for (size_t highest_byte = 39; highest_byte < sound.size(); highest_byte += 4) {
        ASSERT_TRUE(restore_state(machine.gpu, registers) && load(sound));
        std::string damaged = sound;
        damaged[highest_byte] = 0x7F;
        // The order matters: the damaged state is loaded first, then whatever list the machine has
        // is finished. After a refusal, that must still be the sound list loaded above.
        const bool is_refused = !load(damaged), is_same = finish_and_draw() == drawn;
        EXPECT_TRUE(is_same || !is_refused) << highest_byte;
        refused += is_refused;
        changed += !is_same;
    }
    testing::internal::GetCapturedStderr();
    // Both outcomes must occur, or the loop would prove nothing about one of them.
    EXPECT_GT(refused, 0);
    EXPECT_GT(changed, 0);
}

}  // namespace
}  // namespace ivra::hikaru
