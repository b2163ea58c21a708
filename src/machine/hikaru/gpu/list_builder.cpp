/*
 * Turns pushed vertices into an indexed display list. open_mesh files the current state into the
 * list's tables and starts a mesh, add_vertex and set_texcoord fill a ring of three vertex slots,
 * add_triangles writes the slots' vertices and indices, and close_mesh counts the triangles added
 * since the mesh was opened. A slot remembers where its vertex lies in the list, so neighbouring
 * triangles share vertices; whatever changes a slot or swaps the list must forget those indices.
 * Once a limit is reached, meshes and triangles are dropped until exchange_list or reset.
 */
#include "machine/hikaru/gpu/list_builder.h"

#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "base/log.h"

namespace ivra::hikaru {

namespace {

// Compares bytes, not values, so that NaN equals itself.
template <class Record>
bool same_bytes(const Record& a, const Record& b) {
    return std::memcmp(&a, &b, sizeof(Record)) == 0;
}

// Appends `record`, unless it equals the last record. Returns the record's index.
template <class Record>
uint32_t file(std::vector<Record>& records, const Record& record) {
    // Looks no further back than the last record, so a state that returns after a different one is
    // stored again.
    if (records.empty() || !same_bytes(records.back(), record)) records.push_back(record);
    return static_cast<uint32_t>(records.size() - 1);
}

uint32_t file_matrix(std::vector<Modelview>& matrices, const Modelview& matrix, int32_t& last) {
    // Modelview and projection matrices share one vector, and callers pass a separate `last` for
    // each kind. Comparing with the vector's end instead would store both again whenever the two
    // kinds alternate.
    if (last < 0 || !same_bytes(matrices[static_cast<size_t>(last)], matrix)) {
        last = static_cast<int32_t>(matrices.size());
        matrices.push_back(matrix);
    }
    return static_cast<uint32_t>(last);
}

LightTable light_table_of(const CommandState& state) {
    LightTable table;
    for (size_t light = 0; light < table.size(); ++light) {
        for (size_t entry = 0; entry < table[light].size() / 2; ++entry) {
            const uint32_t both = state.light_table[light][entry];
            // The upper half comes first: 0x12345678 becomes 0x1234, then 0x5678.
            table[light][2 * entry] = static_cast<uint16_t>(both >> 16);
            table[light][2 * entry + 1] = static_cast<uint16_t>(both);
        }
    }
    return table;
}

void paint(Vertex& vertex, const Material& material) {
    vertex.diffuse = material.diffuse;
    vertex.specular = material.specular;
    vertex.shininess = material.shininess;
    vertex.ambient = material.ambient;
    // An extra value of 255 becomes 1.0.
    for (size_t i = 0; i < vertex.extra.size(); ++i) vertex.extra[i] = material.extra[i] / 255.0f;
}

// True if the three corners are on a line, or at the same point.
bool has_no_area(const Vertex& a, const Vertex& b, const Vertex& c) {
    std::array<float, 3> ab, ac;
    for (size_t i = 0; i < 3; ++i) {
        ab[i] = b.position[i] - a.position[i];
        ac[i] = c.position[i] - a.position[i];
    }
    const float x = ab[1] * ac[2] - ab[2] * ac[1];
    const float y = ab[2] * ac[0] - ab[0] * ac[2];
    const float z = ab[0] * ac[1] - ab[1] * ac[0];
    // The cross product's squared length is zero for corners on a line: (0,0,0), (1,0,0), (2,0,0)
    // give 0. A NaN makes the comparison false, so such a triangle counts as having an area.
    return x * x + y * y + z * z <= 0;
}

}  // namespace

// `next` must not be null. Close the open mesh first, because open_kind_ is dropped here without
// its triangle count being filled in. The three slots survive, but their indices and the last
// matrix indices point into the old list and must go.
ListBuilder::List ListBuilder::exchange_list(List next) {
    next->clear();
    list_.swap(next);
    is_full_ = false;
    open_kind_ = none;
    last_modelview_ = last_second_modelview_ = -1;
    forget_indices();
    return next;
}

void ListBuilder::reset() {
    *this = ListBuilder(std::move(list_));
}

void ListBuilder::forget_indices() {
    for (Slot& one : slots_) one.front_index = one.back_index = -1;
}

// The flag stays set until exchange_list or reset, so later meshes and triangles are dropped
// quietly.
void ListBuilder::fill_up() {
    is_full_ = true;
    log_once_printf(stderr, "ERROR: CP: a display list without end: the rest of it is left out\n");
}

void ListBuilder::open_mesh(uint32_t address, const CommandState& state) {
    DisplayList& list = *list_;
    if (!is_full_ && list.mesh_count >= most_meshes) fill_up();
    if (is_full_) return;
    Mesh mesh;
    mesh.viewport = file(list.viewports, state.active_viewport);
    mesh.material = file(list.materials, state.current_material);
    mesh.texhead = file(list.texheads, state.current_texhead);

    const LightTable table = light_table_of(state);
    // Lightsets and light tables grow together, even if just one of them has changed, so that one
    // index serves both.
    if (list.lightsets.empty() || !same_bytes(list.lightsets.back(), state.current_lightset) ||
        list.light_tables.back() != table) {
        list.lightsets.push_back(state.current_lightset);
        list.light_tables.push_back(table);
    }
    mesh.lightset = static_cast<uint32_t>(list.lightsets.size() - 1);

    mesh.modelview = file_matrix(list.modelviews, state.modelview(), last_modelview_);
    mesh.projection = file_matrix(list.modelviews, state.matrix_p, last_second_modelview_);
    mesh.depth_bias = state.depth_bias;
    mesh.pattern = state.pattern;
    mesh.alpha = state.polygon_alpha;
    mesh.polygon_type = state.polygon_type;
    // Meshes are sorted into lists by kind; the serial keeps the order in which they were opened.
    mesh.serial = list.mesh_count++;
    mesh.open_address = address;
    mesh.first_index = static_cast<uint32_t>(list.indices.size());

    // One number stands for depth function and polygon type: function 2 with type 1 gives 2 *
    // polygon_types + 1.
    open_kind_ = state.active_viewport.depth_func * DisplayList::polygon_types + state.polygon_type;
    list.meshes[open_kind_].push_back(mesh);

    // Vertices that are kept from the previous mesh get the new mesh's colours.
    for (unsigned age = 0; age < vertex_count_; ++age) {
        paint(slot(age).vertex, state.current_material);
        // Copies already in the list have the old colours, so the next triangle must add these
        // vertices again.
        slot(age).front_index = slot(age).back_index = -1;
    }
}

void ListBuilder::close_mesh(uint32_t address) {
    if (!mesh_open()) return;
    Mesh& mesh = list_->meshes[open_kind_].back();
    // Three indices make a triangle, so one push with both faces adds 6 indices and counts as 2.
    mesh.triangles = static_cast<uint32_t>(list_->indices.size() - mesh.first_index) / 3;
    mesh.close_address = address;
    open_kind_ = none;
}

Vertex& ListBuilder::add_vertex(uint32_t push, const CommandState& state) {
    const bool fan = bit(push, 1);  // the oldest vertex stays
    // Order 0 1 2 becomes 1 2 0, so the oldest slot is reused for the new vertex. For a fan it
    // becomes 0 2 1: the oldest stays and the middle one makes room.
    for (size_t i = fan; i < 2; ++i) std::swap(order_[i], order_[i + 1]);
    vertex_count_ = std::min(vertex_count_ + 1, 3u);

    Slot& newest = slot(0);
    newest = {};
    Vertex& vertex = newest.vertex;
    paint(vertex, state.current_material);
    const float alpha = static_cast<float>(push >> 24) / 255 * state.polygon_alpha;
    // The command's top byte is scaled by the polygon's alpha: 0xFF with 0.5 gives 127. The test
    // and the limit keep the conversion in range, and a NaN becomes 0.
    vertex.alpha = alpha > 0 ? static_cast<uint8_t>(std::min(alpha, 1.0f) * 255) : 0;
    // Bit 12 goes to bit 0, and bits 13 and 14 go inverted to bits 6 and 7. All three set give
    // 0x01, all clear give 0xC0.
    vertex.bits = static_cast<uint8_t>(bits(push, 12, 1) | bits(~push, 13, 2) << 6);
    return vertex;
}

void ListBuilder::set_texcoord(unsigned age, std::array<float, 2> texcoord) {
    Slot& one = slot(age);
    one.vertex.texcoord = texcoord;
    // Triangles already added keep the old coordinates; the changed vertex is stored anew when it
    // is next used.
    one.front_index = one.back_index = -1;
}

uint32_t ListBuilder::front_index(Slot& one) {
    if (one.front_index < 0) {
        one.front_index = static_cast<int32_t>(list_->vertices.size());
        list_->vertices.push_back(one.vertex);
    }
    return static_cast<uint32_t>(one.front_index);
}

uint32_t ListBuilder::back_index(Slot& one) {
    if (one.back_index < 0) {
        one.back_index = static_cast<int32_t>(list_->vertices.size());
        list_->vertices.push_back(one.vertex);
        // Negates the normal of the list's copy, so the slot still holds the front.
        for (float& part : list_->vertices.back().normal) part = -part;
    }
    return static_cast<uint32_t>(one.back_index);
}

void ListBuilder::add_triangles(uint32_t push) {
    if (vertex_count_ < 3 || is_full_) return;
    // One call adds at most 6 vertices and 6 indices, so checking here avoids a half-written
    // triangle.
    if (list_->vertices.size() > most_vertices - 6 || list_->indices.size() > most_indices - 6)
        return fill_up();
    Slot &oldest = slot(2), *middle = &slot(1), *newest = &slot(0);
    const bool moves_as_one =
        oldest.vertex.bits == middle->vertex.bits && oldest.vertex.bits == newest->vertex.bits;
    // Corners with different bits are kept even if they have no area here.
    if (moves_as_one && has_no_area(oldest.vertex, middle->vertex, newest->vertex)) return;

    // Bit 0 reverses the winding. Swapping the pointers leaves the slots' ages alone.
    if (bit(push, 0)) std::swap(middle, newest);
    std::vector<uint32_t>& indices = list_->indices;
    for (Slot* corner : {&oldest, middle, newest}) indices.push_back(front_index(*corner));
    const bool both_faces = bit(push, 23);
    if (!both_faces) return;
    for (Slot* corner : {&oldest, newest, middle}) indices.push_back(back_index(*corner));
}

bool ListBuilder::is_valid() const {
    const DisplayList& list = *list_;
    const auto names = [](int32_t index, const auto& records) {
        return index >= -1 && index < static_cast<int64_t>(records.size());
    };
    for (const auto& meshes : list.meshes) {
        for (const Mesh& mesh : meshes) {
            // Computed in 64 bits, so that large loaded values cannot wrap round and pass the
            // check.
            const uint64_t end = mesh.first_index + uint64_t{3} * mesh.triangles;
            if (end > list.indices.size() || mesh.viewport >= list.viewports.size() ||
                mesh.modelview + uint64_t{mesh.instances} > list.modelviews.size() ||
                mesh.projection >= list.modelviews.size() || mesh.material >= list.materials.size() ||
                mesh.texhead >= list.texheads.size() || mesh.lightset >= list.lightsets.size() ||
                mesh.polygon_type >= DisplayList::polygon_types)
                return false;
        }
    }
    return list.light_tables.size() == list.lightsets.size() && list.indices.size() % 3 == 0 &&
           std::ranges::all_of(list.indices, [&](uint32_t index) { return index < list.vertices.size(); }) &&
           std::ranges::all_of(slots_,
                               [&](const Slot& one) {
                                   return names(one.front_index, list.vertices) &&
                                          names(one.back_index, list.vertices);
                               }) &&
           names(last_modelview_, list.modelviews) && names(last_second_modelview_, list.modelviews) &&
           (!mesh_open() || !list.meshes[open_kind_].empty());
}

}  // namespace ivra::hikaru
