// Reads and writes the 3D models in the TMS32031's data ROM. A landscape is a strip of equally wide tiles.
// The strip is cyclic: the first tile also fits to the right of the last tile.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace ivra::gaelco3d {

// How a program stores its models.
enum class ModelLayout : uint8_t {
    References,  // a polygon's corners are addresses in the processor's RAM
    Numbers,     // a polygon's corners are indices of vertices
    Packed,      // as Numbers, but with two numbers in each word
};

struct Model {
    struct Vertex {
        float x, y, z;
        bool operator==(const Vertex&) const = default;
    };
    struct Polygon {
        uint32_t header;
        std::vector<uint32_t> corners;  // indices of vertices
        // The words after the corners, unchanged from the ROM. texture_of() finds the texture among them.
        std::vector<uint32_t> colours;
    };
    static constexpr size_t most_vertices = 170, most_polygons = 170;

    uint32_t flags = 0;
    std::vector<Vertex> vertices;
    std::vector<Polygon> polygons;

    // Adds a tile at each end of a strip. Returns false and changes nothing if there is no tile to copy.
    bool add_tiles(float strip_width, float tile_width);

private:
    uint32_t number_of(const Vertex& vertex);  // returns the vertex's index; adds the vertex if it is new
};

// Empty if the data is not a model, or if write_model() would write it differently.
std::optional<Model> read_model(std::span<const uint32_t> rom, size_t place, ModelLayout layout);
std::vector<uint32_t> write_model(const Model& model, ModelLayout layout);
uint32_t texture_of(const Model::Polygon& polygon, ModelLayout layout);

}  // namespace ivra::gaelco3d
