// Plays the games from tests/guest with the whole program.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "app/program.h"
#include "base/temporary_folder.h"
#include "host/screen/screenshot.h"

namespace ivra {

// A player's folder with the games list of a board.
struct GuestFolder : TemporaryFolder {
    explicit GuestFolder(const std::string& board) {
        std::filesystem::copy(IVRA_SOURCE_DIR "/tests/guest/" + board + "/ivra-games.json", path());
    }
};

inline std::string guest_game(const std::string& board, const std::string& name) {
    return "-R " + shell_word(IVRA_SOURCE_DIR "/tests/guest/" + board + "/roms") + " -u -r " + name;
}

// Takes a picture soon after a new cabinet has been switched on.
inline Screenshot guest_picture(const std::string& board, const std::string& name_and_more,
                                const std::string& settings = "") {
    const GuestFolder here(board);
    std::filesystem::create_directory(here / "ivra");
    here.write("ivra/ivra.ini", settings);
    Program program(here, guest_game(board, name_and_more) + " -n 40",
                    "IVRA_SCREENSHOT=shot IVRA_SCREENSHOT_EVERY=40");
    EXPECT_EQ(program.end(), 0) << program.said();
    return Screenshot(here / "shot-000040.ppm");
}

// The average difference between the colours of two pictures, from 0 to 255. `large` can have several times
// the resolution of `small`. If `large` also shows more at the sides, only its middle is compared.
inline double difference(const Screenshot& small, const Screenshot& large) {
    const uint32_t scale = large.height() / small.height();
    const uint32_t side = (large.width() - scale * small.width()) / 2;
    double sum = 0;
    for (uint32_t y = 0; y < small.height(); ++y) {
        for (uint32_t x = 0; x < small.width(); ++x) {
            const uint32_t a = small.at(x, y),
                           b = large.at(side + scale * x + scale / 2, scale * y + scale / 2);
            for (const unsigned place : {0, 8, 16})
                sum += std::abs(static_cast<int>(a >> place & 0xFF) - static_cast<int>(b >> place & 0xFF));
        }
    }
    return sum / 3 / small.width() / small.height();
}

}  // namespace ivra
