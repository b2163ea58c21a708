// Builds a display list: vertices become triangles, and triangles become meshes. Each mesh refers to the
// state that was set when the mesh was opened. The three newest vertices are kept when the next mesh begins.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "machine/hikaru/gpu/command_state.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

class ListBuilder {
public:
    using List = std::shared_ptr<DisplayList>;

    explicit ListBuilder(List list) : list_(std::move(list)) { list_->clear(); }

    // Returns the list built so far, and builds the next list in `next`.
    List exchange_list(List next);
    void reset();  // also empties the list

    // --- Meshes. `address` is the address of the command that opens or closes the mesh.
    bool mesh_open() const { return open_kind_ != none; }
    void open_mesh(uint32_t address, const CommandState& state);  // does nothing if the list is full
    void close_mesh(uint32_t address);                            // does nothing if no mesh is open

    // --- Vertices. `push` is the first word of the command that pushes the vertices.
    Vertex& add_vertex(uint32_t push, const CommandState& state);
    bool has_three_vertices() const { return vertex_count_ == 3; }
    void set_texcoord(unsigned age, std::array<float, 2> texcoord);  // age 0 is the newest vertex
    // Adds the triangle of the three newest vertices. If `push` asks for both faces, also adds its back as a
    // second triangle. Adds nothing if a vertex is missing, the triangle has no area or the list is full.
    void add_triangles(uint32_t push);
    void forget_vertices() { vertex_count_ = 0; }

    // Saves or loads the unfinished list, and the newest vertices.
    template <class Visitor>
    void visit_state(Visitor& v);
    bool is_valid() const;  // false if the list is damaged, for example if a vertex is missing

    // A list's limits, far above what any picture needs. A game that has crashed may build an endless list,
    // which is then cut off.
    static constexpr uint32_t most_meshes = 1 << 16, most_vertices = 1 << 20, most_indices = 3 << 20;

private:
    static constexpr uint32_t none = DisplayList::groups * DisplayList::polygon_types;

    struct Slot {
        Vertex vertex;
        int32_t front_index = -1, back_index = -1;  // indices in the list's vertices; -1 if not added yet
    };

    Slot& slot(unsigned age) { return slots_[order_[2 - age]]; }
    void forget_indices();
    void fill_up();
    uint32_t front_index(Slot& slot);
    uint32_t back_index(Slot& slot);  // the index of a copy that faces the other way

    List list_;
    bool is_full_ = false;
    uint32_t open_kind_ = none;  // the open mesh is the last one in list_->meshes[open_kind_]
    int32_t last_modelview_ = -1, last_second_modelview_ = -1;

    std::array<Slot, 3> slots_{};
    std::array<uint8_t, 3> order_{0, 1, 2};  // indices of slots_, from the oldest vertex to the newest
    uint32_t vertex_count_ = 0;              // vertices since the command list began, at most 3
};

template <class Visitor>
void ListBuilder::visit_state(Visitor& v) {
    const auto records = [&]<class Record>(std::vector<Record>& all) {
        constexpr size_t most_words = 1 << 24;
        const auto all_bytes = [&] { return writable_bytes_of(all); };
        std::vector<uint32_t> words(all_bytes().size() / 4);
        std::ranges::copy(all_bytes(), writable_bytes_of(words).begin());
        v.list(words, most_words);
        if (!v.keeps()) return;
        all.resize(words.size() * 4 / sizeof(Record));
        std::ranges::copy(writable_bytes_of(words).first(all_bytes().size()), all_bytes().begin());
    };
    DisplayList& list = *list_;
    records(list.viewports);
    records(list.modelviews);
    records(list.materials);
    records(list.texheads);
    records(list.lightsets);
    records(list.light_tables);
    for (auto& meshes : list.meshes) records(meshes);
    records(list.vertices);
    records(list.indices);
    v(list.mesh_count);

    v.range(open_kind_, 0, none);
    v(last_modelview_, last_second_modelview_);
    for (Slot& one : slots_) {
        v.memory(writable_bytes_of(std::span(&one.vertex, 1)));
        v(one.front_index, one.back_index);
    }
    for (uint8_t& one : order_) v.index(one, slots_.size());
    v.range(vertex_count_, 0, 3);
}

}  // namespace ivra::hikaru
