/*
 * Empties all tables of a display list together, because its meshes refer to the other tables by
 * index.
 */
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

void DisplayList::clear() {
    viewports.clear();
    modelviews.clear();
    materials.clear();
    texheads.clear();
    lightsets.clear();
    light_tables.clear();
    for (auto& of_one_type : meshes) of_one_type.clear();
    vertices.clear();
    indices.clear();
    mesh_count = 0;
}

}  // namespace ivra::hikaru
