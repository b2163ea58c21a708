// A game ejects a card, and the player takes it out and puts it back in.
#include <gmock/gmock.h>

#include "app/installed_game.h"
#include "app/program.h"
#include "machine/hikaru/cabinet/card/terminal.h"

namespace ivra::hikaru {
namespace {

using testing::HasSubstr;

// The accesses that send bytes to the card reader, through the MIE's second serial channel.
Script told_to_the_card_reader(const CardTerminal::Bytes& bytes) {
    constexpr uint32_t ports = 0xA0800000;
    Script script;
    for (const uint8_t byte : bytes)
        script = script + Script{{Step::Write8, ports + 2 * 0x0A, byte},
                                 {Step::Write8, ports + 2 * 0x09, 0x01},
                                 {Step::WaitFor, ports + 2 * 0x0D, 0xFFFFFF08}};  // waits for the transfer
    return script;
}

TEST(PlayersCard, IsMovedByItsKeyAndRemembered) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    if (!can_press_keys()) GTEST_SKIP() << "no jwm or xdotool";
    Script script;
    for (const auto& command : {CardTerminal::frame(0xB0, ""), CardTerminal::frame(0xD0, "1"),
                                CardTerminal::frame(0x80, "")})  // a new card, open the slot, eject
        script = script + told_to_the_card_reader(command) + told_to_the_card_reader({CardTerminal::enq});
    const TemporaryFolder here;
    install_game(here, script, R"("card_reader": "CRP-1231BR-10")");
    Program program(here, "-R . -r scripted", "IVRA_CARD_TRACE=1");
    ASSERT_TRUE(program.says("card: tx (8 bytes) 02 06 80")) << program.said();  // the card is ejected
    for (const char* const message : {"Card removed: card-1", "Card inserted: card-1"}) {
        ASSERT_TRUE(press_key("Scripted", "F6"));
        EXPECT_TRUE(program.says(message)) << program.said();
    }
    program.signal(SIGHUP);
    EXPECT_EQ(program.end(), 0);
    EXPECT_TRUE(std::filesystem::exists(here / "ivra/saves/scripted/cards/card-1.card"));
    EXPECT_THAT(here.read("ivra/ivra.ini"), HasSubstr("\ncard = card-1\n"));
}

}  // namespace
}  // namespace ivra::hikaru
