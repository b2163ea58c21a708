/*
 * Finds or builds the shader program for a set of switches, using the packed key as its identity.
 * prepare() fills the map ahead of time, and program() builds whatever is still absent and records
 * its key in the list. The map owns the programs, and callers get plain handles.
 */
#include "host/render/hikaru/scene/mesh_programs.h"

#include "base/text.h"

namespace ivra::hikaru {

MeshPrograms::MeshPrograms(Drawing& drawing)
    : drawing_(drawing),
      listed_(drawing, "mesh", [](uint64_t key) { return unpack_mesh_program_key(key).has_value(); }) {}

void MeshPrograms::prepare(const std::vector<std::string>& lists, const BoardPicture::Progress& progress,
                           const WarmUp& warm_up) {
    listed_.prepare({}, lists, progress, [&](uint64_t key) {
        // The dereference relies on the check that the constructor gives to listed_, which refuses
        // keys that cannot be unpacked.
        const MeshProgramDesc desc = *unpack_mesh_program_key(key);
        if (!programs_.contains(key)) warm_up(desc, build(key, desc));
    });
}

HostProgram MeshPrograms::program(const MeshProgramDesc& desc) {
    const uint64_t key = pack_mesh_program_key(desc);
    // Saves the map lookup when neighbouring meshes use the same program. The test for None is
    // needed because 0, the initial last_key_, is also the valid key of a program with all
    // switches off.
    if (last_program_ != HostProgram::None && key == last_key_) return last_program_;
    const auto found = programs_.find(key);
    last_key_ = key;
    if (found != programs_.end()) return last_program_ = found->second;
    listed_.add(key);
    return last_program_ = build(key, desc);
}

HostProgram MeshPrograms::build(uint64_t key, const MeshProgramDesc& desc) {
    const HostProgram program =
        drawing_.make_program({.name = format_text("%016llx", static_cast<unsigned long long>(key)),
                               .defines = mesh_program_defines(desc),
                               .vertex = "mesh.vert",
                               .fragment = "mesh.frag",
                               .geometry = desc.native_2d ? "mesh.geom" : ""});
    // Hands the program over to the map, which must keep it for as long as the returned handle, or
    // last_program_, is in use.
    programs_.try_emplace(key, drawing_, program);
    return program;
}

}  // namespace ivra::hikaru
