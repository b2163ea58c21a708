#include <gtest/gtest.h>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra {
namespace {

TEST(HikaruDisplayList, AStripSharesItsVertices) {
    GpuMachine machine;
    CommandList list;
    list.viewport().polygons(PolygonType::Opaque).modelview();
    list.vertex({0, 0, -5})
        .vertex({1, 0, -5})
        .vertex({0, 1, -5}, Triangle::Strip)
        .vertex({1, 1, -5}, Triangle::Strip);
    const auto scene = machine.show(list);
    ASSERT_TRUE(scene->list);
    EXPECT_EQ(scene->list->vertices.size(), 4u);
    EXPECT_EQ(scene->list->indices, (std::vector<uint32_t>{0, 1, 2, 1, 2, 3}));
}

TEST(HikaruDisplayList, StateSize) {
    GpuMachine machine;
    EXPECT_EQ(state_of(machine.gpu).size(), 3'481'956u);
}

}  // namespace
}  // namespace ivra
