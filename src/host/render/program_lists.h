// Lists of the shader programs that a game needs. Ivra builds these programs before the game starts.
//
// A list is a text file. After a header line, each line holds one program's key as 16 hexadecimal digits.
// Lines without a valid key are skipped. A file that is missing or has another header counts as empty.
#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "platform/c_pointer.h"

namespace ivra {

// The paths of a game's lists. A path may be empty, and its file may be missing.
struct ProgramLists {
    std::string shipped;  // the list that comes with Ivra
    std::string user;     // the player's own list, which grows while the game runs
};

// Finds a game's lists, and creates the folder of the player's own list.
ProgramLists program_lists(const std::string& game);

// Builds the programs in a game's lists before the game starts. While the game runs, adds new programs to the
// player's own list.
class ListedPrograms {
public:
    // The header line of the lists is "ivra KIND programs 1". `is_key` returns true if there is a program
    // with this key and the card can use it.
    using IsKey = std::function<bool(uint64_t key)>;
    ListedPrograms(Drawing& drawing, const std::string& kind, IsKey is_key);

    using Build = std::function<void(uint64_t key)>;
    // Calls `build` once for each program: first for all `keys`, then for the other programs in the lists.
    void prepare(std::vector<uint64_t> keys, const std::vector<std::string>& lists,
                 const BoardPicture::Progress& progress, const Build& build);

    void open_program_list(const std::string& path);
    void add(uint64_t key);  // adds the program to the open list, if there is one

private:
    std::vector<uint64_t> keys_of(const std::string& path) const;

    Drawing& drawing_;
    const std::string header_;
    const IsKey is_key_;
    CPointer<std::FILE, std::fclose> list_;
};

}  // namespace ivra
