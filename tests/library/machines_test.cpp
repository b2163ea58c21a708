#include "library/machines.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

// A games list can contain a machine name that Ivra does not know, for example because of a typing mistake.
TEST(Machines, OneThatIsNotKnownIsCalledAsItsListCallsIt) {
    const MachineTraits unknown = machine_traits("hikaro");
    EXPECT_EQ(unknown.title, "hikaro");
    EXPECT_EQ(unknown.name, "");
    EXPECT_EQ(unknown.picture, PictureKind::Usual);
    EXPECT_FALSE(unknown.has_ports || unknown.has_network_board);
    EXPECT_TRUE(machine_choices().starts_with("hikaru, "));
}

TEST(Machines, HaveATitleAndTheChoicesOfTheirFamily) {
    const MachineTraits hikaru = machine_traits("hikaru"), football = machine_traits("footbpow");
    EXPECT_EQ(hikaru.title, "Sega Hikaru");
    EXPECT_TRUE(hikaru.has_network_board && !hikaru.has_ports);
    EXPECT_EQ(football.title, "Gaelco 3D");
    EXPECT_TRUE(football.picture == PictureKind::Gaelco3d && football.has_ports &&
                !football.has_network_board);
}

}  // namespace
}  // namespace ivra
