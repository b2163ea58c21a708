#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "base/temporary_folder.h"
#include "machine/hikaru/gpu/command_list.h"
#include "machine/hikaru/gpu/fingerprint.h"

namespace ivra::hikaru {
namespace {

CommandList random_list(uint32_t seed) {
    std::mt19937 generator(seed);
    const auto random = [&] { return static_cast<uint32_t>(generator()); };
    const auto colour = [&] { return static_cast<uint8_t>(random()); };
    const auto place = [&] { return static_cast<float>(random() % 100); };
    CommandList list;
    list.viewport(640, 1, random() % 8);
    for (int i = 0; i < 300; ++i) {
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
    if (!machine.gpu.running()) machine.start(random_list(machine.frame));
    if (machine.gpu.run_commands(250).ended) machine.gpu.finish_commands();
    const auto scene = machine.end_frame();
    return framebuffer_line(*scene) + display_list_lines(*scene, false);
}

struct Saved {
    using List = std::function<bool(GpuMachine&, StateFile&)>;

    TemporaryFolder folder;
    List list;

    void save(GpuMachine& machine) const {
        StateFile file;
        ASSERT_TRUE(list(machine, file) && file.save(folder / "state"));
    }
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
    run_frame(second);
    int pictures = 0;
    for (int start = 0; start < 5; ++start) {
        run_frame(first);
        saved.save(first);
        ASSERT_TRUE(saved.load(second));
        for (int frame = 0; frame < 4; ++frame) {
            const std::string drawn = run_frame(first);
            EXPECT_EQ(run_frame(second), drawn) << start << " " << frame;
            pictures += drawn.find("LISTFP") != std::string::npos;
        }
    }
    EXPECT_GT(pictures, 5);
    EXPECT_EQ(state_of(first.gpu).size(), 3'481'956u);
}

// A damaged list is either refused or can still be drawn.
TEST(GpuState, DamagedListsAreRefused) {
    const Saved saved{{},
                      [](GpuMachine& machine, StateFile& file) { return machine.gpu.list_unfinished(file); }};
    GpuMachine machine;
    run_frame(machine);
    saved.save(machine);
    const std::string sound = saved.folder.read("state");
    std::mt19937 random(1);
    int refused = 0;
    testing::internal::CaptureStderr();
    for (int i = 0; i < 200; ++i) {
        std::string damaged = sound;
        damaged[36 + random() % (damaged.size() - 36)] = static_cast<char>(random());
        saved.folder.write("state", damaged);
        refused += !saved.load(machine);
        display_list_lines(*machine.show(CommandList().vertex({})), true);
    }
    testing::internal::GetCapturedStderr();
    EXPECT_GT(refused, 0);
}

}  // namespace
}  // namespace ivra::hikaru
