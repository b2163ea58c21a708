// The programs that draw meshes. A game's are listed in files, so that they are built before it starts; one
// that it needs besides is built when it is first drawn, and joins the player's list.
//
// A list is a header line, then a program's key a line, 16 hexadecimal digits. One that is missing or has
// another header names no programs; other lines are passed over.
#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/hikaru/mesh_program.h"

namespace ivra::hikaru {

class MeshPrograms {
public:
    explicit MeshPrograms(Drawing& drawing) : drawing_(drawing) {}
    ~MeshPrograms();
    MeshPrograms(const MeshPrograms&) = delete;
    MeshPrograms& operator=(const MeshPrograms&) = delete;

    // Builds what the lists name. `warm_up` draws something with each: only then do drivers finish a program.
    using WarmUp = std::function<void(const MeshProgramDesc& desc, HostProgram program)>;
    void prepare(const std::vector<std::string>& lists, const BoardPicture::Progress& progress,
                 const WarmUp& warm_up);
    void open_program_list(const std::string& path);  // programs built from now on are added to it

    HostProgram program(const MeshProgramDesc& desc);  // between passes

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    HostProgram build(uint64_t key, const MeshProgramDesc& desc);

    Drawing& drawing_;
    std::unordered_map<uint64_t, HostProgram> programs_;
    uint64_t last_key_ = 0;
    HostProgram last_program_ = HostProgram::None;
    std::unique_ptr<std::FILE, Close> list_;
};

}  // namespace ivra::hikaru
