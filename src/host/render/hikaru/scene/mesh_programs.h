// The shader programs that draw meshes. Programs that a game is known to need are built before the game
// starts. Every other program is built when it is first needed, and added to the player's list.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/hikaru/scene/mesh_program.h"
#include "host/render/owned.h"
#include "host/render/program_lists.h"

namespace ivra::hikaru {

class MeshPrograms {
public:
    explicit MeshPrograms(Drawing& drawing);

    // Must draw something with the program, because many drivers don't finish compiling a program before it
    // first draws.
    using WarmUp = std::function<void(const MeshProgramDesc& desc, HostProgram program)>;
    // Builds the listed programs, and calls `warm_up` for each new program.
    void prepare(const std::vector<std::string>& lists, const BoardPicture::Progress& progress,
                 const WarmUp& warm_up);
    // Programs built from now on are added to this list.
    void open_program_list(const std::string& path) { listed_.open_program_list(path); }

    HostProgram program(const MeshProgramDesc& desc);  // call this between passes

private:
    HostProgram build(uint64_t key, const MeshProgramDesc& desc);

    Drawing& drawing_;
    ListedPrograms listed_;
    std::unordered_map<uint64_t, Owned<HostProgram>> programs_;
    uint64_t last_key_ = 0;
    HostProgram last_program_ = HostProgram::None;
};

}  // namespace ivra::hikaru
