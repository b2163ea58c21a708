// Links two cabinets, each in a process of its own.
#include <gmock/gmock.h>

#include "app/installed_game.h"
#include "app/program.h"
#include "host/screen/window_manager.h"
#include "machine/link/this_computer.h"

namespace ivra::hikaru {
namespace {

using testing::HasSubstr;

// Installs a game that begins by writing its settings, the bytes "abc". Ivra then overwrites the second byte
// with the cabinet's seat.
void install_linked_game(const TemporaryFolder& here) {
    // In little-endian order, the last two writes put the bytes "abca" and then "bc" from
    // 0xA0C00400 on, which makes two copies of "abc" in a row.
    install_game(here,
                 {{Step::Write32, 0xA0C003FC, 0x00038AD1},
                  {Step::Write32, 0xA0C00400, 0x61636261},
                  {Step::Write16, 0xA0C00404, 0x6362}},
                 R"("link": {"cabinets": 2,
                             "seat": {"in": "backup", "byte": "0001", "first": 1, "letter": true}})");
}

// Makes the environment of one cabinet in the ring. `port` is its own and `next` is that of the
// cabinet after it, so two cabinets with swapped ports close the ring.
std::string linked_as(int cabinet, uint16_t port, uint16_t next) {
    return "IVRA_NETBD=ring IVRA_NETBD_CABINET=" + std::to_string(cabinet) +
           " IVRA_NETBD_PORT=" + std::to_string(port) + " IVRA_NETBD_NEXT=:" + std::to_string(next);
}

TEST(LinkedCabinets, TakeTheirSeatsAndFindEachOther) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const TemporaryFolder here, there;
    for (const TemporaryFolder* folder : {&here, &there}) install_linked_game(*folder);
    // Both ports are chosen before either program starts, because each program must be told the
    // other's.
    const uint16_t port = free_port(), other_port = free_port();
    Program first(here, "-R . -r scripted", linked_as(1, port, other_port));
    Program second(there, "-R . -r scripted", linked_as(2, other_port, port));
    // The first cabinet starts before its neighbour exists, so it must be able to wait for the
    // link.
    for (Program* program : {&first, &second}) {
        EXPECT_TRUE(program->says("the cabinet in its seat, switched off and on")) << program->said();
        EXPECT_TRUE(program->says("nvram: '")) << program->said();
        EXPECT_TRUE(program->says("the previous cabinet is linked")) << program->said();
    }
    // Both links are checked before either program is ended, since a cabinet that has gone can no
    // longer be found by the other. The signal must lead to an orderly end with exit code 0.
    for (Program* program : {&first, &second}) {
        program->signal(SIGHUP);
        EXPECT_EQ(program->end(), 0);
    }
    EXPECT_THAT(second.said(), HasSubstr("seat B"));
}

// Only the first cabinet can save its memories in the shared folder.
TEST(LinkedCabinets, PlayFromOneFolder) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const TemporaryFolder here;
    install_linked_game(here);
    const uint16_t port = free_port(), other_port = free_port();
    Program first(here, "-R . -r scripted", linked_as(1, port, other_port));
    // The second program may start only after this. Otherwise it could be the one that gets the
    // folder, and the first would keep nothing.
    EXPECT_TRUE(first.says("nvram: '")) << first.said();  // the cabinet has restarted
    Program second(here, "-R . -r scripted", linked_as(2, other_port, port));
    EXPECT_TRUE(second.says("this run keeps nothing")) << second.said();
    // Cabinet 2 still takes its own seat, although its memories are not saved and the folder
    // belongs to cabinet 1.
    EXPECT_TRUE(second.says("seat B")) << second.said();
    for (Program* program : {&first, &second})
        EXPECT_TRUE(program->says("the previous cabinet is linked")) << program->said();
    for (Program* program : {&first, &second}) {
        program->signal(SIGHUP);
        EXPECT_EQ(program->end(), 0);
    }
}

}  // namespace
}  // namespace ivra::hikaru
