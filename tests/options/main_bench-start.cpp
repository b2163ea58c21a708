// Measures how long Ivra takes to read its settings when it starts, with a made-up list of 200 games.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "options/hotkeys.h"
#include "options/known_settings.h"

using namespace ivra;

namespace {

// The object is left open, without its closing brace, so that the caller can append more fields.
// numbered("push", 3) gives {"name": "push3", "id": "push3" and nothing after it.
std::string numbered(const std::string& text, int number) {
    return R"({"name": ")" + text + std::to_string(number) + R"(", "id": ")" + text + std::to_string(number) +
           R"(")";
}

// Each game gets 24 controls: one gun axis, 7 further analog ones and 2 x 8 buttons. The first
// control is written without a comma, so every later one can put its comma in front.
std::string game(int number) {
    std::string controls = numbered("gun", 0) + R"(, "analog": 0, "low": "left", "role": "gun_x"})";
    for (int i = 1; i < 8; ++i) {
        controls += "," + numbered("analog", i) + R"(, "analog": )" + std::to_string(i) +
                    R"(, "low": "left", "role": "steer", "invertible": true})";
    }
    for (const char* player : {"1P", "2P"}) {
        for (int i = 1; i <= 8; ++i) {
            // The two players need different prefixes, or push1 would appear twice as an id. The
            // first character of the player also serves as a bare JSON number, 1 or 2.
            controls += "," + numbered(player[0] == '1' ? "push" : "other_push", i) + R"(, "switch": ")" +
                        player + " PUSH" + std::to_string(i) + R"(", "role": "button)" + std::to_string(i) +
                        R"(", "player": )" + player[0] + R"(, "keys": ["A", "B"], "pad": ["a", "b"]})";
        }
    }
    return R"({"name": "game)" + std::to_string(number) +
           R"(", "mach": "hikaru", "sections": [{}], "option_speakers": true, "wheel_motor": true,
               "outputs": [{"name": "Motor", "id": "motor", "output": 1, "role": "rumble"}], "controls": [)" +
           controls + "]}";
}

class Stopwatch {
public:
    explicit Stopwatch(const char* start) { std::printf("%s\n", start); }
    void lap(const char* what) {
        const auto now = Clock::now();
        print(what, now - last_);
        // The clock is read again after printing, so the next lap doesn't include the time that
        // print took. The total does.
        last_ = Clock::now();
    }
    // The watch is declared first in its round and so destroyed last: the total also covers
    // freeing the settings and the games list.
    ~Stopwatch() { print("all", Clock::now() - first_); }

private:
    using Clock = std::chrono::steady_clock;
    static void print(const char* what, Clock::duration time) {
        std::printf("  %-20s %6.1f ms\n", what, std::chrono::duration<double, std::milli>(time).count());
    }
    Clock::time_point first_ = Clock::now();
    // Members are initialized in the order of their declaration, so this must stay below first_.
    Clock::time_point last_ = first_;
};

}  // namespace

int main() {
    std::string folder = (std::filesystem::temp_directory_path() / "ivra-start-XXXXXX").string();
    // mkdtemp replaces the six X in place, which is why the string is not const.
    if (!mkdtemp(folder.data())) return 1;
    const std::string list_path = folder + "/ivra-games.json";
    const std::string settings_path = folder + "/ivra.ini";
    std::ofstream list(list_path);
    list << R"({"version": 2, "roms": [)" << game(0);
    for (int i = 1; i < 200; ++i) list << "," << game(i);
    list << "]}";
    // Closing writes out what is still buffered; otherwise load could read a cut-off list.
    list.close();

    // The folder is new, so the first round finds no settings file. Later rounds load what is
    // there by then.
    for (const char* start : {"first start", "second start", "third start"}) {
        Stopwatch watch(start);
        GameList games;
        if (!games.load(list_path)) return 1;
        watch.lap("games list");
        Settings settings;
        settings.load(settings_path);
        watch.lap("settings file");
        // The pad button comes from the settings just loaded, so this has to follow settings.load.
        settings.defaults = default_settings(games, Hotkeys::load(settings).pad_button);
        watch.lap("known settings");
        settings.complete_file(settings_path);
        watch.lap("completing the file");
        with_settings({}, settings);
        watch.lap("options of a run");
    }
    std::printf("%ju bytes of settings\n", std::filesystem::file_size(settings_path));
    std::filesystem::remove_all(folder);
}
