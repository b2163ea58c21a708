// Measures how long Ivra takes to load a generated game from a zip, and compares this with `unzip -t`.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <string>

#include "library/rom_sections.h"

namespace {

constexpr size_t chip_size = 4 << 20;
constexpr int chip_count = 48;

// Half of the data is noise, and half is repeated. It compresses about as well as the ROMs of a real game.
std::string make_chip(std::mt19937& random) {
    std::string chip;
    while (chip.size() < chip_size) {
        const size_t length = 8 + random() % 56;
        // The first 1024 bytes are noise, because the copy below needs earlier data and would
        // divide by zero at size 1.
        if (chip.size() < 1024 || random() % 2) {
            // ANDing two numbers sets each bit with a chance of 1/4, so even the noise compresses
            // a little.
            for (size_t i = 0; i < length; ++i) chip += static_cast<char>(random() & random() & 0xFF);
        } else {
            // Copies from 1 to 30000 bytes before the end, within the 32 KB that deflate can look
            // back. Near the end, substr returns fewer than length bytes.
            chip +=
                chip.substr(chip.size() - 1 - random() % std::min<size_t>(chip.size() - 1, 30000), length);
        }
    }
    // The last piece can overshoot, but the list states exactly chip_size.
    chip.resize(chip_size);
    return chip;
}

// Takes the fastest of five runs, the one least disturbed by other work. A failed run ends the
// program, so it cannot count as a fast one.
double best_seconds(const std::function<bool()>& run) {
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        if (!run()) std::exit(1);
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

}  // namespace

int main() {
    std::string folder = std::filesystem::temp_directory_path() / "ivra-bench-XXXXXX";
    if (!mkdtemp(folder.data())) return 1;
    std::filesystem::create_directories(folder + "/game");
    // The fixed seed gives the same chips each time, so results can be compared.
    std::mt19937 random(1);
    std::string chips;
    for (int i = 0; i < chip_count; ++i) {
        const std::string name = "ic" + std::to_string(i);
        std::ofstream(folder + "/game/" + name, std::ios::binary) << make_chip(random);
        chips += (i ? "," : "") + ("{\"name\":\"" + name + "\",\"size\":" + std::to_string(chip_size)) + "}";
    }
    std::ofstream(folder + "/list.json")
        << R"({"version":2,"roms":[{"name":"game","mach":"hikaru","sections":[)"
        << R"({"name":"rom","type":"interleave","amnt":2,"data":[)" << chips << "]}]}]}";
    const std::string zip = folder + "/game.zip";
    // -j stores the chips without their folder name. Removing the loose files leaves only the zip
    // to load from.
    if (std::system(("cd '" + folder + "' && zip -qj game.zip game/* && rm -r game").c_str())) return 1;

    ivra::GameList list;
    if (!list.load(folder + "/list.json")) return 1;
    const double unzip = best_seconds([&] { return std::system(("unzip -tqq '" + zip + "'").c_str()) == 0; });
    const double ivra = best_seconds([&] {
        // A new finder for each run keeps nothing from the run before.
        ivra::RomFinder finder(folder, "");
        return ivra::game_load_roms(list, finder, "game").has_value();
    });
    // 4 MB * 48 chips gives 192 MB. A ratio below 1 means that Ivra is faster than unzip.
    std::printf("%zu MB in %d chips: unzip -t %.3f s, Ivra %.3f s, ratio %.2f\n",
                chip_size * chip_count >> 20, chip_count, unzip, ivra, ivra / unzip);
    std::filesystem::remove_all(folder);
}
