// Linked cabinets, each a program of its own, from the first time that they are switched on.
#include <gmock/gmock.h>

#include "app/program.h"
#include "host/screen/window_manager.h"
#include "machine/hikaru/scripted_board.h"
#include "machine/link/this_computer.h"

namespace ivra {
namespace {

using testing::HasSubstr;

// A game that writes its settings when it is switched on: "abc", of which the second byte is the seat.
void install_linked_game(const TemporaryFolder& here) {
    const auto write = [&](const std::string& name, const std::vector<uint8_t>& bytes) {
        here.write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    };
    std::filesystem::create_directory(here / "linked");
    write("linked/boot", scripted_boot_rom({{Step::Write32, 0xA0C003FC, 0x00038AD1},
                                            {Step::Write32, 0xA0C00400, 0x61636261},
                                            {Step::Write16, 0xA0C00404, 0x6362}},
                                           {}));
    write("linked/mie", mie_rom({}));
    here.write("ivra-games.json", R"({"version": 2, "roms": [{
        "name": "linked", "title": "Linked", "mach": "hikaru",
        "sections": [
            {"name": "bootrom", "type": "concatenate", "data": [{"name": "boot", "size": 2097152}]},
            {"name": "mie", "type": "concatenate", "data": [{"name": "mie", "size": 2048}]}],
        "link": {"cabinets": 2, "seat": {"in": "backup", "byte": "0001", "first": 1, "letter": true}}}]})");
}

std::string linked_as(int cabinet, uint16_t port, uint16_t next) {
    return "IVRA_NETBD=ring IVRA_NETBD_CABINET=" + std::to_string(cabinet) +
           " IVRA_NETBD_PORT=" + std::to_string(port) + " IVRA_NETBD_NEXT=:" + std::to_string(next);
}

TEST(LinkedCabinets, TakeTheirSeatsAndFindEachOther) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    const TemporaryFolder here, there;
    for (const TemporaryFolder* folder : {&here, &there}) install_linked_game(*folder);
    const uint16_t port = free_port(), other_port = free_port();
    Program first(here, "-R . -r linked -n 900", linked_as(1, port, other_port));
    Program second(there, "-R . -r linked -n 900", linked_as(2, other_port, port));
    for (Program* program : {&first, &second}) {
        EXPECT_TRUE(program->says("the cabinet in its seat, switched off and on")) << program->said();
        EXPECT_TRUE(program->says("nvram: '")) << program->said();
        EXPECT_TRUE(program->says("the previous cabinet is linked")) << program->said();
    }
    for (Program* program : {&first, &second}) {
        program->signal(SIGHUP);
        EXPECT_EQ(program->end(), 0);
    }
    EXPECT_THAT(second.said(), HasSubstr("seat B"));
}

}  // namespace
}  // namespace ivra
